#include "device/md5.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "device/krstring.h"

namespace ktv {

static void Encode(uint8_t* out, const uint32_t* words, uint32_t length) {
  for (uint32_t i = 0; i < length; ++i) out[i] = static_cast<uint8_t>(words[i / 4] >> (i % 4 * 8));
}

static void Decode(uint32_t* words, const uint8_t* bytes, uint32_t length) {
  for (uint32_t i = 0; i < length; i += 4) {
    words[i / 4] = bytes[i] | bytes[i + 1] << 8 | bytes[i + 2] << 16 | uint32_t{bytes[i + 3]} << 24;
  }
}

struct Constants {
  uint32_t value[64];
  Constants() {
    for (int i = 0; i < 64; ++i)
      value[i] = static_cast<uint32_t>(std::fabs(std::sin(i + 1.0)) * 4294967296.0);
  }
};

static void MD5Transform(uint32_t state[4], const uint8_t block[64]) {
  static const Constants constants;
  static const int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  uint32_t words[16], a = state[0], b = state[1], c = state[2], d = state[3];
  Decode(words, block, 64);
  for (int i = 0; i < 64; ++i) {
    uint32_t mix;
    int word;
    switch (i / 16) {
      case 0:
        mix = (b & c) | (~b & d), word = i;
        break;
      case 1:
        mix = (b & d) | (c & ~d), word = 5 * i + 1;
        break;
      case 2:
        mix = b ^ c ^ d, word = 3 * i + 5;
        break;
      default:
        mix = c ^ (b | ~d), word = 7 * i;
        break;
    }
    uint32_t sum = a + mix + constants.value[i] + words[word % 16];
    a = d, d = c, c = b;
    b += std::rotl(sum, kShifts[i / 16][i % 4]);
  }
  state[0] += a, state[1] += b, state[2] += c, state[3] += d;
}

void MD5_Init(MD5Context* context) {
  *context = {{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476}, {0, 0}, {}};
}

void MD5_Update(MD5Context* context, const void* bytes, uint32_t n) {
  const auto* in = static_cast<const uint8_t*>(bytes);
  uint32_t used = context->count[0] / 8 % 64;
  uint64_t bits = (uint64_t{context->count[1]} << 32 | context->count[0]) + uint64_t{n} * 8;
  context->count[0] = static_cast<uint32_t>(bits);
  context->count[1] = static_cast<uint32_t>(bits >> 32);
  while (n > 0) {
    uint32_t take = std::min(n, 64 - used);
    std::memcpy(context->buffer + used, in, take);
    in += take, n -= take, used += take;
    if (used < 64) break;
    MD5Transform(context->state, context->buffer);
    used = 0;
  }
}

void MD5_Final(uint8_t digest[16], MD5Context* context) {
  static const uint8_t kPadding[64] = {0x80};
  uint8_t length[8];
  Encode(length, context->count, 8);
  uint32_t used = context->count[0] / 8 % 64;
  MD5_Update(context, kPadding, used < 56 ? 56 - used : 120 - used);
  MD5_Update(context, length, 8);
  Encode(digest, context->state, 16);
  *context = {};
}

char* my_strlwr(char* text) {
  for (char* p = text; *p; ++p) *p = static_cast<char>(tolower(*p));
  return text;
}

char* MD5Digest(const char* text, int32_t, char* out) { return MD5FileData(text, KRStrLen(text), out); }

char* MD5FileData(const void* bytes, int32_t n, char* out) {
  MD5Context context;
  uint8_t digest[16];
  MD5_Init(&context);
  if (n > 0) MD5_Update(&context, bytes, n);
  MD5_Final(digest, &context);
  for (int i = 0; i < 16; ++i) std::snprintf(out + 2 * i, 3, "%02x", digest[i]);
  return out;
}

}  // namespace ktv
