// Keys that a card reader types, between those of a person.
#include "app/keys.h"

#include <gtest/gtest.h>

#include <string>

namespace ktv {
namespace {

TEST(TypedCards, AreToldFromKeysByTheirPace) {
  struct Case {
    const char* typed;
    uint32_t gapMs;
    const char *card, *keys;
  };
  for (const Case& c : {Case{"12345678\r", 2, "12345678", ""},
                        {"12345678\r", 240, "12345678", ""},  // the slowest reader
                        {"12345678\r", 1000, "", "12345678\r"},
                        {"1234567890", 2, "1234567890", ""},
                        {"1234567890", 200, "1234567890", ""},
                        {"1234567890\r", 2, "1234567890", "\r"},
                        {"123456789\r", 2, "123456789\r", ""},
                        {"1234567\r", 2, "", "1234567\r"},
                        {"12\r12345678\r", 2, "12345678", "12\r"},
                        {"3333333333", 2, "3333333333", ""},
                        {"3333333333", 120, "", "3333333333"},  // louder
                        {"33333343434333333333", 120, "", "33333343434333333333"},
                        {"0000000001", 120, "0000000001", ""},  // no keys of the keypad
                        {"335", 150, "", ""}}) {
    TypedCard reader;
    std::string card, keys;
    uint32_t tick = 0u - 300;  // it wraps
    for (const char* at = c.typed; *at; ++at, tick += c.gapMs) {
      const auto found = reader.Type(*at, tick);
      card += found.card;
      keys += found.keys;
    }
    EXPECT_EQ(card, c.card) << c.typed << " " << c.gapMs;
    EXPECT_EQ(keys, c.keys) << c.typed << " " << c.gapMs;
  }
}

TEST(TypedCards, LeaveWhatAPersonHasTyped) {
  TypedCard reader;
  for (uint32_t tick = 100; char digit : {'3', '3', '5'}) EXPECT_EQ(reader.Type(digit, tick += 150).card, "");
  EXPECT_EQ(reader.TakeRest(), "335");
  EXPECT_EQ(reader.TakeRest(), "");
}

}  // namespace
}  // namespace ktv
