// Texts as they look, and what of them fits a line, which is measured by what is drawn and by nothing else.
// Pages write through ui/window/canvas.h, the TV through osd/drawing.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/krrect.h"
#include "widget/krdc.h"

namespace ktv {

struct TextFace {
  enum Way { kByCharacter, kLaidOut, kBordered, kOutlined };  // the families of text.h and osd_text.h
  Way way = kByCharacter;
  int font = 0;  // font index
  int size = 16;
  uint32_t colour = 0xFFFFFFFF, outline = 0xFF000000;
  // "#5#" in the text goes on in font 5. Without this it is what a guest or a server wrote.
  bool hasSwitches = false;
  bool isRoomy = false;  // it is cut as if letters took two thirds of the size
};

// Keeps the context that drawing and measuring take. Not with CritSec_DrawString held.
class TextWriter {
 public:
  TextWriter() : context_(KRHDC_CompatibleCreate(nullptr)) {}

  // From the place's top left corner. Soft edges replace what is below: draw into an empty context, and lay
  // it over. Where there is room for several lines, those that go by character or are laid out wrap.
  void Draw(HDC to, KRRect place, std::string_view text, const TextFace& face);

  void DrawTurned(HDC to, const KRRect& place, std::string_view text, const TextFace& face, int degrees);

  int Width(std::string_view text, const TextFace& face);
  std::string_view Fit(std::string_view text, const TextFace& face, int width);   // whole characters
  std::string Shortened(std::string_view text, const TextFace& face, int width);  // with ".." where it is cut

 private:
  bool Use(const TextFace& face);

  HeapBlock<KRHDC> context_;  // it owns nothing else
};

}  // namespace ktv
