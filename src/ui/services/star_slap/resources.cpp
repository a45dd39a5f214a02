/*
 * Fetches the star-slap game's JSON description, pictures and skins over HTTP and turns them into
 * Resources and window hotspots. GetPaPaPaGameInfo drives a load: Load checks the start time
 * first, then fetches the description, lets ReadResources collect the pictures, and takes the page
 * skin last. ReadResources makes no request of its own, since it gets its pictures through the
 * function it is given. The start time is kept for the whole run, while the description is fetched
 * again by each load that gets past it.
 */
#include "ui/services/star_slap/resources.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <ctime>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/cloud_replies.h"
#include "ktv/net/servers.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/skin_files.h"

namespace ktv::star_slap {

namespace {

constexpr char kSource[] = "test/ViewPaPaPa", kDescription[] = "data.json";
// The names stand in the order of enum Pose, because ReadResources uses one index for both: "fall"
// fills poses[kBeaten] and "start" fills poses[kUnbeaten].
constexpr const char* kPoseNames[kPoses] = {"out", "hit", "fall", "start", "pain"};
enum LoadResult { kLoaded = 0, kNoDescription = -1, kNoSkin = -3, kBadSkin = -4, kNotOffered = -255 };

std::string AddressOf(const std::string& file) {
  return CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), "Game/papapa", file.c_str());
}

std::string GetPaPaPaFileFromApache(const std::string& file) {
  if (file.empty()) return {};
  char* bytes = nullptr;
  int32_t size = 0;
  // A size of zero counts as a failure, so callers need to test only for an empty string. The
  // string is built from the size, so zero bytes inside a skin survive.
  const bool isThere = GetFileFromApache(&bytes, AddressOf(file).c_str(), &size) && size > 0;
  const HeapBlock<char> owner(bytes);
  if (isThere) return {bytes, size_t(size)};
  DebugLog(kSource, __LINE__, "GetFileFromApache fail %s\n", file.c_str());
  return {};
}

Json Parse(std::string_view text) {
  // Whatever precedes the first brace, such as a byte order mark, is dropped. Without a brace
  // find() gives npos, which min() cuts to the size, so the text becomes empty instead of being
  // cut out of range.
  text.remove_prefix(std::min(text.find('{'), text.size()));
  Json parsed = Json::Parse(text);
  // GBK is only the second try, for text that the plain parse has refused.
  return parsed ? std::move(parsed) : Json::ParseGbk(text);
}

// atoi gives 0 for text that does not begin with a number, so a caller can't tell a bad entry from
// a true 0.
int NumberOf(JsonValue object, const char* name) { return atoi(Member(object, name).Text().c_str()); }

// A server that has kept one picture waiting in vain is asked for no more: there may be hundreds.
class PictureLoader {
 public:
  Picture operator()(const std::string& file) {
    constexpr int kPatienceMs = 2000;
    if (hasGivenUp_) return nullptr;
    const int64_t start = MonotonicMs();
    Picture picture = LoadPictureContext(AddressOf(file).c_str(), kFromPath);
    // Only a failure that took more than 2000 ms ends the asking: after a miss of 300 ms the next
    // picture is still tried, after one of 2500 ms the rest are null at once.
    hasGivenUp_ = !picture && MonotonicMs() - start > kPatienceMs;
    return picture;
  }

 private:
  bool hasGivenUp_ = false;
};

LoadResult Load(Resources& resources, WindowRecord& view, bool tellsGuest) {
  if (GetPaPaPaStartTime() <= 0) return kNotOffered;
  const std::string description = GetPaPaPaFileFromApache(kDescription);
  if (description.empty()) return kNoDescription;
  if (tellsGuest) KRMessageBox("数据加载中...", kNotice);
  // Each load gets a new loader, so giving up lasts no longer than that load. ReadResources takes
  // it by reference, which carries its state from one picture to the next.
  resources = ReadResources(description, PictureLoader());
  const std::string skin = GetPaPaPaFileFromApache(resources.pageSkin);
  if (skin.empty()) return kNoSkin;
  // The old hotspots go only once the new skin has arrived. After an earlier return they are still
  // there, and GetPaPaPaGameInfo drops them.
  view.pHotspot.reset();
  return ParsePngHotspotFromHst(skin.data(), int(skin.size()), view, 1) ? kLoaded : kBadSkin;
}

}  // namespace

