// Changes a good file as an input says: what only guesses at formats never gets past their first bytes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

// The file cut, repeated, blanked and changed in places that follow from the input.
inline std::vector<uint8_t> Scratched(std::vector<uint8_t> file, const uint8_t* bytes, size_t count) {
  std::seed_seq seed(bytes, bytes + count);
  std::mt19937 random(seed);
  for (size_t edits = random() % 60; edits > 0 && file.size() > 16; --edits) {
    size_t reach = random() % 3 ? file.size() : std::min<size_t>(file.size(), 512);  // headers matter most
    size_t at = random() % reach, length = std::min<size_t>(random() % 3000, file.size() - at);
    auto from = file.begin() + ptrdiff_t(at), to = from + ptrdiff_t(length);
    switch (random() % 12) {
      case 0:
        file.erase(from, to);
        break;
      case 1:
        std::fill(from, to, uint8_t(random()));
        break;
      case 2: {
        std::vector<uint8_t> piece(from, to);
        file.insert(file.begin() + ptrdiff_t(random() % file.size()), piece.begin(), piece.end());
        break;
      }
      default:
        *from = uint8_t(random());
    }
  }
  return file;
}
