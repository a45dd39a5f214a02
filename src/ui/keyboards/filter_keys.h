// The keys that narrow a list, alike on the page's own keyboard and on those in pop-ups.
#pragma once

#include <cstdint>
#include <string>

#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"

namespace ktv {

// `keys` of them from the command `first` on, `step` apart.
struct FilterKeys {
  int kind;  // KeyboardKind
  uint32_t tab;
  const char* caption;
  uint32_t first, step;
  int keys;
  int textNumber;  // of the first key's caption; 0: letters

  bool AreLetters() const { return kind & (KEYBOARD_PINYIN | KEYBOARD_KOREAN | KEYBOARD_JAPANESE); }
};
constexpr int kKeyboardKinds = 7;
extern const FilterKeys kFilterKeys[kKeyboardKinds];  // in the order of their tabs

enum FilterCommand : uint32_t {
  kBackspaceKey = 0x61200000,
  kClearKey = 0x61300000,
  kStrokeBackspaceKey = 0xf0506000,
  kStrokeClearKey = 0xf0507000,
  // Writing by hand: numbers from 1 in the lowest bits
  kWrittenCharacter = 0xf0a01000,
  kCandidateKey = 0xf0a02000,
  kFirstPad = 0xf0a04001,
  kSecondPad = 0xf0a04002,
  kWritingBackspace = 0xf0a05000,
  kWritingClear = 0xf0a06000,
};
constexpr int kWrittenCharacters = 5, kOfferedCandidates = 6;

const FilterKeys& KeysOf(int kind);                              // the letters for an unknown one
const FilterKeys* KeysOfTab(uint32_t command);                   // null: not a tab
int KeyNumber(const FilterKeys& keyboard, uint32_t command);     // -1: not on this keyboard
bool IsTyped(int kind, uint32_t command);                        // each tap counts (WindowSlots::Counts)
std::string LetterCaption(int kind, int key);                    // with the font that has it
std::string TypedText(int kind, const PageStackRecord& filter);  // what the keyboard's line shows
std::string LastLetters(const PageStackRecord& filter, size_t most);

void AskPageAgain(WindowRecord& view, int32_t show);  // the page lists what the filter leaves

class WritingDesk;
// What the keys around a pad do: true when the text is another one.
bool EditWriting(WritingDesk& desk, uint32_t command);

}  // namespace ktv
