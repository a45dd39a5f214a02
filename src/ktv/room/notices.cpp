// Senders to the room's other devices, and the table of numbered notices.

#include "ktv/room/notices.h"

#include <net/if.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/preview.h"
#include "ktv/net/connection.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/query.h"
#include "ktv/net/query_core.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_sockets.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"

namespace ktv {

// Turns notice numbers into texts and sends them to the room's devices. STBSendInfo looks a number
// up in kNotices, fills the form for this box's role and sends it as UDP datagrams at once or as
// TCP texts through an Outbox per device. The main box also records the last notice of a lasting
// state under a unique mark, from which TellAgain repeats to a client box what it has missed.
// Thread-local variables carry the mark and the choice of receivers down to the senders, so they
// must be set on the thread that sends. The Init functions open the shared socket and start the
// threads; StopNoticeSenders ends them.
EventObject* CheckCommUDPSendEvent = nullptr;

namespace {

constexpr char kLog[] = "ktv/udpsend";
constexpr int kPruneMs = 30000;
constexpr int kRecordPort = 18765, kWaiterPort = 9989;
constexpr int kSendMs = 5000;
// Outbox::Send compares this whole prefix, the trailing blank included, to tell a song list from
// other texts.
constexpr std::string_view kSongList = "STBCMD:1000 ";

// Texts on their way to one device, in order. A phone that sleeps holds up nobody but itself.
class Outbox {
 public:
  // The thread starts inside the constructor and uses the lock and the queue at once, so these
  // must be declared before worker_.
  explicit Outbox(std::string device) : device_(std::move(device)) {
    worker_.Start("notices", [this](Worker& self) {
      while (self.Wait(-1)) Drain(self);
    });
  }
  // Only queues the text, so the caller does not wait for the network.
  void Send(std::shared_ptr<const std::string> text) {
    {
      std::lock_guard held(lock_);
      // With A, list 1 and B waiting, a new list leaves A, B, list 2. A list that Drain has
      // already taken out still goes.
      if (text->starts_with(kSongList))  // only the newest counts
        std::erase_if(texts_, [](const auto& each) { return each->starts_with(kSongList); });
      // Bounds what a device that does not answer can pile up: the 65th waiting text pushes out
      // the oldest.
      if (texts_.size() == kMostWaiting) texts_.pop_front();
      texts_.push_back(std::move(text));
    }
    worker_.Wake();
  }

 private:
  static constexpr size_t kMostWaiting = 64;

  // Takes one text at a time and sends it with the lock released, so that Send is not held up by a
  // slow device. A text leaves the queue before it is sent and is not put back. When the worker is
  // stopping, the texts still waiting are left unsent.
  void Drain(Worker& self) {
    while (!self.Stopping()) {
      std::shared_ptr<const std::string> text;
      {
        std::lock_guard held(lock_);
        if (texts_.empty()) return;
        text = std::move(texts_.front());
        texts_.pop_front();
      }
      SendRoomCommand(device_, *text, &self);
    }
  }

