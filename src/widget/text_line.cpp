/*
 * Draws, measures and cuts GBK text with one drawing context that is set up afresh for each use. A
 * text first passes through Writable, which rewrites four-byte characters that the Chinese fonts
 * lack. Width builds the same Writable as Draw and DrawTurned, so foreign characters are measured
 * in the form in which they are drawn. Fit searches for the cut with Width, except for roomy
 * faces, and Shortened adds the dots to what Fit returns.
 */
#include "widget/text_line.h"

#include <algorithm>
#include <vector>

#include "device/code_pages.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "widget/glyphs.h"
#include "widget/osd_text.h"
#include "widget/text.h"

namespace ktv {

namespace {

// Borrows the bytes without copying, so the result is good only while the text's owner lives. The
// drawers take it as const, which is what makes the cast acceptable.
KRString ViewOf(std::string_view text) {
  return {int32_t(text.size()), int32_t(text.size()), const_cast<char*>(text.data())};
}

// Texts from phones and clouds bring Hangul, accents and smileys along.
bool IsForeignAt(std::string_view text, size_t at) { return gbk::BeginsWithFour(text.substr(at)); }

// In bytes. With hasSwitches a font switch counts as one unit, so that no cut falls inside it.
int32_t LengthAt(std::string_view text, int32_t at, bool hasSwitches) {
  return IsForeignAt(text, size_t(at)) ? int32_t(gbk::LengthAt(text, size_t(at)))
                                       : CharacterAt(ViewOf(text), at, hasSwitches).length;
}

// Where the text can be cut: behind each character and each font switch.
std::vector<int32_t> Ends(std::string_view text, bool hasSwitches) {
  // Ascending, and the last one is the text's length: "a#5#b" gives 1, 4, 5 with switches and 1,
  // 2, 3, 4, 5 without.
  std::vector<int32_t> ends;
  for (int32_t at = 0; at < int32_t(text.size());) ends.push_back(at += LengthAt(text, at, hasSwitches));
  return ends;
}

std::string SwitchTo(int font) { return "#" + std::to_string(font) + "#"; }

// What of a foreign character can be written: letters without their accents, Hangul in the Korean font.
std::string Written(std::string_view foreign, int font) {
  // The nearest GBK spelling comes first and needs no switch. Otherwise, in font 1, the Korean
  // bytes stand between "#7#" and "#1#"; without the second switch the rest of the text would stay
  // in the Korean font. A character that neither code page takes is left out.
  constexpr int kKoreanFont = 6;
  const std::string utf8 = gbk::ToUtf8LeavingOut(foreign), near = NearlyConvertedTo("gbk", utf8);
  if (!near.empty()) return near;
  const std::string korean = ConvertedTo("cp949", utf8);
  return korean.empty() ? "" : SwitchTo(kKoreanFont + font % 3) + korean + SwitchTo(font);
}

// A Chinese text as the drawers can write it.
struct Writable {
  // Without a foreign character, or from font 3 on, text stays a view of the caller's bytes.
  // Otherwise it points into changed, so use the object where it was built and don't copy it.
  Writable(std::string_view given, const TextFace& givenFace) : text(given), face(givenFace) {
    constexpr int kChineseFonts = 3;
    size_t at = 0;
    while (at < given.size() && !IsForeignAt(given, at)) at += gbk::LengthAt(given, at);
    if (at == given.size() || face.font >= kChineseFonts) return;
    for (at = 0; at < given.size();) {
      // Cut with the caller's hasSwitches: a real "#5#" arrives whole and is copied as it is,
      // while a guest's "#" arrives alone and gets a switch behind it.
      const size_t length = size_t(LengthAt(given, int32_t(at), face.hasSwitches));
      const std::string_view character = given.substr(at, length);
      changed += IsForeignAt(given, at) ? Written(character, face.font) : std::string(character);
      if (character == "#") changed += SwitchTo(face.font);  // so that the guest's own "#5#" stays a text
      at += length;
    }
    // Only after the loop, because appending can move the string's buffer.
    text = changed;
    face.hasSwitches = true;
    if (face.way == TextFace::kOutlined) face.way = TextFace::kBordered;  // the other one knows one font
  }

