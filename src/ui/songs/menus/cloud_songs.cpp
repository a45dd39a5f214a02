// A community user's favourite songs, or those that he may like: eight a page. A tap queues one, or in
// the third mode only marks it.
#include <algorithm>
#include <cstdlib>
#include <set>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "osd/info_bar.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/sliding_pages.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/refresh.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "test/TopMenu";
// A page is two columns of four, filled downwards; 2 * 298 is exactly the width of kStrip.
constexpr int kPerPage = 8, kRows = 4, kColumn = 298, kRowHeight = 46;
constexpr KRRect kStrip = {133, 153, 729, 343}, kGrip = {133, 129, 729, 343},
                 kCounter = {680, 360, 780, 380};  // in the pop-up
constexpr uint32_t kQueued = 0xFF9999FF, kHeldDown = 0xFF878787, kWhite = 0xFFFFFFFF;

// A button's kind is its id without the lowest digit, which is its place on the page, and the middle ones.
constexpr uint32_t kKindMask = 0xFFFF00F0;
// For example, 0xC0000032 is a kSong at place 2 of the page. A new kind must differ from the
// others within the mask, and its lowest digit must be 0.
enum Kind : uint32_t {
  kSong = 0xC0000030,
  kSingNext = 0xA0000010,
  kSongToChoose = 0xD0000030,
  kChoose = 0xB0000020,
  kQueueAll = 0xF0000010,
  kChosenAll = 0xF0000020,
  kPageBack = 0xF0000030,
  kPageOn = 0xF0000040,
  kFavouritesTitle = 0xF0000050,
  kGuessTitle = 0xF0000060,
  kChooseTitle = 0xF0000070,
  kClose = 0xF0000080,
};
uint32_t KindOf(const Hotspot& button) { return button.dwID & kKindMask; }

PanePen gPen;
// An index into the whole list, not a place on the page; -1 for none.
int gPressed = -1;  // record under the finger
// Tells a finger still down from one lifted inside the cell, which ColourOf paints differently.
bool gReleased = false;
// Indexes into the current list, so Initialize has to clear them before another list comes in.
std::set<int> gChosen;  // records

bool Chooses(const WindowRecord& menu) { return menu.dwTopID == kChooseSongsPopUp; }
bool IsCell(const Hotspot& button) { return KindOf(button) == kSong || KindOf(button) == kSongToChoose; }

std::span<const CloudSongRecord> Songs(const WindowRecord& menu) { return menu.Records<CloudSongRecord>(); }
// Divides first, so it counts whole columns: a move of 400 gives 400 / 298 = 1 column and record
// 4, a move of 596 gives record 8. The list may thus start in the middle of a page.
int FirstShown() { return gnGuessILikeOrMyLoveSongMoveLength / kColumn * kRows; }

// ---- Drawing

void UpdateButtonsFrom(WindowRecord& menu, int first) {
  for (Hotspot& button : menu.Hotspots()) {
    // Cells were made for one mode by AddCells and stay live, even where the list has no song for
    // them.
    if (IsCell(button)) continue;
    // Has a meaning only for the buttons that stand beside a song; the other kinds don't use it.
    const int song = first + int(button.dwID & 0xF);
    bool isOn = true, isHeld = false;
    switch (KindOf(button)) {
      case kSingNext:
        isOn = !Chooses(menu) && song < menu.lDBTotal;
        break;
      case kChoose:
        isOn = Chooses(menu) && song < menu.lDBTotal;
        isHeld = gChosen.contains(song);
        break;
      case kQueueAll:
        isOn = !Chooses(menu);
        break;
      case kChosenAll:
      case kChooseTitle:
        isOn = Chooses(menu);
        break;
      case kFavouritesTitle:
        isOn = menu.dwTopID == kFavouritesPopUp;
        break;
      case kGuessTitle:
        isOn = menu.dwTopID == kGuessYouLikePopUp;
        break;
      default:
        break;
    }
    button.wFlags = isOn ? button.wFlags | kLive : button.wFlags & ~kLive;
    // Setting the state here would lose the press, and LButtonUp finds its button by that state.
    if (isOn && button.wState == kPressed) continue;  // the queue has changed under the finger
    button.wState = !isOn ? kDisabled : isHeld ? kHeld : kNormal;
  }
}

