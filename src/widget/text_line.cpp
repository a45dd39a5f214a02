#include "widget/text_line.h"

#include <algorithm>
#include <vector>

#include "device/krstring.h"
#include "widget/glyphs.h"
#include "widget/osd_text.h"
#include "widget/text.h"

namespace ktv {

namespace {

KRString ViewOf(std::string_view text) {
  return {int32_t(text.size()), int32_t(text.size()), const_cast<char*>(text.data())};
}

// Where the text can be cut: behind each character and each font switch.
std::vector<int32_t> Ends(std::string_view text, bool hasSwitches) {
  const KRString view = ViewOf(text);
  std::vector<int32_t> ends;
  for (int32_t at = 0; at < view.mLength;) ends.push_back(at += CharacterAt(view, at, hasSwitches).length);
  return ends;
}

}  // namespace

bool TextWriter::Use(const TextFace& face) {
  if (!context_) return false;
  const KRTextFont font = {face.font, face.size, face.colour, face.colour};
  KRHDC_setTextFont(context_.get(), &font);
  KRHDC_setForeground(context_.get(), face.colour);
  context_->keepsSwitches = !face.hasSwitches;
  return true;
}

void TextWriter::Draw(HDC to, KRRect place, std::string_view text, const TextFace& face) {
  if (!to || text.empty() || !Use(face)) return;
  context_->hdc = to;
  const KRString view = ViewOf(text);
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
  if (!to || text.empty() || !Use(face)) return;
  context_->hdc = to;
  const KRString view = ViewOf(text);
  KRHDC_drawString_NewFont1(context_.get(), &place, &view, degrees);
  context_->hdc = nullptr;
}

int TextWriter::Width(std::string_view text, const TextFace& face) {
  if (text.empty() || !Use(face)) return 0;
  const KRString view = ViewOf(text);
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

std::string_view TextWriter::Fit(std::string_view text, const TextFace& face, int width) {
  if (face.isRoomy) {
    const KRString view = ViewOf(text);
    int32_t end = int32_t(text.size());
    if (Use(face)) KRHDC_drawStr_GetLength(context_.get(), &view, width, &end, 0, 0);
    return text.substr(0, std::min<size_t>(end, text.size()));
  }
  if (Width(text, face) <= width) return text;
  const std::vector<int32_t> ends = Ends(text, face.hasSwitches);
  const auto tooLong = std::partition_point(
      ends.begin(), ends.end(), [&](int32_t end) { return Width(text.substr(0, end), face) <= width; });
  return text.substr(0, tooLong == ends.begin() ? 0 : tooLong[-1]);
}

std::string TextWriter::Shortened(std::string_view text, const TextFace& face, int width) {
  constexpr std::string_view kRest = "..";
  if (Width(text, face) <= width) return std::string(text);
  const std::string_view fitting = Fit(text, face, width - Width(kRest, face));
  return fitting.empty() ? "" : std::string(fitting).append(kRest);
}

}  // namespace ktv
