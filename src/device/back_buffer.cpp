// Blocks circulate between a free list and a queue; nothing is allocated while a stream runs.
#include "device/back_buffer.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <memory>
#include <mutex>
#include <new>
#include <vector>

#include "device/log.h"

namespace ktv {
namespace {

// A chain of blocks by their own links.
struct BlockList {
  KRBackBlock* head = nullptr;
  KRBackBlock* tail = nullptr;

  void Append(KRBackBlock* block) {
    block->prev = tail;
    block->next = nullptr;
    (tail ? tail->next : head) = block;
    tail = block;
  }
  KRBackBlock* TakeFirst() {
    KRBackBlock* block = head;
    if (!block) return nullptr;
    head = block->next;
    (head ? head->prev : tail) = nullptr;
    block->next = nullptr;
    return block;
  }
};

}  // namespace

struct KRBackBuffer {
  std::mutex lock;
  std::condition_variable pushed;
  BlockList free;
  BlockList queue;
  bool end = false;   // an empty block was pushed
  bool stop = false;  // and a read has taken everything before it
  std::vector<KRBackBlock> blocks;
  std::unique_ptr<uint8_t[]> storage;
};

KRBackBuffer* KRBackBufferCreate(int blockSize, int blockCount) {
  if (blockSize < 0 || blockCount < 0) return nullptr;
  std::unique_ptr<KRBackBuffer> pool(new (std::nothrow) KRBackBuffer);
  if (!pool) return nullptr;
  pool->storage.reset(new (std::nothrow) uint8_t[size_t(blockSize) * blockCount]);
  if (!pool->storage) return nullptr;
  pool->blocks.resize(blockCount);
  for (int i = 0; i < blockCount; ++i) {
    pool->blocks[i] = {pool->storage.get() + size_t(i) * blockSize, 0, blockSize, nullptr, nullptr};
    pool->free.Append(&pool->blocks[i]);
  }
  return pool.release();
}

void KRBackBufferDestroy(KRBackBuffer* pool) { delete pool; }

KRBackBlock* KRBackBufferGetBlock(KRBackBuffer* pool, int) {
  if (!pool) {
    KRDebugFunction("ktv/backbuf", __LINE__, "backbuffer is 000000000000000");
    return nullptr;
  }
  std::lock_guard guard(pool->lock);
  return pool->end ? nullptr : pool->free.TakeFirst();
}

void KRBackBufferPushBlock(KRBackBuffer* pool, KRBackBlock* block) {
  if (!pool || !block) return;
  {
    std::lock_guard guard(pool->lock);
    if (block->filled > 0) {
      pool->queue.Append(block);
    } else {
      pool->free.Append(block);
      pool->end = true;
    }
  }
  pool->pushed.notify_one();
}

int KRBackBufferRead(KRBackBuffer* pool, void* destination, uint32_t size, uint32_t* got) {
  *got = 0;
  if (!pool) return 0;
  std::unique_lock guard(pool->lock);
  while (*got < size && !pool->stop) {
    pool->pushed.wait(guard, [&] { return pool->queue.head || pool->end; });
    KRBackBlock* block = pool->queue.head;
    if (!block) {
      pool->stop = true;
      break;
    }
    const uint32_t piece = std::min<uint32_t>(block->filled, size - *got);
    std::memcpy(static_cast<uint8_t*>(destination) + *got, block->data, piece);
    *got += piece;
    block->filled -= piece;
    if (block->filled > 0) {
      std::memmove(block->data, block->data + piece, block->filled);
    } else {
      pool->free.Append(pool->queue.TakeFirst());
    }
  }
  return 1;
}

void KRBackBufferClear(KRBackBuffer* pool) {
  if (!pool) return;
  std::lock_guard guard(pool->lock);
  while (KRBackBlock* block = pool->queue.TakeFirst()) {
    block->filled = 0;
    pool->free.Append(block);
  }
  pool->end = pool->stop = false;
}

}  // namespace ktv
