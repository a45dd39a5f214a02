// A complaint about a hostess: the partner's reasons roll under the finger, and a staff card sends one.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "ui/services/partner/pages.h"
#include "ui/services/partner/partner.h"
#include "ui/window/buttons.h"
#include "ui/window/finger.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// Shows the partner's complaint reasons six to a page, lets a finger drag the pages up and down,
// and sends the chosen reason with a staff card. OpenComplaint stores whom and which stay it
// concerns, Initialize adds the reasons, and Destroy clears it all. The texts are drawn once on an
// off-screen sheet three pages high; Draw copies a window of it, shifted by the drag. Press, Move
// and Release keep that shift in drag, whose finger state also decides whether the rows are live
// keys or pictures on the sheet.
enum Key : uint32_t { kSubmit = 0x1000, kRow = 0x2000, kClose = 0x3000, kTrack = 0x4000 };
// The second byte gives the kind of key and the lowest four bits the row, counted from 1: 0x2003
// is the third row.
constexpr uint32_t kClassMask = 0xFF00;
constexpr KRRect kList = {102, 170, 548, 470};  // in the pop-up
// The height is 300, so a row takes 50.
constexpr int kWidth = kList.right - kList.left, kHeight = kList.bottom - kList.top, kRows = 6;
constexpr char kNetworkError[] = "网络错误!";

// The chosen index counts through all reasons, not just those of the page, so it survives turning
// pages; -1 means none is chosen.
struct Complaint {
  std::string hostess = {}, roomSerial = {};
  std::vector<TovelComplaintType> reasons = {};
  int page = 0, chosen = -1;
  MemoryDC sheet = {};  // the texts of the page, between those of its neighbours

  Pager Pages() const { return {int(reasons.size()), kRows, page}; }
};
Complaint complaint;

struct Drag {
  Finger finger;
  // Positive when the list is pulled down; Move keeps it within one page height either way.
  int offset = 0;
};
Drag drag;

// ---- Drawing

// While the list moves, its rows lie on the sheet too.
void LayRows(int top, const Pager& pager) {
  for (const Hotspot& key : gTopMenu[kHostessComplaintMenu].Hotspots()) {
    const int row = int(key.dwID & 0xF) - 1;
    if ((key.dwID & kClassMask) != kRow || row < 0 || row >= pager.Shown() || !key.hBitmap) continue;
    const KRRect& place = key.rcHotspot;
    const int height = place.bottom - place.top;
    // The frames of a key's bitmap lie one below the other, so the frame number times the height
    // is the source row.
    const int frame = FrameOf(key, pager.First() + row == complaint.chosen ? kHeld : kNormal);
    KRBitBlt(complaint.sheet.get(), place.left - kList.left, top + place.top - kList.top,
             place.right - place.left, height, key.hBitmap.get(), 0, frame * height);
  }
}

void WriteSheet() {
  // The sheet is made anew each time. If that fails it stays empty, which Draw tests before
  // copying.
  complaint.sheet.reset(CreateCompatibleDCEx(ghDC, kWidth, 3 * kHeight));
  if (!complaint.sheet) return;
  ClearArea(complaint.sheet.get(), {0, 0, kWidth, 3 * kHeight});
  Canvas canvas(complaint.sheet.get());
  for (int step = -1; step <= 1; ++step) {
    const Pager pager = {complaint.Pages().count, kRows, complaint.Pages().Around(step)};
    // At rest the row keys draw themselves; only during a drag must their pictures be on the
    // sheet.
    if (drag.finger.Drags()) LayRows((step + 1) * kHeight, pager);
    for (int row = 0; row < pager.Shown(); ++row) {
      // The bands start at 0, 300 and 600 for the previous, present and next page. Row 2 of the
      // present page is written at 300 + 12 + 100 = 412.
      WriteBetween(canvas, 0, kWidth, (step + 1) * kHeight + 12 + row * kHeight / kRows,
                   complaint.reasons[pager.First() + row].name, {LanguageFont(1), 20});
    }
  }
}

void SetUpKey(Hotspot& key) {
  const Pager pager = complaint.Pages();
  const int row = int(key.dwID & 0xF) - 1;
  switch (key.dwID & kClassMask) {
    case kSubmit:
    case kClose:
      return SetLive(key);
    case kRow:
      // Row keys are off during a drag, as their pictures then move with the sheet.
      return SetLiveIf(key, row >= 0 && row < pager.Shown() && !drag.finger.Drags(),
                       pager.First() + row == complaint.chosen ? kHeld : kNormal);
    case kTrack:
      return SetLiveIf(key, pager.Pages() > 1, kDisabled);
    default:
      return SetHidden(key);
  }
}

int Draw(WindowRecord& menu, int) {
  constexpr int kOver = 49;
  for (Hotspot& key : menu.Hotspots()) SetUpKey(key);
  const HDC to = BeginPopUp(menu);
  const KRRect list = PlaceOf(menu, kList);
  if (complaint.sheet) {
    // An offset of 0 copies the middle band. At 120 the copy starts at 180 and shows 120 pixels of
    // the previous page; offsets up to 300 either way stay on the sheet.
    KRBitBltEx(to, list.left, list.top, kWidth, kHeight, kOver, complaint.sheet.get(), 0,
               kHeight - drag.offset, kWidth, kHeight, to, list.left, list.top, kWidth, kHeight, 0, 255);
  }
  DrawSlider(to, menu, KeyOfClass(menu, kTrack, kClassMask), complaint.Pages());
  return 1;
}