// A press goes before the queue's state and is ignored during a drag. While choosing, a pressed
// song looks like a chosen one; otherwise it is grey under the finger and takes the queued colour
// once lifted, without waiting for the queue.
uint32_t ColourOf(const WindowRecord& menu, const CloudSongRecord& song, int index) {
  const bool isPressed = index == gPressed && !gPen.drags;
  if (Chooses(menu)) return isPressed || gChosen.contains(index) ? kQueued : kWhite;
  if (isPressed) return gReleased ? kQueued : kHeldDown;
  const int state = GetMediaProperty(song.dwMediaID);
  return state == 1 || state == 2 ? kQueued : kWhite;
}

void DrawSongs(WindowRecord& menu, HDC to, int first) {
  UpdateButtonsFrom(menu, first);
  ClearArea(to, menu.rcWindow);
  ShowTopModuleHotspot(to, menu);
  Canvas canvas(to);
  const auto songs = Songs(menu);
  // The last page may be short: with 11 songs and first at 8, three are drawn.
  for (int slot = 0; slot < kPerPage && first + slot < menu.lDBTotal; ++slot) {
    const CloudSongRecord& song = songs[size_t(first + slot)];
    const int font = SongFont(uint8_t(song.mediaType), 2);
    const TextStyle style = {font, font >= 3 && font <= 5 ? 23 : 20, ColourOf(menu, song, first + slot)};
    // Slot 5 is column 1, row 1: 298 further right and 46 further down than slot 0.
    const int x = menu.rcWindow.left + 133 + kColumn * (slot / kRows),
              y = menu.rcWindow.top + 159 + kRowHeight * (slot % kRows);
    // Fitted to 185 although 200 may be written, which leaves room for the two dots.
    const std::string_view name = gbk::Field(song.szSongName), fitting = canvas.Fit(name, style, 185);
    canvas.Write(x, y, std::string(fitting) + (fitting.size() < name.size() ? ".." : ""), style, x + 200);
  }
}

void DrawPage(WindowRecord& menu, int target) {
  // Starts from the page number, unlike Draw, which starts from the distance moved.
  if (HDC to = PageContext(target)) DrawSongs(menu, to, menu.lCurData * kPerPage);
}

void DrawCounter(const WindowRecord& menu) {
  // An empty list gets no counter, rather than "1/0".
  if (menu.lDBTotal == 0) return;
  const KRRect place = PlaceOf(menu, kCounter);
  ClearArea(ghScrMemDC2, place);
  Canvas(ghScrMemDC2)
      .Write(place.left, place.top, std::to_string(menu.lCurData + 1) + "/" + std::to_string(PagesOf(menu)),
             {.colour = 0xFFD2D2D2}, place.right);
}

// Made afresh for each call, so it holds no state; its last member redraws the counter and shows
// just that rectangle.
SlidingPane Pane(const WindowRecord& menu) {
  return {PlaceOf(menu, kStrip), DrawPage, [](WindowRecord& sliding) {
            DrawCounter(sliding);
            ShowContent(sliding, ghScrMemDC2, PlaceOf(sliding, kCounter));
          }};
}

int Draw(WindowRecord& menu, int) {
  DrawSongs(menu, ghScrMemDC2, FirstShown());
  DrawCounter(menu);
  return 1;
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (!button) return ShowPopUp(menu, code);
  // A code with 4 in its second byte draws nothing here; otherwise the low byte picks the button's
  // frame.
  if ((code >> 8 & 0xFF) != 4) ShowButtonFrame(menu, *button, code & 0xFF);
}

// ---- Commands

void QueueSong(const CloudSongRecord& song) {
  SongEntry entry = EntryOf(song);
  // Has to happen before the entry is moved into the queue.
  ChosenByCurrentUser(entry);
  if (!AppendMedia(-1, std::move(entry))) KRDebugFunction(kLog, __LINE__, "handle up append media error\n");
}

void TurnPage(WindowRecord& menu, int direction) {
  ScrollToPage(menu, Pane(menu), direction);
  RestPane(menu, Pane(menu));
}

