// The pop-up with the room's songs: those that wait, those that were sung, and the playing video in a small
// window.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "device/lock.h"
#include "ui/window/window.h"

namespace ktv {

constexpr int32_t kShowTopBand = 70;     // while the video plays below it
constexpr int32_t kShowFullScreen = 55;  // also what lay around the pop-up

void SelectedTopmenuCreate(WindowRecord& menu);
void SelectedTopmenuInitHst(WindowRecord& menu);  // when its skin is there: the button that shuffles

// Opens the pop-up, or closes it when it is open: what the playback bar's button does. Pop-ups in which a
// guest pays stay.
void ToggleSelectedSongs();

void ForgetSelectedTab();  // where the pop-up would come back

void ShowVideoThroughPopUp();  // its tab with the video, after the page below it was drawn

// Whoever opens or closes the pop-up beside its own commands only tries it.
extern CriticalSection gDrawDCMutexForMovieMsgBox;

// The film's progress bar, 500 pixels wide
extern SharedInt gnMovieProgressBarOffset, gnMovieMoveViewTime, gnSMMovieJumpTime;

}  // namespace ktv
