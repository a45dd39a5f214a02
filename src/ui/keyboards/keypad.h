// Pads of ten digits, and the fields that they type into. Where keys and fields stand is the skin's business.
//
//   DigitField phone = {.most = 11};
//   int RunCommand(WindowRecord& menu, uint32_t command) {
//     const KeypadPress press = ReadKeypad(command);
//     if (press.key == KeypadKey::kOk) LogIn(phone.text);
//     if (phone.Edit(press)) RefreshPopUp(menu);
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace ktv {

struct WindowRecord;

enum class KeypadKey { kOther, kDigit, kBackspace, kOk, kClear };
struct KeypadPress {
  KeypadKey key = KeypadKey::kOther;
  int digit = 0;
};

// In the skins of pop-ups the keys count on from the id of the 0, in bits 20 to 23.
constexpr uint32_t kKeypadZero = 0x65000000, kLoginZero = 0x66000000, kKeypadClose = 0x60100000;
KeypadPress ReadKeypad(uint32_t command, uint32_t zero = kKeypadZero);

// Each tap on these counts (WindowSlots::Counts).
constexpr bool IsTyped(KeypadPress press) {
  return press.key == KeypadKey::kDigit || press.key == KeypadKey::kBackspace;
}
template <uint32_t zero = kKeypadZero>
bool CountsOnKeypad(const WindowRecord&, uint32_t command) {
  return IsTyped(ReadKeypad(command, zero));
}

struct DigitField {
  std::string text = {};
  size_t most = 4;                  // digits
  std::optional<int> highest = {};  // of a number, which has no zeros in front and stops there; else a code
  bool isSecret = false;
  bool isOffer = false;  // the first digit replaces the text

  static DigitField Number(int offered, int highest = 9999);

  bool Edit(KeypadPress press);  // false: no digit, backspace or clear, or there is no room for the digit
  int Value() const;
  std::string Shown(bool withCaret = false) const;
};

}  // namespace ktv
