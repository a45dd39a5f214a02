// Message queues: a ring for input, which may be dropped, and a list for everything else, which may not.

#include "widget/messages.h"

#include <semaphore.h>

#include <atomic>
#include <bit>
#include <memory>
#include <new>
#include <utility>

#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "widget/input.h"

namespace ktv {

namespace {

struct KMNotifyNode {
  KMMsg msg;
  KMNotifyNode* next;
};

// What a queue may hold. Tested without the lock, so that a consumer that finds nothing never takes it.
enum State : uint32_t { kQuit = 0x80000000, kRing = 0x40000000, kNotify = 0x10000000, kPaint = 0x02000000 };
constexpr int kTimers = 8;
constexpr uint32_t kTimerBits = (1 << kTimers) - 1;

constexpr int kDropRepeats = 26;  // a main queue's message that says the same as the one right before it

}  // namespace

struct KMMsgQueue {
  std::atomic<uint32_t> state{0};
  CriticalSection lock = PTHREAD_MUTEX_INITIALIZER;
  sem_t wake;  // normally 0 or 1
  KMNotifyNode* head = nullptr;
  KMNotifyNode* tail = nullptr;
  std::unique_ptr<KMMsg[]> ring;  // null: there is no queue
  int size = 0, read = 0, write = 0;
  struct {
    void* hwnd;
    intptr_t id;
  } timers[kTimers] = {};
};

KMMsgQueue km_mg_msgs;
KMMsgQueue km_mg_msgs_my;
KMMsgQueue km_mg_msgs_draw;

namespace {

KMMsg MessageOf(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  KMMsg msg{};
  msg.hwnd = hwnd;
  msg.code = code;
  msg.wParam = wParam;
  msg.lParam = lParam;
  return msg;
}

void Wake(KMMsgQueue& queue) {
  int value = 0;
  sem_getvalue(&queue.wake, &value);
  if (value == 0) sem_post(&queue.wake);
}

void WaitForNews(KMMsgQueue& queue) {
  while (sem_wait(&queue.wake) != 0) {  // interrupted by a signal
  }
}

bool PutIntoRing(KMMsgQueue& queue, const KMMsg& msg) {
  if (!queue.ring) return false;
  {
    LockGuard guard(queue.lock);
    int next = (queue.write + 1) % queue.size;
    if (next == queue.read) return false;
    queue.ring[queue.write] = msg;
    queue.write = next;
    queue.state |= kRing;
  }
  Wake(queue);
  return true;
}

void Append(KMMsgQueue& queue, const KMMsg& msg, int dropRepeatsOf) {
  auto node = std::make_unique<KMNotifyNode>(KMNotifyNode{msg, nullptr});
  {
    LockGuard guard(queue.lock);
    if (queue.head && msg.code == dropRepeatsOf && queue.tail->msg.code == dropRepeatsOf) return;
    KMNotifyNode* added = node.release();
    (queue.head ? queue.tail->next : queue.head) = added;
    queue.tail = added;
    queue.state |= kNotify;
  }
  Wake(queue);
}

void HandOut(const KMMsg& from, KMMsg* msg) {
  *msg = from;
  msg->extra = 0;
}

bool TakeFromList(KMMsgQueue& queue, KMMsg* msg) {
  if (!(queue.state & kNotify)) return false;
  std::unique_ptr<KMNotifyNode> node;
  LockGuard guard(queue.lock);
  if (!queue.head) {
    queue.state &= ~kNotify;
    return false;
  }
  node.reset(std::exchange(queue.head, queue.head->next));
  HandOut(node->msg, msg);
  return true;
}

bool TakeFromRing(KMMsgQueue& queue, KMMsg* msg) {
  if (!(queue.state & kRing)) return false;
  LockGuard guard(queue.lock);
  if (queue.read == queue.write) {
    queue.state &= ~kRing;
    return false;
  }
  HandOut(queue.ring[queue.read], msg);
  queue.read = (queue.read + 1) % queue.size;
  return true;
}

// With the queue's lock held.
template <typename IsMeant>
void DropFromList(KMMsgQueue& queue, IsMeant isMeant) {
  KMNotifyNode* last = nullptr;
  for (KMNotifyNode** link = &queue.head; *link;) {
    KMNotifyNode* node = *link;
    if (isMeant(node->msg.code)) {
      *link = node->next;
      delete node;
    } else {
      last = node;
      link = &node->next;
    }
  }
  queue.tail = last;
}

bool TakePaint(KMMsgQueue& queue, KMMsg* msg, void* hwnd) {
  if (hwnd || !(queue.state.fetch_and(~kPaint) & kPaint)) return false;
  msg->code = MSG_PAINT;
  return true;
}

// Without a window only the fact that time has passed is told.
bool TakeTimer(KMMsgQueue& queue, KMMsg* msg, void* hwnd) {
  if (!(queue.state & kTimerBits)) return false;
  LockGuard guard(queue.lock);
  const int slot = std::countr_zero(queue.state & kTimerBits);
  queue.state &= ~(1u << slot);
  *msg = hwnd ? MessageOf(queue.timers[slot].hwnd, MSG_TIMER, queue.timers[slot].id, 0)
              : MessageOf(nullptr, MSG_TIMER, 0, 0);
  return true;
}

bool Take(KMMsgQueue& queue, KMMsg* msg, void* hwnd) {
  return TakeFromList(queue, msg) || TakeFromRing(queue, msg) || TakeFromList(km_mg_msgs_my, msg) ||
         TakePaint(queue, msg, hwnd) || TakeTimer(queue, msg, hwnd);
}

}  // namespace

// ---- Queues

int KM_InitMsgQueue(KMMsgQueue* queue, int slots) {
  if (slots <= 0) slots = 16;
  queue->state = 0;
  queue->head = queue->tail = nullptr;
  queue->read = queue->write = 0;
  queue->size = slots;
  sem_init(&queue->wake, 0, 0);
  queue->ring.reset(new (std::nothrow) KMMsg[slots]{});
  return queue->ring != nullptr;
}

void KM_DestroyMsgQueue(KMMsgQueue* queue) {
  if (!queue->ring) return;
  KMNotifyNode* waiting = nullptr;
  {
    LockGuard guard(queue->lock);  // workers may still post
    waiting = std::exchange(queue->head, nullptr);
    queue->tail = nullptr;
  }
  while (waiting) {
    const std::unique_ptr<KMNotifyNode> node(std::exchange(waiting, waiting->next));
    if (node->msg.code == kMsgCall) delete reinterpret_cast<MessageCall*>(node->msg.wParam);
  }
  sem_destroy(&queue->wake);
  queue->ring.reset();
}

KMMsgQueue* KM_GetMsgQueue(void*) { return &km_mg_msgs; }

void FireTimer(KMMsgQueue* queue, int slot, void* hwnd, intptr_t id) {
  if (!queue->ring || slot < 0 || slot >= kTimers) return;
  {
    LockGuard guard(queue->lock);
    queue->timers[slot] = {hwnd, id};
    queue->state |= 1u << slot;
  }
  Wake(*queue);
}

// ---- The main queue

int KM_QueueMessage(const KMMsg* msg) { return PutIntoRing(km_mg_msgs, *msg); }

void KM_DropInput() {
  LockGuard guard(km_mg_msgs.lock);
  km_mg_msgs.read = km_mg_msgs.write;
}

int KM_PostMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  if (!km_mg_msgs.ring) return -1;
  if (code == MSG_PAINT) {
    km_mg_msgs.state |= kPaint;
    Wake(km_mg_msgs);
    return 0;
  }
  return PutIntoRing(km_mg_msgs, MessageOf(hwnd, code, wParam, lParam)) ? 0 : -2;
}

