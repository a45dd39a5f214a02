// What message boxes say, where, and what they leave alone.
#include <algorithm>

#include "device/clock.h"
#include "ktv/message_codes.h"
#include "ui/screen.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/screen_state.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

constexpr uint32_t kOrange = 0xFF6700, kGreen = 0x88FA00;

// A page of one colour. IdlePro paints it into memory and Show copies it to the screen, so after a
// box has closed this colour must be seen again.
void CreatePage(WindowRecord& view) {
  view.on.IdlePro = [](WindowRecord&, int) {
    SetBrushColor(ghScrMemDC, 0xFF203050), FillBox(ghScrMemDC, 0, 0, 1280, 720);
  };
  view.on.Show = [](WindowRecord&, Hotspot*, int32_t) { KRBitBlt(ghDC, 0, 0, 1280, 720, ghScrMemDC, 0, 0); };
  view.on.Destroy = ViewDestroyNormal;
}
// A pop-up that only takes up its place: its Show is set but draws nothing.
void CreateMenu(WindowRecord& menu) {
  menu.rcWindow = {200, 120, 900, 600};
  menu.on.Show = [](WindowRecord&, Hotspot*, int32_t) {};
}

class MessageBoxes : public Panel {
 protected:
  MessageBoxes() {
    static const SkinFile skin = MadeSkin("Msgbox");
    SkinFile& place = gPbtTempForTopMenu[kMessageBoxMenu];
    // Each test gets a copy of the skin, which is made only once. The slot owns its bytes, and one
    // test empties it.
    place.bytes.reset(static_cast<char*>(malloc(skin.size)));
    memcpy(place.bytes.get(), skin.bytes.get(), skin.size);
    place.size = skin.size;
    // The handlers must be in place before SwitchView() or OpenTopMenu() creates the windows.
    gClientView[kTaxiView].on.Create = CreatePage;
    gTopMenu[kCallStaffMenu].on.Create = CreateMenu;
    SwitchView(kTaxiView);
    gpCurClientView->IdlePro(1);
    gpCurClientView->Show();
  }

  // The box around everything that the open message has written in this colour.
  static KRRect Ink(uint32_t colour) {
    // A message over a pop-up has its content in another memory context than one that stands
    // alone.
    const HDC content = gpCurSecondaryTopMenu ? ghScrMemDC6 : ghScrMemDC2;
    // The box starts inside out, so the first pixel found sets all four sides. If the colour does
    // not occur, right and bottom stay 0 and pass any check for an upper limit.
    KRRect box = {1280, 720, 0, 0};
    for (int y = 190; y < 522; ++y) {
      for (int x = 500; x < 980; ++x) {  // right of the mark
        // Only the colour is compared, whatever the alpha byte holds.
        if ((*PixelsOf(content, x, y) & 0xFFFFFF) != colour) continue;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
      }
    }
    return box;
  }
  // The open box must contain this mark even when it is hidden, since the result of Find() is used
  // directly.
  static bool IsShown(uint32_t mark) { return gpCurTopMenu->Find(mark)->wFlags & kLive; }
};

TEST_F(MessageBoxes, EachKindHasItsColourItsMarkAndItsPlace) {
  const struct {
    const char* name;
    const char* text;
    int kind;
    uint32_t colour;
    int left, top, lines;  // from the box's corner
  } kBoxes[] = {
      {"failure", "打车失败", kFailure, kOrange, 375, 156, 1},
      {"success", "呼叫成功!", kSuccess, kGreen, 370, 156, 1},
      {"two-lines", "当前正在录音\t不能开启打分功能!", kFailure, kOrange, 330, 141, 2},
      {"prompt", "请刷员工卡...", kPrompt, kOrange, 266, 155, 1},
      {"other", "正在加载资源，请稍候~", 5, kOrange, 226, 155, 1},
  };
  for (const auto& box : kBoxes) {
    // The boxes are not closed in between, so each message also has to replace the text and the
    // mark of the one before.
    KRMessageBox(box.text, box.kind);
    ASSERT_EQ(gTopMenuID, kMessageBoxPopUp) << box.name;
    EXPECT_EQ(IsShown(0x60200000), box.kind == kFailure);
    EXPECT_EQ(IsShown(0x60200001), box.kind == kSuccess);
    See(box.name);
    const KRRect ink = Ink(box.colour);
    // The box's corner is at (308, 190). A failure starts at 308 + 375 = 683 and 190 + 156 = 346,
    // and its one line ends near 346 + 30 - 10 = 366. The kind 5 has neither mark.
    EXPECT_NEAR(ink.left, std::max(308 + box.left, 500), 5) << box.name;
    EXPECT_NEAR(ink.top, 190 + box.top, 8) << box.name;
    EXPECT_NEAR(ink.bottom, 190 + box.top + 30 * box.lines - 10, 8) << box.name;
  }
}

