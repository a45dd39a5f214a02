#include "ktv/cloud/film_service.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/film_catalogue.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/preview.h"
#include "ktv/net/http_services.h"
#include "ktv/net/start_questions.h"
#include "ktv/player/partner_players.h"

namespace ktv {

std::string gzMovieAppSvrIp;
char gzMovieAppID[64] = {}, gzMovieRoomID[32] = {};
SharedInt gnMovieAppState{kFilmAppUnknown}, gnStbMControlState{MCONTROL_NOTHING};
SharedInt gnMoviePlayerState{-1}, gnMovieMoviePlayTime{0};

namespace {

constexpr char kLog[] = "ktv/film_service";
constexpr size_t kShortestAddress = 7;

SharedInt gnHaveSMServer{0}, gnMovieRoomType{0};
SharedInt uselessPolls{0}, readyPolls{0};  // in a row

struct Reply {
  bool isEmpty = true;
  Json json;
  int code = 0;  // not 0: done
  std::string message;
};

// `failure` is for the log.
Reply Get(const char* path, const HttpQuery& query, const std::string& failure) {
  const std::string url = CommandText("http://%s/app/%s?%s", gzMovieAppSvrIp.c_str(), path,
                                      gbk::ToUtf8LeavingOut(query.Text()).c_str());
  char* bytes = nullptr;
  int32_t length = 0;
  const bool came = KRFileLoadSync(&bytes, url.c_str(), &length);
  const HeapBlock<char> body(bytes);
  Reply reply;
  if (!came) DebugLog(kLog, __LINE__, "%s: 网络错误", failure.c_str());
  if (!came || length <= 0) return reply;
  reply.isEmpty = false;
  reply.json = Json::Parse({body.get(), size_t(length)});
  reply.code = reply.json["code"].Int();
  reply.message = FilmText(reply.json["msg"], 256);
  return reply;
}

HttpQuery OfApp(const char* appId) { return HttpQuery().Add("appid", appId); }

int Reach(FilmAppState state, int code) {
  if (code) gnMovieAppState = state;
  return code;
}

// False: the partner does not list this box yet.
bool FindRoom() {
  const std::vector<MControlRoomInfo> rooms = StbAppGetRoomsForMControl(gzMovieAppID);
  if (rooms.empty()) {
    DebugLog(kLog, __LINE__, "SM StbAppBindForMControl nRoomTotal == %d \n", 0);
    StbAppRegForMControl(gzMovieAppID, m_szMyIP);
  }
  for (size_t n = 0; n < rooms.size(); ++n) {
    if (rooms[n].szStbIp == m_szMyIP) {
      gbk::Copy(gzMovieRoomID, rooms[n].rid);
      gnMovieRoomType = rooms[n].devtype;
      return true;
    }
    DebugLog(kLog, __LINE__,
             "SM StbAppBindForMControl pRoomInfo[%d].szStbIp == %s 等待在尚幕服务器配置注册机顶盒的IP  \n",
             int(n), rooms[n].szStbIp.c_str());
  }
  return false;
}

bool BindRoom() {
  KRDebugFunction(kLog, __LINE__, "SM 尚幕电影 机顶盒绑定 \n");
  const bool isBound = FindRoom() && StbAppBindForMControl(gzMovieAppID, gzMovieRoomID);
  KRDebugFunction(
      kLog, __LINE__,
      isBound ? "SM StbAppBindForMControl Success !!!!!\n" : "SM StbAppBindForMControl failure !!!!!\n");
  return isBound;
}

// A library is fetched and started once, however late its server comes.
bool HasPlayer() {
  static bool isStarted = false;
  DebugLog(kLog, __LINE__, "SM 是否配置了尚幕投影仪 gnHwMoviePlayer === %d\n", int(gnHwMoviePlayer));
  if (gnHwMoviePlayer || isStarted) return true;
  isStarted = StartPlayerLibrary();
  if (!isStarted) KRDebugFunction(kLog, __LINE__, "SM 动态加载 尚幕播放库失败 认为没有尚幕服务器!!!");
  return isStarted;
}

// The cloud knows whether the venue offers his films; then he must know the box.
StartQuestion::Take AskPartner() {
  const int libraries = GetMovieLeftNaviData();
  if (libraries < 0) return nullptr;
  if (libraries == 0 || !HasPlayer()) return kTaken;
  gbk::Copy(gzMovieAppID, m_szMyIP);
  KRDebugFunction(kLog, __LINE__, "SM StbAppInitForMControl register and bind \n");
  bool isAnswered = false;
  if (StbAppRegForMControl(gzMovieAppID, m_szMyIP, &isAnswered)) {
    return [] {
      gnHaveSMServer = 1;
      AskMeanwhile({"film partner's room", Asks<BindRoom>});
    };
  }
  if (!isAnswered) return nullptr;
  KRDebugFunction(kLog, __LINE__, "SM 注册失败认为没有尚幕服务器 不在进行绑定操作");
  StopPlayerCommands();
  return kTaken;
}

}  // namespace

// ---- The service

void StartFilmService() {
  if (gzMovieAppSvrIp.size() >= kShortestAddress) AskNow({"film partner", AskPartner});
}

void StopFilmService() {
  StopAsking();
  StopPlayerCommands();
  gnHaveSMServer = 0;
  gnMovieAppState = kFilmAppUnknown;
}

bool IsHaveSMServer() { return gnHaveSMServer != 0; }

int StbAppRegForMControl(const char* appId, const char* appName, bool* isAnswered) {
  const Reply reply =
      Get("reg.do", OfApp(appId).Add("appname", appName), "SM StbAppRegForMControl Error: Reg");
  if (isAnswered) *isAnswered = !reply.isEmpty;
  return Reach(kFilmAppRegistered, reply.code || reply.message == "appid已存在");
}

int StbAppUnregForMControl(const char* appId) {
  return Reach(kFilmAppUnknown, Get("unreg.do", OfApp(appId), "MControlError: unReg").code);
}

int StbAppBindForMControl(const char* appId, const char* roomId) {
  const Reply reply = Get("room/bind.do", OfApp(appId).Add("rid", roomId), "MControlError: Bind");
  return Reach(kFilmAppBound, reply.code || reply.message == "房间已被绑定");
}

int StbAppUnbindForMControl(const char* appId) {
  return Reach(kFilmAppRegistered, Get("room/unbind.do", OfApp(appId), "MControlError: unBind").code);
}

std::vector<MControlRoomInfo> StbAppGetRoomsForMControl(const char* appId) {
  const Reply reply = Get("room/getAllRooms.do", OfApp(appId), "MControlError: GetRooms");
  std::vector<MControlRoomInfo> rooms;
  if (!reply.code || !reply.json["data"].IsArray()) return rooms;
  for (JsonValue room : reply.json["data"]) {
    if (!room["rid"] || !room["name"] || !room["vodip"] || !room["devtype"]) continue;
    rooms.push_back({FilmText(room["rid"], sizeof gzMovieRoomID), FilmText(room["name"], 128),
                     FilmText(room["vodip"], 20), room["devtype"].Int(), room["state"].Int(),
                     room["seqnum"].Int()});
  }
  return rooms;
}

FilmPermission StbAppCheckMovieCanPlay(const std::string& fileId) {
  const Reply reply = Get("oper/query.do", HttpQuery().Add("fid", fileId).Add("type", gnMovieRoomType),
                          CommandText("MQuerylError: Check[%s:%s]", gzMovieAppSvrIp.c_str(), fileId.c_str()));
  return {reply.code != 0, reply.code ? "" : reply.message};
}

// ---- The player

namespace {

FilmPlayerState StateOf(int reported) {
  constexpr std::pair<int, FilmPlayerState> kStates[] = {{3, MCONTROL_PLAYING},
                                                         {4, MCONTROL_PAUSE},
                                                         {6, MCONTROL_READY},
                                                         {11, MCONTROL_READYPAUSE},
                                                         {12, MCONTROL_READYEXIT}};
  const auto found = std::ranges::find(kStates, reported, &std::pair<int, FilmPlayerState>::first);
  return found == std::end(kStates) ? MCONTROL_NOTHING : found->second;
}

HttpQuery ControlQuery(const char* appId, int control, const char* fileId, int startSeconds) {
  constexpr int kOperations[] = {6, 7, 8, 6};  // by FilmControl
  HttpQuery query = OfApp(appId).Add("t", kOperations[control]);
  if (control == kFilmPlay || control == kFilmResume) query.Add("fid", fileId);
  if (control == kFilmPlay) query.Add("stime", startSeconds);
  return query;
}

}  // namespace

int StbAppMControl(const char* appId, int control, const char* fileId, int startSeconds) {
  if (control < kFilmPlay || control > kFilmResume) {
    KRDebugFunction(kLog, __LINE__, "Unknow Control Type");
    return gnMoviePlayerState = 0;
  }
  const int before = gnStbMControlState.exchange(MCONTROL_READY);
  if (before == MCONTROL_READY) return 0;
  gnMoviePlayerState = 1;
  uselessPolls = readyPolls = 0;
  const Reply reply = Get("oper/control.do", ControlQuery(appId, control, fileId, startSeconds),
                          CommandText("MControlError: Control[%d]", control));
  if (!reply.code) {
    // Left as "ready", it would keep every song from playing.
    int mark = MCONTROL_READY;
    gnStbMControlState.compare_exchange_strong(mark, before);
    gnMoviePlayerState = 0;
  }
  if (!reply.json) return 0;
  DebugLog(kLog, __LINE__, "MControl:[%d] Control[%d]: %s", reply.code, control, reply.message.c_str());
  StbAppMControlGetPlaystate(gzMovieRoomID);
  return reply.code;
}

bool PartnersFilmPlays() {
  return gnStbMControlState != MCONTROL_NOTHING && gnStbMControlState != MCONTROL_STOP;
}

bool SwitchPartnersFilm(FilmControl to) {
  const int state = gnStbMControlState;
  if (state == (to == kFilmPause ? MCONTROL_PAUSE : MCONTROL_PLAYING)) return true;  // by his own control
  if (state != MCONTROL_PLAYING && state != MCONTROL_PAUSE) return false;
  return StbAppMControl(gzMovieAppID, to, gzMovieFileID, 0) != 0;
}

int StbAppMControlGetPlaystate(const char* roomId) {
  constexpr int kMostUseless = 5;  // a server that only talks nonsense has gone too
  constexpr int kMostReady = 30;   // and so has a player that never begins; no song can change meanwhile
  const Reply reply = Get("oper/getplysta.do", HttpQuery().Add("rid", roomId), "MControlError: Playstate");
  if (!reply.code) {
    if (reply.isEmpty || ++uselessPolls >= kMostUseless) gnStbMControlState = MCONTROL_NOTHING;
    return 0;
  }
  uselessPolls = 0;
  gnMovieMoviePlayTime = reply.json["pd"].Int(gnMovieMoviePlayTime);
  int state = StateOf(reply.json["ps"].Int());
  readyPolls = state == MCONTROL_READY ? readyPolls + 1 : 0;
  if (readyPolls >= kMostReady) state = MCONTROL_NOTHING;
  if (gnStbMControlState.exchange(state) != state)
    DebugLog(kLog, __LINE__, "gnStbMControlState == %d\n", state);
  return reply.code;
}

int StbAppMControlChangeVolume(int volume) {
  return Get("oper/volume.do", OfApp(gzMovieAppID).Add("v", volume),
             CommandText("MControlError: volume[%d]", volume))
      .code;
}

int StbAppMControlChangeChannel(int channel) {
  return Get("oper/channel.do", OfApp(gzMovieAppID).Add("t", channel),
             CommandText("MControlError: channel[%d]", channel))
      .code;
}

bool StbSMMovieJumpByTime(int seconds) {
  constexpr int kStopped = 0, kPlaying = 1, kMostWaitMs = 2000, kLookMs = 20;
  const auto refuse = [](const char* why) {
    KRDebugFunction(kLog, __LINE__, why);
    return false;
  };
  StbAppMControlGetPlaystate(gzMovieRoomID);
  const int engine = GetKtvPlayStatus();
  if (gnStbMControlState != MCONTROL_PLAYING || engine == kStopped)
    return refuse("SM StbSMMovieJumpByTime 电影处于非播放状态 不能进行快进操作");
  if (engine != kPlaying)
    return refuse("SM StbSMMovieJumpByTime 电影处于状态转变过程中 不能进行重播，请重新尝试 KRKtvReplay");

  KRDebugFunction(kLog, __LINE__, "SM StbSMMovieJumpByTime 手动结束尚幕电影播放线程 ");
  KRKtvHWMovieVideoThreadDestroy(hKtvVideo.Get());
  // Only the library confirms a request.
  const auto isBusy = [] { return gnStbMControlState || (!gnHwMoviePlayer && gnMoviePlayerState); };
  int rounds = 0;
  for (const int64_t end = MonotonicMs() + kMostWaitMs; isBusy() && MonotonicMs() < end; ++rounds) {
    StbAppMControlGetPlaystate(gzMovieRoomID);
    SleepMs(kLookMs);
  }
  if (gnStbMControlState) return refuse("SM 电影没有正常停止，不能进行重播，请重新尝试 KRKtvReplay");
  DebugLog(kLog, __LINE__, "SM KRKtvReplay iLoop == %d\n", rounds);
  KRKtvReplay(seconds);
  return true;
}

}  // namespace ktv
