// The progress bar at the bottom of a film's small window, with the knob that guests drag.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"
#include "ui/lists/list_pages.h"
#include "ui/window/window.h"

namespace ktv {

constexpr int kFilmBarWidth = 500;

// `video` is the film's place on the screen, `offset` the knob's place on the bar.
void DrawFilmBar(HDC to, const KRRect& video, int offset);
KRRect FilmBarPlace(const KRRect& video);  // what it covers of the video

// The knob follows the pen once that has left its place of rest.
void DragFilmKnob(PagesPen& pen, int x, SharedInt& offset);
int FilmPosition(int offset, int64_t length);  // in kilobytes of a stream of so many bytes
void FollowFilmTime(SharedInt& offset, uint32_t seconds, int total);

std::string FilmClock(uint32_t seconds, bool withHours);

}  // namespace ktv
