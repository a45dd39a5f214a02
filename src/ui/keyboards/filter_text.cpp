// A filter in words, for the line below the list, and in bits, for the statistics.
#include <iterator>

#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

std::string FilterItem(int label, std::string_view value) {
  return std::string(UserText(label)) + ":" + std::string(value) + " ";
}

// Letters of the Korean and the Japanese keyboard are shown as they look on their keys.
static std::string LettersAsTyped(const WindowRecord& view, const PageStackRecord& filter) {
  const bool korean = filter.keyboard == KEYBOARD_KOREAN;
  if (!korean && filter.keyboard != KEYBOARD_JAPANESE) {
    const bool own = view.dwModuleID >= kUserShowPage;
    return own ? TypedCodes(filter) : LettersText(filter, view.dwModuleID != kThemeSongsPage);
  }
  std::string text = korean ? "#7#" : "#5#";
  for (char code : TypedCodes(filter)) {
    const size_t key = size_t(uint8_t(code)) - 65;
    if (key < (korean ? std::size(gnKoreanChar) : std::size(gnJapaneseChar)))
      text += korean ? gnKoreanChar[key] : gnJapaneseChar[key];
  }
  return text + "#0#";
}

std::string LengthItem(const PageStackRecord& filter) {
  const int length = filter.wNameLength & 255;
  return length ? FilterItem(17, UserText(17 + length)) : "";
}

std::string FilterSummary(const WindowRecord& view, const PageStackRecord& filter) {
  std::string text = LengthItem(filter);
  if (filter.ullSpell1 && gi8LanguageID != 1) text += FilterItem(13, LettersAsTyped(view, filter));
  if (std::string strokes = TypedStrokes(filter); !strokes.empty()) {
    std::string names;
    for (char stroke : strokes) names += UserText(82 + stroke);
    text += FilterItem(278, names);
  }
  if (filter.nLanguageID) text += FilterItem(30, UserText(29 + filter.nLanguageID));
  return text;
}

int SearchFlags(const PageStackRecord& filter) {
  return (filter.ullSpell1 || filter.ullSpell2 ? 0x02 : 0) | (filter.ullHeadStroke ? 0x08 : 0) |
         (filter.nLanguageID > 0 ? 0x10 : 0) | (filter.wNameLength ? 0x20 : 0) |
         (&filter == &ActorPage && filter.nSelectID > 0 ? 0x40 : 0);
}

}  // namespace ktv
