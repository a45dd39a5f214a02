/*
 * Queues gift messages and turns each into a record that is ready to play. AppendGiftNode stores
 * only the raw text; the worker of ShowGiftThread takes it out, finds the gift in the venue's
 * catalogue, loads its pack and hands the record to ShowGiftNode. That call returns when the gift
 * has ended, so gifts play one after the other. gGiftIsWanted links queue and player: ClearGifts
 * sets it to 0 to stop the current gift, and taking the next message sets it to 1.
 */
#include "osd/phones/gifts.h"

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <map>
#include <utility>

#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/preview.h"
#include "osd/drawing.h"
#include "osd/phones/phone_cards.h"
#include "osd/phones/phone_overlays.h"
#include "osd/phones/phone_texts.h"
#include "widget/krdc.h"

namespace ktv {

SharedInt gGiftIsWanted{1};

namespace {

constexpr char kLog[] = "osd/osd";
constexpr char kCatalogue[] = "d:/kavimor/ktvgift/data.json";

std::string Cut(JsonValue value, size_t columns) { return CutToColumns(value.Text(), columns); }

// The pictures of a pack. Frames that name the same one share it.
class PackPictures {
 public:
  // Keeps a view, so the pack must outlive this object. The decoded pictures are shared and may
  // outlive both.
  explicit PackPictures(std::string_view pack) : pack_(pack) {}

  bool Has(const std::string& name) const {
    if (!getFileBuffFromPack(name, pack_).empty()) return true;
    DebugLog(kLog, __LINE__, "get file [%s] buff failed", name.c_str());
    return false;
  }
  SharedPicture Load(const std::string& name) {
    // A name that fails stays in the map with a null picture, so it isn't looked up or decoded a
    // second time.
    const auto [known, isNew] = pictures_.try_emplace(name);
    if (isNew && Has(name)) known->second = Decode(std::string(getFileBuffFromPack(name, pack_)));
    return known->second;
  }

 private:
  // Takes the bytes by value: the check gets a writable buffer, which lasts until the pixels are
  // in the picture.
  static SharedPicture Decode(std::string bytes) {
    KRBitmap bitmap = {};
    if (!KRCheckImgBufIsBMP32(bytes.data(), int32_t(bytes.size()), &bitmap)) return nullptr;
    const int width = int(bitmap.bmWidth), height = int(bitmap.bmHeight);
    MemoryDC picture = NewOsdPicture(width, height);
    if (picture) KRFillBoxWithBitmap(picture.get(), 0, 0, width, height, &bitmap);
    return picture;
  }