int KM_SendNotifyMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  if (!km_mg_msgs.ring) return -1;
  Append(km_mg_msgs, MessageOf(hwnd, code, wParam, lParam), kDropRepeats);
  return 0;
}

int KM_SendPatientMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  if (!km_mg_msgs.ring) return -1;
  Append(km_mg_msgs_my, MessageOf(hwnd, code, wParam, lParam), -1);
  Wake(km_mg_msgs);
  return 0;
}

bool KM_PatientIsWaiting(int code) {
  LockGuard guard(km_mg_msgs_my.lock);
  const KMNotifyNode* node = km_mg_msgs_my.head;
  while (node && node->msg.code != code) node = node->next;
  return node != nullptr;
}

int KM_PostQuitMessage(void*) {
  if (!km_mg_msgs.ring) {
    DebugLog("test/km_sys", __LINE__, "quit msg\n");
    return -1;
  }
  km_mg_msgs.state |= kQuit;
  Wake(km_mg_msgs);
  return 0;
}

int KM_GetMessage(KMMsg* msg, void* hwnd) {
  KMMsgQueue& queue = km_mg_msgs;
  *msg = {};
  if (!queue.ring) {
    DebugLog("test/km_sys", __LINE__, "GET MSG ERROR\n");
    return -1;
  }
  for (;;) {
    if (queue.state & kQuit) {
      queue.state &= ~kQuit;
      *msg = MessageOf(hwnd, MSG_QUIT, 0, 0);
      return 0;
    }
    if (Take(queue, msg, hwnd)) return 1;
    WaitForNews(queue);
  }
}

