// The caption bar: one line of text that runs over the video.
#pragma once

#include <cstdint>
#include <string_view>

namespace ktv {

enum CaptionKind : int {
  kCaptionMessage = 1,       // runs `count` times, after the texts before it
  kCaptionForThoseGone = 2,  // likewise, until the next party comes
  kCaptionPlaying = 4,       // what plays now: comes before waiting messages
  kCaptionEnd = 8,           // ends the running text; waiting messages stay
};

// language 0 Chinese, 1 Japanese, 2 Korean, else that of the interface. The suffix, which may be null,
// follows in a colour of its own. Colours are 0xBBGGRR; -1, 0, 200, 241 and 244 mean the usual one. Does
// nothing while the bar does not run, which it does on the main box only.
int SetOsdShowWord(const char* text, int kind, int count, int language, const char* suffix = nullptr,
                   int suffixColour = 0, int colour = 0);

// A line of the playing song that stands in the bar for some time, before waiting messages.
void ShowCaptionLine(std::string_view text, int milliseconds);

void ClearCaptions();              // the party has gone: only what the playing song says stays
void ClearCaptionsForThoseGone();  // the next one comes

void CreateOsdInfo();   // the bar's place, by the TV's mode
int BelowCaptionBar();  // the first free line of the TV
void NewOsdThread();    // starts the bar

int64_t LastCaptionTime();  // dwOsdTickCount: second of the last text, 0 none
bool CaptionBarRuns();      // not on a client box

}  // namespace ktv
