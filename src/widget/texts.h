// The texts that the guest reads, in the language of the skin.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

constexpr int kTextCount = 500;
extern char* gczInfo[kTextCount];           // heap texts, null: not loaded
extern std::atomic<int16_t> gi8LanguageID;  // language of the interface

// The text with this number, empty when it is not loaded.
inline const char* UserText(int n) { return n >= 0 && n < kTextCount && gczInfo[n] ? gczInfo[n] : ""; }

}  // namespace ktv
