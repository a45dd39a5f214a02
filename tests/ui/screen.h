// The touch panel for tests of windows: contexts, 3-D display and fonts as the start leaves them, a finger,
// and pictures of what the guest sees.
//
//   TEST_F(Panel, AnswersATap) {
//     gClientView[kTaxiView].on.Create = TaxiCreate;
//     SwitchView(kTaxiView);
//     Tap(100, 200);
//     EXPECT_EQ(See("taxi").At(100, 200), kOrange);   // also written as PNG when the variable PICTURES names
//     a folder
//   }
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <memory>
#include <string>
#include <utility>

#include "gfx3d/display.h"
#include "ktv/venue.h"
#include "support/stand_in_venue.h"
#include "ui/window/background.h"
#include "ui/window/draw_proc.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "widget/faces.h"
#include "widget/messages.h"
#include "widget/screen.h"

namespace ktv::tests {

struct Interface : testing::Environment {
  void SetUp() override {
    Plat_SetPacing(0);
    KM_InitMsgQueue(&km_mg_msgs, 160);
    KM_InitMsgQueue(&km_mg_msgs_draw, 160);
    MakeMemoryContexts();
    ghDisplay = GFX3D_Display_Create(kPanelWidth, kPanelHeight, kPanelWidth, kPanelHeight, 8, kPanelPlane);
    ASSERT_TRUE(ghDisplay);
  }
  void TearDown() override {
    GFX3D_Display_Destroy(std::exchange(ghDisplay, nullptr));
    FreeMemoryContexts();
    KM_DestroyMsgQueue(&km_mg_msgs_draw);
    KM_DestroyMsgQueue(&km_mg_msgs);
  }
};
inline testing::Environment* const gInterface = testing::AddGlobalTestEnvironment(new Interface);

// Queries, skins and pictures come from the stand-in venue, which the first test that asks for it starts.
inline void UseVenue() {
  if (!gStandInVenue) gStandInVenue = std::make_unique<StandInVenue>();
  ASSERT_TRUE(gStandInVenue->IsReady());
  gKtvsvrip.Set("10.10.1.1");
  strcpy(gDBSvrip, "10.10.1.1");
  strcpy(m_szMyIP, "10.10.1.20");
  strcpy(m_szRealIP, "10.10.1.20");
  UseQueryServers({"10.10.1.1"});
}

// The pictures that the windows share; the box loads them once.
inline void LoadPictures() {
  UseVenue();
  static const int loaded = PngPicLoad();
  ASSERT_EQ(loaded, 1);
}

// The hotspot file that the venue makes of venue/skins/NAME.txt.
inline SkinFile MadeSkin(const std::string& name) {
  std::string command =
      "/usr/bin/python3 -c \"import sys, pathlib, tempfile\n"
      "sys.path.insert(0, 'venue/content')\n"
      "import skins\n"
      "with tempfile.TemporaryDirectory() as folder:\n"
      "    skins.make_skin(pathlib.Path('venue/skins/" +
      name +
      ".txt'), pathlib.Path(folder))\n"
      "    made, *_ = sorted(pathlib.Path(folder).rglob('*.hst'))\n"
      "    sys.stdout.buffer.write(made.read_bytes())\"";
  std::string bytes;
  if (FILE* made = popen(command.c_str(), "r")) {
    char block[65536];
    while (size_t size = fread(block, 1, sizeof block, made)) bytes.append(block, size);
    pclose(made);
  }
  EXPECT_FALSE(bytes.empty()) << name;
  SkinFile file;
  file.size = int(bytes.size());
  file.bytes.reset(static_cast<char*>(malloc(bytes.size() + 1)));
  memcpy(file.bytes.get(), bytes.data(), bytes.size());
  return file;
}

// A button with a picture of its own: light, red while it is pressed.
inline Hotspot& AddButton(WindowRecord& window, uint32_t command, const KRRect& place) {
  const int width = place.right - place.left, height = place.bottom - place.top;
  HDC frames = CreateCompatibleDCEx(ghDC, width, 2 * height);
  for (int frame = 0; frame < 2; ++frame) {
    SetBrushColor(frames, frame ? 0xFFFF0000 : 0xFFDDDDDD);
    FillBox(frames, 0, frame * height, width, (frame + 1) * height);
  }
  Hotspot& button = window.Hotspots().emplace_back();
  button.dwID = command;
  button.wFlags = kLive | kStateFrame | kPressedFrame;
  button.rcHotspot = place;
  button.hBitmap = OwnPicture(frames);
  return button;
}

class Panel : public testing::Test {
 protected:
  Panel() {
    ResetWindows();
    SetUpMainFrame();
    nPauseDrawThread = 0;
  }
  ~Panel() override {
    CloseTopMenu();
    if (gpCurClientView) gpCurClientView->Destroy();
    gpCurClientView = gpGreetingTopPanel = gpSurveyOpinionTopPanel = nullptr;
    ResetCurLButtonDownView();
    PublishOpenWindows();
    DrawAll();
    ResetWindows();
    for (KMMsg late; KM_PeekMessage(&late, nullptr);) {  // not for the next test
      if (late.code == kMsgCall) delete reinterpret_cast<MessageCall*>(late.wParam);
    }
  }

  // ---- A finger on the glass: everything goes through the main frame, as the window procedure does it.
  void Press(int x, int y) { gMainFrame.LBtnDown(Later(), x, y); }
  void Move(int x, int y) { gMainFrame.MouseMove(Later(), x, y); }
  void Release(int x, int y) { gMainFrame.LBtnUp(Later(), x, y); }
  void Tap(int x, int y) {
    Press(x, y);
    Release(x, y);
  }
  void TapButton(WindowRecord& window, uint32_t command) {  // where the skin has it
    const Hotspot* button = window.Find(command);
    ASSERT_TRUE(button) << std::hex << command;
    const KRRect& at = button->rcHotspot;
    Tap(window.rcWindow.left + (at.left + at.right) / 2, window.rcWindow.top + (at.top + at.bottom) / 2);
  }
  void Drag(int x1, int y1, int x2, int y2, int steps = 10) {
    Press(x1, y1);
    for (int i = 1; i <= steps; ++i) Move(x1 + (x2 - x1) * i / steps, y1 + (y2 - y1) * i / steps);
    Release(x2, y2);
  }

  // Does what the draw thread has been asked for, here and now.
  void DrawAll() {
    DrawingLock drawing;
    nPauseDrawThread = 1;
    KMMsg message = {};
    while (KM_GetDrawMessage(&message)) WndDrawProc(nullptr, message.code, message.wParam, message.lParam);
    nPauseDrawThread = 0;
  }

  Seen See(const char* name = nullptr) { return Seen(0, name); }

 private:
  uint32_t Later() { return tick_ += 10; }
  uint32_t tick_ = GetTickCount() + 3'600'000;  // behind all that comes up in a test
};

}  // namespace ktv::tests
