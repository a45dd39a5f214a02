/*
 * Shows the song list as a band of columns that slides sideways over a ring of 15 textures. The
 * page record says which ring place and which song stand first on the screen; turning moves both,
 * and only columns new to the ring need painting. Visible columns are painted by the caller, those
 * beyond the edges by two loader threads, and frames draw what is ready. StartSongBand must come
 * first, and EndSongBand waits for the loaders before it destroys the textures. The ring's state
 * is shared under gViewSongMutex.
 */
#include "ui/song_band.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ui/canvas.h"
#include "ui/fly_to_list.h"
#include "ui/frame.h"
#include "ui/glide.h"
#include "ui/offsets.h"
#include "ui/page_keyboard.h"
#include "ui/picture_loader.h"
#include "ui/pictures.h"
#include "ui/song_module.h"
#include "ui/song_page.h"
#include "widget/screens.h"
#include "widget/texts.h"

namespace ktv {

SharedInt gnSongOffset{0}, gnSongMaxOffset{0}, gnUpdateOffset{0}, gnViewSongFirstPageCurDate{0};
SharedInt gnSendEventViewSongState{0}, gnSendEventViewSongState1{0};

namespace {

constexpr char kSource[] = "test/ViewSong";
// Column numbers count from the screen's first one, so the ring covers -6 to 8.
constexpr int kRing = 15, kBefore = 6;  // columns on the ring, and those before the screen
constexpr int kFirstSlot = 82, kHighlight = 346, kBackground = 75, kNameButton = 1001;
constexpr int kLeft = 40, kTop = 130;
// Also marks a place whose texture shows nothing yet; no record number can equal it.
constexpr int kNothing = INT32_MIN;

// Turned on the draw thread and the message thread, read by the painters: everything below under this lock.
std::mutex gViewSongMutex;
// While this is set, page is set too: StartSongBand sets both under one lock and EndSongBand
// clears this one first. Due relies on that, as it reads page before it looks at songs.
SongListPtr songs;
WindowRecord* page;
std::array<int, kRing> holds;  // first record of the column that each place shows
std::array<int, kRing> looks;  // and how it was painted: marks of chosen songs change
// Raised by RepaintSongs, which makes every painted column out of date at once.
int look;

// Taken before gViewSongMutex. Code that already holds gViewSongMutex must not call PaintColumn,
// which takes both.
std::mutex painting;  // one column at a time
MemoryDC sheet;       // where it is painted

// The second remainder is for columns before the screen, since % keeps the sign in C++: with
// lCurObject 2, column -6 gives -4, then 11.
int Place(int column) { return ((page->lCurObject + column) % kRing + kRing) % kRing; }

// What is due `column` places from the screen's first one; kNothing: no songs.
int Due(int column) {
  int first = page->lCurData + column * kSongRows;
  return songs && first >= 0 && first < songs->Size() ? first : kNothing;
}

bool IsPainted(int column) {
  const int place = Place(column), due = Due(column);
  // A column with no songs counts as painted, so that the loaders are not asked again and again
  // for places past the end of the list.
  return due == kNothing || (holds[place] == due && looks[place] == look);
}

bool IsMissing(int from, int to) {
  std::lock_guard ring(gViewSongMutex);
  for (int column = from; songs && column < to; ++column)
    if (!IsPainted(column)) return true;
  return false;
}

// Notes under the lock what is due, paints without it so that frames can go on, then takes it
// again to store the result. True only if a texture changed. With `again` set, a column that is up
// to date is painted too.
bool PaintColumn(int column, bool again) {
  std::lock_guard one(painting);
  SongListPtr list;
  int place, first, now;
  {
    std::lock_guard ring(gViewSongMutex);
    if (!songs) return false;
    // This copy keeps the list alive while it is painted, even if the page ends meanwhile.
    list = songs;
    place = Place(column);
    first = Due(column);
    // Read before painting: if the marks change meanwhile, the column is stored with the old
    // number and counts as unpainted.
    now = look;
    if (first == kNothing || (IsPainted(column) && !again)) return false;
  }
  if (!sheet) sheet.reset(CreateCompatibleDCEx(nullptr, kSongColumnWidth, kSongColumnHeight));
  if (!sheet) return false;
  PaintSongColumn(*list, first, sheet.get());

  // The page may have gone meanwhile, or its columns are others now.
  std::lock_guard ring(gViewSongMutex);
  if (songs != list || !gh3DImage[kFirstSlot + place]) return false;
  GFX3D_Image_Update(gh3DImage[kFirstSlot + place], sheet.get(), 0, 0, kSongColumnWidth, kSongColumnHeight);
  // The band may have turned during painting. Place and record still belong together unless the
  // column has left the ring, and then DrawColumns finds another record due there and does not
  // draw it.
  holds[place] = first;
  looks[place] = now;
  return true;
}

// On a loader's thread. Without both locks the next frame of anybody shows what was painted.
void PaintAndShow(int from, int to) {
  if (!PaintSongColumns(from, to)) return;
  GFX3D_MakeCurrent_NO();
  // Only tries the locks, so a loader cannot hold up another thread's frame or wait in a deadlock
  // with it.
  TryLockGuard drawing(gDrawDCMutex);
  if (!drawing) return;
  TryLockGuard window(gDCMutex);
  // The window lock is tested first, so gpCurClientView is read only while it is held.
  const bool isSeen = window && !gpCurTopMenu && IsSongView(ModuleOf(gpCurClientView));
  if (isSeen) gpCurClientView->Show(nullptr, 0);
}

PageLoader backward("songs before", gnSendEventViewSongState, [] { PaintAndShow(-kBefore, 0); });
PageLoader forward("songs after", gnSendEventViewSongState1,
                   [] { PaintAndShow(kSongColumns, kRing - kBefore); });

RingStrip Strip() {
  // Joins the shared strip movement to this page: it turns the ring through
  // KR3D_UpdateSongObjectIndex and asks for missing columns through PaintSongsAhead.
  return {.offset = gnSongOffset,
          .maxOffset = gnSongMaxOffset,
          .inObject = gnMoveOffset,
          .inSpan = gnUpdateOffset,
          .objectWidth = kColumnPitch,
          .spanWidth = kColumnPitch * kSongColumns,
          .onFirstPage = OnFirstSongPage,
          .onLastPage = OnLastSongPage,
          .turn = KR3D_UpdateSongObjectIndex,
          .load = PaintSongsAhead};
}

void Put(int slot, int x, int y) {
  GFX3D_Object* object = gh3DObject[slot];
  if (!object) return;
  // Position, scale, rotation and fade are all set again, so nothing remains from an earlier
  // animation of the object.
  GFX3D_Object_Move(object, 0, float(x), float(y), 0);
  GFX3D_Object_Scale(object, 0, 1, 1, 1);
  GFX3D_Object_Rotate(object, 0, 0, 0, 0);
  GFX3D_Object_Fade(object, 0, 1);
  GFX3D_Object_Draw3D(object);
}

// The picture of the pressed button for a whole name.
void MakeNameButton() {
  const PicDcInfo& picture = gSongNameDcInfo_st[3];
  // The picture holds two states, one above the other. Only the lower half is copied into the
  // texture.
  const int width = picture.nWidth, height = picture.nHeight / 2;
  if (!picture.hDC || gh3DObject[kNameButton]) return;
  gh3DImage[kNameButton] = GFX3D_Image_Create(ghDisplay, nullptr, width, height, kNameButton);
  GFX3D_Image_Update(gh3DImage[kNameButton], picture.hDC, 0, height, width, height);
  gh3DObject[kNameButton] = GFX3D_Object_Create(ghDisplay, gh3DImage[kNameButton]);
}

void DrawPress(const Hotspot& cell) {
  // The cell's place is relative to its window, and the columns are drawn shifted by gnMoveOffset,
  // so the highlight has to follow both.
  const int x = cell.rcHotspot.left + gpCurClientView->rcWindow.left - gnMoveOffset;
  const int y = cell.rcHotspot.top + gpCurClientView->rcWindow.top;
  if (gCellPress.onWholeName)
    Put(kNameButton, x + WholeNameButton().left, y + WholeNameButton().top);
  else
    Put(kHighlight, x - 12, y - 12);
}

void DrawColumns() {
  std::lock_guard ring(gViewSongMutex);
  if (!songs) return;
  for (int column = -kBefore; column < kRing - kBefore; ++column) {
    const int x = kLeft + column * kColumnPitch - gnMoveOffset, place = Place(column);
    const bool onScreen = x > -kColumnPitch && x < kPanelWidth;
    // Compares the record but not the look: a column with outdated marks stays visible until it is
    // repainted, while one that shows other songs is left out.
    if (onScreen && Due(column) != kNothing && holds[place] == Due(column)) Put(kFirstSlot + place, x, kTop);
  }
}

}  // namespace

// ---- From Create to Destroy

void StartSongBand(WindowRecord& view) {
  // Built before the lock is taken, so painters do not wait for it.
  auto list = std::make_shared<const SongList>(view);
  std::lock_guard ring(gViewSongMutex);
  for (int i = 0; i < kRing; ++i) {
    const int slot = kFirstSlot + i;
    // The texture is 2 pixels larger each way than the painted column; the object below shows only
    // the painted part.
    if (!gh3DImage[slot])
      gh3DImage[slot] =
          GFX3D_Image_Create(ghDisplay, nullptr, kSongColumnWidth + 2, kSongColumnHeight + 2, slot);
    const KMRect all{0, 0, kSongColumnWidth, kSongColumnHeight};
    if (!gh3DObject[slot] && gh3DImage[slot])
      gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[slot], &all);
  }
  MakeNameButton();
  songs = std::move(list);
  page = &view;
  // Without this a place could pass for painted because of the record it held on an earlier page.
  holds.fill(kNothing);
  view.lCurData = gnViewSongFirstPageCurDate;
  // Columns -6 to 8 now lie on places 0 to 14, with no wrap yet.
  view.lCurObject = kBefore;
  gnSongOffset = gnMoveOffset = gnUpdateOffset = 0;
}

