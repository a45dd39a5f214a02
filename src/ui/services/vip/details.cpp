// A hostess's photo with her details on it, and the buttons that her state allows.

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/business_settings.h"
#include "ui/services/vip/photos.h"
#include "ui/services/vip/report_options.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// The server's record, byte for byte. The order of the fields is the layout and not the order on
// the screen: text5 lies before text3 but is written last.
struct TechnicianDetailRecord {
  char unused[120];
  char text1[12], text2[10], text5[10], text3[30], text4[303];
};
// 120 + 12 + 10 + 10 + 30 + 303 = 485. A changed field length would shift all the fields after it.
static_assert(sizeof(TechnicianDetailRecord) == 485);

enum Button : uint32_t {
  kTextGround = 0,
  kCallAtDatabase = 1,
  kClose = 3,
  kCall = 5,
  kOnDuty = 6,
  kOffDuty = 7,
  kBackOnDuty = 8
};
constexpr KMRect kPhoto = {452, 179, 378, 378};
constexpr int kOver = 49;

// Sets each button from her state before it is drawn. The duty buttons also need gnIsNewVip.
// Whatever has no case is hidden, kTextGround among them, since LayTextGround has already drawn
// that one.
void UpdateButton(Hotspot& button, std::string_view state) {
  const bool isOffDuty = state == "Free" || state == "Selected";
  switch (button.dwID) {
    case kClose:
      return SetLive(button);
    case kCallAtDatabase:
    case kCall:
      return SetLiveIf(button, state == "Free");
    case kOnDuty:
      return SetLiveIf(button, gnIsNewVip && isOffDuty);
    case kOffDuty:
      return SetLiveIf(button, gnIsNewVip && !isOffDuty,
                       state == "Working" || state == "Goout" ? kNormal : kDisabled);
    case kBackOnDuty:
      return SetLiveIf(button, gnIsNewVip && state == "GoOut");
    default:
      return SetHidden(button);
  }
}

// Over the photo, which would be lost under a copy.
void LayButton(HDC to, const WindowRecord& menu, const Hotspot& button) {
  if (!button.hBitmap) return;
  const KRRect at = PlaceOf(menu, button.rcHotspot);
  const int w = at.right - at.left, h = at.bottom - at.top;
  // The frames lie one below another, each as high as the button: with a height of 60, frame 2
  // starts at y 120. The target is passed again with the same rectangle, so that the button is
  // combined with what already lies there.
  KRBitBltEx(to, at.left, at.top, w, h, kOver, button.hBitmap.get(), 0, FrameOf(button, button.wState) * h, w,
             h, to, at.left, at.top, w, h, 0, 255);
}

// Only the size comes from the hotspot; the place follows the photo, at x 452 + 231 = 683. The
// source leaves out 3 pixels at the left, top and bottom.
void LayTextGround(HDC to, const Hotspot* ground) {
  constexpr int kFromLeft = 231, kEdge = 3;
  if (!ground || !ground->hBitmap) return;
  const KRRect& at = ground->rcHotspot;
  const int x = kPhoto.x + kFromLeft, w = at.right - at.left, h = at.bottom - at.top;
  KRBitBltEx(to, x, kPhoto.y, w, h, kOver, ground->hBitmap.get(), 0, kEdge, w - kEdge, h - 2 * kEdge, to, x,
             kPhoto.y, w, h, 0, 0);
}

// Every state but the three named here, an empty one included, gets text 142.
const char* StateText(std::string_view state) {
  constexpr int kFree = 140, kSelected = 141, kOther = 142;
  return state == "Working" ? "上岗中"
                            : UserText(state == "Free"       ? kFree
                                       : state == "Selected" ? kSelected
                                                             : kOther);
}

