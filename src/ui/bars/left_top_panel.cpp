/*
 * Builds, draws and works the bar at the top left: the buttons of its skin, the logo, and a tab
 * for each section up to a limit. InitLeftLableHotSpot loads the skin first, since that brings the
 * buttons, then the sections, and lays each tab as a hotspot with a mark and, between neighbours,
 * a separator. Their pictures are made once; a draw only decides through IsVisible which hotspots
 * are live for the current page and for gnCurLable, the current tab's number from 1. A caption
 * takes its place on pages below the top level. Pen handlers stop the page on a press and end the
 * hold on release.
 */
#include "ui/bars/left_top_panel.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ui/bars/labels.h"
#include "ui/bars/panels.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/skin_files.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnCurLable{0}, gnSaveOldLabel{-1}, gnIsMovieLabelFlag{0}, gnLabelViewEffect{0};
// The first is the middle of the films tab, -1 without one; the second is that tab's number from
// 1, 0 without one.
SharedInt gnPushToMovieX{-1}, gnMovieLabelFlag{0}, gnIsChangeLogo{0};

namespace {

constexpr char kSource[] = "test/LeftTopPanel";
constexpr KRRect kBar = {0, 0, 990, 80};
constexpr int kFirstTabX = 300, kNameX = 18;  // a tab's name, in the tab
constexpr size_t kMostTabs = 15;
// The low byte is left free for the tab's number, and IsVisible splits an id into kind and number
// again. A new kind needs its own value in the upper bytes.
constexpr uint32_t kTabs = 0x91000100, kSeparators = 0x91000200, kMarks = 0x91000300;
constexpr uint32_t kWhite = 0xFFFFFFFF, kRed = 0xFFE61C64, kGold = 0xFFE9D5AD;

TextStyle CaptionStyle(uint32_t colour) {
  return {.font = LanguageFont(1), .size = 24, .colour = colour, .laidOut = true};
}

// ---- Tabs

HDC NewContext(int width, int height) {
  HDC hdc = CreateCompatibleDCEx(ghDC, width, height);
  ClearArea(hdc, {0, 0, width, height});
  return hdc;
}

void AddButton(WindowRecord& panel, uint32_t id, HDC picture, KRRect place) {
  Hotspot button;
  button.dwID = id;
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame;
  button.hBitmap = OwnPicture(picture);
  button.rcHotspot = place;
  // New buttons go to the front, so the last tab's stand first and each mark stands before its
  // tab. The order of the calls in AddTabs thus sets the order of the list.
  panel.Hotspots().push_front(std::move(button));
}

bool IsTalentShow(const Label& label) {
  return label.record.type == kRecordingLabel && GetMusicRecordFlag() == 0;
}

void LayTalentShowOver(HDC tab, int width) {
  auto show = TalentShow();
  // Until the picture is loaded every way out leaves the tab untouched, so its written name
  // remains as the fallback.
  if (!show || show->picture.empty()) return;
  HDC picture = nullptr;
  const std::string url = CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), show->picture.c_str());
  if (!KRInitDcWithPngPic(url.c_str(), kFromWebServer, &picture, nullptr, nullptr)) {
    KRDebugFunction(kSource, __LINE__, "the talent show's picture is missing");
    return;
  }
  const int height = kBar.bottom;
  KRBitBltEx(tab, 0, 0, width, height, 49, tab, 0, 0, width, height, picture, 0, 0, width, height, 0, 255);
  DeleteCompatibleDC(picture);
}

