// The custom theme page, and the ways from its tiles to songs and back.
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/screen.h"
#include "ui/songs/custom_view.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/page_context.h"

namespace ktv::tests {
namespace {

// Screen positions of the buttons that turn the page.
constexpr KRPoint kPageBack = {564, 561}, kPageForward = {715, 561};

// Opens the custom page from the module folder and prepares the two song views its tiles lead to,
// so that a tap can go there and come back.
class CustomThemePage : public Panel {
 protected:
  CustomThemePage() {
    LoadPictures();
    InitNormalPageObject();
    KeyBoardAnalysis();
    gpVersionPath.Set("modules");
    GetBGFile();
    for (int page : {kTypeSongView, kSingerSongView}) LoadHotspots("ViewSong.hst", gClientView[page], 0);
  }
  ~CustomThemePage() override { gnISCustomPageID = gnCurSongModuleID = 0; }
  // Tiles stand 210 pixels apart, so tile 2 is tapped at 135 + 420 = 555.
  void TapTile(int n) { Tap(135 + 210 * n, 400); }
  void LeaveSongs() { Tap(1066, 561); }
  WindowRecord& page = gClientView[kCustomThemeView];
};

TEST_F(CustomThemePage, LeadsToACategoryOrASingerAndBack) {
  OpenCustomThemePage(1);
  See("custom theme");
  TapTile(2);
  ASSERT_EQ(gpCurClientView, &gClientView[kTypeSongView]);
  EXPECT_EQ(gnCurSongModuleID, 2);
  EXPECT_STREQ(gpCurClientView->czNavigation, "一直唱到天亮的那些歌 ");
  EXPECT_GT(gpCurClientView->lDBTotal, 0);
  LeaveSongs();
  ASSERT_EQ(gpCurClientView, &page);

  // A singer's tile ends in another view than a category's; its songs must carry the singer's
  // number.
  TapTile(1);
  ASSERT_EQ(gpCurClientView, &gClientView[kSingerSongView]);
  ASSERT_GT(gpCurClientView->lDBTotal, 0);
  EXPECT_EQ(gpCurClientView->Records<SongRecord>()[0].dwSongerID, 3u);
  LeaveSongs();
  ASSERT_EQ(gpCurClientView, &page);
  Tap(1190, 561);
  EXPECT_EQ(gpCurClientView, &gClientView[kMainView]);
}

TEST_F(CustomThemePage, IsPagedAndThrownToItsLastTile) {
  OpenCustomThemePage(1);
  Tap(kPageForward.x, kPageForward.y);
  // One press forward ends at 2, and the throw below comes to rest at the same place.
  EXPECT_EQ(page.lCurData, 2);
  Tap(kPageBack.x, kPageBack.y);
  EXPECT_EQ(page.lCurData, 0);
  Drag(900, 400, 700, 400, 5);
  DrawAll();
  EXPECT_EQ(page.lCurData, 2);
  // Counted from the left edge of the screen, not of the list: the tap lands at 1185.
  TapTile(5);
  ASSERT_EQ(gpCurClientView, &gClientView[kSingerSongView]);
  EXPECT_EQ(ActorPage.nSelectID, 4);
}

TEST_F(CustomThemePage, WithoutEntriesTakesNoTap) {
  // A page number without entries still opens the page, but a tile tapped there leads nowhere.
  OpenCustomThemePage(77);
  TapTile(0);
  EXPECT_EQ(gpCurClientView, &page);
}

}  // namespace
}  // namespace ktv::tests
