// Writes the texts of a window into one of its contexts.
//
//   Canvas canvas(ghScrMemDC2);
//   int end = canvas.Write(x, y, song.szSongName, {.size = 24});
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ktv/song_name.h"
#include "widget/krdc.h"
#include "widget/text_line.h"

namespace ktv {

struct TextStyle {
  int font = 0;  // font index; a song's name brings the font of its script
  int size = 16;
  uint32_t colour = 0xFFFFFFFF;
  bool laidOut = false;  // by the glyphs' own advances, over two lines where the box has room
  bool isRoomy = false;  // it is cut as if letters took two thirds of the size
};

// The face of a song's name: the upper four bits of its media type tell its script. Size class 0 to 2.
constexpr int SongFont(uint8_t mediaType, int sizeClass) { return FontOf(ScriptOf(mediaType), sizeClass); }

int LanguageFont(int sizeClass);  // the face of the interface's language
// The venue's colour for what should catch the eye.
uint32_t HighlightColour();

std::string Shorten(std::string_view text, size_t bytes);  // with ".." where something had to go
// The first line of a text, not broken within a word when it holds more than one.
std::string_view WholeWords(std::string_view line, std::string_view text);

class Canvas {
 public:
  explicit Canvas(HDC to);
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  // One line, cut at `right`. Returns the x behind the whole text: what is cut ends beyond `right`.
  int Write(int x, int y, const Words& words, const TextStyle& style, int right = 1280);
  void WriteRight(int right, int y, const Words& words, const TextStyle& style);  // ends at `right`
  void WriteCentred(int middle, int y, const Words& words, const TextStyle& style);
  // Smaller where it takes more than `width`, and only then cut
  void WriteNarrow(int middle, int y, std::string_view text, TextStyle style, int width, int smallest = 12);
  void WriteIn(const KRRect& box, const Words& words, const TextStyle& style);  // wraps in the box

  int Width(const Words& words, const TextStyle& style);
  std::string_view Fit(std::string_view text, const TextStyle& style, int width);   // what has room
  std::string Shortened(std::string_view text, const TextStyle& style, int width);  // that, with ".." if cut
  SongName Shortened(const SongName& name, const TextStyle& style, int width);
  // So many bytes, as a layout counts in Chinese, and ".." behind what is longer. Narrow letters go on as far
  // as Chinese would.
  std::string Limited(std::string_view text, const TextStyle& style, size_t bytes);
  SongName Limited(const SongName& name, const TextStyle& style, size_t bytes);

 private:
  HDC to_;
  TextWriter writer_;
  MemoryDC sheet_;  // where a text is drawn before it is laid over the rest
};

}  // namespace ktv
