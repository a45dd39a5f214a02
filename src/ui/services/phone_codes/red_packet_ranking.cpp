// Who has got and who has given the most in red packets, beside the room's code for sending one.

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/statistics.h"
#include "ui/lists/picture_store.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

namespace {

enum SkinPicture { kMask, kPinkRing, kYellowRing, kTip };  // of gRedPacketCircle

// What sets the two blocks of the ranking apart; DrawRank and DrawHead do the rest alike for both.
// `top` counts from the pop-up's upper edge.
struct Rank {
  const char* title;
  uint32_t colour;
  int top;
  SkinPicture ring;
};
constexpr int kTextLeft = 244, kCodeLeft = 450;  // in the pop-up
constexpr Rank kReceiver = {"花魁榜", 0xFFFA4C8E, 215, kPinkRing},
               kSender = {"土豪榜", 0xFFFFC937, 367, kYellowRing};

void DrawHead(HDC to, const WindowRecord& menu, const Rank& rank, const std::string& address) {
  constexpr int kSide = 80, kRing = 4;
  // The head begins 36 below its block's top: for kReceiver at 215 + 36 = 251 in the pop-up.
  const int x = menu.rcWindow.left + 149, y = menu.rcWindow.top + rank.top + 36;
  const StoredPicture head = PictureAt(address, {kSide, kSide}, {menu.dwModuleID},
                                       {.mask = gRedPacketCircle[kMask].hDC, .fetch = PictureOfWebServer});
  if (head.state == PictureState::kMissing)
    KRDebugFunction("ui/red_packet_ranking", __LINE__, "Get_gpModuleImage KRImageLoadSync == NULL");
  // Checked apart from the state, since a picture can be lacking without being kMissing. The ring
  // is then left out too, so no empty one is seen.
  if (!head.picture) return;
  // The ring starts 4 pixels further out on both axes and goes first, so that the head lies on top
  // of it.
  LayAt(to, x - kRing, y - kRing, gRedPacketCircle[rank.ring].hDC);
  LayAt(to, x, y, head.picture.get());
}

void DrawRank(HDC to, const WindowRecord& menu, const Rank& rank, const RedPacketTopEntry& guest) {
  constexpr int kFirstLine = 41, kPitch = 30, kGap = 16;
  constexpr TextStyle kStyle = {1, 18};
  const int x = menu.rcWindow.left + kTextLeft, right = BodyOf(menu).right;
  int y = menu.rcWindow.top + rank.top;
  Canvas canvas(to);
  canvas.Write(x, y, rank.title, {1, 24, rank.colour, true}, right);
  y += kFirstLine;
  // A nickname gets 450 - 16 - 244 = 190 pixels, so that it ends 16 before the room's code. The
  // three lines stand 41, 71 and 101 below the block's top.
  for (const std::string& line :
       {canvas.Shortened(guest.nickname, kStyle, kCodeLeft - kGap - kTextLeft),
        CommandText("红包总金额:%d元", guest.yuan), CommandText("红包总个数:%d个", guest.count)}) {
    canvas.Write(x, y, line, kStyle, right);
    y += kPitch;
  }
  DrawHead(to, menu, rank, guest.picture);
}

int Draw(WindowRecord& menu, int) {
  ShowOnly(menu, {});
  const HDC to = BeginPopUp(menu);
  // Held while both blocks are painted, because DrawRank takes its guests by reference out of
  // gpRedPackList.
  LockGuard ranking(gRedPacketListMutex);
  // Without a ranking the pop-up still shows the code below.
  if (gpRedPackList) {
    DrawRank(to, menu, kReceiver, gpRedPackList->receiver);
    DrawRank(to, menu, kSender, gpRedPackList->sender);
  }
  LayAt(to, menu.rcWindow.left + kCodeLeft, menu.rcWindow.top + 278, gRedPacketSmallCode.dc.get());
  return 1;
}

// The tip points at the bar's phone button.
void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  ShowFramed(menu, button, code);
  // Painted when the pop-up is shown whole, not for a single button; the low 16 bits of `code`
  // tell which it is. It goes straight to ghDC, left of the pop-up, and after the frame.
  if (!button && (code & 0xFFFF) == kShowWhole) LayAt(ghDC, 6, 491, gRedPacketCircle[kTip].hDC);
}

}  // namespace

// Has neither Initialize nor a handler for buttons: Draw takes the ranking and the code from the
// globals each time, so they are as new as the last painting.
void PhoneAppendMediaTopMenuCreate(WindowRecord& menu) {
  WipeLoginInfo();
  SaveOperateButtonData(1, 1, 1, 0, "A100000032");
  SetUpPopUp(
      menu,
      {.place = {250, 36, 1030, 686}, .shadows = {115, 115, 115, 115}, .entrance = Entrance::kFromCorner},
      {.Draw = Draw, .Show = Show});
}

}  // namespace ktv
