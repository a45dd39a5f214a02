// Bytes of both kinds of reader become card numbers.
#include "ktv/devices/card_reader.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace ktv {
namespace {

using namespace std::string_literals;

TEST(CardFrames, GiveTheirNumbersAndNothingForNoise) {
  // A proximity frame is ten characters and an end byte, which may be any: X will do. So ten
  // digits alone give nothing, and zero bytes after 1234 are left off. The digits form ends at a
  // control byte and keeps ten digits at most. A stripe needs its closing 0x03.
  const struct {
    CardForm form;
    std::string bytes;
    std::vector<std::string> numbers;
  } cases[] = {
      {CardForm::kProximity, "0123456789", {}},
      {CardForm::kProximity, "0123456789X9876543210\r", {"0123456789", "9876543210"}},
      {CardForm::kProximity, "1234\0\0\0\0\0\0\r"s, {"1234"}},
      {CardForm::kProximity, std::string(11, '\xff') + std::string(11, 0) + "0000001234\r", {"0000001234"}},
      {CardForm::kProximityDigits, "\r1234\r\n56\x03", {"1234", "56"}},
      {CardForm::kProximityDigits, "01234567891\r", {"0123456789"}},
      {CardForm::kStripe, "9?\xff\x02;12345678?\r\x03", {"12345678"}},
      {CardForm::kStripe, "\x02;1234567890?\r", {}},
      {CardForm::kStripe, "\x02;1234567890?\r\x03\x02;87654321?\r\x03", {"1234567890", "87654321"}},
  };
  for (const auto& c : cases) {
    // A new reader for each case, so that no half frame is carried over.
    CardFrames frames(c.form);
    std::vector<std::string> numbers;
    // Take returns a number with the byte that completes it, so one stream can give several.
    for (char byte : c.bytes)
      if (const auto number = frames.Take(byte)) numbers.push_back(*number);
    EXPECT_EQ(numbers, c.numbers) << c.bytes;
  }
}

}  // namespace
}  // namespace ktv
