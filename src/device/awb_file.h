// Files of the media servers over datagrams, in segments, stored in one or several parts: awb://host/path
#pragma once

#include <cstdint>

#include "device/file.h"

namespace ktv {

KRFile* KRAwbFileOpen(KRString* url);
int KRAwbFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got);
void KRAwbFileClose(KRFile* file);

}  // namespace ktv
