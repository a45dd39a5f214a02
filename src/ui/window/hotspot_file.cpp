// Reads hotspot files: tagged sections with a window's background and one record for each of its buttons.
#include <cstring>

#include "device/log.h"
#include "ui/window/hotspots.h"
#include "ui/window/skin_files.h"
#include "widget/fitting.h"
#include "widget/screens.h"

namespace ktv {
namespace {

constexpr char kSource[] = "test/CommFunction.c";
constexpr size_t kRecordHead = 48;
constexpr int kLargestSide = 16384;

// Decides how TakePicture reads a length, whether a background is expected, and what a strip
// without a picture means to ReadHotspot.
enum Layout : uint8_t { kPngFiles, kPixelBlocks, kPixelBlocksWithoutBackground };

// Copied straight from the file, so the order and size of the fields are the format. Packing keeps
// the compiler from adding gaps, and the assertion below holds the sum at 48 bytes.
struct [[gnu::packed]] RecordHead {
  char tag[8];
  uint32_t id;
  char unused1[8];
  uint16_t flags;
  uint8_t keyCode;
  uint8_t attribute;
  uint8_t shape;  // 2 and 3: the outline of the button with this id
  char unused2[2];
  uint8_t state;
  char unused3[4];
  KRRect place;
};
static_assert(sizeof(RecordHead) == kRecordHead);

// Logs the reason, if there is one, and gives the 0 that the readers return for a bad file.
int Bad(int line, const char* why) {
  if (why) KRDebugFunction(kSource, line, why);
  return 0;
}

struct Reader {
  const char* bytes;
  size_t size;
  Layout layout;
  size_t at = 0;

  // The position never passes the size, so this subtraction can't wrap. Adding count to the
  // position could, with a huge length from the file.
  bool Holds(size_t count) const { return count <= size - at; }
  bool StartsWith(const char* tag) const {
    return Holds(strlen(tag)) && !memcmp(bytes + at, tag, strlen(tag));
  }
  bool Skip(size_t count) {
    if (!Holds(count)) return false;
    at += count;
    return true;
  }
  template <typename T>
  bool Take(T* value) {
    if (!Holds(sizeof *value)) return false;
    // Copied rather than cast, since a value may lie at an address that doesn't suit its type.
    memcpy(value, bytes + at, sizeof *value);
    at += sizeof *value;
    return true;
  }

