/*
 * Types keys from a table into digit fields and checks the limits, leading zeros, erasing and
 * hidden digits.
 */
#include "ui/keyboards/keypad.h"

#include <gtest/gtest.h>

namespace ktv {
namespace {

TEST(Keypad, FieldsTakeWhatTheyHaveRoomFor) {
  const struct {
    DigitField field;
    std::string keys;  // a: backspace, c: clear
    const char* shown;
  } kCases[] = {
      {DigitField::Number(1), "35", "35"},
      {DigitField::Number(1), "123456", "1234"},
      {DigitField::Number(5), "c007", "7"},
      {DigitField::Number(0, 12), "99", "12"},
      {{.most = 3}, "0012", "001"},
      {{.most = 3}, "1aaa2", "2"},
      {{.most = 16, .isSecret = true}, "1234a", "***"},
  };
  for (auto [field, keys, shown] : kCases) {
    // Each character is read as a hex digit and shifted by 20 bits, so 'a' is key 10 and 'c' key
    // 12.
    for (char key : keys)
      field.Edit(ReadKeypad(kKeypadZero + (std::stoul(std::string(1, key), nullptr, 16) << 20)));
    EXPECT_EQ(field.Shown(), shown) << keys;
  }
}

}  // namespace
}  // namespace ktv
