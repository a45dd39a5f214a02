// Keys that a card reader types, between those of a person.
#include "app/keys.h"

#include <gtest/gtest.h>

#include <string>

namespace ktv {
namespace {

TEST(TypedCards, AreEightDigitsAndEnterOrTenCharacters) {
  struct Case {
    const char* typed;
    int secondsEach;
    const char* card;
  };
  for (const Case& c : {Case{"12345678\r", 0, "12345678"},
                        {"1234567890", 0, "1234567890"},
                        {"1234567890\r", 0, "1234567890"},
                        {"123456789\r", 0, "123456789\r"},
                        {"1234567\r", 0, ""},
                        {"12345678\r", 1, ""},
                        {"12\r12345678\r", 0, "12345678"}}) {
    TypedCard reader;
    std::string card;
    int64_t second = 100;
    for (const char* at = c.typed; *at; ++at, second += c.secondsEach) card += reader.Type(*at, second);
    EXPECT_EQ(card, c.card) << c.typed;
  }
}

TEST(TypedCards, LeaveWhatAPersonHasTyped) {
  TypedCard reader;
  for (char digit : {'3', '3', '5'}) EXPECT_STREQ(reader.Type(digit, 100), "");
  EXPECT_EQ(reader.TakeRest(), "335");
  EXPECT_EQ(reader.TakeRest(), "");
}

}  // namespace
}  // namespace ktv
