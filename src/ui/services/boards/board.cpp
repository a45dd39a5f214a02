/*
 * Builds the keys and bodies of pop-up boards in memory and keeps the state of the keys. AddKey
 * stacks a frame for each entry of kFrames in one bitmap and flags them in the key, and
 * WriteCaption walks the same stack to put the words on each frame. SetKey chooses the state, from
 * which Show picks the frame to draw. A board fills in menu.on first and then calls SetUpBoard,
 * which hands those handlers on together with the Destroy and Show defined here.
 */
#include "ui/services/boards/board.h"

#include <algorithm>
#include <cmath>

#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr uint32_t kDarkInk = 0xFF1B2036, kAccent = 0xFFFFB040, kWhite = 0xFFFFFFFF;

struct Frame {
  int state;
  uint32_t fill, ink;
};
// The order here is the order of the frames from top to bottom in a key's bitmap. AddKey and
// WriteCaption both count on it.
constexpr Frame kFrames[] = {{kNormal, 0x1FFFFFFF, kWhite},
                             {kPressed, kAccent, kDarkInk},
                             {kDisabled, 0x0CFFFFFF, 0xFF6B7290},
                             {kHeld, 0x60FFB040, kAccent}};

// The fill is transparent, so a mask can't be laid over it: its corners fade by themselves.
void RoundCorners(HDC picture, const KRRect& frame) {
  constexpr int kRadius = 14;
  for (int y = 0; y < kRadius; ++y) {
    for (int x = 0; x < kRadius; ++x) {
      // How far the pixel's centre lies outside the arc, with half a pixel of softening. At x 0, y
      // 0 it is about 5.6, so nothing is left; at x 3, y 4 it is 0.66, and an alpha of 255 drops
      // to 86. The one result serves all four corners by mirroring, so a frame must measure at
      // least 28 each way, or pixels would fade twice.
      const float beyond = std::hypot(kRadius - x - 0.5f, kRadius - y - 0.5f) - kRadius + 0.5f;
      const float covered = 1 - std::clamp(beyond, 0.0f, 1.0f);
      for (uint32_t* pixel : {PixelsOf(picture, frame.left + x, frame.top + y),
                              PixelsOf(picture, frame.right - 1 - x, frame.top + y),
                              PixelsOf(picture, frame.left + x, frame.bottom - 1 - y),
                              PixelsOf(picture, frame.right - 1 - x, frame.bottom - 1 - y)})
        *pixel = uint32_t(float(*pixel >> 24) * covered) << 24 | (*pixel & 0xFFFFFF);
    }
  }
}

void WriteFrame(Canvas& canvas, const KRRect& frame, std::string_view caption, uint32_t ink) {
  constexpr int kLargest = 22, kSmallest = 14, kMargin = 8;
  const int width = frame.right - frame.left;
  // The centre comes from the width alone, so frame.left has to be 0, as it is for frames stacked
  // in a bitmap.
  canvas.WriteNarrow(width / 2, (frame.top + frame.bottom - kLargest) / 2, caption,
                     {.size = kLargest, .colour = ink, .laidOut = true}, width - kMargin, kSmallest);
}

// The keys outlive the closing, so their states are reset here. A key left at kPressed would stay
// so at the next opening, because SetKey doesn't touch that state.
void Destroy(WindowRecord& menu) {
  for (Hotspot& key : menu.Hotspots()) key.wState = kNormal;
  menu.dwTopID = 0;
}

void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  key ? ShowButtonFrame(menu, *key, FrameOf(*key, key->wState)) : ShowPopUp(menu, code);
}

}  // namespace

// The handlers are read from menu.on, so the caller must have set them before this call.
void SetUpBoard(WindowRecord& menu, const KRRect& place, int shadow, int bottomShadow) {
  SetUpPopUp(menu,
             {.place = place,
              .shadows = {shadow, shadow, shadow, bottomShadow},
              .entrance = Entrance::kFromBar,
              .pageAgain = PageAgain::kAsItNeeds},
             {.Destroy = Destroy,
              .HandleLBtnUp = menu.on.HandleLBtnUp,
              .Draw = menu.on.Draw,
              .Show = Show,
              .Follow = menu.on.Follow,
              .Counts = menu.on.Counts});
}

Hotspot& AddKey(WindowRecord& menu, uint32_t command, const KRRect& place, std::string_view caption) {
  const int width = place.right - place.left, height = place.bottom - place.top;
  // One bitmap holds all the frames: a key of 110 by 80 gets one of 110 by 320.
  HDC frames = CreateCompatibleDCEx(ghDC, width, height * int(std::size(kFrames)));
  Hotspot& key = menu.Hotspots().emplace_back();
  key.dwID = command;
  key.wFlags = kLive;
  key.rcHotspot = place;
  key.hBitmap = OwnPicture(frames);
  int y = 0;
  for (const Frame& frame : kFrames) {
    key.wFlags |= kStateFrame >> frame.state;
    ClearArea(frames, {0, y, width, y + height}, frame.fill);
    RoundCorners(frames, {0, y, width, y + height});
    y += height;
  }
  // The caption comes last: filling a frame would wipe it out, and WriteCaption needs the bitmap,
  // the place and the frame flags.
  WriteCaption(key, caption);
  return key;
}

void WriteCaption(Hotspot& key, std::string_view caption) {
  if (!key.hBitmap) return;
  const int width = key.rcHotspot.right - key.rcHotspot.left,
            height = key.rcHotspot.bottom - key.rcHotspot.top;
  Canvas canvas(key.hBitmap.get());
  int y = 0;
  for (const Frame& frame : kFrames) {
    // A skin's picture may lack some frames. A missing one takes up no height, so y moves on only
    // for those that are there.
    if (!(key.wFlags & (kStateFrame >> frame.state))) continue;
    WriteFrame(canvas, {0, y, width, y + height}, caption, frame.ink);
    y += height;
  }
}

Picture MakeBody(int width, int height) {
  Picture body = OwnPicture(CreateCompatibleDCEx(ghDC, width, height));
  ClearArea(body.get(), {0, 0, width, height}, 0xF8262D4A);
  RoundCorners(body.get(), {0, 0, width, height});
  return body;
}

void SetKey(Hotspot& key, bool isLive, bool isHeld) {
  key.wFlags = uint16_t(isLive ? key.wFlags | kLive : key.wFlags & ~kLive);
  // Only the state waits while the key is pressed; kLive changes at once. The next call after the
  // press sets held or normal.
  if (key.wState != kPressed) key.wState = isHeld ? kHeld : kNormal;
}

}  // namespace ktv
