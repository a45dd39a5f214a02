// Files of the media servers over one TCP connection: vod://host/path
#pragma once

#include <cstdint>

#include "device/file.h"

namespace ktv {

KRFile* KRVodFileOpen(KRString* url);
int KRVodFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got);
int KRVodFileSeek(KRFile* file, int offset, int origin);
void KRVodFileClose(KRFile* file);

}  // namespace ktv
