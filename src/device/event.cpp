#include "device/event.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <new>

#include "device/clock.h"
#include "device/log.h"

namespace ktv {

struct EventObject {
  std::mutex lock;
  std::condition_variable signal, raisedAgain;
  bool signalled = false;
  bool closing = false;
  int waiters = 0;
  unsigned raised = 0;  // how often it was set
};

namespace {

using Lock = std::unique_lock<std::mutex>;

// Waits for `ready` or the closing of the event; the last one out of a closed event frees it. False: time is
// up.
template <typename Ready, typename Taken>
bool Wait(EventObject* event, std::condition_variable& signal, int milliseconds, Ready ready, Taken taken) {
  Lock lock(event->lock);
  auto done = [&] { return event->closing || ready(); };
  ++event->waiters;
  bool good = true;
  if (milliseconds < 0)
    signal.wait(lock, done);
  else if (milliseconds == 0)
    good = done();  // a wait whose time is up would still put the thread to sleep
  else
    good = signal.wait_for(lock, std::chrono::milliseconds(milliseconds), done);
  bool last = --event->waiters == 0 && event->closing;
  if (good && !event->closing) taken();
  lock.unlock();
  if (last) delete event;
  return good;
}

}  // namespace

EventObject* CreateEvent() {
  auto* event = new (std::nothrow) EventObject;
  if (!event) KRDebugFunction("krevice/povsock", __LINE__, "CreateEvent before1");
  return event;
}

int SetEvent(EventObject* event) {
  if (!event) return 0;
  // Signalled with the lock held: whoever was waiting may close the event at once.
  Lock lock(event->lock);
  event->signalled = true;
  ++event->raised;
  event->signal.notify_one();
  event->raisedAgain.notify_all();
  return 0;
}

int ResetEvent(EventObject* event) {
  if (!event) return 0;
  Lock lock(event->lock);
  event->signalled = false;
  return 0;
}

int WaitForSingleObject(EventObject* event, int milliseconds) {
  if (!event) {
    // Threads that could not get their event go on in their loops: not at full speed.
    SleepMs(milliseconds < 0 ? 100 : std::min(milliseconds, 100));
    return -1;
  }
  bool good = Wait(
      event, event->signal, milliseconds, [event] { return event->signalled; },
      [event] { event->signalled = false; });
  return good ? 0 : 1;
}

void CloseHandle(EventObject* event) {
  if (!event) return;
  Lock lock(event->lock);
  event->closing = true;
  bool waitedFor = event->waiters > 0;
  event->signal.notify_all();
  event->raisedAgain.notify_all();
  lock.unlock();
  if (!waitedFor)
    delete event;
  else
    KRDebugFunction("krevice/povsock", __LINE__, "CloseHandle begin1");
}

// Waits for somebody else's signal without taking it.
int SetEventTest(EventObject* event) {
  if (!event) return 0;
  Lock lock(event->lock);
  unsigned before = event->raised;
  bool signalled = event->signalled;
  lock.unlock();
  if (signalled) return 0;
  KRDebugFunction("krevice/povsock", __LINE__, "pEvent->ref != 1, so sleep\n");
  Wait(
      event, event->raisedAgain, -1, [=] { return event->signalled || event->raised != before; }, [] {});
  return 0;
}

int WaitForSingleObjectTest(EventObject* event, int) {
  if (!event) return -1;
  Lock lock(event->lock);
  event->signalled = true;
  unsigned before = event->raised;
  lock.unlock();
  bool good = Wait(
      event, event->raisedAgain, 8000, [=] { return event->raised != before; },
      [event] { event->signalled = false; });
  if (!good) ResetEvent(event);
  return good ? 0 : 1;
}

void KRSocketGetMacaddress(void*) {}

}  // namespace ktv
