// A message's way from one thread to another, against the bare hand-over with a condition variable.
#include <condition_variable>
#include <mutex>
#include <thread>

#include "measure.h"
#include "widget/messages.h"

namespace {

using namespace ktv;

constexpr int kRounds = 5000;

// There and back, so that the other thread sleeps each time a message leaves.
void PassMessages() {
  std::thread partner([] {
    for (int i = 0; i < kRounds; ++i) {
      KMMsg msg;
      KM_GetMessage(&msg, nullptr);
      KM_SendDrawNotifyMessage(nullptr, msg.code, 0, 0);
    }
  });
  for (int i = 0; i < kRounds; ++i) {
    KM_SendNotifyMessage(nullptr, 60, i, 0);
    KM_GetDrawLock();
    KMMsg msg;
    while (KM_GetDrawMessage(&msg)) {
    }
  }
  partner.join();
}

struct HandOver {
  std::mutex lock;
  std::condition_variable changed;
  bool full = false;

  void Give() {
    {
      std::lock_guard guard(lock);
      full = true;
    }
    changed.notify_one();
  }
  void Take() {
    std::unique_lock guard(lock);
    changed.wait(guard, [this] { return full; });
    full = false;
  }
};

void PassHandOvers() {
  HandOver there, back;
  std::thread partner([&] {
    for (int i = 0; i < kRounds; ++i) {
      there.Take();
      back.Give();
    }
  });
  for (int i = 0; i < kRounds; ++i) {
    there.Give();
    back.Take();
  }
  partner.join();
}

}  // namespace

int main() {
  KM_InitMsgQueue(&km_mg_msgs, 160);
  KM_InitMsgQueue(&km_mg_msgs_draw, 160);
  bool good =
      benchmarks::Compare("5,000 messages to a waiting thread and back", 1.5, PassMessages, PassHandOvers);
  return !good;
}
