// The code with which guests tell their friends of the current activity.

#include "device/command_line.h"
#include "ktv/net/servers.h"
#include "ui/lists/qr_box.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/window/buttons.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr uint32_t kClose = kBackCommand;

// Shared by the handlers: Initialize fills it, Draw reads it, and Destroy empties it so that the
// picture isn't kept once the pop-up is gone.
QrCode code;

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  constexpr int kServicePort = 11000;
  void* block = nullptr;
  const int size = GetInternetDatabaseSql(
      CommandText("GetKTVRelatedActivityQrImg ActivityID:%d Roomip:%s", int(gnActivityID), m_szMyIP), &block,
      1, 0, kServicePort, 0);
  // Owns the answer's memory from here on, on every way out. A null block or a size of zero or
  // less is handed on as a length of 0, so a failed query can't make FromBytes read beyond the
  // block.
  const HeapBlock<char> bytes(static_cast<char*>(block));
  code = QrCode::FromBytes({bytes.get(), bytes && size > 0 ? size_t(size) : 0});
  return 1;
}

int Draw(WindowRecord& menu, int) {
  ShowOnly(menu, {kClose});
  const HDC to = BeginPopUp(menu);
  const KRRect& place = menu.rcWindow;
  DrawQrBox(to, code,
            {.place = {place.left + 162, place.top + 130, 186, 186}, .corners = QrCorners::kSquare});
  // Centred on the body without its right shadow, the halves of both edges being added. From 376
  // to 916 with a shadow of 30, a logo 100 wide starts at 188 + 393 = 581, which is the body's
  // middle, 631, less 50.
  if (const KRImage* logo = gpApachePic[45]) {
    KRFillBoxWithPng(to, place.left / 2 + (place.right - menu.nRightShadow - logo->mWidth) / 2,
                     place.top + 350, logo->mWidth, logo->mHeight, logo);
  }
  return 1;
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kClose) ClosePopUp(menu);
  return 1;
}

}  // namespace

void TopMenuRelateShardCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu,
      {.place = {376, 96, 916, 526}, .shadows = {0, 30, 30, 0}, .pageAgain = PageAgain::kWithNeighbours},
      {.Destroy = [](WindowRecord&) { code = {}; },
       .Initialize = Initialize,
       .HandleLBtnUp = RunCommand,
       .Draw = Draw});
}

}  // namespace ktv
