#include "ktv/room/client_boxes.h"

#include <poll.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <list>
#include <memory>
#include <mutex>
#include <string>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/connection.h"
#include "ktv/net/venue_link.h"
#include "ktv/play_state.h"
#include "ktv/room_slots.h"

namespace ktv {

ReceivedLists gReceivedLists;

namespace {

constexpr char kLog[] = "ktv/clientbox";
constexpr int kMainBoxPort = 6665, kClientBoxPort = 6666;
constexpr int kBacklog = 10;
constexpr int kSendMs = 5000;
constexpr size_t kMostList = 8 << 20;

bool Is(const std::string& method, const char* name) { return strcasecmp(method.c_str(), name) == 0; }

std::string Request(const char* method, int cseq, std::string_view headers = {}) {
  return std::string(method) + " * KTV/1.0\r\nCSeq:" + std::to_string(cseq) + "\r\n" + std::string(headers) +
         "\r\n";
}

std::string StatusFor(const std::string& request) {
  std::string cseq, reply;
  KRKtvGetValueFromResponse(request, cseq, "CSeq");
  KRKtvCreateResponseHeader(reply, false, atoi(cseq.c_str()));
  return reply + "\r\n";
}

// A socket that several threads send on, whole texts each.
class Sender {
 public:
  void Open(Descriptor connection) {
    std::lock_guard held(lock_);
    connection_ = std::move(connection);
  }
  bool Send(std::string_view text) {
    std::lock_guard held(lock_);
    return connection_ &&
           SendAll(connection_.get(), text.data(), text.size(), MonotonicMs() + kSendMs) == Io::kDone;
  }

