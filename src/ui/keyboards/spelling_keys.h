// The keys of the text keyboard, as its skins number them.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv::spelling {

constexpr int kWidth = 760, kHeight = 300;
constexpr uint32_t kInk = 0xff1e1e1e;  // of the text and the candidates: skins are light there

enum Key : uint32_t {
  kDotCom = 0x602e0000,
  kWriting = 0x61100000,
  kSpelling = 0x61000000,
  kOk = 0x61500000,
  kSend = 0x62300000,
  kSearch = 0x61200000,
  kClear = 0x61300000,
  kClearAll = 0x62700000,
  kBackspace = 0x61400000,
  kBackspace2 = 0x61f00000,
  kLanguage = 0x61600000,
  kLanguage2 = 0x61700000,
  kLetters = 0x61a00000,
  kNumbers = 0x61b00000,
  kNextWords = 0x61c00000,
  kPreviousWords = 0x61d00000,
  kWord = 0x19202000,       // number from 1 in the lowest bits
  kCandidate = 0xf0402000,  // likewise
  kPad = 0xf0400001,
};

void MakePlainKeys(
    WindowRecord& menu);  // a background and drawn boxes, for when the venue has no skin for it

}  // namespace ktv::spelling
