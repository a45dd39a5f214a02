// Files of the media servers over datagrams, in windows of eight blocks: VOD2://host/path
#pragma once

#include <cstdint>

#include "device/file.h"

namespace ktv {

KRFile* KRVod2FileOpen(KRString* url);
int KRVod2FileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got);
void KRVod2FileClose(KRFile* file);

int Vod2MediaType(const KRFile* file);
int Vod2PlayMode(const KRFile* file);

// One command waits at a time; a second one is dropped until the first has been sent.
void KRFileSetCommand(int command, int value);
int KRFileSendCommand(KRFile* file);  // 1 when the command is in force

}  // namespace ktv
