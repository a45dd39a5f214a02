/*
 * Lays out the two TV windows and the lyrics flags for the ways in which a song, the camera and a
 * phone's video share the screen. The camera's show type is the shared state: the camera and phone
 * functions store it, and PlaceTvWindows reads it back when a song changes or starts.
 */
#include "ktv/player/tv_windows.h"

#include "device/box.h"
#include "device/tv_places.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/song_image.h"
#include "ktv/song_events.h"
#include "widget/decoder_windows.h"
#include "widget/messages.h"

namespace ktv {

namespace {

enum Order { kInFront = 0, kBehind = 1 };

// A red packet's video stands in the corner.
constexpr KMRect kCornerOn480 = {481, 79, 94, 96}, kCorner = {881, 123, 155, 157};

void ShowLyrics(bool own, bool translated) {
  gnIsLyricVisible = own;
  gnIsTransLyricVisible = translated;
}

}  // namespace

KMRect SmallTvWindow() {
  return gnResolution <= 480 ? KMRect{104, 56, 232, 178} : KMRect{125, 120, 342, 262};
}

void PlaceTvWindows(WindowsFor what) {
  const KMRect small = SmallTvWindow();
  switch (GetLiveBroadcastShowType()) {
    case 1:
      ShowLyrics(true, false);
      break;
    case 2:
      ShowLyrics(false, true);
      // At a start only the lyrics flags are set; the small window is announced and placed at a
      // song change.
      if (what == WindowsFor::kStart) break;
      Tell(gSongEvents.smallVideoStart, 1);
      SetSecondTVWindow(small.x, small.y, small.w, small.h, 1, kInFront, 0);
      break;
    case 3:
      ShowLyrics(true, false);
      Tell(gSongEvents.smallVideoStart, 1);
      SetFirstTVWindow(small.x, small.y, small.w, small.h, 1, kInFront, 0);
      break;
    default:
      gnIsTransLyricVisible = 1;
      SetFirstTVWindow(0, 0, 0, 0, 1, 0, 0);
  }
}

void PlaceTvWindowsForCamera(int showType) {
  const KMRect full = {0, 0, KROSDWIDTH, KROSDHEIGHT};
  // For kSongSmall the input fills the screen and the song takes the small window in front; for
  // kInputSmall the two are exchanged.
  const bool inputIsFull = showType == kInputAlone || showType == kSongSmall;
  const KMRect small = SmallTvWindow(), song = inputIsFull ? small : full, input = inputIsFull ? full : small;
  SetLiveBroadcastShowType(showType);
  if (showType == kInputSmall || showType == kSongSmall)
    Tell(gSongEvents.smallVideoStart, 1);
  else
    Tell(gSongEvents.smallVideoEnd);
  SetFirstTVWindow(song.x, song.y, song.w, song.h, showType != kInputAlone,
                   showType == kInputSmall ? kBehind : kInFront, 0);
  SetSecondTVWindow(input.x, input.y, input.w, input.h, showType != kNoLivePicture,
                    showType == kInputSmall ? kInFront : kBehind, 0);
  // Both flags can be set together: a song-image package under a small input shows its own lyrics
  // and the translated ones.
  ShowLyrics(inputIsFull || IsPlaySongImage(), !inputIsFull);
}

void PlaceTvWindowsForPhone(int netVideoType) {
  const KMRect place = netVideoType != kRedPacketVideo ? SmallTvWindow() : gHDMI < 1 ? kCornerOn480 : kCorner;
  const int mode = GetLiveBroadcastShowType();
  // Above 0 the second window fills the screen and the phone's video takes the first. Below 0 the
  // first window fills it and the second is small, but not for kPhoneVideos. At 0 nothing moves.
  if (mode > 0) {
    if (netVideoType == kPhoneVideos) Tell(gSongEvents.smallVideoStart, 0);
    SetSecondTVWindow(0, 0, KROSDWIDTH, KROSDHEIGHT, 1, kBehind, 0);
    SetFirstTVWindow(place.x, place.y, place.w, place.h, 1, kInFront, 0);
    // Types 1 and 2 become 3, to match the windows just placed; at 3 no message is needed.
    if (mode < 3) {
      SetLiveBroadcastShowType(3);
      KM_SendNotifyMessage(nullptr, kMsgLiveShowType, 3, 0);
    }
  } else if (mode < 0 && netVideoType != kPhoneVideos) {
    SetFirstTVWindow(0, 0, KROSDWIDTH, KROSDHEIGHT, 1, kBehind, 0);
    SetSecondTVWindow(place.x, place.y, place.w, place.h, 1, kInFront, 0);
  }
}

}  // namespace ktv
