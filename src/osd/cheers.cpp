// The animations of the cheers that guests play over the song.

#include <algorithm>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/worker.h"
#include "ktv/effect_sounds.h"
#include "ktv/score_state.h"
#include "ktv/servers.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/osd.h"
#include "widget/gif.h"

namespace ktv {

namespace {

struct Cheer {
  int state;
  EffectSound sound;
  const char *file, *text;
};
constexpr Cheer kCheers[] = {{4, kWelcomeSound, "welcome", "欢迎"},
                             {5, kLaughSound, "laugh", "哈哈"},
                             {6, kLoveSound, "love", "爱你"}};
constexpr int kSensorState = 7;

void ShowInTheMiddle(MemoryDC picture) {
  if (!picture) return;
  const int x = (KROSDWIDTH - picture->psd->xres) / 2, y = (KROSDHEIGHT - picture->psd->yres) / 2;
  KROsd_ShowWholePicture(OSDNODE_CHEER, std::move(picture), std::max(x, 0), std::max(y, 0));
}

void ShowText(const char* text) {
  const int width = KROSDWIDTH / 2, height = KROSDHEIGHT / 4;
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return;
  DrawCentredOsdText(picture.get(), {0, 0, width, height}, text,
                     {.size = ByPlane(120, 72), .colour = 0xFFFFD040, .outlined = true});
  ShowInTheMiddle(std::move(picture));
}

void Show(Worker& self, const Cheer& cheer) {
  constexpr int kShowMs = 3000, kUsualDelay = 90;
  PicturePtr image(KRImageCreate());
  const std::string url = CommandText("http://%s/Score/%s.gif", gKtvsvrip.Get().c_str(), cheer.file);
  const bool isAnimation = KRImageLoadSync(image.get(), url.c_str()) && image->mBitmap;
  PovPlayShowWav(cheer.sound);
  if (!isAnimation) ShowText(cheer.text);
  for (const int64_t end = MonotonicMs() + kShowMs; MonotonicMs() < end;) {
    if (isAnimation) ShowInTheMiddle(OsdPictureOf(*image));
    if (!self.Wait(isAnimation && image->nFrameDelay > 0 ? image->nFrameDelay : kUsualDelay)) break;
    if (isAnimation) GifLibGetNextImage(image.get());
  }
  KROsd_ReleaseOsdNode(OSDNODE_CHEER);
}

// The sound's end makes the room ready for the next cheer.
void Run(Worker& self) {
  while (!self.Stopping()) {
    if (WaitForSingleObject(GradeInfo.event, 500) != 0) continue;
    const int state = GradeInfo.state;
    if (state == kSensorState) PovPlayShowWav(kSensorSound);
    for (const Cheer& cheer : kCheers) {
      if (cheer.state == state) Show(self, cheer);
    }
  }
}

}  // namespace

void StartCheers() {
  if (!GradeInfo.event) GradeInfo.event = CreateEvent();
  StartJob("cheers", Run);
}

}  // namespace ktv
