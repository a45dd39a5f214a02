/*
 * Paints a tab's three states below each other into one context and returns it as a picture. Each
 * frame is a left piece, a stretched middle and an optional right cap, with the name centred over
 * them.
 */
#include "ui/lists/tab_picture.h"

#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {

namespace {

void Lay(HDC to, const KMRect& box, const KRImage* picture) {
  if (picture) LayScaled(to, box, MemoryDC(CreateCompatibleDCExFromImage(ghDC, picture)).get());
}

}  // namespace

Picture TabPicture(std::string_view name, int width, int height, bool isFirst, bool isLast) {
  enum { kLeftCap = 20, kMiddle, kRightCap, kLine = 26 };
  HDC frames = CreateCompatibleDCEx(ghDC, width, 3 * height);
  if (!frames) return {};
  Canvas canvas(frames);
  const int font = LanguageFont(1);
  for (int n = 0; n < 3; ++n) {
    // Caps and middle of the chosen frame lie three places further, 23 to 25 instead of 20 to 22;
    // the dividing line is picture 26 in all frames.
    const KRImage* const* pictures = gpPngPic + (n == 2 ? 3 : 0);  // the chosen ones follow
    const int y = n * height;
    const KRImage *before = isFirst ? pictures[kLeftCap] : gpPngPic[kLine],
                  *after = isLast ? pictures[kRightCap] : nullptr;
    // A piece that is absent has width 0, so the middle fills its place.
    const int left = before ? before->mWidth : 0, right = after ? after->mWidth : 0;
    Lay(frames, {0, y, left, height}, before);
    Lay(frames, {left, y, width - left - right, height}, pictures[kMiddle]);
    Lay(frames, {width - right, y, right, height}, after);
    const int size = n == 1 ? 18 : 20;
    canvas.WriteCentred(width / 2, y + (height - size) / 2 - 1, name,
                        {font, size, n == 2 ? 0xffffffff : 0xffa0a0a0});
  }
  return OwnPicture(frames);
}

}  // namespace ktv
