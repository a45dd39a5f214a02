// Pop-ups around a song of the current page.
#include "ui/songs/menus/song_menus.h"

#include "device/clock.h"
#include "device/gbk.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/room/room_state.h"
#include "osd/singing/game_tools.h"
#include "ui/lists/sliding_pages.h"
#include "ui/screen.h"
#include "ui/services/games/game_message.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/side_menus.h"
#include "ui/songs/page_song.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/service_slots.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

// The page paints nothing of its own, as these tests need it only for its records.
void ShowNothing(WindowRecord&, Hotspot*, int32_t) {}

// Puts a page with two songs of singer 7 under the menus, since a menu asks the current page which
// song it is about. Each test then gives the menu it opens a skin through UseSkin.
class SongMenus : public Panel {
 protected:
  SongMenus() {
    LoadPictures();
    WindowRecord& page = gClientView[kNewSongView];
    page.on = {.Show = ShowNothing, .SongAt = SongAmongSongs};
    page.dwModuleID = 0x11800000;
    // The page owns this block through pData until the destructor resets it. Fields that are not
    // filled in below stay zero, thanks to calloc.
    auto* songs = static_cast<SongRecord*>(calloc(2, sizeof(SongRecord)));
    for (int i = 0; i < 2; ++i) {
      songs[i].dwSongID = uint32_t(1001 + i);
      songs[i].dwSongerID = 7;
      strcpy(songs[i].szMediaSerialNo, i ? "1001002" : "1001001");
      // One short name and one of sixteen characters, so a menu can be tried with both.
      strcpy(songs[i].szSongName, i ? "一直走到天亮也不觉得累的那条老街" : "海边");
      strcpy(songs[i].szSongerName1, "林晓月");
    }
    page.pData.reset(songs);
    page.lDBTotal = 2;
    gpCurClientView = &page;
  }
  ~SongMenus() override {
    // The menu goes first, while the page and its records still exist; only then is the page taken
    // away and its records released.
    CloseTopMenu();
    gpCurClientView = nullptr;
    gClientView[kNewSongView].pData.reset();
  }
  // Must run before OpenTopMenu for the same menu, because it reads the menu's hotspots out of the
  // skin. The skin is kept in the global table, so its bytes outlive this call.
  static void UseSkin(int menu, const char* name) {
    gPbtTempForTopMenu[menu] = MadeSkin(name);
    ParsePngHotspotFromHst(gPbtTempForTopMenu[menu].bytes.get(), gPbtTempForTopMenu[menu].size,
                           gTopMenu[menu], 1);
  }
};

// Follows a song from the preview to the lyrics and on to "sing next". The menus do not queue the
// song themselves: the key's command goes to the page's own HandleLBtnUp, with the index of the
// song left in llUserData, and the pop-up closes.
TEST_F(SongMenus, PreviewGivesTheSongToItsPage) {
  UseSkin(kPreviewMenu, "preview");
  // Static, so that the handler below can reach it without a capture.
  static uint32_t command;
  gClientView[kNewSongView].on.HandleLBtnUp = [](WindowRecord&, uint32_t id) {
    command = id;
    return 1;
  };
  OpenSongPreview(1);
  See("preview");
  // Places are written as the corner of the pop-up plus the spot inside it, here 470, 144.
  Tap(248 + 222, 13 + 131);  // lyrics
  EXPECT_EQ(gpCurTopMenu->dwModuleID, uint32_t(kLyricsPreviewPopUp));
  See("lyrics");
  Tap(248 + 440, 13 + 131);  // sing next
  EXPECT_EQ(command, 0xfb000u);
  EXPECT_EQ(gClientView[kNewSongView].llUserData, 1);
  EXPECT_FALSE(gpCurTopMenu);
}

// The records carry the faces 2, 5 and 8. The second argument of SongFont stays 2, so 5 and 8 can
// only have come from the record by way of mediaType.
TEST_F(SongMenus, AUsersVideoIsNamedInTheFaceThatItsRecordTells) {
  WindowRecord page;
  auto* shows = static_cast<ShowUserSongRecord*>(calloc(3, sizeof(ShowUserSongRecord)));
  page.pData.reset(shows);
  page.lDBTotal = 3;
  for (int i = 0; i < 3; ++i) {
    shows[i].font = uint32_t(3 * i + 2);
    EXPECT_EQ(SongFont(SongAmongUserShows(page, i)->mediaType, 2), 3 * i + 2);
  }
}