HDC DrawTab(const Label& label, int width, double scale) {
  constexpr int kSmallest = 12;
  const bool isRestored = gnIsChangeSkin == 2;
  // The first case that fits counts: a restored default skin has white names throughout, and the
  // partner songs stay red even where the others are gold.
  const uint32_t colour = isRestored                               ? kWhite
                          : label.record.type == kPartnerSongLabel ? kRed
                          : gnIsLumaris                            ? kGold
                                                                   : kWhite;
  TextStyle style = CaptionStyle(colour);
  // Smaller text moves down by half of what it loses and so keeps its middle. At scale 0.6, size
  // 24 becomes 14 and top 26 becomes 31.
  const int size = std::max(int(style.size * scale), kSmallest), top = 26 + (style.size - size) / 2;
  style.size = size;
  HDC tab = NewContext(width, kBar.bottom);
  Canvas(tab).WriteIn({int(kNameX * scale), top, width, kBar.bottom}, label.Name(), style);
  if (!isRestored && IsTalentShow(label)) LayTalentShowOver(tab, width);
  return tab;
}

// The picture fills the mark. One that is too narrow leaves it transparent.
HDC DrawMark(const Label& label, int width) {
  HDC mark = NewContext(width, kBar.bottom);
  const KRImage* picture = gpPngPic[3];
  // An empty mark is still returned, so that each tab has its button.
  if (IsTalentShow(label) || !picture) return mark;
  KRFillBoxWithPng(mark, 0, 0, width, kBar.bottom, picture);
  if (picture->mWidth < width) ClearArea(mark, {0, 0, width, kBar.bottom});
  return mark;
}

// A GBK character of two bytes gets 24, the caption's full size. A name of two such characters has
// 4 bytes and makes a tab 84 wide.
int FullWidth(const Label& label) { return 12 * int(label.Name().size()) + 36; }

void AddTabs(WindowRecord& panel, std::span<const Label> labels) {
  labels = labels.first(std::min(labels.size(), kMostTabs));
  const KRImage* point = gpPngPic[2];
  // All have their place in the bar: beside it lie the right one's keys. Where there are many, each has less.
  const int count = std::max(int(labels.size()), 1), room = kBar.right - kFirstTabX;
  // A gap takes at most half of one tab's share of the room: with 15 tabs, 690 / 15 / 2 = 23. That
  // leaves room for the tabs however wide the point's picture is.
  const int gap = point ? std::min(point->mWidth, room / count / 2) : 0;
  const int pointHeight = point ? point->mHeight : 0;
  // Starts at 1, so that an empty list doesn't divide by zero below.
  int wanted = 1;
  for (const Label& label : labels) wanted += FullWidth(label);
  // Tabs only shrink, never grow. Ten tabs of 84 with gaps of 10 want 841 of the 600 left, which
  // gives a scale of about 0.71. Each width is rounded down to 59, so tabs and gaps take 680 of
  // 690.
  const double scale = std::min(1.0, double(room - gap * (count - 1)) / wanted);
  int x = kFirstTabX;
  for (size_t i = 0; i < labels.size(); ++i) {
    const Label& label = labels[i];
    const int width = int(FullWidth(label) * scale);
    const uint32_t number = uint32_t(i) + 1;
    if (i > 0 && gap > 0) {
      HDC separator = NewContext(gap, pointHeight);
      KRFillBoxWithPng(separator, 0, 0, gap, pointHeight, point);
      // A separator bears the number of the tab on its left.
      AddButton(panel, kSeparators + number - 1, separator, {x, 39, x + gap, 39 + pointHeight});
      x += gap;
    }
    AddButton(panel, kTabs + number, DrawTab(label, width, scale), {x, 0, x + width, kBar.bottom});
    // The mark reaches half a gap beyond its tab on both sides, over the places of the separators
    // that IsVisible hides for it.
    AddButton(panel, kMarks + number, DrawMark(label, width + gap),
              {x - gap / 2, 0, std::min(x - gap / 2 + width + gap, kBar.right), kBar.bottom});
    if (label.IsFilms()) {
      gnPushToMovieX = x + width / 2;
      gnMovieLabelFlag = int(number);
    }
    x += width;
  }
}

// ---- What is seen

