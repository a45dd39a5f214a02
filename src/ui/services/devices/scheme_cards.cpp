#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ui/services/devices/schemes.h"
#include "widget/krdc.h"

namespace ktv {

std::string DateOf(const LocalSchemeInfo& scheme) {
  std::string date(gbk::Field(scheme.date));
  const size_t end = date.find(' ');
  if (end == std::string::npos) return {};
  date.resize(end);
  for (int n = 0; n < 2; ++n) {
    if (const size_t slash = date.find('/'); slash != std::string::npos) date[slash] = '-';
  }
  return date;
}

void drawPublicSchemeItem(HDC to, int y, const SchemeInfo& scheme, const std::vector<Picture>& pictures) {
  const int right = WidthOf(pictures[kSchemePicture]) - 10;
  LayPicture(to, 0, y, pictures[kSchemePicture]);
  if (scheme.isRecommended) LayPicture(to, 310, y, pictures[kRecommended]);
  LayPicture(to, 20, y + 121, pictures[kLocation]);
  Canvas canvas(to);
  canvas.Write(20, y + 17, gbk::Field(scheme.name), PageText(), scheme.isRecommended ? 305 : right);
  canvas.Write(20, y + 52, CommandText("被%d个包房使用", scheme.rooms), PageText(), right);
  const std::string provider(gbk::Field(scheme.provider)), date = DateOf(scheme);
  if (!provider.empty())
    canvas.Write(20, y + 87, CommandText("由%s提供", provider.c_str()), PageText(), right);
  if (date.empty()) return;
  const std::string publisher(gbk::Field(scheme.publisher));
  canvas.Write(50, y + 121, CommandText("%s %s 发布", publisher.c_str(), date.c_str()), PageText(), right);
}

void drawLocalSchemeItem(HDC to, int x, int y, const LocalSchemeInfo& scheme, bool isPressed,
                         const std::vector<Picture>& pictures) {
  constexpr int kTextWidth = 130;
  const Picture& card = pictures[kRoomSchemePicture];
  const int width = WidthOf(card), height = HeightOf(card) / 2;
  KRBitBlt(to, x, y, width, height, card.get(), 0, isPressed ? height : 0);
  Canvas canvas(to);
  canvas.Write(x + 11, y + 12, canvas.Fit(gbk::Field(scheme.name), PageText(), kTextWidth), PageText());
  canvas.Write(x + 11, y + 47, DateOf(scheme), PageText());
  if (scheme.isRecommended) LayPicture(to, x + 142, y, pictures[kRecommendedSmall]);
  if (scheme.isPublished) LayPicture(to, x + 168, y, pictures[kPublished]);
}

}  // namespace ktv
