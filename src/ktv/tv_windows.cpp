#include "ktv/tv_windows.h"

#include "device/box.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/song_events.h"
#include "widget/decoder_windows.h"

namespace ktv {

namespace {

struct Place {
  int x, y, width, height;
};
constexpr Place kSmallOn480 = {104, 56, 232, 178}, kSmall = {125, 120, 342, 262};

void ShowLyrics(bool own, bool translated) {
  gnIsLyricVisible = own;
  gnIsTransLyricVisible = translated;
}

}  // namespace

void PlaceTvWindows(WindowsFor what) {
  const Place& small = gnResolution <= 480 ? kSmallOn480 : kSmall;
  switch (GetLiveBroadcastShowType()) {
    case 1:
      ShowLyrics(true, false);
      break;
    case 2:
      ShowLyrics(false, true);
      if (what == WindowsFor::kStart) break;
      Tell(gSongEvents.smallVideoStart, 1);
      SetSecondTVWindow(small.x, small.y, small.width, small.height, 1, 1, 0);
      break;
    case 3:
      ShowLyrics(true, false);
      Tell(gSongEvents.smallVideoStart, 1);
      SetFirstTVWindow(small.x, small.y, small.width, small.height, 1, 1, 0);
      break;
    default:
      gnIsTransLyricVisible = 1;
      SetFirstTVWindow(0, 0, 0, 0, 1, 0, 0);
  }
}

}  // namespace ktv
