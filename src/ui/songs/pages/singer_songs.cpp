#include "ui/songs/pages/singer_songs.h"

#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/lists/column_band.h"
#include "ui/songs/singer_view.h"
#include "ui/window/page_context.h"
#include "ui/window/registry.h"

namespace ktv {

std::string gszNavigation;

namespace {

// Where "back" leads.
struct Place {
  int page = kMainView;  // in gClientView
  PageStackRecord filter;
  int module = 0, masterType = 0;  // of its recommendation, which the page forgets when it goes
  int column = 0;                  // of the singers' wall; songs are listed from their beginning
} wayBack;

Place Here() {
  const int page = int(gpCurClientView - gClientView);
  return {page, PageStack, gnModuleID, gnMasterType, page == kSingerView ? BandOfPage()->First() : 0};
}

// The wall stayed as it was when it opened a singer's songs.
void ReturnToSingers(WindowRecord& view) {
  WindowRecord& singers = gClientView[kSingerView];
  gpCurClientView = &singers;  // first, so that the wall does not go with the songs
  view.Destroy();
  PublishOpenWindows();
  PageStack = wayBack.filter;
  ShowPageKeyboard(KEYBOARD_PINYIN | KEYBOARD_HANDWRITE);
  singers.Draw(4);
  singers.Appear();
}

}  // namespace

void OpenSongsOfSinger(int singer, const std::string& way, Opening how) {
  if (gpCurClientView != &gClientView[kSingerSongView]) wayBack = Here();
  ActorPage = {.nSelectID = singer};
  gszNavigation = way;
  how.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);
  SwitchView(kSingerSongView, how);
}

void LeaveSongsOfSinger(WindowRecord& view) {
  if (wayBack.page == kSingerView && SingersAreKept()) return ReturnToSingers(view);
  SwitchView(wayBack.page, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
                            .beforeCreate =
                                [](WindowRecord&) {
                                  gnModuleID = wayBack.module;
                                  gnMasterType = wayBack.masterType;
                                },
                            .afterCreate =
                                [](WindowRecord&) {
                                  PageStack = wayBack.filter;
                                  if (PageHasKeyboard()) SetCurrentShowType(PageStack.keyboard);
                                },
                            .afterInitialize =
                                [](WindowRecord&) {
                                  if (wayBack.column) BandOfPage()->Scroll(wayBack.column);
                                }});
}

}  // namespace ktv
