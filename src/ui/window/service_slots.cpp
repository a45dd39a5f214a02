#include "ui/window/service_slots.h"

namespace ktv {

ServiceSlots gServiceSlots;

}  // namespace ktv