TEST_F(MessageBoxes, ALineFeedAtTheEndIsNotSeen) {
  KRMessageBox("打折成功！！", kSuccess);
  const KRRect plain = Ink(kGreen);
  KRMessageBox("打折成功！！\n", kSuccess);
  EXPECT_EQ(Ink(kGreen).right, plain.right);
}

TEST_F(MessageBoxes, LongTextsStayInTheBox) {
  std::string sentence;
  // Twelve times ten characters make a text that cannot fit on one line. A titled message takes
  // the part before the tab as its title.
  for (int i = 0; i < 12; ++i) sentence += "这是一个很长的句子，";
  for (int kind : {int(kFailure), int(kNotice), int(kTitled)}) {
    KRMessageBox(kind == kTitled ? "题目\t" + sentence : sentence, kind);
    See(("long-" + std::to_string(kind)).c_str());
    // The loop looks for both text colours, since the kinds do not all write in the same one. A
    // colour that is absent passes.
    for (uint32_t colour : {kOrange, 0x00C8FFu}) {
      const KRRect ink = Ink(colour);
      EXPECT_LE(ink.right, 979 - 85) << kind;
      EXPECT_LE(ink.bottom, 522 - 78) << kind;
      if (kind != kTitled) {
        EXPECT_LE(ink.right, 308 + 525) << "the cross lies there";
      }
    }
  }
  // A line that just fits keeps its distance from the edge, too, and with it the mark or its place.
  for (const char* line :
       {"ERROR: 获取当前电影的支付状态失败", "钱已支付成功，后台订单提交失败，请联系前台!"}) {
    for (auto show : {KRMessageBox, KRSecondaryMessageBox}) {
      // The pop-up is opened again for each round, because KRMessageBox() takes its place while
      // KRSecondaryMessageBox() lies over it.
      OpenTopMenu(kCallStaffMenu);
      show(line, kFailure);
      See("one-long-line");
      EXPECT_LE(Ink(kOrange).right, 979 - 90 - 15) << line;
    }
  }
  CloseTopMenu();
  // Nine parts, an empty text and 255 characters without a break must all be accepted, and the
  // last text is kept at full length.
  KRMessageBox("一\t二\t三\t四\t五\t六\t七\t八\t九", kNotice);
  KRMessageBox("", kFailure);
  KRMessageBox(std::string(255, 'x'), kSuccess);
  EXPECT_EQ(strlen(gpCurTopMenu->czNavigation), 255u);
}

TEST_F(MessageBoxes, OverAPopUpItLiesOnTopAndLeavesIt) {
  OpenTopMenu(kCallStaffMenu);
  KRSecondaryMessageBox("点歌成功!", kSuccess);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kCallStaffMenu]);
  ASSERT_EQ(gpCurSecondaryTopMenu, &gTopMenu[kMessageBoxMenu]);
  EXPECT_NEAR(Ink(kGreen).left, 308 + 370, 5);
  See("secondary");
  // The tap on the cross at (858, 310) closes the message alone, and the pop-up below stays open.
  Tap(308 + 550, 190 + 120);  // its cross
  EXPECT_EQ(gpCurSecondaryTopMenu, nullptr);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kCallStaffMenu]);

  KRMessageBox("打车失败", kFailure);  // this one takes its place
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kMessageBoxMenu]);
  Press(308 + 550, 190 + 120);
  See("cross-pressed");
  Release(308 + 550, 190 + 120);
  EXPECT_EQ(gpCurTopMenu, nullptr);
  // Once the box has gone, the middle of the screen shows the page's colour from CreatePage().
  EXPECT_EQ(See("closed").At(640, 360) & 0xFFFFFF, 0x203050u);
}

