// sources: src/osd/lyric_file.cpp src/device/gbk.cpp src/device/code_pages.cpp
// Lyrics of song packages, the venue and guests' phones.
#include <cstdint>
#include <cstdlib>

#include "osd/lyrics.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ktv::Lyric lyric = ktv::LyricParse({reinterpret_cast<const char*>(data), size});
  for (size_t n = 0; n < lyric.lines.size(); ++n) {
    const ktv::LyricLine& line = lyric.lines[n];
    if (line.time < 0 || (n > 0 && line.time < lyric.lines[n - 1].time)) std::abort();
    for (const ktv::LyricWord& word : line.words) {
      if (word.length > line.text.size()) std::abort();
    }
  }
  return 0;
}