void EndSongBand() {
  {
    // Without songs the loaders' next columns end at once. The lock is given back before the wait,
    // since a loader needs it to finish.
    std::lock_guard ring(gViewSongMutex);
    songs.reset();
  }
  for (PageLoader* loader : {&backward, &forward})
    if (!loader->WaitUntilIdle())
      KRDebugFunction(kSource, __LINE__, "NewSongViewDestroy: songs are still being painted");
  std::lock_guard ring(gViewSongMutex);
  page = nullptr;
  for (int slot = kFirstSlot; slot < kFirstSlot + kRing; ++slot) {
    GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
    GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  }
}

SongListPtr SongsOfPage() {
  std::lock_guard ring(gViewSongMutex);
  return songs;
}

int FirstSongOnScreen() {
  std::lock_guard ring(gViewSongMutex);
  return page ? page->lCurData : 0;
}

bool OnFirstSongPage() { return FirstSongOnScreen() <= gnViewSongFirstPageCurDate; }

// With the keyboard shown, one column fewer counts as visible.
int SongsOnScreen() { return PageHasKeyboard() ? kSongsOnPage - kSongRows : kSongsOnPage; }

bool OnLastSongPage() {
  SongListPtr list = SongsOfPage();
  // Without a list this is true, so nothing moves on towards the end.
  return !list || FirstSongOnScreen() + SongsOnScreen() >= list->Size();
}

