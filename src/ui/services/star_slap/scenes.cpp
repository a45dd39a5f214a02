/*
 * Draws the scenes that Round produces: the panel into a layer given by the caller, the TV picture
 * into ghScrMemDC7 and from there to the TV in one copy. Both read the pictures from
 * gPage->resources, so a page must be open. Each drawing starts from a cleared area and lays
 * things from back to front, so the order of the calls decides what covers what.
 */
#include "ui/services/star_slap/scenes.h"

#include <algorithm>

#include "osd/drawing.h"
#include "osd/phones/phone_overlays.h"
#include "ui/services/star_slap/game.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"

namespace ktv::star_slap {

namespace {

constexpr KRPoint kAttacker = {66, 186}, kFirstProp = {343, 461}, kTimer = {515, 92};
constexpr int kPropPitch = 118, kCountDownTop = 108;
constexpr KRPoint kStar = {893, 131}, kStarName = {1070, 162}, kPropOnStar = {975, 220}, kBubble = {737, 153};

void Lay(HDC to, KRPoint at, const Picture& picture) { LayAt(to, at.x, at.y, picture.get()); }

void PaPaPaVODShowTimer(HDC to, int seconds) {
  // The tens digit is looked up even below 10, where it isn't drawn, because its width holds the
  // units in their column: 7 stands where the 5 of 15 stood.
  const HDC tens = SkinPicture(kDigits, seconds / 10);
  if (seconds >= 10) LayAt(to, kTimer.x, kTimer.y, tens);
  LayAt(to, kTimer.x + 3 + (tens ? WidthOf(tens) : 0), kTimer.y, SkinPicture(kDigits, seconds % 10));
}

void PaPaPaOsdShowDialog(HDC to, const Bubble& bubble) {
  const HDC picture = SkinPicture(kBubbles, bubble.picture);
  if (!picture || bubble.first.empty()) return;
  LayAt(to, kBubble.x, kBubble.y, picture);
  const auto write = [&](std::string_view line, int y) {
    papapaDrwaStrOnDC(to, line,
                      {kBubble.x + (WidthOf(picture) - 9 * int(line.size())) / 2 + 1, kBubble.y + y}, 18);
  };
  // A lone line sits at 27, about midway between the two rows at 18 and 35.
  write(bubble.first, bubble.second.empty() ? 27 : 18);
  write(bubble.second, 35);
}

}  // namespace

void PaPaPaVODDrewPlayDC(HDC layer, const PanelScene& scene) {
  const Resources& all = gPage->resources;
  WindowRecord& view = View();
  ClearArea(layer, view.rcWindow);
  Lay(layer, kAttacker, all.attack[size_t(scene.attackFrame)]);
  if (const Hotspot* slap = view.Find(IdOf(kSlap)))
    LayButton(layer, *slap, {view.rcWindow.left, view.rcWindow.top});
  PaPaPaVODShowTimer(layer, scene.timer);
  for (size_t n = 0; n < all.props.size(); ++n) {
    // A prop shows its `down` picture only while one of its kind is in the air; once landed it has
    // left scene.flying, and `show` returns.
    const bool flies = std::ranges::count(scene.flying, n, &FlyingProp::prop) > 0;
    Lay(layer, {kFirstProp.x + kPropPitch * int(n), kFirstProp.y},
        flies ? all.props[n].down : all.props[n].show);
  }
  for (const auto& [prop, x, y] : scene.flying) Lay(layer, {x, y}, all.props[prop].fly);
}

// Put together aside, so that the TV never gets half of it.
void ShowOnTv(const TvScene& scene, const PaPaPaStar& star) {
  const HDC to = ghScrMemDC7;
  ClearArea(to, kScreen);
  if (scene.hasStar) {
    Lay(to, kStarName, star.namePicture);
    Lay(to, kStar, star.poses[scene.pose]);
  }
  PaPaPaOsdShowDialog(to, scene.bubble);
  // A negative countDown means no number, so it must not reach SkinPicture as an index.
  if (const HDC number = scene.countDown >= 0 ? SkinPicture(kCountDown, scene.countDown) : nullptr)
    LayAt(to, (kScreen.right - WidthOf(number)) / 2, kCountDownTop, number);
  const std::vector<PaPaPaProp>& props = gPage->resources.props;
  for (size_t n = 0; n < props.size(); ++n) {
    // Props on the star share one place, so a later one in the list covers an earlier one.
    if (scene.props[n]) Lay(to, kPropOnStar, props[n].hit);
  }
  if (PaPaPaOsdUpdataDC) KROsdBitBlt(PaPaPaOsdUpdataDC, 0, 0, kScreen.right, kScreen.bottom, to, 0, 0);
}

void PaPaPaOsdClearDialog(HDC picture) {
  // The caller doesn't say which bubble was drawn, so the areas of both are cleared, each by the
  // size of its own picture.
  for (int bubble : {0, 1}) {
    if (const HDC shape = SkinPicture(kBubbles, bubble))
      ClearArea(picture, {kBubble.x, kBubble.y, kBubble.x + WidthOf(shape), kBubble.y + HeightOf(shape)});
  }
}

}  // namespace ktv::star_slap
