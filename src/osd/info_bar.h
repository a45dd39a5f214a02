// The information bar: a quiet line at the foot of the TV, on every box.
#pragma once

#include <string_view>

namespace ktv {

// What is to be shown; the last text wins. Each also takes back a pause.
void SetInfoBarMessage(std::string_view text);
void SetInfoBarCaption(std::string_view text,
                       int language);           // not over a message that must not be interrupted
void SetInfoBarClientHint();                    // only while nothing else shows
void ClearInfoBar();                            // the room was closed or cleaned
void SetInfoBarWelcome(std::string_view text);  // the idle line

void ShowInfoText(int number);  // SetInfoBarMessage with a text of the interface

// The bar hides while it is paused. They give their argument back.
int PauseADBarThreads(int value = 0);
int ResumeADBarThreads(int value = 0);
void ResetInfoBarPause();

// Recording control tells the room what it does.
void RecordingMedia();
void RecordPlayingMedia();
void StopRecordingMedia();

void ADBarThread();  // starts the bar

}  // namespace ktv
