#include "platform/pixels.h"

#include <algorithm>

#if defined(__x86_64__)
#include <immintrin.h>
#define KTV_WIDE __attribute__((target("avx2")))
#endif

namespace ktv {
namespace {

// ---- Plain form: the tails of the wide one, and other machines

inline uint32_t Div255(uint32_t value) { return ((value + 128) * 257) >> 16; }  // rounded, up to 65025

inline int MulRound(int a, int b) { return (a * b + 0x4000) >> 15; }

void SwapRedAndBluePlain(uint32_t* pixels, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    uint32_t pixel = pixels[i];
    pixels[i] = (pixel & 0xff00ff00) | (pixel >> 16 & 255) | (pixel & 255) << 16;
  }
}

inline uint32_t Scaled(int colour, float scale) {
  return uint32_t(std::min(int(float(colour) * scale + 0.5f), 255));
}

void UnweighPlain(uint32_t* pixels, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    uint32_t pixel = pixels[i], alpha = pixel >> 24;
    if (alpha == 0 || alpha == 255) continue;
    float scale = 255.0f / float(alpha);
    pixels[i] = alpha << 24 | Scaled(pixel >> 16 & 255, scale) << 16 | Scaled(pixel >> 8 & 255, scale) << 8 |
                Scaled(pixel & 255, scale);
  }
}

template <Operation operation>
inline uint32_t Compose(uint32_t upper, uint32_t lower, uint32_t opacity) {
  uint32_t a1 = Div255((upper >> 24) * opacity);
  if (operation == Operation::kCopy) return a1 == 0 ? 0 : (upper & 0xffffff) | a1 << 24;
  uint32_t a2 = lower >> 24;
  uint32_t own = a1 * 255;
  uint32_t sum = operation == Operation::kOver ? own + a2 * (255 - a1) : 65025;
  uint32_t alpha = operation == Operation::kOver ? Div255(sum) : a2;
  if (alpha == 0) return 0;
  // Both forms divide in single floats, which hold these numbers exactly, so they round alike.
  int share = std::min(int(float(own) / float(sum) * 32768.0f + 0.5f), 32767);
  uint32_t result = alpha << 24;
  for (int shift = 0; shift < 24; shift += 8) {
    int c1 = upper >> shift & 255, c2 = lower >> shift & 255;
    result |= uint32_t(c2 + MulRound(c1 - c2, share)) << shift;
  }
  return result;
}

template <Operation operation>
void ComposePlain(uint32_t* to, const uint32_t* upper, const uint32_t* lower, int count, int opacity) {
  for (int i = 0; i < count; ++i) to[i] = Compose<operation>(upper[i], lower[i], opacity);
}

void ComposeRowPlain(Operation operation, uint32_t* to, const uint32_t* upper, const uint32_t* lower,
                     int count, int opacity) {
  switch (operation) {
    case Operation::kCopy:
      return ComposePlain<Operation::kCopy>(to, upper, lower, count, opacity);
    case Operation::kOver:
      return ComposePlain<Operation::kOver>(to, upper, lower, count, opacity);
    case Operation::kInside:
      return ComposePlain<Operation::kInside>(to, upper, lower, count, opacity);
  }
}

void WeighPlain(Weighted* to, const uint32_t* from, int count) {
  for (int i = 0; i < count; ++i) {
    uint32_t pixel = from[i], a = pixel >> 24;
    to[i] = {int16_t((pixel & 255) * a >> 1), int16_t((pixel >> 8 & 255) * a >> 1),
             int16_t((pixel >> 16 & 255) * a >> 1), int16_t(255 * a >> 1)};
  }
}

inline int16_t Between(int16_t from, int16_t to, int weight) { return from + MulRound(to - from, weight); }

inline Weighted Between(const Weighted& from, const Weighted& to, int weight) {
  return {Between(from.b, to.b, weight), Between(from.g, to.g, weight), Between(from.r, to.r, weight),
          Between(from.a, to.a, weight)};
}

void MixRowsPlain(Weighted* to, const Weighted* upper, const Weighted* lower, int count, int weight) {
  for (int i = 0; i < count; ++i) to[i] = Between(upper[i], lower[i], weight);
}

constexpr int kOpaque = 255 * 255 / 2;

inline uint32_t Straight(const Weighted& pixel) {
  uint32_t alpha = MulRound(pixel.a, 257);
  if (alpha == 0) return 0;
  if (pixel.a == kOpaque)
    return alpha << 24 | MulRound(pixel.r, 257) << 16 | MulRound(pixel.g, 257) << 8 | MulRound(pixel.b, 257);
  float scale = 255.0f / float(pixel.a);
  return alpha << 24 | Scaled(pixel.r, scale) << 16 | Scaled(pixel.g, scale) << 8 | Scaled(pixel.b, scale);
}

