// The code that shares an activity.
#include "ui/screen.h"
#include "ui/window/buttons.h"
#include "ui/window/page_context.h"

namespace ktv {
namespace {

using namespace tests;

using Sharing = Panel;

TEST_F(Sharing, TheCodeOfTheActivityStandsInItsSquareUntilThePopUpIsClosed) {
  UseVenue();
  QueryServerInfo service = QueryServer("10.10.1.1");
  SetQueryKTVServiceServer(&service, 1);
  gnActivityID = 7;
  gPbtTempForTopMenu[kRelatedShareMenu] = MadeSkin("RelatedShard");
  WindowRecord* menu = OpenTopMenu(kRelatedShareMenu, {.show = kShowAgain});
  const Seen seen = See("share");
  int black = 0;
  // The row 93 pixels below 226 runs through the middle of a square 186 wide, so black there comes
  // from the code itself, while the white at (540, 228) is its margin. More than 40 of the 186
  // pixels must be black.
  for (int x = 538; x < 538 + 186; ++x) black += seen.At(x, 226 + 93) == 0xFF000000;
  EXPECT_EQ(seen.At(540, 228), 0xFFFFFFFF);
  EXPECT_GT(black, 40);
  TapButton(*menu, kBackCommand);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

}  // namespace
}  // namespace ktv
