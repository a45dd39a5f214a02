// The animations of the cheers that guests play over the song.

#include "device/command_line.h"
#include "device/event.h"
#include "device/worker.h"
#include "ktv/net/servers.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/score_state.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/osd.h"
#include "widget/image.h"

namespace ktv {

namespace {

// The state is the value of GradeInfo.state that calls for this cheer. The file is the animation's
// name on the server, and the text stands in when that cannot be loaded.
struct Cheer {
  int state;
  EffectSound sound;
  const char *file, *text;
};
constexpr Cheer kCheers[] = {{4, kWelcomeSound, "welcome", "欢迎"},
                             {5, kLaughSound, "laugh", "哈哈"},
                             {6, kLoveSound, "love", "爱你"}};
constexpr int kSensorState = 7;
constexpr int kShowMs = 3000;

void ShowText(Worker& self, const char* text) {
  const int width = KROSDWIDTH / 2, height = KROSDHEIGHT / 4;
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return;
  DrawCentredOsdText(picture.get(), {0, 0, width, height}, text,
                     {.size = ByPlane(120, 72), .colour = 0xFFFFD040, .outlined = true});
  KROsd_ShowPicture(OSDNODE_CHEER, std::move(picture), (KROSDWIDTH - width) / 2, (KROSDHEIGHT - height) / 2);
  self.Wait(kShowMs);
  KROsd_ReleaseOsdNode(OSDNODE_CHEER);
}

void Show(Worker& self, const Cheer& cheer) {
  PicturePtr image(KRImageCreate());
  const std::string url = CommandText("http://%s/Score/%s.gif", gKtvsvrip.Get().c_str(), cheer.file);
  // The result is not looked at: without a bitmap there is no first picture, and that decides for
  // the text below.
  KRImageLoadSync(image.get(), url.c_str());
  const MemoryDC first = OsdPictureOf(*image);
  // Played only after loading, so that a slow server does not separate the sound from its picture.
  PovPlayShowWav(cheer.sound);
  if (!first) return ShowText(self, cheer.text);
  const int x = (KROSDWIDTH - WidthOf(first)) / 2, y = (KROSDHEIGHT - HeightOf(first)) / 2;
  ShowOsdImage(self, *image, {OSDNODE_CHEER, x, y, kShowMs});
}

// The sound's end makes the room ready for the next cheer.
void Run(Worker& self) {
  while (!self.Stopping()) {
    // The limit of 500 ms lets the loop notice that the job is to stop even when no cheer comes.
    if (WaitForSingleObject(GradeInfo.event, 500) != 0) continue;
    // Copied once, since the state may change while a cheer is shown and would then match a later
    // entry too.
    const int state = GradeInfo.state;
    if (state == kSensorState) PovPlayShowWav(kSensorSound);
    for (const Cheer& cheer : kCheers) {
      if (cheer.state == state) Show(self, cheer);
    }
  }
}

}  // namespace

void StartCheers() {
  // The event must exist before the job starts waiting for it. One made earlier is kept.
  if (!GradeInfo.event) GradeInfo.event = CreateEvent();
  StartJob("cheers", Run);
}

}  // namespace ktv