void SamplePlain(uint32_t* to, const Weighted* from, const int32_t* columns, const int16_t* weights,
                 int count) {
  for (int i = 0; i < count; ++i)
    to[i] = Straight(Between(from[columns[i]], from[columns[i] + 1], weights[i]));
}

#if defined(__x86_64__)

// ---- Eight pixels at a time

KTV_WIDE inline __m256i Load(const void* from) {
  return _mm256_loadu_si256(static_cast<const __m256i*>(from));
}
KTV_WIDE inline void Store(void* to, __m256i value) { _mm256_storeu_si256(static_cast<__m256i*>(to), value); }

KTV_WIDE void SwapRedAndBlueWide(uint32_t* pixels, int64_t count) {
  const __m256i order =
      _mm256_broadcastsi128_si256(_mm_set_epi8(15, 12, 13, 14, 11, 8, 9, 10, 7, 4, 5, 6, 3, 0, 1, 2));
  int64_t i = 0;
  for (; i + 8 <= count; i += 8) Store(pixels + i, _mm256_shuffle_epi8(Load(pixels + i), order));
  SwapRedAndBluePlain(pixels + i, count - i);
}

KTV_WIDE inline __m256i Scaled(__m256i colours, __m256 scale) {  // 8 x 32 bit
  __m256 scaled = _mm256_add_ps(_mm256_mul_ps(_mm256_cvtepi32_ps(colours), scale), _mm256_set1_ps(0.5f));
  return _mm256_cvttps_epi32(scaled);
}

KTV_WIDE void UnweighWide(uint32_t* pixels, int64_t count) {
  const __m256i full = _mm256_set1_epi32(255), alphas = _mm256_set1_epi32(0xff000000);
  int64_t i = 0;
  for (; i + 8 <= count; i += 8) {
    __m256i weighted = Load(pixels + i);
    if (_mm256_testz_si256(weighted, alphas) || _mm256_testc_si256(weighted, alphas)) continue;
    __m256i alpha = _mm256_srli_epi32(weighted, 24), result = _mm256_and_si256(weighted, alphas);
    __m256 scale = _mm256_div_ps(_mm256_set1_ps(255.0f), _mm256_cvtepi32_ps(alpha));
    for (int shift : {0, 8, 16}) {
      __m256i colour = Scaled(_mm256_and_si256(_mm256_srli_epi32(weighted, shift), full), scale);
      result = _mm256_or_si256(result, _mm256_slli_epi32(_mm256_min_epi32(colour, full), shift));
    }
    __m256i empty = _mm256_cmpeq_epi32(alpha, _mm256_setzero_si256());
    Store(pixels + i, _mm256_blendv_epi8(result, weighted, empty));
  }
  UnweighPlain(pixels + i, count - i);
}

KTV_WIDE inline __m256i Div255(__m256i value) {  // on 32-bit numbers up to 65025
  const __m256i half = _mm256_set1_epi32(128), factor = _mm256_set1_epi32(257);
  return _mm256_mulhi_epu16(_mm256_add_epi32(value, half), factor);
}

// Colour by colour lower + (upper - lower) x share, on four pixels of 16-bit numbers.
KTV_WIDE inline __m256i MixColours(__m256i upper, __m256i lower, __m256i share) {
  return _mm256_add_epi16(lower, _mm256_mulhrs_epi16(_mm256_sub_epi16(upper, lower), share));
}

