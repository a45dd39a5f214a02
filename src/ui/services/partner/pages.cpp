#include "ui/services/partner/pages.h"

#include <algorithm>

#include "ui/lists/picture_store.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/way_back.h"

namespace ktv {

namespace {

constexpr int kByCard = 1;
constexpr int kSliderPicture = 171, kNoPhotoPicture = 172;

void LayPart(HDC to, const KMRect& box, HDC picture, int top) {
  constexpr int kOver = 49;
  KRBitBltEx(to, box.x, box.y, box.w, box.h, kOver, picture, 0, top, box.w, box.h, to, box.x, box.y, box.w,
             box.h, 0, 255);
}

void RoundUpperCorners(HDC to, const KMRect& box) {
  constexpr int kSide = 12;
  for (const auto& [mask, x] :
       {std::pair(gCircularBeadDC[0], box.x), {gCircularBeadDC[2], box.x + box.w - kSide}}) {
    if (mask) CutByMask(to, x, box.y, mask);
  }
}

}  // namespace

void BackToSection(WindowRecord&, int) { LeavePage(); }
KeyLook NeverPressed(const WindowRecord&, int) { return KeyLook::kGreyed; }
bool NoCounter(const WindowRecord&) { return false; }

// ---- Staff

std::string CardFor(uint32_t key, std::string_view prompt) {
  std::string card = GetTovelCardIdNo();
  if (card.empty()) {
    KRMessageBox(prompt, kPrompt);
    gnTovelLastButtonID = int(kPageKeys | key);  // a message that the prompt replaces would clear it
  }
  return card;
}

void AskSignature(uint32_t key, std::string_view prompt, uint32_t purpose,
                  std::function<void(const Signature&)> then) {
  if (GetTovelCheckType() != kByCard) {
    return OpenPartnerLogin(purpose, [then](const std::string& number, const std::string& password) {
      then({false, number, password});
    });
  }
  const std::string card = CardFor(key, prompt);
  if (card.empty()) return;
  then({true, card, ""});
}

bool FindStaff(const Signature& by) {
  gpTovelStaff = GetTovelStaff(by.isCard, by.number, by.password);
  return gpTovelStaff != nullptr;
}

void DrawCardLine(Canvas& canvas) {
  if (const size_t digits = GetTovelCardIdNo().size())
    canvas.WriteRight(1189, 131, "刷卡:" + std::string(digits, '*'), {2, 20, 0xFFA4A4A4});
}

TovelAnswer AskCardHolder(TovelOperation operation, const std::string& card) {
  return GetDataBaseForTovel(operation, {"0", card, "", "", ""});
}

void CardHolder::Follow() {
  const std::string card = GetTovelCardIdNo();
  if (card.empty())
    answer_ = {};
  else if (swipe_ != TovelSwipes())
    answer_ = AskCardHolder(operation_, card);
  swipe_ = TovelSwipes();
}

// ---- Drawing

void WriteBetween(Canvas& canvas, int left, int right, int y, std::string_view text, const TextStyle& style) {
  canvas.WriteCentred((left + right) / 2, y, canvas.Fit(text, style, right - left), style);
}

const Hotspot* KeyOfClass(const WindowRecord& window, uint32_t id, uint32_t mask) {
  if (!window.pHotspot) return nullptr;
  const auto key =
      std::ranges::find_if(*window.pHotspot, [=](const Hotspot& one) { return (one.dwID & mask) == id; });
  return key == window.pHotspot->end() ? nullptr : &*key;
}

void LaySkinPicture(HDC to, int x, int y, int number, int width, int height) {
  const KRImage* image = gpPngPic[number];
  if (const MemoryDC picture(image ? CreateCompatibleDCExFromImage(ghDC, image) : nullptr); picture)
    LayPart(to, {x, y, std::min(width, image->mWidth), std::min(height, image->mHeight)}, picture.get(), 0);
}

void DrawSlider(HDC to, const WindowRecord& window, const Hotspot* track, const Pager& pager) {
  const KRImage* slider = gpPngPic[kSliderPicture];
  if (!track || !slider || pager.Pages() < 2) return;
  const KRRect place = PlaceOf(window, track->rcHotspot);
  const int way = place.bottom - place.top - slider->mHeight;
  LaySkinPicture(to, place.left, place.top + way * pager.page / (pager.Pages() - 1), kSliderPicture);
}

// A photo that is too high loses a quarter of the excess above, and the rest below.
void DrawStaffPhoto(HDC to, const WindowRecord& view, const std::string& photoNumber, int foot) {
  constexpr int kFootOfStandIn = 49, kHighest = 4;  // times its width
  const Hotspot* key = KeyOfClass(view, 0, 0xFF00);
  if (!key) return;
  const KRRect frame = PlaceOf(view, key->rcHotspot);
  const int width = frame.right - frame.left - 2, height = frame.bottom - frame.top;
  if (width < 1 || height <= foot) return;
  const Picture photo = PictureAt(TovelPhotoAddress(photoNumber), {width, kHighest * width},
                                  {view.dwModuleID}, {.fit = Fitting::kToWidth})
                            .picture;
  if (!photo)
    return LaySkinPicture(to, frame.left, frame.top, kNoPhotoPicture, width + 2, height - kFootOfStandIn);
  const KMRect box = {frame.left + 1, frame.top + 1, width, std::min<int>(HeightOf(photo), height - foot)};
  LayPart(to, box, photo.get(), (HeightOf(photo) - box.h) / 4);
  RoundUpperCorners(to, box);
}

}  // namespace ktv