Resources ReadResources(std::string_view description,
                        const std::function<Picture(const std::string&)>& pictureOf) {
  const Json root = Parse(description);
  const auto picture = [&](JsonValue name) { return name.IsText() ? pictureOf(name.Text()) : nullptr; };
  Resources all;
  all.pageSkin = Member(root, "ClientView").Text();
  all.successSkin = Member(root, "TopMenu_Success2").Text();
  all.failureSkin = Member(root, "TopMenu_fail").Text();
  all.paySkin = Member(root, "TopMenu_Pay").Text();
  all.payResultSkin = Member(root, "TopMenu_PayResult").Text("PaPaPaPayResult.hst");

  const JsonValue attacker = Member(root, "Attack");
  all.attackerName = picture(Member(attacker, "Attack_Name_pic"));
  for (size_t n = 0; n < kAttackFrames; ++n)
    all.attack[n] = picture(Member(attacker, "AttackPicture")[int(n)]);

  for (JsonValue entry : Member(root, "AttackedList")) {
    if (all.stars.size() == kMostStars) break;
    const JsonValue pictures = Member(entry, "AttackedPicture");
    // The values are matched to the fields of PaPaPaStar by position, so a change of order there
    // must be made here too.
    PaPaPaStar star = {NumberOf(entry, "Attacked_ID"),
                       Member(entry, "Attacked_Name").Text(),
                       NumberOf(entry, "fee"),
                       NumberOf(entry, "Attacked_Count"),
                       picture(Member(entry, "Attacked_Name_pic")),
                       picture(Member(pictures, "show"))};
    for (size_t pose = 0; pose < kPoses; ++pose)
      star.poses[pose] = picture(Member(pictures, kPoseNames[pose]));
    all.stars.push_back(std::move(star));
  }
  for (JsonValue entry : Member(root, "PropList")) {
    // The limit also keeps each prop's index within the bitset of TvScene, whose set() throws
    // beyond kMostProps.
    if (all.props.size() == kMostProps) break;
    const JsonValue pictures = Member(entry, "gameprop_url");
    all.props.push_back({NumberOf(entry, "gameprop_hittime"), NumberOf(entry, "gameprop_tvtime"),
                         picture(Member(pictures, "show")), picture(Member(pictures, "fly")),
                         picture(Member(pictures, "hit")), picture(Member(pictures, "down"))});
  }
  return all;
}

// Asked once in a run, whatever comes of it.
int GetPaPaPaStartTime() {
  // The first caller does the fetching; another thread that calls meanwhile waits here until the
  // number is known.
  static const int minutes = [] {
    const std::string description = GetPaPaPaFileFromApache(kDescription);
    if (description.empty()) KRDebugFunction(kSource, __LINE__, "GetPaPaPaStartTime error \n");
    return NumberOf(Parse(description), "startTime");
  }();
  return minutes;
}

bool LoadGameSkin(const std::string& file, WindowRecord& window, const char* badSkin) {
  const std::string skin = GetPaPaPaFileFromApache(file);
  if (skin.empty()) return false;
  // A skin that parses but leaves the window without a background bitmap is refused as well.
  if (ParsePngHotspotFromHst(skin.data(), int(skin.size()), window, 1) && window.hBGBitmap) return true;
  KRDebugFunction(kSource, __LINE__, badSkin);
  return false;
}

int GetPaPaPaGameInfo(Resources& resources, WindowRecord& view, bool tellsGuest) {
  const LoadResult result = Load(resources, view, tellsGuest);
  if (result == kNotOffered || result == kNoDescription)
    DebugLog(kSource, __LINE__, "GetPaPaPaGameInfo error %d\n", result);
  DebugLog(kSource, __LINE__, "GetPaPaPaGameInfo Ret == %d", result);
  // Load can fail after it has replaced the resources, so on failure they may already be the new
  // ones; only the hotspots are taken back.
  if (result != kLoaded) view.pHotspot.reset();
  if (result != kLoaded && tellsGuest) KRMessageBox("游戏数据加载失败...", kNotice);
  CloseTopMenu();
  return result;
}

// ---- For diagnosis

void str_printf(const char* format, ...) {
  va_list values;
  va_start(values, format);
  std::vprintf(format, values);
  va_end(values);
  std::putchar('\n');
}

void writeTempFile(std::string_view text) {
  const auto report = [](const char* step, bool isDone) {
    std::fprintf(stderr, "temp.json: %s %s\n", step, isDone ? "done" : "failed");
    return isDone;
  };
  // Without O_CREAT a missing file ends the matter here, and without O_TRUNC old text keeps its
  // tail: 3 bytes written over 10 leave the last 7.
  const int file = open("temp.json", O_RDWR | O_CLOEXEC);
  if (!report("open", file >= 0)) return;
  // A short write is reported as failed, yet the steps after it still run, so the descriptor is
  // closed either way.
  report("write", write(file, text.data(), text.size()) == ssize_t(text.size()));
  report("sync", fsync(file) == 0);
  report("close", close(file) == 0);
}

std::string PaPaPaGetStrTime() {
  const time_t now = time(nullptr);
  tm at = {};
  localtime_r(&now, &at);
  // Nothing is padded with zeros: four minutes and nine seconds past seven gives 7:4:9, so these
  // strings don't sort by time.
  return CommandText("%d-%d-%d %d:%d:%d", at.tm_year + 1900, at.tm_mon + 1, at.tm_mday, at.tm_hour, at.tm_min,
                     at.tm_sec);
}

}  // namespace ktv::star_slap
