// Base64 (RFC 4648, standard alphabet).
#pragma once

#include <cstdint>

namespace ktv {

char* base64_encode(const void* bytes, int32_t length);  // a new text; the caller frees it
// A new block with zero bytes behind the data; the caller frees it. `size` gets the size of the block, which
// is a few bytes more than the data.
char* base64_decode(const char* text, int32_t length, int32_t* size);
int find_pos(char character);  // place in the alphabet, 64 for '='

}  // namespace ktv