int HandleLBtnUp(WindowRecord& menu, uint32_t command) {
  const uint32_t kind = command & kKindMask;
  const auto songs = Songs(menu);
  const int index = FirstShown() + int(command & 0xF);
  // Returns at once, so that nothing below works on a menu that has been closed.
  if (kind == kClose) {
    CloseTopMenu();
    return 1;
  }
  const bool chooses = kind == kSongToChoose || kind == kChoose,
             isOfSong = chooses || kind == kSong || kind == kSingNext;
  // Cells stay live beyond the end of the list: with 11 songs, place 5 of the second page is index
  // 13. This check has to stand before the songs are indexed.
  if (isOfSong && index >= menu.lDBTotal) return 1;
  // erase returns 0 for a song that wasn't chosen, and only then is it inserted; a second tap thus
  // takes the mark away.
  if (chooses && !gChosen.erase(index)) gChosen.insert(index);
  if (kind == kSong) QueueSong(songs[size_t(index)]);
  if (kind == kSingNext && !InsertSendSong(EntryOf(songs[size_t(index)])))
    KRDebugFunction(kLog, __LINE__, "TOPINSERTMEDIATYPE  error\n");
  // Queues the whole list, not just the page in view.
  if (kind == kQueueAll)
    for (const CloudSongRecord& song : songs) QueueSong(song);
  if (isOfSong || kind == kQueueAll) RefreshPopUp(menu);
  if (kind == kPageBack) TurnPage(menu, -1);
  if (kind == kPageOn) TurnPage(menu, 1);
  RefreshPlaybackBar();
  return 1;
}

// ---- The pen

void LButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  // The touch may only stop a moving pane, and then it presses no button. The pen goes down all
  // the same, so a drag can begin there.
  const bool mayTap = StopPane(menu, Pane(menu));
  gPen.Down(PlaceOf(menu, kGrip), tick, x, y);
  Hotspot* button = mayTap ? ButtonAt(menu, x, y) : nullptr;
  if (!button) return;
  button->wState = kPressed;
  if (!IsCell(*button)) {
    menu.Show(button, kShowPressed | FrameOf(*button, kPressed));
    return;
  }
  // Set before the refresh, because a pressed cell shows by the colour of its song and not by a
  // button frame.
  gPressed = FirstShown() + int(button->dwID & 0xF);
  gReleased = false;
  RefreshPopUp(menu);
}

void MouseMove(WindowRecord& menu, uint32_t tick, int x, int y) { gPen.Move(menu, Pane(menu), tick, x, y); }

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  // The pen is reset first, since ColourOf and Follow look at gPen.drags; the copy still knows how
  // the drag went.
  const PanePen ended = std::exchange(gPen, {});
  // Shares the list, so that the pressed button outlasts whatever the handlers do to the menu.
  const std::shared_ptr<HotspotList> buttons = menu.pHotspot;
  if (!buttons) return;
  auto pressed = std::find_if(buttons->begin(), buttons->end(),
                              [](const Hotspot& button) { return button.wState == kPressed; });
  if (ended.drags || pressed == buttons->end()) gPressed = -1;
  if (ended.drags) {
    // When no glide begins, the pane is brought to rest here.
    if (!ended.GlideToColumn(Pane(menu), DRAWMSG_GUESSILIKEMOVE)) RestPane(menu, Pane(menu));
    return;
  }
  if (pressed == buttons->end()) return;
  pressed->wState = kNormal;
  // The button's area is relative to the pop-up, the touch to the screen.
  const bool isIn = Hits(*pressed, {x - menu.rcWindow.left, y - menu.rcWindow.top});
  if (IsCell(*pressed)) {
    // The refresh must run between these steps: it paints the cell with the press still noted, and
    // after that gPressed is cleared, so later drawings go by the queue or the marks.
    gReleased = isIn;
    if (!isIn) gPressed = -1;
    RefreshPopUp(menu);
    gPressed = -1;
  } else {
    menu.Show(&*pressed, 0);
  }
  // A finger lifted outside the button does nothing.
  if (isIn) menu.HandleLBtnUp(pressed->dwID);
}

// ---- Its life

