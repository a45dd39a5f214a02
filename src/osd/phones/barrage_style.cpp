// Finds and loads the venue's styles of bullet comments.

#include <cstdlib>
#include <cstring>
#include <random>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "osd/drawing.h"
#include "osd/phones/barrage.h"
#include "widget/image.h"

namespace ktv {

namespace {

constexpr char kLog[] = "osd/osd";

// Laid over the server's answer byte by byte, so the order and sizes of the fields must stay: 8 +
// 256 + 256 = 520. Both texts are GBK fields of fixed length.
struct __attribute__((packed)) TaskSourceRecord {
  char reserved[8];
  char file[256], folder[256];
};
static_assert(sizeof(TaskSourceRecord) == 520);

struct Style {
  int bar;
  std::string pack;  // on the server's disk
};

// Gives false so that a caller can log and fail in one expression, also behind an "or".
bool Fails(const char* why) {
  KRDebugFunction(kLog, __LINE__, why);
  return false;
}

// Goes from the venue's first task source to the JSON list that it names, and from there to one
// pack path for each entry, all below the same folder. An entry without a text for bar_url fails
// the whole load and leaves the earlier ones in the vector; the caller clears it then.
bool LoadStyles(std::vector<Style>& styles) {
  constexpr int kBulletComments = 3;
  const auto sources = Query<TaskSourceRecord>(
      Ask::kVenue,
      CommandText("GetTaskSourceList TaskType:%d STBIP:%s\r\n\r\n", kBulletComments, m_szRealIP));
  if (sources.empty()) return Fails("get img path failed");
  const std::string folder(gbk::Field(sources[0].folder));
  const Json list = ReadDescription(FetchServerFile(folder + "/" + std::string(gbk::Field(sources[0].file))));
  if (!list) return Fails("get imgjson failed");
  for (JsonValue item : list) {
    if (!item["bar_url"].IsText()) return Fails("cjson get valuestring bar_url null");
    styles.push_back({item["bar_id"].Int(), folder + "/" + item["bar_url"].Text()});
  }
  return !styles.empty() || Fails("Get img Num <= 0 break");
}

// Of several with the number the last one.
const Style& Choose(const std::vector<Style>& styles, int bar) {
  // The list must not be empty, or the remainder would divide by zero. The random pick stands when
  // bar is 0 or no style has that number.
  static std::minstd_rand dice(std::random_device{}());
  const Style* chosen = &styles[dice() % styles.size()];
  for (const Style& style : styles) {
    if (bar > 0 && style.bar == bar) chosen = &style;
  }
  return *chosen;
}

MemoryDC PngIn(std::string_view pack, const std::string& name) {
  constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
  // 8 bytes of signature, 8 for the first chunk's length and type, and 4 each for width and
  // height.
  constexpr size_t kHead = 24;  // up to its size
  const std::string_view bytes = getFileBuffFromPack(name, pack);
  if (bytes.size() < kHead || !bytes.starts_with(kSignature)) {
    DebugLog(kLog, __LINE__, "get file [%s] buff failed", name.c_str());
    return nullptr;
  }
  PicturePtr image(KRImageCreate());
  // The bytes belong to the pack, which is a local of the caller, so the image is given a block of
  // its own.
  void* copy = malloc(bytes.size());
  if (!copy) return nullptr;
  memcpy(copy, bytes.data(), bytes.size());
  return KRImageLoadPicFromBuff(image.get(), copy, int32_t(bytes.size())) ? OsdPictureOf(*image) : nullptr;
}

// Bottom and tail need only a picture, while the shadow needs a place too. The bubble's beginning
// may be absent, but if it is named it must be complete. After false the resource may be partly
// filled.
bool ReadStyle(const Json& description, std::string_view pack, BarrageResource& resource) {
  const JsonValue head = description["head"], text = description["text"], font = text["font"];
  auto load = [&](BarrageResource::Piece& piece, JsonValue name) {
    piece.picture = PngIn(pack, name.Text());
    return piece.picture != nullptr;
  };
  auto loadPlaced = [&](BarrageResource::Piece& piece, JsonValue item) {
    return ReadSpot(item["pos"], piece.at) && load(piece, item["name"]);
  };
  Spot origin;
  if (!load(resource.bottom, head["bottom"]) || !loadPlaced(resource.shadow, head["shadow"]) ||
      (text["head"] && !loadPlaced(resource.textHead, text["head"])) || !load(resource.tail, text["tail"]) ||
      !ReadSpot(font["pos"], origin))
    return false;
  resource.fontSize = font["size"].Int();
  // Only x is kept, because DecoratedComment works out the height by centring the text on the
  // head.
  resource.textX = origin.x;
  return resource.fontSize > 0;
}

}  // namespace

bool KROsdAnalysisPicAndPos(int bar, BarrageResource& resource) {
  static std::vector<Style> styles;  // kept while they work; only the thread of phones' texts comes here
  bool isGood = !styles.empty() || LoadStyles(styles);
  if (isGood) {
    // The list of styles is kept between calls, but the pack is fetched for each comment. The
    // description is a view into it, so the pack has to live until ReadStyle is done.
    const std::string pack = FetchPack(Choose(styles, bar).pack);
    const std::string_view description = getFileBuffFromPack("Data.json", pack);
    isGood = description.size() >= 4 && ReadStyle(ReadDescription(description), pack, resource);
  }
  if (isGood) return true;
  // Forgetting the list makes the next comment ask the venue again, so a changed or repaired style
  // is picked up without a restart.
  styles.clear();
  return Fails("this bullet comment stays plain");
}

}  // namespace ktv
