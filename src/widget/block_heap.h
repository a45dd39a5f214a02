// A pool of small blocks of one size; when it is full, blocks come from the system.
#pragma once

#include "device/lock.h"

namespace ktv {

struct BlockDataHeap {
  CriticalSection lock;
  int blockSize;  // payload and tag
  int count;
  int firstFree;  // no free block lies before it
  char* storage;  // made with the first block
};
extern BlockDataHeap KMQMSGHeap;  // 8 blocks of 32 bytes

void KM_InitFreeQMSGList();
void KM_DestroyFreeQMSGList();
void KM_InitBlockDataHeap(BlockDataHeap* heap, int payloadSize, int count);
void* KM_BlockDataAlloc(BlockDataHeap* heap);  // zeroed; null without memory
void KM_BlockDataFree(BlockDataHeap* heap, void* payload);
void KM_DestroyBlockDataHeap(BlockDataHeap* heap);

}  // namespace ktv
