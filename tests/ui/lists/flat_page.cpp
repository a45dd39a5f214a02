// Flat pages over their backgrounds, and the QR box.
#include "ui/lists/flat_page.h"

#include "ui/lists/qr_box.h"
#include "ui/screen.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {
namespace {

using namespace tests;

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF;
constexpr KRRect kScreen = {0, 0, 1280, 720};

WindowRecord first, second, menu;
// Read at draw time, so a test can change it and then tell a fresh drawing from the old one.
uint32_t ink;

int Draw(WindowRecord& view, int) {
  ClearArea(BeginFlatPage(view), {100, 200, 700, 300}, ink);
  return 1;
}

template <uint32_t colour>
void Create(WindowRecord& view) {
  view.rcWindow = {0, 80, 1280, 610};
  SetUpFlatPage(view, {.background = PageBackground::kOwn}, {.Draw = Draw});
  // Painted after SetUpFlatPage, so that what the page found in the background is still there
  // while it is set up.
  ClearArea(ghScrMemBackgroundDC, kScreen, colour);
}

class FlatPages : public Panel {
 protected:
  FlatPages() {
    ClearArea(ghScrMemBackgroundDC, kScreen, kBlue);
    ink = kWhite;
    first.on.Create = Create<kRed>;
    second.on.Create = Create<kGreen>;
  }
};

TEST_F(FlatPages, TwoOverEachOtherGiveBackEachWhatItFound) {
  SwitchView(first);
  // With keepPage the first page lives on beneath. The second finds red and paints green, so
  // closing them in turn must bring back red and then blue.
  SwitchView(second, {.keepPage = true});
  // The point lies below and to the right of the ink, which ends at 700 by 300, so the background
  // shows there.
  EXPECT_EQ(See().At(900, 400), kGreen);
  second.Destroy();
  EXPECT_EQ(*PixelsOf(ghScrMemBackgroundDC, 900, 400), kRed);
  first.Destroy();
  EXPECT_EQ(*PixelsOf(ghScrMemBackgroundDC, 900, 400), kBlue);
}

TEST_F(FlatPages, ARedrawLeavesThePopUpOverIt) {
  SwitchView(first);
  menu.on.Create = [](WindowRecord& window) {
    SetUpPopUp(window, {.place = {400, 150, 800, 500}}, {.Draw = [](WindowRecord& self, int) {
                 ClearArea(BeginPopUp(self), self.rcWindow, kGreen);
                 return 1;
               }});
  };
  OpenTopMenu(menu);
  ink = kBlue;
  RefreshFlatPage(first);
  const Seen seen = See();
  // Ink covers x 100 to 700 and the pop-up 400 to 800: 200 is page alone, while at 600 both
  // overlap and the pop-up must win.
  EXPECT_EQ(seen.At(200, 250), kBlue);
  EXPECT_EQ(seen.At(600, 250), kGreen);
}

TEST_F(FlatPages, AQrBoxIsWhiteBehindItsCodeAndNoFileOfTheBoxBecomesOne) {
  const MemoryDC picture(CreateCompatibleDCEx(ghDC, 10, 10));
  ClearArea(picture.get(), {0, 0, 10, 10});
  ClearArea(picture.get(), {0, 0, 5, 10}, kRed);
  EXPECT_TRUE(DrawQrBox(ghScrMemDC2, QrCode::FromContext(picture.get()), {.place = {100, 100, 200, 200}}));
  // The box spans x 100 to 300, so 140 falls in the red left half of the code and 260 in the
  // cleared right half.
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, 140, 200), kRed);
  EXPECT_EQ(*PixelsOf(ghScrMemDC2, 260, 200), kWhite);

  const std::string_view cut = "BM\x36\x00\x01", noPicture = "<html>";
  for (const QrCode& broken : {QrCode::FromBytes(cut), QrCode::FromBytes(noPicture), QrCode::FromBytes({}),
                               QrCode::FromAddress("/usr/share/pixmaps/debian-logo.png")}) {
    // Known means that an answer has come, not that it is a picture; the failure shows in what
    // DrawQrBox returns.
    EXPECT_TRUE(broken.isKnown);
    EXPECT_FALSE(DrawQrBox(ghScrMemDC2, broken, {.place = {100, 100, 200, 200}}));
  }
}

}  // namespace
}  // namespace ktv
