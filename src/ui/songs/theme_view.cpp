/*
 * Shows the themes as picture buttons on a sheet that scrolls sideways, and opens the songs of the
 * one tapped. InitThemeHotSpot fetches the records and makes a button and a texture for each
 * usable theme; later, Initialize works out how far the sheet may scroll. A theme's index in the
 * records ties everything together, as its command, its texture slot and its place in a frame all
 * derive from it. Pen, flings and spring move gnThemeOffset, and DrawFrame and hit testing both
 * read it, so picture and touch area stay together.
 */
#include "ui/songs/theme_view.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/records.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/home/first_page_tiles.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/column_band.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/strip_flings.h"
#include "ui/lists/strip_pen.h"
#include "ui/services/drinks/drinks.h"
#include "ui/songs/chart_view.h"
#include "ui/window/background.h"
#include "ui/window/draw_proc.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnThemeOffset{0}, gnMaxThemeOff{0};

namespace {

constexpr char kSource[] = "ui/theme_view";
// Theme n has the command kTheme + n, so the commands run from 0x10240001 to 0x10240fff and stay
// within one block of 0x1000.
constexpr uint32_t kTheme = 0x10240001, kBack = 0x11303000, kHome = 0x11309000;
constexpr int kMostThemes = 0xfff, kLastSlot = kFirstPosterSlot - 1;

// The number of the theme whose button it is; -1: another one.
int ThemeOf(uint32_t command) {
  // 0x10240004 gives theme 3. The result isn't checked against the number of records; HandleLBtnUp
  // does that.
  return command >= kTheme && command < kTheme + kMostThemes ? int(command - kTheme) : -1;
}

// The themes' textures follow those of the tiles: with 20 tiles, theme 3 has slot 476. A different
// number of tiles moves the slots, so the pictures must then be made again.
int SlotOf(int theme) { return 453 + int(TilesInUse().tiles.size()) + theme; }

// ---- Pictures and buttons

// The themes are the same in every look: their pictures lie in the default one's folder.
void MakePicture(const MediaTypeRecord& theme, int slot) {
  const std::string url = CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), gpVersionPath.Get().c_str(),
                                      std::string(gbk::Field(theme.szPicture)).c_str());
  DebugLog(kSource, __LINE__, "%s", url.c_str());
  if (!MakePictureSlot(slot, theme.width, theme.height)) return;
  // A failed download is only logged. The slot already exists at this point and still gets a
  // picture, a black one, in place of undefined contents.
  PicturePtr picture(KRImageCreate());
  if (!GetPicFromApache(picture.get(), url.c_str()) || !picture->mBitmap)
    KRDebugFunction(kSource, __LINE__, "KRImageLoadSync == NULL");
  MemoryDC sheet(CreateCompatibleDCEx(ghDC, theme.width, theme.height));
  if (!sheet) return;
  if (picture->mBitmap)
    KRFillBoxWithPng(sheet.get(), 0, 0, picture->mWidth, picture->mHeight, picture.get());
  else
    ClearArea(sheet.get(), {0, 0, theme.width, theme.height}, 0xff000000);
  GFX3D_Image_Update(gh3DImage[slot], sheet.get(), 0, 0, theme.width, theme.height);
}

void AddButton(WindowRecord& view, const MediaTypeRecord& theme, int n) {
  // The record counts y from the top of the screen, as DrawFrame does, but a button counts from
  // the top of its window: y 200 in a window starting at 65 becomes 135.
  const int top = theme.y - view.rcWindow.top;
  Hotspot button;
  button.dwID = kTheme + uint32_t(n);
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame;
  button.rcHotspot = {theme.x, top, theme.x + theme.width, top + theme.height};
  // Pushed to the front, the themes are found before the buttons loaded from Public.hst.
  view.Hotspots().push_front(std::move(button));
}

// ---- Frames

void DrawFrame(const WindowRecord& view, float shift = 0, float opacity = 1, float depth = 0) {
  BeginListFrame(opacity, depth ? 0.0001f : 0);
  const auto themes = view.Records<MediaTypeRecord>();
  // Stops before the first poster's slot, so that a long list never puts posters in place of
  // themes.
  for (int n = 0; n < int(themes.size()) && SlotOf(n) <= kLastSlot; ++n)
    PutObject(SlotOf(n), float(themes[size_t(n)].x - gnThemeOffset) + shift, float(themes[size_t(n)].y),
              opacity, depth);
  PutEdge(shift, opacity, depth);
}

// Effects call this without a view, so it takes the theme page from the table of views.
void ShowMoved(float shift, float opacity, float depth) {
  FrameLock frame;
  DrawFrame(gClientView[CLIENTVIEW_Theme], shift, opacity, depth);
  ShowListFrame();
}
void ShowAtRest() { ShowMoved(0, 1, 0); }

