/*
 * Checks the worker thread's life: waking, stopping, starting again, and jobs that run on threads
 * of their own. A body loops on Wait, which returns true after a wake or when its time is up, and
 * false once a stop was asked. The tests use events and short sleeps to bring the threads to a
 * known point before they look.
 */
#include "device/worker.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <thread>

#include "device/clock.h"
#include "device/event.h"

namespace ktv {
namespace {

TEST(WorkerThreads, WakesRunsAndStops) {
  Worker worker;
  EventObject* done = CreateEvent();
  int rounds = 0;
  ASSERT_TRUE(worker.Start("rounds", [&](Worker& self) {
    while (self.Wait(-1)) {
      ++rounds;
      SetEvent(done);
    }
  }));
  // Each wake is answered through the event before the next is sent, so wakes can't merge and the
  // count is exactly 3.
  for (int i = 1; i <= 3; ++i) {
    worker.Wake();
    ASSERT_EQ(WaitForSingleObject(done, 5000), 0);
  }
  EXPECT_TRUE(worker.Running());
  worker.Stop();
  EXPECT_FALSE(worker.Running());
  EXPECT_EQ(rounds, 3);

  // It can start again, and Wait keeps time.
  worker.Start("a name that is much longer than the system allows", [&](Worker& self) {
    int64_t start = MonotonicMs();
    EXPECT_TRUE(self.Wait(40));
    // One millisecond less than asked, to allow for the clock's rounding.
    EXPECT_GE(MonotonicMs() - start, 39);
    self.Stop();  // from inside it only asks
    EXPECT_FALSE(self.Start("again", [](Worker&) {}));
    EXPECT_FALSE(self.Wait(-1));
    SetEvent(done);
  });
  EXPECT_EQ(WaitForSingleObject(done, 5000), 0);
  worker.Stop();
  CloseHandle(done);
}

TEST(WorkerThreads, StopsOneThatIsJustBeginningAnew) {
  Worker worker;
  const auto untilAsked = [](Worker& self) {
    // The loop gives up after about 10 seconds, so a stop that gets lost fails the 5000 ms check
    // below and does not hang the test. The sleep after it keeps the first body alive while the
    // second Start is waiting.
    for (int i = 0; i < 100 && self.Wait(100); ++i) {
    }
    SleepMs(200);
  };
  ASSERT_TRUE(worker.Start("first", untilAsked));
  std::thread other([&] { worker.Start("second", untilAsked); });
  SleepMs(100);  // it waits for the first one's end
  const int64_t begin = MonotonicMs();
  worker.Stop();
  EXPECT_LT(MonotonicMs() - begin, 5000);
  other.join();
}

TEST(WorkerThreads, StopsOneThatPollsBesideASocket) {
  Worker worker;
  worker.Start("poll", [](Worker& self) {
    while (!self.Stopping()) {
      // The worker's descriptor becomes readable on a wake or a stop, so a body can poll it
      // together with a socket and sleep without a time limit.
      pollfd ready = {self.Descriptor(), POLLIN, 0};
      poll(&ready, 1, -1);
      if (!self.Wait(0)) break;
    }
  });
  worker.Wake();
  SleepMs(10);
  worker.Stop();
}

TEST(WorkerThreads, JobsEndByThemselvesOrWhenAsked) {
  std::atomic<int> ended = 0;
  for (int i = 0; i < 20; ++i) StartJob("short", [&](Worker&) { ++ended; });
  StartJob("long", [&](Worker& self) {
    StartJob("from a job", [&](Worker&) { ++ended; });
    while (self.Wait(-1)) {
    }
    ++ended;
  });
  // Must wait for all jobs, since they hold a reference to the local counter. 20 short ones, the
  // long one and the one it starts make 22.
  StopJobs();
  EXPECT_EQ(ended, 22);
}

}  // namespace
}  // namespace ktv