bool IsVisible(uint32_t id) {
  const int number = int(id & 0xff), current = gnCurLable;
  switch (id & 0xffffff00) {
    case kTabs:
      return true;
    case kMarks:
      return number == current;
    case kSeparators:
      // With tab 3 current, separators 2 and 3 go, the ones on its two sides. Without a current
      // tab all of them show.
      return current <= 0 || (current != number && current != number + 1);
  }
  // Without a page this is false, so neither the back button nor the home and logo buttons show.
  const bool isTopLevel = gpCurClientView && IsTopLevelPage(*gpCurClientView);
  switch (id) {
    case kBackButton:
      return gpCurClientView && !isTopLevel;
    case 0x91000092:
      return true;
    case 0x91000093:
    case kHomeButton:
    case kLogoButton:
      return isTopLevel;
  }
  return false;
}

void UpdateTexture() { UpdatePiece(147, kBar); }

void DrawCaption(const WindowRecord& panel) {
  constexpr size_t kLongest = 14;
  if (!gpCurClientView || IsTopLevelPage(*gpCurClientView) || !panel.czNavigation[0]) return;
  Canvas canvas(ghScrWithOutBGMemDC);
  const TextStyle style = CaptionStyle(gnIsLumaris ? kGold : kWhite);
  canvas.Write(116, 26, canvas.Limited(panel.czNavigation, style, kLongest), style, kFirstTabX);
}

int LeftTopPanelDrawWindow(WindowRecord& panel, int) {
  // Worked out anew at each draw. Whoever changes gnCurLable or the page must draw the panel again
  // before the buttons follow.
  for (Hotspot& button : panel.Hotspots()) {
    if (IsVisible(button.dwID))
      button.wFlags |= kLive;
    else
      button.wFlags &= uint16_t(~kLive);
  }
  ShowControlBarModuleHotspot(nullptr, panel);
  DrawCaption(panel);
  UpdateTexture();
  return 1;
}

void LeftTopPanelShowWindow(WindowRecord& panel, Hotspot* button, int32_t code) {
  if (!button) {
    // The whole bar is composed in memory and copied in one go, so no half-drawn state reaches
    // ghDC.
    ComposePanel(ghScrMemDC, panel, kBar);
    CopyArea(ghDC, ghScrMemDC, kBar);
    ShowPageAgain();
    return;
  }
  if (!button->hBitmap) return;
  const KRRect place = PlaceOf(panel, button->rcHotspot);
  // A button that is no longer pressed has the panel drawn anew, which takes its frame away. One
  // pressed without kPressedFrame gets no frame.
  if (button->wState != kPressed)
    panel.Draw();
  else if (button->wFlags & kPressedFrame)
    DrawButtonFrame(panel, *button, code & 0xff);
  ComposePanel(ghDC, panel, place);
  if (gpCurTopMenu) return;
  UpdateTexture();
  if (gpCurClientView) gpCurClientView->Show();
}

// ---- The pen

void LeftTopPanelLButtonDown(WindowRecord& panel, uint32_t, int x, int y) {
  if (IsStarSlapGame(gpCurClientView) || InThisViewsDoNothingBreakNow(0)) return;
  StopPageForPanel(panel);
  PressButtonAt(panel, x, y);
}

void LeftTopPanelLButtonUp(WindowRecord& panel, uint32_t, int x, int y) {
  if (IsStarSlapGame(gpCurClientView) || InThisViewsDoNothingBreakNow(1)) return;
  ReleaseButtonAt(panel, x, y);
  // After the release has been handled, so that the first page's tiles stand still until then.
  ResumeThreadLock();
}

}  // namespace

bool IsTopLevelPage(const WindowRecord& view) {
  // The answer also shapes the bar: top-level pages get the home and logo buttons, others the back
  // button and the caption.
  switch (view.dwModuleID) {
    case kLabelPage:  // a section's modules, unless they are films
      return gnIsMovieLabelFlag == 0;
    case kOffersPage:
      return gnVerIsTamsel != 0;
    case kMainPage:
    case kCommunityHomePage:  // community
    case kActivityPage:       // activities
    case kRecordingsPage:
    case kLiveSharingPage:  // live sharing
      return true;
  }
  return false;
}

