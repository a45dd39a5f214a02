// Commands of the buttons in the rows of recordings and works.
#pragma once

#include <cstdint>

namespace ktv {

// Bits 12 to 19 of a command are the button's kind; those of rows carry the row on the screen, from 1, below.
constexpr uint32_t KindOf(uint32_t command) { return command & 0xff000; }
template <uint32_t... rowKinds>
int PlaceAmongKinds(uint32_t command) {
  return ((KindOf(command) == rowKinds) || ...) ? int(command & 15) : 0;
}

// The pages share their skin, in which a work's row and a contest song's flower are of one kind.
constexpr bool IsOfContest(uint32_t command) { return command >> 24 == 0x66; }

}  // namespace ktv
