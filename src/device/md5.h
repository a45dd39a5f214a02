// MD5 digests (RFC 1321) as 32 lower-case hexadecimal digits: names and fingerprints, never passwords.
#pragma once

#include <cstdint>

namespace ktv {

struct MD5Context {
  uint32_t state[4];
  uint32_t count[2];  // bits fed so far, low word first
  uint8_t buffer[64];
};

void MD5_Init(MD5Context* context);
void MD5_Update(MD5Context* context, const void* bytes, uint32_t n);
void MD5_Final(uint8_t digest[16], MD5Context* context);  // clears the context

char* my_strlwr(char* text);
char* MD5Digest(const char* text, int32_t ignored, char* out);  // out: at least 33 bytes
char* MD5FileData(const void* bytes, int32_t n, char* out);     // the same

}  // namespace ktv