void InitLeftLableHotSpot(WindowRecord& panel) {
  // On failure the update flag keeps its value; if the bar was never built, ShowSectionsAgain goes
  // on doing nothing.
  if (!LoadPanelSkin("LeftTopPanel.hst", panel)) {
    KRDebugFunction(kSource, __LINE__, "Left Menu parse FAILED ......");
    return;
  }
  // Reset first, because AddTabs sets them only when it meets a films section; otherwise the old
  // place would remain.
  gnPushToMovieX = -1;
  gnMovieLabelFlag = 0;
  const bool restoresDefault = gnIsChangeSkin == 2;
  // Going back to the default uses the list already held, without asking the venue. If that was
  // never loaded, the bar gets no tabs.
  if (!restoresDefault) LoadLabels();
  if (LabelList labels = restoresDefault ? DefaultLabels() : ActiveLabels()) AddTabs(panel, *labels);
  // Needs the skin's hotspots, among which it looks for the logo button, and comes before the draw
  // so that the new logo is in it.
  UpdateLeftTopPanelLogo();
  panel.Draw();
  gnLeftTopPaneUpdateFlag = 2;
}

void ShowSectionsAgain() {
  if (gnLeftTopPaneUpdateFlag == 0) return;
  EndMotions();  // they read the bar and its sections; no other begins while this thread is here
  InitLeftLableHotSpot(gLeftTopPanel);
  // Under a cover the bar is rebuilt but not shown.
  if (!PageIsCovered()) gLeftTopPanel.Show();
}

void ShowLateSections() {
  if (SectionsAreOld()) ShowSectionsAgain();
}

void UpdateLeftTopPanelLogo() {
  HDC logo = nullptr;
  int32_t width = 0, height = 0;
  auto load = [&](const char* file) {
    const std::string url = CommandText("http://%s/modules/logo/%s", gKtvsvrip.Get().c_str(), file);
    return KRInitDcWithPic(url.c_str(), kFromPath, &logo, &width, &height);
  };
  // The BMP is tried only if the PNG fails. Without either, the skin's own logo stays.
  if (!load("V2-VGA-logo.png") && !load("V2-VGA-logo.bmp")) return;
  // Gets its owner before the search, as the function may return without a button to give it to.
  Picture picture = OwnPicture(logo);
  Hotspot* button = gLeftTopPanel.Find(kLogoButton);
  if (!button) return;
  // The left edge stays where the skin put it, and the height is centred in the bar: a logo 60
  // high begins at 10.
  const int left = button->rcHotspot.left, top = (kBar.bottom - height) / 2;
  button->hBitmap = picture;
  button->rcHotspot = {left, top, left + width, top + height};
  gnIsChangeLogo = 1;
}

void UpdateLeftTopSurface() { gLeftTopPanel.Draw(); }

void UpdateLeftTopSurface(std::string_view caption) {
  gLeftTopPanel.SetText(caption);
  gLeftTopPanel.Draw();
}

void LeftTopPanelCreate() {
  WindowRecord& panel = gLeftTopPanel;
  panel.rcWindow = kBar;
  panel.on.Create = [](WindowRecord&) { LeftTopPanelCreate(); };
  // Only the hotspots go. The handlers stay set, so Create can build the panel again.
  panel.on.Destroy = [](WindowRecord& panel) { panel.pHotspot.reset(); };
  panel.on.LBtnUp = LeftTopPanelLButtonUp;
  panel.on.LBtnDown = LeftTopPanelLButtonDown;
  panel.on.HandleLBtnUp = LeftTopPanelHandleLBtnUp;
  panel.on.Draw = LeftTopPanelDrawWindow;
  panel.on.Show = LeftTopPanelShowWindow;
  // Comes after the handlers, because it already draws the panel.
  InitLeftLableHotSpot(panel);
}

}  // namespace ktv
