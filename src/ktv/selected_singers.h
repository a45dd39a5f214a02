// The singers that the room chose, most chosen first.
#pragma once

namespace ktv {

int InsertActors2Chain(const char* name);  // counts one choice; 0 for an empty name

}  // namespace ktv
