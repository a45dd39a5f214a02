#include "ui/services/drinks/drinks.h"
