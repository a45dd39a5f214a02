// The pop-ups in which a number is typed for drinks. Whoever asks says what OK does, and closes the pop-up
// when he has what he needs; a message opens over it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/keyboards/keypad.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

constexpr Shadows kKeypadShadows = {82, 90, 90, 82};

struct NumberQuestion {
  std::string caption = {};  // empty: the skin's own, for a card where the field is no number
  DigitField field = {};
  std::function<void(DigitField&)> ok = {};  // what it leaves in the field stays for the next try
};
void AskNumber(NumberQuestion question);
void AskNumberOverPopUp(int menu, NumberQuestion question);  // kDrinkDigitMenu or kDrinkChangeDiscountMenu

struct QuantityQuestion {
  std::string name = {}, unit = {};
  DigitField field = {};
  std::vector<std::string> tastes = {};
  std::string taste = {};                                               // that which it has so far
  std::function<void(int quantity, const std::string& taste)> ok = {};  // no taste: none was chosen now
};
void AskQuantity(QuantityQuestion question);

constexpr uint32_t kFirstTaste = 0xF2F00001, kPreviousTastes = 0xF2F01001, kNextTastes = 0xF2F01002;
constexpr bool IsTasteKey(uint32_t key) { return key - kFirstTaste < 8; }
constexpr TextStyle TasteStyle(bool isChosen) { return {.colour = isChosen ? 0xFFFFFFFF : 0xFF728084}; }

// The mark that empties a field; it has two frames.
void DrawClearMark(HDC to, KRPoint at, int frame);
void DrawInputBox(HDC to, KRPoint at, int kind);  // around the field that takes the digits

}  // namespace ktv
