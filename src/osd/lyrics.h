// Lyrics over the video, for songs whose picture does not carry them.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "device/box.h"
#include "ktv/song_name.h"

namespace ktv {

struct LyricWord {
  int32_t time;   // milliseconds from the song's start
  size_t length;  // bytes of the line's text up to the word's end
};
struct LyricLine {
  int32_t time;
  std::string text;
  std::vector<LyricWord> words;  // empty: the line has one time only
  Script script = Script::kChinese;
};
struct Lyric {
  std::string title, singers;
  std::vector<LyricLine> lines;  // by time
};

// Timed text, "[01:02.50]line" or with "<01:02.50>" before words; GBK, or UTF-8 with its mark. No lines: it
// is something else.
Lyric LyricParse(std::span<const char> bytes);

// A song begins. Without a file its lyrics come with the song or from the venue.
void KRSetLyricForSongNum(const char* serial, const SongName& song, const char* singers, const char* file);

extern SharedInt gnUseChangeLyricFlg;  // 1: the guest wants the transliterated line

int32_t PlayedMs();  // of the song

void StartLyricThread();
bool AreLyricsShown();  // false soon after gnIsVideoStart went to 0: the song's end waits for it

}  // namespace ktv
