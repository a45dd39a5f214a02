// A balloon with the whole name of a song whose name was cut in its list.
#include <string>

#include "ui/songs/menus/song_menus.h"
#include "ui/songs/page_song.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/screens.h"

namespace ktv {

SongNamePlace gSongNameTopMenuInfo;

namespace {

constexpr int kWidth = 409, kHeight = 136;
enum Part { kBody, kTopArrow, kBottomArrow };  // in gSongNameDcInfo_st

std::string gName;
uint8_t gMediaType;

int Initialize(WindowRecord&, intptr_t index, intptr_t, intptr_t) {
  const auto song = SongOfPage(gpCurClientView, index);
  gName = song ? song->name : "";
  gMediaType = song ? song->mediaType : 0;
  return 1;
}

int Draw(WindowRecord& menu, int) {
  const KRRect& place = menu.rcWindow;
  const PicDcInfo& body = gSongNameDcInfo_st[kBody];
  const int arrowX = place.left + gSongNameTopMenuInfo.arrowOffset;
  ClearArea(ghScrMemDC2, place);
  LayAt(ghScrMemDC2, place.left, place.top + 9, body.hDC);
  if (gSongNameTopMenuInfo.arrowOnTop)
    LayAt(ghScrMemDC2, arrowX, place.top + 1, gSongNameDcInfo_st[kTopArrow].hDC);
  else
    LayAt(ghScrMemDC2, arrowX, place.top + body.nHeight + 8, gSongNameDcInfo_st[kBottomArrow].hDC);
  Canvas canvas(ghScrMemDC2);
  const TextStyle style{SongFont(gMediaType, 2), 24, 0xFFFFFFFF, true};
  canvas.WriteIn({place.left + 24, place.top + 32, place.left + 384, place.top + 82},
                 canvas.Limited(gName, style, 60), style);
  return 1;
}

}  // namespace

void SongNameTopMenuCreate(WindowRecord& menu) {
  const SongNamePlace& place = gSongNameTopMenuInfo;
  SetUpPopUp(menu,
             {.place = {place.left, place.top, place.left + kWidth, place.top + kHeight},
              .backdrop = Backdrop::kPlain},
             {.Initialize = Initialize, .Draw = Draw});
}

}  // namespace ktv
