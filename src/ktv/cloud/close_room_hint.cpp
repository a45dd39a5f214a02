#include "ktv/cloud/close_room_hint.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/net/query.h"
#include "ktv/song_events.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/close_room_hint";

struct MovieCloseRoomHint {
  std::string szHintInfo = "房台到时后，电影将无法继续观看，请注意及时续费..";
  int nLoopTime = 900;  // seconds
} NewMovieCloseRoomHintInfo;

std::mutex hintLock;
MovieCloseRoomHint Hint() {
  std::lock_guard held(hintLock);
  return NewMovieCloseRoomHintInfo;
}

int Refuse(int line, const char* why, int result = 0) {
  KRDebugFunction(kSource, line, why);
  return result;
}

void NewMovieCloseRoomHintThreadFun(Worker& self) {
  constexpr int kBeforeMessages = 4, kUsualColour = 244, kDay = 86'400;
  const MovieCloseRoomHint hint = Hint();
  while (self.Wait(std::clamp(hint.nLoopTime, 1, kDay) * 1000)) {
    Tell(gSongEvents.caption, hint.szHintInfo.c_str(), kBeforeMessages, 1, 0,
         static_cast<const char*>(nullptr), 0, kUsualColour);
  }
}

}  // namespace

int KRNewMovieGetCloseRoomHintInfo() {
  constexpr int kSuccess = 200;
  constexpr size_t kLongestHint = 255;
  const TextAnswer answer = QueryJson(
      Ask::kCloudSongs,
      CommandText("GetNewMovieCloseRoomHintInfo_NewVersion roomip:%s type:%d\r\n\r\n", m_szMyIP, 1));
  if (answer.total <= 0) {
    DebugLog(kSource, __LINE__, "ERROR: nTotalByte == %d \n", answer.total);
    return answer.answered ? 0 : -1;
  }
  const Json reply = Json::Parse(answer.text);
  if (!reply) return Refuse(__LINE__, "ERROR: cJSON_Parse json ==NULL \n");
  if (reply["code"].Int() != kSuccess) return 0;
  const JsonValue hints = reply["list"];
  if (!hints) return Refuse(__LINE__, "ERROR: cJSON_GetObjectItem pArray == NULL \n", reply["total"].Int());
  if (hints.Size() == 0) return Refuse(__LINE__, "ERROR: cJSON_GetArraySize nTotal == 0 \n");
  std::lock_guard held(hintLock);
  NewMovieCloseRoomHintInfo = {std::string(gbk::Cut(hints[0]["szHintInfo"].Text(), kLongestHint)),
                               hints[0]["nLoopTime"].Int()};
  return hints.Size();
}

void NewMovieCreateCloseRoomHintThread() {
  static std::atomic<bool> runs{false};
  if (runs.exchange(true))
    return KRDebugFunction(kSource, __LINE__, "NewMovieCreateCloseRoomHintThread is already exist return");
  StartJob("close-room hint", [](Worker& self) {
    NewMovieCloseRoomHintThreadFun(self);
    runs = false;
  });
}

}  // namespace ktv