template <Operation operation>
KTV_WIDE void ComposeWide(uint32_t* to, const uint32_t* upper, const uint32_t* lower, int count,
                          int opacity) {
  const __m256i zero = _mm256_setzero_si256(), full = _mm256_set1_epi32(255);
  const __m256i colours = _mm256_set1_epi32(0xffffff), strength = _mm256_set1_epi32(opacity);
  const __m256i alphas = _mm256_set1_epi32(0xff000000);
  // Spreads the share of pixels 0, 1, 4, 5 and 2, 3, 6, 7 over the four 16-bit colours of each.
  const __m256i spreadLow =
      _mm256_broadcastsi128_si256(_mm_set_epi32(0x05040504, 0x05040504, 0x01000100, 0x01000100));
  const __m256i spreadHigh =
      _mm256_broadcastsi128_si256(_mm_set_epi32(0x0d0c0d0c, 0x0d0c0d0c, 0x09080908, 0x09080908));
  int i = 0;
  for (; i + 8 <= count; i += 8) {
    __m256i up = Load(upper + i);
    if (operation != Operation::kCopy) {
      if (_mm256_testz_si256(up, alphas)) {  // nothing above: the lower pixels stay, the empty ones as 0
        __m256i low = Load(lower + i);
        __m256i empty = _mm256_cmpeq_epi32(_mm256_and_si256(low, alphas), zero);
        Store(to + i, _mm256_andnot_si256(empty, low));
        continue;
      }
      if (operation == Operation::kOver && opacity == 255 && _mm256_testc_si256(up, alphas)) {
        Store(to + i, up);
        continue;
      }
    }
    __m256i a1 = _mm256_srli_epi32(up, 24);
    if (opacity != 255) a1 = Div255(_mm256_mullo_epi16(a1, strength));
    if (operation == Operation::kCopy) {
      __m256i result = _mm256_or_si256(_mm256_and_si256(up, colours), _mm256_slli_epi32(a1, 24));
      Store(to + i, _mm256_andnot_si256(_mm256_cmpeq_epi32(a1, zero), result));
      continue;
    }
    __m256i low = Load(lower + i);
    __m256i a2 = _mm256_srli_epi32(low, 24);
    __m256i own = _mm256_mullo_epi16(a1, full);
    __m256i sum = _mm256_set1_epi32(65025), alpha = a2;
    if (operation == Operation::kOver) {
      sum = _mm256_add_epi32(own, _mm256_mullo_epi16(a2, _mm256_sub_epi32(full, a1)));
      alpha = Div255(sum);
    }
    __m256 part = _mm256_div_ps(_mm256_cvtepi32_ps(own), _mm256_cvtepi32_ps(sum));
    part = _mm256_add_ps(_mm256_mul_ps(part, _mm256_set1_ps(32768.0f)), _mm256_set1_ps(0.5f));
    __m256i share = _mm256_min_epi32(_mm256_cvttps_epi32(part), _mm256_set1_epi32(32767));
    __m256i first = MixColours(_mm256_unpacklo_epi8(up, zero), _mm256_unpacklo_epi8(low, zero),
                               _mm256_shuffle_epi8(share, spreadLow));
    __m256i second = MixColours(_mm256_unpackhi_epi8(up, zero), _mm256_unpackhi_epi8(low, zero),
                                _mm256_shuffle_epi8(share, spreadHigh));
    __m256i result = _mm256_and_si256(_mm256_packus_epi16(first, second), colours);
    result = _mm256_or_si256(result, _mm256_slli_epi32(alpha, 24));
    Store(to + i, _mm256_andnot_si256(_mm256_cmpeq_epi32(alpha, zero), result));
  }
  ComposePlain<operation>(to + i, upper + i, lower + i, count - i, opacity);
}

void ComposeRowWide(Operation operation, uint32_t* to, const uint32_t* upper, const uint32_t* lower,
                    int count, int opacity) {
  switch (operation) {
    case Operation::kCopy:
      return ComposeWide<Operation::kCopy>(to, upper, lower, count, opacity);
    case Operation::kOver:
      return ComposeWide<Operation::kOver>(to, upper, lower, count, opacity);
    case Operation::kInside:
      return ComposeWide<Operation::kInside>(to, upper, lower, count, opacity);
  }
}

KTV_WIDE void WeighWide(Weighted* to, const uint32_t* from, int count) {
  const __m256i alphaOne = _mm256_set1_epi64x(0x00ff000000000000);
  const __m256i spread = _mm256_broadcastsi128_si256(
      _mm_set_epi8(-128, 14, -128, 14, -128, 14, -128, 14, -128, 6, -128, 6, -128, 6, -128, 6));
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    __m256i pixels = _mm256_cvtepu8_epi16(_mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i)));
    __m256i alpha = _mm256_shuffle_epi8(pixels, spread);
    pixels = _mm256_or_si256(pixels, alphaOne);
    Store(to + i, _mm256_srli_epi16(_mm256_mullo_epi16(pixels, alpha), 1));
  }
  WeighPlain(to + i, from + i, count - i);
}

KTV_WIDE void MixRowsWide(Weighted* to, const Weighted* upper, const Weighted* lower, int count, int weight) {
  const __m256i share = _mm256_set1_epi16(weight);
  int i = 0;
  for (; i + 4 <= count; i += 4) Store(to + i, MixColours(Load(lower + i), Load(upper + i), share));
  MixRowsPlain(to + i, upper + i, lower + i, count - i, weight);
}

KTV_WIDE inline __m128i LoadPair(const Weighted* from) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
}

