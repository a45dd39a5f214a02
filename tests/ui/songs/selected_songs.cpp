// The pop-up with the room's songs: what fingers do to the queue, and what the queue does to it.
#include "ui/songs/menus/selected_songs.h"

#include "device/clock.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/room_state.h"
#include "ui/lists/list_pages.h"
#include "ui/screen.h"
#include "ui/songs/menus/selected_songs_parts.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/refresh.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

// Gives each test an empty queue in an open room and the pop-up with fresh hot spots. Fill puts
// songs in and starts one, Open shows the pop-up, the finger helpers work on it, and Queue reads
// back what became of the songs. The song that plays comes first in Queue but has no row, so after
// Fill(7) row 1 holds song 2.
class SelectedSongs : public Panel {
 protected:
  SelectedSongs() {
    LoadPictures();
    // Some tests change the kind of box or close the room, so both are set anew here.
    gBoxType = kMainBox;
    gbNeedPlayed = 0;
    gRoom.Opens();
    DestroySongList();
    WindowRecord& menu = gTopMenu[kSelectedSongsMenu];
    menu.on.Create = SelectedTopmenuCreate;
    static const SkinFile skin = MadeSkin("Selected");
    ParsePngHotspotFromHst(skin.bytes.get(), skin.size, menu, 1);
    SelectedTopmenuInitHst(menu);
  }
  ~SelectedSongs() override {
    // The pop-up remembers its tab after closing, so it is led back to the first one for the next
    // test. This needs the pop-up still open.
    if (gpCurTopMenu) gpCurTopMenu->HandleLBtnUp(kFirstTab);
    CloseTopMenu();
    DestroySongList();
  }

  static constexpr uint32_t kFirstTab = 0x20180000, kSecondTab = 0x20190000, kThirdTab = 0x201a0000;

  // A finger in its own time: how fast it moves matters here.
  void Press(int x, int y) { gMainFrame.LBtnDown(GetTickCount(), x, y); }
  void Move(int x, int y) { gMainFrame.MouseMove(GetTickCount(), x, y); }
  void Release(int x, int y) { gMainFrame.LBtnUp(GetTickCount(), x, y); }
  void Tap(int x, int y) {
    Press(x, y);
    Release(x, y);
  }
  // Holds still for 600 ms and then moves by one pixel, which turns the press into a carry. The
  // finger stays down; the caller moves and releases it.
  void Lift(int row) {
    Press(kRowX, RowY(row));
    SleepMs(600);
    Move(kRowX, RowY(row) + 1);
  }
  // Eight steps of 8 ms each: from 500 to 260 that is 30 pixels a step, fast enough to throw the
  // list.
  void Flick(int x, int fromY, int toY) {
    Press(x, fromY);
    for (int i = 1; i <= 8; ++i) {
      SleepMs(8);
      Move(x, fromY + (toY - fromY) * i / 8);
    }
    Move(x + 3, toY);  // it slips sideways before it lifts
    Release(x + 3, toY);
  }

  // Songs 1, 2, 3 ...; the first `sung` of them are over.
  static void Fill(int songs, int sung = 0) {
    constexpr const char* kNames[] = {"星空下的约定",   "海边",     "一直走到天亮也不觉得累的那条老街",
                                      "Midnight Radio", "夏天的风", "回家",
                                      "纸飞机",         "晚安"};
    for (int i = 0; i < songs; ++i) {
      SongEntry song;
      song.dwSongID = uint32_t(i + 1);
      song.szSongName.text = kNames[i % 8];
      song.szMediaSerialNo = std::to_string(9000001 + i);
      song.ActorNm = "林晓月";
      song.nLang = 2 + i % 3;
      InsertSongList(0, song, true);
    }
    // One step more than the songs that are over, because the first step only starts song 1.
    // Fill(4, 3) takes four steps: 1 to 3 are over and 4 plays. The second condition stops at the
    // end of the queue.
    for (int i = 0; i < sung + 1 && i < songs; ++i) {
      NextSong next;
      NextMediaEx(next);
    }
  }
  // The song numbers in order, each followed by a blank, so that a test can compare the whole
  // queue at once.
  static std::string Queue(int countAll = 0) {
    std::string ids;
    SongEntry song;
    for (int i = 0; GetSongListAndMessage(i, countAll, song); ++i) ids += std::to_string(song.dwSongID) + " ";
    return ids;
  }
  static WindowRecord& Open() { return *OpenTopMenu(kSelectedSongsMenu); }
  // The pop-up must be open. A button that is missing, not live or disabled counts as not shown.
  static bool IsShown(uint32_t button) {
    const Hotspot* found = gpCurTopMenu->Find(button);
    return found && found->wFlags & kLive && found->wState != kDisabled;
  }