// One page forward moves the index off 0. Two pages back are one more than were turned, and the
// index has to stop at 0 instead of going below it.
TEST_F(SongMenus, LyricsAreTurnedByPagesAsFarAsTheyGo) {
  UseSkin(kPreviewMenu, "preview");
  OpenSongPreview(0);
  Tap(248 + 222, 13 + 131);  // lyrics
  gpCurTopMenu->HandleLBtnUp(0xf1708000);
  EXPECT_GT(gnPLScrollBarIndex, 0);
  for (int i = 0; i < 2; ++i) gpCurTopMenu->HandleLBtnUp(0xf1707000);
  EXPECT_EQ(gnPLScrollBarIndex, 0);
}

TEST_F(SongMenus, RankingsSingersAndWholeNames) {
  // The server is set before the first menu opens, so that a menu that asks it while opening finds
  // it there.
  QueryServerInfo community = QueryServer("10.10.1.1");
  SetQueryKTVServiceServer(&community, 1);
  UseSkin(kScoreDetailsMenu, "ScoreDetails");
  WindowRecord* scores = OpenTopMenu(kScoreDetailsMenu, {.top = kSongRankingPopUp, .mode = 1, .text = {}});
  EXPECT_EQ(scores->lDBTotal, 9);
  See("scores");
  UseSkin(kSingerInfoMenu, "SingerInfo");
  WindowRecord* singer = OpenTopMenu(kSingerInfoMenu, {.mode = 0, .text = {}});
  EXPECT_EQ(singer->lDBTotal, 1);
  See("singer");
  gSongNameTopMenuInfo = {300, 300, 1, 100};
  OpenTopMenu(kSongNameMenu, {.mode = 1, .text = {}});
  See("name");
}

// The box reads what it offers from the page: the level from llUserData and the target from
// nLeftShadow. Only a tap on "sing" copies them to gnGameCurLevel and gnGameCurScore and queues
// the song.
TEST_F(SongMenus, TheSingingGameAsksBeforeALevelAndBeforeItEnds) {
  gBoxType = kMainBox;
  gbNeedPlayed = 0;
  gRoom.Opens();
  // The queue starts empty, so that the song found first in it and the count of 1 further down
  // come from this test.
  DestroySongList();
  UseSkin(TOPMENUVIEW_GAMEMSG, "gameMsg");
  static std::vector<int> clicks;
  // The vector is static and outlives a run of the test, so a repeated run must not find the old
  // clicks in it.
  clicks.clear();
  gServiceSlots.gameClick = [](int button, int) { clicks.push_back(button); };
  gpCurClientView->llUserData = 3;    // level
  gpCurClientView->nLeftShadow = 45;  // and its target
  // The mode is the index of the song on the page: 1 is the record with the number 1002.
  WindowRecord* box = OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kSingLevel, .mode = 1});
  See("game-level");
  // Both buttons are in the same skin; the question that is asked decides which of them is live.
  EXPECT_TRUE(box->Find(0x11301003)->wFlags & kLive);
  EXPECT_FALSE(box->Find(0x11303002)->wFlags & kLive);
  Tap(367 + 360, 190 + 206);  // sing
  EXPECT_FALSE(gpCurTopMenu);
  EXPECT_EQ(gnGameCurLevel, 3);
  EXPECT_EQ(gnGameCurScore, 45);
  SongEntry song;
  ASSERT_TRUE(GetSongListAndMessage(0, 1, song));
  EXPECT_EQ(song.dwSongID, 1002u);
  // The entry keeps the song's number but bears the title of the game with the level in it, not
  // the name of the song.
  EXPECT_EQ(song.szSongName.text, "极限大冒险深海篇(第3关)");
  EXPECT_EQ(song.MvFlg, SONGPLAY_GAME);
  EXPECT_EQ(clicks.back(), 4);

  // The page has two songs, so index 7 names none. The same tap on "sing" must then add nothing,
  // and the count stays at 1.
  OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kSingLevel, .mode = 7});  // past the end
  Tap(367 + 360, 190 + 206);
  EXPECT_EQ(GetSongListTotalCount(1), 1);
  OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kVoiceIsOn});
  See("game-voice");
  OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kLeaveGame});
  See("game-leave");
  Tap(367 + 360, 190 + 206);  // go on
  EXPECT_FALSE(gpCurTopMenu);
  // The buttons report themselves by number: "sing" gave 4 above, "go on" gives 12.
  EXPECT_EQ(clicks.back(), 12);
  // The slot, the score and the queue are global, so they are put back for the tests that follow.
  gServiceSlots.gameClick = nullptr;
  gnGameCurScore = 30;
  DestroySongList();
}