// ---- Moving

void TurnSongBand(int direction) {
  std::lock_guard ring(gViewSongMutex);
  if (!page || !songs) return;
  if (direction == kTowardsStart) {
    // Compared directly and not through OnFirstSongPage, which would take the same lock a second
    // time.
    if (page->lCurData <= gnViewSongFirstPageCurDate) return;
    page->lCurObject = Place(-1);
    page->lCurData -= kSongRows;
  } else if (direction == kTowardsEnd) {
    if (page->lCurData + kSongRows >= songs->Size()) return;
    // Place and record move together, so each texture still on the ring keeps its songs. From
    // place 14 the next is 0, and the record grows by one column of songs.
    page->lCurObject = Place(1);
    page->lCurData += kSongRows;
  }
}

void KR3D_UpdateSongObjectIndex(int direction) {
  TurnSongBand(direction);
  DrawViewPageCount();
}

void PaintSongsAhead(int direction) {
  const bool back = direction == kTowardsStart;
  if (!IsMissing(back ? -kBefore : kSongColumns, back ? 0 : kRing - kBefore)) return;
  if (back) {
    backward.Request();
    KRDebugFunction(kSource, __LINE__, "SetEvent(ViewSongUpdatePicEvent);");
  } else {
    forward.Request();
    KRDebugFunction(kSource, __LINE__, "SetEvent(ViewSongUpdatePicEvent1);");
  }
}

