// What phones have sent to the room, newest first under three tabs, and the phone that shows live pictures.

#include <algorithm>
#include <array>

#include "device/command_line.h"
#include "ktv/player/other_videos.h"
#include "ui/lists/list_pages.h"
#include "ui/services/users/message_exchange.h"
#include "ui/services/users/user_parts.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/small_window.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

// The four rows fill the list exactly: 4 times 87 is 348, from 180 to 528. Change one of these
// numbers and the others must follow.
constexpr int kRows = 4, kPitch = 87, kListLeft = 80, kListRight = 580, kListTop = 180, kListBottom = 528;
constexpr int kTextLeft = 100, kTextRight = 315, kTimeRight = 555, kFirstLine = 201;

// The group is the upper part of a command and the tab or row its lowest four bits: 0x3002 plays
// row 2. IsOfRow relies on kRow to kBanLive standing in one run.
enum Group : uint32_t {
  kTab = 0x1000,
  kRow = 0x2000,
  kPlay = 0x3000,
  kDelete = 0x4000,
  kStopLive = 0x5000,
  kBanLive = 0x6000,
  kRefuse = 0x7000,
  kClose = 0x8000
};
uint32_t GroupOf(uint32_t command) { return command & 0xFFFF0; }
int NumberOf(uint32_t command) { return int(command & 0xF); }  // of a tab or a row, from 1
bool IsOfRow(uint32_t command) { return GroupOf(command) >= kRow && GroupOf(command) <= kBanLive; }

enum Tab : int { kAllTab = 1, kUsersTab, kSystemTab };
int tab = kAllTab;  // stays from one opening to the next

// As they were drawn last.
std::array<int, 3> counts;  // by the tabs
int changes = 0;            // of the list
int gLiveFlg = 0;           // 1: the first row is the live one
std::string liveSender;

// What the message list is asked for: -1 on the first tab, 0 on the second, 1 on the third.
int Filter() { return tab - kUsersTab; }
bool IsLive() { return gKtvNetVideo.nType == kPhoneLive && gKtvNetVideo.video; }

// ---- Drawing

void LetGo(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots()) {
    if (button.wState == kPressed) button.wState = kNormal;
  }
}

// Takes the state that drawing, hit tests and commands then share. It must run before PositionOf
// and IsThere in a drawing, since both rest on the page size, the total and gLiveFlg set here.
void Count(WindowRecord& menu) {
  const int all = GetIphoneVoiceListCount(kAllPhoneMessages), ofUsers = GetIphoneVoiceListCount(0);
  const std::array<int, 3> now = {all, ofUsers, all - ofUsers};
  const int changesNow = PhoneMessageChanges();
  // Compares with the last drawing, so it has to come before the new values are stored.
  if (changes != changesNow || gLiveFlg != IsLive()) LetGo(menu);  // the row under the pen is another one now
  changes = changesNow;
  counts = now;
  gLiveFlg = IsLive();
  liveSender = gSingleNodeForLive.UserId;
  menu.dwTopID = kMessageTabs + uint32_t(tab);
  // The live row takes one of the four places, which leaves three messages a page.
  menu.lPageSize = kRows - gLiveFlg;
  TakeCount(menu, counts[size_t(tab - 1)]);
}

// From the oldest message and from 0; below 0 the row is empty.
int PositionOf(const WindowRecord& menu, int row) {
  // Ten messages, four a page: row 1 of page 0 gives 9, the newest; row 1 of page 1 gives 5; row 3
  // of page 2 gives -1, empty. With a live row, row 2 of page 0 gives 9.
  return menu.lDBTotal - (menu.lCurData * menu.lPageSize + row - gLiveFlg);
}

