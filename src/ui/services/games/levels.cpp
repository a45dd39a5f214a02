/*
 * Turns the game folder's data.json and a map picture into GameLevels, and tracks how far the room
 * has come. ReadLevelFile parses the text level by level, and GetGameLevelInfo adds the folder's
 * own map or else the one from the server. Progress lives in a cache on the transfer server, with
 * a local note of what was last read, saved or won. KeepLevelWon notes a win before it calls
 * anyone, so a win that could not be saved goes out on a later GetGameCurLevelInfo. Rewards are
 * asked for separately by the room's code.
 */
#include "ui/services/games/levels.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <mutex>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/cloud_replies.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/draw_codes.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewGame";
constexpr char kFolder[] = "D:\\kavimor\\game\\g2\\";
constexpr int kUsualScore = 30, kLeastMapWidth = 1280, kLeastMapHeight = 720;

constexpr const char* gScoreGamePoints[] = {"entergame", "showrules",   "clicksong",    "startgame",
                                            "clicktool", "clickhelp",   "clicktrouble", "toolback",
                                            "clickback", "clicknav",    "clickbottom",  "clickcontinue",
                                            "curlevel",  "clickorigin", "playingnext",  "resultnext"};

// Either UTF-16 mark is refused with a log line and an empty result. A UTF-8 mark is cut off
// before parsing, and text that does not parse as it stands gets a second try as GBK.
Json ReadJson(std::string_view text) {
  constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
  if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) {
    KRDebugFunction(kSource, __LINE__, "文件编码格式不对，文件应为 utf8或gbk 编码");
    return {};
  }
  if (text.starts_with(kUtf8Mark)) text.remove_prefix(kUtf8Mark.size());
  Json parsed = Json::Parse(text);
  return parsed ? std::move(parsed) : Json::ParseGbk(text);
}

// ---- The venue's levels. Every value of the file is a text.

std::optional<std::string> TextOf(JsonValue object, const char* name) {
  const JsonValue member = Member(object, name);
  return member.IsText() ? std::optional(member.Text()) : std::nullopt;
}

// Missing text and text without a leading number both give 0, so whoever must tell them apart
// tests the optional first, as ReadLevel does.
int NumberIn(const std::optional<std::string>& text) { return text ? atoi(text->c_str()) : 0; }

// "120,45" gives {120, 45}; "120" alone gives the default point, since a lone x is not kept.
KRPoint PlaceIn(const std::string& text) {
  short x = 0, y = 0;
  return sscanf(text.c_str(), "%hd,%hd", &x, &y) == 2 ? KRPoint{x, y} : KRPoint{};
}

std::optional<GameLevelRecord> ReadLevel(JsonValue entry) {
  const JsonValue reward = Member(entry, "reward");
  const auto level = TextOf(entry, "level"), button = TextOf(entry, "buttonpos"),
             name = TextOf(entry, "namepos"), songs = TextOf(entry, "songinfotxt"),
             has = TextOf(reward, "has"), chest = TextOf(reward, "pos");
  // A level may lack a reward, but a reward that is there needs both "has" and "pos". The score is
  // not required: a missing one or "0" becomes kUsualScore, 30.
  if (!level || !button || !name || !songs || (reward && (!has || !chest))) return {};
  const int score = NumberIn(TextOf(entry, "score"));
  return GameLevelRecord{.level = NumberIn(level),
                         .buttonpos = PlaceIn(*button),
                         .namepos = PlaceIn(*name),
                         .score = score ? score : kUsualScore,
                         .has = NumberIn(has),
                         .pos = PlaceIn(chest.value_or("")),
                         .songinfotxt = std::string(gbk::Cut(*songs, 255))};
}

PicturePtr LoadOwnMap(const std::string& name) {
  // A name with ".." could lead out of kFolder, so it counts as no map, and GetGameLevelInfo falls
  // back to the plain one.
  if (name.empty() || name.find("..") != name.npos) return nullptr;
  PicturePtr map(KRImageCreate());
  char* bytes = nullptr;
  const int size = map ? GetFileWithPath((kFolder + name).c_str(), &bytes) : 0;
  if (size <= 0 || !KRImageLoadPicFromBuff(map.get(), bytes, size)) return nullptr;
  return map->mWidth >= kLeastMapWidth && map->mHeight >= kLeastMapHeight ? std::move(map) : nullptr;
}

PicturePtr LoadPlainMap() {
  PicturePtr map(KRImageCreate());
  const std::string address = CommandText("http://%s/Game/qst/vgabg.png", gKtvsvrip.Get().c_str());
  return map && KRImageLoadSync(map.get(), address.c_str()) && map->mBitmap ? std::move(map) : nullptr;
}

// ---- What this box knows of the cache, for when that does not answer

struct Progress {
  std::string key;
  std::optional<int> cached;  // as it was last read or saved
  int unsaved = 0;            // won, and perhaps not in the cache
};

std::string CacheKey() { return CommandText("submarine_%s_%s", m_szMyIP, gcWxCode_a.Get().c_str()); }