bool DragSongBand(int distance) {
  const int direction = distance < 0 ? kTowardsStart : kTowardsEnd;
  const int target = gnSongOffset + distance;
  // At either end the band may be pulled kOverscroll past its limit; SpringSongBandBack brings it
  // back.
  if (distance < 0 && target < -kOverscroll && OnFirstSongPage()) return false;
  if (distance > 0 && target > gnSongMaxOffset + kOverscroll) return false;
  return MoveRingStrip(Strip(), direction, std::abs(distance));
}

void ScrollSongBand(int columns) {
  // Drops the part of a column the band was shifted by, so that the steps below start from a whole
  // column.
  gnSongOffset -= gnMoveOffset;
  gnMoveOffset = gnUpdateOffset = 0;
  for (; columns < 0 && !OnFirstSongPage(); ++columns) {
    TurnSongBand(kTowardsStart);
    gnSongOffset -= kColumnPitch;
  }
  // Stops within 20 pixels of the end, where another whole column would run past it.
  for (; columns > 0 && gnSongOffset + 20 < gnSongMaxOffset; --columns) {
    TurnSongBand(kTowardsEnd);
    gnSongOffset += kColumnPitch;
  }
  // Visible columns are painted before this returns; those beyond the edges are left to the
  // loaders.
  PaintSongColumns(0, kSongColumns);
  DrawViewPageCount();
  PaintSongsAhead(kTowardsStart);
  PaintSongsAhead(kTowardsEnd);
}

void SpringSongBandBack() {
  // Negative before the start, positive past the end: -30 gives -30, and 1040 with a maximum of
  // 1000 gives 40. Anything between gives 0 and needs just one frame.
  const int beyond = gnSongOffset < 0 ? int(gnSongOffset) : std::max(0, gnSongOffset - gnSongMaxOffset);
  if (!beyond) return ShowSongFrame(nullptr);
  SpringBack(beyond, [](int step) {
    // All three offsets move by the same step and the ring does not turn, so they still agree when
    // the band rests.
    gnSongOffset -= step;
    gnMoveOffset -= step;
    gnUpdateOffset -= step;
    ShowSongFrame(nullptr);
  });
}

void SongViewFling(intptr_t direction, intptr_t speed) {
  FlingRingStrip(Strip(), int(direction), int(speed));
}

// ---- Painting

bool PaintSongColumns(int from, int to) {
  bool painted = false;
  for (int column = from; column < to; ++column) painted |= PaintColumn(column, false);
  return painted;
}

