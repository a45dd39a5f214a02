// The text of a song's lyrics in the preview pop-up: scrolled by the pen, it goes on a little after it.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

constexpr KRRect kLyricsPlace = {102, 172, 702, 557};  // in the pop-up

void LoadLyrics(WindowRecord& menu, uint32_t mediaId);  // 0: there are none; scrolls to their beginning
void DrawLyrics(HDC to, const WindowRecord& menu);
void ForgetLyrics();
void TurnLyricsPage(const WindowRecord& menu, bool forward);

void LyricsPenDown(const WindowRecord& menu, uint32_t tick, int x, int y);
void LyricsPenMove(const WindowRecord& menu, uint32_t tick, int x, int y);
void LyricsPenUp(int x, int y);

}  // namespace ktv
