#include "ui/services/live/matches.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/net/servers.h"
#include "widget/image.h"

namespace ktv {

namespace {

constexpr size_t kMostPictures = 3;

struct Relayed {
  int item, id;  // the list may have changed when the guest comes back to it
};
std::optional<Relayed> relayed;

std::string TextOf(JsonValue value, size_t width) {
  return value.IsText() ? std::string(gbk::Cut(value.Text(), width - 1)) : "";
}

NetSportEventLiveInfo MatchOf(JsonValue item) {
  NetSportEventLiveInfo match;
  match.live_id = item["live_id"].Int();
  match.live_name = TextOf(item["live_name"], 64);
  match.live_desc = TextOf(item["live_desc"], 512);
  match.live_information = TextOf(item["live_information"], 1024);
  match.live_url = TextOf(item["live_url"], 512);
  match.live_subname = TextOf(item["live_subname"], 128);
  match.live_stime = strtoll(TextOf(item["live_stime"], 64).c_str(), nullptr, 10);
  for (JsonValue name : item["live_pic"]) {
    if (match.live_pic.size() < kMostPictures) match.live_pic.push_back(TextOf(name, 256));
  }
  const auto cell = [table = item["live_data"]](const char* key) { return TextOf(table[key], 32); };
  match.live_day = cell("live_day");
  match.live_match = cell("live_match");
  match.live_time = cell("live_time");
  match.live_team = cell("live_team");
  match.live_ball = cell("live_ball");
  match.live_win = cell("live_win");
  match.live_equal = cell("live_equal");
  match.live_loss = cell("live_loss");
  return match;
}

void EndStream() {
  relayed.reset();
  LockGuard engine(gKtv.mKtvLock);
  if (KRGetNetSportEventLiveStatus()) KRKTVCloseNetSportEventLive();
}

}  // namespace

MatchList ParseNetSportEventListJsonString(std::string_view utf8) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (utf8.starts_with(kByteOrderMark)) utf8.remove_prefix(kByteOrderMark.size());
  const Json reply = Json::Parse(utf8);
  MatchList list = {.matches = {}, .hint = TextOf(reply["msg"], 256)};
  if (reply["code"].Int() != 200 || !reply["list"].IsArray()) return list;
  for (JsonValue item : reply["list"]) list.matches.push_back(MatchOf(item));
  return list;
}

std::string SportAddress(std::string_view file) {
  return CommandText("http://%s/SportEventLive/%s", gKtvsvrip.Get().c_str(), std::string(file).c_str());
}

MatchList FetchMatches() {
  char* bytes = nullptr;
  int32_t length = 0;
  const bool hasCome = KRFileLoadSync(&bytes, SportAddress("data.json").c_str(), &length);
  const HeapBlock<char> file(bytes);
  return hasCome ? ParseNetSportEventListJsonString({bytes, size_t(length)}) : MatchList();
}

std::pair<std::string, std::string> TwoValues(std::string text) {
  std::erase(text, ' ');
  const size_t comma = text.find(',');
  return {text.substr(0, comma), comma == text.npos ? "" : text.substr(comma + 1)};
}

int RelayedItem(const std::vector<NetSportEventLiveInfo>& matches) {
  if (!relayed || !KRGetNetSportEventLiveStatus()) return -1;
  const size_t item = size_t(relayed->item);
  if (item < matches.size() && matches[item].live_id == relayed->id) return relayed->item;
  const auto found = std::ranges::find(matches, relayed->id, &NetSportEventLiveInfo::live_id);
  return found == matches.end() ? -1 : int(found - matches.begin());
}

void RelayMatch(const NetSportEventLiveInfo& match, int item) {
  const bool replacesOne = KRGetNetSportEventLiveStatus() != 0;
  EndStream();
  KRSetNetSportEventInLive(item + 1);
  if (KRKTVNetSportEventLiveTV(match.live_url.c_str())) {
    relayed = Relayed{item, match.live_id};
    return;
  }
  KRSetNetSportEventInLive(0);
  if (replacesOne) KRKtvNext();
}

void CloseMatch() {
  EndStream();
  KRKtvNext();
}

void ForgetRelayedMatch() { relayed.reset(); }

}  // namespace ktv