bool IsThere(const WindowRecord& menu, uint32_t command) {
  const int number = NumberOf(command);
  switch (GroupOf(command)) {
    case kRow:
      return menu.lDBTotal > 0 && PositionOf(menu, number) >= 0;
    case kPlay:
    case kDelete:
      // The live row is no message, so it can be neither played nor deleted.
      return number > gLiveFlg && PositionOf(menu, number) >= 0;
    case kStopLive:
    case kBanLive:
      return gLiveFlg;
    case kRefuse:
      // Two hotspots share the place of this switch; the flag decides which of them is live.
      return number == (gRejectiomFlg ? 1 : 2);
  }
  return true;
}

// The chosen tab has its pressed look, without being pressed.
void DrawButtons(HDC to, WindowRecord& menu) {
  auto setChosenTab = [&](HotspotState state) {
    for (Hotspot& button : menu.Hotspots()) {
      if (GroupOf(button.dwID) == kTab && NumberOf(button.dwID) == tab) button.wState = state;
    }
  };
  setChosenTab(kPressed);
  ClearArea(to, menu.rcWindow);
  ShowTopModuleHotspot(to, menu);
  setChosenTab(kNormal);
}

void KRMessageCenterCountDraw(HDC to, Canvas& canvas) {
  constexpr int kLefts[] = {193, 362, 518}, kTop = 133, kSize = 10, kMost = 999;
  const PicDcInfo& badge = gSelectPng_st[0];
  for (size_t n = 0; n < counts.size(); ++n) {
    const std::string text = std::to_string(std::min(counts[n], kMost));
    const int length = int(text.size());
    LayAt(to, kLefts[n], kTop, badge.hDC);
    // Centres the number by its length: one digit starts 8 from the badge's left, two digits 5,
    // three digits 2.
    canvas.Write(kLefts[n] + (length == 3 ? 2 : 10 - 5 * length / 2), kTop + (badge.nHeight - kSize) / 2,
                 text, {.font = LanguageFont(1), .size = kSize, .laidOut = true});
  }
}

const char* LabelOf(int type) {
  constexpr const char* kLabels[] = {"图片", "语音", "消息", "视频"};
  // A type outside 1 to 4 gets an empty label instead of a read past the table.
  return type >= 1 && type <= int(std::size(kLabels)) ? kLabels[type - 1] : "";
}

void DrawRow(Canvas& canvas, int row, const char* label, const PhoneVoiceMsg& message) {
  constexpr TextStyle kSmall = {.colour = kGrey};
  constexpr int kLongestTime = 300;
  // Rows count from 1: row 1 starts at 201, row 3 at 375.
  const int y = kFirstLine + kPitch * (row - 1);
  canvas.Write(kTextLeft, y, label, {.size = 20, .colour = kLight});
  if (!message.UserName.empty())
    canvas.Write(kTextLeft, y + 33,
                 canvas.Shortened("来自" + message.UserName, kSmall, kTextRight - kTextLeft), kSmall);
  canvas.WriteRight(kTimeRight, y + 33, canvas.Fit(message.MsgTime, kSmall, kLongestTime), kSmall);
}

void DrawThumb(HDC to, const WindowRecord& menu) {
  constexpr int kWay = kListBottom - kListTop, kShortest = 30, kRight = 560;
  const KRImage* thumb = gpPngPic[7];
  const int pages = PagesOf(menu);
  // A single page needs no thumb, and would divide by zero below.
  if (pages == 1 || !thumb) return;
  // The thumb is the track's share of one page, but at least 30 and at most its picture's height.
  // With four pages it is 87 long, leaving 261 to travel: page 1 puts it at 267, and page 3 at
  // 441, so that it ends at 528, the list's bottom.
  const int length = std::min<int>(std::max(kWay / pages, kShortest), thumb->mHeight);
  KRFillBoxWithPng(to, kRight - thumb->mWidth, kListTop + menu.lCurData * (kWay - length) / (pages - 1),
                   thumb->mWidth, length, thumb);
}

