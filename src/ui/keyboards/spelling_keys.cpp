#include "ui/keyboards/spelling_keys.h"

#include <string_view>

#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv::spelling {

namespace {

constexpr uint32_t kBody = 0xffd2d5db, kFaces[] = {0xffffffff, 0xffa0a8b8}, kPaper = 0xff30343c;
constexpr int kKeyWidth = 68, kKeyHeight = 54, kKeyPitch = 73;

constexpr struct {
  int left, top;
  std::string_view letters, signs;
} kRows[] = {{16, 62, "qwertyuiop", "1234567890"},
             {52, 120, "asdfghjkl", "@._-/:;()"},
             {89, 178, "zxcvbnm", "!?,#%+~"}};

constexpr uint32_t KeyOf(char character) {
  if (character >= 'a' && character <= 'z') return 0x60300061 + uint32_t(character - 'a') * 0x10001;
  if (character >= '0' && character <= '9') return 0x60100030 + uint32_t(character - '0') * 0x10001;
  return 0x60200000 + uint32_t(character);
}

constexpr struct {
  uint32_t key;
  int place;
  const char* caption;
} kLowestRow[] = {{kSpelling, 0, "拼音"},   {kWriting, 1, "手写"},   {kNumbers, 2, "123"},
                  {kLetters, 2, "ABC"},     {kLanguage, 3, "中/英"}, {KeyOf(' '), 4, "空格"},
                  {kPreviousWords, 5, "<"}, {kNextWords, 6, ">"},    {kOk, 7, "确定"}};

Picture Box(int width, int height, uint32_t colour) {
  Picture box = OwnPicture(CreateCompatibleDCEx(ghDC, width, height));
  if (box) ClearArea(box.get(), {0, 0, width, height}, colour);
  return box;
}

Hotspot& AddKey(WindowRecord& menu, uint32_t command, KRPoint at, int width, int height,
                std::string_view caption = {}) {
  Hotspot& key = menu.Hotspots().emplace_back();
  key.dwID = command;
  key.wFlags = kLive | kStateFrame | kPressedFrame;
  key.rcHotspot = {at.x, at.y, at.x + width, at.y + height};
  key.hBitmap = Box(width, 2 * height, kFaces[0]);
  if (!key.hBitmap) return key;
  constexpr int kSize = 22;
  ClearArea(key.hBitmap.get(), {0, height, width, 2 * height}, kFaces[1]);
  Canvas canvas(key.hBitmap.get());
  for (int top : {0, height})
    canvas.WriteCentred(width / 2, top + (height - kSize) / 2, caption, {0, kSize, kInk});
  return key;
}

void AddPad(WindowRecord& menu) {
  constexpr int kPadWidth = 564, kPadHeight = 170;
  Hotspot& pad = AddKey(menu, kPad, {16, 62}, kPadWidth, kPadHeight);
  pad.hBitmap = Box(kPadWidth, 2 * kPadHeight, kPaper);
  for (int n = 0; n < 5; ++n)
    AddKey(menu, kCandidate + 1 + uint32_t(n), {600 + 48 * (n % 3), 62 + 56 * (n / 3)}, 44, 52);
}

}  // namespace

void MakePlainKeys(WindowRecord& menu) {
  menu.hBGBitmap = Box(kWidth, kHeight, kBody);
  for (int n = 0; n < 7; ++n) AddKey(menu, kWord + 1 + uint32_t(n), {16 + 76 * n, 30}, 74, 26);
  for (const auto& row : kRows) {
    for (std::string_view keys : {row.letters, row.signs})
      for (size_t n = 0; n < keys.size(); ++n)
        AddKey(menu, KeyOf(keys[n]), {row.left + kKeyPitch * int(n), row.top}, kKeyWidth, kKeyHeight,
               keys.substr(n, 1));
  }
  AddKey(menu, kBackspace, {600, 178}, kKeyWidth, kKeyHeight, "退格");
  AddKey(menu, kClear, {673, 178}, kKeyWidth, kKeyHeight, "清空");
  for (const auto& key : kLowestRow)
    AddKey(menu, key.key, {16 + 91 * key.place, 236}, 88, kKeyHeight, key.caption);
  AddPad(menu);
}

}  // namespace ktv::spelling
