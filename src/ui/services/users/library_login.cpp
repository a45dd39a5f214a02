// A guest types the mobile number under which the venue keeps his songs: on a page, or in a pop-up.

#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ui/keyboards/keypad.h"
#include "ui/lists/flat_page.h"
#include "ui/services/users/users.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/glide.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/font.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr size_t kFewestDigits = 7, kMostDigits = 11;
constexpr int kLibraryText = 55, kPadTitleText = 239;
constexpr char kNoServer[] = "网络连接错误!请检查网络连接!";

// The page and the pop-up share this field. Initialize fills it from szMyLibNO and Destroy empties
// it, so digits that LogIn has not copied to szMyLibNO are lost with the window.
DigitField entry = {.most = kMostDigits};

// Only a server's own "accepted" lets a number in.
Status AskServer(const std::string& number) {
  return QueryStatus(Ask::kVenue, CommandText("Login_MyLib Mobile_NO:%s\r\n\r\n", number.c_str()));
}
// Tests the answer first, so a zero that no server has sent does not count as a yes.
bool IsAccepted(const Status& login) { return login.answered && login.value == 0; }

void ShowLibrary() {
  // The view gets the address of szMyLibNO, not a number of its own, so the accepted number must
  // be in there before this runs.
  SwitchView(kMyLibSongView, {.data = intptr_t(szMyLibNO),
                              .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
                              .caption = UserText(kLibraryText)});
}

// Only a pop-up has a frame, which is how the handlers shared by both windows tell which way to
// redraw.
void Refresh(WindowRecord& window) { window.pFrame ? RefreshPopUp(window) : RefreshFlatPage(window); }

// There are three ends. Without an answer the digits and szMyLibNO stay as they are, so the guest
// can try again. A refusal empties both and redraws. An accepted number is stored first and then
// opens the library.
void LogIn(WindowRecord& window) {
  if (entry.text.size() < kFewestDigits) return KRSecondaryMessageBox("请输入大于7位的手机号!", kFailure);
  const Status login = AskServer(entry.text);
  if (!login.answered) return KRSecondaryMessageBox(kNoServer, kFailure);
  // Emptied before the copy below, so that a refused number leaves szMyLibNO too and OpenLibrary
  // does not send it to the server again.
  if (!IsAccepted(login)) entry.text.clear();
  gbk::Copy(szMyLibNO, entry.text);
  IsAccepted(login) ? ShowLibrary() : Refresh(window);
}

// The log-in key goes to the server; the others edit the field, and the window is redrawn only
// when Edit reports a change.
void TakeKey(WindowRecord& window, KeypadPress press) {
  if (press.key == KeypadKey::kOk) return LogIn(window);
  if (entry.Edit(press)) Refresh(window);
}

// keyOf translates the hotspots' IDs, as page and pop-up number their keys differently. The clear
// key is live only while something is typed. A hotspot without an ID gets kDisabled, and so does
// the log-in key while mayLogIn is false.
void UpdateKeys(WindowRecord& window, KeypadPress (*keyOf)(uint32_t), bool mayLogIn) {
  for (Hotspot& button : window.Hotspots()) {
    const KeypadKey key = keyOf(button.dwID).key;
    const bool isUsable = button.dwID != 0 && (key != KeypadKey::kOk || mayLogIn);
    SetLiveIf(button, key != KeypadKey::kClear || !entry.text.empty(), isUsable ? kNormal : kDisabled);
  }
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  // A number accepted earlier stands in the field again when the window opens.
  entry.text = szMyLibNO;
  return 1;
}

void Destroy(WindowRecord&) { entry.text.clear(); }

// ---- The page

KeypadPress KeyOfPage(uint32_t command) {
  constexpr uint32_t kClear = 0x1000, kBackspace = 0x1001, kLogIn = 0x1002, kZero = 0x2000;
  const uint32_t key = command & 0xFF00F;
  // The subtraction is unsigned, so a key below kZero wraps to a huge number and one comparison
  // checks both ends. Command 0x2005 gives 5, a digit; 0x1002 wraps, and is found below as the
  // log-in key.
  if (key - kZero <= 9) return {KeypadKey::kDigit, int(key - kZero)};
  return {key == kClear       ? KeypadKey::kClear
          : key == kBackspace ? KeypadKey::kBackspace
          : key == kLogIn     ? KeypadKey::kOk
                              : KeypadKey::kOther};
}

int MyLibLoginViewDraw(WindowRecord& view, int) {
  // The page keeps its log-in key usable at any length; LogIn itself turns down a number that is
  // too short.
  UpdateKeys(view, KeyOfPage, true);
  const KRRect line = PlaceOf(view, {853, 72, 1140, 96});
  Canvas(BeginFlatPage(view)).WriteIn(line, entry.Shown(true), {2, 24, 0xFF000000});
  return 1;
}

int MyLibLoginViewBtnHandleUp(WindowRecord& view, uint32_t command) {
  // Back and home come first; only a command that they do not take is read as a key.
  if (!RunBackOrHome(view, command)) TakeKey(view, KeyOfPage(command));
  return 1;
}

// ---- The pop-up

constexpr uint32_t kPadMask = 0xFF000, kPadClose = 0x10000;

