// Pictures that belong to what is sung: guests' photos over their song, the next song's name between two
// songs, and the talent show's invitation.

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/lock.h"
#include "device/worker.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/live_camera.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/osd.h"
#include "osd/phones/phone_pictures.h"
#include "widget/krdc.h"

namespace ktv {

// Guards gpPngVLNPic. NextSongPicture copies the picture while it holds this, so whoever replaces
// the picture must hold it too.
CriticalSection gVLNPictureLock = PTHREAD_MUTEX_INITIALIZER;
PicturePtr gpPngVLNPic;

namespace {

// ---- Guests' photos, one fading into the next

// As large as the TV has room for it, on black.
MemoryDC PhotoForTv(const std::string& url) {
  MemoryDC photo = LoadOsdPicture(url);
  if (!photo) return nullptr;
  MemoryDC whole = NewOsdPicture(KROSDWIDTH, KROSDHEIGHT);
  if (!whole) return nullptr;
  FillRoundedBox(whole.get(), {0, 0, KROSDWIDTH, KROSDHEIGHT}, 0, 0xFF000000);
  const int64_t w = WidthOf(photo), h = HeightOf(photo);
  // Compares the proportions by cross products, without rounding. On a plane of 1280 x 720 a photo
  // of 1000 x 1000 gives 720000 against 1280000, so it is not wide and becomes 720 x 720 at x 280.
  // The lower limit of 1 keeps a very thin photo from losing its width or height.
  const bool isWide = w * KROSDHEIGHT > h * KROSDWIDTH;
  const int width = isWide ? KROSDWIDTH : std::max<int>(int(w * KROSDHEIGHT / h), 1);
  const int height = isWide ? std::max<int>(int(h * KROSDWIDTH / w), 1) : KROSDHEIGHT;
  LayPicture(whole.get(), {(KROSDWIDTH - width) / 2, (KROSDHEIGHT - height) / 2, width, height}, photo.get());
  return whole;
}

using Photos = std::shared_ptr<const MobileMVMsg>;

// FadeTo and ShowPhotos compare this pointer with the one they hold, so a new message ends their
// show even if it has the same photos. The reference they hold keeps the old address from being
// used again meanwhile.
Photos PhotosNow() { return LivePictureFillsTv() ? nullptr : CurrentMakeMVMsg(); }

void FadeTo(Worker& self, const Photos& photos, HDC before, HDC photo) {
  constexpr int kFadeMs = 1000;
  const KMRect tv = {0, 0, KROSDWIDTH, KROSDHEIGHT};
  const int64_t start = MonotonicMs();
  for (int opacity = 0; opacity < 255 && KROsd_WaitForPass(self) && PhotosNow() == photos;) {
    // Opacity follows the time and not the number of passes, so slow drawing doesn't make the fade
    // longer: after 500 ms it is 127. The loop ends once a pass has drawn with 255.
    opacity = int(std::min<int64_t>((MonotonicMs() - start) * 255 / kFadeMs, 255));
    OsdDrawing drawing(OSDNODE_PHONEMV);
    if (!drawing) return;
    if (before)
      LayPicture(drawing.Context(), tv, before);
    else
      OsdClearBox(drawing.Context(), 0, 0, tv.w, tv.h);
    LayPicture(drawing.Context(), tv, photo, opacity);
  }
}

void ShowPhotos(Worker& self, const Photos& photos) {
  constexpr int kPhotoMs = 6000;
  const std::vector<std::string> files = PictureFiles(photos->pictures);
  KROsd_InitOsdNode(OSDNODE_PHONEMV, 0, 0, KROSDWIDTH, KROSDHEIGHT, 0);
  gOsdNode[OSDNODE_PHONEMV].shown = 1;
  MemoryDC before;
  // After the last file it begins again: with 3 files, n = 3 gives file 0.
  for (size_t n = 0; !files.empty() && PhotosNow() == photos && !self.Stopping(); ++n) {
    if (MemoryDC photo = PhotoForTv(files[n % files.size()])) {
      FadeTo(self, photos, before.get(), photo.get());
      // Moved after the fade, which still needs both pictures. A photo that can't be loaded leaves
      // the earlier one on the TV for another turn.
      before = std::move(photo);
    }
    // Waits in steps of 100 ms, so that a new message or a stop cuts the six seconds short.
    for (int64_t end = MonotonicMs() + kPhotoMs;
         MonotonicMs() < end && PhotosNow() == photos && self.Wait(100);) {
    }
  }
  KROsd_ReleaseOsdNode(OSDNODE_PHONEMV);
}

void RunPhotos(Worker& self) {
  while (self.Wait(200)) {
    if (const Photos photos = PhotosNow()) ShowPhotos(self, photos);
  }
}

// ---- Between two songs

// The venue's picture, as large as the TV has room for it, and the name in its middle. Null: no song follows.
MemoryDC NextSongPicture() {
  uint32_t id;
  SongName song, singer;
  std::string ring;
  if (!GetPlayingMediaOsd(id, song, singer, ring)) return nullptr;
  MemoryDC ground;
  {
    // Held for the copy alone; the scaling and the writing below work on the copy.
    LockGuard held(gVLNPictureLock);
    if (gpPngVLNPic) ground = OsdPictureOf(*gpPngVLNPic);
  }
  if (!ground) return ground;
  const KMRect own = WholeOf(ground.get());
  // The 1.0 keeps a small picture at its own size. One of 2560 x 1440 on a plane of 1280 x 720
  // gets 0.5.
  const double scale = std::min({1.0, double(KROSDWIDTH) / own.w, double(KROSDHEIGHT) / own.h});
  const int width = std::max(int(own.w * scale), 1), height = std::max(int(own.h * scale), 1);
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return picture;
  LayPicture(picture.get(), WholeOf(picture.get()), ground.get());
  const OsdTextStyle style = {.size = ByPlane(48, 28), .outlined = true};
  // Leaves half the letter size free on both sides; a longer name is shortened to fit.
  const int room = width - style.size;
  DrawCentredOsdText(picture.get(), {style.size / 2, 0, room, height}, ShortenOsdText(song, style, room),
                     style);
  return picture;
}

void RunBetweenSongs(Worker& self) {
  constexpr int kShowMs = 3000, kUntilNextIsKnown = 300;
  while (self.Wait(200)) {
    // The order matters: while gnVLN is 0 the flag is not taken and stays set. The exchange takes
    // it, so that one request gives one show.
    if (!gnVLN || gnVLNIsShow.exchange(0) != 1 || !self.Wait(kUntilNextIsKnown)) continue;
    if (MemoryDC picture = NextSongPicture()) {
      // Reckoned before the picture is moved into the node.
      const int x = (KROSDWIDTH - WidthOf(picture)) / 2, y = (KROSDHEIGHT - HeightOf(picture)) / 2;
      KROsd_ShowPicture(OSDNODE_NEXTSONG, std::move(picture), x, y);
    }
    self.Wait(kShowMs);
    KROsd_ReleaseOsdNode(OSDNODE_NEXTSONG);
  }
}

// ---- The talent show

void RunTalentShow(Worker& self) {
  constexpr int kShowMs = 10'000;
  while (!self.Stopping()) {
    // The limit of 500 ms lets the loop notice a stop while no event comes.
    if (WaitForSingleObject(gXuanxiuSwitchEvent, 500) != 0) continue;
    auto show = TalentShow();
    if (!show) continue;
    MemoryDC picture =
        LoadOsdPicture(CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), show->picture.c_str()));
    if (!picture) continue;
    {
      LockGuard held(gXuanxiuCodeLock);
      MemoryDC code = gpXuanxiuCodeImage ? OsdPictureOf(*gpXuanxiuCodeImage) : nullptr;
      // pictureW serves as width and height, so the code is laid as a square.
      const KMRect place = {show->pictureX, show->pictureY, show->pictureW, show->pictureW};
      LayPicture(picture.get(), place, code.get());
    }
    KROsd_ShowWholePicture(OSDNODE_TALENTSHOW, std::move(picture), show->x, show->y);
    self.Wait(kShowMs);
    KROsd_ReleaseOsdNode(OSDNODE_TALENTSHOW);
  }
}

}  // namespace

// Each job shows its picture in a node of its own, so the three can overlap on the TV without
// waiting for each other.
void StartSongPictures() {
  StartJob("guests' photos", RunPhotos);
  StartJob("between songs", RunBetweenSongs);
  StartJob("talent show on TV", RunTalentShow);
}

}  // namespace ktv
