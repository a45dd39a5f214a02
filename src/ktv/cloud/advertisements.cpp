#include "ktv/cloud/advertisements.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <utility>

#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/queue/phone_messages.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/advertisements";
constexpr int kSuccess = 200;

struct Free {
  void operator()(void* block) const { free(block); }
};

// The text is the parser's from here on, whatever comes of it.
Json TakeReply(char** text) {
  std::unique_ptr<char, Free> held(std::exchange(*text, nullptr));
  Json reply = Json::ParseGbk(held.get());
  if (!reply) DebugLog(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  return reply;
}

int TypeOf(const std::string& name) { return name == "gif" ? 1 : name == "image" ? 2 : 0; }

void Fill(OnlineAdItem& item, JsonValue record) {
  item.type = TypeOf(record["szAdType"].Text());
  item.nAd_ID = record["nAd_ID"].Int();
  item.nAdVideoNextType = record["nAdVideoNextType"].Int();
  item.nAdTime = record["nAdTime"].Int();
  item.nStartTime = record["nStartTime"].Int();
  item.nIntervalTime = record["nIntervalTime"].Int();
  item.nListIntervalTime = record["nListIntervalTime"].Int();
  item.nAd_X = record["nAd_X"].Int();
  item.nAd_Y = record["nAd_Y"].Int();
  gbk::Copy(item.szAdUrl, record["szAdUrl"].Text());
  gbk::Copy(item.szAdUrl_Small, record["szAdUrl_Small"].Text());
}

std::mutex gCaptionLock;

AdCaptionInfo Copy(const AdCaptionInfo& caption) {
  std::lock_guard held(gCaptionLock);
  return caption;
}

}  // namespace

AdCaptionInfo gAdCaptionStartInfo, gAdCaptionEndInfo;
AdCaptionInfo AdCaptionAtStart() { return Copy(gAdCaptionStartInfo); }
AdCaptionInfo AdCaptionAtEnd() { return Copy(gAdCaptionEndInfo); }

void ClearAdCaptions() {
  std::lock_guard held(gCaptionLock);
  gAdCaptionStartInfo = gAdCaptionEndInfo = {};
}

int ParseOnlineVideoAdListJsonString(char** text, int kind) {
  DebugLog(kLog, __LINE__, "ParseOnlineVideoAdListJsonString START");
  if (!text || !*text) return 0;
  Json reply = TakeReply(text);
  if (reply["code"].Int() != kSuccess) return 0;
  JsonValue list = reply["list"];
  if (!list) {
    DebugLog(kLog, __LINE__, "ERROR: cJSON_GetObjectItem pArray == NULL\n");
    return 0;
  }
  // The callers count on `total` records, also when the list is shorter.
  int total = reply["total"].Int();
  if (total <= 0) return 0;
  std::unique_ptr<OnlineAdItem[], Free> items(static_cast<OnlineAdItem*>(
      total < (1 << 30) / static_cast<int>(sizeof(OnlineAdItem)) ? calloc(total, sizeof(OnlineAdItem))
                                                                 : nullptr));
  if (!items) {
    DebugLog(kLog, __LINE__, "ERROR: pTempData (malloc)\n");
    return 0;
  }
  int i = 0;
  for (JsonValue record : list) {
    if (i == total) break;
    Fill(items[i++], record);
  }
  if (kind == 3 || kind == 5) {
    *text = reinterpret_cast<char*>(items.release());
    return total;
  }
  if (kind < 0 || kind > 2) return total;
  auto insert = kind == 2 ? OnlineMidAdVideoInfoListInsert : OnlineAdInfoListInsert;
  for (i = 0; i < total; ++i) {
    const OnlineAdItem& item = items[i];
    if (item.type != 0) continue;
    insert(0, item.type, kind, item.nAdVideoNextType, item.nAd_ID, item.nAdTime, item.nStartTime,
           item.nIntervalTime, item.nListIntervalTime, item.nAd_X, item.nAd_Y, item.szAdUrl);
  }
  return total;
}

int ParseOnlineAdCaptionListJsonString(char** text, int) {
  DebugLog(kLog, __LINE__, "ParseOnlineAdCaptionListJsonString START");
  if (!text || !*text) return 0;
  Json reply = TakeReply(text);
  if (reply["code"].Int() != kSuccess) return 0;
  JsonValue captions = reply["caption"];
  if (!captions) {
    DebugLog(kLog, __LINE__, "ERROR: cJSON_GetObjectItem pObjectCaption == NULL\n");
    return 0;
  }
  std::lock_guard held(gCaptionLock);
  AdCaptionInfo* target = nullptr;  // a caption without a place goes where the one before it went
  for (JsonValue caption : captions) {
    std::string place = caption["ad_pos"].Text();
    if (!place.empty()) {
      target = place == "start" ? &gAdCaptionStartInfo : place == "end" ? &gAdCaptionEndInfo : nullptr;
      if (target) *target = {};
    }
    JsonValue lines = caption["list"];
    if (!target || !lines) continue;
    target->lineCount = std::min(lines.Size(), kCaptionLines);
    int i = 0;
    for (JsonValue line : lines) {
      if (i == kCaptionLines) break;
      if (line.IsText()) gbk::Copy(target->lines[i], line.Text());
      ++i;
    }
  }
  return captions.Size();
}

}  // namespace ktv
