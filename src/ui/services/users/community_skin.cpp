/*
 * Lays out the buttons of the login pop-up and draws its background, form boxes and round badges
 * with plain shapes and text. MakeLoginSkin appends the buttons of the tabs, the cards and both
 * forms together, each with an id that tells its class and number. KSongLoginBgRecreate draws only
 * the form it is given. Both take the field places from the same FormPlaces, so a drawn box and
 * the button over it coincide.
 */
#include "ui/services/users/community_skin.h"

#include "osd/drawing.h"
#include "ui/services/users/users.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv::users {

namespace {

constexpr uint32_t kBody = 0xFF262D4A, kFace = 0xFF3C4466, kAccent = 0xFFFFB040, kDark = 0xFF141A31;
constexpr int kBoxWidth = 395, kBoxHeight = 38;

void LayRoundedBox(HDC to, const KMRect& box, int radius, uint32_t colour) {
  const MemoryDC shape(CreateCompatibleDCEx(nullptr, box.w, box.h));
  if (!shape) return;
  FillRoundedBox(shape.get(), {0, 0, box.w, box.h}, radius, colour);
  LayAt(to, box.x, box.y, shape.get());
}

// Normal, pressed and held.
Picture Frames(int width, int height, const char* caption) {
  // The frames lie below one another in one picture: at a height of 44 they start at 0, 44 and 88.
  constexpr struct {
    uint32_t face, ink;
  } kLooks[] = {{kFace, 0xFFFFFFFF}, {kAccent, kDark}, {kDark, kAccent}};
  constexpr int kSize = 20;
  const Picture frames = OwnPicture(CreateCompatibleDCEx(nullptr, width, int(std::size(kLooks)) * height));
  if (!frames) return nullptr;
  Canvas canvas(frames.get());
  for (int top = 0; const auto& [face, ink] : kLooks) {
    FillRoundedBox(frames.get(), {0, top, width, height}, 12, face);
    canvas.WriteCentred(width / 2, top + (height - kSize) / 2, caption, {.size = kSize, .colour = ink});
    top += height;
  }
  return frames;
}

}  // namespace

void MakeLoginSkin(WindowRecord& menu) {
  auto add = [&](LoginClass kind, int number, const KMRect& box, const char* caption = nullptr) {
    Hotspot& button = menu.Hotspots().emplace_back();
    // The second kTurnCards button adds 0xF000 and 2 to the base, which ClassOf and NumberOf take
    // apart again.
    button.dwID = kCommunityLoginPopUp | kind << 12 | uint32_t(number);
    button.rcHotspot = {box.x, box.y, box.x + box.w, box.y + box.h};
    // The shift binds tighter than the bars, so only the last kStateFrame is moved, by kHeld.
    button.wFlags = caption ? kStateFrame | kPressedFrame | kStateFrame >> kHeld : kStateFrame;
    if (caption) button.hBitmap = Frames(box.w, box.h, caption);
  };
  auto addFields = [&](LoginClass kind, const FormPlaces& form) {
    // Fields are numbered from 1, so a form's other buttons must start above them: sign-in has
    // fields 1 and 2, then kAppCodeNumber 3.
    for (int n = 0; n < form.fields; ++n)
      add(kind, n + 1, {form.box.x, form.box.y + form.pitch * n, kBoxWidth, kBoxHeight});
  };
  add(kLoginTab, 1, {24, 18, 130, 44}, "选择用户");
  add(kLoginTab, 2, {166, 18, 130, 44}, "用户登录");
  add(kLoginTab, 3, {308, 18, 130, 44}, "快速注册");
  add(kCloseLogin, 1, {580, 18, 80, 44}, "关闭");
  for (int n = 0; n < kCardsAPage; ++n)
    add(kUserCard, n + 1, {PhotoPlace(n).x, BadgePlace(n).y, kPhotoSide, 160});
  add(kTurnCards, 1, {470, 347, 50, 42}, "<");
  add(kTurnCards, 2, {602, 347, 50, 42}, ">");
  addFields(kOfSignIn, kSignInPlaces);
  add(kOfSignIn, kAppCodeNumber, {30, 234, 132, 48}, "手机客户端");
  add(kOfSignIn, kSignInNumber, {282, 234, 200, 48}, "立即登录");
  addFields(kOfRegistration, kRegistrationPlaces);
  add(kOfRegistration, kRegisterNumber, {185, 335, 200, 48}, "立即注册");
}

void KSongLoginBgRecreate(HDC to, const FormPlaces* form, int focus) {
  constexpr const char* kSignInLabels[] = {"用户名", "密码"};
  constexpr const char* kRegistrationLabels[] = {"用户名", "昵称", "密码", "确认密码"};
  if (!to) return;
  ClearArea(to, {0, 0, kLoginWidth, kLoginHeight});
  FillRoundedBox(to, {0, 0, kLoginWidth, kLoginHeight}, 18, kBody);
  Canvas canvas(to);
  for (int n = 0; form && n < form->fields; ++n) {
    const int x = form->box.x, y = form->box.y + form->pitch * n;
    // The second box is 2 pixels smaller on each side and covers the first but for a rim, which
    // carries the focus colour.
    LayRoundedBox(to, {x, y, kBoxWidth, kBoxHeight}, 8, n == focus ? kAccent : kFace);
    LayRoundedBox(to, {x + 2, y + 2, kBoxWidth - 4, kBoxHeight - 4}, 6, kDark);
    // The form is recognised by its number of fields alone, 2 or 4, so the two forms must keep
    // different counts.
    const bool signsIn = form->fields == kSignInPlaces.fields;
    canvas.WriteRight(x - 14, y + 9, signsIn ? kSignInLabels[n] : kRegistrationLabels[n], {.size = 20});
  }
}

void DrawCross(HDC to, int x, int y, uint32_t colour) {
  // 36 less two rims of 5 leaves 26, and a radius of half that makes the box a disc.
  constexpr int kRim = 5, kSide = kBadgeSide - 2 * kRim;
  LayRoundedBox(to, {x + kRim, y + kRim, kSide, kSide}, kSide / 2, colour);
  Canvas(to).WriteCentred(x + kBadgeSide / 2, y + 7, "×", {.size = 20});
}

}  // namespace ktv::users