  // Middles of the buttons in row 1 to 5 of the waiting songs
  static int RowY(int row) { return 218 + 87 * (row - 1); }
  // Rows are 87 pixels apart, so row 3 has its middle at 218 + 174 = 392.
  static constexpr int kRowX = 800, kUpX = 1144, kDeleteX = 1218;
};

TEST_F(SelectedSongs, RisesWithTheGroundBelowItsRows) {
  Fill(1);
  const WindowRecord& menu = Open();
  ASSERT_TRUE(menu.hBGBitmap);
  constexpr int kX = 300, kY = 400;  // in the empty part of the list
  // The screen's memory counts from the screen's corner and the ground picture from the pop-up's,
  // so the window's place is added on one side only.
  EXPECT_EQ(*PixelsOf(ghScrMemDC1, menu.rcWindow.left + kX, menu.rcWindow.top + kY),
            *PixelsOf(menu.hBGBitmap.get(), kX, kY));
}

TEST_F(SelectedSongs, FingersChangeTheQueue) {
  Fill(7);
  Open();
  See("waiting");
  EXPECT_FALSE(IsShown(0x20130011));  // the next song is at the top already
  // Row 3 holds song 4, which goes to the top of the waiting songs, behind song 1 that plays.
  Tap(kUpX, RowY(3));
  EXPECT_EQ(Queue(), "1 4 2 3 5 6 7 ");
  See("moved up");
  Tap(kDeleteX, RowY(2));
  EXPECT_EQ(Queue(), "1 4 3 5 6 7 ");
  See("deleted");
  Tap(kRowX, RowY(2));  // nothing
  EXPECT_EQ(Queue(), "1 4 3 5 6 7 ");

  // In a closed room the same button must leave the queue alone.
  gRoom.Closes();
  Tap(kDeleteX, RowY(2));
  EXPECT_EQ(Queue(), "1 4 3 5 6 7 ");
}

