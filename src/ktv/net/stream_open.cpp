// Finds a video server that has the file, and goes on at another one when it fails.

#include <algorithm>
#include <climits>
#include <utility>

#include "device/back_buffer.h"
#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/patience.h"
#include "ktv/net/servers.h"
#include "ktv/net/stream.h"
#include "ktv/net/stream_reader.h"
#include "ktv/net/vsp_reply.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "widget/image.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/videostream";
constexpr int kMostRedirects = 5;
constexpr size_t kMostReply = 64 * 1024, kShortHost = 4;
// Reads without a byte before a server is given up. Their time is also the most that its whole reply may
// take.
constexpr int kGroupSilences = 3, kUrlSilences = 11, kLookSilences = 1;
constexpr int kNamedSilences = 2;  // phones name servers too, and the room waits for the reply

enum class Result {
  kOpened,
  kNoConnection,
  kNotSent,
  kNoReply,
  kSilent,
  kNoRedirect,
  kRefused,
  kInterrupted
};

// Puts a connection where KRVideoStreamInterrupt finds it.
bool Adopt(VideoStream& stream, SocketPtr socket) {
  std::lock_guard held(stream.socketLock);
  stream.mStreamSocket = std::move(socket);
  return !stream.interrupted;
}

// Byte by byte up to the empty line: the media follow at once.
Result ReadReply(VideoStream& stream, int mostSilences, const Patience& patience, std::string& text) {
  for (int silences = 0; !text.ends_with("\r\n\r\n");) {
    char byte;
    int got = KRSocketRead(stream.mStreamSocket.get(), &byte, 1);
    if (stream.interrupted) return Result::kInterrupted;
    if (got < 0 || text.size() >= kMostReply) return Result::kNoReply;
    if (got == 0 && ++silences >= mostSilences) return Result::kSilent;
    if (patience.IsOver(0)) return Result::kSilent;
    if (got > 0) text += byte;
  }
  return Result::kOpened;
}

// Sends the request to one server and wherever it sends us on.
Result Ask(VideoStream& stream, const std::string& server, const std::string& request, int mostSilences,
           VspReply& reply) {
  // For the reply as a whole, wherever we are sent: a byte now and then does not draw it out.
  const int mostMs = mostSilences * kSocketPatience;
  const Patience patience({mostMs, INT_MAX, mostMs, int{kMostReply}});
  std::string address = server;
  for (int hops = 0; hops <= kMostRedirects; ++hops) {
    if (stream.interrupted) return Result::kInterrupted;
    DebugLog(kLog, __LINE__, "%s\n%s", address.c_str(), request.c_str());
    SocketPtr socket(KRSocketOpen(address.c_str(), 0, kVideoServerPort, kTcp));
    if (!socket) return Result::kNoConnection;
    if (!Adopt(stream, std::move(socket))) return Result::kInterrupted;
    int size = static_cast<int>(request.size());
    const bool sent = KRSocketWrite(stream.mStreamSocket.get(), request.data(), size) == size;
    if (stream.interrupted) return Result::kInterrupted;  // no fault of the server
    if (!sent) return Result::kNotSent;
    std::string text;
    Result read = ReadReply(stream, mostSilences, patience, text);
    if (read != Result::kOpened) return read;
    DebugLog(kLog, __LINE__, "%s", text.c_str());
    reply = ReadVspReply(text);
    if (reply.kind == VspReply::kOpened) return Result::kOpened;
    if (reply.kind == VspReply::kRefused) return Result::kRefused;
    if (reply.redirect.empty()) return Result::kNoRedirect;
    address = reply.redirect;
  }
  return Result::kNoRedirect;
}

// `what` is "", "movie " or "pre movie ": where the log shows a failure to come from.
void LogFailure(Result result, const char* what) {
  switch (result) {
    case Result::kNoConnection:
      DebugLog(kLog, __LINE__, "videostream %sexit2", what);
      break;
    case Result::kNotSent:
      DebugLog(kLog, __LINE__, "videostream %sexit3", what);
      break;
    case Result::kNoReply:
    case Result::kSilent:
      DebugLog(kLog, __LINE__, "videostream %sexit4", what);
      break;
    case Result::kNoRedirect:
      KRDebugFunction(kLog, __LINE__, "videostream exit5");
      break;
    case Result::kRefused:
      KRDebugFunction(kLog, __LINE__, *what ? "videostream REDIRECT 6" : "videostream exit6");
      break;
    default:
      break;
  }
}

