// The codes with which the phone applications are downloaded, six on a page.

#include <string>
#include <vector>

#include "ktv/cloud/qr_codes.h"
#include "ui/lists/qr_box.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

namespace {

enum Command : uint32_t { kPrevious = 0x113010, kNext = 0x113020 };
constexpr int kColumns = 3, kOnPage = 6;

// Initialize builds it anew and Destroy clears it. Its size goes into lDBTotal, which bounds the
// indices that Draw uses, so the two must change together.
std::vector<QrCode> codes;

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  codes.clear();
  // Held for the whole loop, because the pictures' contexts are read out of the shared table.
  LockGuard table(gLoadQRCodeLock);
  // Applications count from 1, up to and including ApplicationCount(). Those left out by their tag
  // leave no gap on the page, since codes are appended.
  for (int entry = 1; entry <= ApplicationCount(); ++entry) {
    const QRCodeDcInfo& application = gQRCodeDcInfo_st[size_t(entry)];
    if (application.tag != kAlipayTag && application.tag != kThirdTag)
      codes.push_back(QrCode::FromContext(application.pictures[0].dc.get()));
  }
  menu.lDBTotal = int(codes.size());
  return 1;
}

void UpdateButtons(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots()) {
    // lCurData is the first code of the page. With 8 codes the first page has 0 + 6 < 8, so kNext
    // is live; on the second 6 + 6 < 8 fails and only kPrevious is. Buttons that are neither get a
    // value here too, but the condition below is false for them.
    const bool leadsOn =
        button.dwID == kPrevious ? menu.lCurData > 0 : menu.lCurData + kOnPage < menu.lDBTotal;
    SetLiveIf(button, button.dwID == kPrevious || button.dwID == kNext, leadsOn ? kNormal : kDisabled);
  }
}

int Draw(WindowRecord& menu, int) {
  UpdateButtons(menu);
  const HDC to = BeginPopUp(menu);
  const int left = menu.rcWindow.left, top = menu.rcWindow.top;
  for (int n = 0; n < kOnPage && menu.lCurData + n < menu.lDBTotal; ++n) {
    // Fills row by row: n = 4 is column 1 of row 1, thus 87 + 191 = 278 from the left and 56 + 184
    // = 240 from the top.
    DrawQrBox(to, codes[size_t(menu.lCurData + n)],
              {.place = {left + 87 + 191 * (n % kColumns), top + 56 + 184 * (n / kColumns), 150, 150},
               .corners = QrCorners::kSmall});
  }
  // Without codes the label would read "1/0".
  if (codes.empty()) return 1;
  const std::string label = std::to_string(menu.lCurData / kOnPage + 1) + "/" +
                            std::to_string((menu.lDBTotal + kOnPage - 1) / kOnPage);
  // Centred by reckoning 8 pixels to a character: "1/2" counts as 24 wide.
  Canvas(to).Write(left + (menu.Width() - 8 * int(label.size())) / 2, top + 414, label,
                   {.colour = 0xFF787878}, menu.rcWindow.right);
  return 1;
}

int TurnPage(WindowRecord& menu, uint32_t command) {
  const int first = menu.lCurData + (command == kNext ? kOnPage : -kOnPage);
  // Refuses steps past either end, so lCurData stays a multiple of 6 that lies within the list: of
  // 8 codes, kNext from 6 would give 12, and kPrevious from 0 would give -6.
  if ((command != kNext && command != kPrevious) || first < 0 || first >= menu.lDBTotal) return 1;
  menu.lCurData = first;
  RefreshPopUp(menu);
  return 1;
}

}  // namespace

void TopMenuSoftwareDownloadCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu,
      {.place = {26, 151, 731, 608}, .shadows = {13, 20, 15, 13}, .pageAgain = PageAgain::kWithNeighbours},
      {.Destroy = [](WindowRecord&) { codes.clear(); },
       .Initialize = Initialize,
       .HandleLBtnUp = TurnPage,
       .Draw = Draw,
       .Counts = CountsAmong<~0u, kPrevious, kNext>});
}

}  // namespace ktv