TEST_F(SelectedSongs, ALongPressCarriesASong) {
  Fill(7);
  Open();
  // Lifts the song of a row and brings it to a height in five steps, so the rows make way as under
  // a real finger.
  const auto carry = [&](int from, int toY) {
    Lift(from);
    for (int i = 1; i <= 5; ++i) Move(kRowX, RowY(from) + (toY - RowY(from)) * i / 5);
    if (from == 1) See("carried");
    Release(kRowX, toY);
  };
  // Song 2 is dropped on the fourth row: 2 3 4 5 becomes 3 4 5 2.
  carry(1, RowY(4));
  EXPECT_EQ(Queue(), "1 3 4 5 2 6 7 ");
  carry(5, RowY(2));
  EXPECT_EQ(Queue(), "1 3 6 4 5 2 7 ");
  // Ten pixels stay within the song's own row, so the order doesn't change.
  carry(2, RowY(2) + 10);
  EXPECT_EQ(Queue(), "1 3 6 4 5 2 7 ");
  // A skin may lay a decoration over all rows.
  Hotspot& lines = gpCurTopMenu->Hotspots().emplace_front();
  lines.dwID = 0x201b0000;
  lines.rcHotspot = {94, 182, 530, 614};
  gpCurTopMenu->Draw();
  carry(1, RowY(2));
  EXPECT_EQ(Queue(), "1 6 3 4 5 2 7 ");
  // Undoes the last move, so song 3 is in row 1 again.
  carry(2, RowY(1));

  // The song ends under the finger: its rows are others now.
  Lift(1);
  NextSong next;
  NextMediaEx(next);
  Move(kRowX, RowY(3));
  Release(kRowX, RowY(3));
  EXPECT_EQ(Queue(), "3 6 4 5 2 7 ");

  // Another one is still carried where he wants it.
  Lift(4);
  NextMediaEx(next);
  Announce(kSongChanged);
  Move(kRowX, RowY(1));
  See("carried on");
  Release(kRowX, RowY(1));
  EXPECT_EQ(Queue(), "6 2 4 5 7 ");

  // Also from the top of the second page, to which it belongs no more.
  DestroySongList();
  // Song 1 plays and eight wait, so the second page starts with song 7. When song 1 ends, 7 moves
  // up to the fifth row of the first page, while the finger still carries it over the second and
  // drops it behind 9.
  Fill(9);
  Open().lCurData = 1;
  gpCurTopMenu->Draw();
  // One line of pixels through the carried row, left of the finger. It must look the same before
  // and after the queue moves.
  const auto carried = [&] {
    const uint32_t* pixels = PixelsOf(ghDC, gpCurTopMenu->rcWindow.left, RowY(3));
    return std::vector(pixels, pixels + kRowX - gpCurTopMenu->rcWindow.left);
  };
  Lift(1);
  Move(kRowX, RowY(3));
  const auto before = carried();
  NextMediaEx(next);
  Announce(kSongChanged);
  EXPECT_EQ(carried(), before);
  See("carried over the border");
  Release(kRowX, RowY(3));
  EXPECT_EQ(Queue(), "2 3 4 5 6 8 9 7 ");
}

TEST_F(SelectedSongs, FilmsWithoutANumberAreToldApart) {
  Fill(1);
  for (const char* name : {"first", "second", "third"}) {
    SongEntry film;
    // Just the name is set, so a film can't be told from the others by song number or serial
    // number.
    film.szSongName.text = name;
    InsertSongList(0, film, true);
  }
  const auto names = [] {
    std::string all;
    SongEntry song;
    // Starts at 1 to leave out the song that plays.
    for (int i = 1; GetSongListAndMessage(i, 0, song); ++i) all += song.szSongName.text + " ";
    return all;
  };
  const auto songEnds = [] {
    NextSong next;
    NextMediaEx(next);
    Announce(kSongChanged);
  };
  Open();
  Lift(1);
  Move(kRowX, RowY(2));
  Release(kRowX, RowY(2));
  EXPECT_EQ(names(), "second first third ");
  // The finger is on the button of "second" when that film starts to play and "first" comes up
  // into the row. The release must not delete "first".
  Press(kDeleteX, RowY(1));
  songEnds();
  Release(kDeleteX, RowY(1));
  EXPECT_EQ(names(), "first third ");
}

TEST_F(SelectedSongs, PagesFormARing) {
  // Twelve rows at five a page make three pages, the last with two rows.
  Fill(13);  // 12 rows
  WindowRecord& menu = Open();
  std::string pages;
  for (int i = 0; i < 3; ++i) {
    // Upwards leads to pages 1, 2 and round to 0; the flick downwards then goes back over the edge
    // to 2.
    Flick(kRowX, 500, 260);
    pages += std::to_string(menu.lCurData);
  }
  Flick(kRowX, 260, 500);
  pages += std::to_string(menu.lCurData);
  EXPECT_EQ(pages, "1202");
  See("last page");
  // The last page has a second row but no third.
  EXPECT_TRUE(IsShown(0x20130022));
  EXPECT_FALSE(IsShown(0x20130032));

  // Slowly, and let go: the page comes back.
  Press(kRowX, 500);
  // Ten pixels in 200 ms are too slow for a throw, and 100 pixels are too short to turn the page.
  for (int y = 500; y >= 400; y -= 10) {
    SleepMs(200);
    Move(kRowX, y);
  }
  See("dragged");
  Release(kRowX, 400);
  EXPECT_EQ(menu.lCurData, 2);

  // Thrown by the draw thread
  menu.lCurData = 0;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SELECTMOVE, 1, -100);
  DrawAll();
  // The number may lie outside 0 to 2 while the ring turns, even below zero. Adding 3 after the
  // first remainder brings -1 to 2, for example.
  EXPECT_EQ((menu.lCurData % 3 + 3) % 3, 0);
}