// Label numbers and lines advance together: labels 308 to 312 go with the five values at y 194 to
// 342. The state follows with label 313 at y 379, so a value added to the list moves it down and
// changes its label too.
void DrawTexts(HDC to, const TechnicianRecord& technician, const TechnicianDetailRecord& details) {
  constexpr int kFirstLabel = 308, kLeft = 698, kRight = kPhoto.x + kPhoto.w - 4, kPitch = 37;
  constexpr size_t kLongest = 16, kWideName = 8;
  const TextStyle style = {LanguageFont(1), 16};
  Canvas canvas(to);
  const std::string name =
      std::string(gbk::Field(technician.szDetailText)) + ' ' + std::string(gbk::Field(technician.szSerialNo));
  canvas.Write(420, 127, gbk::Cut(name, kLongest), {LanguageFont(1), 20, 0xFFFFFFFF, true}, 620);
  std::string_view first = gbk::Field(details.text1);
  // If a two-byte character begins at the ninth byte, the value ends before it. Otherwise it stays
  // whole here, and only the finished line is cut to 16.
  if (first.size() > kWideName && gbk::IsLead(first[kWideName])) first = gbk::Cut(first, kWideName);
  int label = kFirstLabel, y = 194;
  for (std::string_view value : {first, gbk::Field(details.text2), gbk::Field(details.text3),
                                 gbk::Field(details.text4), gbk::Field(details.text5)}) {
    const std::string line = UserText(label) + (" :" + std::string(value));
    // Only the first line is cut to 16 beforehand. Each is then shortened to the 826 - 698 = 128
    // pixels left beside the photo's edge.
    canvas.Write(
        kLeft, y,
        canvas.Shortened(label == kFirstLabel ? gbk::Cut(line, kLongest) : line, style, kRight - kLeft),
        style, kRight);
    ++label;
    y += kPitch;
  }
  canvas.Write(kLeft, y, UserText(label), style, kRight);
  canvas.Write(758, y, StateText(gbk::Field(technician.szState)), style, kRight);
}

// Searches by her serial number alone; the other criteria are sent as NULL. It returns 0 if her
// row is gone or the answer holds no record, as drawing needs both.
int TopMenuVipInitialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  const TechnicianRecord* technician = TechnicianAt(menu.llUserData);
  if (!technician) return 0;
  menu.Take(Query<TechnicianDetailRecord>(
      Ask::kVenue,
      CommandText("Get_SearchTechnic TypeID:1 SerialNO:%s Name:NULL PinYin:NULL Sex:NULL Height:NULL "
                  "Weight:NULL Age:NULL Three:NULL STB_IP:%s\r\n\r\n",
                  std::string(gbk::Field(technician->szSerialNo)).c_str(), m_szMyIP)));
  return menu.lDBTotal > 0;
}

// The order is that of the layers: photo, text ground, QR code, buttons, texts. Her row is looked
// up again at each drawing, and if it has gone nothing is touched.
int TopMenuVipDrawWindow(WindowRecord& menu, int) {
  const TechnicianRecord* technician = TechnicianAt(menu.llUserData);
  if (!technician || menu.lDBTotal < 1) return 0;
  const HDC to = ContentOf(menu);
  ClearArea(to, menu.rcWindow);
  DrawPhoto(to, kPhoto, PhotoOf(*technician), {kVipPopUp}, Rounding::kSquare);
  LayTextGround(to, menu.Find(kTextGround));
  PhoneAppendMediaQRCircle(to, kPhoto.x, kPhoto.y, kPhoto.w, kPhoto.h, 1);
  for (Hotspot& button : menu.Hotspots()) {
    // Must come before the test of kLive, which would otherwise go by the state at the last
    // drawing.
    UpdateButton(button, gbk::Field(technician->szState));
    if (button.wFlags & kLive) LayButton(to, menu, button);
  }
  DrawTexts(to, *technician, menu.Records<TechnicianDetailRecord>()[0]);
  return 1;
}

// For a single button the whole content is still drawn anew, because LayButton needs the bare
// photo beneath it and not its own earlier look. Only the button's rectangle is then brought to
// the screen.
void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (!button) return ShowFramed(menu, nullptr, code);
  menu.Draw();
  ShowContent(menu, ContentOf(menu), PlaceOf(menu, button->rcHotspot));
}

// Runs when the pop-up closes; there may be no page below to tell.
void ShowHerCard() {
  if (gpCurClientView) gpCurClientView->Show(nullptr, kShowChosenCard);
}

}  // namespace

// Two pop-ups arrive here: any dwTopID other than that of the details is handed on to
// ReportOptionsCreate, and nothing below applies to it.
void TopMenuVipCreate(WindowRecord& menu) {
  if (menu.dwTopID != MODULE_TOPMENU_VIPDETAIL) return ReportOptionsCreate(menu);
  SetUpPopUp(menu,
             {.place = kVipPopUpPlace,
              .shadows = {82, 90, 90, 82},
              .pageAgain = PageAgain::kNot,
              .closed = ShowHerCard},
             {.Initialize = TopMenuVipInitialize, .Draw = TopMenuVipDrawWindow, .Show = Show});
}

}  // namespace ktv