// Each bit of the mask stands for a letter, the lowest for A. 0b101 therefore allows A and C but
// not B, and the keys, 68 apart, must look alike at 946 and 1082 and different at 1014.
TEST_F(SongMenus, AShutterShowsTheLettersThatLeadToAlbums) {
  constexpr uint32_t kPage = 0xff102030;
  // The whole screen gets one colour that is easy to recognise: wherever it still shows, the
  // shutter has left a gap, and where it is back at the end, the shutter has gone.
  ClearArea(ghScrMemDC, {0, 0, 1280, 720}, kPage);
  WindowRecord menu;
  menu.on.Create = TopMenuAlbumAtoZCreate;
  gdwi64AlbumCanSelectLetter = 0b101;
  OpenTopMenu(menu);
  const Seen open = See("albums");
  EXPECT_NE(open.At(946, 134), open.At(946 + 68, 134)) << "A is there, B is not";
  EXPECT_EQ(open.At(946, 134), open.At(946 + 2 * 68, 134));
  for (int y = 130; y < 560; ++y) ASSERT_NE(open.At(932, y), kPage) << "a gap between slats at " << y;
  // A tap beside the menu closes it, and the screen below has to be restored.
  Tap(100, 300);
  EXPECT_FALSE(gpCurTopMenu);
  EXPECT_EQ(See().At(946, 134), kPage);
}

// Looks for the highlight colour within the two names. Only the name of the colour chosen by
// gnDefineColorIndex may contain it.
TEST_F(SongMenus, TheColourInUseIsNamedInThatColour) {
  WindowRecord menu;
  menu.on.Create = TopMenuSettingCreate;
  gnDefineColorIndex = 2;
  // Both names get the same text, so that only the colour can tell them apart. The table holds
  // strings from the heap, hence the old one is freed and the new one made with strdup.
  for (int name : {261, 262}) free(std::exchange(gczInfo[name], strdup("颜色")));
  OpenTopMenu(menu);
  const Seen seen = See("colours");
  for (int colour : {1, 2}) {
    bool isMarked = false;
    // Walks the 80 by 24 pixels of one name in a single loop: n % 80 is the column and n / 80 the
    // row. The names start at x = 339 and x = 426.
    for (int n = 0; n < 80 * 24; ++n)
      isMarked |= seen.At(252 + 87 * colour + n % 80, 428 + n / 80) == HighlightColour();
    EXPECT_EQ(isMarked, colour == 2);
  }
  EXPECT_EQ(seen.At(209, 300), 0xff808080);
  CloseTopMenu();
  gnDefineColorIndex = 0;
}

// ---- A user's songs

constexpr int kSongs = 20;

// Adds a user with twenty songs, numbered 2001 to 2020, whom the menu asks for through a service
// slot. The queue is empty at the start of each test.
class CloudSongs : public SongMenus {
 protected:
  CloudSongs() {
    UseSkin(kGuessYouLikeMenu, "MoreGuessILOrMyLS");
    gServiceSlots.songsOfUser = [](int) {
      // The span that is returned points into this array, so it has to outlive the call.
      static CloudSongRecord songs[kSongs];
      for (int i = 0; i < kSongs; ++i) {
        songs[i].dwMediaID = uint32_t(2001 + i);
        gbk::Copy(songs[i].szMediaSerialNo, std::to_string(9000000 + i));
        // Songs 1, 4, 7 and so on get a long name, so that both lengths stand side by side in a
        // column.
        snprintf(songs[i].szSongName, sizeof songs[i].szSongName,
                 i % 3 ? "第%d首歌" : "第%d首名字很长很长很长的歌", i + 1);
      }
      return std::span<const CloudSongRecord>(songs);
    };
    gBoxType = kMainBox;
    gbNeedPlayed = 0;
    gRoom.Opens();
    DestroySongList();
  }
  ~CloudSongs() override {
    // The menu is closed before the slot that feeds it is emptied. The base destructor runs
    // afterwards and closes the top menu once more, which does nothing by then.
    CloseTopMenu();
    gServiceSlots.songsOfUser = nullptr;
    DestroySongList();
  }
};

