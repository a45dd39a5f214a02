// A free CJK font as all four faces, and short ways to write and to look at texts.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string_view>

#include "device/krstring.h"
#include "widget/glyphs.h"
#include "widget/krdc.h"
#include "widget/screen.h"

namespace ktv {

// Loads one font into every face before the first test and frees the faces after the last, so
// texts look the same whichever face is asked for. Text turns literals into the toolkit's strings,
// and Paper couples a transparent memory context with a text context drawing on it. A test writes
// through the Paper, then reads single pixels or the box around the ink.
struct Faces : testing::Environment {
  void SetUp() override {
    for (int face = 0; face < kFaceCount; ++face) {
      char* data = nullptr;
      int32_t size = 0;
      ASSERT_TRUE(KRFileLoadSync(&data, "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", &size));
      ASSERT_TRUE(SetTrueTypeFont(face, data, size));
    }
  }
  void TearDown() override { FreeTrueTypeFont(); }
};
// Inline, so that every test source including this header shares one registration. GoogleTest owns
// the environment and deletes it.
inline testing::Environment* const gFaces = testing::AddGlobalTestEnvironment(new Faces);

struct Text {
  KRStringPtr string{KRString_Create()};
  Text(std::string_view bytes) {
    KRString_AppendPCharN(string.get(), bytes.data(), static_cast<int32_t>(bytes.size()));
  }
  // Needed so that a literal can be passed where a Text is expected: C++ allows only one
  // user-defined conversion, and going through string_view would be two.
  Text(const char* bytes) : Text(std::string_view(bytes)) {}
  // The pointer is borrowed; from a temporary Text it is good until the end of the full
  // expression.
  operator KRString*() const { return string.get(); }
};

struct DestroyContext {
  void operator()(KRHDC* context) const { KRHDC_Destroy(context); }
};

// A transparent picture with a text context over it.
struct Paper {
  // Declared before the context that draws on it, so it is created first and destroyed last.
  MemoryDC dc;
  std::unique_ptr<KRHDC, DestroyContext> context;

  Paper(int width, int height, int fontIndex = 0, int pixelSize = 24, uint32_t colour = 0xffffffff)
      : dc(CreateCompatibleDCEx(nullptr, width, height)), context(KRHDC_CompatibleCreate(dc.get())) {
    SetFont(fontIndex, pixelSize, colour);
  }
  void SetFont(int fontIndex, int pixelSize, uint32_t colour = 0xffffffff) {
    KRTextFont font = {fontIndex, pixelSize, colour, 0xff000000};
    KRHDC_setTextFont(context.get(), &font);
  }
  operator KRHDC*() const { return context.get(); }
  KRTextFont& Font() { return context->textFont; }
  uint32_t At(int x, int y) const { return *PixelsOf(dc.get(), x, y); }

  // The box around everything that isn't transparent, right and bottom excluded; empty: all 0.
  KRRect Ink(uint32_t colour = 0) const {
    KRRect box = {INT32_MAX, INT32_MAX, 0, 0};
    for (int y = 0; y < HeightOf(dc); ++y) {
      for (int x = 0; x < WidthOf(dc); ++x) {
        uint32_t pixel = At(x, y);
        // Only the colour bits are compared, so blended edges of another shade are left out.
        // Opaque black can be asked for as 0xff000000, because plain 0 means any colour.
        if (!(pixel >> 24) || (colour && (pixel & 0xffffff) != (colour & 0xffffff))) continue;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1),
               std::max(box.bottom, y + 1)};
      }
    }
    // Right is at least 1 once a pixel was found: a single one at (5, 7) gives {5, 7, 6, 8}. A
    // right of 0 means that the box still holds its starting values.
    return box.right ? box : KRRect{};
  }
};

}  // namespace ktv
