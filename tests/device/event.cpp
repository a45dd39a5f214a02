#include "device/event.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "device/clock.h"
#include "device/lock.h"

namespace ktv {
namespace {

TEST(EventThreads, KeepsOneSignal) {
  EventObject* event = CreateEvent();
  EXPECT_EQ(WaitForSingleObject(event, 0), 1);
  SetEvent(event);
  SetEvent(event);
  EXPECT_EQ(WaitForSingleObject(event, -1), 0);
  EXPECT_EQ(WaitForSingleObject(event, 0), 1);
  SetEvent(event);
  EXPECT_EQ(ResetEvent(event), 0);
  int64_t start = MonotonicMs();
  EXPECT_EQ(WaitForSingleObject(event, 60), 1);
  EXPECT_GE(MonotonicMs() - start, 59);
  CloseHandle(event);
}

TEST(EventThreads, OneSignalLetsOneWaiterGo) {
  EventObject* event = CreateEvent();
  std::atomic<int> gone = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 3; ++i) {
    threads.emplace_back([&] {
      EXPECT_EQ(WaitForSingleObject(event, -1), 0);
      ++gone;
    });
  }
  for (int i = 1; i <= 2; ++i) {
    SetEvent(event);
    for (int wait = 0; gone < i && wait < 2000; ++wait) SleepMs(1);
    SleepMs(20);
    EXPECT_EQ(gone, i);
  }
  CloseHandle(event);  // the last one is let go, and frees the event
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(gone, 3);
}

TEST(EventThreads, TheWaiterMayCloseTheEventAtOnce) {
  for (int i = 0; i < 200; ++i) {
    EventObject* event = CreateEvent();
    std::thread thread([event] { SetEvent(event); });
    EXPECT_EQ(WaitForSingleObject(event, 5000), 0);
    CloseHandle(event);
    thread.join();
  }
}

TEST(EventThreads, WaitsForASignalWithoutTakingIt) {
  EventObject* event = CreateEvent();
  std::thread thread([event] {
    SleepMs(20);
    SetEvent(event);
  });
  SetEventTest(event);
  SetEventTest(event);
  EXPECT_EQ(WaitForSingleObject(event, 0), 0);
  thread.join();
  CloseHandle(event);
}

TEST(Event, NoEventIsAnErrorThatDoesNotSpin) {
  int64_t start = MonotonicMs();
  EXPECT_EQ(WaitForSingleObject(nullptr, 30), -1);
  EXPECT_GE(MonotonicMs() - start, 29);
  EXPECT_EQ(SetEvent(nullptr), 0);
  CloseHandle(nullptr);
}

TEST(LockThreads, GuardsAndTries) {
  static CriticalSection section = PTHREAD_MUTEX_INITIALIZER;
  int count = 0;
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&] {
      for (int i = 0; i < 1000; ++i) {
        LockGuard guard(section);
        ++count;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count, 4000);
  LockGuard guard(section);
  std::thread([] { EXPECT_FALSE(TryLockGuard(section)); }).join();
  EXPECT_EQ(EnterCriticalSection(nullptr), 0);
}

TEST(Clock, TickCountIsWallClockThatDifferencesMayTrust) {
  uint32_t start = GetTickCount();
  SleepMs(50);
  uint32_t passed = GetTickCount() - start;
  EXPECT_TRUE(passed >= 49 && passed < 1000) << passed;
  EXPECT_LE(std::abs(GetMyTickCount() - time(nullptr)), 1);
  EXPECT_LE(std::abs(static_cast<int32_t>(GetTickCount() - static_cast<uint32_t>(time(nullptr) * 1000))),
            2000);
}

}  // namespace
}  // namespace ktv
