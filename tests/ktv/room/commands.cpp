/*
 * Runs the room's command receivers, its notice senders and its serial line against real sockets
 * and a pseudo terminal. A command enters by UDP or TCP, reaches the roomCommand slot and is
 * recorded by the fixture, which also passes registrations on to the list of notice receivers.
 * That list decides where STBSendInfo and TellAgain send, and peers on other loopback addresses
 * collect what arrives. Box type, own address, info and the receivers are global, so tests set
 * them first and the fixture or the test puts them back. The serial tests need no room: they load
 * a table or a settings text and look at the bytes and values that result.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <set>

#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/devices/microphone_receivers.h"
#include "ktv/engine/engine.h"
#include "ktv/net/connection.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "ktv/room_slots.h"
#include "ktv/venue.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {
namespace {

using namespace tests;

std::string Frame(std::string_view text) {
  // The length counts the text alone, without its own four bytes: "abc" becomes Number(3) and then
  // abc. The TCP peers below read it back as an int32_t.
  return Number(static_cast<int32_t>(text.size())) + std::string(text);
}

// A room with a box at 127.0.0.1 whose application hands the registrations on, as the real one does.
class RoomThreads : public testing::Test {
 protected:
  void SetUp() override {
    WriteNetworkSettings("IP=127.0.0.1\nNMASK=255.0.0.0\n");
    KR_IninUpdataServer("127.0.0.1");
    snprintf(m_szMyIP, sizeof m_szMyIP, "127.0.0.1");
    gBoxType = kMainBox;
    KRKtvInitial();
    // Must precede the slot, whose lambda captures nothing and finds the fixture through this
    // pointer.
    running_ = this;
    gRoomSlots.roomCommand = [](std::string text, int digits) { return running_->Take(text, digits); };
  }
  void TearDown() override {
    // The receivers stop first, so that none of them calls the slot while it is being cleared or
    // reaches a fixture that is going away.
    StopRoomCommands();
    gRoomSlots.roomCommand = nullptr;
    StopNoticeSenders();
    KRKtvDestroy();
    // A phone that does not register again outlasts one look and goes at the second, so two looks
    // keep it out of the next test.
    for (int i = 0; i < 2; ++i) PruneNoticeReceivers();
    gBoxType = kMainBox;
  }
  bool Take(const std::string& text, int digits) {
    // Registrations are done before the count rises, and without lock_. The text loses its two
    // digits, so the list gets ":DeviceIP:..." as the direct calls below pass it.
    if (text.starts_with("41")) AddNoticeReceiver(text.substr(2));
    if (text.starts_with("42")) RemoveNoticeReceiver(text.substr(2));
    std::lock_guard held(lock_);
    taken_.insert(std::to_string(digits) + "|" + text);
    ++count_;
    // A refused command has been recorded and counted all the same; the answer matters to the
    // caller, which keeps no mark of a notice that was refused.
    return takes_;
  }
  std::multiset<std::string> Taken() {
    std::lock_guard held(lock_);
    return taken_;
  }
  int Count() {
    std::lock_guard held(lock_);
    return count_;
  }
  static void SendUdp(std::string_view text, const char* from = "127.0.0.2") {
    // Port 0 lets the system choose a free one; it is the source address that tells the box who
    // speaks.
    Descriptor udp(BoundSocket(SOCK_DGRAM, 0, from));
    sockaddr_in box;
    MakeAddress("127.0.0.1", kRoomCommandUdpPort, box);
    SendTo(udp.get(), box, text.data(), text.size());
  }
  // Sends all the bytes and waits until the box has hung up.
  static void SendTcp(std::string_view bytes) {
    Descriptor connection;
    if (Connect(connection, "127.0.0.1", kRoomCommandTcpPort, MonotonicMs() + 5000) != Io::kDone) return;
    SendAll(connection.get(), bytes.data(), bytes.size(), MonotonicMs() + 5000);
    char byte;
    // No byte is expected: the read ends when the box closes the connection, or after ten seconds.
    // Some tests rely on this and look at Count() directly after the call.
    ReceiveAll(connection.get(), &byte, 1, {MonotonicMs() + 10000});
  }

  // Guards taken_ and count_, which the receiver threads change through Take. The test sets takes_
  // without this lock, so that one is atomic.
  std::mutex lock_;
  static inline RoomThreads* running_ = nullptr;
  std::multiset<std::string> taken_;
  int count_ = 0;
  std::atomic<bool> takes_{true};  // the start is done
};

// The address is packed with its first byte lowest: 127 + 2 * 16777216 = 33554559. The sum is that
// of its four bytes, 127 + 0 + 0 + 2 = 129.
constexpr char kPhone[] = "41:DeviceIP:33554559 CheckSum:129";  // 127.0.0.2

TEST_F(RoomThreads, AMainBoxTakesCommandsAndNoNotices) {
  KR_RecvUDPCmdThread();
  KR_RecvTCPCmdThread();
  SleepMs(100);
  const std::string marks = MarksOfNotices();
  SendUdp("STBCMD: 7: Pause:1");
  SendUdp(WithPostscript(" 5: ClientID:0", "what the last command has left"));
  SendUdp(WithPostscript(kPhone, "7 likewise"), "127.0.0.2");
  SendUdp(std::string(kPhone), "10.10.1.20");  // another subnet
  SendTcp(Frame("STBCMD:1004: LoginUser:1"));
  SendTcp(Number(0));
  SendTcp(Number(-1));
  SendTcp(Number(0x7fffffff));
  SendTcp(Frame("1001: Param:" + std::string(300000, 'x')));
  STBSendTCPMsgClient("127.0.0.1", "1002: Param:{}");
  // Four of the ten sendings get through. Notices (STBCMD), the foreign subnet and the lengths 0,
  // -1 and 0x7fffffff drop out. The digits are 2 for UDP and 4 for TCP; a postscript is cut off
  // before the slot sees the text, and a registration gains its sender's address at the end.
  EXPECT_TRUE(Eventually([&] { return Count() == 4; }));
  EXPECT_EQ(Taken(),
            (std::multiset<std::string>{"2| 5: ClientID:0", "2|" + std::string(kPhone) + " from:127.0.0.2",
                                        "4|1001: Param:" + std::string(300000, 'x'), "4|1002: Param:{}"}));
  StopRoomCommands();
  EXPECT_EQ(MarksOfNotices(), marks) << "a main box keeps none";
  EXPECT_EQ(STBSendTCPMsgClient("127.0.0.1", "1002: Param:{}"), -2);
  EXPECT_EQ(STBSendTCPMsgClient(nullptr, "x"), -1);
}

TEST_F(RoomThreads, AClientBoxTakesNoticesOfItsMainBoxOnly) {
  gBoxType = kClientBox;
  snprintf(m_szMyIP, sizeof m_szMyIP, "127.0.0.9");
  KR_RecvUDPCmdThread();
  SleepMs(100);
  SendUdp("STBCMD: 7: Pause:1", "127.0.0.2");
  SendUdp(" 5: ClientID:0", "127.0.0.9");
  SendUdp("STBCMD:11: Mute:1", "127.0.0.9");
  EXPECT_TRUE(Eventually([&] { return Count() == 1; }));
  SleepMs(50);
  EXPECT_EQ(Taken(), (std::multiset<std::string>{"2|STBCMD:11: Mute:1"}));

  // Of those that the application takes it keeps the last marks.
  auto comes = [this, count = 1](const char* text, const char* mark, bool isTaken = true) mutable {
    takes_ = isTaken;
    SendUdp(WithPostscript(text, mark), "127.0.0.9");
    // Waiting for each notice keeps takes_ valid for exactly that one. The count starts at 1 for
    // the mute that was taken above.
    EXPECT_TRUE(Eventually([&, expected = ++count] { return Count() == expected; }));
  };
  comes("STBCMD:11: Mute:1", " 11=5 ");
  comes("STBCMD:11: Mute:0", " 11=7 ");
  comes("STBCMD:53 MobileIp:127.0.0.2 Port:1", "");
  comes("STBCMD:15: TONE:1", " 15=8 ", false);
  comes("STBCMD:13: VOL:9", " 13=6 ");
  // 11=7 has replaced 11=5, the empty mark adds nothing, and 15=8 is absent because its notice was
  // refused. A mark is stored after the slot has answered, so the count alone does not show that
  // it is there yet.
  EXPECT_TRUE(Eventually([] { return MarksOfNotices() == " Heard: 11=7  13=6 "; })) << MarksOfNotices();
}

TEST_F(RoomThreads, APhoneRegistersAndGetsItsNotices) {
  auto nothing = [](const std::string&) { return std::vector<std::string>(); };
  std::mutex lock;
  std::vector<std::string> byTcp;
  UdpPeer phone(nothing, kRoomCommandUdpPort, "127.0.0.2");
  TcpPeer phoneTcp(
      [&](Connection& c) {
        std::string length = c.Read(4), text = c.Read(*reinterpret_cast<const int32_t*>(length.data()));
        std::lock_guard held(lock);
        byTcp.push_back(text);
      },
      kRoomCommandTcpPort, "127.0.0.2");
  InitMultiCastSender();
  KR_RecvUDPCmdThread();
  SleepMs(100);
  SendUdp(kPhone, "127.0.0.2");
  SendUdp("41:DeviceIP:50331775 CheckSum:130", "127.0.0.2");  // 127.0.0.3, whose notices this phone passes on
  SendUdp("41:DeviceIP:67108991 CheckSum:130", "127.0.0.2");  // a wrong sum
  SendUdp("41:DeviceIP:67108991 CheckSum:131 from:8.8.8.8",
          "127.0.0.2");  // the sender counts, not what it says
  ASSERT_TRUE(Eventually([] { return NoticeReceivers().size() == 3; }));
  for (const NoticeReceiver& receiver : NoticeReceivers()) EXPECT_EQ(receiver.sender, "127.0.0.2");
  SendUdp("42:DeviceIP:67108991 CheckSum:131", "127.0.0.2");
  ASSERT_TRUE(Eventually([] { return NoticeReceivers().size() == 2; }));

  info.Mute = 1;
  STBSendInfo(11, 0);
  std::string param(5000, 'p');
  STBSendInfo(94, reinterpret_cast<intptr_t>(param.c_str()));
  STBSendInfo(1004, 1);
  EXPECT_TRUE(Eventually([&] {
    std::lock_guard held(lock);
    return phone.Received().size() == 4 && byTcp.size() == 2;
  }));
  std::string mute = "STBCMD:11: Mute:1", relayed = mute + " TargetIp:127.0.0.3";
  auto received = phone.Received();
  EXPECT_EQ(std::multiset<std::string>(received.begin(), received.end()),
            (std::multiset<std::string>{mute + '\0', mute + '\0', relayed + '\0', relayed + '\0'}));
  EXPECT_EQ(byTcp, (std::vector<std::string>{"STBCMD:  94: param:" + param, "STBCMD:1004: LoginUser:1"}));
  info.Mute = 0;

  // Both would lie behind the phone that has told it.
  TellOthers(55, "127.0.0.2");
  EXPECT_EQ(phone.Received().size(), 4u);
  TellOthers(55, "127.0.0.4");
  EXPECT_TRUE(Eventually([&] { return phone.Received().size() == 6; }));
  EXPECT_EQ(phone.Received().back(), std::string("STBCMD:55") + '\0');

  // Who has just come outlasts a look; who stops registering is gone at the second one.
  PruneNoticeReceivers();
  ASSERT_EQ(NoticeReceivers().size(), 2u);
  AddNoticeReceiver(":DeviceIP:33554559 CheckSum:129 from:127.0.0.2");
  PruneNoticeReceivers();
  ASSERT_EQ(NoticeReceivers().size(), 1u);
  EXPECT_EQ(NoticeReceivers()[0].device, "127.0.0.2");
  PruneNoticeReceivers();
  EXPECT_TRUE(NoticeReceivers().empty());
}

constexpr int kOnItsWay = 2000;  // a notice that is so young may still come

// A client box says which notice of each kind it has taken last: it hears again, alone, what it has missed.
TEST_F(RoomThreads, AClientBoxHearsAgainWhatItHasMissed) {
  using Texts = std::vector<std::string>;
  auto nothing = [](const std::string&) { return Texts(); };
  UdpPeer phone(nothing, kRoomCommandUdpPort, "127.0.0.2"), box(nothing, kRoomCommandUdpPort, "127.0.0.3");
  InitMultiCastSender();
  std::map<int, std::string> marks;
  size_t known = 0;
  // What it has been sent since, and takes unless it is lost.
  const auto isSent = [&](bool isLost = false) {
    const std::string end = "end " + std::to_string(known);
    // This text is sent once and marks the end of what was sent before it. Its number grows with
    // known, so an earlier end text cannot be mistaken for it.
    STBSendUDPMsg(end);
    EXPECT_TRUE(
        Eventually([&] { return !box.Received().empty() && box.Received().back().starts_with(end); }));
    Texts texts;
    const Texts all = box.Received();
    for (; known + 1 < all.size(); ++known) {
      texts.emplace_back(all[known].c_str());
      // A client box gets the text, a null and then the mark, so the mark starts one past the
      // text's length.
      const std::string mark = all[known].c_str() + texts.back().size() + 1;
      // The number after "STBCMD:" is the kind, and a later mark replaces the earlier one. A lost
      // notice leaves the old mark standing, which is how the next registration shows the gap.
      if (!isLost) marks[atoi(texts.back().c_str() + strlen("STBCMD:"))] = mark;
    }
    ++known;
    return texts;
  };
  // The time of arrival is on the clock of MonotonicMs. The default lies 4000 ms ahead, so what
  // has been sent by now counts as older than kOnItsWay without any sleep; passing the present
  // keeps it young.
  const auto registers = [&](int64_t came = MonotonicMs() + 2 * kOnItsWay) {
    std::string heard;
    for (const auto& [number, mark] : marks) heard += mark.c_str();
    TellAgain(AddNoticeReceiver(":DeviceIP:50331775 CheckSum:130 Heard:" + heard +
                                " came:" + std::to_string(came) + " from:127.0.0.3"));
  };
  const auto tellsKey = [](int key) {
    info.YinDiao = key;
    STBSendInfo(15, 0);
  };
  const auto tellsMute = [](int mute) {
    info.Mute = mute;
    STBSendInfo(11, 0);
  };
  const auto twice = [](const std::string& text) { return Texts(2, text); };
  AddNoticeReceiver(":DeviceIP:33554559 CheckSum:129 from:127.0.0.2");

  tellsMute(1);
  registers(MonotonicMs());
  // The box was not registered when the mute was told, so these copies come from TellAgain,
  // although the notice is only moments old.
  EXPECT_NE(std::ranges::count(isSent(), "STBCMD:11: Mute:1"), 0) << "it has just been switched on";
  registers();
  EXPECT_EQ(isSent(), Texts());

  tellsKey(3);
  // The marks do not list the key yet, since isSent has not read it, so it looks missed. Its youth
  // holds the repeat back: two copies arrive, not four.
  registers(MonotonicMs());
  EXPECT_EQ(isSent(), twice("STBCMD:15: TONE:3")) << "it was on its way";
  tellsKey(4);
  isSent(true);
  SleepMs(10);
  const int64_t between = MonotonicMs();
  SleepMs(10);
  tellsMute(0);
  // By this clock the key is at least 2010 ms old and is told again, while the mute is at most
  // 1990 ms old and is not. The two mutes that arrive are the first sending.
  registers(between + kOnItsWay);
  EXPECT_EQ(isSent(),
            (Texts{"STBCMD:11: Mute:0", "STBCMD:11: Mute:0", "STBCMD:15: TONE:4", "STBCMD:15: TONE:4"}));
  tellsKey(5);
  isSent(true);
  registers();
  EXPECT_EQ(isSent(true), twice("STBCMD:15: TONE:5")) << "one that arrived late hides no loss";
  registers();
  EXPECT_EQ(isSent(), twice("STBCMD:15: TONE:5")) << "lost again";

  // A party takes much with it: what came after it is told after it.
  STBSendInfo(32, 0);
  isSent(true);
  STBSendInfo(48, 0);
  tellsMute(1);
  isSent();
  // Of these the marks lack only 32, yet 48 and the mute, which did arrive, follow it once more in
  // the order of their sending. The key, told before 32, stays away.
  registers();
  EXPECT_EQ(isSent(), (Texts{"STBCMD:32", "STBCMD:32", "STBCMD:48", "STBCMD:48", "STBCMD:11: Mute:1",
                             "STBCMD:11: Mute:1"}));
  marks.clear();
  SleepMs(10);  // that party has left before it starts
  registers(MonotonicMs());
  const Texts first = isSent();
  EXPECT_EQ(std::ranges::count(first, "STBCMD:48"), 2);
  EXPECT_EQ(std::ranges::count(first, "STBCMD:32"), 0)
      << "switched on again, it has had no party before this one";
  // The marks still hold no 32, for the box was not told of it, and that does not count as a loss.
  registers();
  EXPECT_EQ(isSent(), Texts());
  STBSendInfo(26, 1);
  isSent(true);
  STBSendInfo(32, 0);
  isSent();
  // 26 was lost, but the 32 sent after it arrived, so the earlier notice is not told again.
  registers();
  EXPECT_EQ(isSent(), Texts()) << "their time is up, but they have left";
  // A phone's datagram is the text and one null: marks go to client boxes alone.
  for (const std::string& text : phone.Received()) EXPECT_EQ(text.size(), strlen(text.c_str()) + 1);
  info.Mute = info.YinDiao = 0;
}

// The sender's block has gone by then, also that of an empty text.
TEST_F(RoomThreads, ATextIsToldAgainAsItWas) {
  std::mutex lock;
  std::vector<std::string> texts;
  TcpPeer box(
      [&](Connection& connection) {
        int32_t length = 0;
        connection.Read(sizeof length).copy(reinterpret_cast<char*>(&length), sizeof length);
        const std::string text = connection.Read(length);
        std::lock_guard held(lock);
        // Other kinds that the box may be told again are let pass. c_str() cuts off what follows
        // the null.
        if (text.starts_with("STBCMD:  94")) texts.emplace_back(text.c_str());
      },
      kRoomCommandTcpPort, "127.0.0.3");
  InitMultiCastSender();
  const char registration[] = ":DeviceIP:50331775 CheckSum:130 Heard: came:5 from:127.0.0.3";
  AddNoticeReceiver(registration);
  char block[16] = "";
  STBSendInfo(94, reinterpret_cast<intptr_t>(block));
  // If the sender kept the pointer and not the text, the second telling would carry these words.
  strcpy(block, "something else");
  TellAgain(AddNoticeReceiver(registration));
  EXPECT_TRUE(Eventually([&] {
    std::lock_guard held(lock);
    return texts.size() == 2;
  }));
  std::lock_guard held(lock);
  EXPECT_EQ(texts, std::vector<std::string>(2, "STBCMD:  94: param:"));
}

// A phone behind a gateway registers through it, and so does a whole party. No sender takes all places.
TEST_F(RoomThreads, OneSenderLeavesPlacesForTheOthers) {
  auto registerDevice = [](int last, const std::string& sender) {
    // This is 10.0.0.last. From 128 on the signed form is negative: 200 gives -939524086 with the
    // sum 210.
    const uint32_t packed = 10 | uint32_t(last) << 24;
    AddNoticeReceiver(":DeviceIP:" + std::to_string(int32_t(packed)) +
                      " CheckSum:" + std::to_string(10 + last) + " from:" + sender);
  };
  for (int device = 0; device < 256; ++device) registerDevice(device, "127.0.0.2");
  const size_t relayed = NoticeReceivers().size();
  EXPECT_GE(relayed, 30u);
  EXPECT_LE(relayed, 40u);
  AddNoticeReceiver(std::string(kPhone).substr(2) + " from:127.0.0.2");  // for itself
  registerDevice(7, "127.0.0.3");                                        // known already
  registerDevice(255, "127.0.0.3");
  // The phone's own device finds a place although its sender's share is used up, and 255 gets one
  // through the other sender. Device 7 was in the list, so three registrations add two.
  EXPECT_EQ(NoticeReceivers().size(), relayed + 2);
  const std::string marks = std::string(kPhone).substr(2) + " Heard: came:5 from:";
  EXPECT_EQ(AddNoticeReceiver(marks + "127.0.0.3").box, "") << "a client box speaks for itself";
  EXPECT_EQ(AddNoticeReceiver(marks + "127.0.0.2").box, "127.0.0.2");
}

// The same fixture under another suite name, so that a test filter can choose or leave out the
// test that measures time.
class RoomClock : public RoomThreads {};

// The message thread tells them, and nobody answers where these boxes were.
TEST_F(RoomClock, BoxesThatAreGoneHoldUpNobody) {
  constexpr int kNotices = 1000;
  UdpPeer phone([](const std::string&) { return std::vector<std::string>(); }, kRoomCommandUdpPort,
                "127.0.0.2");
  InitMultiCastSender();
  AddNoticeReceiver(std::string(kPhone).substr(2) + " from:127.0.0.2");
  const auto box = [](int last) {
    // This is 10.10.1.last, and 10 + 10 + 1 = 21 is the fixed part of its sum: box 100 has 121.
    const uint32_t packed = 10 | 10 << 8 | 1 << 16 | uint32_t(last) << 24;
    return ":DeviceIP:" + std::to_string(int32_t(packed)) + " CheckSum:" + std::to_string(21 + last);
  };
  constexpr int kFirst = 100, kEnd = 131;
  for (int last = kFirst; last < kEnd; ++last)
    AddNoticeReceiver(box(last) + " Heard: came:5 from:10.10.1." + std::to_string(last));
  const int64_t start = MonotonicMs();
  for (int n = 0; n < kNotices; ++n) {
    STBSendUDPMsg("STBCMD: 7: Pause:1");
    // The ten pauses take 100 ms of the 2000 allowed and let the phone empty its socket, since UDP
    // drops what finds no room there.
    if (n % 100 == 99) SleepMs(10);
  }
  EXPECT_LT(MonotonicMs() - start, 2000);
  EXPECT_TRUE(Eventually([&] { return phone.Received().size() == kNotices; })) << phone.Received().size();

  // A room has a handful of boxes. Those that were there first outlast a long silence.
  for (int i = 0; i < 3; ++i) PruneNoticeReceivers();
  const auto left = NoticeReceivers();
  EXPECT_LE(left.size(), 10u);
  EXPECT_TRUE(
      std::ranges::any_of(left, [](const NoticeReceiver& each) { return each.device == "10.10.1.100"; }));
  // Some of these boxes have just outlasted three looks, so the two in TearDown would leave them
  // to the next test.
  for (int last = kFirst; last < kEnd; ++last) RemoveNoticeReceiver(box(last));
}

// While the panel waits for a server, nobody reads them.
TEST_F(RoomThreads, UnreadCommandsHaveALimit) {
  for (KMMsgQueue* queue : {&km_mg_msgs, &km_mg_msgs_my}) ASSERT_TRUE(KM_InitMsgQueue(queue, 160));
  KR_RecvTCPCmdThread();
  SleepMs(100);
  const std::string text = "1001: Param:" + std::string(1000000, 'x');
  SendTcp(Frame(std::string(5 << 20, '1')));  // longer than any command
  for (int n = 0; n < 20; ++n) SendTcp(Frame(text));
  // 16 of the 20 are taken while nobody reads the message queue, and the 5 MB frame before them is
  // not. Since SendTcp waits for the hang-up, the count needs no waiting.
  EXPECT_EQ(Count(), 16);
  for (KMMsg m; KM_PeekMessage(&m, nullptr);) {
    // The message carries the call as a bare pointer, and whoever takes the message has to free
    // it. Emptying the queue without running the calls is enough to make room for the next
    // command.
    if (m.code == kMsgCall) delete reinterpret_cast<MessageCall*>(m.wParam);
  }
  SendTcp(Frame(text));
  EXPECT_EQ(Count(), 17);

  // Whatever one phone asks, the others are heard.
  KR_RecvUDPCmdThread();
  SleepMs(100);
  for (int n = 0; n < 300; ++n) SendUdp(" 5: ClientID:0", "127.0.0.2");
  SendUdp(" 7: ClientID:0", "127.0.0.3");
  EXPECT_TRUE(Eventually([&] { return Taken().contains("2| 7: ClientID:0"); }));
  // The flood of 300 is cut to its sender's share, which leaves room for the one command of
  // 127.0.0.3.
  EXPECT_LT(Taken().count("2| 5: ClientID:0"), 100u);
  // The receivers have to stop before their message queues are destroyed; the stop in TearDown
  // would come too late.
  StopRoomCommands();
  for (KMMsgQueue* queue : {&km_mg_msgs, &km_mg_msgs_my}) KM_DestroyMsgQueue(queue);
}

TEST_F(RoomThreads, AClientBoxAsksItsMainBox) {
  // The main box's group is not looped back to this host's other sockets on lo, so listen on its interface.
  gBoxType = kClientBox;
  snprintf(m_szMyIP, sizeof m_szMyIP, "10.10.1.77");
  Descriptor group = UdpSocket();
  int on = 1;
  setsockopt(group.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in any;
  MakeAddress("0.0.0.0", kRoomCommandUdpPort, any);
  ASSERT_EQ(bind(group.get(), reinterpret_cast<sockaddr*>(&any), sizeof any), 0);
  ip_mreq join = {};
  inet_aton("232.0.0.77", &join.imr_multiaddr);
  inet_aton("10.10.1.20", &join.imr_interface);
  ASSERT_EQ(setsockopt(group.get(), IPPROTO_IP, IP_ADD_MEMBERSHIP, &join, sizeof join), 0);
  InitMultiCastSender();

  snprintf(gszGreetingMsg, sizeof gszGreetingMsg, "Hi");
  struct Case {
    int number;
    intptr_t value;
    std::vector<std::string> texts;
  };
  const Case cases[] = {{7, 0, {" 7: ClientID:0"}},
                        {6, 0, {" 6:ClientID:0"}},
                        {13, 1, {"13:ModfiyType:1 ClientID:0"}},
                        {29, 0x10000000, {"29: Record:268435456"}},
                        {47, 0, {"47:GreetingMsg:Hi", "47:GreetingMsg:Hi"}},
                        {55, 0, {"55:ClientID:0"}},
                        {21, 0, {}},
                        {25, 3, {}}};
  for (const Case& one : cases) {
    SCOPED_TRACE(one.number);
    STBSendInfo(one.number, one.value);
    for (const std::string& text : one.texts) {
      char buffer[9000];
      ASSERT_EQ(WaitFor(group.get(), 1, MonotonicMs() + 1000), Io::kDone);
      // A request fills 8192 bytes however short its text is, and the text ends at the first null.
      // The larger buffer would reveal a longer datagram.
      EXPECT_EQ(recv(group.get(), buffer, sizeof buffer, 0), 8192);
      EXPECT_EQ(buffer, text);
    }
  }
  // 21 and 25 send nothing, and no further copy of the others is left over.
  EXPECT_EQ(WaitFor(group.get(), 1, MonotonicMs() + 20), Io::kTimeOut);
}

TEST_F(RoomThreads, NoCommandIsLostOrTakenTwiceAmongSilentAndNonsenseCallers) {
  KR_RecvUDPCmdThread();
  KR_RecvTCPCmdThread();
  SleepMs(100);
  constexpr int kCommands = 5000, kCallers = 64;
  std::vector<Descriptor> silent;
  // 16 connections that say nothing stay open for the whole test, beside 48 callers that talk.
  for (int i = 0; i < kCallers / 4; ++i) {
    Connect(silent.emplace_back(), "127.0.0.1", kRoomCommandTcpPort, MonotonicMs() + 5000);
  }
  std::vector<std::thread> callers;
  for (int i = 0; i < kCallers - kCallers / 4; ++i) {
    callers.emplace_back([i] {
      for (int k = 0; k < 10; ++k) {
        // The first four bytes of "GET " read as a length are 542393671, far beyond any command.
        // For the others i * 10 + k makes the texts distinct, so the set at the end shows
        // duplicates.
        SendTcp(i % 3 == 0 ? "GET / HTTP/1.1\r\n\r\n" : Frame("1001: Param:" + std::to_string(i * 10 + k)));
      }
    });
  }
  Descriptor udp(BoundSocket(SOCK_DGRAM, 0, "127.0.0.2"));
  sockaddr_in box;
  MakeAddress("127.0.0.1", kRoomCommandUdpPort, box);
  int64_t start = MonotonicMs();
  for (int i = 0; i < kCommands; ++i) {
    std::string text = "13:ModfiyType:" + std::to_string(i) + " ClientID:0";
    ASSERT_TRUE(SendTo(udp.get(), box, text.data(), text.size()));
    // Holds the pace at five datagrams a millisecond: after number 999 at least 199 ms must have
    // passed. A sender that is behind does not sleep.
    if (i % 50 == 49) SleepMs(std::max<int>(0, i / 5 - static_cast<int>(MonotonicMs() - start)));
  }
  for (std::thread& caller : callers) caller.join();
  // A third of the 48 callers send nonsense; the other 32 send ten commands each, which makes 320.
  constexpr int kGood = 48 * 2 / 3 * 10;
  EXPECT_TRUE(Eventually([&] { return Count() == kCommands + kGood; }, 3000)) << Count();
  auto taken = Taken();
  EXPECT_EQ(std::set<std::string>(taken.begin(), taken.end()).size(), size_t{kCommands + kGood});
}

// --- Serial devices ---

TEST(RoomSerial, CodesBecomeTheBytesThatTheVenueConfigured) {
  int line = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  ASSERT_GE(line, 0);
  grantpt(line);
  unlockpt(line);
  // What is written to this end is read at line, as a device would see it. Neither end blocks, so
  // missing bytes fail the comparison instead of hanging the test.
  int panel = open(ptsname(line), O_RDWR | O_NOCTTY | O_NONBLOCK);
  ASSERT_GE(panel, 0);
  // Without raw mode the terminal could change bytes on their way or echo them.
  system(("stty raw -echo < " + std::string(ptsname(line))).c_str());
  UseSerialTable(
      ParseSerialTable("# "
                       "panel\r\ncc.35=A1B2\nup.next=a0ff,51\nup.bad=zz,1\nlight.2=0102\nbad\nByteTimeOut="
                       "120\nUserLight=32,33\n"
                       "fx.4=1\nDefaultTune=9\n"));
  EXPECT_EQ(gnByteTimeOut, 120);
  EXPECT_EQ(gnUserLightCode[1], 33);
  // The table's 9 is not taken over, so the tune stays at 0.
  EXPECT_EQ(gnDefaultTune, 0);
  ASSERT_TRUE(gpSerUpHead);
  EXPECT_EQ(gpSerUpHead->value, "A0FF");
  // up.bad is missing from the list because zz is not hexadecimal; up.next is kept, in capitals.
  EXPECT_EQ(gpSerUpHead->next, nullptr);
  set_leds(34);  // no line is open
  serial_fd = panel;
  set_leds(34);
  set_leds(0xFB19B0);
  set_leds(35);
  set_leds(0);
  set_leds(1101);
  SetLightsStat(0b101);
  char bytes[32];
  SleepMs(20);
  // 34 has no entry and goes as its own byte 0x22, once, since the first call found no line.
  // 0xFB19B0 goes as three bytes, and 35 as the A1B2 of cc.35. 0x20 is 32, the first UserLight
  // code, and 01 02 is light.2.
  EXPECT_EQ(std::string(bytes, std::max<ssize_t>(read(line, bytes, sizeof bytes), 0)),
            std::string("\x22\xFB\x19\xB0\xA1\xB2\x20\x01\x02"));
  serial_fd = -1;
  UseSerialTable({});
  EXPECT_EQ(gpSerUpHead, nullptr);
  close(panel);
  close(line);
}

// The place of the level goes with the line that named it.
TEST(RoomSerial, ACodeThatStandsTwiceIsTheLaterOne) {
  UseSerialTable(ParseSerialTable("fx.2100=A6A6A6A6%%\nfx.2100=A6\nfx.2101=01\nfx.2101=02%%\n"));
  // The later 2100 has no %%, the place for a level, so it yields no bytes at all. The later 2101
  // is 02%%, and level 7 gives 02 07.
  EXPECT_EQ(BytesForLevel(2100, 7), SerialBytes());
  EXPECT_EQ(BytesForLevel(2101, 7), (SerialBytes{2, 7}));
  UseSerialTable({});
}

TEST(RoomSerial, ADamagedReceiverFrameCostsOnlyItself) {
  ReceiverFrames frames;
  std::vector<int> keys;
  auto take = [&](const ReceiverFrame& frame) { keys.push_back(frame[2]); };
  const uint8_t bytes[] = {1, 0xD5, 1, 7,    0,    0, 0, 0xDE, 0xD5, 1, 8,
                           0, 0,    0, 0xDE, 0xD5, 1, 9, 0,    0,    0, 0xDF};
  // The last byte of a frame is the low byte of the sum of the others: D5 + 1 + 8 = DE and D5 + 1
  // + 9 = DF. Key 7 would need DD, so its frame is dropped, as is the stray 1 before it.
  for (uint8_t byte : bytes) frames.Add({&byte, 1}, take);
  EXPECT_EQ(keys, (std::vector<int>{8, 9}));
  // The same bytes in one piece give the same keys, so frames may be cut anywhere.
  frames.Add(bytes, take);
  EXPECT_EQ(keys, (std::vector<int>{8, 9, 8, 9}));
}

TEST(RoomSerial, SoundLimitsAndNamesComeFromTheVenuesFile) {
  UseUserLightInfo(
      "SoundMicBegin\nSoundInit=200\nMicInit=30\nMicStep=3\nSoundMicEnd\nSoundInit=1\n"
      "SoundEffectBegin\nValue=2\nLightBegin\nBright\nSoft\nA\nB\nC\nD\nE\nLightEnd\n");
  // 200 is cut to 90, and the SoundInit=1 behind SoundMicEnd does not count.
  EXPECT_EQ(gnSoundInitValue, 90);
  EXPECT_EQ(gnMicStepValue, 3);
  EXPECT_EQ(gnInitMic.exchange(45), 30);
  EXPECT_EQ(gnSoundEffect, 2);
  EXPECT_EQ(gczUserLightInfo[1].Get(), "Soft");
  KRGetLightNum();
  // Seven names stand in the file, but six is the most that are counted.
  EXPECT_EQ(gnLightNum, 6);
  gnSoundInitValue = gnMicStepValue = gnSoundEffect = 0;
}

}  // namespace
}  // namespace ktv