  std::string_view pack_;
  std::map<std::string, SharedPicture> pictures_;
};

// "FF8000" gives 0xFF8000; a text that doesn't start with a hexadecimal number gives 0.
uint32_t Hexadecimal(JsonValue value) { return uint32_t(strtoul(value.Text().c_str(), nullptr, 16)); }

// False: a frame's picture is missing.
bool ReadFrames(JsonValue list, PackPictures& pictures, std::vector<GiftFrame>& frames) {
  // A picture that the pack lacks fails the whole gift. An entry without place or name, or with a
  // picture that can't be decoded, only ends the list: if the fourth is such a one, the gift plays
  // with three frames.
  for (JsonValue item : list) {
    GiftFrame frame;
    if (!ReadSpot(item["pos"], frame.at) || !item["name"]) break;
    // An empty name is allowed and makes a frame without a picture, during which the animation is
    // hidden.
    if (const std::string name = item["name"].Text(); !name.empty()) {
      if (!pictures.Has(name)) return false;
      frame.picture = pictures.Load(name);
      if (!frame.picture) break;
    }
    frame.showsBanner = item["show"].Int() != 0;
    frames.push_back(std::move(frame));
  }
  if (frames.empty()) KRDebugFunction(kLog, __LINE__, "Init pics failed");
  return !frames.empty();
}

// A picture with its place. False: it is incomplete, or missing and needed.
bool ReadPicture(JsonValue item, bool isNeeded, PackPictures& pictures, Spot& at, SharedPicture& picture) {
  // An absent item is fine unless it is needed, but one that is there must have both a place and a
  // picture.
  if (!item) return !isNeeded;
  if (!ReadSpot(item["pos"], at)) return false;
  picture = pictures.Load(item["name"].Text());
  return picture != nullptr;
}

bool ReadFont(JsonValue font, GiftRecord& gift) {
  constexpr int kLargest = 540;
  // Only a text gift can do without a font.
  if (!font) return gift.type == kTextGift;
  gift.fontSize = font["size"].Int();
  gift.colour = Hexadecimal(font["color"]);
  gift.outline = Hexadecimal(font["bordercolor"]);
  // Size and colour are required, the outline's colour is not. A size of 0 or less passes here,
  // and the player then draws no words.
  if (!font["size"] || !font["color"] || gift.fontSize > kLargest) return false;
  // A text gift centres its words, so it needs no place for them.
  return gift.type == kTextGift || ReadSpot(font["pos"], gift.nickAt);
}

bool ReadSender(const Json& description, PackPictures& pictures, GiftRecord& gift) {
  constexpr int kMargin = 5;
  // Comes after the banner and the font have been read, because the width below is worked out from
  // bannerAt, banner and nickAt.
  if (!ReadSpot(description["head"], gift.headAt)) return false;
  gift.shadow = pictures.Load(description["shadow"].Text());
  if (!gift.shadow ||
      !ReadPicture(description["level"], gift.type == kUserGift, pictures, gift.levelAt, gift.level))
    return false;
  gift.nickWidth = description["width"].Int();
  const int bannerWidth = gift.banner ? WholeOf(gift.banner.get()).w : 0;
  // The room from the name's start to the banner's right edge, less the margin: a banner at 200,
  // 600 wide, with the name at 350 leaves 200 + 600 - 5 - 350 = 445. A width below 1 or above this
  // is replaced by it.
  const int most = gift.bannerAt.x + bannerWidth - kMargin - gift.nickAt.x;
  if (gift.nickWidth < 1 || gift.nickWidth > most) gift.nickWidth = most;
  return true;
}

// The catalogue's entry of the gift.
JsonValue FindGift(const Json& catalogue, const GiftRecord& gift) {
  for (JsonValue entry : catalogue) {
    // Number and type must both match, so gifts of different types can share a number. The first
    // match counts.
    if (entry["gift_id"] && entry["gift_type"] && entry["gift_id"].Int() == gift.id &&
        entry["gift_type"].Int() == gift.type)
      return entry;
  }
  return {};
}

}  // namespace

// Fills in what the message and the catalogue say; the pack itself is left to InitGiftNode. Empty
// means that the gift can't be played.
std::optional<GiftRecord> ParseGiftMsg(std::string_view json) {
  constexpr int kUsualSeconds = 5;
  constexpr size_t kLongestPath = 255;
  const Json message = Json::ParseGbk(json);
  if (!message) return {};
  auto failed = [](const char* why) {
    KRDebugFunction(kLog, __LINE__, why);
    return std::nullopt;
  };
  if (!message["ntype"] || !message["dataid"]) return failed("Get gift ntype failed");
  GiftRecord gift;
  gift.id = message["dataid"].Int();
  gift.type = message["ntype"].Int();
  if (gift.type < kTextGift || gift.type > kLoginEffect) {
    DebugLog(kLog, __LINE__, "Msg type[%d] Error", gift.type);
    return {};
  }
  gift.text = Cut(message["ntext"], 255);
  gift.header = Cut(message["header"], 255);
  gift.nick = Cut(message["nick"], 31);
  gift.grade = Cut(message["grade"], 31);

  // Fetched anew for each gift, so changes to the catalogue count from the next gift on.
  const std::string bytes = FetchServerFile(kCatalogue);
  if (bytes.size() < 4) return failed("Get File [data.json] failed");
  const Json catalogue = ReadDescription(bytes);
  if (!catalogue) return failed("Parse data.json failed");
  const JsonValue entry = FindGift(catalogue, gift);
  if (!entry) return failed("在data.json中没有找到消息指定的资源包信息");
  gift.name = Cut(entry["gift_name"], 31);
  gift.packPath = entry["gift_path"].Text();
  gift.videoPath = entry["gift_video_url"].Text();
  gift.seconds = entry["gift_times"].Int();
  if (gift.seconds <= 0) gift.seconds = kUsualSeconds;
  if (gift.packPath.empty()) return failed("Get path error break");
  // A pack path that is too long ends the gift, since nothing can play without the pack. A video
  // path that is too long costs only the video.
  if (gift.packPath.size() > kLongestPath) return failed("Path too long break");
  if (gift.videoPath.size() > kLongestPath) gift.videoPath.clear();
  return gift;
}

// The pack lives only in this call. That is enough, because the record keeps decoded pictures and
// no views into the pack.
bool InitGiftNode(GiftRecord& gift) {
  const std::string pack = FetchPack(gift.packPath);
  const std::string_view bytes = getFileBuffFromPack("Data.json", pack);
  if (bytes.size() < 4) {
    KRDebugFunction(kLog, __LINE__, "Get init.txt failed break");
    return false;
  }
  const Json description = ReadDescription(bytes);
  PackPictures pictures(pack);
  // The order matters: ReadSender needs what ReadPicture and ReadFont have stored. ReadFrames
  // succeeds only with at least one frame, which ShowGiftNode relies on.
  return ReadFrames(description["realmap"], pictures, gift.frames) &&
         ReadPicture(description["bottom"], gift.type == kUserGift, pictures, gift.bannerAt, gift.banner) &&
         ReadFont(description["font"], gift) &&
         (gift.type == kTextGift || ReadSender(description, pictures, gift));
}

// ---- The queue holds the messages as they came: whatever asks the venue runs on the gifts' own thread.

namespace {

// Guards the queue and the writes to gGiftIsWanted; the player reads that value without it.
CriticalSection gGiftSection = PTHREAD_MUTEX_INITIALIZER;
std::deque<std::string> gGifts;

std::string GiftDequeue() {
  LockGuard held(gGiftSection);
  if (gGifts.empty()) return "";
  std::string message = std::move(gGifts.front());
  gGifts.pop_front();
  // Set under the same lock as the removal. ClearGifts therefore either finds the message still
  // waiting and deletes it, or comes later and stops the gift with its 0.
  gGiftIsWanted = 1;
  return message;
}

}  // namespace

void ClearGifts() {
  {
    LockGuard held(gGiftSection);
    gGifts.clear();
    gGiftIsWanted = 0;
  }
  EndLoginVideo();  // it outlasts its gift
}

void AppendGiftNode(std::string_view json) {
  constexpr size_t kMostWaiting = 100;
  LockGuard held(gGiftSection);
  // Adds while no more than 100 are waiting, so the queue can reach 101; after that new messages
  // are dropped.
  if (gGifts.size() <= kMostWaiting) gGifts.emplace_back(json);
}

// Looks into the queue every 100 ms. A message that can't be parsed or loaded is given up, and the
// next one has its turn.
void ShowGiftThread() {
  StartJob("gifts", [](Worker& self) {
    while (self.Wait(100)) {
      const std::string message = GiftDequeue();
      if (message.empty()) continue;
      if (auto gift = ParseGiftMsg(message); gift && InitGiftNode(*gift)) ShowGiftNode(self, *gift);
    }
  });
}

}  // namespace ktv
