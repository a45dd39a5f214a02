/*
 * Keeps the previewed song's lyrics in one scrollable sheet, gLyrics, and shows them with a thin
 * scroll thumb. LoadLyrics fills the sheet, and scrolling goes through ScrollBy, which keeps the
 * thumb's length and index in step. The pen moves the text directly; when it lifts in motion,
 * LyricsPenUp posts a draw message for FlingLyrics to carry on. TurnLyricsPage slides by a page of
 * lines instead.
 */
#include "ui/songs/menus/preview_lyrics.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/draw_codes.h"
#include "ktv/net/query.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/text_sheet.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/canvas.h"
#include "ui/window/finger.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnPLScrollBarLength{0}, gnPLScrollBarIndex{0};

namespace {

constexpr int kLines = 14, kTrack = 405;

struct [[gnu::packed]] LyricRecord {
  char text[1020];
};

TextSheet gLyrics(kLines);

Finger gPen;

void PlaceThumb() {
  // A text that fits has no thumb, and nothing to scroll would mean a division by 0 below.
  if (!gLyrics.CanScroll()) return;
  // 28 lines give a thumb of 202 on the track of 405; scrolled half way, it starts at 101.
  const float length = float(kLines) / float(gLyrics.Lines()) * kTrack;
  gnPLScrollBarLength = int(length);
  gnPLScrollBarIndex = int(float(gLyrics.Scrolled()) / float(gLyrics.MostScrolled()) * (kTrack - length));
}

void ScrollBy(int distance) {
  gLyrics.ScrollBy(distance);
  PlaceThumb();
}

void DrawThumb(HDC to, int x, int y) {
  if (ghScrollbarDC && gnPLScrollBarLength > 0)
    KRBitBlt(to, x, y + gnPLScrollBarIndex, 2, gnPLScrollBarLength, ghScrollbarDC, 0, 0);
}

void ShowLyrics(const WindowRecord& menu) {
  const KRRect pane = PlaceOf(menu, kLyricsPlace);
  ClearArea(ghScrMemDC1, pane);
  DrawLyrics(ghScrMemDC1, menu);
  ShowContent(menu, ghScrMemDC1, pane);
}

}  // namespace

void ForgetLyrics() {
  gLyrics.Clear();
  gnPLScrollBarLength = 0;
  gPen = {};
}

void LoadLyrics(WindowRecord& menu, uint32_t mediaId) {
  ForgetLyrics();
  if (mediaId == 0) return;
  const auto answer =
      Query<LyricRecord>(Ask::kVenue, CommandText("LOOKUPLYRICBYMEDIAID MEDIAID:%d\r\n\r\n", int(mediaId)));
  if (answer.empty()) return;
  // The text runs on across the records of 1020 bytes, so they are read as one block up to the
  // first NUL, or whole if there is none.
  std::string_view text(answer[0].text, answer.size() * sizeof(LyricRecord));
  gLyrics.Fill(LinesOf(text.substr(0, text.find('\0'))), kLyricsPlace.right - kLyricsPlace.left, 280);
  PlaceThumb();
}

void DrawLyrics(HDC to, const WindowRecord& menu) {
  const KRRect pane = PlaceOf(menu, kLyricsPlace);
  if (gLyrics.Lines() == 0) {
    Canvas(to).WriteCentred(menu.rcWindow.left + 382, menu.rcWindow.top + 300, "暂无资料~~~~", {});
    return;
  }
  gLyrics.Draw(to, pane);
  if (gLyrics.CanScroll()) DrawThumb(to, pane.left + 560, pane.top);
}

