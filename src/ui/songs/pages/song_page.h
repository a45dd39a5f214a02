// What the files of the song pages share: ids, buttons, and the handlers that every song page has.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// A button's class is its command with kSongButtonClass; cells carry their number (from 1) in the bits 12
// to 15.
constexpr uint32_t kSongButtonClass = 0xff000;
enum SongButton : uint32_t {
  kPageBack = 0x01000,
  kPageForward = 0x02000,
  kBack = 0x03000,
  kSpelling = 0x04000,
  kModuleBody = 0x05000,
  kUnfoldModule = 0x06000,
  kFoldModule = 0x07000,
  kDropFilter = 0x08000,
  kHome = 0x09000,
};
enum CellAction : uint32_t { kPreviewSong = 1, kShowScores = 2, kTapSong = 3 };

// A cell's column from the first one on the screen and its song; column -2: the button is no cell.
struct CellPlace {
  int column = -2, row = 0, song = -1;
  explicit operator bool() const { return column >= -1; }
};
CellPlace CellOf(uint32_t command);

// Where the pen went down in a cell, and whether on the button for the whole name. Until the pen is up.
struct CellPress {
  KRPoint inside{-1, -1};
  bool onWholeName = false;
};
extern CellPress gCellPress;

void UpdateSongButtons(WindowRecord& view);  // which of them can be pressed, and where they stand

int NewSongViewDraw(WindowRecord& view, int mode);
void NewSongViewShow(WindowRecord& view, Hotspot* button, int32_t code);
constexpr int32_t kShowCellCorner = 0x4000;  // the whole-name button is pressed
void NewSongViewIdlePro(WindowRecord& view, int copy);

void NewSongViewLBtnDown(WindowRecord& view, uint32_t tick, int x, int y);
void NewSongViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y);
void NewSongViewLBtnUp(WindowRecord& view, uint32_t tick, int x, int y);
uint64_t NewSongViewRecordOf(const WindowRecord& view, const Hotspot& button);

int NewSongViewHandleLBtnUp(WindowRecord& view, uint32_t command);
int LeaveSongPage(WindowRecord& view);  // the way back

}  // namespace ktv
