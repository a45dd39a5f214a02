// What the windows show again when something has changed elsewhere. The module of each window fills its
// function in.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

struct WindowRecord;

// The playback bar at the bottom. Its buttons say what they change before it is drawn.
enum BarChange : uint64_t { kBarPause = 1, kBarMute = 2, kBarVocal = 4 };
constexpr uint64_t kBarKeptByPause = 0xFFE7;
extern std::atomic<uint64_t> gPlaybackBarChanges;
void RefreshPlaybackBar();  // not over the survey
void RestartPlaybackBar();  // reads the state anew first, with the first page's animation paused
void PressPlaybackBar(uint32_t command);  // as if the guest had

void RefreshSelectedSongs();               // the pop-up with the queue, when it is open
void RefreshTuneBoard();                   // likewise
void RefreshLightBoard();                  // likewise
void RefreshBroadcastPage();               // the page of channels and the broadcast volume page, likewise
void RefreshCurrentView();                 // a playback has ended: its page shows that
void RefreshRecordings(bool listChanged);  // the room's recordings, after a recording command
void ShowVideoThroughPopUp();              // the selected songs' video tab, after the page below it was drawn
void RefreshAfterReplay();
void RefreshPlayingSong();    // the playing song's name on every panel
void RefreshTopPanel();       // at the top right
void RefreshPhoneMessages();  // their number on the first page, and the message centre

// Channel and film that the movie-and-broadcast view previews, 0 none.
extern SharedInt gSelItemForBrodcastPre, gSelItemForMoviePre;

void SetTopLibDrawType();  // the charts: with or without scores

void CloseSecondaryPopUp();
void ClosePopUps();                          // that one and the one below it
bool PaymentIsOpen();                        // a pop-up in which a guest pays
bool InThisViewsDoNothingBreakNow(int ask);  // a view that the song must not change under

}  // namespace ktv