int KM_PeekMessage(KMMsg* msg, void* hwnd) {
  *msg = {};
  return km_mg_msgs.ring && Take(km_mg_msgs, msg, hwnd);
}

bool KM_MoveIsWaiting() {
  const KMMsgQueue& queue = km_mg_msgs;
  if (!queue.ring) return false;
  LockGuard guard(km_mg_msgs.lock);
  return (queue.head && queue.head->msg.code == MSG_MOUSEMOVE) ||
         (queue.read != queue.write && queue.ring[queue.read].code == MSG_MOUSEMOVE);
}

void KM_SendMessage(void*, int code, intptr_t wParam, intptr_t lParam) {
  if (gInputSlots.windowProc) gInputSlots.windowProc(code, wParam, lParam);
}

void KM_DispatchMessage(const KMMsg* msg) { KM_SendMessage(nullptr, msg->code, msg->wParam, msg->lParam); }

int KM_TranslateMessage(const KMMsg*) { return 0; }

void CallOnMessageThread(std::function<void()> function, uint32_t window, KMSender* send) {
  auto call = std::make_unique<MessageCall>(MessageCall{std::move(function), window});
  if (send(nullptr, kMsgCall, reinterpret_cast<intptr_t>(call.get()), 0) == 0) call.release();
}

// ---- The draw queue

int KM_SendDrawNotifyMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  if (!km_mg_msgs_draw.ring) return -1;
  Append(km_mg_msgs_draw, MessageOf(hwnd, code, wParam, lParam), -1);
  return 0;
}

void KM_GetDrawLock() {
  if (km_mg_msgs_draw.ring) WaitForNews(km_mg_msgs_draw);
}

int KM_GetDrawMessage(KMMsg* msg) {
  *msg = {};
  return TakeFromList(km_mg_msgs_draw, msg);
}

int KM_HasDrawMessage(bool (*isMeant)(int code)) {
  if (!(km_mg_msgs_draw.state & kNotify)) return 0;
  LockGuard guard(km_mg_msgs_draw.lock);
  const KMNotifyNode* node = km_mg_msgs_draw.head;
  while (node && isMeant && !isMeant(node->msg.code)) node = node->next;
  return node != nullptr;
}

void KM_DropDrawMessages(bool (*isMeant)(int code)) {
  LockGuard guard(km_mg_msgs_draw.lock);
  DropFromList(km_mg_msgs_draw, isMeant);
}

}  // namespace ktv