KeypadPress KeyOfPad(uint32_t command) {
  constexpr uint32_t kClear = 0x7, kBackspace = 0x8, kLogIn = 0x9, kZero = 0x30;
  // The pad keeps its key in bits 12 to 19: 0x35000 becomes 0x35, and less 0x30 that is the digit
  // 5. As on the page, smaller keys wrap and fail the comparison.
  const uint32_t key = (command & kPadMask) >> 12;
  if (key - kZero <= 9) return {KeypadKey::kDigit, int(key - kZero)};
  return {key == kClear       ? KeypadKey::kClear
          : key == kBackspace ? KeypadKey::kBackspace
          : key == kLogIn     ? KeypadKey::kOk
                              : KeypadKey::kOther};
}

int TopMenuMyLibMainDrawWindow(WindowRecord& menu, int) {
  // Unlike on the page, the log-in key stays disabled here until seven digits are typed.
  UpdateKeys(menu, KeyOfPad, entry.text.size() >= kFewestDigits);
  Canvas canvas(BeginPopUp(menu));
  const int left = menu.rcWindow.left, top = menu.rcWindow.top;
  canvas.Write(left + 65, top + 100, entry.text, {2, 40, ColorID2RGB(1) | 0xFF000000});
  canvas.Write(left + 14, top + 21, UserText(kPadTitleText), {.font = 2, .size = 24, .laidOut = true});
  return 1;
}

// A key without a pressed look shrinks under the finger, and grows again.
void TopMenuMyLibMainShowWindow(WindowRecord& menu, Hotspot* button, int32_t code) {
  constexpr int kSteps = 8, kPercentAStep = 3, kPauseUs = 5000;
  if (!button || button->wFlags & kPressedFrame) return ShowFramed(menu, button, code);
  const KRRect place = PlaceOf(menu, button->rcHotspot);
  const int width = place.right - place.left, height = place.bottom - place.top;
  for (int step = 1; step <= kSteps && button->hBitmap; ++step) {
    // Pressed, the key goes from 97 percent at step 1 to 76 at step 8. Let go, it starts at 79 and
    // ends at 100, its full size.
    const int percent = 100 - kPercentAStep * (code == kShowPressed ? step : kSteps - step);
    const int w = width * percent / 100, h = height * percent / 100;
    // Half of what was lost goes to each side, so the key shrinks about its centre: 100 wide at 76
    // percent starts 12 further right.
    const int x = place.left + (width - w) / 2, y = place.top + (height - h) / 2;
    const HDC to = ContentOf(menu);
    // Clears the full place at each step, or the rim of the larger picture before would remain
    // around a smaller one.
    ClearArea(to, place);
    KRBitBltEx(to, x, y, w, h, 49, button->hBitmap.get(), 0, 0, width, height, to, x, y, w, h, 0, 255);
    ShowContent(menu, to, place);
    GlidePause(kPauseUs);
  }
}

int TopMenuMyLibMainHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  (command & kPadMask) == kPadClose ? ClosePopUp(menu) : TakeKey(menu, KeyOfPad(command));
  return 1;
}

void TopMenuMyLibMainCreate(WindowRecord& menu) {
  SetUpPopUp(menu, {.place = {400, 83, 880, 597}, .backdrop = Backdrop::kPlain, .skin = "MyLibPad.hst"},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .HandleLBtnUp = TopMenuMyLibMainHandleLBtnUp,
              .Draw = TopMenuMyLibMainDrawWindow,
              .Show = TopMenuMyLibMainShowWindow,
              .Counts = [](const WindowRecord&, uint32_t key) { return IsTyped(KeyOfPad(key)); }});
}

}  // namespace

void MyLibLoginViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .HandleLBtnUp = MyLibLoginViewBtnHandleUp,
                 .Draw = MyLibLoginViewDraw,
                 .Counts = [](const WindowRecord&, uint32_t key) { return IsTyped(KeyOfPage(key)); }});
  if (view.hBGBitmap.get() == ghScrMemBackgroundDC) return;  // its skin has brought none
  // The view's own background is copied into the shared one, and BackgroundChanged may be called
  // only after that. When the view already uses the shared one there is nothing to copy, hence the
  // return above.
  LayAt(ghScrMemBackgroundDC, view.rcWindow.left, view.rcWindow.top, view.hBGBitmap.get());
  BackgroundChanged();
}

void OpenLibrary() {
  const bool hasNumber = szMyLibNO[0] != 0;
  // Without a stored number the server is not asked, and the guest goes straight to the log-in
  // page.
  const Status login = hasNumber ? AskServer(szMyLibNO) : Status();
  if (IsAccepted(login)) return ShowLibrary();
  SwitchView(kMyLibLoginView, {.show = kShowAgain, .caption = "收藏歌曲"});
  // Comes after the switch, so that the message belongs to the log-in page. A refusal opens the
  // page without a message.
  if (hasNumber && !login.answered) KRMessageBox(kNoServer, kFailure);
}

void OpenLibraryPad() {
  // Static, because the window's record has to outlive this call.
  static WindowRecord TopMenuMyLibMain;
  TopMenuMyLibMain.dwModuleID = kLibraryPadPopUp;
  TopMenuMyLibMain.on.Create = TopMenuMyLibMainCreate;
  OpenTopMenu(TopMenuMyLibMain);
}

}  // namespace ktv
