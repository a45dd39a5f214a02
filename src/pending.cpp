// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "platform/plat.h"
#include "platform/screens.h"
#include "platform/internal.h"

// platform
void Plat_StartRemote() {}
void Plat_StopRemote() {}
void ktv::StartSound() {}
void ktv::StopSound() {}
void ktv::StartWindows() {}
void ktv::StopWindows() {}

namespace ktv {}
