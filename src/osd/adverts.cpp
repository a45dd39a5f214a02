// Advertisements over the song, pictures while it is paused, and the proof that one was shown.

#include <algorithm>
#include <atomic>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/http.h"
#include "device/krstring.h"
#include "device/worker.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/statistics.h"
#include "ktv/live_camera.h"
#include "ktv/net/servers.h"
#include "ktv/net/stream.h"
#include "ktv/play_state.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/osd.h"
#include "osd/song_start.h"
#include "platform/plat.h"
#include "widget/image.h"

namespace ktv {

namespace {

// ---- Captions at a song's start and near its end

void ShowLines(const AdCaptionInfo& caption) {
  constexpr int kLineTime = 5000;
  // The count comes with the caption data. Outside 0 to kCaptionLines it would make the span reach
  // past the array.
  const int count = std::clamp(caption.lineCount, 0, kCaptionLines);
  for (const auto& line : std::span(caption.lines, count)) ShowCaptionLine(gbk::Field(line), kLineTime);
}

// Both sides are compared in KB: the file's length is divided down, while the played length is
// used as it is. A file of 50,000,000 bytes has 48,828 KB, a tenth of that is 4,882, so the end
// begins above 43,938 KB. An unknown length of 0 never counts as near the end.
bool IsNearEnd() {
  const int lengthKb = gnVideoFileLength / 1024, playedKb = gnVideoCurrentLength;
  return lengthKb > 0 && playedKb > lengthKb / 10 * 9;
}

void RunCaptions(Worker& self) {
  SongStart song;
  bool endIsDue = false;
  while (self.Wait(500)) {
    if (song.HasBegun()) {
      ShowLines(AdCaptionAtStart());
      // The flag lets the end's captions come once for a song, and not before a start has been
      // seen. Without it they would be queued again every half second through the last tenth.
      endIsDue = true;
    } else if (endIsDue && IsNearEnd()) {
      ShowLines(AdCaptionAtEnd());
      endIsDue = false;
    }
  }
}

std::atomic<int64_t> gLoopPictureSince{0};  // pictures are wanted while the song is paused; 0: not now

// ---- Pictures and animations

constexpr int kGif = 1, kPicture = 2;

struct Advertisement {
  OnlineAdItem item;
  int64_t next =
      0;  // when it is shown again, in milliseconds of the monotonic clock; 0: no more in this song
};

class Advertisements {
 public:
  void Run(Worker& self);

 private:
  void Load();
  void TakeOrder();
  void Show(Worker& self, const OnlineAdItem& item);

