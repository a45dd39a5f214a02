// What a guest has narrowed a list of songs or singers to. The page asks the venue by it. It begins empty
// with each page, or as the guest had left it when he comes back; its fields are changed here alone.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ui/keyboards/page_keyboard.h"
#include "ui/window/window.h"

namespace ktv {

struct PageStackRecord {
  uint16_t wNameLength = 0;  // characters of the name, 0 any
  // One code a byte, the newest in the lowest: letters (1 to 8 and 9 to 16) are a key's number on its
  // keyboard and 65, so 65 to 90 are A to Z; strokes are 1 to 15, five at most.
  uint64_t ullSpell1 = 0, ullSpell2 = 0;
  uint64_t ullHeadStroke = 0;
  uint8_t btStrokeNum = 0;
  uint8_t bKeep = 0;       // in force: the list is narrowed by it
  int32_t nSelectID = 0;   // whose songs are listed: the singer (ActorPage) or the theme (PageStack)
  int32_t nSubTypeID = 0;  // the theme's tab
  int32_t nTypeID = 0, nLanguageID = 0;
  int keyboard = KEYBOARD_PINYIN;  // KeyboardKind used last; what letters the codes are depends on it

  void AddLetter(uint8_t code);  // nothing when 16 are typed
  bool RemoveLetter();           // false: there was none
  uint64_t DropLetters();        // all; gives the first eight
  void AddStroke(uint8_t code);  // nothing when there are five
  void DropLength() { wNameLength = 0; }
  void SetLanguage(int language) { nLanguageID = language; }
  void SetTheme(int theme, int tab) { nSelectID = theme, nSubTypeID = tab; }
  void TakeEffect() { bKeep = 1; }
  bool HasFilter() const {
    return wNameLength || ullSpell1 || ullHeadStroke || btStrokeNum || nTypeID || nLanguageID;
  }
  void Drop();            // whose songs are listed stays
  void DropForWritten();  // a handwritten text is searched for instead; the length of names still counts
  // Before the list is asked for anew: a language that a keyboard has set, but no key was tapped on, goes.
  void Settle() {
    if (!bKeep) Drop();
  }
};

extern PageStackRecord PageStack, ActorPage;
PageStackRecord& FilterOf(const WindowRecord* view);  // ActorPage for the songs of a singer, else PageStack

int LanguageOfKeyboard(int kind);  // Korean 7, Japanese 6, else 0
// The language follows the keyboard; letters of another script go. True: the list is to be asked for again.
bool UseKeyboard(int kind, PageStackRecord& filter);
bool EditFilter(int kind, uint32_t command, PageStackRecord& filter);  // false: the key changes nothing

extern char szHandWriteMsg[128];  // handwritten text that the list is filtered by

// Letters of the Korean and the Japanese keyboard: two bytes for the fonts "#7#" and "#5#".
extern const char gnKoreanChar[33][3];
extern const char gnJapaneseChar[50][3];

// The codes as typed, oldest first.
std::string TypedCodes(const PageStackRecord& filter);
std::string TypedStrokes(const PageStackRecord& filter);  // as digits, ten is 0

// For a request: "NULL" when nothing is typed. Codes past Z among the first eight become digits and signs.
std::string LettersText(const PageStackRecord& filter, bool signs = true);
std::string StrokesText(const PageStackRecord& filter);

// For the line below the list: "label:value ", and what the filter holds.
std::string FilterItem(int label, std::string_view value);
std::string LengthItem(const PageStackRecord& filter);
std::string FilterSummary(const WindowRecord& view, const PageStackRecord& filter);

int SearchFlags(const PageStackRecord& filter);  // how the list was searched: gnSearchID

// Which letters still lead to songs of this page: bit n for code 65 + n. `language` is that of the Korean or
// the Japanese keyboard, 0 of any other.
uint64_t SelectableLetters(const WindowRecord& view, int language);

}  // namespace ktv