// In this mode a tap holds the song's button down and a second tap lets it go. Neither puts
// anything into the queue.
TEST_F(CloudSongs, AreOnlyMarkedInTheThirdMode) {
  WindowRecord& menu = *OpenTopMenu(kGuessYouLikeMenu, {.top = kChooseSongsPopUp});
  Tap(350, 340);  // the second song
  EXPECT_EQ(menu.Find(0xb0000021)->wState, kHeld);
  See("chosen");
  TapButton(menu, 0xb0000021);
  EXPECT_EQ(menu.Find(0xb0000021)->wState, kNormal);
  EXPECT_EQ(GetSongListTotalCount(1), 0);
}

// Songs stand in columns of four, 298 wide, and two columns make a page of 596. Twenty songs thus
// fill five columns, and the third page holds only the last four songs.
TEST_F(CloudSongs, AreQueuedByATapAndSlideByColumns) {
  WindowRecord& menu =
      *OpenTopMenu(kGuessYouLikeMenu,
                   {.top = kFavouritesPopUp, .text = {}, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
  See("favourites");
  Tap(350, 340);  // the second song
  EXPECT_EQ(GetMediaProperty(2002), 2);
  See("queued");
  Tap(180 + 480, 125 + 372);  // next page
  EXPECT_EQ(menu.lCurData, 1);
  See("second page");
  // A message on top of the menu must not send it back to its first page when it closes.
  KRSecondaryMessageBox("登录成功!", kSuccess);  // somebody's phone
  CloseSecondaryTopMenu();
  EXPECT_EQ(menu.lCurData, 1);
  See("second page");

  // A drag of a hundred pixels goes on to the next column.
  gMainFrame.LBtnDown(GetTickCount(), 800, 300);
  for (int x = 790; x >= 700; x -= 10) gMainFrame.MouseMove(GetTickCount(), x, 300);
  See("dragged songs");
  // The pen has gone 100 to the left, about a third of a column. The menu does not fall back but
  // goes on to the next column while DrawAll runs: from 596 to 894.
  gMainFrame.LBtnUp(GetTickCount(), 700, 300);
  DrawAll();
  EXPECT_EQ(gnGuessILikeOrMyLoveSongMoveLength, 596 + 298);
  See("between pages");
  Tap(350, 300);  // the first song that is seen: 4 * 3
  EXPECT_EQ(GetMediaProperty(2013), 2);

  // From the last page, with four songs, by exactly a column: all eight places have their buttons.
  Tap(180 + 480, 125 + 372);
  // A whole page on from 894 would be 1490, but the last page begins at 1192.
  ASSERT_EQ(gnGuessILikeOrMyLoveSongMoveLength, 2 * 596);
  ASSERT_EQ(menu.Find(0xa0000014)->wState, kDisabled);
  gMainFrame.LBtnDown(GetTickCount(), 400, 300);
  // The moves are at 400, 549 and 698, which makes 298 in all. The menu is then exactly on a
  // column, so the offset can be checked without letting anything glide.
  for (int x = 400; x <= 698; x += 149) gMainFrame.MouseMove(GetTickCount(), x, 300);
  gMainFrame.LBtnUp(GetTickCount(), 698, 300);
  EXPECT_EQ(gnGuessILikeOrMyLoveSongMoveLength, 596 + 298);
  EXPECT_EQ(menu.Find(0xa0000014)->wState, kNormal);

  // A drag that begins on a key lets go of it, or each page would show it pressed.
  const Hotspot& singNext = *menu.Find(0xa0000011);
  const KRRect key = PlaceOf(menu, singNext.rcHotspot);
  gMainFrame.LBtnDown(GetTickCount(), key.left + 5, key.top + 5);
  EXPECT_EQ(singNext.wState, kPressed);
  // Forty pixels are enough to turn the press into a drag.
  gMainFrame.MouseMove(GetTickCount(), key.left + 45, key.top + 5);
  EXPECT_EQ(singNext.wState, kNormal);
  gMainFrame.LBtnUp(GetTickCount(), key.left + 45, key.top + 5);
  // Lets the motion finish before the menu is closed.
  DrawAll();
}

}  // namespace
}  // namespace ktv