  const std::string device_;
  std::mutex lock_;
  std::deque<std::shared_ptr<const std::string>> texts_;
  Worker worker_;  // last: it goes first
};

std::mutex gOutboxLock;
std::map<std::string, std::unique_ptr<Outbox>> gOutboxes;

// Makes the device's outbox, and with it a thread, at the first text. The map's lock is held until
// the text is queued, so DropIdleOutboxes cannot destroy the box in between. The order of locks is
// gOutboxLock, then the outbox's own.
void Post(const std::string& device, const std::shared_ptr<const std::string>& text) {
  std::lock_guard held(gOutboxLock);
  auto& box = gOutboxes[device];
  if (!box) box = std::make_unique<Outbox>(device);
  box->Send(text);
}

void DropIdleOutboxes() {
  // Declared before the lock guard and so destroyed after it: the removed outboxes and their
  // threads end when gOutboxLock is free again, and Post does not wait for them.
  std::map<std::string, std::unique_ptr<Outbox>> gone;
  auto receivers = NoticeReceivers();
  std::lock_guard held(gOutboxLock);
  for (auto box = gOutboxes.begin(); box != gOutboxes.end();) {
    // Taken first, because extracting a node makes its iterator useless for stepping on. The
    // extraction moves the node and leaves the outbox alive.
    auto next = std::next(box);
    bool wanted = std::any_of(receivers.begin(), receivers.end(),
                              [&](const NoticeReceiver& receiver) { return receiver.device == box->first; });
    if (!wanted) gone.insert(gOutboxes.extract(box));
    box = next;
  }
}

Descriptor hUDPSocket;  // unbound: commands to the main box's group, the display
Worker gPrune, gDisplay;

struct DisplayReceiver {
  std::string ip;
  sockaddr_in address;
};
// Guards the list below, both while an entry is added and while texts are sent to its entries.
std::mutex TagUDPCommSocketMutex;
std::vector<DisplayReceiver> TagCommUDPSocketList;

// Called by both Init functions; the second call finds the socket open and does nothing, or tries
// again if the first one failed.
void OpenSocket() {
  if (hUDPSocket) return;
  hUDPSocket = UdpSocket();
  if (!hUDPSocket) {
    DebugLog(kLog, __LINE__, "Create socket error...\n");
    return;
  }
  // One hop keeps the group's datagrams on the local network: a router does not pass them on.
  int hops = 1;
  setsockopt(hUDPSocket.get(), IPPROTO_IP, IP_MULTICAST_TTL, &hops, sizeof hops);
  ip_mreqn interface = {};
  // Without an interface of that name the index is 0, which leaves the choice to the system. A
  // failure below is only logged and the socket stays in use.
  interface.imr_ifindex = static_cast<int>(if_nametoindex("eth0"));
  if (setsockopt(hUDPSocket.get(), IPPROTO_IP, IP_MULTICAST_IF, &interface, sizeof interface) != 0) {
    DebugLog(kLog, __LINE__, "set IP_MULTICAST_IF error...\n");
  }
}

// Checks the descriptor first, so callers may pass a socket that could not be opened; they get
// false and a log line.
bool SendDatagram(const Descriptor& udp, std::string_view ip, int port, const void* data, size_t size) {
  sockaddr_in to;
  bool sent = udp && MakeAddress(ip, port, to) && SendTo(udp.get(), to, data, size);
  if (!sent) DebugLog(kLog, __LINE__, "Send service's data error...\n");
  return sent;
}

// The venue's display learns what is sung now.
void TellDisplay() {
  uint32_t id = 0;
  uint8_t mediaType = 0;
  SongName name;
  std::string serial, actor;
  GetPlayingMediaMoreInfo(id, name, mediaType, serial, actor);
  // The player's answer and the current song's ID must agree. During a song change they can
  // differ, and then the display is told nothing.
  if (id != static_cast<uint32_t>(gnCurrentSongMediaID.load())) {
    DebugLog(kLog, __LINE__, "%u %d", id, gnCurrentSongMediaID.load());
    return;
  }
  std::string typeName;
  KRGetMediaTypeNameByMediaID(static_cast<int>(id), typeName);
  // The light is looked up only if both switches are on. A failure is logged and the text still
  // goes out.
  if (gnAutoLight && isAutoLightSelected && !GetLightByMediaId(id))
    DebugLog(kLog, __LINE__, "Auto set light error!");
  std::string text = CommandText("%d:Serialno:%s ClassName:%s LightIndex:%d", 2, serial.c_str(),
                                 typeName.c_str(), ComComm_bak.load());
  // Reaches the display only if STBCreateCommUDPSocketList has added this very address.
  CommUDPSendDataFun(text.c_str(), gszViZaDestIp);
}

}  // namespace

// Only the main box goes on to start the thread, as it is the one that sends to a list of
// receivers.
void InitMultiCastSender() {
  OpenSocket();
  if (gBoxType != kMainBox) return;
  gPrune.Start("receivers", [](Worker& self) {
    int64_t next = MonotonicMs() + kPruneMs;
    // The wait can end early, so the time left is worked out anew on each turn. It is kept to at
    // least 1 because -1, as Outbox uses it, sets no time limit.
    while (self.Wait(static_cast<int>(std::max<int64_t>(next - MonotonicMs(), 1)))) {
      if (MonotonicMs() < next) continue;
      // Counted from the planned time and not from now, so the time the work takes does not shift
      // the later rounds: 30, 60, 90 seconds after the start.
      next += kPruneMs;
      // Goes first so that DropIdleOutboxes sees the shortened list; the other way round, an
      // outbox would outlive its device by one more round.
      PruneNoticeReceivers();
      DropIdleOutboxes();
    }
  });
}

void InitCommUDPSender() {
  OpenSocket();
  // Created even if no display is configured and the function returns below. A second call keeps
  // the event that others may already hold.
  if (!CheckCommUDPSendEvent) CheckCommUDPSendEvent = CreateEvent();
  if (!*gszViZaDestIp) return;
  gDisplay.Start("display", [](Worker& self) {
    while (!self.Stopping()) {
      // Stopping is checked again after the wait because StopNoticeSenders sets this same event,
      // and that is no song change.
      if (WaitForSingleObject(CheckCommUDPSendEvent, 5000) == 0 && !self.Stopping()) TellDisplay();
    }
  });
}

void StopNoticeSenders() {
  gPrune.Stop();
  gDisplay.AskToStop();
  // Must come after AskToStop: if the event came first, the thread could use it up, see no stop
  // and wait up to 5 seconds more. Stop then finds it awake.
  SetEvent(CheckCommUDPSendEvent);
  gDisplay.Stop();
  std::map<std::string, std::unique_ptr<Outbox>> gone;
  {
    std::lock_guard held(gOutboxLock);
    // The outboxes are moved out under the lock and destroyed below without it, since ending their
    // threads may take time.
    gone.swap(gOutboxes);
  }
  gone.clear();
  std::lock_guard held(TagUDPCommSocketMutex);
  TagCommUDPSocketList.clear();
}

// A client box sends the whole zero-filled buffer whatever the text's length. The cut leaves one
// byte for the closing zero. The result is 1 even if the datagram could not be sent.
int STBSendUDPMsg(std::string_view text) {
  if (gBoxType == kMainBox) return STBSendUDPListMsg(text);
  char datagram[kRoomCommandMost] = {};
  text = gbk::Cut(text, sizeof datagram - 1);
  text.copy(datagram, text.size());
  SendDatagram(hUDPSocket, RoomGroup(m_szMyIP), kRoomCommandUdpPort, datagram, sizeof datagram);
  return 1;
}

// What this thread tells now: its mark, the client box that alone is told, and who has told it.
static thread_local std::string gMark, gOnlyTo, gTeller;

// The two filters look at different addresses. gOnlyTo matches the device itself, so phones behind
// that box are left out. gTeller matches the sender, so a client box that has told something is
// left out together with the phones it relays for.
static std::vector<NoticeReceiver> Audience() {
  std::vector<NoticeReceiver> audience = NoticeReceivers();
  if (!gOnlyTo.empty()) std::erase_if(audience, [](const auto& each) { return each.device != gOnlyTo; });
  if (!gTeller.empty()) std::erase_if(audience, [](const auto& each) { return each.sender == gTeller; });
  return audience;
}

// The datagram goes to the address the registration came from. For a relayed phone that is the
// client box, which learns from TargetIp whom the text is for.
static void SendNotice(const NoticeReceiver& receiver, std::string text) {
  if (receiver.relayed) text += " TargetIp:" + receiver.device;
  LogRequest("", text);
  // Only client boxes get the mark; phones receive the plain text. The log line above is written
  // before the mark is added.
  if (receiver.isBox) text = WithPostscript(text, gMark);
  SendDatagram(*receiver.udp, receiver.sender, receiver.port, text.c_str(), text.size() + 1);
}

int STBSendUDPListMsg(std::string_view text) {
  for (const NoticeReceiver& receiver : Audience()) SendNotice(receiver, std::string(text));
  return 1;
}

int STBSendTCPMsg(std::string_view text) {
  if (gBoxType == kMainBox) return STBSendTCPListMsg(text);
  // Copies the text, because it is sent later on another thread, when the caller's view may be
  // gone.
  Post(m_szMyIP, std::make_shared<const std::string>(text));
  return 1;
}

int STBSendTCPListMsg(std::string_view text) {
  const auto plain = std::make_shared<const std::string>(text);
  // The mark is added here because gMark belongs to the calling thread; an outbox's thread would
  // find its own, empty one. All receivers share these two strings.
  const auto marked = std::make_shared<const std::string>(WithPostscript(*plain, gMark));
  for (const NoticeReceiver& receiver : Audience()) {
    if (!receiver.relayed) Post(receiver.device, receiver.isBox ? marked : plain);
  }
  return 1;
}

// The IP alone decides whether a display is known: the same IP with another port is not added, and
// the first port stays. Search and insertion share one lock, so two callers cannot both add it.
void STBCreateCommUDPSocketList(int, const char* ip, int port) {
  DisplayReceiver added;
  if (!ip || !*ip || !MakeAddress(ip, port, added.address)) return;
  added.ip = ip;
  std::lock_guard held(TagUDPCommSocketMutex);
  auto known = std::find_if(TagCommUDPSocketList.begin(), TagCommUDPSocketList.end(),
                            [&](const DisplayReceiver& receiver) { return receiver.ip == added.ip; });
  if (known != TagCommUDPSocketList.end()) return;
  DebugLog(kLog, __LINE__, "add new 1 szDestIP = %s", ip);
  TagCommUDPSocketList.push_back(std::move(added));
}

// Compares the IP as text. An IP that is not in the list gets nothing and leaves no log line.
void CommUDPSendDataFun(const char* text, const char* ip) {
  if (!text || !ip) return;
  std::lock_guard held(TagUDPCommSocketMutex);
  for (const DisplayReceiver& receiver : TagCommUDPSocketList) {
    if (receiver.ip != ip) continue;
    if (!hUDPSocket || !SendTo(hUDPSocket.get(), receiver.address, text, strlen(text) + 1)) {
      DebugLog(kLog, __LINE__, "Send service's data error...\n");
    }
  }
}

int STBSendUDPRecordMsg(std::string_view text) {
  std::string ip;
  sockaddr_in server;
  if (!GetConnectedQueryServer(ip) || !MakeAddress(ip, kRecordPort, server)) {
    DebugLog(kLog, __LINE__, "GetConnectedQueryServer error\n");
    return -1;
  }
  char datagram[256] = {};
  // Keeps at most 255 bytes and the closing zero. Unlike STBSendUDPMsg, this sends just the text
  // and its zero, not the whole buffer.
  text = gbk::Cut(text, sizeof datagram - 1);
  text.copy(datagram, text.size());
  Descriptor udp = UdpSocket();
  return udp && SendTo(udp.get(), server, datagram, text.size() + 1) ? 0 : -2;
}

SongVolumeRecord pInfoToDB;

// Sends what pInfoToDB holds at this moment, so the record must be filled before the call.
void STBSendRecordnfo(int flag) {
  if (flag != 1) return;
  const SongVolumeRecord& record = pInfoToDB;
  std::string text = CommandText("UTVOL: STB:%s,CUR:%s,PRE:%s,INI:%d,CRV:%d,CSV:%d,PRV:%d,PSV:%d",
                                 record.box.c_str(), record.song.c_str(), record.previousSong.c_str(),
                                 record.initialVolume, record.currentVolume, record.currentSongVolume,
                                 record.previousVolume, record.previousSongVolume);
  DebugLog(kLog, __LINE__, "%s", text.c_str());
  STBSendUDPRecordMsg(text);
}

// Asks the venue first for the waiter server's address, then for this room, and gives up with 0 if
// either has no row. The result 1 means the text was sent in full; no answer is read.
int CallWaiter(int kind) {
  struct Waiter {
    char ip[16];
  };
  struct Room {
    char first[12];
    char second[40];
  };
  auto waiter = Query<Waiter>(Ask::kVenue, CommandLine("Get_WaiterSvrIP").Add("STB_IP", m_szMyIP).End());
  if (waiter.empty()) return 0;
  auto room = Query<Room>(
      Ask::kVenue,
      CommandText("Get_RoomInfo Room_ID:0 Room_SerialNO:NULL Room_IPAddress:%s\r\n\r\n", m_szMyIP));
  if (room.empty()) return 0;
  std::string first(gbk::Field(room[0].first)), second(gbk::Field(room[0].second));
  // The room's second field is a line of its own, left out if it is UNKNOWN. With kind 3 and first
  // field A1, the lines are WAITER, A1, 3 and an empty one; a second field VIP would stand after
  // the 3.
  std::string text = second == "UNKNOWN" ? CommandText("WAITER\r\n%s\r\n%d\r\n\r\n", first.c_str(), kind)
                                         : CommandText("WAITER\r\n%s\r\n%d\r\n%s\r\n\r\n", first.c_str(),
                                                       kind, second.c_str());
  Descriptor connection;
  // One limit of 5 seconds for connecting and sending together; the queries above are not counted
  // in it.
  int64_t deadline = MonotonicMs() + kSendMs;
  return Connect(connection, gbk::Field(waiter[0].ip), kWaiterPort, deadline) == Io::kDone &&
         SendAll(connection.get(), text.data(), text.size(), deadline) == Io::kDone;
}

// ---- The numbered notices ----

namespace {

// kUdpTwice sends the same text two times, so that one lost datagram does not lose the notice.
enum class Way { kNone, kUdp, kUdpTwice, kTcp };

using Number = int (*)(intptr_t value);

// What one role sends: the notice's own number, then these numbers, then the text fill the format.
struct Form {
  Way way = Way::kNone;
  // Must take the notice's number first, then either one text or as many integers as the form has
  // numbers. The compiler does not check this, as TextOf switches the warning off.
  const char* format = nullptr;
  // Read up to the first null entry, and not at all if the form has a text function.
  Number numbers[4] = {};
  std::string (*text)(intptr_t value) = nullptr;
};

// What a notice tells of. How a thing is now is what was told last of it: a client box that has missed that
// hears it again.
enum Thing : uint8_t {
  kNews,  // told once
  kPartyLeft,
  kRoomIsOpen,
  kTimeIsUp,
  kQueue,
  kPause,
  kVoice,
  kMute,
  kVolume,
  kKey,
  kMicrophones,
  kBroadcast,
  kRecording,
  kConfession,
  kUsers,
  kVideoKind,
  kAudioKind,
  // The count of the things, and so the size of gTold: it must stay last. Several numbers can
  // share a thing, and the later one replaces the earlier: 94 and 1006 are both kConfession.
  kThings,
};

struct Notice {
  int number;
  Thing of;
  // gBoxType decides which of the two is used. A form left empty sends nothing.
  Form main, client;
  void (*mainActs)(intptr_t value) = nullptr;  // in place of a form
};

int Zero(intptr_t) { return 0; }
int Value(intptr_t value) { return static_cast<int>(value); }
// Like the other functions here that ignore their argument, this reads the state when the text is
// made. A repeated notice therefore tells how things are now, not how they were when it was first
// sent.
int Paused(intptr_t) { return GetVideoStatus() == 2; }
int Channel(intptr_t) { return AudioChannelStatus(); }
int Muted(intptr_t) { return GetMuteStatus() != 0; }
int Volume(intptr_t) { return KR_VideoGetVolume(); }
int Key(intptr_t) { return info.YinDiao; }
int Microphone(intptr_t) { return info.MicVolume; }
int BroadcastStatus(intptr_t) { return KRGetBroadcastStatus(); }
int BroadcastKind(intptr_t) { return BroadCastType; }
// Here the value is a pointer, and 0 gives an empty text. Remember compares a form's text function
// with this one to know that it must copy the text.
std::string ValueText(intptr_t value) { return value ? reinterpret_cast<const char*>(value) : ""; }
std::string Greeting(intptr_t) { return gszGreetingMsg; }
// Empties the buffer after reading, so an order number goes out with one notice only; the next one
// has an empty number until the buffer is filled again.
std::string PayOrder(intptr_t) {
  std::string order(gbk::Field(gpAlipayOrderCurNo));
  memset(gpAlipayOrderCurNo, 0, sizeof gpAlipayOrderCurNo);
  return order;
}

// The community's playback carries its own text; the playback's start is the main box's, its request the
// client's.
std::string Recording(intptr_t value) {
  constexpr int kPlaybackStarted = 0x40000020, kPlaybackAsked = 0x40000010;
  const int code = static_cast<int>(value);
  const std::string text = std::to_string(code);
  // On the main box the started code goes out as 1073741856 followed by the Json text. The asked
  // code there, any other code, or a missing recordingJson gives the bare decimal number.
  if (code != (gBoxType == kMainBox ? kPlaybackStarted : kPlaybackAsked) || !gRoomSlots.recordingJson)
    return text;
  // Takes ownership of the block and frees it through FreeBlock. A null result leaves the label
  // Json: with nothing after it.
  const std::unique_ptr<char, FreeBlock> json(gRoomSlots.recordingJson(code));
  return text + " Json:" + (json ? json.get() : "");
}

void SendSongList(intptr_t);
void SendBoxesSongList(intptr_t);
void SendPlayingSong(intptr_t);
void SendSungSongs(intptr_t);
void SendScore(intptr_t);

// Blanks and colons differ from row to row: the phones know each text as it stands.
constexpr Notice kNotices[] = {
    {1, kNews, {}, {Way::kUdp, "%2d: ClientID:%d", {Zero}}, SendSongList},
    {2, kNews, {}, {Way::kUdp, "%2d: ClientID:%d", {Zero}}, SendPlayingSong},
    {5, kNews, {}, {Way::kUdp, "%2d: ClientID:%d", {Zero}}},
    {6, kNews, {}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {7, kPause, {Way::kUdpTwice, "STBCMD:%2d: Pause:%d", {Paused}}, {Way::kUdp, "%2d: ClientID:%d", {Zero}}},
    {9, kVoice, {Way::kUdpTwice, "STBCMD:%2d: YBC:%d", {Channel}}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {11, kMute, {Way::kUdpTwice, "STBCMD:%2d: Mute:%d", {Muted}}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {13,
     kVolume,
     {Way::kUdpTwice, "STBCMD:%2d: VOL:%d", {Volume}},
     {Way::kUdp, "%2d:ModfiyType:%d ClientID:%d", {Value, Zero}}},
    {15,
     kKey,
     {Way::kUdpTwice, "STBCMD:%2d: TONE:%d", {Key}},
     {Way::kUdp, "%2d:ToneType:%d ClientID:%d", {Value, Zero}}},
    {18,
     kNews,
     {Way::kUdp, "CALLSERVICE:%2d:CallType:%d ClientID:%d", {Value, Zero}},
     {Way::kUdp, "%2d:CallType:%d ClientID:%d", {Value, Zero}}},
    {19,
     kMicrophones,
     {Way::kUdpTwice, "STBCMD:%2d: MIC:%d", {Microphone}},
     {Way::kUdp, "%2d:ModfiyType:%d ClientID:%d", {Value, Zero}}},
    {22, kNews, {}, {Way::kUdp, "%2d:HunYinType:%d ClientID:%d", {Value, Zero}}},
    {23, kNews, {}, {Way::kUdp, "%2d:XiaoGuoType:%d ClientID:%d", {Value, Zero}}},
    {25, kNews, {Way::kUdpTwice, "STBCMD:%2d: TIME:%d", {Value}}, {}},
    {26, kTimeIsUp, {Way::kUdpTwice, "STBCMD:%2d: PERCENT:%d", {Value}}, {}},
    {27, kPartyLeft, {Way::kUdpTwice, "STBCMD:%2d: TIME:%d", {Zero}}, {}},
    {28,
     kBroadcast,
     {Way::kUdp,
      "STBCMD:%2d: BroadCast:%d BroadCastStatus:%d VOL:%d BroadCastType:%d",
      {Value, BroadcastStatus, Volume, BroadcastKind}},
     {Way::kUdp, "%2d:BroadCast:%d BroadCastType:%d", {Value, BroadcastKind}}},
    {29,
     kRecording,
     {Way::kUdp, "STBCMD:%2d: Record:%s", {}, Recording},
     {Way::kUdp, "%2d: Record:%s", {}, Recording}},
    {30, kNews, {Way::kUdpTwice, "STBCMD:%2d: MemberSerianNO:%s", {}, ValueText}, {}},
    {32, kPartyLeft, {Way::kUdpTwice, "STBCMD:%2d"}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {34, kNews, {Way::kUdpTwice, "STBCMD:%2d"}, {Way::kUdp, "%2d:CT:%d ClientID:%d", {Value, Zero}}},
    {39, kNews, {}, {Way::kUdp, "%2d: ClientID:%d", {Zero}}, SendSungSongs},
    {47, kNews, {}, {Way::kUdpTwice, "%2d:GreetingMsg:%s", {}, Greeting}},
    {48, kRoomIsOpen, {Way::kUdpTwice, "STBCMD:%2d"}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {49, kNews, {}, {}, SendScore},
    {51, kPartyLeft, {Way::kUdpTwice, "STBCMD:%2d"}, {}},
    {54, kNews, {Way::kUdp, "STBCMD:%2d No:%s", {}, PayOrder}, {}},
    {55, kNews, {Way::kUdp, "STBCMD:%2d"}, {Way::kUdp, "%2d:ClientID:%d", {Zero}}},
    {56,
     kNews,
     {Way::kUdp, "STBCMD:%2d: TransLyric:%d", {Value}},
     {Way::kUdp, "%2d: TransLyric:%d", {Value}}},
    {94, kConfession, {Way::kTcp, "STBCMD:%4d: param:%s", {}, ValueText}, {}},
    {1000, kQueue, {}, {}, SendBoxesSongList},
    {1003,
     kNews,
     {Way::kTcp, "STBCMD:%4d: IphoneVoice_Msg:%s", {}, ValueText},
     {Way::kTcp, "%4d: IphoneVoice_Msg:%s", {}, ValueText}},
    {1004,
     kUsers,
     {Way::kTcp, "STBCMD:%4d: LoginUser:%d", {Value}},
     {Way::kTcp, "%4d: LoginUser:%d", {Value}}},
    {1005,
     kNews,
     {Way::kTcp, "STBCMD:%4d: SongClimax:%d", {Value}},
     {Way::kTcp, "%4d: SongClimax:%d", {Value}}},
    {1006,
     kConfession,
     {Way::kTcp, "STBCMD:%4d: Confess:%d", {Value}},
     {Way::kTcp, "%4d: Confess:%d", {Value}}},
    {1007, kVideoKind, {Way::kTcp, "STBCMD:%4d: CurrentVideoPlayType:%d", {Value}}, {}},
    {1008, kAudioKind, {Way::kTcp, "STBCMD:%4d: CurrentAudioPlayType:%d", {Value}}, {}},
};

void Send(Way way, const std::string& text) {
  if (way == Way::kTcp) {
    STBSendTCPMsg(text);
    return;
  }
  STBSendUDPMsg(text);
  if (way == Way::kUdpTwice) STBSendUDPMsg(text);
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
// Number 7 while paused gives "STBCMD: 7: Pause:1", the number being padded to two places. Unused
// entries of filled are passed too; a format ignores arguments beyond those it names.
std::string TextOf(int number, const Form& form, intptr_t value) {
  if (form.text) return CommandText(form.format, number, form.text(value).c_str());
  int filled[4] = {};
  for (int i = 0; i < 4 && form.numbers[i]; ++i) filled[i] = form.numbers[i](value);
  return CommandText(form.format, number, filled[0], filled[1], filled[2], filled[3]);
}
#pragma GCC diagnostic pop

void SendForm(int number, const Form& form, intptr_t value) {
  if (form.way != Way::kNone) Send(form.way, TextOf(number, form, value));
}

// Gives null for a number that is not in the table. The pointer leads into the constant table and
// stays valid.
const Notice* NoticeOf(int number) {
  const Notice* notice = std::ranges::find(kNotices, number, &Notice::number);
  return notice == std::end(kNotices) ? nullptr : notice;
}

void SendPlayState() {
  STBSendInfo(7, 0);
  STBSendInfo(9, 0);
}

// Notices 7 and 9 go out before and after the client boxes' list. As each is sent twice, one call
// sends a receiver the pause state four times.
void SendSongList(intptr_t) {
  GetUnPlaySong(1);
  SendPlayState();
  STBSendInfo(1000, 0);
  SendPlayState();
}

// Notice 1000 is remembered as kQueue, so TellAgain comes through here too and the list is made
// anew.
void SendBoxesSongList(intptr_t) { GetUnPlaySongForClientSTB(1000); }

void SendSungSongs(intptr_t) { GetUnPlayedSong(39); }

void SendPlayingSong(intptr_t) {
  uint32_t id = 0;
  uint8_t mediaType = 0;
  SongName name;
  std::string serial, actor;
  // Without a playing song nothing is sent, though STBSendInfo still returns 1.
  if (!GetPlayingMediaMoreInfo(id, name, mediaType, serial, actor)) return;
  Send(Way::kUdpTwice, CommandText("STBCMD:%2d: dwMediaID%d szMediaName%s szActorName%s btMediaType%d", 2,
                                   static_cast<int>(id), InScript(name, ScriptOf(mediaType)).c_str(),
                                   actor.c_str(), mediaType));
}

// Takes everything from ScoreInfo at the time of sending; the value passed to the notice plays no
// part.
void SendScore(intptr_t) {
  std::string text = CommandText("STBCMD:%2d:SCORE:%.2lf SUMSCORE:%d SONGID:%s AppID:%s UserID:%s from:%s",
                                 49, ScoreInfo.current.load(), ScoreInfo.total.load(), ScoreInfo.songId,
                                 ScoreInfo.appId, ScoreInfo.userId, m_szMyIP);
  DebugLog(kLog, __LINE__, "SendScoreMsgToServer%s", text.c_str());
  Send(Way::kUdp, text);
}

struct Told {
  int number = 0;  // 0: nothing yet
  intptr_t value = 0;
  std::string text;  // of a value that is one
  int64_t when = 0;  // no two are the same
};
std::mutex gToldLock;
std::array<Told, kThings> gTold;

// Number 7 told at 123456 gives " 7=123456 ". The blanks on both sides keep a search from finding
// it inside 17=123456 or 7=1234567. A thing not yet told has an empty mark.
std::string MarkOf(const Told& told) {
  return told.number ? CommandText(" %d=", told.number) + std::to_string(told.when) + " " : "";
}

Told Remember(const Notice& notice, intptr_t value) {
  if (notice.of == kNews) return {};
  std::string text;
  // The record keeps a copy of the text and a value of 0, since the caller's pointer may not
  // outlive the call. The caller's own value is unchanged and still serves the first sending.
  if (notice.main.text == ValueText) text = ValueText(std::exchange(value, 0));  // the pointer's text goes
  std::lock_guard held(gToldLock);
  static int64_t last = 0;
  // Rises with every record, even within one millisecond: two notices at 5000 get 5000 and 5001.
  // It thus serves as the order of the notices and as part of their marks.
  last = std::max(last + 1, MonotonicMs());
  return gTold[notice.of] = {notice.number, value, text, last};
}

void Tell(const Notice& notice, intptr_t value, const Told& told) {
  // Saved and put back because notices nest: number 1 sends 7, 9 and 1000 through STBSendInfo,
  // each with a mark of its own.
  const std::string outer = std::exchange(gMark, MarkOf(told));
  notice.mainActs ? notice.mainActs(value) : SendForm(notice.number, notice.main, value);
  gMark = outer;
}

std::vector<Told> MissedBy(const Registration& box) {
  constexpr int kOnItsWay = 2000;  // by TCP a lost packet takes a second
  std::array<Told, kThings> all;
  {
    std::lock_guard held(gToldLock);
    // A copy, so the lock is not held while the notices are compared.
    all = gTold;
  }
  // These are over. A box that has just been started has had no party before the one that is here.
  const int64_t opened = all[kRoomIsOpen].when, left = all[kPartyLeft].when;
  // Time was up for an earlier party if the room has been opened or left since. With opened 100
  // and left 500, a notice from 400 is dropped and one from 600 stays.
  if (all[kTimeIsUp].when < std::max(opened, left)) all[kTimeIsUp] = {};
  // Dropped only if both the opening and the box's start are later. With left 500 and opened 700,
  // a box that began at 600 is not told, but one that began at 300 is.
  if (left < std::min(opened, box.began)) all[kPartyLeft] = {};

  // For a known box that came at 10000, only notices from before 8000 can count as missed; later
  // ones may still be on their way. For a new box the time does not matter.
  const int64_t arrived = box.isNew ? INT64_MAX : box.came - kOnItsWay;
  const auto isMissed = [&](const Told& told) {
    // An empty mark is found in any string, so a thing that was not told or was cleared above does
    // not count as missed.
    return told.when < arrived && box.marks.find(MarkOf(told)) == box.marks.npos;
  };
  // A party takes much with it: all that has been told since is told after it.
  int64_t since = INT64_MAX;
  // If the party's end at 3000 was missed, a volume notice from 3500 is told again even though the
  // box has its mark.
  for (const Thing change : {kPartyLeft, kRoomIsOpen})
    if (isMissed(all[change])) since = std::min(since, all[change].when);
  std::vector<Told> missed;
  std::ranges::copy_if(all, std::back_inserter(missed), [&](const Told& told) {
    return told.number && (told.when >= since || isMissed(told));
  });
  // Repeated in the order they were first told, so that an older notice does not undo the effect
  // of a newer one.
  std::ranges::sort(missed, {}, &Told::when);
  return missed;
}

}  // namespace

// Returns 0 only for an unknown number; 1 does not mean that anything was sent or has arrived.
int STBSendInfo(int number, intptr_t value) {
  const Notice* notice = NoticeOf(number);
  if (!notice) return 0;
  // On the main box the notice is remembered before it is told, because its text for client boxes
  // carries the mark that Remember gives it.
  if (gBoxType == kMainBox)
    Tell(*notice, value, Remember(*notice, value));
  else
    SendForm(number, notice->client, value);
  return 1;
}

// The teller is left out while the receivers are chosen, which is finished when STBSendInfo
// returns; texts still waiting in outboxes are not affected by the clearing.
void TellOthers(int number, const std::string& teller) {
  gTeller = teller;
  STBSendInfo(number, 0);
  gTeller.clear();
}

// Goes around Remember, so the notices keep their first marks and the record of what was told last
// stays as it is.
void TellAgain(const Registration& box) {
  const std::vector<Told> missed = MissedBy(box);
  if (missed.empty()) return;
  DebugLog(kLog, __LINE__, "%s has missed notices: %zu are told again", box.box.c_str(), missed.size());
  gOnlyTo = box.box;
  // The list is this function's own copy, so the text pointers handed to Tell stay valid even if
  // another thread replaces the record meanwhile.
  for (const Told& told : missed)
    Tell(*NoticeOf(told.number),
         told.text.empty() ? told.value : reinterpret_cast<intptr_t>(told.text.c_str()), told);
  gOnlyTo.clear();
}

}  // namespace ktv
