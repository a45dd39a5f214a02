// The tune board and the light board: each key acts once, and the board shows what is in force.

#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/message_codes.h"
#include "ktv/player/playback.h"
#include "ui/screen.h"
#include "ui/services/boards/light_board.h"
#include "ui/services/boards/tune_board.h"
#include "ui/window/refresh.h"
#include "widget/input.h"
#include "widget/open_windows.h"

namespace ktv {
namespace {

using namespace tests;

std::vector<int> gLights;  // codes that the room's devices got

class Boards : public Panel {
 protected:
  Boards() {
    LoadPictures();
    gBoxType = kMainBox;
    gLights.clear();
    gInputSlots.light = [](int code) { gLights.push_back(code); };
    SetNames(gczUserTuneInfo, {"专业", "动感", "抒情", "唱将"});
    SetNames(gczUserLightInfo, {"自动", "柔和", "动感", "明亮", "浪漫"});
    gnAutoLight = 1;
    giTuneYinXiaoFlags = giLightEffectFlags = isAutoLightSelected = gnMicUseNum = 0;
    gClientView[kTaxiView].on.Create = [](WindowRecord& view) { view.on.Destroy = ViewDestroyNormal; };
    SwitchView(kTaxiView);
  }
  // Runs before the destructor of Panel closes the windows, so by then light codes no longer go to
  // gLights.
  ~Boards() override {
    gInputSlots.light = nullptr;
    gnAutoLight = gnSmartDevice = gnMicUseNum = gAdjustBrightness = gnIsUserLightEx = 0;
    gBoxType = kMainBox;
  }