  std::string changed;
  std::string_view text;
  TextFace face;
};

}  // namespace

bool TextWriter::Use(const TextFace& face) {
  if (!context_) return false;
  const KRTextFont font = {face.font, face.size, face.colour, face.colour};
  // Set on each call, because drawing by character leaves the font of the text's last switch in
  // the context.
  KRHDC_setTextFont(context_.get(), &font);
  KRHDC_setForeground(context_.get(), face.colour);
  context_->keepsSwitches = !face.hasSwitches;
  return true;
}

// The place is a copy, since KRHDC_drawString_BF moves its top. The context holds the caller's HDC
// for the length of this call only.
void TextWriter::Draw(HDC to, KRRect place, std::string_view given, const TextFace& givenFace) {
  const Writable writable(given, givenFace);
  const TextFace& face = writable.face;
  if (!to || writable.text.empty() || !Use(face)) return;
  context_->hdc = to;
  const KRString view = ViewOf(writable.text);
  switch (face.way) {
    case TextFace::kByCharacter:
      KRHDC_drawString_BF(context_.get(), &place, &view, 0);
      break;
    case TextFace::kLaidOut:
      KRHDC_drawString_NewFont(context_.get(), &place, &view);
      break;
    case TextFace::kBordered:
      KROsd_DrwBorderString_New(context_.get(), &place, &view);
      break;
    case TextFace::kOutlined:
      KRDrwBorderString_New(context_.get(), &place, &view, face.outline);
      break;
  }
  context_->hdc = nullptr;
}

void TextWriter::DrawTurned(HDC to, const KRRect& place, std::string_view text, const TextFace& face,
                            int degrees) {
  const Writable writable(text, face);
  if (!to || writable.text.empty() || !Use(writable.face)) return;
  context_->hdc = to;
  const KRString view = ViewOf(writable.text);
  KRHDC_drawString_NewFont1(context_.get(), &place, &view, degrees);
  context_->hdc = nullptr;
}

int TextWriter::Width(std::string_view given, const TextFace& givenFace) {
  const Writable writable(given, givenFace);
  const TextFace& face = writable.face;
  if (writable.text.empty() || !Use(face)) return 0;
  const KRString view = ViewOf(writable.text);
  // Half the largest integer leaves room for adding to the right edge without overflow. The height
  // of one line keeps the text from wrapping, and with left at 0 the end position is also the
  // width.
  const KRRect endless = {0, 0, INT32_MAX / 2, face.size};
  int32_t end = 0, bytes = 0;
  switch (face.way) {
    case TextFace::kByCharacter:  // not KRHDC_drawStr_GetLength: it gives letters more room than they take
      KRHDC_drawString_GetStringLength(context_.get(), &endless, &view, &end, 0);
      return end;
    case TextFace::kLaidOut:
      return KRHDC_drawStr_NewFont_GetLength(context_.get(), &endless, &view);
    case TextFace::kBordered:
      return KROsd_DrwBorderString_GetDrawLen(context_.get(), &endless, &view, &end, &bytes);
    case TextFace::kOutlined:
      return KROsd_NewGetLength_DrwBorderString(context_.get(), &endless, &view, face.outline);
  }
  return 0;
}

// The result is a view into the caller's text, not into the rewritten one. A roomy face is
// measured on the text as given; end starts at the full length, which stands when there is no
// context.
std::string_view TextWriter::Fit(std::string_view text, const TextFace& face, int width) {
  if (face.isRoomy) {
    const KRString view = ViewOf(text);
    int32_t end = int32_t(text.size());
    if (Use(face)) KRHDC_drawStr_GetLength(context_.get(), &view, width, &end, 0, 0);
    return text.substr(0, std::min<size_t>(end, text.size()));
  }
  if (Width(text, face) <= width) return text;
  const std::vector<int32_t> ends = Ends(text, face.hasSwitches);
  // A binary search, which relies on a longer beginning never being narrower. With ends 2, 4, 6 at
  // widths 16, 32, 48 and room for 40, tooLong points at 6 and the cut is at 4. If even the first
  // character is too wide, nothing is left.
  const auto tooLong = std::partition_point(
      ends.begin(), ends.end(), [&](int32_t end) { return Width(text.substr(0, end), face) <= width; });
  return text.substr(0, tooLong == ends.begin() ? 0 : tooLong[-1]);
}

// The dots' width is taken off first: with 100 pixels and dots of 16, the text gets 84. If no
// character fits beside them the result is empty, without dots.
std::string TextWriter::Shortened(std::string_view text, const TextFace& face, int width) {
  constexpr std::string_view kRest = "..";
  if (Width(text, face) <= width) return std::string(text);
  const std::string_view fitting = Fit(text, face, width - Width(kRest, face));
  return fitting.empty() ? "" : std::string(fitting).append(kRest);
}

}  // namespace ktv