// The one way to the shared progress: change runs under the lock and the caller gets a copy. The
// mutex is not recursive, so change must not call Note again, and server calls belong outside it.
Progress Note(const std::string& key, const std::function<void(Progress&)>& change) {
  static std::mutex lock;
  static Progress progress;
  std::lock_guard guard(lock);
  if (progress.key != key) progress = {key, {}, 0};  // another party
  change(progress);
  return progress;
}

int ReadCache() {
  const std::string key = CacheKey();
  const WebReply reply = AskTransferServer("stb/readcache", HttpQuery().Add("key", key));
  // A blank reply is taken as a cache without an entry: it goes on and ends as kNoLevel, not as
  // kLevelUnanswered.
  if (!reply.answered && !reply.isBlank) return kLevelUnanswered;
  int level = kNoLevel;
  sscanf(reply.body.c_str(), "Level=%6d", &level);
  // sscanf leaves -1 when the text does not match. The clamp keeps a stored -2 from passing for
  // kLevelUnanswered.
  level = std::max(level, kNoLevel);
  Note(key, [level](Progress& progress) { progress.cached = level; });
  return level;
}

// A level that was won waits for as long as nobody knows whether the cache holds a higher one.
int SaveWhatIsOwed() {
  const Progress now = Note(CacheKey(), [](Progress&) {});
  // With 5 unsaved and 3 cached, 5 is sent; with 7 cached, or nothing known yet, nothing is sent.
  const bool isOwed = now.unsaved > 0 && now.cached && *now.cached < now.unsaved;
  return isOwed && SaveGameCurLevelInfo(now.unsaved) == 0 ? now.unsaved : kNoLevel;
}

}  // namespace

LevelFile ReadLevelFile(std::string_view text) {
  const Json root = ReadJson(text);
  const JsonValue list = Member(root, "levelinfo");
  if (!list.IsArray() || list.Size() == 0) return {};
  LevelFile file = {{}, TextOf(root, "Bottom").value_or("")};
  for (JsonValue entry : list) {
    const auto level = ReadLevel(entry);
    // The list stays an unbroken run from the start: if the third of ten entries is broken, two
    // levels remain.
    if (!level) break;
    file.levels.push_back(*level);
  }
  return file;
}

GameLevels GetGameLevelInfo() {
  char* bytes = nullptr;
  const int size = GetFileWithPath((std::string(kFolder) + "data.json").c_str(), &bytes);
  const HeapBlock<char> owner(bytes);
  LevelFile file = size > 2 ? ReadLevelFile({bytes, size_t(size)}) : LevelFile();
  PicturePtr map = LoadOwnMap(file.map);
  return {std::move(file.levels), map ? std::move(map) : LoadPlainMap()};
}

int GetGameCurLevelInfo() {
  const int level = ReadCache();
  // If the cache says 3 and a win of 5 is still owed and now gets saved, the answer is 5.
  return level == kLevelUnanswered ? level : std::max(level, SaveWhatIsOwed());
}

int SaveGameCurLevelInfo(int level) {
  const std::string key = CacheKey();
  Json entry = Json::Object();
  entry.Set("key", key).Set("value", CommandText("Level=%d", level)).Set("expire", 0);
  if (!TellTransferServer("stb/writecache", entry).answered) return kLevelUnanswered;
  Note(key, [level](Progress& progress) {
    progress.cached = level;
    // Saving 4 leaves an owed 5 standing; saving 5 or more settles it.
    if (progress.unsaved <= level) progress.unsaved = 0;
  });
  if (gCurrentViewID == MODULE_GAME_LEVEL)
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_GAMEVIEWREDRAW, MODULE_GAME_LEVEL, 0);
  return 0;
}

void KeepLevelWon(int level) {
  Note(CacheKey(), [level](Progress& progress) { progress.unsaved = std::max(progress.unsaved, level); });
  // Fetches the cache's present level for the comparison in SaveWhatIsOwed. If no answer comes,
  // the last known level is used, and without one the win stays noted.
  ReadCache();
  SaveWhatIsOwed();
}

// The service takes the room's code without quotes.
int GetGameRewardInfo() {
  const WebReply reply =
      AskGameData("GetSecondGameprize", CommandText("json={\"roomid\":%s}", gcWxCode_a.Get().c_str()));
  if (!reply.answered) return kLevelUnanswered;
  const Json root = ReadJson(reply.body);
  const JsonValue data = Member(root, "datainfo");
  return Member(data, "Level") ? NumberIn(TextOf(data, "Level")) : kNoLevel;
}

std::optional<std::string> GetGameRewardQrCode(int level) {
  const std::string parameter =
      CommandText("json={\"Level\":%d,\"roomid\":%s}", level, gcWxCode_a.Get().c_str());
  const Json reply = ReadJson(AskGameData("GetSecondGamecode", parameter).body);
  const auto url = TextOf(Member(reply, "datainfo"), "url");
  if (!url || !Member(reply, "local")) return {};
  return LocalPicture(reply, *url);
}

void PushScoreGameClicks(int point, int value) {
  UsagePoints{37, "RareZozuDedi", gScoreGamePoints}.Count(point, value);
}

}  // namespace ktv