// A pane that moves shows it once it rests.
void Follow(WindowRecord& menu, uint32_t changes) {
  if (!gPen.drags && !SomethingMoves()) RedrawAfter<kQueueChanged | kSongChanged>(menu, changes);
}

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  // dwTopID decides whose list this is, favourites or suggestions, as well as the mode.
  const auto songs = gServiceSlots.songsOfUser(int(menu.dwTopID));
  menu.pData.reset();
  menu.lDBTotal = menu.lCurData = 0;
  ResetPane();
  gPressed = -1;
  gChosen.clear();
  // An empty list is no failure: the pop-up opens without songs.
  if (songs.empty()) return 1;
  void* copy = malloc(songs.size_bytes());
  // The total is still 0 here, so a failed allocation leaves an empty list and not a count without
  // records.
  if (!copy) return 0;
  std::copy(songs.begin(), songs.end(), static_cast<CloudSongRecord*>(copy));
  menu.pData.reset(copy);
  menu.lDBTotal = int32_t(songs.size());
  return 1;
}

void AddCells(WindowRecord& menu) {
  for (int slot = 0; slot < kPerPage; ++slot) {
    const int x = kColumn * (slot / kRows), y = kRowHeight * (slot % kRows);
    Hotspot& cell = menu.Hotspots().emplace_front();
    cell.dwID = (Chooses(menu) ? kSongToChoose : kSong) + uint32_t(slot);
    cell.byAttribute = 1;
    cell.wFlags = kLive | kStateFrame | kStateFrame >> kPressed;
    // Slot 5 gets {431, 190, 664, 236}. Rows touch each other, but a cell is 233 wide in a column
    // of 298, so a strip of 65 beside it belongs to no cell.
    cell.rcHotspot = {133 + x, 144 + y, 366 + x, 190 + y};
  }
}

void Destroy(WindowRecord& menu) {
  gPen = {};
  // Undoes the PauseADBarThreads of the pop-up's creation; the two must stay paired.
  ResumeADBarThreads();
  gServiceSlots.showSongsOfUser(int(menu.dwTopID));
}

}  // namespace

SongEntry EntryOf(const CloudSongRecord& song) {
  SongEntry entry;
  entry.dwSongID = song.dwMediaID;
  entry.szMediaSerialNo = gbk::Field(song.szMediaSerialNo);
  // The media type goes in twice, with the name and as a field of its own.
  entry.szSongName = {gbk::Field(song.szSongName), uint8_t(song.mediaType)};
  entry.btMediaType = uint8_t(song.mediaType);
  entry.btMediaGroup = uint8_t(song.mediaGroup);
  entry.nLang = song.language;
  entry.ActorNm = gbk::Field(song.szSongerName);
  return entry;
}

void SettleCloudSongs(intptr_t direction, intptr_t distance) {
  WindowRecord* menu = gpCurTopMenu;
  // Ignored when another menu has become the current one; a null gpCurTopMenu fails the comparison
  // too.
  if (menu == &gTopMenu[kGuessYouLikeMenu]) SettlePane(*menu, Pane(*menu), int(direction), int(distance));
}

// dwTopID must be set before this runs, since AddCells picks the kind of the cells by it. They are
// added only if the skin could be set up.
void TopMenuMoreGuessILikeOrMyLoveSongCreate(WindowRecord& menu) {
  menu.lPageSize = kPerPage;
  PauseADBarThreads();
  if (SetUpPopUp(menu,
                 {.place = {180, 125, 1044, 598},
                  .shadows = {68, 70, 70, 68},
                  .badSkin = "TopMenuMoreGuessILikeOrMyLoveSongCreate  parse png hotspotFAILED ......"},
                 {.Destroy = Destroy,
                  .Initialize = Initialize,
                  .LBtnUp = LButtonUp,
                  .LBtnDown = LButtonDown,
                  .MouseMove = MouseMove,
                  .HandleLBtnUp = HandleLBtnUp,
                  .Draw = Draw,
                  .Show = Show,
                  .Follow = Follow,
                  .Counts = CountsAmong<kKindMask, kPageBack, kPageOn>}))
    AddCells(menu);
}

}  // namespace ktv
