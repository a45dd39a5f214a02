// Keys that a card reader types, between those of a person.
#include "app/keys.h"

#include <gtest/gtest.h>
#include <linux/input-event-codes.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "device/box.h"
#include "device/clock.h"
#include "ktv/message_codes.h"
#include "widget/messages.h"

namespace ktv {
namespace {

// A reader's digits are held back until their number and pace decide. Ten characters make a card
// at once, so an Enter after ten digits is a key, while after nine it is the tenth character and
// stays in the card. Eight digits need the Enter, which is then dropped. In the last case 335
// appears in neither result, as it is still held.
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
    // At a gap of 240 the ticks are -300, -60 and 180, so the pace comes out right only with
    // unsigned differences.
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
  // Hands over what is held and forgets it, so the second call returns nothing.
  EXPECT_EQ(reader.TakeRest(), "335");
  EXPECT_EQ(reader.TakeRest(), "");
}

// Does the window loop's part and owns what a message points to: the call is deleted after it has
// run, the card number freed after it is copied.
void Handle(const KMMsg& msg, std::string* cardNumber) {
  if (msg.code == KM_MSG_KEYDOWN) HandleKeyDown(msg.wParam, msg.lParam);
  if (msg.code == kMsgCall)
    std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(msg.wParam))->function();
  if (msg.code != WM_CARDID) return;
  char* number = reinterpret_cast<char*>(msg.wParam);
  *cardNumber = number;
  free(number);
}

// The pause after the first digit is over while the second one waits.
TEST(TypedCards, StayWholeWhenADigitWaits) {
  // Static, so the queue is made once however often the test runs in this process.
  static const int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
  ASSERT_TRUE(ready);
  const int before = gnUseCard.exchange(1);
  uint32_t tick = GetTickCount();
  std::string number;
  HandleKeyDown(KEY_1, intptr_t(tick));
  KMMsg msg;
  // Waits for the message that the pause after the first digit posts. It is handled only after the
  // other keys are queued, whose own times are just 240 ms apart, so the digit must not be given
  // up as a key.
  ASSERT_EQ(KM_GetMessage(&msg, nullptr), 1);
  for (int key : {KEY_2, KEY_3, KEY_4, KEY_5, KEY_6, KEY_7, KEY_8, KEY_ENTER})
    KM_PostMessage(nullptr, KM_MSG_KEYDOWN, key, intptr_t(tick += 240));
  // The message already taken comes first, then whatever waits behind it.
  do {
    Handle(msg, &number);
  } while (KM_PeekMessage(&msg, nullptr));
  EXPECT_EQ(number, "12345678");
  // Taking this one too leaves no late message for the next test.
  ASSERT_EQ(KM_GetMessage(&msg, nullptr), 1);  // the pause after Enter
  do {
    Handle(msg, &number);
  } while (KM_PeekMessage(&msg, nullptr));
  gnUseCard = before;
}

}  // namespace
}  // namespace ktv
