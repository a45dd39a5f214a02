/*
 * Turns character codes into code points and code points into coverage bitmaps, using FreeType
 * faces opened from memory. A caller holds a TextScope, sets a face's size with SetFaceSize, gets
 * an index from GlyphIndexOf and then a bitmap from FindGlyph, which renders it once and keeps it
 * in a cache shared by the faces. Replacing a font and drawing exclude each other through
 * CritSec_DrawString, because both touch that cache and the faces. Turned glyphs bypass the cache.
 * The rest stands apart from rendering: a table of text colours, code page lookups, and dot fonts
 * that are merely stored.
 */
#include "widget/font.h"

#include <ft2build.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <unordered_map>
#include FT_FREETYPE_H
#include FT_BITMAP_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

#include "device/krstring.h"
#include "device/log.h"
#include "widget/glyphs.h"

namespace ktv {

#include "code_pages.inc"

CriticalSection CritSec_DrawString = PTHREAD_MUTEX_INITIALIZER;
CriticalSection CritSec_OsdDrawString = PTHREAD_MUTEX_INITIALIZER;
CriticalSection CritSec_Osd3DDrawString = PTHREAD_MUTEX_INITIALIZER;

int KRHDC_InitCriticalDrawString() {
  InitializeCriticalSection(&CritSec_DrawString);
  InitializeCriticalSection(&CritSec_OsdDrawString);
  InitializeCriticalSection(&CritSec_Osd3DDrawString);
  return 1;
}

int KRHDC_DelCriticalDrawString() {
  DeleteCriticalSection(&CritSec_DrawString);
  DeleteCriticalSection(&CritSec_OsdDrawString);
  DeleteCriticalSection(&CritSec_Osd3DDrawString);
  return 1;
}

// ---- Faces

namespace {

struct LibraryDeleter {
  void operator()(FT_Library library) const { FT_Done_FreeType(library); }
};
struct FaceDeleter {
  void operator()(FT_Face face) const { FT_Done_Face(face); }
};

// In this order: the face reads its data, the library owns the face.
struct TrueTypeFace {
  HeapBlock<void> data;
  std::unique_ptr<FT_LibraryRec_, LibraryDeleter> library;
  std::unique_ptr<FT_FaceRec_, FaceDeleter> face;
  // The size last set through SetFaceSize, kept because it is part of the cache key. It is 0 for a
  // newly opened font until that call.
  int32_t pixelSize = 0;
};
TrueTypeFace gTrueTypeFont[kFaceCount];

// References to elements of an unordered_map survive later insertions, so a pointer from FindGlyph
// holds until ForgetGlyphs runs.
std::unordered_map<uint64_t, Glyph> gGlyphs;
size_t gGlyphBytes = 0;
// 32 << 20 is 33554432 bytes. Only TextScope compares against it, so the cache may grow past it
// while one scope lasts.
size_t gGlyphLimit = 32 << 20;

void ForgetGlyphs() {
  gGlyphs.clear();
  gGlyphBytes = 0;
}

FT_Face FaceOf(int face) { return face >= 0 && face < kFaceCount ? gTrueTypeFont[face].face.get() : nullptr; }

}  // namespace

int SetTrueTypeFont(int face, void* data, int32_t size) {
  if (face < 0 || face >= kFaceCount) return 0;
  TrueTypeFace opened;
  FT_Library library = nullptr;
  if (FT_Init_FreeType(&library) != 0) {
    KRDebugFunction("widget/krdc", __LINE__, "FT_Init_FreeType return Error\n");
    return 0;
  }
  opened.library.reset(library);
  FT_Face handle = nullptr;
  if (!data || size <= 0 || FT_New_Memory_Face(library, static_cast<FT_Byte*>(data), size, 0, &handle) != 0) {
    KRDebugFunction("widget/krdc", __LINE__, "FT_New_Face return Error\n");
    return 0;
  }
  opened.face.reset(handle);
  // FreeType sizes are in 64ths of a point, and at 72 dots per inch a point is a pixel: this is 28
  // pixels.
  if (FT_Set_Char_Size(handle, 28 * 64, 28 * 64, 72, 72) != 0) {
    KRDebugFunction("widget/krdc", __LINE__, "FT_Set_Char_Size return Error\n");
    return 0;
  }
  // Ownership of the bytes passes only after the last step that can fail. Whenever 0 is returned
  // they still belong to the caller.
  opened.data.reset(data);
  LockGuard drawing(CritSec_DrawString);  // the TV's threads may write already while the fonts still come
  ForgetGlyphs();
  TrueTypeFace& entry = gTrueTypeFont[face];
  // The move assigns members in order of declaration, data first, which would free the old bytes
  // while the old face still reads them. So the old face and then its library are closed
  // beforehand.
  entry.face.reset();
  entry.library.reset();
  entry = std::move(opened);
  return 1;
}

int FreeTrueTypeFont() {
  // Takes no lock itself; nobody may be drawing or holding a cached glyph during this call.
  ForgetGlyphs();
  for (TrueTypeFace& entry : gTrueTypeFont) {
    entry.face.reset();
    entry.library.reset();
    entry.data.reset();
  }
  return 1;
}

int SetTrueTypeFontAngles(int value, double) { return value; }

static constexpr struct {
  int pixels, cell, offset;
} kSizeClasses[3] = {{24, 24, 20}, {30, 30, 24}, {38, 40, 31}};

// Indexes repeat in threes: 4 gives class 1, which is 30, 30, 24. Negative ones give class 0.
static auto& SizeClassOf(int fontIndex) { return kSizeClasses[fontIndex < 0 ? 0 : fontIndex % 3]; }
int FONTSIZESELECT(int fontIndex) { return SizeClassOf(fontIndex).pixels; }
int FONTSIZE(int fontIndex) { return SizeClassOf(fontIndex).cell; }
int FONTOFFSETY(int fontIndex) { return SizeClassOf(fontIndex).offset; }

// ---- Glyphs

TextScope::TextScope() : lock_(CritSec_DrawString) {
  // The cache is emptied only here, after the lock is taken and before the scope looks up a glyph.
  // Doing it inside FindGlyph would invalidate pointers that the caller still uses for the same
  // line of text.
  if (gGlyphBytes > gGlyphLimit) ForgetGlyphs();
}

void SetGlyphCacheLimit(size_t bytes) { gGlyphLimit = bytes; }

bool SetFaceSize(int face, int pixelSize) {
  FT_Face handle = FaceOf(face);
  if (handle && pixelSize > 0 && FT_Set_Char_Size(handle, pixelSize * 64, pixelSize * 64, 72, 72) == 0) {
    // Recorded only on success, so the key matches the size the face really has. Glyphs of other
    // sizes stay cached beside the new ones.
    gTrueTypeFont[face].pixelSize = pixelSize;
    return true;
  }
  KRDebugFunction("widget/krdc", __LINE__, "FT_Set_Char_Size return Error\n");
  return false;
}

uint32_t GlyphIndexOf(int face, uint32_t codePoint) {
  FT_Face handle = FaceOf(face);
  // 0 stands for a missing face as well as for a character that the font lacks.
  return handle ? FT_Get_Char_Index(handle, codePoint) : 0;
}

bool HasGlyph(int face, uint32_t glyphIndex) {
  FT_Face handle = FaceOf(face);
  return handle && glyphIndex < static_cast<uint32_t>(handle->num_glyphs);
}

namespace {

// Faces with pictures of small sizes would give one bit for each pixel: only outlines are taken.
bool LoadGlyph(FT_Face face, uint32_t glyphIndex) {
  return FT_Load_Glyph(face, glyphIndex, FT_LOAD_NO_BITMAP) == 0;
}

void CopyCoverage(const FT_Bitmap& bitmap, Glyph& glyph) {
  glyph.width = bitmap.width;
  glyph.rows = bitmap.rows;
  glyph.coverage.resize(size_t{bitmap.width} * bitmap.rows);
  // FreeType's rows may be padded, or run backwards with a negative pitch, so they are copied
  // singly into a packed plane. With width 5 and pitch 8, row 2 moves from offset 16 to offset 10.
  for (uint32_t row = 0; row < bitmap.rows; ++row)
    std::memcpy(glyph.coverage.data() + size_t{row} * bitmap.width,
                bitmap.buffer + ptrdiff_t{row} * bitmap.pitch, bitmap.width);
}

bool RenderPlain(FT_Face face, Glyph& glyph) {
  FT_GlyphSlot slot = face->glyph;
  // Rendering replaces the outline in the face's slot with a bitmap. RenderFat goes on from that
  // bitmap, while RenderOutlined needs the outline and so must not run after this on the same
  // loaded glyph.
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0 || slot->bitmap.pixel_mode != FT_PIXEL_MODE_GRAY)
    return false;
  CopyCoverage(slot->bitmap, glyph);
  glyph.left = slot->bitmap_left;
  glyph.top = slot->bitmap_top;
  return true;
}

bool RenderFat(FT_Library library, FT_Face face, Glyph& glyph) {
  if (!RenderPlain(face, glyph)) return false;
  // A glyph without ink, such as a space, has nothing to thicken, and the plain result will do.
  if (!glyph.HasInk()) return true;
  FT_Bitmap fat;
  FT_Bitmap_Init(&fat);
  // The slot's bitmap belongs to the face, so a copy is thickened. The strengths are 64ths of a
  // pixel, 3.75 across and about 3.4 down. left and top remain those of the plain glyph.
  bool done = FT_Bitmap_Copy(library, &face->glyph->bitmap, &fat) == 0 &&
              FT_Bitmap_Embolden(library, &fat, 240, 220) == 0;
  if (done) CopyCoverage(fat, glyph);
  FT_Bitmap_Done(library, &fat);
  return done;
}

// One run of equal coverage in a row; rows count upwards.
struct Span {
  int32_t x, y, length;
  uint8_t coverage;
};

std::vector<Span> RenderSpans(FT_Library library, FT_Outline& outline) {
  std::vector<Span> spans;
  FT_Raster_Params parameters = {};
  // In direct mode FreeType reports runs of coverage to the callback and needs no target bitmap,
  // so the extent of the outline needn't be known in advance. The vector travels through the user
  // pointer, as the callback can't capture. An empty result means that nothing was drawn.
  parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT;
  parameters.user = &spans;
  parameters.gray_spans = [](int y, int count, const FT_Span* row, void* user) {
    for (int i = 0; i < count; ++i)
      static_cast<std::vector<Span>*>(user)->push_back({row[i].x, y, row[i].len, row[i].coverage});
  };
  FT_Outline_Render(library, &outline, &parameters);
  return spans;
}

std::vector<Span> BorderSpans(FT_Library library, FT_GlyphSlot slot) {
  std::vector<Span> spans;
  FT_Stroker stroker = nullptr;
  if (FT_Stroker_New(library, &stroker) != 0) return spans;
  // The radius is in 64ths of a pixel, so the border reaches 3 pixels beyond the shape, with round
  // ends and corners.
  FT_Stroker_Set(stroker, 3 * 64, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
  FT_Glyph image = nullptr;
  if (FT_Get_Glyph(slot, &image) == 0) {
    // The arguments false and true ask for the outer border and for the original to be destroyed
    // when it is replaced. image then refers to the new glyph, so the one FT_Done_Glyph below is
    // right in either case.
    if (FT_Glyph_StrokeBorder(&image, stroker, false, true) == 0 && image->format == FT_GLYPH_FORMAT_OUTLINE)
      spans = RenderSpans(library, reinterpret_cast<FT_OutlineGlyph>(image)->outline);
    FT_Done_Glyph(image);
  }
  FT_Stroker_Done(stroker);
  return spans;
}

bool RenderOutlined(FT_Library library, FT_Face face, Glyph& glyph) {
  if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return false;
  std::vector<Span> fill = RenderSpans(library, face->glyph->outline);
  std::vector<Span> border = BorderSpans(library, face->glyph);
  // A glyph without ink ends here too, so an outlined space yields no glyph, unlike a plain one.
  if (fill.empty() || border.empty()) return false;

  // One box around both shapes gives the two planes the same size and origin, so an offset means
  // the same pixel in either. right is inclusive: a run at x = 4 of length 3 ends at 6.
  int left = fill[0].x, right = left, bottom = fill[0].y, top = bottom;
  for (const std::vector<Span>* spans : {&fill, &border}) {
    for (const Span& span : *spans) {
      left = std::min(left, span.x);
      right = std::max(right, span.x + span.length - 1);
      bottom = std::min(bottom, span.y);
      top = std::max(top, span.y);
    }
  }
  glyph.left = left;
  glyph.top = top;
  glyph.width = right - left + 1;
  glyph.rows = top - bottom + 1;
  // Runs count y upwards but a plane starts with its top row, hence top - y. With left -3, top 20
  // and width 30, a run at x = 2, y = 18 starts at 2 * 30 + 5 = 65.
  auto fillPlane = [&](const std::vector<Span>& spans, std::vector<uint8_t>& plane) {
    plane.resize(size_t{1} * glyph.width * glyph.rows);
    for (const Span& span : spans)
      std::memset(&plane[size_t{1} * (top - span.y) * glyph.width + span.x - left], span.coverage,
                  span.length);
  };
  fillPlane(fill, glyph.coverage);
  fillPlane(border, glyph.border);
  // Holds the number of the last column with ink, counted from 0, not a count of columns: offset
  // 65 at width 30 is column 5.
  for (size_t at = 0; at < glyph.border.size(); ++at)
    if (glyph.border[at] || glyph.coverage[at])
      glyph.inkColumns = std::max(glyph.inkColumns, static_cast<int32_t>(at % glyph.width));
  return true;
}

bool Render(const TrueTypeFace& entry, uint32_t glyphIndex, GlyphShape shape, Glyph& glyph) {
  FT_Face face = entry.face.get();
  // Loading fills the face's one slot at its current size, and the renderers below work from that
  // slot. The advance is read from it in 64ths of a pixel.
  if (!LoadGlyph(face, glyphIndex)) return false;
  glyph.advance = face->glyph->advance.x;
  switch (shape) {
    case GlyphShape::kPlain:
      return RenderPlain(face, glyph);
    case GlyphShape::kFat:
      return RenderFat(entry.library.get(), face, glyph);
    case GlyphShape::kOutlined:
      return RenderOutlined(entry.library.get(), face, glyph);
  }
  return false;
}

}  // namespace

const Glyph* FindGlyph(int face, uint32_t glyphIndex, GlyphShape shape) {
  if (!FaceOf(face)) return nullptr;
  const TrueTypeFace& entry = gTrueTypeFont[face];
  // From the top: the glyph index from bit 32, the size from bit 4, two bits of shape, two of
  // face. Size 24 contributes 384. A fifth face or shape value would run into its neighbour's bits
  // and return wrong glyphs.
  uint64_t key =
      uint64_t{glyphIndex} << 32 | uint64_t(entry.pixelSize) << 4 | uint32_t(shape) << 2 | uint32_t(face);
  auto found = gGlyphs.find(key);
  if (found != gGlyphs.end()) return &found->second;

  Glyph glyph;
  // Failures aren't cached: the caller gets null, and the next request tries again.
  if (!Render(entry, glyphIndex, shape, glyph)) return nullptr;
  gGlyphBytes += sizeof(Glyph) + glyph.coverage.size() + glyph.border.size();
  return &gGlyphs.emplace(key, std::move(glyph)).first->second;
}

bool RenderTurnedGlyph(int face, uint32_t glyphIndex, const Turn& turn, int32_t& penX, int32_t& penY,
                       Glyph& glyph) {
  FT_Face handle = FaceOf(face);
  if (!handle || !LoadGlyph(handle, glyphIndex)) return false;
  FT_Matrix matrix = {turn.xx, turn.xy, turn.yx, turn.yy};
  FT_Vector pen = {penX, penY};
  // The advance is rounded to whole pixels before it is turned: 1000 becomes 1024, which is 16
  // pixels. The pen is in the same 64ths and moves on for the next glyph.
  FT_Vector advance = {(handle->glyph->advance.x + 32) & ~63, (handle->glyph->advance.y + 32) & ~63};
  FT_Glyph image = nullptr;
  if (FT_Get_Glyph(handle->glyph, &image) != 0) return false;
  // The pen is added as a shift, so left and top come out relative to the start of the text, not
  // to this glyph.
  bool moved = FT_Glyph_Transform(image, &matrix, &pen) == 0;
  if (moved) {
    FT_Vector_Transform(&advance, &matrix);
    penX += advance.x;
    penY += advance.y;
  }
  // On success the outline is destroyed and image becomes the bitmap; on failure it stays the
  // outline. The one release below fits both. The pen has already moved even if this step fails.
  bool rendered = moved && FT_Glyph_To_Bitmap(&image, FT_RENDER_MODE_NORMAL, nullptr, true) == 0;
  if (rendered) {
    auto* bitmap = reinterpret_cast<FT_BitmapGlyph>(image);
    CopyCoverage(bitmap->bitmap, glyph);
    glyph.left = bitmap->left;
    glyph.top = bitmap->top;
  }
  FT_Done_Glyph(image);
  return rendered;
}

// ---- Colours

static struct {
  char name[256];
  uint32_t colours[8];
} gFontInfo;

const char* InitTrueTypeFont(const char*, const char* name, uint32_t c1, uint32_t c2, uint32_t c3,
                             uint32_t c4, uint32_t c5, uint32_t c6, uint32_t c7, uint32_t c8) {
  // The last byte is never written and stays 0 from static storage, so a name of 256 bytes or more
  // is still terminated.
  std::strncpy(gFontInfo.name, name ? name : "", sizeof gFontInfo.name - 1);
  const uint32_t colours[] = {c1, c2, c3, c4, c5, c6, c7, c8};
  // The alpha byte is forced to full, so colours given as plain RGB come out opaque.
  for (int i = 0; i < 8; ++i) gFontInfo.colours[i] = colours[i] | 0xff000000;
  return gFontInfo.name;
}

uint32_t ColorID2RGB(int colourId) {
  uint16_t id = static_cast<uint16_t>(colourId);
  // Ids count from 1: 2 to 8 select the second to eighth colour, and other values fall back to the
  // first.
  return gFontInfo.colours[id >= 2 && id <= 8 ? id - 1 : 0];
}

uint16_t KRHDC_RGB2Pixel(const KRHDC*, uint32_t colour) {
  // Keeps the top five bits of each channel and sets bit 15: 0xFF8000 gives 31, 16, 0 and so
  // 0xFE00.
  uint32_t red = colour >> 19 & 31, green = colour >> 11 & 31, blue = colour >> 3 & 31;
  return static_cast<uint16_t>(0x8000 | red << 10 | green << 5 | blue);
}

// ---- Code pages

uint16_t gbk_conv_to_uc16(const uint8_t* character, int) {
  int lead = character[0], trail = character[1];
  // Each lead byte has 192 cells, for trails from 0x40 to 0xFF. 0xB0A1 is 47 * 192 + 97 = cell
  // 9121. Codes outside the table become 0x3000, the wide space.
  int cell = (lead - 0x81) * 192 + trail - 0x40;
  bool inside = lead >= 0x81 && trail >= 0x40 && cell < static_cast<int>(std::size(gbkunicode_map));
  return inside ? gbkunicode_map[cell] : 0x3000;
}

// Each half of the lead bytes has its low trail bytes first, then the high ones.
uint16_t jisx0208_1_char_offset(uint16_t code) {
  constexpr uint16_t kNoCell = std::size(jisx0208_1_unicode_map);
  int lead = code >> 8, trail = code & 0xff;
  bool firstHalf = lead >= 0x81 && lead <= 0x9f, secondHalf = lead >= 0xe0 && lead <= 0xef;
  if ((!firstHalf && !secondHalf) || trail < 0x40 || trail == 0x7f || trail > 0xfc) return kNoCell;
  int row = firstHalf ? lead - 0x81 : lead - 0xe0;
  // Four blocks follow one another: 31 leads by 63 low trails end at 1953, 31 by 125 high trails
  // at 5828, and 16 by 63 at 6836, where the last begins. 0x889F gives 1953 + 7 * 125 + 31 = 2859.
  return static_cast<uint16_t>(trail < 0x7f ? (firstHalf ? 0 : 5828) + row * 63 + trail - 0x40
                                            : (firstHalf ? 1953 : 6836) + row * 125 + trail - 0x80);
}

uint16_t jisx0208_1_conv_to_uc16(uint16_t code, int) {
  const size_t cell = jisx0208_1_char_offset(code);
  const uint16_t codePoint = cell < std::size(jisx0208_1_unicode_map) ? jisx0208_1_unicode_map[cell] : 0;
  // Codes without a cell and empty cells both become a question mark.
  return codePoint ? codePoint : '?';
}

uint16_t ksc2unicode(uint16_t code) {
  int lead = code >> 8, trail = code & 0xff;
  // The extension area: 190 cells for each lead, trails from 0x41. From lead 0xA1 on it owns only
  // trails below 0xA1; the higher ones belong to the 94 x 94 square handled below.
  if (lead >= 0x81 && lead <= 0xc6 && trail >= 0x41 && trail <= 0xfe && (lead < 0xa1 || trail < 0xa1))
    return cp949_hangul_to_unicode[(lead - 0x81) * 190 + trail - 0x41];
  if (lead < 0xa1 || lead > 0xfd || lead == 0xc9 || trail < 0xa1 || trail > 0xfe) return 0;
  // The square holds symbols, then Hangul from cell 1410 (0xB0A1), then Hanja from 3854 (0xCAA1).
  // Refusing lead 0xC9 above keeps out cells 3760 to 3853, which lie between the last two.
  int cell = (lead - 0xa1) * 94 + trail - 0xa1;
  if (cell >= 3854) return ksc5601_hanja_to_unicode[cell - 3854];
  if (cell >= 1410) return ksc5601_hangul_to_unicode[cell - 1410];
  return cell < static_cast<int>(std::size(ksc5601_symbol_to_unicode)) ? ksc5601_symbol_to_unicode[cell] : 0;
}

uint16_t CodePoint(int group, uint16_t code) {
  if (group == 1) return jisx0208_1_conv_to_uc16(code, 2);
  if (group == 2) return ksc2unicode(code);
  // The GBK lookup wants bytes, lead first, so the code is split here whatever the machine's byte
  // order.
  const uint8_t character[2] = {static_cast<uint8_t>(code >> 8), static_cast<uint8_t>(code)};
  return gbk_conv_to_uc16(character, 2);
}

// ---- Dot fonts and the character set: stored, never drawn with

namespace {
struct DotFont {
  uint8_t glyphBytes = 0, height = 0, rowBytes = 0;
  int32_t count = 0;
  std::vector<uint8_t> data;
};
DotFont gDotFont[10];
int gCharSet = 1;
}  // namespace

int SetDotFont(int slot, const void* image, int32_t size) {
  if (slot < 0 || slot > 9) return 0;
  DotFont& font = gDotFont[slot];
  // Emptied before the image is examined, so a refused image leaves the slot empty and not with
  // its old font.
  font = {};
  auto* bytes = static_cast<const uint8_t*>(image);
  if (!bytes || size <= 0) return 0;
  // Slot 9 has no header: the image is kept whole and counted in entries of four bytes.
  if (slot == 9) {
    font.count = size / 4;
    font.data.assign(bytes, bytes + size);
    return 1;
  }
  if (size < 8 || std::memcmp(bytes, "pov", 3) != 0) return 0;
  font.height = bytes[4];
  // One bit for each dot, rounded up to whole bytes: height 12 takes 2 bytes a row and 24 a glyph.
  font.rowBytes = static_cast<uint8_t>((font.height + 7) / 8);
  font.glyphBytes = static_cast<uint8_t>(font.height * font.rowBytes);
  // Catches a height of 0, which would otherwise divide by zero below.
  if (font.glyphBytes == 0) {
    font = {};
    return 0;
  }
  font.count = size / font.glyphBytes;
  font.data.assign(bytes + 8, bytes + size);
  return 1;
}

int KRSetChartSet(int value) { return gCharSet = value; }

}  // namespace ktv
