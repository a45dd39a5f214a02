// Rows of 0xAARRGGBB pixels with straight alpha: composing and scaling. Each function has a plain form and
// one for AVX2, chosen at run time; both give the same bits.
#pragma once

#include <cstdint>

namespace ktv {

enum class Operation {
  kCopy,    // the upper pixel with the opacity
  kOver,    // the upper pixel with the opacity over the lower one
  kInside,  // the same, within the shape of the lower one
};

// to[i] = upper[i] with opacity (0 to 255) composed with lower[i]. The rows may be the same.
using ComposeRowFunction = void (*)(Operation, uint32_t* to, const uint32_t* upper, const uint32_t* lower,
                                    int count, int opacity);

// For scaling, a pixel is four weighted colours of 15 bits: C x alpha / 2.
struct Weighted {
  int16_t b, g, r, a;
};

void FillPixels(uint32_t* to, uint32_t colour, int64_t count);

struct RowFunctions {
  void (*swapRedAndBlue)(uint32_t* pixels, int64_t count);
  // Pixels whose colours are weighted by their alpha become straight ones.
  void (*unweigh)(uint32_t* pixels, int64_t count);
  ComposeRowFunction compose;
  void (*weigh)(Weighted* to, const uint32_t* from, int count);
  // to = upper + (lower - upper) x weight / 32768
  void (*mixRows)(Weighted* to, const Weighted* upper, const Weighted* lower, int count, int weight);
  // to[i]: between from[columns[i]] and its right neighbour, by weights[i] / 32768, as a straight pixel.
  void (*sample)(uint32_t* to, const Weighted* from, const int32_t* columns, const int16_t* weights,
                 int count);
};

extern const RowFunctions kPlainRows;
extern const RowFunctions kWideRows;  // only where HasWideRows()
bool HasWideRows();
const RowFunctions& Rows();  // the best of this machine

}  // namespace ktv