void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  // The texts of the sheet lie over the row keys, so a change in one redraws the whole pop-up.
  key && (key->dwID & kClassMask) == kRow ? RefreshPopUp(menu) : ShowFramed(menu, key, code);
}

// ---- The pen

void Press(WindowRecord& menu, uint32_t tick, int x, int y) {
  const KRRect list = PlaceOf(menu, kList);
  drag = {};
  // With a single page the finger is not followed, and the touch can only be a tap.
  if (complaint.Pages().Pages() > 1 && KRPtInRect(&list, {x, y})) drag.finger.Press(tick, {x, y});
  // The chosen row is left out, so that pressing it doesn't replace its held look.
  if (const Hotspot* key = ButtonAt(menu, x, y); key && key->wState != kHeld) PressButtonAt(menu, x, y);
}

void Move(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (!drag.finger.IsDown()) return;
  const Finger::Does does = drag.finger.Move(tick, {x, y}, 3 * gnRecgRange - 1);
  if (does == Finger::kRests || does == Finger::kIsLate) return;
  // Written once as the drag begins, with the rows on it; later moves only shift the copy.
  if (does == Finger::kBeginsDrag) WriteSheet();
  const int offset = std::clamp(drag.finger.Way().y, -kHeight, kHeight);
  if (std::exchange(drag.offset, offset) != offset) RefreshPopUp(menu);
}

// The last motion decides which page comes; the first follows the last.
void Release(WindowRecord& menu, uint32_t, int x, int y) {
  constexpr int kLeastStep = 20, kMostFrames = 15, kFrameMs = 20;
  const Finger lifted = drag.finger.Lift({x, y});
  // A touch that never became a drag is a tap and goes to the button.
  if (!lifted.Drags()) return void(ReleaseButtonAt(menu, x, y));
  drag.finger = lifted;  // the rows stay hidden while their sheet glides
  // A finger last moving down brings the previous page, one moving up the next. With no speed the
  // step is 0 and the list glides back.
  const int speed = lifted.Speed().y, step = speed > 0 ? -1 : speed < 0;
  const int start = drag.offset, way = -step * kHeight - start;
  // From offset 120 downwards 180 pixels remain, done in 9 frames of 20. Upwards it is 420, held
  // to 15 frames of 28. A way under 20 gets no frames and the page simply settles.
  const int frames = std::min(std::abs(way) / kLeastStep, kMostFrames);
  for (int frame = 1; frame <= frames; ++frame) {
    // Multiplying before dividing makes the last frame land exactly on the target.
    drag.offset = start + way * frame / frames;
    RefreshPopUp(menu);
    SleepMs(kFrameMs);
  }
  // Cleared before the sheet is rewritten, so the rows come back as keys and are not laid on the
  // sheet as well.
  drag = {};
  complaint.page = complaint.Pages().Around(step);
  WriteSheet();
  RefreshPopUp(menu);
}

// ---- Commands

std::string Submit() {
  const std::string card = GetTovelCardIdNo();
  if (card.empty()) return "请先刷卡，再确定提交";
  // The cast makes -1 a huge number, so this catches both no choice and an empty list.
  if (size_t(complaint.chosen) >= complaint.reasons.size()) return "请选择投诉内容!";
  // The card is looked up first, because the complaint carries a text from the staff record.
  const TovelAnswer staff = AskTovelStaff(1, card, "");
  if (!staff.done()) return staff.ReasonOr(kNetworkError);
  const TovelAnswer answer = GetDataBaseForTovel(
      kTovelComplaint, {complaint.hostess, "", complaint.reasons[complaint.chosen].name, kThisTovelRoom,
                        complaint.roomSerial, TovelStaffInfo::Read(staff.at()).complaintText, "", "", ""});
  return answer.done() ? "提交成功!" : answer.ReasonOr(kNetworkError);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  switch (command & kClassMask) {
    case kRow:
      // On page 1, key 0x2003 chooses reason 6 + 3 - 1 = 8.
      complaint.chosen = complaint.Pages().First() + int(command & 0xF) - 1;
      RefreshPopUp(menu);
      break;
    case kClose:
      ClosePopUp(menu);
      break;
    case kSubmit: {
      // Submit reads complaint, which Destroy clears, so it must run before the pop-up closes. The
      // pop-up closes on failure too, and the message tells the outcome.
      const std::string outcome = Submit();
      ClosePopUp(menu);
      KRMessageBox(outcome, kNotice);
    }
  }
  return 0;
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  complaint.reasons = GetDataBaseForTovel(kTovelComplaintTypes, {"", "", ""}).List<TovelComplaintType>();
  WriteSheet();
  return 1;
}

void Destroy(WindowRecord&) {
  complaint = {};
  drag = {};
}

}  // namespace

void OpenComplaint(const std::string& hostess, const std::string& roomSerial) {
  OpenTopMenu(kHostessComplaintMenu, {.beforeCreate = [&](WindowRecord&) {
                // Replaces the whole complaint, reasons and choice included, so it must come
                // before Initialize fetches the reasons.
                complaint = {hostess, roomSerial};
              }});
}

void TopMenuGongGuanTouSuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {307, 20, 979, 653}, .shadows = {83, 90, 90, 83}, .pageAgain = PageAgain::kRedrawn},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = Release,
              .LBtnDown = Press,
              .MouseMove = Move,
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Show = Show});
}

}  // namespace ktv
