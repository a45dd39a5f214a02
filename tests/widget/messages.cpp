// The two queues: order, limits, and many threads at once.
#include "widget/messages.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <memory>
#include <thread>
#include <vector>

#include "widget/block_heap.h"

namespace ktv {
namespace {

// Checks in which order messages leave the queues, what is dropped, and that threads neither lose
// a message nor sleep through one. The queues are globals, so the fixture creates them with 160
// slots before a test and destroys them afterwards. QueueCode fills the ring of input messages,
// while notes, patient messages, paints, timers and the quit arrive by calls of their own. TakeAll
// then drains what is left without waiting, so the order of its codes is the order of delivery.
struct Queues : testing::Test {
  void SetUp() override {
    KM_InitMsgQueue(&km_mg_msgs, 160);
    KM_InitMsgQueue(&km_mg_msgs_my, 160);
    KM_InitMsgQueue(&km_mg_msgs_draw, 160);
  }
  void TearDown() override {
    KM_DestroyMsgQueue(&km_mg_msgs);
    KM_DestroyMsgQueue(&km_mg_msgs_my);
    KM_DestroyMsgQueue(&km_mg_msgs_draw);
  }
};
using MessageQueue = Queues;
using MessageQueueThreads = Queues;

// The 7 in extra is there to be wiped: TakeAll expects 0 in what comes out. Returns 1 when the
// message was stored and 0 when the ring is full.
int QueueCode(int code) {
  KMMsg msg{};
  msg.code = code;
  msg.extra = 7;
  return KM_QueueMessage(&msg);
}

std::vector<int> TakeAll() {
  std::vector<int> codes;
  for (KMMsg msg; KM_PeekMessage(&msg, nullptr);) {
    EXPECT_EQ(msg.extra, 0u);
    codes.push_back(msg.code);
  }
  return codes;
}

TEST_F(MessageQueue, RingHoldsOneLessThanItsSlotsAndLosesTheNewest) {
  for (int i = 1; i < 160; ++i) ASSERT_EQ(QueueCode(i), 1) << i;
  EXPECT_EQ(QueueCode(500), 0);
  EXPECT_EQ(KM_PostMessage(nullptr, 501, 0, 0), -2);
  EXPECT_EQ(KM_PostMessage(nullptr, MSG_PAINT, 0, 0), 0) << "a paint needs no slot";
  KMMsg msg;
  ASSERT_EQ(KM_GetMessage(&msg, nullptr), 1);
  EXPECT_EQ(msg.code, 1);
  EXPECT_EQ(QueueCode(502), 1);
  // Codes 2 to 159 fill places 0 to 157, then comes 502, which got the slot freed by taking code
  // 1. The paint is kept outside the ring and comes last, which makes 160.
  std::vector<int> rest = TakeAll();
  EXPECT_EQ(rest.size(), 160u);
  EXPECT_EQ(rest[158], 502);
  EXPECT_EQ(rest[159], MSG_PAINT);
}

TEST_F(MessageQueue, QuitComesFirstThenNotesThenInputThenThePatient) {
  KM_SendPatientMessage(nullptr, 46, 0, 0);
  QueueCode(MSG_LBUTTONDOWN);
  // A note equal to the one queued just before it is dropped, so the second 26 vanishes. The last
  // 26 stays because 27 stands between.
  for (int code : {26, 26, 27, 26}) KM_SendNotifyMessage(nullptr, code, 0, 0);
  KM_PostQuitMessage(nullptr);
  KMMsg msg;
  EXPECT_EQ(KM_GetMessage(&msg, nullptr), 0);
  EXPECT_EQ(msg.code, MSG_QUIT);
  EXPECT_EQ(TakeAll(), (std::vector<int>{26, 27, 26, MSG_LBUTTONDOWN, 46}));
}

TEST_F(MessageQueue, PaintIsForNoWindowOnly) {
  KM_PostMessage(nullptr, MSG_PAINT, 0, 0);
  KMMsg msg;
  // A non-null window does not get a paint that was posted for no window; asking with nullptr
  // does, and once only.
  EXPECT_EQ(KM_PeekMessage(&msg, &msg), 0);
  EXPECT_EQ(TakeAll(), std::vector<int>{MSG_PAINT});
  EXPECT_TRUE(TakeAll().empty());
}

TEST_F(MessageQueue, TimersComeLastAndOnce) {
  int window;
  // Timers come out by slot, not in the order they fired: slot 2 with id 42, then slot 5 with id
  // 45. Slots 8 and -1 are out of range and leave nothing, so TakeAll later finds a single timer.
  for (int slot : {5, 2, 8, -1}) FireTimer(&km_mg_msgs, slot, &window, 40 + slot);
  QueueCode(MSG_LBUTTONDOWN);
  KMMsg msg;
  for (int id : {0, 42, 45}) {
    ASSERT_EQ(KM_GetMessage(&msg, &msg), 1);
    EXPECT_EQ(msg.code, id ? MSG_TIMER : MSG_LBUTTONDOWN);
    EXPECT_EQ(msg.wParam, id);
  }
  EXPECT_EQ(msg.hwnd, &window);
  FireTimer(&km_mg_msgs, 3, &window, 1);
  EXPECT_EQ(TakeAll(), std::vector<int>{MSG_TIMER});
}


TEST_F(MessageQueue, DrawQueueKeepsRepeatsAndNeverWaits) {
  KMMsg msg;
  EXPECT_EQ(KM_GetDrawMessage(&msg), 0);
  KM_SendDrawNotifyMessage(nullptr, 26, 1, 2);
  KM_SendDrawNotifyMessage(nullptr, 26, 3, 4);
  EXPECT_EQ(KM_HasDrawMessage(), 1);
  // Returns at once because two messages are waiting; on an empty queue it would block this
  // thread.
  KM_GetDrawLock();
  ASSERT_EQ(KM_GetDrawMessage(&msg), 1);
  ASSERT_EQ(KM_GetDrawMessage(&msg), 1);
  EXPECT_EQ(msg.wParam, 3);
  EXPECT_EQ(KM_GetDrawMessage(&msg), 0);
  EXPECT_EQ(KM_HasDrawMessage(), 0);
}

TEST_F(MessageQueueThreads, NotesArriveCompleteAndInOrderWhileTheRingIsFull) {
  constexpr int kNotes = 10000;
  // Fills the ring until a message is refused. Notes must get through even so, since they do not
  // take slots in it.
  while (QueueCode(MSG_MOUSEMOVE)) {
  }
  std::atomic<bool> done = false;
  std::thread pen([&] {
    while (!done) {
      QueueCode(MSG_MOUSEMOVE);
      std::this_thread::yield();
    }
  });
  std::thread poster([] {
    for (int i = 0; i < kNotes; ++i) KM_SendNotifyMessage(nullptr, 60, i, 0);
  });
  for (int next = 0; next < kNotes;) {
    KMMsg msg;
    ASSERT_EQ(KM_GetMessage(&msg, nullptr), 1);
    // Mouse moves are skipped without advancing next, so a lost, doubled or swapped note fails the
    // comparison below.
    if (msg.code != 60) continue;
    ASSERT_EQ(msg.wParam, next++);
  }
  // Must come before the join, or the pen thread would go on for ever.
  done = true;
  poster.join();
  pen.join();
}

TEST_F(MessageQueueThreads, NobodySleepsThroughAMessage) {
  std::thread drawer([] {
    for (int taken = 0; taken < 3000;) {
      // One waking can stand for several messages, so the inner loop empties the queue before
      // waiting again. A lost waking would show as a test that hangs.
      KM_GetDrawLock();
      for (KMMsg msg; KM_GetDrawMessage(&msg);) ++taken;
    }
  });
  std::vector<std::thread> posters;
  for (int i = 0; i < 3; ++i) {
    posters.emplace_back([] {
      for (int n = 0; n < 1000; ++n) KM_SendDrawNotifyMessage(nullptr, 1, 0, 0);
    });
  }
  for (std::thread& poster : posters) poster.join();
  drawer.join();
  EXPECT_EQ(KM_HasDrawMessage(), 0);
}

TEST_F(MessageQueue, ACallRunsWhereMessagesAreHandled) {
  int ran = 0;
  CallOnMessageThread([&] { ++ran; }, 0x0F010000);
  KMMsg msg;
  ASSERT_EQ(KM_GetMessage(&msg, nullptr), 1);
  ASSERT_EQ(msg.code, kMsgCall);
  // The message carries a bare pointer, and whoever receives it owns the call and must delete it.
  // The code is checked first, because wParam is a pointer only for this kind of message.
  std::unique_ptr<MessageCall> call(reinterpret_cast<MessageCall*>(msg.wParam));
  EXPECT_EQ(call->window, 0x0F010000u);
  call->function();
  EXPECT_EQ(ran, 1);
}

TEST(BlockHeap, GoesOnWhenThePoolIsFull) {
  KM_InitFreeQMSGList();
  std::vector<void*> blocks;
  for (int i = 0; i < 10; ++i) {
    blocks.push_back(KM_BlockDataAlloc(&KMQMSGHeap));
    std::memset(blocks.back(), 0xFF, 32);
  }
  void* third = blocks[2];
  // Blocks go back full of 0xFF. The third one handed out afterwards is the third of before, and
  // its last byte must read 0 again.
  for (void* block : blocks) KM_BlockDataFree(&KMQMSGHeap, block);
  KM_BlockDataAlloc(&KMQMSGHeap);
  KM_BlockDataAlloc(&KMQMSGHeap);
  auto* again = static_cast<char*>(KM_BlockDataAlloc(&KMQMSGHeap));
  EXPECT_EQ(again, third);
  EXPECT_EQ(again[31], 0);
  KM_DestroyFreeQMSGList();
}

}  // namespace
}  // namespace ktv
