#include "ui/keyboards/filter_keys.h"

#include <algorithm>
#include <iterator>

#include "ui/keyboards/handwriting.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

const FilterKeys kFilterKeys[kKeyboardKinds] = {
    {KEYBOARD_PINYIN, 0x71100001, "拼音", 0x66100000, 0x100000, 26, 0},
    {KEYBOARD_HANDWRITE, 0x71100002, "手写", 0, 1, 0, 0},
    {KEYBOARD_STROKE, 0x71100003, "笔画", 0xf0501000, 0x1000, 5, 131},
    {KEYBOARD_LENGTH, 0x71100004, "字数", 0xf0901000, 0x1000, 10, 18},
    {KEYBOARD_LANGUAGE, 0x71100005, "语言", 0xf1101000, 0x1000, 7, 31},
    {KEYBOARD_KOREAN, 0x71100006, "韩语", 0x63000000, 0x100000, 33, 0},
    {KEYBOARD_JAPANESE, 0x71100007, "日语", 0x74000000, 0x100000, 50, 0},
};

const FilterKeys& KeysOf(int kind) {
  auto found = std::find_if(std::begin(kFilterKeys), std::end(kFilterKeys),
                            [&](const FilterKeys& keys) { return keys.kind == kind; });
  return found == std::end(kFilterKeys) ? kFilterKeys[0] : *found;
}

const FilterKeys* KeysOfTab(uint32_t command) {
  auto found = std::find_if(std::begin(kFilterKeys), std::end(kFilterKeys),
                            [&](const FilterKeys& keys) { return keys.tab == command; });
  return found == std::end(kFilterKeys) ? nullptr : &*found;
}

int KeyNumber(const FilterKeys& keyboard, uint32_t command) {
  const uint32_t distance = command - keyboard.first;
  return command >= keyboard.first && distance % keyboard.step == 0 &&
                 distance / keyboard.step < uint32_t(keyboard.keys)
             ? int(distance / keyboard.step)
             : -1;
}

// A stroke by hand may be a dot. A length or a language is chosen once.
bool IsTyped(int kind, uint32_t command) {
  if (command == kBackspaceKey || command == kStrokeBackspaceKey || command == kWritingBackspace) return true;
  if (kind == KEYBOARD_HANDWRITE) return !command || command == kFirstPad || command == kSecondPad;
  const FilterKeys& keyboard = KeysOf(kind);
  return (keyboard.AreLetters() || kind == KEYBOARD_STROKE) && KeyNumber(keyboard, command) >= 0;
}

// ---- Texts

std::string LetterCaption(int kind, int key) {
  if (kind == KEYBOARD_KOREAN) return std::string("#7#") + gnKoreanChar[key] + "#0#";
  if (kind == KEYBOARD_JAPANESE) return std::string("#5#") + gnJapaneseChar[key] + "#0#";
  return std::string(1, char('A' + key));
}

std::string TypedText(int kind, const PageStackRecord& filter) {
  std::string text;
  switch (kind) {
    case KEYBOARD_STROKE:
      for (char stroke : TypedStrokes(filter)) text += UserText(82 + stroke);
      return text;
    case KEYBOARD_LENGTH:
      return filter.wNameLength ? UserText(17 + filter.wNameLength) : "";
    case KEYBOARD_LANGUAGE:
      return filter.nLanguageID ? UserText(29 + filter.nLanguageID) : "";
  }
  return LastLetters(filter, std::string::npos);
}

std::string LastLetters(const PageStackRecord& filter, size_t most) {
  const int kind = LanguageOfKeyboard(filter.keyboard) ? filter.keyboard : int(KEYBOARD_PINYIN);
  const std::string codes = TypedCodes(filter);
  std::string text;
  for (char code : codes.substr(codes.size() - std::min(codes.size(), most))) {
    const int key = uint8_t(code) - 65;
    if (key >= 0 && key < KeysOf(kind).keys) text += LetterCaption(kind, key);
  }
  return text;
}

// ---- Commands

void AskPageAgain(WindowRecord& view, int32_t show) {
  view.Initialize();
  view.Draw(view.dwModuleID == MODULE_CLIENTVIEW_ACTORSELVIEW);
  view.Show(nullptr, show);
}

bool EditWriting(WritingDesk& desk, uint32_t command) {
  const int number = int(command & 15) - 1;
  switch (command & ~15u) {
    case kWrittenCharacter:
      desk.Select(number);
      return false;
    case kCandidateKey:
      return desk.Choose(number);
    case kWritingBackspace:
      if (desk.IsBusy()) return false;
      desk.DeleteLast();
      return true;
    case kWritingClear:
      if (desk.IsBusy()) return false;
      desk.Clear();
      return true;
  }
  return false;
}

}  // namespace ktv