void IdlePro(WindowRecord& view, int copy) {
  FrameLock frame;
  DrawFrame(view);
  if (copy) GFX3D_GetDisplay();
}

void SpringBack() {
  // The distance past either end, with its sign: an offset of -60 gives -60, an offset of 450 with
  // a maximum of 400 gives 50, and within the limits it is 0.
  const int beyond = gnThemeOffset < 0 ? int(gnThemeOffset) : std::max(0, gnThemeOffset - gnMaxThemeOff);
  if (!beyond) return ShowAtRest();
  // The qualifier is needed, since the local function of the same name hides the shared one.
  // Subtracting works for both ends, as the steps for a negative distance are negative too.
  ktv::SpringBack(beyond, [](int step) {
    gnThemeOffset -= step;
    ShowAtRest();
  });
}

// Public.hst holds buttons for other pages as well; those that this page doesn't handle are
// disabled and lose kLive, so the pen passes them over.
int Draw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) {
    const bool usable = ThemeOf(button.dwID) >= 0 || button.dwID == kBack || button.dwID == kHome;
    button.wFlags = usable ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = usable ? kNormal : kDisabled;
  }
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPageCounter(0, 0);
  UploadEdge();
  return 1;
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) {
    DrawEdgeButton(view, *button, (code & 0xff00) == kShowPressed ? int(kPressed) : int(kNormal));
    return ShowAtRest();
  }
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return SpringBack();
    // The whole page is being shown, so it comes in with the page effect, which ends in
    // ShowAtRest.
    case kShowWhole:
      return ClientViewInitEffects(ShowMoved, ShowAtRest);
    case kKeepShowing:
      return ShowUnderPopUp(view);
    default:
      ShowAtRest();
  }
}

// ---- Commands

bool IsDisco(std::string_view name) {
  std::string lower(name);
  // Lowering goes byte by byte, and in GBK the second byte of a character can fall between A and
  // Z. The Chinese name is therefore compared with the unchanged text.
  for (char& letter : lower)
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  return lower == "disco" || name == "迪曲";
}

// A banned disco theme ends here with a message. Others open their songs at once, or after a staff
// login if the theme is disco and bDiscoPassWord is 1.
void OpenTheme(const MediaTypeRecord& theme) {
  const std::string name(gbk::Field(theme.szTypeName));
  gnCurThemeSongType = int(theme.dwTypeID);
  gbk::Copy(gszThemeNavigationName, name);
  DebugLog(kSource, __LINE__, "type name = %s, ID = %d\n", name.c_str(), int(theme.dwTypeID));
  if (IsDisco(name) && gnDisableDisco) {
    KRMessageBox("disco已被禁用", kFailure);
    return;
  }
  gnCurrentModuleID = int(theme.dwTypeID);
  // The name is captured by value because the login may call this after OpenTheme has returned.
  // The unused parameter with a default lets the same lambda serve as the login's callback and as
  // a plain call.
  auto openSongs = [name](const StaffId& = {}) {
    gbk::Copy(gszModuleName, name);
    SwitchView(CLIENTVIEW_TOPLIB, {.module = kThemeSongsPage,
                                   .data = gnCurThemeSongType,
                                   .text = name,
                                   .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
                                   .caption = name,
                                   .effect = 5});
  };
  IsDisco(name) && bDiscoPassWord == 1 ? OpenStaffLogin(kLoginForThemePopUp, openSongs) : openSongs();
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  const int theme = ThemeOf(command);
  const auto themes = view.Records<MediaTypeRecord>();
  if (theme >= 0 && size_t(theme) < themes.size()) {
    // A copy, so that OpenTheme's reference doesn't depend on the view's records while views are
    // being switched.
    const MediaTypeRecord chosen = themes[size_t(theme)];
    OpenTheme(chosen);
  } else if (command == kBack) {
    SwitchView(kMainView);
  } else if (command == kHome) {
    gLeftTopPanel.HandleLBtnUp(kBackButton);
  }
  return 1;
}

// ---- The pen

StripPen pen;

// Only the themes move with the sheet. With an offset of 300, a touch at x 100 in the window hits
// a theme at 400, while back and home are tested at 100.
KRPoint InView(const WindowRecord& view, const Hotspot& button, int x, int y) {
  return {x - view.rcWindow.left + (ThemeOf(button.dwID) >= 0 ? int(gnThemeOffset) : 0),
          y - view.rcWindow.top};
}

void LBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // The pen is told of every touch, also one on a button, since any touch can turn into a drag.
  pen.Down(view, tick, x, y);
  for (Hotspot& button : view.Hotspots()) {
    if (!(button.wFlags & kLive) || !Hits(button, InView(view, button, x, y))) continue;
    button.wState = kPressed;
    return view.Show(&button, kShowPressed);
  }
}

void MouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  // The sheet may be pulled past both ends by kOverscroll; SpringBack brings it back.
  if (pen.Move(view, gnThemeOffset, -kOverscroll, gnMaxThemeOff + kOverscroll, tick, x, y))
    view.Show(nullptr, 0);
}

void LBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  const StripPen ended = pen.Lift({x, y});
  auto button = std::find_if(view.Hotspots().begin(), view.Hotspots().end(),
                             [](const Hotspot& b) { return b.wFlags & kLive && b.wState == kPressed; });
  // The button is released in any case, but its command runs only if the pen didn't drag and was
  // lifted over the same button.
  if (button != view.Hotspots().end()) {
    button->wState = kNormal;
    view.Show(&*button, kShowReleased);
    if (!ended.Drags() && Hits(*button, InView(view, *button, x, y))) {
      view.HandleLBtnUp(button->dwID);
      // The command may have left the page, so nothing here is touched after it.
      return;
    }
  }
  if (ended.Drags()) ended.LetGo(view, {gnThemeOffset, gnMaxThemeOff});
}

// ---- From Create to Destroy; the records stay

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  int end = 0;
  for (const MediaTypeRecord& theme : view.Records<MediaTypeRecord>())
    end = std::max(end, theme.x + theme.width);
  // At the greatest offset the rightmost edge stands at 1220: a sheet ending at 2000 scrolls by up
  // to 780. One that fits the panel doesn't scroll.
  gnMaxThemeOff = end > kPanelWidth ? end - 1220 : 0;
  // The offset survives from the last visit, so it is cut down in case the sheet has become
  // shorter.
  gnThemeOffset = std::min<int>(gnThemeOffset, gnMaxThemeOff);
  return 1;
}

void Destroy(WindowRecord& view) {
  StopDrawThread();
  ClientViewInitEffects(ShowMoved, ShowAtRest);
  view.lCurData = 0;
  view.bShow = 1;
  view.llUserData = 0;
  view.dwState = 0;
  view.SetText("");
}

}  // namespace

void InitThemeHotSpot(WindowRecord& view) {
  view.Hotspots().clear();
  if (!LoadHotspots("Public.hst", view, 0))
    KRDebugFunction(kSource, __LINE__, "Public.hst parse FAILED...CLIENTVIEW_Theme");
  // A box that starts with a template of its own has never asked.
  constexpr int kAsked = 2;
  // Any value but 0 and 2 forces a request. It becomes 2 only once themes have arrived, so an
  // empty answer leads to another request next time.
  const bool startsWithTemplate = gIsStartSpecialModule != 0 && gIsStartSpecialModule != kAsked;
  // Without a new request the records from before are used, and only the buttons and pictures are
  // made again.
  if (startsWithTemplate || (!gnThemeSelectID && gnIsChangeSkin != 2)) {
    view.pData.reset();
    view.Take(Query<MediaTypeRecord>(Ask::kVenue, "GetNewMediaTypeInfo\r\n\r\n"));
    // ThemeOf knows no more than kMostThemes commands, and a negative total counts as no themes.
    view.lDBTotal = std::clamp(view.lDBTotal, 0, kMostThemes);
    if (startsWithTemplate && view.lDBTotal > 0) gIsStartSpecialModule = kAsked;
  }
  const auto themes = view.Records<MediaTypeRecord>();
  for (int n = 0; n < int(themes.size()); ++n) {
    const MediaTypeRecord theme = themes[size_t(n)];
    const bool isSound = theme.width > 0 && theme.width <= kPanelWidth && theme.height > 0 &&
                         theme.height <= kPanelHeight && SlotOf(n) <= kLastSlot;
    // A skipped theme keeps its number: if theme 2 is left out, the next still has kTheme + 3 and
    // finds its own record.
    if (!isSound) continue;
    AddButton(view, theme, n);
    MakePicture(theme, SlotOf(n));
  }
}

void ThemeViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  view.on.LBtnDown = LBtnDown;
  view.on.MouseMove = MouseMove;
  view.on.LBtnUp = LBtnUp;
  view.on.HandleLBtnUp = HandleLBtnUp;
  view.on.Draw = Draw;
  view.on.Show = Show;
  view.on.IdlePro = IdlePro;
  view.on.Fling = [](WindowRecord&, int direction, int speed) {
    FlingThemes({gnThemeOffset, gnMaxThemeOff}, direction, speed);
  };
  view.lCurData = 0;
  view.lPageSize = 1;
  view.llUserData = 0;
  view.pDownChild = nullptr;
  view.pNavigation = &gNavigationView;
  view.SetText("");
  SetKeyBoardShowType(KEYBOARD_NONE);
  UpdateSecondLevelBackground();
}

}  // namespace ktv