TEST_F(SelectedSongs, ADeletionKeepsThePageAsFarAsTheListReaches) {
  // The third page holds a single song, 12. Deleting it leaves ten rows on two pages, so the
  // pop-up falls back to page 1; with nine rows left after the next deletion that page still
  // exists.
  Fill(12);  // 11 rows
  WindowRecord& menu = Open();
  menu.lCurData = 2;
  menu.Draw();
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "1 2 3 4 5 6 7 8 9 10 11 ");
  EXPECT_EQ(menu.lCurData, 1);
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "1 2 3 4 5 6 8 9 10 11 ");
  EXPECT_EQ(menu.lCurData, 1);
}

TEST_F(SelectedSongs, AListThatStillTurnsIsThrownOnByAQuickMove) {
  Fill(40);
  WindowRecord& menu = Open();
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SELECTMOVE, 0, -1);  // the draw thread has work
  Press(kRowX, 500);
  // The finger covers 200 pixels in one move without a pause, while the list is still turning.
  Move(kRowX + 100, 300);
  DrawAll();
  EXPECT_EQ(menu.lCurData, 3);
  Release(kRowX, 500);
}

TEST_F(SelectedSongs, ATabSlidesInWithItsSingersBehindIt) {
  Fill(4);
  WindowRecord& menu = Open();
  DrawSongAndActorNameForChangingHeadTags(menu);
  // A strip of 300 pixels from one line of the picture, which is 1280 pixels wide.
  auto row = [](const Seen& seen, int y) {
    return std::vector(&seen.pixels[size_t(y) * 1280 + 600], &seen.pixels[size_t(y) * 1280 + 900]);
  };
  // The names alone are shown first, to have something to compare the finished slide with.
  ShowContent(menu, ghScrMemDC5, menu.rcWindow);
  const Seen names = See();
  menu.Show();
  KM_SELECTEDSINGEDMTVFORCHANGINGPAGE(ghScrMemDC1, ghScrMemDC2, ghScrMemDC5, menu.rcWindow, -1);
  const Seen slid = See("slid");
  // Both lines cross the second row. The one through the name must match the names alone; 22
  // pixels higher the singer has to appear as well.
  EXPECT_EQ(row(slid, 204 + 87), row(names, 204 + 87));
  EXPECT_NE(row(slid, 182 + 87), row(names, 182 + 87)) << "the second song's singer";
}

TEST_F(SelectedSongs, SungSongsAreListedOnce) {
  Fill(4, 3);
  SongEntry again;
  // The first of all songs, sung ones included, is song 1. It goes to the end of the queue a
  // second time.
  GetSongListAndMessage(0, 1, again);
  InsertSongList(0, again, true);
  NextSong next;
  NextMediaEx(next);  // 4 is over, 1 plays again
  WindowRecord& menu = Open();
  menu.HandleLBtnUp(kSecondTab);
  See("sung");
  // Five entries were played or are playing, but song 1 is in there twice and gets one row.
  EXPECT_EQ(menu.lDBTotal, 4);
  EXPECT_EQ(Queue(), "1 ");
  Tap(kRowX, 190);  // the second latest: 3
  EXPECT_NE(Queue().find("3 "), std::string::npos);

  CloseTopMenu();
  EXPECT_EQ(Open().dwTopID, uint32_t(kSungSongsPopUp));  // it remembers
}

TEST_F(SelectedSongs, AClientBoxOnlyMovesAndDeletes) {
  Fill(4);
  gBoxType = kClientBox;
  WindowRecord& menu = Open();
  EXPECT_FALSE(IsShown(kSecondTab) || IsShown(kThirdTab) || IsShown(0x11340000));
  EXPECT_TRUE(IsShown(0x20130021) && IsShown(0x20130022));
  gBoxType = kMainBox;
  // The buttons follow the kind of box when the pop-up is drawn, not when the variable changes.
  menu.Draw();
  EXPECT_TRUE(IsShown(kSecondTab) && IsShown(0x11340000));
}

