// A section's page with the demo's tiles: what painting it takes, and a frame while it is dragged.
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/venue.h"
#include "measure.h"
#include "panel.h"
#include "support/stand_in_venue.h"
#include "ui/bars/labels.h"
#include "ui/window/background.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"

using namespace ktv;

static bool LoadSections() {
  // The venue lives only until this function returns, so everything asked of it has to be loaded
  // here.
  const tests::StandInVenue venue;
  tests::UseQueryServers({"10.10.1.1"});
  gKtvsvrip.Set("10.10.1.1");
  gpVersionPath.Set("modules");
  LoadLabels();
  // The order matters: front() may be called only when there is a label.
  return !ActiveLabels()->empty() && !ActiveLabels()->front().modules.empty();
}

int main() {
  benchmarks::OpenPanel();
  if (!LoadSections()) benchmarks::GiveUp("The venue has no sections");
  ResetWindows();
  InitNormalPageObject();
  WindowRecord& page = *SwitchView(kLabelView);

  std::vector<double> paintings, frames;
  for (int n = 0; n < 15; ++n) {
    // Each round sets the page up afresh, so that it is painted from the start and not merely
    // shown again.
    paintings.push_back(benchmarks::SecondsOf([&] {
      page.Initialize();
      page.Draw();
      page.Show();
    }));
  }
  page.LBtnDown(0, 1270, 300);
  // 120 frames, from 1200 to 10 in steps of 10, all leftwards.
  for (int x = 1200; x > 0; x -= 10)
    frames.push_back(benchmarks::SecondsOf([&] { page.MouseMove(0, x, 300); }));
  // The page must have left its first tile, or the frames were timed without any movement. The two
  // reports are printed in either case.
  bool good = page.lCurData > 0;
  good &= benchmarks::Report("a section's tiles are painted", 1, benchmarks::Median(paintings), 0.03);
  good &= benchmarks::Report("a frame of a drag of a section's tiles", 1, benchmarks::Median(frames), 0.016);
  benchmarks::End(good);
}