void TurnLyricsPage(const WindowRecord& menu, bool forward) {
  if (menu.dwModuleID != kLyricsPreviewPopUp || !gLyrics.CanScroll()) return;
  StopDrawThread();
  const KRRect pane = PlaceOf(menu, kLyricsPlace);
  auto drawInto = [&](HDC to) {
    ClearArea(to, pane);
    DrawLyrics(to, menu);
  };
  HDC shown = PageContext(kCurrentPage), coming = PageContext(forward ? kNextPage : kPreviousPage);
  drawInto(shown);
  const int before = gLyrics.Scrolled();
  ScrollBy((forward ? kLines : -kLines) * TextSheet::kPitch);
  // At either end the text doesn't move, so there is no page to slide in.
  if (gLyrics.Scrolled() == before) return;
  drawInto(coming);
  const int x = pane.left, y = pane.top, w = 560, h = pane.bottom - pane.top;
  // Going back, the two pages swap places: the coming one is passed first.
  forward ? KM_RIGHTTOLEFT_LYRIC({ghScrMemDC1, shown, x, y, w, h, coming, x, y, w, h})
          : KM_LEFTTORIGHT_LYRIC({ghScrMemDC1, coming, x, y, w, h, shown, x, y, w, h});
  ShowLyrics(menu);
}

// ---- The pen

void LyricsPenDown(const WindowRecord& menu, uint32_t tick, int x, int y) {
  const KRRect pane = PlaceOf(menu, kLyricsPlace);
  if (x <= pane.left || x >= pane.left + 560 || y <= pane.top || y >= pane.bottom) return;
  // Ends a motion that is still running, so that it can't scroll against the pen.
  EndMotions();
  gPen.Press(tick, {x, y});
}

void LyricsPenMove(const WindowRecord& menu, uint32_t tick, int x, int y) {
  if (!gPen.IsDown() || !gLyrics.CanScroll() || gPen.Move(tick, {x, y}, 0) == Finger::kIsLate) return;
  // A pen that moves up by 10 scrolls the text 10 further on.
  ScrollBy(-gPen.Step().y);
  // If another drawing holds the lock this picture is skipped; the scroll is kept, and the next
  // picture shows it.
  if (TryLockGuard drawing(gDrawDCMutex); drawing) ShowLyrics(menu);
}

void LyricsPenUp(int x, int y) {
  const Finger lifted = gPen.Lift({x, y});
  const int way = lifted.LastMove().y;
  if (way == 0) return;
  // Stays set until FlingLyrics clears it, which it does even when the pop-up has changed by then;
  // otherwise the pause would last.
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_PREVIEWLYRICMOVE, way < 0 ? kTowardsEnd : kTowardsStart,
                           std::abs(way));
}

void FlingLyrics(intptr_t direction, intptr_t speed) {
  const WindowRecord* menu = gpCurTopMenu;
  if (menu && ModuleOf(menu) == kLyricsPreviewPopUp &&
      (direction == kTowardsStart || direction == kTowardsEnd)) {
    RunFling(std::max(int(speed), 1), {.cap = 28}, [&](int step) {
      ScrollBy(direction == kTowardsEnd ? step : -step);
      ShowLyrics(*menu);
      return true;
    });
  }
  if (nPauseDrawThread == 1) nPauseDrawThread = 0;
}

// ---- Texts that other windows keep in pages

void KM_PREVIEW_LYRIC_MOVEPAGE(const TwoPages& pages, int shift) {
  if (!gpCurTopMenu) return;
  const KRRect pane = {pages.x, pages.y, pages.x + pages.w, pages.y + pages.h};
  ClearArea(pages.work, pane);
  // With a height of 400, shift -100 shows rows 100 to 399 of first above the top 100 rows of
  // second; shift 100 shows the last 100 rows of second above the top 300 of first.
  const int cut = shift < 0 ? -shift : pages.h - shift;  // first row of the upper page that is seen
  const HDC upper = shift < 0 ? pages.first : pages.second, lower = shift < 0 ? pages.second : pages.first;
  CopyRows(pages.work, pane.top, upper, {pane.left, pane.top + cut, pane.right, pane.bottom});
  CopyRows(pages.work, pane.bottom - cut, lower, {pane.left, pane.top, pane.right, pane.top + cut});
  DrawThumb(pages.work, pane.left + 560, pane.top);
  ShowContent(*gpCurTopMenu, pages.work, pane);
}

}  // namespace ktv
