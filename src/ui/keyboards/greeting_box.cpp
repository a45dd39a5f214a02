#include "ui/keyboards/greeting_box.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "device/gbk.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/skin_files.h"
#include "ui/window/surroundings.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

HDC ghGreetingMemDC;
int32_t gnGreetingBgWidth = 0, gnGreetingBgHeight = 0;
SharedInt gnSearchCursorArea{0}, gnSearchNum{0}, gnSearLable{0}, NumLineOfPoint{0};

namespace {

constexpr int kLeft = 261, kTop = 110, kMargin = 18;
constexpr int kLineHeight = 32, kLineWidth = 720, kLines = 2;
constexpr int kCaretStep = 27;                     // pixels that a tap moves the caret by one byte
constexpr int kCellWidth = 20, kCellsOfLine = 36;  // of handwritten characters

TextStyle Style() { return {.font = LanguageFont(0), .size = 20, .colour = 0xFF1E1E1E, .isRoomy = true}; }

// ---- The caret

int ByteUnderTap(std::string_view text) {
  const int shown = int(text.size());
  if (gnSearchCursorPos < 16 || gnSearchCursorPos >= gnSearchCursorArea) return shown;
  int byte = std::min((gnSearchCursorPos + 8) / kCaretStep, shown);
  // Not within a character.
  const size_t start = gbk::Cut(text, size_t(byte)).size();
  return int(start == size_t(byte) ? start : start + gbk::LengthAt(text, start));
}

void PlaceCaret(std::string_view text) {
  gnSearchCursorArea = kCaretStep * int(text.size()) + kMargin;
  if (!gnSearLable.exchange(0)) gnSearchNum = ByteUnderTap(text);
  if (gnSearchNum >= kLongestGreeting) gnSearchNum = kLongestGreeting;
}

// ---- Drawing, into ghScrMemDC2

void DrawLines(const WindowRecord& box, std::string_view text) {
  const KRRect& place = box.rcWindow;
  Canvas canvas(ghScrMemDC2);
  std::string marked = std::string(text) + "|";
  std::string_view rest = marked;
  for (int line = 0; line < kLines && !rest.empty(); ++line) {
    const std::string_view part = canvas.Fit(rest, Style(), kLineWidth);
    if (part.empty()) break;
    canvas.WriteIn(
        {place.left + kMargin, place.top + kMargin + kLineHeight * line, place.right, place.bottom}, part,
        Style());
    rest.remove_prefix(part.size());
  }
}

void MarkCorrectedCharacter(const WindowRecord& box, std::string_view text) {
  if (!gSpellingDesk.IsCorrecting()) return;
  const int character = gSpellingDesk.Offered();
  const size_t at = 2 * size_t(character);
  if (at + 2 > text.size()) return;
  const int x = box.rcWindow.left + kMargin + kCellWidth * (character % kCellsOfLine);
  const int y = box.rcWindow.top + kMargin + kLineHeight * (character / kCellsOfLine);
  Canvas(ghScrMemDC2).WriteIn({x, y, box.rcWindow.right, box.rcWindow.bottom}, text.substr(at, 2), Style());
}

int GreetingTopPanelDrawWindow(WindowRecord& box, int) {
  ClearArea(ghScrMemDC2, box.rcWindow);
  std::string_view text = box.czNavigation;
  if (text.size() == kLongestGreeting && gbk::Cut(text, kLongestGreeting).size() < kLongestGreeting) {
    box.czNavigation[kLongestGreeting - 1] = 0;  // half a character
    text = box.czNavigation;
  }
  text = gbk::Cut(text, kLongestGreeting);
  PlaceCaret(text);
  DrawLines(box, text);
  MarkCorrectedCharacter(box, text);
  gnSearchCursorPos = 0;
  return 1;
}

// ---- Onto the screen

class Animation {
 public:
  explicit Animation(const WindowRecord& box) : place_(box.rcWindow) {}

