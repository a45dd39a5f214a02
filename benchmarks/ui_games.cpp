// From a finger on the piano to its note in the sound tap; a frame of the star-slap game.
#include <algorithm>
#include <atomic>
#include <thread>

#include "measure.h"
#include "panel.h"
#include "ui/lists/flat_page.h"
#include "ui/services/music_maker/fingers.h"
#include "ui/services/music_maker/players.h"
#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/scenes.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/messages.h"

using namespace ktv;

namespace {

// ---- Notes. Each is a steady level, so that the sum tells how many sound.

constexpr int16_t kLevel = 8000;
// Written by the sound tap and read by the waiting loop, hence atomic.
std::atomic<int> heard{0};

void Listen(void*, const int16_t* frames, int32_t count) {
  // Frames are stereo, so `count` of them hold 2 * count samples. Each block replaces the level of
  // the one before, which lets it fall back to 0 when the notes end. An empty block has no largest
  // sample and is passed over.
  if (count > 0) heard = *std::max_element(frames, frames + 2 * count);
}

// The level that is heard, or 0 after a second.
template <typename Fits>
int AwaitLevel(Fits fits) {
  // 5,000 waits of 200 microseconds make the second.
  for (int waited = 0; waited < 5000; ++waited) {
    if (const int level = heard; fits(level)) return level;
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  return 0;
}

bool MeasureNotes() {
  using namespace music_maker;
  // A fifth of a second at 48,000 frames a second: 9,600 frames, or 19,200 samples for the two
  // channels. A short note lets the next round begin soon.
  const std::vector<int16_t> sound(48000 / 5 * 2, kLevel);
  const Samples samples(kKeys, std::string(reinterpret_cast<const char*>(sound.data()), sound.size() * 2));
  KM_KTV_sys_init();
  Plat_TapAudio(Listen, &heard);
  Players players(samples);
  int single = 0;
  const auto measure = [&](const char* name, const Touch& touch, int notes) {
    std::vector<double> times;
    for (int round = 0; round < 9; ++round) {
      // The notes of the round before must have died away, or their level would be taken for the
      // new one.
      AwaitLevel([](int level) { return level == 0; });
      times.push_back(benchmarks::SecondsOf([&] {
        for (int note : Fingers().Apply(touch)) players.Play(SampleOf(note, 0));
        // One note is there at any level above 0. For three the bound is 2.5 times the single
        // level: with 8,000 that is 20,000, which two notes (16,000) miss and three (24,000) pass,
        // still within 16 bits. A note that never comes costs the whole second and so counts as
        // slow.
        const int level =
            AwaitLevel([&](int now) { return now > (notes == 1 ? 0 : single * (notes - 0.5)); });
        if (notes == 1) single = level;
      }));
    }
    return benchmarks::Report(name, 1, benchmarks::Median(times), 0.060);
  };
  // The single note goes first, because it sets `single`, from which the bound for three notes is
  // reckoned.
  const bool good = measure("from a touch to its note", {{{MSG_LBUTTONDOWN, 0}}}, 1);
  return measure("from three fingers to three notes",
                 {{{MSG_LBUTTONDOWN, 0}, {MSG_LBUTTONDOWN, 4}, {MSG_LBUTTONDOWN, 7}}}, 3) &&
         good;
}

// ---- A frame in which both the panel and the TV change

Picture Plate(int width, int height) {
  Picture plate = OwnPicture(CreateCompatibleDCEx(ghDC, width, height));
  ClearArea(plate.get(), {0, 0, width, height}, 0xC0406080);
  return plate;
}

bool MeasureFrame() {
  using namespace star_slap;
  gPage = std::make_shared<OpenPage>();
  // A reference, so the plates go into the open page's own resources.
  Resources& all = gPage->resources;
  all.attack.fill(Plate(260, 330));
  all.props.assign(kMostProps, {10, 4, Plate(100, 96), Plate(100, 96), Plate(100, 96), Plate(100, 96)});
  PaPaPaStar star;
  star.poses.fill(Plate(240, 420));
  WindowRecord& view = View();
  view.rcWindow = {0, 80, 1280, 610};
  view.Hotspots() = {ButtonOfPicture(IdOf(kSlap), Plate(280, 560), {940, 130}, kStateFrame | kPressedFrame),
                     ButtonOfPicture(IdOf(kBubbles, 1), Plate(220, 72), {}, kStateFrame)};
  Round round(all.props, 0, 0, rand);
  // Takes the round second by second to the one at which every measured frame slaps.
  for (int second = 1; second <= kFirstSecond; ++second) round.Pass(second);
  const auto frame = [&] {
    round.Slap(kFirstSecond);
    round.Pass(kFirstSecond);
    ShowOnTv(round.tv(), star);
    PaPaPaVODDrewPlayDC(ghScrWithOutBGMemDC, round.panel());
    ShowFlatArea(view.rcWindow);
  };
  // Sixty frames go untimed, so that work done only at the start is not measured.
  for (int warmUp = 0; warmUp < 60; ++warmUp) frame();
  return benchmarks::Report("a frame of the star-slap game", 1,
                            benchmarks::LeastProcessorSecondsOf(frame, 31), 0.016);
}

}  // namespace

int main() {
  benchmarks::OpenPanel();
  const bool isQuick = MeasureNotes();
  // MeasureFrame stands first, so the game is measured even when the notes were slow.
  const bool good = MeasureFrame() && isQuick;
  benchmarks::End(good);
}
