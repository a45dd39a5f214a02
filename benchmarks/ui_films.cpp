// The films' first page: a frame of a drag that begins at once, while the posters are being fetched.
#include "ktv/net/servers.h"
#include "ktv/venue.h"
#include "measure.h"
#include "panel.h"
#include "support/stand_in_venue.h"
#include "ui/window/background.h"
#include "ui/window/registry.h"
#include "widget/messages.h"

using namespace ktv;

static bool Measure() {
  const tests::StandInVenue venue;
  const QueryServerInfo cloud = tests::QueryServer("10.10.1.1");
  SetQueryCloudKtvSongServer(&cloud, 1);
  tests::UseQueryServers({"10.10.1.1"});
  LockGuard handling(gDCMutex);
  WindowRecord& page = *SwitchView(kMovieHomeView);

  std::vector<double> arriving, there;
  for (std::vector<double>* frames : {&arriving, &there}) {
    // The first drag goes left from 1140 to 150, into films not seen before; the second goes right
    // from 140 to 1130, back over the same ones. Both stay within the width of the panel.
    const int step = frames == &arriving ? -10 : 10, from = 640 - 50 * step;
    page.LBtnDown(0, from, 300);
    // The pen is 20 pixels from where it went down in the first timed frame, and each later frame
    // adds 10.
    for (int n = 2; n < 100; ++n)
      frames->push_back(benchmarks::SecondsOf([&] { page.MouseMove(0, from + n * step, 300); }));
    // If the page still stands at its first film, the drag has moved nothing and its times mean
    // nothing.
    if (step < 0 && page.lCurData == 0) return false;
    page.Draw();
  }
  const bool good = benchmarks::Report("a frame of the films' first page, posters arriving", 1,
                                       benchmarks::Median(arriving), 0.016);
  // Report comes before `good`, so this line is printed even when the first one has failed.
  return benchmarks::Report("the same with all posters", 1, benchmarks::Median(there), 0.016) && good;
}

int main() {
  benchmarks::OpenPanel();
  KM_InitMsgQueue(&km_mg_msgs, 160);
  KM_InitMsgQueue(&km_mg_msgs_draw, 160);
  ResetWindows();
  InitNormalPageObject();
  benchmarks::End(Measure());
}