// The least loaded server that has the file. One that refuses stays usable for other searches. Before this
// one gives up it asks the stream's own server, whatever has been made of it: perhaps only the connection
// broke. When that has `failed` it is not asked earlier, and if another one goes on, it is unusable until it
// announces itself.
bool ConnectToGroup(VideoStream& stream, int group, const std::string& request, VspReply& reply,
                    int* noServer, bool failed = false) {
  const std::string own = stream.server;
  const int ownId = stream.mStreamServerID;
  bool ownIsLeft = !own.empty();
  Addresses asked;  // once each: their announcements make them usable again meanwhile
  if (failed && ownIsLeft) asked.push_back(own);
  bool opened = false;
  KRDebugFunction(kLog, __LINE__, group ? "Get list media server " : "Get sand media server");
  while (!opened) {
    std::string address = own;
    int id = ownId;
    const bool isUsable = group ? GetMinConnectedServer(group, address, id, asked)
                                : GetMinConnectedMainServer(address, id, asked);
    if (!isUsable && !std::exchange(ownIsLeft, false)) {
      if (noServer) *noServer = group != 0;
      break;
    }
    asked.push_back(address);
    Result result = Ask(stream, address, request, kGroupSilences, reply);
    if (result == Result::kInterrupted) break;
    opened = result == Result::kOpened;
    const bool answers = opened || result == Result::kRefused;
    if (!answers || !isUsable) UpdataVideoServer(address.c_str(), id, 0, answers);
    if (opened) {
      if (failed && !own.empty() && address != own) UpdataVideoServer("127.0.0.1", ownId, 0, 0);
      stream.mStreamServerID = id;
      stream.server = address;
      break;
    }
    LogFailure(result, "");
    SetVideoServerError(id, 1);
  }
  ClearVideoServerError();
  KRDebugFunction(kLog, __LINE__, "exit videostream open");
  return opened;
}

// One server for a URL; its id when it comes from the table, else -1. False: the search ends here.
bool TryUrlServer(VideoStream& stream, const std::string& address, int tableId, const std::string& request,
                  const char* what, VspReply& reply, bool& opened) {
  Result result = Ask(stream, address, request, tableId < 0 ? kNamedSilences : kUrlSilences, reply);
  opened = result == Result::kOpened;
  if (opened) stream.server = address;
  if (opened || result == Result::kInterrupted) return false;
  LogFailure(result, what);
  if (tableId >= 0 && (result == Result::kNoConnection || result == Result::kSilent)) {
    UpdataVideoServer(address.c_str(), tableId, 0, 0);
    if (result == Result::kNoConnection) SetVideoServerError(tableId, 1);
  }
  return result == Result::kNoConnection || result == Result::kSilent || result == Result::kRefused;
}

// The URL's own host, then the main servers in the order of the table.
bool ConnectToUrl(VideoStream& stream, const UrlRequest& request, const char* what, VspReply& reply) {
  bool opened = false;
  bool goOn = request.host.size() <= kShortHost ||
              TryUrlServer(stream, request.host, -1, request.text, what, reply, opened);
  for (int n = 0; goOn; ++n) {
    std::string address;
    int id = 0, state = GetConnectedMainServerByNum(address, id, n);
    if (state == 1) {
      KRDebugFunction(kLog, __LINE__, "未找到主视频服务器 ,继续循环查询\n");
    } else if (state == 2) {
      KRDebugFunction(kLog, __LINE__, "找到主视频服务器 ，进行电影打开操作\n");
      goOn = TryUrlServer(stream, address, id, request.text, what, reply, opened);
    } else {
      KRDebugFunction(kLog, __LINE__, state == 3 ? "超过服务器数量 退出\n" : "其他情况 退出\n");
      goOn = false;
    }
  }
  ClearVideoServerError();
  KRDebugFunction(kLog, __LINE__, "exit videostream open");
  return opened;
}

void UseReply(VideoStream& stream, const VspReply& reply) {
  stream.mStreamVideoFormat = reply.videoFormat;
  stream.mStreamAudioFormat = reply.audioFormat;
  stream.mStreamPlayModeChange = reply.playModeChange;
  stream.mStreamLength = reply.length;
  DebugLog(kLog, __LINE__, "%s %s %s", reply.videoFormat.c_str(), reply.audioFormat.c_str(),
           reply.fileName.c_str());
}

void UseTracks(PlaybackState& state, const VspReply& reply) {
  if (reply.accompanyTrack) state.AccompanyTrack = *reply.accompanyTrack;
  if (reply.originalTrack) state.VocalTrack = *reply.originalTrack;
}

void UseLength(int64_t length) { gnVideoFileLength = static_cast<int>(std::min<int64_t>(length, INT_MAX)); }

void LeaveCycling(PlaybackState& state) {
  if (state.AudioChannel == 2) state.AudioChannel = 0;
}

