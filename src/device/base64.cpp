/*
 * Converts bytes to Base64 text and back through 24-bit groups: three bytes on one side, four
 * 6-bit characters on the other. Both directions share one table, whose entry 64 is the padding
 * sign. Memory comes from calloc, which supplies the zero that ends the text and the zeros behind
 * decoded data.
 */
#include "device/base64.h"

#include <cstdlib>
#include <cstring>

namespace ktv {

static const char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=";

// An unknown character counts as the first one.
int find_pos(char character) {
  // strchr would find the terminator too and give a zero byte place 65.
  const char* found = character ? std::strchr(kAlphabet, character) : nullptr;
  return found ? static_cast<int>(found - kAlphabet) : 0;
}

char* base64_encode(const void* bytes, int32_t length) {
  if (length < 0 || !bytes) length = 0;
  char* text = static_cast<char*>(std::calloc(1, (size_t(length) + 2) / 3 * 4 + 1));
  if (!text) return nullptr;
  const auto* in = static_cast<const uint8_t*>(bytes);
  char* out = text;
  for (int32_t i = 0; i < length; i += 3) {
    int32_t here = length - i < 3 ? length - i : 3;
    uint32_t group = in[i] << 16 | (here > 1 ? in[i + 1] << 8 : 0) | (here > 2 ? in[i + 2] : 0);
    // With one byte left `here` is 1: k 0 and 1 give characters, k 2 and 3 give '='.
    for (int k = 0; k < 4; ++k) *out++ = kAlphabet[k <= here ? group >> (18 - 6 * k) & 63 : 64];
  }
  return text;
}

char* base64_decode(const char* text, int32_t length, int32_t* size) {
  if (!text) return nullptr;
  if (length < 3) length = 0;
  int32_t padding = 0;
  for (int32_t i = length - 3; length > 0 && i < length; ++i) padding += text[i] == '=';
  int64_t blockSize = int64_t{length} / 4 * 3 + (padding < 2 ? 4 : padding == 2 ? 3 : 2);
  char* block = static_cast<char*>(std::calloc(1, blockSize));
  if (!block) return nullptr;
  if (size) *size = static_cast<int32_t>(blockSize);

  char* out = block;
  for (int32_t i = 0, end = length - padding; i < end;) {
    if (text[i] == '\n') {  // lines break between groups only
      ++i;
      continue;
    }
    uint32_t group = 0;
    int characters = 0;
    for (; characters < 4 && i < end; ++characters) group = group << 6 | (find_pos(text[i++]) & 63);
    // A short last group moves to the top of the 24 bits: two characters hold 12 bits and shift by
    // 12.
    group <<= 6 * (4 - characters);
    for (int k = 0; k < characters && k < 3 && out < block + blockSize; ++k) {
      *out++ = static_cast<char>(group >> (16 - 8 * k));
    }
  }
  return block;
}

}  // namespace ktv