  std::vector<Advertisement> list_;
  int64_t due_ = 0;  // when the list is asked for again
};

// Only the order for a new song leads here, so due_ is the earliest time for a request, not a
// timer. After a failure, a negative count, the next song from 30 seconds on asks again. A failed
// or empty answer leaves the old list in use.
void Advertisements::Load() {
  constexpr int kWithinPages = 3;
  constexpr int64_t kRefreshMs = 30 * 60'000, kAgainMs = 30'000;
  if (MonotonicMs() < due_) return;
  OnlineAdItem* items = nullptr;
  const int count = GetVgaInPageAdList(&items, kWithinPages);
  HeapBlock<OnlineAdItem> owner(items);
  due_ = MonotonicMs() + (count < 0 ? kAgainMs : kRefreshMs);
  if (!items || count <= 0) return;
  list_.clear();
  for (const OnlineAdItem& item : std::span(items, count)) {
    // Other types are left out. The new entries have next at 0 and stay silent until TakeOrder
    // gives them their times.
    if (item.type == kGif || item.type == kPicture) list_.push_back({item});
  }
}

// 1: a song begins, -1: what plays has no advertisements.
void Advertisements::TakeOrder() {
  // Reading and resetting in one step keeps an order that arrives in between from being lost.
  const int order = gnReStartPlayTVAD.exchange(0);
  if (order == 0) return;
  if (order > 0) Load();
  // Start times count from the moment the order is taken: with nStartTime 20 the advertisement is
  // due 20,000 ms later, with a negative one at once. The order -1 sets all to 0, which silences
  // the list but keeps it for the next song.
  for (Advertisement& ad : list_)
    ad.next = order > 0 ? MonotonicMs() + int64_t{1000} * std::max(ad.item.nStartTime, 0) : 0;
}

void Advertisements::Show(Worker& self, const OnlineAdItem& item) {
  PicturePtr image(KRImageCreate());
  const std::string url(gbk::Field(item.szAdUrl));
  if (!KRImageLoadSync(image.get(), url.c_str()) || !image->mBitmap) return;
  // The condition turns false as soon as a new order waits, because this picture belongs to the
  // song before. The clamp to a day keeps the milliseconds, at most 86,400,000, within an int.
  ShowOsdImage(self, *image,
               {OSDNODE_ADVERTISEMENT, item.nAd_X, item.nAd_Y, 1000 * std::clamp(item.nAdTime, 0, 86'400),
                [] { return gnReStartPlayTVAD == 0; }});
}

void Advertisements::Run(Worker& self) {
  while (self.Wait(200)) {
    TakeOrder();
    for (Advertisement& ad : list_) {
      // A waiting order skips the rest of the list, so that TakeOrder sets new times first. During
      // a pause an advertisement stays due and comes once the pause is over.
      if (ad.next == 0 || MonotonicMs() < ad.next || gnReStartPlayTVAD != 0 || gLoopPictureSince) continue;
      Show(self, ad.item);
      // The interval counts from the return of Show, not from its start. Without an interval the
      // advertisement is done until the next song sets its time again.
      ad.next = ad.item.nIntervalTime > 0 ? MonotonicMs() + int64_t{1000} * ad.item.nIntervalTime : 0;
    }
  }
}

// ---- While the song is paused

PicturePtr LoopPicture(int n) {
  PicturePtr image(KRImageCreate());
  const std::string url = CommandText("http://%s/looppics/picfile/%d.bmp", gKtvsvrip.Get().c_str(), n);
  const bool loaded = KRImageLoadSyncCreateMD5(image.get(), url.c_str(), 1) && image->mBitmap;
  return loaded ? std::move(image) : nullptr;
}

int64_t LoopPicturesSince() { return LivePictureFillsTv() ? 0 : gLoopPictureSince.load(); }

// The next of the numbered pictures; behind the last one the first.
void ShowLoopPicture(int& n) {
  PicturePtr image = LoopPicture(n);
  // Nobody tells how many pictures there are, so a failed load is taken for the end. With pictures
  // 0 to 2, number 3 fails, 0 is shown instead and n goes on to 1. If 0 itself fails, nothing is
  // shown.
  if (!image && n > 0) image = LoopPicture(n = 0);
  // Loading takes time, and the song may have gone on meanwhile.
  if (!image || !LoopPicturesSince()) return;
  ++n;
  KROsd_ShowPicture(OSDNODE_LOOPPICTURE, OsdPictureOf(*image), {0, 0, KROSDWIDTH, KROSDHEIGHT});
  SaveShowPicData(1, image->szMD5);
}

void RunLoopPictures(Worker& self) {
  int next = 0;
  int64_t shown = 0;
  while (self.Wait(200)) {
    const int64_t since = LoopPicturesSince();
    if (!since) {
      if (shown) KROsd_ReleaseOsdNode(OSDNODE_LOOPPICTURE);
      shown = 0;
    } else if (MonotonicMs() - std::max(since, shown) >= int64_t{1000} * gnOsdShowLoopPicTime) {
      ShowLoopPicture(next);
      // Set even when no picture could be loaded, so that a failing server is asked once per
      // period and not five times a second.
      shown = MonotonicMs();
    }
  }
}

// ---- Proof of a shown advertisement

void PostScreen() {
  constexpr int kWidth = 200, kHeight = 150, kBytes = kWidth * kHeight * 4;
  // Packed, because padding after the two letters would make the header 56 bytes long instead of
  // the 54 that size and start are reckoned with.
  struct [[gnu::packed]] {
    char magic[2] = {'B', 'M'};
    uint32_t size = 54 + kBytes, reserved = 0, start = 54, headerSize = 40;
    int32_t width = kWidth, height = kHeight;
    uint16_t planes = 1, bits = 32;
    uint32_t rest[6] = {};
    uint32_t pixels[kHeight][kWidth];
  } file;
  static_assert(sizeof file == 54 + kBytes);
  std::vector<uint32_t> screen(kWidth * kHeight);
  constexpr int kTv = 1;
  if (Plat_CaptureOutput(kTv, kWidth, kHeight, screen.data()) != 0) return;
  for (int row = 0; row < kHeight; ++row) {
    // A bitmap with a positive height keeps its lowest row first, so captured row 0 goes to row
    // 149.
    memcpy(file.pixels[kHeight - 1 - row], &screen[row * kWidth], sizeof file.pixels[0]);
  }
  const std::string url =
      CommandText("http://%s:8008/stb/adscreen/%s", gTransfersvrip.Get().c_str(), m_szMyIP);
  KRFileClose(KRHttpPostStream(url.c_str(), &file, sizeof file));
}

}  // namespace

void KRShowTVADWordInfoThread() { StartJob("TV captions", RunCaptions); }

void KRShowTVADThread() {
  StartJob("TV advertisements", [](Worker& self) { Advertisements().Run(self); });
}

void KROsd_SetLoopPicNeedShow(int show) {
  // Each call with show set starts the waiting time anew. A time of 0 or less switches the
  // pictures off, as nothing is set then.
  if (!show)
    gLoopPictureSince = 0;
  else if (gnOsdShowLoopPicTime > 0)
    gLoopPictureSince = MonotonicMs();
}

void StartLoopPictures() { StartJob("pictures in pauses", RunLoopPictures); }

void CreateOsdScreenPostNode(int) {
  StartJob("advertisement's proof", [](Worker&) { PostScreen(); });
}

}  // namespace ktv
