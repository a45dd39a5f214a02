#include "ui/service_slots.h"

namespace ktv {

ServiceSlots gServiceSlots;

}  // namespace ktv