int MessageCenterTopmenuDrawWindow(WindowRecord& menu, int target) {
  Count(menu);
  // Done before the context is asked for, so the buttons are up to date even when there is nothing
  // to draw on.
  for (Hotspot& button : menu.Hotspots()) SetLiveIf(button, IsThere(menu, button.dwID));
  const HDC to = PageContext(target);
  if (!to) return 1;
  DrawButtons(to, menu);
  Canvas canvas(to);
  KRMessageCenterCountDraw(to, canvas);
  if (gLiveFlg) DrawRow(canvas, 1, "直播", gSingleNodeForLive);
  // Positions fall from row to row, so the first empty row ends the page. A message that can't be
  // had leaves its row blank, and the next ones are still drawn.
  for (int row = 1 + gLiveFlg; row <= kRows && PositionOf(menu, row) >= 0; ++row) {
    if (const auto message = GetIphoneVoiceList(PositionOf(menu, row), Filter()))
      DrawRow(canvas, row, LabelOf(message->nMsgType), *message);
  }
  DrawThumb(to, menu);
  return 1;
}

void ShowRow(WindowRecord& menu, const Hotspot& button) {
  const HDC highlight = gMessageCenterShadow.hDC;
  // A command with row number 0 is taken as row 1. Row 2 has its band at 180 + 10 + 87 = 277.
  const int top = kListTop + 10 + kPitch * (std::max(NumberOf(button.dwID), 1) - 1);
  const KRRect band = {kListLeft, top, kListLeft + WidthOf(highlight), top + HeightOf(highlight)};
  ClearArea(ghScrMemDC1, band);
  // The band was cleared above and gets the highlight only while pressed, so letting go takes it
  // away.
  if (button.wState == kPressed) LayAt(ghScrMemDC1, band.left, band.top, highlight);
  LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, band);
  ShowContent(menu, ghScrMemDC1, band);
}

void MessageCenterTopmenuShowWindow(WindowRecord& menu, Hotspot* button, int32_t code) {
  // DrawButtons alone decides how the tabs look; a press must not change that.
  if (button && GroupOf(button->dwID) == kTab) return;
  if (button && IsOfRow(button->dwID)) ShowRow(menu, *button);
  ShowFramed(menu, button, code);
  if (!button && WantsNeighbours(code)) PrepareNeighbours(menu);
}

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

// ---- Commands

void Play(int position) {
  // A client box only passes the request on; it neither looks up nor plays the message itself.
  if (gBoxType == kClientBox) return void(STBSendIphoneVoice_PLAYMSG(position, Filter()));
  auto message = GetIphoneVoiceList(position, Filter());
  if (!message) return;
  const Replay replay = ReplayPhoneMessage(std::move(*message));
  if (replay == Replay::kScreenIsTaken) KRSecondaryMessageBox(kAnotherMessagePlays, kFailure);
  if (replay == Replay::kSoundIsTaken)
    MessageBoxWndProcHint("当前正在播放wav或mp3,不可以播放语音!!", kFailure);
}

void Delete(WindowRecord& menu, int position) {
  // PositionOf counts from 0 and the calls that delete count from 1, so the oldest message goes
  // out as 1. A client box stops here and leaves its own list alone.
  if (gBoxType == kClientBox) return void(STBSendIphoneVoice_DELMSG(position + 1, Filter()));
  DeleteIphoneVoiceList(position + 1, Filter());
  if (ModuleOf(gpCurClientView) == kMainPage) gpCurClientView->Draw();
  Redraw(menu);
  STBSendIphoneVoice_ALLMSG();
}

// Another phone may have taken the place of the one that the guest sees.
bool ShownSenderIsLive() { return IsLive() && gSingleNodeForLive.UserId == liveSender; }

void StopLive(WindowRecord& menu) {
  // If another phone is live by now, it goes on, and the redraw shows its row and takes it as the
  // new liveSender.
  if (ShownSenderIsLive()) {
    EndPhoneLive();
    gSingleNodeForLive = {};
  }
  Redraw(menu);
}