// What kind of video it is, and with which voice it starts.
PlayingVideo UseKind(const VspReply& reply, bool chosenByServer, bool isAdvertisement, int before,
                     PlaybackState& state) {
  if (chosenByServer || SameWord(reply.videoType, "ad")) {
    KRDebugFunction(kLog, __LINE__, "playing AD");
    LeaveCycling(state);
    return PLAYING_OTHER;
  }
  if (SameWord(reply.videoType, "song") && !isAdvertisement) {
    KRDebugFunction(kLog, __LINE__, "playing song");
    if (before == PLAYING_OTHER || state.AudioChannel == 2) state.AudioChannel = 1;
    return PLAYING_SONG;
  }
  const bool isFilm = SameWord(reply.videoType, "film");
  state.AudioChannel = isFilm ? 2 : 0;
  return isFilm ? PLAYING_FILM : PLAYING_OTHER;
}

// The rest of every open. Null: no memory for reading ahead.
StreamPtr Finish(StreamPtr stream, int blockSize, int blockCount) {
  if (blockSize <= 0 || blockCount <= 0) return stream;
  stream->mStreamBackBuffer = KRBackBufferCreate(blockSize, blockCount);
  if (!stream->mStreamBackBuffer) {
    KRDebugFunction(kLog, __LINE__, "VideoStream backbuffer create failed!");
    return nullptr;
  }
  KRDebugFunction(kLog, __LINE__, "video stream back buffer created");
  StartReadingAhead(*stream);
  SleepMs(1000);
  return stream;
}

StreamPtr OpenGroup(int group, int mediaId, std::string_view serial, int* noServer, int offset,
                    VspReply& reply) {
  KRDebugFunction(kLog, __LINE__, "Open Video With Group !!!!!!!");
  DebugLog(kLog, __LINE__, "KRVideoStreamOpenWithGroup btMediaGroup = %d, nMediaID = %d\n", group, mediaId);
  StreamPtr stream(new VideoStream);
  if (!ConnectToGroup(*stream, group, GroupRequest(mediaId, serial, offset), reply, noServer)) return nullptr;
  if (noServer) *noServer = 0;
  UseReply(*stream, reply);
  stream->mStreamGroup = static_cast<uint8_t>(group);
  stream->mStreamMediaID = mediaId == 0 ? reply.videoId.value_or(0) : mediaId;
  return stream;
}

// The stream keeps its address as it was given: a replay opens that once more.
auto RequestOfUrl(const VideoStream& stream, int offset) {
  const std::string& url = stream.mStreamUrl;
  return MakeUrlRequest(CheckIsLinuxServer() ? gbk::ToUtf8(url).value_or(url) : url, offset);
}

StreamPtr OpenUrl(const char* url, int offset, const char* what, VspReply& reply) {
  StreamPtr stream(new VideoStream);
  stream->mStreamUrl = url ? url : "";
  auto request = RequestOfUrl(*stream, offset);
  if (!request || !ConnectToUrl(*stream, *request, what, reply)) return nullptr;
  UseReply(*stream, reply);
  return stream;
}

// After a failure not a byte may be heard twice; after a jump the server's own choice of the place is right.
int Reconnected(VideoStream& stream, bool connected, bool afterFailure) {
  if (!connected) return 0;
  stream.mStreamPacketLeft = 0;
  stream.headerGot = 0;
  stream.resumeAt = afterFailure ? stream.delivered : -1;
  if (stream.mStreamBackBuffer) StartReadingAhead(stream);
  return 1;
}

}  // namespace

StreamPtr KRVideoStreamOpenWithGroup(int group, int mediaId, const char* serial, int blockSize,
                                     int blockCount, int* noServer, int offset, int playKind) {
  VspReply reply;
  std::string_view number = serial ? serial : "";
  StreamPtr stream = OpenGroup(group, mediaId, number, noServer, offset, reply);
  if (!stream) return nullptr;
  stream->mStreamFileName = reply.fileName;
  if (number.size() <= 9) stream->mStreamSerialNo = number;
  UseTracks(info, reply);
  info.DataBaseVolume = reply.volume ? reply.volume : 8;
  DebugLog(kLog, __LINE__, "*************Volume************* %d", info.DataBaseVolume.load());
  SayPlace(UseKind(reply, mediaId == 0, playKind == kPlayAdvertisement, WhatPlays().place, info));
  UseLength(reply.length);
  return Finish(std::move(stream), blockSize, blockCount);
}

StreamPtr KRVideoStreamOpenWithGroup1(int group, int mediaId, int blockSize, int blockCount, int* noServer,
                                      int offset) {
  VspReply reply;
  StreamPtr stream = OpenGroup(group, mediaId, "", noServer, offset, reply);
  if (!stream) return nullptr;
  UseTracks(info1, reply);
  info1.DataBaseVolume = reply.volume ? reply.volume : 8;
  nPlayingVideoType1 = UseKind(reply, mediaId == 0, false, nPlayingVideoType1, info1);
  return Finish(std::move(stream), blockSize, blockCount);
}

