#include "device/back_buffer.h"

#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

namespace ktv {
namespace {

bool Push(KRBackBuffer* pool, std::string_view data) {
  KRBackBlock* block = KRBackBufferGetBlock(pool, 0);
  if (!block) return false;
  std::memcpy(block->data, data.data(), data.size());
  block->filled = data.size();
  KRBackBufferPushBlock(pool, block);
  return true;
}

std::string Read(KRBackBuffer* pool, uint32_t size) {
  std::string text(size, 0);
  uint32_t got = 77;
  EXPECT_EQ(KRBackBufferRead(pool, text.data(), size, &got), 1);
  text.resize(got);
  return text;
}

TEST(BackBuffer, ReadsAcrossBlocksAndHandsThemBack) {
  KRBackBuffer* pool = KRBackBufferCreate(4, 2);
  EXPECT_TRUE(Push(pool, "abcd") && Push(pool, "efgh"));
  EXPECT_FALSE(Push(pool, "ijkl"));
  EXPECT_EQ(Read(pool, 6), "abcdef");
  EXPECT_TRUE(Push(pool, "ijkl"));
  EXPECT_FALSE(Push(pool, "mnop"));  // "gh" still holds its block
  EXPECT_EQ(Read(pool, 6), "ghijkl");

  EXPECT_TRUE(Push(pool, "last"));
  EXPECT_TRUE(Push(pool, ""));  // the end
  EXPECT_FALSE(Push(pool, "late"));
  EXPECT_EQ(Read(pool, 6), "last");
  EXPECT_EQ(Read(pool, 6), "");

  KRBackBufferClear(pool);
  EXPECT_TRUE(Push(pool, "next") && Push(pool, "song"));
  KRBackBufferClear(pool);
  EXPECT_TRUE(Push(pool, "then"));
  EXPECT_EQ(Read(pool, 4), "then");
  KRBackBufferDestroy(pool);
}

TEST(BackBuffer, NoPoolAndNoBlocks) {
  uint32_t got = 5;
  EXPECT_EQ(KRBackBufferRead(nullptr, nullptr, 1, &got), 0);
  EXPECT_EQ(got, 0u);
  EXPECT_FALSE(KRBackBufferGetBlock(nullptr, 0));
  KRBackBuffer* empty = KRBackBufferCreate(10, 0);
  EXPECT_FALSE(KRBackBufferGetBlock(empty, 0));
  KRBackBufferDestroy(empty);
}

TEST(BackBufferThreads, ASlowAndAFastSideLoseNothing) {
  KRBackBuffer* pool = KRBackBufferCreate(100, 3);
  std::string sent(200000, 0);
  std::iota(sent.begin(), sent.end(), 0);
  std::thread producer([&] {
    for (size_t at = 0, size = 1; at < sent.size();
         at += size, size = std::min(size % 100 + 1, sent.size() - at)) {
      while (!Push(pool, std::string_view(sent).substr(at, size))) std::this_thread::yield();
    }
    while (!Push(pool, "")) std::this_thread::yield();
  });
  std::string received;
  for (std::string piece; !(piece = Read(pool, 137)).empty();) received += piece;
  producer.join();
  EXPECT_TRUE(received == sent);
  KRBackBufferDestroy(pool);
}

}  // namespace
}  // namespace ktv