  // The next bytes as a picture in a context of its own. False: the file is bad. A block of pixels that makes
  // no picture leaves the context null.
  bool TakePicture(Picture* picture);
};

// Null if a side is over 16384 or if neither way of making a context works.
Picture Draw(const KRImage& image) {
  if (image.mWidth > kLargestSide || image.mHeight > kLargestSide) return nullptr;
  HDC dc = CreatePictureDC(image);
  if (!dc) ReplaceWithPicture(&dc, image, nullptr, nullptr);
  return dc ? OwnPicture(dc) : nullptr;
}

bool Reader::TakePicture(Picture* picture) {
  uint32_t length = 0;
  const bool isPng = layout == kPngFiles;
  if (!Take(&length)) return false;
  if (!isPng) {
    // A PNG length counts only what follows it, a block's length also its own 4 bytes. With length
    // 100 at offset 8, a PNG covers 12 to 112 and a block 8 to 108.
    at -= sizeof length;  // a block counts itself
    if (length < 12) return false;
  }
  if (!Holds(length)) return false;
  PicturePtr image(KRImageCreate());
  void* data = const_cast<char*>(bytes + at);
  at += length;
  if (isPng) {
    if (!KRImageLoadPng(image.get(), data, int32_t(length))) return false;
    *picture = Draw(*image);
    image->mBitmap = nullptr;  // the bytes are the caller's
    return true;
  }
  // The position is already behind the block, so reading can go on even if it makes no picture.
  if (KRImageLoadBitmap(image.get(), data, length) == 1) *picture = Draw(*image);
  return true;
}

// Finds the button by id or adds it. Thus an outline record and a button record fill the same
// entry in whichever order they come, and a repeated id overwrites instead of doubling.
Hotspot& NodeOf(HotspotList& list, uint32_t id) {
  for (Hotspot& hotspot : list) {
    if (hotspot.dwID == id) return hotspot;
  }
  Hotspot& added = list.emplace_back();
  added.dwID = id;
  return added;
}

bool ReadOutline(Reader& file, std::vector<KRPoint>* outline) {
  uint32_t count = 0;
  // Dividing what is left avoids an overflow in count times the point size, and bounds the resize
  // by the file: 80 bytes left hold at most 10 points of 8 bytes.
  if (!file.Take(&count) || !file.Skip(4) || count > (file.size - file.at) / sizeof(KRPoint)) return false;
  outline->resize(count);
  if (count > 0) memcpy(outline->data(), file.bytes + file.at, count * sizeof(KRPoint));
  return file.Skip(count * sizeof(KRPoint));
}

int ReadHotspot(Reader& file, HotspotList& list) {
  RecordHead head;
  if (!file.StartsWith("hsckdata")) return Bad(__LINE__, "Hotspot data is UNKNOWN.");
  if (!file.Take(&head)) return 0;
  Hotspot& hotspot = NodeOf(list, head.id);
  // Such a record brings only an outline, and a key code unless the layout is kPixelBlocks. Place,
  // state and flags come from the button's other record.
  if (head.shape == 2 || head.shape == 3) {
    if (file.layout != kPixelBlocks) hotspot.byKeyCode = head.keyCode;
    if (!file.StartsWith("hpgn")) return Bad(__LINE__, "Polygon data is UNKNOWN.");
    file.Skip(4);
    return ReadOutline(file, &hotspot.pPolygon);
  }
  hotspot.byKeyCode = head.keyCode;
  hotspot.wFlags = head.flags;
  hotspot.wState = head.state;
  hotspot.byAttribute = head.attribute;
  hotspot.rcHotspot = head.place;
  // A picture is optional; a button without one still counts as read.
  if (!file.StartsWith("hpic")) return 1;
  file.Skip(4);
  Picture strip;
  if (!file.TakePicture(&strip)) return 0;
  // With kPixelBlocks an unusable strip is passed over and the button keeps the picture it had.
  // Without a background it ends the reading. A PNG that loads but can't be drawn goes on to clear
  // the picture instead.
  if (!strip && file.layout != kPngFiles) return file.layout == kPixelBlocks;
  hotspot.hBitmap = std::move(strip);
  return 1;
}

int ReadHotspots(Reader& file, WindowRecord& window) {
  if (!file.StartsWith("hsptfmt ")) return Bad(__LINE__, "Hotspot amount is UNKNOWN.");
  file.Skip(8);
  window.pHotspot = std::make_shared<HotspotList>();  // windows that shared the old list keep it
  uint32_t count = 0;
  if (!file.Take(&count)) return 0;
  for (uint32_t n = 0; n < count; ++n) {
    if (!ReadHotspot(file, *window.pHotspot)) return 0;
  }
  return 1;
}

int Start(Reader& file) {
  if (!file.bytes || !file.StartsWith("RDIBdata")) return Bad(__LINE__, "Hotspot data is UNKNOWN.");
  return file.Skip(8);
}

Reader Open(const char* file, int size, Layout layout) { return {file, size_t(std::max(size, 0)), layout}; }

}  // namespace

int ParsePngHotspotFromHst(const char* bytes, int size, WindowRecord& window, int withBackground) {
  Reader file = Open(bytes, size, kPngFiles);
  if (!Start(file)) return 0;
  if (!withBackground) {
    window.hBGBitmap = BorrowedPicture(ghScrMemBackgroundDC);
    // Four bytes are passed over where the other form has the length of its background.
    return file.Skip(4) && ReadHotspots(file, window);
  }
  Picture background;
  if (!file.TakePicture(&background)) return 0;
  // Set only after the picture was read, so a file that breaks off earlier leaves the old
  // background in place.
  window.hBGBitmap = std::move(background);
  return ReadHotspots(file, window);
}

int ParseHotspot(const char* bytes, int size, WindowRecord& window) {
  Reader file = Open(bytes, size, kPixelBlocks);
  if (!Start(file)) return 0;
  Picture background;
  // Stricter than the PNG reader, which accepts a background that loaded but couldn't be drawn.
  if (!file.TakePicture(&background) || !background) return Bad(__LINE__, "Hotspot background is UNKNOWN.");
  window.hBGBitmap = std::move(background);
  return ReadHotspots(file, window);
}

int ParseHotspotTest(const char* bytes, int size, WindowRecord& window) {
  Reader file = Open(bytes, size, kPixelBlocksWithoutBackground);
  if (!Start(file)) return 0;
  window.hBGBitmap = nullptr;
  return ReadHotspots(file, window);
}

int LoadHotspots(const char* name, WindowRecord& window, int withBackground) {
  char* bytes = nullptr;
  int size = GetSkinFileFromDB(name, &bytes, withBackground);
  // Frees the bytes when the function returns, after the parser is done with them.
  HeapBlock<char> owner(bytes);
  return size > 0 ? ParsePngHotspotFromHst(bytes, size, window, withBackground) : 0;
}

}  // namespace ktv