// An impatient guest has tapped again while the box waited for a server.
TEST_F(MessageBoxes, NoTapFromBeforeClosesThem) {
  OpenTopMenu(kCallStaffMenu);
  for (auto show : {KRSecondaryMessageBox, KRMessageBox, KRMessageBox}) {  // the last one finds a box
    // The pause puts the new time after that of the box before. The last round reuses an open box,
    // and without the pause its old time could still pass.
    SleepMs(2);
    const int64_t before = MonotonicMs();
    show("打车失败", kFailure);
    // The box must take its time when it is shown, not earlier, so that a tap from before counts
    // as older than the box.
    EXPECT_LE(before, gTopMenu[kMessageBoxMenu].since);
  }
}

TEST_F(MessageBoxes, SomeMomentsAreNotForMessages) {
  gTopMenu[kCallStaffMenu].on.Create = [](WindowRecord& menu) {
    // A pop-up can refuse to make way for messages. The box does not appear, and the pop-up
    // remains the current one.
    SetUpPopUp(menu, {.place = {200, 120, 900, 600}, .staysAgainst = AtAnyStage<kMessage>});
  };
  OpenTopMenu(kCallStaffMenu);
  KRMessageBox("打车失败", kFailure);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kCallStaffMenu]);
  CloseTopMenu();
  gnIsLockScreen = 1;
  KRMessageBox("打车失败", kFailure);
  KRSecondaryMessageBox("打车失败", kFailure);
  gnIsLockScreen = 0;
  // While this message waits to be drawn, a box is refused. DrawAll() then clears the queue for
  // the next case.
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_DISCOUNTMOVE, 0, 0);
  KRMessageBox("打车失败", kFailure);
  DrawAll();
  {
    // With the drawing mutex held elsewhere in this way the message is dropped, whereas under a
    // DrawingLock of the caller's own, below, it appears.
    LockGuard gliding(gDrawDCMutex);
    KRMessageBox("打车失败", kFailure);
  }
  // One check covers the cases since CloseTopMenu(): had any of them opened a box, it would still
  // be there.
  EXPECT_EQ(gpCurTopMenu, nullptr);
  {
    DrawingLock own;  // the draw thread itself may say something
    KRMessageBox("打车失败", kFailure);
  }
  EXPECT_NE(gpCurTopMenu, nullptr);
}

TEST_F(MessageBoxes, TheUploadQuestionMakesRoom) {
  // The question uses the record of the message box under another module number, so a message
  // cannot lie over it. It must close first, and its command type goes from 4 to 0.
  OpenTopMenu(kMessageBoxMenu,
              {.afterInitialize = [](WindowRecord& box) { box.dwModuleID = kUploadQuestionPopUp; }});
  gnKUserCommandType = 4;
  KRSecondaryMessageBox("打车失败", kFailure);
  EXPECT_EQ(gnKUserCommandType, 0);
  EXPECT_EQ(gpCurSecondaryTopMenu, nullptr);
  // Although the secondary call was used, the message stands as the main pop-up, with its buttons
  // loaded again.
  ASSERT_EQ(ModuleOf(gpCurTopMenu), kMessageBoxPopUp);
  EXPECT_FALSE(gpCurTopMenu->Hotspots().empty());
}

TEST_F(MessageBoxes, WithoutItsSkinTheTextStillAppears) {
  // Without a skin there is no picture or button to load, but the text keeps the same place, so
  // its position does not depend on the skin.
  gPbtTempForTopMenu[kMessageBoxMenu] = {};
  KRMessageBox("打车失败", kFailure);
  EXPECT_NEAR(Ink(kOrange).left, 308 + 375, 5);
}

}  // namespace
}  // namespace ktv