TEST_F(SelectedSongs, FollowsTheEndOfASong) {
  Fill(3);
  WindowRecord& menu = Open();
  EXPECT_EQ(menu.lDBTotal, 2);
  NextSong next;
  NextMediaEx(next);
  Announce(kSongChanged);
  // The number of rows changes with the announcement. Song 2 plays now, so one song still waits.
  EXPECT_EQ(menu.lDBTotal, 1);
  See("next song");
  NextMediaEx(next);
  Announce(kSongChanged);
  See("last song");
  EXPECT_EQ(menu.lDBTotal, 0);
  EXPECT_FALSE(IsShown(0x20130012));
}

TEST_F(SelectedSongs, ATapMeansTheSongThatIsSeenThereWhileASongChangeWaitsForItsServer) {
  Fill(5);
  Open();
  NextSong next;
  // The queue has moved on to song 2, but the rows on the screen still show 2 3 4 5. Neither the
  // deletion nor the carry below may touch the queue in this state.
  NextMediaEx(next);  // nobody has been told yet
  Tap(kDeleteX, RowY(2));
  Lift(2);
  Move(kRowX, RowY(1));
  Release(kRowX, RowY(1));
  EXPECT_EQ(Queue(), "2 3 4 5 ");
  Announce(kSongChanged);
  // Times are counted in milliseconds. The pause makes sure the next press counts as later than
  // the change; then row 2 means song 4.
  SleepMs(2);
  Tap(kDeleteX, RowY(2));
  EXPECT_EQ(Queue(), "2 3 5 ");
}

TEST_F(SelectedSongs, ATapOutlastsAChangeOfTheQueueButNeverMeansAnotherSong) {
  Fill(4);
  WindowRecord& menu = Open();
  // Changes the queue between press and release, with the announcement the change would bring.
  auto tapWhile = [&](int x, int y, uint32_t changes, auto change) {
    SleepMs(2);  // after the last change
    Press(x, y);
    change();
    Announce(changes);
    Release(x, y);
  };
  const auto oneComes = [] {
    SongEntry fresh;
    fresh.dwSongID = 9;
    fresh.szMediaSerialNo = "9";
    fresh.szSongName = {"new", Script::kChinese};
    InsertSongList(0, fresh, true);
  };
  // The new song goes to the end and row 2 stays song 3, so the tap still deletes it.
  tapWhile(kDeleteX, RowY(2), kQueueChanged, oneComes);
  EXPECT_EQ(Queue(), "1 2 4 9 ");
  // Song 2 begins to play and song 4 comes up under the finger. The tap was meant for song 2, so
  // it deletes nothing.
  tapWhile(kDeleteX, RowY(1), kSongChanged, [] {
    NextSong next;
    NextMediaEx(next);
  });
  EXPECT_EQ(Queue(), "2 4 9 ");
  const Hotspot& bin = *menu.Find(0x20130012);
  // Kept from before the deletion, to show that the same button stands for another record once
  // song 9 has come up.
  const uint64_t stoodThere = menu.on.RecordOf(menu, bin);
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "2 9 ");
  EXPECT_NE(menu.on.RecordOf(menu, bin), stoodThere) << "no tap from before means the song that has come up";
  const KRRect& tab = menu.Find(kSecondTab)->rcHotspot;
  // The hot spot's place is relative to the pop-up. A tab stands for no song, so the change of the
  // queue doesn't cost the tap.
  tapWhile(menu.rcWindow.left + tab.left + 5, menu.rcWindow.top + tab.top + 5, kQueueChanged, oneComes);
  EXPECT_EQ(menu.dwTopID, uint32_t(kSungSongsPopUp));
}