void RepaintSongColumn(int column) { PaintColumn(column, true); }

void RepaintSongs() {
  {
    // The lock ends with this block, because PaintSongColumns takes it again.
    std::lock_guard ring(gViewSongMutex);
    ++look;
  }
  PaintSongColumns(0, kSongColumns);
  PaintSongsAhead(kTowardsStart);
  PaintSongsAhead(kTowardsEnd);
}

int SlotOfSongColumn(int column) {
  std::lock_guard ring(gViewSongMutex);
  return page ? kFirstSlot + Place(column) : 0;
}

void DrawSongFrame(const Hotspot* highlighted) {
  // ShowSongFrame already holds a FrameLock when it calls this, so the same thread must be able to
  // take it twice.
  FrameLock frame;
  if (GFX3D_Object* background = gh3DObject[kBackground]) {
    GFX3D_Object_Move(background, 0, 0, 0, 0);
    GFX3D_Object_Scale(background, 0, 1, 1, 1);
    GFX3D_Object_Rotate(background, 0, 0, 0, 0);
  }
  const KMRect screen{0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Display_Clear3D(ghDisplay, &screen);
  DrawColumns();
  if (highlighted && gpCurClientView) DrawPress(*highlighted);
  // The module stands in front of the first songs, so it is needed only until the band has moved
  // by a whole column.
  if (gnSongOffset < kColumnPitch) DrawSongModule(kLeft - gnSongOffset, kTop);
  Put(151, 114, 545);
  Put(154, 0, 540);
  Put(155, 532, 540);
  DrawDownloadingTip(gnSongOffset);
  if (PageHasKeyboard()) Key3DDrawDisplay();
}

void ShowSongFrame(const Hotspot* highlighted) {
  FrameLock frame;
  DrawSongFrame(highlighted);
  const KMRect screen{0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Display_Show(ghDisplay, &screen);
}

// ---- "2/7"

void DrawViewPageCount() {
  constexpr int kWidth = 111, kHeight = 70, kInStrip = 584 - 532;
  SongListPtr list = SongsOfPage();
  static std::mutex drawing;
  static MemoryDC counter;  // both threads draw it
  std::lock_guard one(drawing);
  if (!gh3DImage[155]) return;
  if (!counter) counter.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!counter) return;
  SetBrushColor(counter.get(), 0);
  FillBox(counter.get(), 0, 0, kWidth, kHeight);
  if (list && list->Size() > 0) {
    // The recommendation takes the first column's place.
    const int perPage = SongsOnScreen(), before = -gnViewSongFirstPageCurDate;
    // Rounded up, with the records before song 0 counted in. If 8 songs fit the screen, 20 songs
    // and 4 places before them give 31 / 8, so 3 pages, and a first record of -4 is page 1.
    const int total = (list->Size() + before + perPage - 1) / perPage;
    const int page = (FirstSongOnScreen() + before) / perPage + 1;
    // The band moves by columns and may reach its end in the middle of a page, so the last
    // position is shown as the last page.
    const int current = OnLastSongPage() ? total : std::clamp(page, 1, total);
    char text[13];
    int length = snprintf(text, sizeof text, "%4d/%-4d", current, total);
    // Languages 0 to 2 share font 1; 3 gives 4 and 4 gives 7.
    const int font = gi8LanguageID < 3 ? 1 : 3 * gi8LanguageID - 5;
    // Centres the text at 8 pixels a character: 9 characters take 72 of 111, so it starts at 19.
    // snprintf returns the full length even when it cuts the text, hence the limit of 12.
    Canvas(counter.get())
        .Write((kWidth - 16 * std::min(length, 12) / 2) / 2, 13, text, {font, 16, 0xff969a9c}, kWidth);
  }
  GFX3D_Image_Update_New(gh3DImage[155], kInStrip, 0, counter.get(), 0, 0, kWidth, kHeight, 0);
}

}  // namespace ktv
