/*
 * Turns key ids into presses and applies them to a field's text, within its length and highest
 * number.
 */
#include "ui/keyboards/keypad.h"

#include <algorithm>
#include <cstdlib>

namespace ktv {

KeypadPress ReadKeypad(uint32_t command, uint32_t zero) {
  constexpr uint32_t kPlace = 0x00F00000;
  constexpr KeypadKey kBehindDigits[] = {KeypadKey::kBackspace, KeypadKey::kOk, KeypadKey::kClear};
  const size_t place = (command & kPlace) >> 20;
  // With the 0 at 0x65000000, 0x65700000 is the 7 and 0x65A00000 the backspace. Places 13 to 15
  // and foreign ids give kOther.
  if ((command & ~kPlace) != zero || place >= 10 + std::size(kBehindDigits)) return {};
  return place < 10 ? KeypadPress{KeypadKey::kDigit, int(place)} : KeypadPress{kBehindDigits[place - 10]};
}

DigitField DigitField::Number(int offered, int highest) {
  return {.text = std::to_string(offered), .highest = highest, .isOffer = true};
}

bool DigitField::Edit(KeypadPress press) {
  switch (press.key) {
    case KeypadKey::kDigit:
      if (text.size() >= most) return false;
      if (isOffer) text.clear();
      text += char('0' + press.digit);
      // The way through the number drops leading zeros: "0" and 5 give "5". With highest 500, "99"
      // and 9 give "500".
      if (highest) text = std::to_string(std::min(Value(), *highest));
      break;
    case KeypadKey::kBackspace:
      if (!text.empty()) text.pop_back();
      break;
    case KeypadKey::kClear:
      text = highest ? "0" : "";
      break;
    default:
      return false;
  }
  isOffer = false;
  return true;
}

// Empty text counts as 0.
int DigitField::Value() const { return atoi(text.c_str()); }

std::string DigitField::Shown(bool withCaret) const {
  return (isSecret ? std::string(text.size(), '*') : text) + (withCaret ? "|" : "");
}

}  // namespace ktv