  template <size_t N>
  static void SetNames(SharedAddress (&names)[N], std::initializer_list<const char*> texts) {
    int n = 0;
    for (const char* text : texts) names[n++].Set(text);
    // The last slot holds the number of names as text, "4" for the four tunes. There must be fewer
    // names than slots, or this would overwrite one.
    names[N - 1].Set(std::to_string(n));
  }
  WindowRecord& Open(int board, const char* skin) {
    WindowRecord& menu = gTopMenu[board];
    const SkinFile made = MadeSkin(skin);
    ParsePngHotspotFromHst(made.bytes.get(), made.size, menu, 1);
    // The skin's keys come first, then the board's own function completes them, and only then is
    // the menu opened.
    board == kTuneBoard ? TopMenuInitHotspotWord(menu) : AddLightHotSpotNode(menu);
    EXPECT_EQ(OpenTopMenu(board, {.top = menu.dwModuleID}), &menu);
    return menu;
  }
  void TapKey(WindowRecord& menu, uint32_t id) {
    Hotspot* key = menu.Find(id);
    ASSERT_TRUE(key) << std::hex << id;
    // A dead key would let the tap pass without effect; stopping here names the key instead.
    ASSERT_TRUE(key->wFlags & kLive) << std::hex << id;
    Tap(menu.rcWindow.left + (key->rcHotspot.left + key->rcHotspot.right) / 2,
        menu.rcWindow.top + (key->rcHotspot.top + key->rcHotspot.bottom) / 2);
  }
  static int StateOf(WindowRecord& menu, uint32_t id) { return menu.Find(id)->wState; }
};

TEST_F(Boards, GuestsTuneTheRoom) {
  gnMaxMic = 15;
  WindowRecord& menu = Open(kTuneBoard, "TuneBoard");
  EXPECT_FALSE(menu.Find(0xF0003001)->wFlags & kLive);  // no devices for the staff
  const int microphone = KR_GetMicVolume();
  // Twice up and once down leave the microphone one step higher.
  TapKey(menu, 0xF0001003);
  TapKey(menu, 0xF0001003);
  TapKey(menu, 0xF0001004);
  EXPECT_EQ(KR_GetMicVolume(), microphone + 1);
  TapKey(menu, 0xF0001006);
  TapKey(menu, 0xF0001006);
  EXPECT_EQ(KR_GetYinDiaoVolume(), -2);
  See("tune-board-lower");
  // Goes back to 0 in one tap from -2, instead of rising by one step.
  TapKey(menu, 0xF0001007);
  EXPECT_EQ(KR_GetYinDiaoVolume(), 0);
  TapKey(menu, 0xF0002003);
  EXPECT_EQ(giTuneYinXiaoFlags, 2);
  EXPECT_EQ(StateOf(menu, 0xF0002003), kHeld);
  EXPECT_EQ(StateOf(menu, 0xF0002001), kNormal);
  // Seven taps gave seven codes, in the order of the taps: two up, one down, two lower, one back
  // to normal and one for the effect.
  EXPECT_EQ(gLights, (std::vector<int>{6, 6, 7, 10, 10, 9, 16}));
  See("tune-board");

  KMMsg message;
  // Clears the queue, so that the next message can only come from the key tapped below.
  while (KM_PeekMessage(&message, nullptr)) {
  }
  TapKey(menu, 0xF0004002);
  ASSERT_TRUE(KM_PeekMessage(&message, nullptr));
  EXPECT_EQ(message.code, WM_UDP_HUNYIN);
  EXPECT_STREQ(reinterpret_cast<char*>(message.wParam), "22:HunYinType:1 ClientID:0");
  // The message carries a text on the heap, which whoever takes the message has to free.
  free(reinterpret_cast<void*>(message.wParam));

  giTuneYinXiaoFlags = 0;  // a phone has chosen another one
  // The value changed without a tap, so the board learns of it through this announcement and moves
  // the held mark to the first key.
  Announce(kTuneChanged);
  EXPECT_EQ(StateOf(menu, 0xF0002001), kHeld);
  CloseTopMenu();
  EXPECT_FALSE(menu.Hotspots().empty());
  // The keys outlive the closing, so the handler can still be called; it must not bring up a
  // window then.
  TopmenuTuneHandleLBtnUp(menu, 0xF0002002);  // nobody sees it
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(Boards, KeysThatASkinLacksAreThereAllTheSame) {
  // With -1 the microphone key is dead, and with gnSmartDevice set the key for the staff, dead in
  // the test above, can be tapped.
  gnMicUseNum = -1;
  gnSmartDevice = 1;
  WindowRecord& menu = gTopMenu[kTuneBoard];
  // No skin has been parsed, so all 19 keys are made by this call.
  TopMenuInitHotspotWord(menu);
  EXPECT_EQ(menu.Hotspots().size(), 19u);
  OpenTopMenu(kTuneBoard, {.top = 0xf0e0000});
  EXPECT_FALSE(menu.Find(0xF0001003)->wFlags & kLive);
  See("tune-board-plain");
  TapKey(menu, 0xF0003001);
  EXPECT_EQ(ModuleOf(gpCurTopMenu), 0x0F0E0101u);
}

TEST_F(Boards, GuestsChooseALight) {
  WindowRecord& menu = Open(kLightBoard, "LightEffectBoard");
  TapKey(menu, kFirstLightKey + 3);
  EXPECT_EQ(giLightEffectFlags, 3);
  EXPECT_EQ(ComComm_bak, 34);
  EXPECT_EQ(StateOf(menu, kFirstLightKey + 3), kHeld);
  See("light-board");
  // The first key is the automatic one: it releases the light chosen before and sends no code of
  // its own, which is why the list below has two entries.
  TapKey(menu, kFirstLightKey);
  EXPECT_EQ(isAutoLightSelected, 1);
  EXPECT_EQ(StateOf(menu, kFirstLightKey + 3), kNormal);
  CloseTopMenu();
  // Called with the board closed, and its code still goes out: 39 for key 8, as 34 was for key 3.
  TopmenuLightEffectHandleLBtnUp(menu, kFirstLightKey + 8);  // a confession ends
  EXPECT_EQ(gLights, (std::vector<int>{34, 39}));
}

TEST_F(Boards, ManyLightsHaveRoom) {
  gnAutoLight = 0;
  gAdjustBrightness = 1;
  gnIsUserLightEx = 1;
  gpLightEx.clear();
  // Fifteen entries to match the fifteen names, each with a bit of its own from 1 << 0 to 1 << 14.
  for (int n = 0; n < 15; ++n) gpLightEx.push_back({"x", 1 << n});
  SetNames(gczUserLightInfo,
           {"温馨", "浪漫", "动感", "激情", "柔和", "明亮", "清洁", "观影", "生日", "商务会谈", "派对",
            "星空", "海洋", "森林", "日落"});
  WindowRecord& menu = Open(kLightBoard, "LightEffectBoard");
  See("light-board-many");
  // The last of the fifteen lights, as key 0 is the automatic one; it must be live and within
  // reach of a tap.
  TapKey(menu, kFirstLightKey + 15);
  EXPECT_EQ(giLightEffectFlags, 15);
  TapKey(menu, 0xf1509002);
  // Two keys were tapped, but a single code came through the light slot.
  EXPECT_EQ(gLights, (std::vector<int>{0xFB19B1}));
}

}  // namespace
}  // namespace ktv