StreamPtr KRVideoStreamOpen(const char* url, int blockSize, int blockCount, int offset, int playType) {
  VspReply reply;
  StreamPtr stream = OpenUrl(url, offset, "movie ", reply);
  if (!stream) return nullptr;
  stream->mStreamFileName = reply.fileName;
  UseTracks(info, reply);
  LeaveCycling(info);
  if (playType == SONGPLAY_MOVIE) {
    int percent = gnMovieVolumePercent;
    info.DataBaseVolume = percent >= 1 && percent <= 10 ? percent : 6;
    DebugLog(kLog, __LINE__, " Movie Volume info.DataBaseVolume == %d\n", info.DataBaseVolume.load());
  } else {
    info.DataBaseVolume = reply.volume ? reply.volume : 6;
  }
  UseLength(reply.length);
  gnMovieLength = reply.length;
  return Finish(std::move(stream), blockSize, blockCount);
}

StreamPtr KRVideoStreamOpen1(const char* url, int blockSize, int blockCount, int offset) {
  VspReply reply;
  StreamPtr stream = OpenUrl(url, offset, "pre movie ", reply);
  if (!stream) return nullptr;
  nPlayingVideoType1 = PLAYING_SONG;
  LeaveCycling(info1);
  gPreMovieLength = reply.length;
  return Finish(std::move(stream), blockSize, blockCount);
}

StreamPtr KRVideoStreamOpenFile(const char* url) {
  VspReply reply;
  return OpenUrl(url, 0, "", reply);
}

// One that hangs still takes connections, so each is asked for the song itself, or for any when a URL was
// open: to that they all reply.
static bool AnyAnswers(VideoStream& stream) {
  const std::string request = GroupRequest(std::max(stream.mStreamMediaID, 1), "", 0);
  std::string address;
  int id = 0;
  for (Addresses asked; GetMinConnectedOfAll(address, id, asked); asked.push_back(address)) {
    VspReply reply;
    const Result result = Ask(stream, address, request, kLookSilences, reply);
    if (!Adopt(stream, nullptr)) break;
    if (result == Result::kOpened || result == Result::kRefused) return true;
    UpdataVideoServer(address.c_str(), id, 0, 0);
  }
  return false;
}

bool VideoServerAnswers(int mediaId) {
  VideoStream stream;
  stream.mStreamMediaID = mediaId;
  return AnyAnswers(stream);
}

// ---- Going on elsewhere

static int GoOn(VideoStream& stream, const std::string& request, int markCurrent) {
  VspReply reply;
  return Reconnected(
      stream, ConnectToGroup(stream, stream.mStreamGroup, request, reply, nullptr, markCurrent), markCurrent);
}

int KRVideoStreamChangeServer(VideoStream* stream, int markCurrent) {
  return GoOn(*stream, GroupRequest(stream->mStreamMediaID, "", stream->mStreamOffset), markCurrent);
}

int KRVideoStreamChangeServer1(VideoStream* stream, int markCurrent) {
  auto request = RequestOfUrl(*stream, stream->mStreamOffset);
  return request && GoOn(*stream, request->text, markCurrent);
}

int KRVideoStreamReconnect(VideoStream* stream, int markCurrent) {
  const auto change = stream->mStreamUrl.empty() ? KRVideoStreamChangeServer : KRVideoStreamChangeServer1;
  const int goesOn = change(stream, markCurrent);
  if (!goesOn) stream->server.clear();
  stream->serversWereGone = !goesOn && !AnyAnswers(*stream) && !stream->interrupted;
  return goesOn;
}

int KRVideoStreamChangeServer_LocalVideo(VideoStream* stream, int) {
  auto request = RequestOfUrl(*stream, stream->mStreamOffset);
  if (!request) return 0;
  VspReply reply;
  Result result = Result::kNoConnection;
  if (request->host.size() > kShortHost) {
    result = Ask(*stream, request->host, request->text, kGroupSilences, reply);
  } else {
    std::string address;
    int id = 0;
    for (Addresses asked; GetMinConnectedMainServer(address, id, asked); asked.push_back(address)) {
      result = Ask(*stream, address, request->text, kGroupSilences, reply);
      if (result != Result::kNoConnection) break;
      UpdataVideoServer(address.c_str(), id, 0, 0);
      SetVideoServerError(id, 1);
    }
    ClearVideoServerError();
  }
  LogFailure(result, "");
  return Reconnected(*stream, result == Result::kOpened, false);
}

}  // namespace ktv
