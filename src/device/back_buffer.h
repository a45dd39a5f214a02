// A fixed pool of blocks that carries a byte stream from one producer thread to one reader.
#pragma once

#include <cstdint>

namespace ktv {

struct KRBackBlock {
  uint8_t* data;
  int32_t filled;  // bytes in the block; pushing a block with 0 ends the stream
  int32_t capacity;
  KRBackBlock* prev;
  KRBackBlock* next;
};

struct KRBackBuffer;

KRBackBuffer* KRBackBufferCreate(int blockSize, int blockCount);
void KRBackBufferDestroy(KRBackBuffer* pool);  // once the producer has ended

// A free block, or null at once when there is none or the stream has ended.
KRBackBlock* KRBackBufferGetBlock(KRBackBuffer* pool, int unused);
void KRBackBufferPushBlock(KRBackBuffer* pool, KRBackBlock* block);

// Waits for all `size` bytes or the end of the stream; `got` counts what came. 0 only for a null pool.
int KRBackBufferRead(KRBackBuffer* pool, void* destination, uint32_t size, uint32_t* got);
void KRBackBufferClear(KRBackBuffer* pool);  // empties the queue and begins a new stream

}  // namespace ktv
