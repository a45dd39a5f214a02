// Boxes and texts over the video, to be read from the other end of the room.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/box.h"
#include "device/tv_places.h"
#include "ktv/song_name.h"
#include "platform/board.h"
#include "widget/dc.h"

namespace ktv {

class Worker;

constexpr uint32_t kOsdBoxColour = 0x80000000;

inline bool IsTallPlane() { return KROSDHEIGHT >= 720; }
// A measure on the plane of 720 lines, and the one on that of 480.
inline int ByPlane(int tall, int low) { return IsTallPlane() ? tall : low; }

MemoryDC NewOsdPicture(int width, int height);  // transparent
// A picture of any kind in a context of its own; null: it can't be had.
MemoryDC LoadOsdPicture(const std::string& pathOrUrl);
MemoryDC OsdPictureOf(const KRImage& image);

// ---- Pictures over pictures. What would lie outside of one is left out.

KMRect WholeOf(HDC picture);
// Cuts `rect` to the bounds, and `other`, which is stretched onto it, in proportion.
void CutToBounds(KMRect& rect, KMRect& other, const KMRect& bounds);

// By its alpha, stretched to the place.
void LayPicture(HDC to, KMRect place, HDC picture, KMRect part, int opacity = 255);
void LayPicture(HDC to, const KMRect& place, HDC picture, int opacity = 255);
void LayPicture(HDC to, int x, int y, HDC picture);  // at its own size

// The picture at the shape's size, where the shape is opaque. Null when one of them is.
MemoryDC InShapeOf(HDC picture, HDC shape);
void RoundCorners(HDC hdc, const KMRect& box, int radius);  // makes them transparent

// Shows a loaded picture in a slot for so long, or until nobody wants it any more; the slot is free
// afterwards. An animation runs once, its last frame stays.
struct OsdShowing {
  int slot, x, y;  // moved to be seen whole
  int milliseconds;
  bool (*isWanted)() = [] { return true; };
};
void ShowOsdImage(Worker& self, KRImage& image, const OsdShowing& showing);

// Waits so long, but no longer than the flag is set. False: the worker is to stop.
bool WaitWhile(Worker& self, const SharedInt& isWanted, int milliseconds);

// Replaces what is there, up to its round corners. The box lies inside the context, which nobody else draws
// into meanwhile.
void FillRoundedBox(HDC hdc, const KMRect& box, int radius, uint32_t colour);

struct OsdTextStyle {
  int size;
  uint32_t colour = 0xFFFFFFFF;
  bool outlined =
      false;           // a thick border all around, for text without a box. Other scripts have the usual one.
  bool plain = false;  // no border, for text on a card
  uint32_t outline = 0xFF000000;  // colour of the thick border
};

Script OsdScript(int language);  // 0 Chinese, 1 Japanese, 2 Korean, else that of the interface

// A line of text from its top left corner; the x behind it. Never with CritSec_DrawString held.
int DrawOsdText(HDC hdc, int x, int y, const Words& words, const OsdTextStyle& style);
int OsdTextWidth(const Words& words, const OsdTextStyle& style);
// As many whole characters as fit.
Words FitOsdText(const Words& words, const OsdTextStyle& style, int width);
// Whether a line may end there: behind a blank, and beside a Chinese character.
bool MayBreak(std::string_view text, size_t at);
// The same for a text that goes on in another line: it ends behind a word.
Words FitOsdWords(const Words& words, const OsdTextStyle& style, int width);

// The text, or with ".." behind it what fits.
std::string ShortenOsdText(std::string_view text, const OsdTextStyle& style, int width);
SongName ShortenOsdText(const SongName& name, const OsdTextStyle& style, int width);

// The text in the middle of the box, cut to it.
void DrawCentredOsdText(HDC hdc, const KMRect& box, const Words& words, const OsdTextStyle& style);

}  // namespace ktv
