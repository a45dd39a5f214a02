// A pool of small blocks of one size.

#include "widget/block_heap.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace ktv {

namespace {

// Before each payload; wide enough to keep it aligned.
enum Tag : uint64_t { kFree, kFromSystem, kFromPool };

Tag& TagOf(void* block) { return *static_cast<Tag*>(block); }

}  // namespace

BlockDataHeap KMQMSGHeap;

void KM_InitFreeQMSGList() { KM_InitBlockDataHeap(&KMQMSGHeap, 32, 8); }
void KM_DestroyFreeQMSGList() { KM_DestroyBlockDataHeap(&KMQMSGHeap); }

void KM_InitBlockDataHeap(BlockDataHeap* heap, int payloadSize, int count) {
  InitializeCriticalSection(&heap->lock);
  constexpr int kTag = sizeof(Tag);
  // Rounds the payload up to whole tags and adds one for the tag itself: 32 bytes give 32 + 8 =
  // 40, and so do 30.
  heap->blockSize = (payloadSize + kTag - 1) / kTag * kTag + kTag;
  heap->count = count;
  heap->firstFree = 0;
  heap->storage = nullptr;
}

void* KM_BlockDataAlloc(BlockDataHeap* heap) {
  LockGuard guard(heap->lock);
  // The zeros from calloc make every tag kFree, since that is the enum's first value.
  if (!heap->storage) heap->storage = static_cast<char*>(std::calloc(heap->count, heap->blockSize));
  if (!heap->storage) return nullptr;
  for (int i = heap->firstFree; i < heap->count; ++i) {
    char* block = heap->storage + i * heap->blockSize;
    if (TagOf(block) != kFree) continue;
    std::memset(block, 0, heap->blockSize);
    TagOf(block) = kFromPool;
    // Blocks up to i are all taken now, which keeps firstFree a lower bound for the next search.
    heap->firstFree = i + 1;
    return block + sizeof(Tag);
  }
  auto* block = static_cast<char*>(std::calloc(1, heap->blockSize));
  if (!block) return nullptr;
  TagOf(block) = kFromSystem;
  return block + sizeof(Tag);
}

void KM_BlockDataFree(BlockDataHeap* heap, void* payload) {
  if (!payload) return;
  LockGuard guard(heap->lock);
  char* block = static_cast<char*>(payload) - sizeof(Tag);
  // A system block lies outside storage, so it must go before the index below is worked out from
  // its address.
  if (TagOf(block) == kFromSystem) return std::free(block);
  TagOf(block) = kFree;
  // Freeing only ever moves the bound down: with blocks of 40 bytes, an offset of 80 is index 2.
  heap->firstFree = std::min(heap->firstFree, static_cast<int>((block - heap->storage) / heap->blockSize));
}

void KM_DestroyBlockDataHeap(BlockDataHeap* heap) {
  std::free(heap->storage);
  heap->storage = nullptr;
  DeleteCriticalSection(&heap->lock);
}

}  // namespace ktv
