// Pop-ups around a song of the current page.
#include "ui/song_menus.h"

#include "ktv/records.h"
#include "ui/preview.h"
#include "ui/screen.h"

namespace ktv {
namespace {

using namespace tests;

// Keeps the page under the pop-ups from painting anything of its own through its Show hook.
void ShowNothing(WindowRecord&, Hotspot*, int32_t) {}

// Sets up a page of two songs by hand, without SwitchView, as the ground on which the pop-ups
// open.
class SongMenus : public Panel {
 protected:
  SongMenus() {
    LoadPictures();
    WindowRecord& page = gClientView[kNewSongView];
    page.on = {.Show = ShowNothing};
    page.dwModuleID = 0x11800000;
    // The zeroed memory ends the strings and clears the fields not set below; pData takes it over.
    auto* songs = static_cast<SongRecord*>(calloc(2, sizeof(SongRecord)));
    for (int i = 0; i < 2; ++i) {
      songs[i].dwSongID = uint32_t(1001 + i);
      songs[i].dwSongerID = 7;
      strcpy(songs[i].szMediaSerialNo, i ? "1001002" : "1001001");
      strcpy(songs[i].szSongName, i ? "一直走到天亮也不觉得累的那条老街" : "海边");
      strcpy(songs[i].szSongerName1, "林晓月");
    }
    page.pData.reset(songs);
    page.lDBTotal = 2;
    gpCurClientView = &page;
  }
  ~SongMenus() override {
    // The pop-up goes first, while its page and songs still exist; the page pointer is cleared
    // before the records are freed.
    CloseTopMenu();
    gpCurClientView = nullptr;
    gClientView[kNewSongView].pData.reset();
  }
  static void UseSkin(int menu, const char* name) {
    // The skin is stored in the global table before parsing, so its bytes outlive this call.
    gPbtTempForTopMenu[menu] = MadeSkin(name);
    ParsePngHotspotFromHst(gPbtTempForTopMenu[menu].bytes.get(), gPbtTempForTopMenu[menu].size,
                           gTopMenu[menu], 1);
  }
};

TEST_F(SongMenus, Look) {
  UseSkin(kPreviewMenu, "preview");
  OpenSongPreview(1);
  See("preview");
  gpCurTopMenu->HandleLBtnUp(0xf0704000);
  See("lyrics");
  CloseTopMenu();
  UseSkin(kScoreDetailsMenu, "ScoreDetails");
  OpenTopMenu(kScoreDetailsMenu, {.top = kSongRanking, .mode = 1, .text = {}});
  See("scores");
  UseSkin(kSingerInfoMenu, "SingerInfo");
  OpenTopMenu(kSingerInfoMenu, {.mode = 0, .text = {}});
  See("singer");
  // The pop-up's place is set before it opens.
  gSongNameTopMenuInfo = {300, 300, 1, 100};
  OpenTopMenu(kSongNameMenu, {.mode = 1, .text = {}});
  See("name");
}

}  // namespace
}  // namespace ktv