// Four samples, in the order 0, 1, 2, 3.
KTV_WIDE inline __m256i SampleFour(const Weighted* from, const int32_t* columns, const int16_t* weights) {
  __m256i even = _mm256_inserti128_si256(_mm256_castsi128_si256(LoadPair(from + columns[0])),
                                         LoadPair(from + columns[2]), 1);
  __m256i odd = _mm256_inserti128_si256(_mm256_castsi128_si256(LoadPair(from + columns[1])),
                                        LoadPair(from + columns[3]), 1);
  const __m256i spread = _mm256_set_epi8(7, 6, 7, 6, 7, 6, 7, 6, 5, 4, 5, 4, 5, 4, 5, 4,  //
                                         3, 2, 3, 2, 3, 2, 3, 2, 1, 0, 1, 0, 1, 0, 1, 0);
  __m256i share = _mm256_broadcastsi128_si256(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(weights)));
  return MixColours(_mm256_unpackhi_epi64(even, odd), _mm256_unpacklo_epi64(even, odd),
                    _mm256_shuffle_epi8(share, spread));
}

KTV_WIDE void SampleWide(uint32_t* to, const Weighted* from, const int32_t* columns, const int16_t* weights,
                         int count) {
  const __m256i zero = _mm256_setzero_si256(), byteScale = _mm256_set1_epi16(257);
  const __m256i opaque = _mm256_set1_epi64x(int64_t(kOpaque) << 48);
  const __m256i alphaWords = _mm256_set1_epi64x(0xffff000000000000);
  int i = 0;
  for (; i + 8 <= count; i += 8) {
    __m256i half[2];
    for (int k = 0; k < 2; ++k) {
      __m256i pixels = SampleFour(from, columns + i + 4 * k, weights + i + 4 * k);
      __m256i bytes = _mm256_mulhrs_epi16(pixels, byteScale);  // C x alpha / 255, and alpha
      __m256i isOpaque = _mm256_cmpeq_epi64(_mm256_and_si256(pixels, alphaWords), opaque);
      if (!_mm256_testc_si256(isOpaque, alphaWords)) {
        __m256i low = _mm256_unpacklo_epi16(pixels, zero), high = _mm256_unpackhi_epi16(pixels, zero);
        const __m256 full = _mm256_set1_ps(255.0f);
        __m256 lowScale = _mm256_div_ps(full, _mm256_cvtepi32_ps(_mm256_shuffle_epi32(low, 0xff)));
        __m256 highScale = _mm256_div_ps(full, _mm256_cvtepi32_ps(_mm256_shuffle_epi32(high, 0xff)));
        __m256i colours = _mm256_packus_epi32(Scaled(low, lowScale), Scaled(high, highScale));
        __m256i alpha = _mm256_and_si256(bytes, alphaWords);
        __m256i empty = _mm256_cmpeq_epi64(alpha, zero);
        colours = _mm256_andnot_si256(empty, _mm256_blendv_epi8(colours, alpha, alphaWords));
        bytes = _mm256_blendv_epi8(colours, bytes, isOpaque);
      }
      half[k] = bytes;
    }
    __m256i packed = _mm256_packus_epi16(half[0], half[1]);
    Store(to + i, _mm256_permute4x64_epi64(packed, 0xd8));
  }
  SamplePlain(to + i, from, columns + i, weights + i, count - i);
}

#endif

}  // namespace

void FillPixels(uint32_t* to, uint32_t colour, int64_t count) {
#if defined(__x86_64__)
  // The processor's own fill is the fastest for long runs, as in memset; short ones are not worth its start.
  if (count >= 1024) {
    uint64_t two = colour * 0x100000001ull, pairs = count / 2;
    if (count % 2) to[count - 1] = colour;
    asm volatile("rep stosq" : "+D"(to), "+c"(pairs) : "a"(two) : "memory");
    return;
  }
#endif
  std::fill_n(to, count, colour);
}

const RowFunctions kPlainRows = {SwapRedAndBluePlain, UnweighPlain, ComposeRowPlain,
                                 WeighPlain,          MixRowsPlain, SamplePlain};

#if defined(__x86_64__)
const RowFunctions kWideRows = {SwapRedAndBlueWide, UnweighWide, ComposeRowWide,
                                WeighWide,          MixRowsWide, SampleWide};
bool HasWideRows() { return __builtin_cpu_supports("avx2"); }
#else
const RowFunctions kWideRows = kPlainRows;
bool HasWideRows() { return false; }
#endif

const RowFunctions& Rows() {
  static const RowFunctions& best = HasWideRows() ? kWideRows : kPlainRows;
  return best;
}

}  // namespace ktv
