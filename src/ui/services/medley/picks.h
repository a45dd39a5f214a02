// The panel at the left of the medley's page: six places for the chosen songs, and the button that makes the
// medley. The songs stay when the page is left. Message thread.
#pragma once

#include <cstdint>

#include "platform/board.h"
#include "ui/services/medley/songs.h"
#include "ui/window/window.h"

namespace ktv {

constexpr int kFewestPicks = 3, kMostPicks = 6;
constexpr uint32_t kFirstPlaceCommand = 0x11305000, kFirstDeleteCommand = 0x11315000,
                   kMakeCommand = 0x11307000;
constexpr int kPicksSlot = 112;
constexpr KMRect kPicksPanel = {40, 206, 318, 310};

int PickCount();
bool AddPick(const ChuanShaoSong& song);  // false: the queue refuses it
void DeletePick(int n);
void QueuePicks();  // as one medley

KRPoint MiddleOfPlace(int n);  // where a song flies to
void AddPickButtons(WindowRecord& view);
void DrawPicks(HDC to);                              // over the buttons
void DrawDeleteSign(HDC to, int n, bool isPressed);  // on the corner of its photo
void UploadPicks();                                  // from ghScrWithOutBGMemDC

}  // namespace ktv