 private:
  std::mutex lock_;
  Descriptor connection_;
};

// ---- Lists for client boxes

std::mutex gClientListCrtSec;  // taken after the song list's lock
std::vector<SongWire> gSendBuff;
std::vector<ActorWire> gActorSendBuff;

template <typename Record>
std::string ListMessage(const char* method, const std::vector<Record>& records) {
  std::lock_guard held(gClientListCrtSec);
  size_t bytes = records.size() * sizeof(Record);
  std::string text = Request(method, 1000, "listcount:" + std::to_string(bytes) + "\r\n");
  return text.append(reinterpret_cast<const char*>(records.data()), bytes);
}

// ---- Main box: its connected client boxes

struct ClientBox {
  std::string ip;
  Descriptor mRevc_socket;  // the client box's requests
  Sender sender;            // replies, lists and notices
  Worker handler;           // last: it ends before the sockets close
};
std::mutex gSocketListMutex;
std::list<std::unique_ptr<ClientBox>> ClientSocketHead;
std::atomic<bool> bPauseListen{false};
Worker gListener;

std::string ReplyToClient(const std::string& request) {
  std::string method, param;
  if (!KRKtvGetMethodFromRequest(request, method)) return "\r\n";
  if (Is(method, "GETLIST")) return ListMessage("LIST", gSendBuff);
  if (Is(method, "GETLIST1")) return ListMessage("LIST1", gSendBuff);
  if (Is(method, "ACTORLIST")) return ListMessage("ACTORLIST", gActorSendBuff);
  if (Is(method, "KTVNEXT")) {
    KRKtvGuestsNext();
  } else if (Is(method, "APPENDMEDIA") || Is(method, "APPENDACTOR")) {
    KRKtvRunCommandCallback(Is(method, "APPENDMEDIA") ? "APPENDMEDIA" : "APPENDACTOR", request);
  } else {
    KRKtvGetValueFromResponse(request, param, "param");
    KRKtvRunCommandCallback(method, param);
  }
  return StatusFor(request);
}

void ServeClientBox(Worker& self, ClientBox& client) {
  std::string request;
  while (!bPauseListen &&
         WaitFor(client.mRevc_socket.get(), POLLIN, MonotonicMs() + 30000, &self) == Io::kDone) {
    if (!KRKtvRecvResponse(request, client.mRevc_socket.get())) break;
    if (request.starts_with("KTV/")) continue;
    if (!client.sender.Send(ReplyToClient(request))) break;
  }
  DebugLog(kLog, __LINE__, "client  %s  gone", client.ip.c_str());
}

void AcceptClientConnect(int listener) {
  sockaddr_in from = {};
  socklen_t size = sizeof from;
  auto client = std::make_unique<ClientBox>();
  client->mRevc_socket =
      Descriptor(accept4(listener, reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
  if (!client->mRevc_socket) return;
  client->ip = AddressText(from);
  Descriptor back;
  if (Connect(back, client->ip, kClientBoxPort, MonotonicMs() + kSendMs) != Io::kDone) {
    DebugLog(kLog, __LINE__, "Can't connect sockSend --> main box.");
    return;
  }
  client->sender.Open(std::move(back));
  DebugLog(kLog, __LINE__, "client  %s  connect", client->ip.c_str());
  // Listed before its first request is served: whoever has had an answer gets the notices too.
  ClientBox& one = *client;
  std::lock_guard held(gSocketListMutex);
  ClientSocketHead.push_back(std::move(client));
  one.handler.Start("client box", [&one](Worker& self) { ServeClientBox(self, one); });
}

void ListenForClientBoxes(Worker& self) {
  Descriptor listener;
  while (!self.Stopping() && !bPauseListen) {
    if (!listener) listener = Listen(kMainBoxPort, kBacklog);
    if (!listener) {
      self.Wait(5000);
      continue;
    }
    if (WaitFor(listener.get(), POLLIN, MonotonicMs() + 1000, &self) == Io::kDone)
      AcceptClientConnect(listener.get());
    std::lock_guard held(gSocketListMutex);
    std::erase_if(ClientSocketHead, [](const auto& client) { return !client->handler.Running(); });
  }
}

// ---- Client box: its main box

Sender gToMainBox;
Worker gConnector, gReceiver;

struct LinkCommand {
  int command;
  const char* method;
};
constexpr LinkCommand kCommands[] = {{1, "KTVNEXT"},
                                     {kAppendMediaRequest, "APPENDMEDIA"},
                                     {kGetList, "GETLIST"},
                                     {kGetList1, "GETLIST1"},
                                     {kGetActorList, "ACTORLIST"},
                                     {kAppendActorRequest, "APPENDACTOR"},
                                     {kCallWaiterRequest, "CLIENTCALLWAITER"}};

bool ConnectToMainBox(Worker& self) {
  Descriptor connection;
  if (Connect(connection, gKtv.mMainBoxAddr, kMainBoxPort, MonotonicMs() + 50000, &self) != Io::kDone)
    return false;
  gToMainBox.Open(std::move(connection));
  return true;
}

void AskMainBox(Worker& self) {
  if (!ConnectToMainBox(self)) {
    DebugLog(kLog, __LINE__, "Can't connect mainbox--> clientbox()");
    return;
  }
  SetBoxLinkRunning(true);
  int cseq = 10000;
  while (!self.Stopping()) {
    EngineLinkCommand asked;
    if (!WaitForEngineCommand(500, asked)) continue;
    if (asked.command == kReconnect) {
      gToMainBox.Open(Descriptor());
      if (self.Wait(5000)) ConnectToMainBox(self);
      EngineCommandHandled();
      continue;
    }
    auto known = std::find_if(std::begin(kCommands), std::end(kCommands),
                              [&](const LinkCommand& row) { return row.command == asked.command; });
    if (known == std::end(kCommands)) continue;
    cseq += 2;
    if (!gToMainBox.Send(Request(known->method, cseq, asked.body))) {
      DebugLog(kLog, __LINE__, "clinet box send to main boa error!!!");
      if (self.Wait(5000)) ConnectToMainBox(self);
      continue;
    }
    if (asked.command != kGetList && asked.command != kGetActorList)
      EngineCommandHandled();  // else the list does it
  }
  SetBoxLinkRunning(false);
}

template <typename Record>
bool ReceiveList(int fd, const std::string& request, void (*take)(const std::vector<Record>&)) {
  std::string count;
  KRKtvGetValueFromResponse(request, count, "listcount");
  long bytes = atol(count.c_str());
  if (bytes < 0 || static_cast<size_t>(bytes) > kMostList || bytes % sizeof(Record) != 0) return false;
  std::vector<Record> records(bytes / sizeof(Record));
  if (SocketRecvUntilDone(fd, records.data(), static_cast<int>(bytes)) != bytes) return false;
  if (take) take(records);
  return true;
}

void TakeRecordStatus(const std::string& request) {
  std::string status, language, name;
  if (!KRKtvGetValueFromResponse(request, status, "RecordStatus") ||
      !KRKtvGetValueFromResponse(request, language, "SongLangID") ||
      !KRKtvGetValueFromResponse(request, name, "SongName")) {
    return;
  }
  NoteSong({name, static_cast<uint8_t>(atoi(language.c_str()))});
  gRoomSlots.queueHasChanged();
}

bool HandleMainBoxRequest(int fd, const std::string& request) {
  std::string method;
  KRKtvGetMethodFromRequest(request, method);
  if (Is(method, "CLIENTTIMEPROMPT"))
    gRoomSlots.mainBoxTimeIsUp();
  else if (Is(method, "CLOSEROOM"))
    gRoomSlots.mainBoxHasClosed();
  else if (Is(method, "REDRAWCURRENWINDOW"))
    gRoomSlots.queueHasChanged();
  else if (Is(method, "GETRECORDSTATUS"))
    TakeRecordStatus(request);
  bool songs = Is(method, "LIST") || Is(method, "LIST1"), singers = Is(method, "ACTORLIST");
  if (!songs && !singers) return true;
  if (songs ? !ReceiveList(fd, request, gReceivedLists.songs)
            : !ReceiveList(fd, request, gReceivedLists.singers)) {
    return false;
  }
  if (Is(method, "LIST1"))
    gRoomSlots.queueHasChanged();
  else
    EngineCommandHandled();
  return gToMainBox.Send(StatusFor(request));
}

// Until the connection breaks or is quiet for a minute.
void HearMainBox(Worker& self, int fd) {
  std::string request;
  int cseq = 1000;
  for (int quiet = 0; quiet < 3;) {
    Io io = WaitFor(fd, POLLIN, MonotonicMs() + 20000, &self);
    if (io == Io::kTimeOut) {
      DebugLog(kLog, __LINE__, "still alive");
      if (++quiet < 3) gToMainBox.Send(Request("LIVE", ++cseq));
      continue;
    }
    if (io != Io::kDone || !KRKtvRecvResponse(request, fd)) return;
    quiet = 0;
    if (KRKtvIsSeverRequest(request) && !HandleMainBoxRequest(fd, request)) return;
  }
}

void ListenToMainBox(Worker& self) {
  Descriptor listener = Listen(kClientBoxPort, kBacklog);
  while (listener && !self.Stopping()) {
    if (WaitFor(listener.get(), POLLIN, -1, &self) != Io::kDone) continue;
    sockaddr_in from = {};
    socklen_t size = sizeof from;
    Descriptor connection(
        accept4(listener.get(), reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!connection || AddressText(from) != gKtv.mMainBoxAddr) continue;
    EngineCommandHandled();
    HearMainBox(self, connection.get());
    connection.Close();
    if (!self.Stopping()) KRKtvReconnect();
  }
}

}  // namespace

void ClientGetNewList(std::vector<SongWire> songs) {
  DebugLog(kLog, __LINE__, "song count: %zu", songs.size());
  {
    std::lock_guard held(gClientListCrtSec);
    gSendBuff = std::move(songs);
  }
  SendSelectToClient(Request("GETLIST", 155));
}

void ClientActorList(std::vector<ActorWire> singers) {
  std::lock_guard held(gClientListCrtSec);
  gActorSendBuff = std::move(singers);
}

void ClientTimePrompt() { SendSelectToClient(Request("CLIENTTIMEPROMPT", 311)); }
void ClientCloseRoom() { SendSelectToClient(Request("CLOSEROOM", 311)); }
void ClientRedrawCurrentWindow() { SendSelectToClient(Request("REDRAWCURRENWINDOW", 411)); }

void SendSelectToClient(std::string_view text) {
  std::lock_guard held(gSocketListMutex);
  for (const auto& client : ClientSocketHead) {
    if (!client->sender.Send(text))
      DebugLog(kLog, __LINE__, "send to client select--->mainbox -->one client box");
  }
}

void CreateMainBoxListenThread() {}

void MainBoxListenThread() {
  bPauseListen = false;
  gListener.Start("client boxes", ListenForClientBoxes);
}
void PauseMainBoxListen() { bPauseListen = true; }
void ClientBoxConnectThread() { gConnector.Start("to main box", AskMainBox); }
void ClientBoxListenThread() { gReceiver.Start("from main box", ListenToMainBox); }

void StopBoxLink() {
  gConnector.Stop();
  gReceiver.Stop();
  gListener.Stop();
  gToMainBox.Open(Descriptor());
  std::list<std::unique_ptr<ClientBox>> clients;
  {
    std::lock_guard held(gSocketListMutex);
    clients.swap(ClientSocketHead);
  }
}

}  // namespace ktv