void BanLive(WindowRecord& menu) {
  if (!ShownSenderIsLive()) return Redraw(menu);
  // No reply counts like 0, a failure, and the live picture then goes on. Any other number is
  // success.
  if (!AskCloudStatus(CommandText("DisableUserRtmpShare ip:%s userid:%s", m_szMyIP, liveSender.c_str()))
           .value_or(0))
    return KRMessageBox("禁止该用户手机直播失败", kFailure);
  // StopLive compares the sender again, so a phone that took over during the request is not cut
  // off.
  StopLive(menu);
  KRMessageBox("已成功禁止该用户发起手机直播", kSuccess);
}

void ChooseTab(WindowRecord& menu, int chosen) {
  // The number comes from four bits of the command and may be up to 15, so what is no tab is
  // ignored here.
  if (chosen == tab || chosen < kAllTab || chosen > kSystemTab) return;
  tab = chosen;
  // Back to the first page, as the new tab may have fewer pages than the one that was open.
  menu.lCurData = 0;
  Redraw(menu);
}

int MessageCenterTopmenuHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  switch (GroupOf(command)) {
    case kTab:
      ChooseTab(menu, NumberOf(command));
      break;
    case kPlay:
      // Uses the total of the last drawing. Since positions count from the oldest message, one
      // that arrives between the drawing and the tap does not shift them, and the guest gets the
      // row he saw.
      Play(PositionOf(menu, NumberOf(command)));
      break;
    case kDelete:
      Delete(menu, PositionOf(menu, NumberOf(command)));
      break;
    case kStopLive:
      StopLive(menu);
      break;
    case kBanLive:
      BanLive(menu);
      break;
    case kRefuse:
      // Flipped before the redraw, which swaps the two hotspots by this flag, and before the new
      // value is sent.
      gRejectiomFlg = !gRejectiomFlg;
      Redraw(menu);
      STBSendIphoneVoice_RejectiomFlgMSG(gRejectiomFlg);
      break;
    case kClose:
      ClosePopUp(menu);
      break;
  }
  return 1;
}

// ---- The pen

PagesPen pen;

ListPenRules PenRules() {
  // The live row stays put while the messages are dragged: with one, the band starts at 267
  // instead of 180.
  const KRRect rows = {kListLeft, kListTop + kPitch * gLiveFlg, kListRight, kListBottom};
  // Lets the pressed row go and redraws, so that no highlight is dragged along.
  return {.grip = rows, .band = rows, .lowest = kListBottom, .beforeDrag = [](WindowRecord& menu) {
            LetGo(menu);
            Redraw(menu);
          }};
}

void MessageCenterTopmenuLButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (pen.Press(PenRules(), tick, x, y)) PressButtonAt(menu, x, y);
}

void MessageCenterTopmenuMouseMove(WindowRecord& menu, uint32_t tick, int x, int y) {
  pen.Move(menu, PenRules(), tick, x, y);
}

void MessageCenterTopmenuLButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  pen.Release(menu, PenRules(), x, y);
  ReleaseButtonAt(menu, x, y);
}

}  // namespace

// The tab outlives the pop-up, so it goes back to the first one only when this is called.
void ForgetMessageTab() { tab = kAllTab; }

void MessageCenterTopmenuCreate(WindowRecord& menu) {
  // The pen outlives the pop-up too; a stroke cut short by the last closing must not go on in the
  // new one.
  pen.Reset();
  SetUpPopUp(menu,
             {.place = {0, 0, 670, 690},
              .shadows = {78, 62, 90, 80},
              .pageAgain = PageAgain::kAsItNeeds,
              .closed = [] { PlacePageVideo(true); }},
             {.LBtnUp = MessageCenterTopmenuLButtonUp,
              .LBtnDown = MessageCenterTopmenuLButtonDown,
              .MouseMove = MessageCenterTopmenuMouseMove,
              .HandleLBtnUp = MessageCenterTopmenuHandleLBtnUp,
              .Draw = MessageCenterTopmenuDrawWindow,
              .Show = MessageCenterTopmenuShowWindow});
}

}  // namespace ktv