// A message takes the finger, or the box waits for a server when it lifts: the rows go back to their places,
// and no tap means a row that stood elsewhere.
TEST_F(SelectedSongs, ASongThatAFingerHasLostStaysWhereItWas) {
  Fill(7);
  Open();
  // All pixels of the list as they are on the screen, to tell whether the rows have gone back.
  const auto list = [] {
    const KRRect area = PlaceOf(*gpCurTopMenu, {112, 180, 660, 610});
    std::vector<uint32_t> pixels;
    for (int y = area.top; y < area.bottom; ++y)
      pixels.insert(pixels.end(), PixelsOf(ghDC, area.left, y), PixelsOf(ghDC, area.right, y));
    return pixels;
  };
  const auto atRest = list();
  const auto carry = [&] {
    Lift(1);
    Move(kRowX, RowY(3));
    EXPECT_NE(list(), atRest);
    // Takes the press away from the pop-up, as a message does; the finger itself hasn't lifted
    // yet.
    ResetCurLButtonDownView();
  };
  carry();
  Release(kRowX, RowY(3));
  EXPECT_EQ(list(), atRest);
  EXPECT_EQ(Queue(), "1 2 3 4 5 6 7 ");
  // Once the rows have been back for a moment, a tap counts again: row 1 is song 2.
  SleepMs(2);
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "1 3 4 5 6 7 ");

  carry();
  // This press comes right after the rows went back and must be ignored; the same tap 2 ms later
  // deletes song 3.
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "1 3 4 5 6 7 ") << "another song has stood there";
  SleepMs(2);
  Tap(kDeleteX, RowY(1));
  EXPECT_EQ(Queue(), "1 4 5 6 7 ");
}

TEST_F(SelectedSongs, ShowsTheVideo) {
  Fill(2);
  WindowRecord& menu = Open();
  menu.HandleLBtnUp(kThirdTab);
  See("video");
  EXPECT_EQ(*PixelsOf(ghDC, 800, 300), 0u);  // the panel's picture has a hole there
  SayWhatOpens(SONGPLAY_MOVIE);
  // The times are set before Show, so that the picture has the film at half its length.
  gnMovieTotalTimeLength = 5400;
  gnMovieViewTime = 2700;
  menu.Show();
  SleepMs(200);
  See("film");
  // Puts the kind of player back for the tests that follow.
  SayWhatOpens(VIDEO_SONG);
}

TEST_F(SelectedSongs, AFingerThatSlidesFromATabIntoTheVideoCostsNoTap) {
  Fill(2);
  WindowRecord& menu = Open();
  menu.HandleLBtnUp(kThirdTab);
  const KRRect tab = PlaceOf(menu, menu.Find(kFirstTab)->rcHotspot);
  Press(tab.left + 5, tab.top + 5);
  // The press belongs to the tab and the release to the video. It is the video that answers, and
  // nothing of the press may remain to swallow the next tap.
  Release(800, 300);
  EXPECT_EQ(gnDouble, 3) << "the video fills the screen";
  SwitchVideo();
  menu.Draw();
  const KRRect next = PlaceOf(menu, menu.Find(kSecondTab)->rcHotspot);
  Tap(next.left + 5, next.top + 5);
  EXPECT_EQ(menu.dwTopID, uint32_t(kSungSongsPopUp));
}

TEST_F(SelectedSongs, ARowPulledOutLeavesItsPlaceEmpty) {
  constexpr uint32_t kMark = 0xFF00FF00;
  const WindowRecord& menu = *OpenTopMenu(kSelectedSongsMenu);
  const KRRect mark = PlaceOf(menu, {100, 300, 120, 340});  // in the second row, whose middle is at 320
  ClearArea(ghScrMemDC2, mark, kMark);
  // The mark has the same middle as its row, 320. With the row drawn around 500 the mark must
  // appear there, and its old place must no longer show it.
  KM_DragDeleteMediaForSelectedSinglePageView(ghScrMemDC2, ghScrMemDC1, {0, 500}, 2);
  const Seen seen = See();
  EXPECT_EQ(seen.At(110, 500), kMark);
  EXPECT_NE(seen.At(mark.left + 10, mark.top + 20), kMark);
}

}  // namespace
}  // namespace ktv
