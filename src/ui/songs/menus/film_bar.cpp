/*
 * Draws a film's progress bar over the bottom of its video and links the knob to time and stream.
 * One offset from 0 to kFilmBarWidth ties it together: FollowFilmTime sets it from the playing
 * time, DragFilmKnob shifts it with the pen, DrawFilmBar shows it and FilmPosition turns it into a
 * place to jump to.
 */
#include "ui/songs/menus/film_bar.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr int kFirstPicture = 80;  // track, fill, knob, and the strip below them

void Lay(HDC to, const PicDcInfo& picture, int x, int y, int width) {
  // The picture is cut to the width, not squeezed, so the fill grows with the offset; at offset 0
  // nothing of it is drawn.
  width = std::min(width, picture.nWidth);
  if (!picture.hDC || width <= 0) return;
  KRBitBltEx(to, x, y, width, picture.nHeight, 49, picture.hDC, 0, 0, width, picture.nHeight, to, x, y, width,
             picture.nHeight, 0, 255);
}

// The table holds only the sizes until a film is shown.
void LoadPictures() {
  for (int i = 0; i < 4; ++i) {
    PicDcInfo& picture = gLabelMovie_MTV_st[i];
    if (!picture.hDC && gpPngPic[kFirstPicture + i])
      picture.hDC = CreateCompatibleDCExFromImage(ghDC, gpPngPic[kFirstPicture + i]);
  }
}

}  // namespace

KRRect FilmBarPlace(const KRRect& video) {
  const int height = gLabelMovie_MTV_st[3].nHeight;
  return {video.left, video.bottom - height, video.right, video.bottom};
}

void DrawFilmBar(HDC to, const KRRect& video, int offset) {
  LoadPictures();
  const auto& [track, fill, knob, strip] = gLabelMovie_MTV_st;
  const int x = video.left + 30, y = video.bottom - 25, radius = knob.nHeight / 2;
  Lay(to, strip, video.left, video.bottom - strip.nHeight, video.right - video.left);
  Lay(to, track, x, y, track.nWidth);
  Lay(to, fill, x, y, offset);
  Lay(to, knob, x + offset - radius, y + 2 - radius, knob.nWidth);
}

void DragFilmKnob(PagesPen& pen, int x, SharedInt& offset) {
  constexpr int kDeadZone = 8;
  static int lastX;
  if (pen.state == kPenDown) {
    lastX = pen.Pressed().x;
    // Pressed at 100, the pen does nothing at 105; at 110 it moves the knob by the full 10.
    if (std::abs(x - lastX) < kDeadZone) return;
    pen.state = kPenDragsPage;
  }
  if (pen.state != kPenDragsPage) return;
  offset = std::clamp(offset + x - lastX, 0, kFilmBarWidth);
  lastX = x;
}

int FilmPosition(int offset, int64_t length) {
  // Offset 250 of 500 in 102400000 bytes gives 50000.
  return offset == 0 ? 1 : int(float(offset) / kFilmBarWidth * float(length / 1024));
}

void FollowFilmTime(SharedInt& offset, uint32_t seconds, int total) {
  // 30 of 120 seconds gives 125; without a known total the offset stays as it is.
  if (total > 0) offset = std::min(int(float(seconds) / float(total) * kFilmBarWidth), kFilmBarWidth);
}

std::string FilmClock(uint32_t seconds, bool withHours) {
  char text[40];
  if (withHours)
    snprintf(text, sizeof text, "%02u:%02u:%02u", seconds / 3600, seconds % 3600 / 60, seconds % 60);
  else
    snprintf(text, sizeof text, "%02u:%02u", seconds / 60, seconds % 60);
  return text;
}

}  // namespace ktv