  void Finish() {
    Clear(place_);
    Paint(0, place_.bottom - place_.top, place_.top);
    Present(place_);
  }
  void RiseIn() {
    for (int shown = 0; shown <= Height(); shown += 3) {
      Clear(place_);
      Paint(0, shown, place_.bottom - shown);
      Present(place_);
    }
    Finish();
  }
  // The sent text flies off over the top while an empty box rises.
  void SendOff() {
    const KRRect column = {place_.left, 0, place_.right, place_.bottom};
    for (int up = 0; up <= 75; up += 5) {
      Clear(column);
      Paint(0, Height(), place_.top - up);
      Present(column);
    }
    for (int shown = 0; shown <= Height(); shown += 3) {
      Clear(column);
      const int gone = 5 * shown;
      Paint(gone, std::min(Height() - gone, place_.bottom - (place_.top + gone)), 0);
      Paint(0, shown, place_.bottom - shown);
      Present(column);
    }
    Finish();
  }

 private:
  int Height() const { return place_.bottom - place_.top; }
  int Width() const { return place_.right - place_.left; }
  static void Clear(const KRRect& area) { ClearArea(ghScrMemDC1, area); }
  // Rows of the text over those of the box's picture.
  void Paint(int from, int rows, int y) {
    if (rows <= 0) return;
    KRBitBltEx(ghScrMemDC1, place_.left, y, Width(), rows, 49,              //
               ghScrMemDC2, place_.left, place_.top + from, Width(), rows,  //
               ghGreetingMemDC, 0, from, Width(), rows, 0, 255);
  }
  static void Present(const KRRect& area) { LayOver(ghDC, ghScrMemDC1, ghScrMemDC, area); }

  KRRect place_;
};

void GreetingTopPanelShowWindow(WindowRecord& box, Hotspot* button, int32_t code) {
  if (button) return;
  Animation animation(box);
  switch (code & 0xffff) {
    case kShowWhole:
      return animation.RiseIn();
    case kShowGreetingSent:
      return animation.SendOff();
    default:
      return animation.Finish();
  }
}

// ---- The pen

// A tap on a written character offers its other meanings.
void TapCharacter(int x) {
  gSpellingDesk.Select((x - kMargin) / kCellWidth + kCellsOfLine * NumLineOfPoint);
  gpCurTopMenu->Draw();
  gpCurTopMenu->Show();
}

void GreetingTopPanelLButtonUp(WindowRecord& box, uint32_t, int screenX, int screenY) {
  if (TopOf(gpCurTopMenu) == kSpellingPopUp) {
    ResumeThreadLock();
    return;
  }
  const int x = screenX - box.rcWindow.left, y = screenY - box.rcWindow.top;
  if (x > kMargin && x < box.Width() - kMargin && y > kMargin && y < box.Height() - kMargin) {
    gnSearchCursorPos = x;
    const int row = (y - kMargin - 1) / kLineHeight;
    if ((y - kMargin) % kLineHeight != 0 && row < 4) NumLineOfPoint = row;
    if (TopOf(gpCurTopMenu) == kWritingPopUp) TapCharacter(x);
  }
  box.Draw();
  box.Show();
  ResumeThreadLock();
}

// ---- Opening and closing

int GreetingTopPanelInitialize(WindowRecord& box, intptr_t text, intptr_t, intptr_t) {
  box.SetText(text ? reinterpret_cast<const char*>(text) : "");
  return 1;
}

void GreetingTopPanelDestroy(WindowRecord& box) {
  box.SetText({});
  box.pData.reset();
  CopyArea(ghDC, ghScrMemDC, box.rcWindow);
  box.llUserData = 0;
  gpGreetingTopPanel = nullptr;
}

}  // namespace

WindowRecord* GreetingTopPanelCreate() {
  constexpr uint32_t kGreetingBox = 2;
  if (!KRInitDcWithPngPic("GreetingTopPanel.png", kFromSkin, &ghGreetingMemDC, &gnGreetingBgWidth,
                          &gnGreetingBgHeight))
    return nullptr;
  WindowRecord& box = gGreetingTopPanel;
  box.dwModuleID = kGreetingBox;
  box.rcWindow = {kLeft, kTop, kLeft + gnGreetingBgWidth, kTop + gnGreetingBgHeight};
  box.lPageSize = 6;
  box.on.Destroy = GreetingTopPanelDestroy;
  box.on.Initialize = GreetingTopPanelInitialize;
  box.on.LBtnUp = GreetingTopPanelLButtonUp;
  box.on.LBtnDown = [](WindowRecord&, uint32_t, int, int) { PauseThreadLock(); };
  box.on.Draw = GreetingTopPanelDrawWindow;
  box.on.Show = GreetingTopPanelShowWindow;
  return &box;
}

}  // namespace ktv
