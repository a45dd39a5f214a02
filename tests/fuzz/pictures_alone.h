// What the picture readers call beside themselves: no files, no log, no GIF decoder of the board.
#pragma once

#include "device/file.h"
#include "device/log.h"
#include "platform/board.h"

int32_t KM_GIF_DecoderOpen(const char*, int32_t*, int32_t*) { return 0; }
int32_t KM_GIF_DecoderReadFrame(int32_t, void**, int32_t*) { return 0; }
int32_t KM_GIF_DecoderClose(int32_t) { return 0; }

namespace ktv {
void KRDebugFunction(const char*, int, const char*) {}
void DebugLog(const char*, int, const char*, ...) {}
KRFile* KRFileOpen(const char*) { return nullptr; }
void KRFileClose(KRFile*) {}
int KRFileLength(KRFile*) { return 0; }
HeapBlock<char> ReadWhole(KRFile*, const AnswerLimits&) { return nullptr; }
}  // namespace ktv
