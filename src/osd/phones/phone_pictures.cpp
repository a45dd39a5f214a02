/*
 * Shows a phone's list of pictures over the whole TV, each fading in from black. ShowPhonePictures
 * leaves the list and raises gPicturesWait; the thread takes it and runs Show. Waits and fades
 * there keep asking GoesOn, so a newer list, even an empty one, ends the running show. Each
 * picture is loaded by a job of its own while the one before it is seen, and the job holds just a
 * weak pointer, so an ended show need not wait for it.
 */
#include "osd/phones/phone_pictures.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

#include "device/clock.h"
#include "device/lock.h"
#include "device/worker.h"
#include "ktv/engine/score_switch.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "widget/image.h"

namespace ktv {

namespace {

constexpr int kHoldMs = 5000, kFadeMs = 1500;

CriticalSection gPicturesLock = PTHREAD_MUTEX_INITIALIZER;
MobilePicMsg gMobilePicMsg;  // waits to be shown
// Atomic, so that GoesOn can poll it without the lock.
std::atomic<bool> gPicturesWait{false};

// Flag and list change under one lock; otherwise a list arriving in between could lose its flag.
// The flag must also be down before Show begins, or GoesOn would end it at once.
std::vector<std::string> TakePictures() {
  LockGuard held(gPicturesLock);
  gPicturesWait = false;
  return PictureFiles(std::exchange(gMobilePicMsg, {}));
}

bool GoesOn(Worker& self) { return !gPicturesWait && !self.Stopping(); }

void WaitFor(Worker& self, int milliseconds) {
  for (const int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end && GoesOn(self);) self.Wait(20);
}

// ---- A picture is loaded while the one before it is shown. Who shows others lets go of it: then it only
// comes to an end.

struct Loading {
  // Set last, after picture. Until it is true the job may still write picture, so Show must not
  // touch it.
  std::atomic<bool> isOver{false};
  MemoryDC picture;
};

// Jobs that are loading, including those whose show has ended.
std::atomic<int> gOnTheirWay{0};

MemoryDC Fetch(const std::string& url, const std::weak_ptr<Loading>& wanted) {
  static std::mutex decoding;  // a photo may take hundreds of MB meanwhile
  const PicturePtr image(KRImageCreate());
  if (!KRImageLoadSync(image.get(), url.c_str())) return nullptr;
  std::lock_guard held(decoding);
  // Asked again because the wait for the lock may have been long; an unwanted picture is not
  // unpacked.
  return wanted.expired() ? nullptr : OsdPictureOf(*image);
}

std::shared_ptr<Loading> Load(Worker& self, const std::string& url) {
  constexpr int kMostOnTheirWay = 2;  // phones may send lists faster than servers send pictures
  auto loading = std::make_shared<Loading>();
  while (gOnTheirWay >= kMostOnTheirWay && GoesOn(self)) self.Wait(20);
  // The result then stays without isOver, and Show leaves by GoesOn.
  if (!GoesOn(self)) return loading;
  // Counted before the job starts, as the job itself counts down.
  ++gOnTheirWay;
  const bool starts = StartJob("phone's picture", [url, wanted = std::weak_ptr(loading)](Worker&) {
    MemoryDC picture;
    for (int tries = 0; tries < 2 && !picture && !wanted.expired(); ++tries) picture = Fetch(url, wanted);
    // Comes before the question whether anybody still wants the picture, so that the place is
    // freed either way.
    --gOnTheirWay;
    const auto loading = wanted.lock();
    if (!loading) return;
    loading->picture = std::move(picture);
    loading->isOver = true;
  });
  // With no job to set isOver, Show would wait for this picture until another list came.
  if (!starts) {
    --gOnTheirWay;
    loading->isOver = true;
  }
  return loading;
}

// ---- Showing them

// In the middle, smaller when it is larger than the TV.
KMRect FittingPlace(HDC picture) {
  const KMRect size = WholeOf(picture);
  // On an OSD of 1280 x 720, a picture of 2560 x 720 gets the scale 0.5 and lies at (0, 180) with
  // 1280 x 360. Smaller ones keep their size, and the lower bound of 1 saves very thin ones from
  // vanishing.
  const double scale = std::min({1.0, double(KROSDWIDTH) / size.w, double(KROSDHEIGHT) / size.h});
  const int width = std::max(int(size.w * scale), 1), height = std::max(int(size.h * scale), 1);
  return {(KROSDWIDTH - width) / 2, (KROSDHEIGHT - height) / 2, width, height};
}

void DrawFading(HDC to, HDC picture, int opacity) {
  if (picture && opacity > 0) LayPicture(to, FittingPlace(picture), picture, std::min(opacity, 255));
}

// The old picture goes to black, from which the new one comes.
void KRShowFadeOutAndIn(Worker& self, HDC before, HDC picture) {
  // 485 is 230 + 255, so the last step shows the new picture in full. The old one is gone at step
  // 255; between the two they overlap: at step 240 the opacities are 15 and 10.
  constexpr int kLastStep = 485, kNewBegins = 230;
  const int64_t start = MonotonicMs();
  for (int step = 0; step < kLastStep && GoesOn(self) && KROsd_WaitForPass(self);) {
    // Follows the clock instead of counting passes, so slow drawing makes the fade coarser, not
    // longer.
    step = int(std::min<int64_t>((MonotonicMs() - start) * kLastStep / kFadeMs, kLastStep));
    OsdDrawing drawing(OSDNODE_MOBILEPIC);
    if (!drawing) return;
    // Both pictures may be translucent, so each pass starts from black; the pass before would
    // shine through.
    FillRoundedBox(drawing.Context(), WholeOf(drawing.Context()), 0, 0xFF000000);
    DrawFading(drawing.Context(), before, 255 - step);
    DrawFading(drawing.Context(), picture, step - kNewBegins);
  }
}

// The node is blackened before it is shown. Scoring rests while the song is covered, until Show
// ends.
void CoverSong() {
  KROsd_InitOsdNode(OSDNODE_MOBILEPIC, 0, 0, KROSDWIDTH, KROSDHEIGHT, 0);
  if (OsdDrawing drawing(OSDNODE_MOBILEPIC); drawing)
    FillRoundedBox(drawing.Context(), WholeOf(drawing.Context()), 0, 0xFF000000);
  gOsdNode[OSDNODE_MOBILEPIC].shown = 1;
  gScoringRests = 1;
}

void Show(Worker& self, const std::vector<std::string>& files) {
  MemoryDC before;
  auto next = Load(self, files[0]);
  for (size_t n = 0; n < files.size() && GoesOn(self); ++n) {
    while (!next->isOver && GoesOn(self)) self.Wait(20);
    // Left by GoesOn: the job may still be writing the picture.
    if (!next->isOver) break;
    MemoryDC picture = std::move(next->picture);
    // Ordered before the fade, so the next one has the fade and the five seconds to arrive.
    if (n + 1 < files.size()) next = Load(self, files[n + 1]);
    if (picture) {
      if (!before) CoverSong();  // its server may be late: until then the song is seen
      KRShowFadeOutAndIn(self, before.get(), picture.get());
      before = std::move(picture);
    }
    // A picture that failed leaves the one before it up for another five seconds. If none has been
    // shown yet, the next is tried without a wait.
    if (before) WaitFor(self, kHoldMs);
  }
  gScoringRests = 0;
  KROsd_ReleaseOsdNode(OSDNODE_MOBILEPIC);
}

}  // namespace

std::vector<std::string> PictureFiles(const MobilePicMsg& pictures) {
  const std::string& list = pictures.files;
  std::vector<std::string> files;
  // Empty pieces are skipped: "a||b|" gives a and b. The last piece needs no bar behind it.
  for (size_t begin = 0; begin < list.size();) {
    const size_t end = std::min(list.find('|', begin), list.size());
    if (end > begin) files.push_back(list.substr(begin, end - begin));
    begin = end + 1;
  }
  return files;
}

void ShowPhonePictures(MobilePicMsg pictures) {
  LockGuard held(gPicturesLock);
  gMobilePicMsg = std::move(pictures);
  gPicturesWait = true;
}

// The empty list raises the flag as well, which ends the running show; the thread then finds no
// files and idles.
void ClearPhonePictures() { ShowPhonePictures({}); }

void StartPhonePictures() {
  StartJob("phones' pictures", [](Worker& self) {
    while (!self.Stopping()) {
      const std::vector<std::string> files = gPicturesWait ? TakePictures() : std::vector<std::string>();
      if (files.empty())
        self.Wait(100);
      else
        Show(self, files);
    }
  });
}

}  // namespace ktv
