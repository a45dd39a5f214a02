/*
 * Lets a guest pick a singer: it asks the venue for singers by kind and first letters, paints them
 * as cards on a scrolling band and opens the songs of the card that is tapped. Initialize fetches
 * or keeps the records and starts the wall, Draw paints the buttons off screen and uploads them as
 * textures, and Show composes a frame from textures. Reload runs these three in that order
 * whenever the filter changes. The filter itself is held in gnActorTypeIndex and PageStack.
 * InitActorHotSpot fills the list of kinds, on which the tabs' width and pictures depend.
 */
#include "ui/songs/singer_view.h"

#include <algorithm>
#include <string>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "gfx3d/image.h"
#include "ktv/net/query.h"
#include "ktv/records.h"
#include "ui/bars/left_top_panel.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/card_wall.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/singer_view";
constexpr int kRows = 5, kColumns = 5;
constexpr int kWidth = 154, kHeight = 54, kPitchX = 164, kPitchY = 64, kLeft = 40, kTop = 191;
// This is 40 + 5 * 164 - 8 = 852, two pixels past the fifth card, which ends at 40 + 4 * 164 + 154
// = 850.
constexpr int kRight = kLeft + kColumns * kPitchX - 8;  // the keyboard begins there
constexpr int kMostTabs = 12;

// 3-D pictures: the frame of the pressed card, the kinds of singers, the line below them
constexpr int kFrameSlot = 99, kTabsSlot = 98, kLineSlot = 101, kChosenTabSlot = 100;
constexpr KRRect kTabsPlace = {40, 110, 850, 176};

// A button's code: bits 12 to 19 of its command.
enum Code : int {
  kPageBack = 0x01,
  kPageForward = 0x02,
  kBack = 0x03,
  kDropFilter = 0x08,
  kHome = 0x09,
  kSpellingMenu = 0x14,
  kHandwriting = 0x42,
  kSpelling = 0x43,
  kByKind = 0x48,
  kKind = 0x91,
};
// A command of 0x10293000 gives 0x93, which is kKind + 2 and so the third tab.
int CodeOf(uint32_t command) { return int(command >> 12 & 0xff); }

struct SingerKind {
  int id;
  std::string name;
};
// Entry 0 asks for all singers and stays when the server's kinds are added behind it. A tab's
// number is an index into this list, not the id that is sent to the server.
std::vector<SingerKind> kinds = {{0, "全部歌星"}};
// The tabs share the 810 pixels of kTabsPlace: with 4 kinds each gets 202, with 12 each gets 67.
// Entry 0 is never removed, so the divisor is at least 1.
int TabWidth() { return 810 / int(kinds.size()); }
// The index is a global that may be out of step with the list, for instance after fewer kinds were
// loaded, so it is clamped before use.
const SingerKind& ChosenKind() {
  return kinds[size_t(std::clamp<int>(gnActorTypeIndex, 0, int(kinds.size()) - 1))];
}

// askedKind is taken from the bits of Initialize's mode above the lowest 24, and GoBack passes it
// in again. searchKind belongs to the results on the wall; with 8 and no letters, UpdateButtons
// holds the kByKind button.
int askedKind = 0, searchKind = 0;
int pressed = -1;  // singer

// Built on the first call and then shared by drawing, pen and commands. The last row needs no gap
// below it, so the height is 4 * 64 + 54 = 310.
ColumnBand& Wall() {
  static ColumnBand band("singers", {.rows = kRows,
                                     .left = kLeft,
                                     .top = kTop,
                                     .width = kWidth,
                                     .height = (kRows - 1) * kPitchY + kHeight,
                                     .pitch = kPitchX,
                                     .slot = 0,
                                     .places = 3 * kColumns,
                                     .before = kColumns,
                                     .right = kRight,
                                     .fling = kCardsFling,
                                     .restAtEnd = 58});
  return band;
}

constexpr CardWall kCards = {.band = Wall, .columns = kColumns, .rowPitch = kPitchY};

// ---- Data

bool IsHandwriting() { return GetCurrentShowType() == KEYBOARD_HANDWRITE && gInputSpellView.czNavigation[0]; }

// Replaces the view's records. The kind and the letters go into one request, so both narrow the
// result together.
void Ask(WindowRecord& view, const PageStackRecord& filter) {
  view.pData.reset();
  view.Take(Query<ActorRecord>(
      Ask::kVenue,
      CommandText("Lookup_Actors Actor_ID:0 Actor_Name:NULL ActorType_ID:%d Actor_SS:%s Type_ID:1\r\n\r\n",
                  ChosenKind().id, LettersText(filter, false).c_str())));
  // A negative total would otherwise reach the column count in StartWall.
  view.lDBTotal = std::max(view.lDBTotal, 0);
}

// Cards fill the wall column by column: column 2, row 3 shows singer 2 * 5 + 3 = 13. The last
// column may be partly filled, and painting stops at the first card without a singer.
void PaintCards(const std::vector<ActorRecord>& singers, int column, HDC to) {
  const PicDcInfo& card = gSingerInfoPic[1];
  for (int row = 0; row < kRows; ++row) {
    const size_t singer = size_t(column * kRows + row);
    if (singer >= singers.size()) return;
    const int y = row * kPitchY;
    if (card.hDC) KRBitBlt(to, 0, y, card.nWidth, card.nHeight, card.hDC, 0, 0);
    DrawActorName(gbk::Field(singers[singer].szActorName), to, 0, y, kWidth, kHeight);
  }
}

// The painter owns its own copy of the records through the shared pointer, so it can still paint
// columns after Ask has replaced the view's data. The columns are rounded up: 23 singers need (23
// + 4) / 5 = 5.
void StartWall(WindowRecord& view) {
  const auto records = view.Records<ActorRecord>();
  auto singers = std::make_shared<const std::vector<ActorRecord>>(records.begin(), records.end());
  Wall().Start(view,
               {.columns = (view.lDBTotal + kRows - 1) / kRows,
                .onScreen = kColumns,
                .paint = [singers](HDC to, int column) { PaintCards(*singers, column, to); }},
               [] { DrawWallCounter(Wall()); });
}

// There are three ways in. An ordinary call asks the server, mode 10 shows results that already
// lie in the view, and data 1 keeps both records and text. In each case the wall is started anew
// from whatever records the view then holds.
int Initialize(WindowRecord& view, intptr_t mode, intptr_t data, intptr_t) {
  constexpr intptr_t kHandedOver = 10;
  const bool handedOver = mode == kHandedOver, keep = handedOver || data == 1;
  KeyBoardInit(mode, data);
  if (!keep) {
    // ChooseKind passes 0x8000000, which gives 8 here. While the page stack is kept, the kind from
    // the earlier call stays, so that GoBack can return to it.
    if (!PageStack.bKeep) askedKind = int(mode >> 24);
    PageStack.Settle();
    Ask(view, PageStack);
    searchKind = ChosenKind().id;
    view.SetText(PageStack.ullSpell1
                     ? CommandText("%s:%s", UserText(13), LettersText(PageStack, false).c_str())
                     : std::string());
  }
  // Results handed over didn't pass through Ask, so the kind and the text that describe them are
  // set here. The text names the handwriting only if that keyboard is showing and something was
  // written.
  if (handedOver) {
    searchKind = askedKind;
    view.SetText(IsHandwriting() ? CommandText("%s:%s", UserText(144), gInputSpellView.czNavigation)
                                 : std::string());
  }
  StartWall(view);
  // Comes after the text has been set, because it measures and shows czNavigation.
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  return 1;
}

// ---- Drawing

void DrawFrame(float shift = 0, float opacity = 1, float depth = 0) {
  // Later objects are put after the ones they go with: wall, frame of the pressed card, ground of
  // the chosen tab, then the tabs' names. Callers hold a FrameLock around it.
  BeginListFrame();
  Wall().Draw(shift, opacity, depth);
  // The frame's picture reaches 16 pixels beyond the card to the left and above. With nothing
  // pressed the place is computed but not used.
  if (const KRPoint card = PlaceOfCard(kCards, pressed); pressed >= 0)
    PutObject(kFrameSlot, float(card.x - 16), float(card.y - 16));
  // The ground is 20 pixels wider than a tab, so it starts 10 before it: with 4 kinds, tab 2
  // begins at 40 + 404 = 444 and its ground at 434.
  PutObject(kChosenTabSlot, float(TabWidth() * gnActorTypeIndex + 30), kTabsPlace.top);
  PutObject(kTabsSlot, kTabsPlace.left, kTabsPlace.top, opacity, depth);
  PutObject(kLineSlot, kTabsPlace.left, kTabsPlace.bottom, opacity, depth);
  PutEdge();
  Key3DDrawDisplay();
}

void ShowFrame() {
  FrameLock frame;
  DrawFrame();
  ShowListFrame();
}

void ShowMoved(float shift, float opacity, float depth) {
  FrameLock frame;
  DrawFrame(shift, opacity, depth);
  ShowListFrame();
}

// Draws the page at rest without ShowListFrame; a nonzero copy also fetches the finished picture
// from the display.
void IdlePro(WindowRecord&, int copy) {
  FrameLock frame;
  DrawFrame();
  if (copy) GFX3D_GetDisplay();
}

// Frames show the tabs from a texture, so a change painted into the off-screen DC stays invisible
// until it is copied here.
void UploadTabs() {
  GFX3D_Image_Update(gh3DImage[kTabsSlot], ghScrWithOutBGMemDC, kTabsPlace.left, kTabsPlace.top,
                     kTabsPlace.right - kTabsPlace.left, kTabsPlace.bottom - kTabsPlace.top);
}

// Sets both whether a button reacts and how it looks, from the current records and filter. It runs
// in Draw and, through kPen, before a press, so cards that have no singer can't be pressed.
void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const int code = CodeOf(button.dwID);
    bool live = true;
    HotspotState state = kNormal;
    switch (code) {
      case kPageBack:
      case kPageForward:
        live = view.lDBTotal > 0;
        break;
      case kBack:
      case kHome:
      case kHandwriting:
      case kSpelling:
        break;
      case kByKind:
        if (searchKind == 8 && !PageStack.ullSpell1) state = kHeld;
        break;
      case kDropFilter:
        // The button follows the text: a measured length of 100 puts it from 250 to 292. The
        // length must therefore be up to date before this runs.
        button.rcHotspot.left = gnViewNavigationLength + 150;
        button.rcHotspot.right = gnViewNavigationLength + 192;
        if (!view.czNavigation[0]) state = kDisabled;
        break;
      default:
        if (code >= kKind && code < kKind + kMostTabs) {
          if (code - kKind == gnActorTypeIndex) state = kHeld;
        } else {
          // What is neither a known button nor a tab is taken for a card, and is live only if a
          // singer stands on it at the wall's present position.
          live = CardAt(kCards, view, button.dwID) >= 0;
        }
    }
    button.wFlags = live ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = state;
  }
}

constexpr int kWithKeyboard = 4;  // mode of Draw

// Has to follow UpdateButtons, which sets every state afresh and would release the keyboard's
// button again.
void HoldKeyboardsButton(WindowRecord& view) {
  const int held = ModuleOf(gpCurTopMenu) == kHandwritingPopUp ? kHandwriting : kSpelling;
  for (Hotspot& button : view.Hotspots()) {
    if (CodeOf(button.dwID) == held) button.wState = kHeld;
    if (CodeOf(button.dwID) == kByKind) button.wState = kNormal;
  }
}

int Draw(WindowRecord& view, int mode) {
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
  UpdateButtons(view);  // the filter's button stands behind the measured text
  if (mode == kWithKeyboard) HoldKeyboardsButton(view);
  // From here the order matters: the area is cleared, the buttons are painted into the DC, and
  // only then are the textures copied from it.
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  if (view.czNavigation[0]) Canvas(ghScrWithOutBGMemDC).Write(50, 551, "筛选条件", {1, 20, 0xffd2d2d2}, 134);
  UploadEdge();
  UploadTabs();
  gNavigationView.Draw(mode);
  KeyBoardDraw();
  PaintWall(kCards);
  return 1;
}

// A pressed card is marked by the frame that DrawFrame puts around it, so its number is kept in
// pressed until the release sets it back to -1. Tabs change their own picture and need their
// texture copied again.
void ShowButton(WindowRecord& view, const Hotspot& button, int32_t code) {
  const bool down = (code & 0xff00) == kShowPressed;
  pressed = down ? CardAt(kCards, view, button.dwID) : -1;
  DrawEdgeButton(view, button, down ? int(kPressed) : int(button.wState));
  if (CodeOf(button.dwID) >= kKind) UploadTabs();
  ShowFrame();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) return ShowButton(view, *button, code);
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return Wall().SpringBack();
    case kKeepShowing:
      return ShowUnderPopUp(view);
    default:
      ShowFrame();
  }
}

// ---- Commands

void Reload(WindowRecord& view, intptr_t mode = 0) {
  view.Initialize(mode);
  view.Draw(1);
  view.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

// The singer must be a valid index into the records, which HandleLBtnUp ensures through CardAt.
void Choose(WindowRecord& view, int singer) {
  const ActorRecord& record = view.Records<ActorRecord>()[size_t(singer)];
  const std::string way = ChosenKind().name + " " + SingerName(gbk::Field(record.szActorName)) + " ";
  // The effect is chosen and given this page's drawing callbacks before the songs open, while the
  // wall can still be drawn.
  gnEffectState = 5;
  ClientViewInitEffects(ShowMoved, ShowFrame);
  // The wall stays as it is: the way back from the songs leads to it.
  OpenSongsOfSinger(int(record.dwActorID), way, {.keepPage = true});
}

// Tapping the chosen tab does nothing, which saves a request. The index is stored before Reload,
// because Ask and the tabs' states read it.
void ChooseKind(WindowRecord& view, int kind) {
  DebugLog(kSource, __LINE__, "gnActorTypeIndex = %d\n", kind);
  if (kind == gnActorTypeIndex || kind >= int(kinds.size())) return;
  gnActorTypeIndex = kind;
  Reload(view, 0x8000000);
}

// Clears the kind, the letters and the handwriting before reloading; any of them left behind would
// go on narrowing the wall or showing in its text.
void DropFilter(WindowRecord& view) {
  gnActorTypeIndex = 0;
  PageStack.Drop();
  gInputSpellView.SetText("");
  szHandWriteMsg[0] = 0;
  SetTypeBySearch();
  Reload(view);
}

// The first step back from a narrowed list only takes the filter away, and the next one leaves for
// the main view. Shifting askedKind by 24 bits undoes the shift in Initialize: 8 becomes
// 0x8000000.
void GoBack(WindowRecord& view) {
  const bool isNarrowed = PageStack.bKeep && PageStack.HasFilter();
  if (!isNarrowed) return void(SwitchView(kMainView));
  PageStack.Drop();
  Reload(view, intptr_t(askedKind) << 24);
}

// The page is redrawn just before the keyboard is created, so that the button of the keyboard is
// already held beneath it. The callback refers to view, which has to outlive it.
void OpenKeyboard(WindowRecord& view, int menu, uint32_t variant = 0) {
  OpenTopMenu(menu, {.module = variant, .beforeCreate = [&view](WindowRecord&) {
                       view.Draw(kWithKeyboard);
                       view.Show();
                     }});
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "dwID = 0x%x\n", command);
  const int code = CodeOf(command);
  // Cards are looked up by the whole command and come first; the codes below apply only to what
  // isn't a singer's card.
  if (const int singer = CardAt(kCards, view, command); singer >= 0) {
    Choose(view, singer);
    return 1;
  }
  if (code >= kKind && code < kKind + kMostTabs) {
    ChooseKind(view, code - kKind);
    return 1;
  }
  switch (code) {
    case kPageBack:
    case kPageForward:
      Wall().TurnToPageStart(code == kPageBack ? -1 : 1);
      view.Show();
      break;
    case kBack:
      GoBack(view);
      break;
    case kDropFilter:
      DropFilter(view);
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kSpellingMenu:
    case kSpelling:
      OpenKeyboard(view, kDrinkSpellMenu, kSpellSongsPopUp);
      break;
    case kHandwriting:
      OpenKeyboard(view, TOPMENUVIEW_HANDWRITE);
      break;
  }
  return 1;
}

// ---- The pen

constexpr BandPen kPen = {.band = Wall,
                          .top = 155,
                          .bottom = 545,
                          .itemsTop = 180,
                          .itemsBottom = 545,
                          .flingMessage = DRAWMSG_VIEWPAGEMOVE,
                          .beforePress = UpdateButtons};

// ---- Create and Destroy

void Destroy(WindowRecord& view) {
  // The draw thread is stopped before the wall is ended, so that it isn't drawing a band that is
  // being taken down.
  StopDrawThread();
  Wall().End();
  ForgetPage(view);
}

// Pictures already in their slots are left alone, except for the chosen tab's ground, whose width
// depends on the number of kinds and which is therefore made again on each call.
void MakePictures() {
  const PicDcInfo &frame = gSingerInfoPic[2], &line = gSingerInfoPic[0];
  if (!gh3DObject[kTabsSlot])
    MakePictureSlot(kTabsSlot, kTabsPlace.right - kTabsPlace.left, kTabsPlace.bottom - kTabsPlace.top);
  struct {
    int slot;
    const PicDcInfo& picture;
  } const pictures[] = {{kFrameSlot, frame}, {kLineSlot, line}};
  for (const auto& [slot, picture] : pictures) {
    if (gh3DObject[slot] || !picture.hDC) continue;
    MakePictureSlot(slot, picture.nWidth, picture.nHeight);
    GFX3D_Image_Update(gh3DImage[slot], picture.hDC, 0, 0, picture.nWidth, picture.nHeight);
  }
  // The skin has the chosen tab's ground for a few kinds of singers; with more of them it is narrower.
  const PicDcInfo& ground = gSingerInfoPic[3];
  // With 4 kinds the width is 202 + 20 = 222. A ground no wider than that is left as it is.
  const int width = TabWidth() + 20, height = ground.nHeight;
  if (!ground.hDC || ground.nWidth <= width) return;
  const MemoryDC narrow(CreateCompatibleDCEx(ghDC, width, height));
  LayScaled(narrow.get(), {0, 0, width, height}, ground.hDC);
  MakePictureSlot(kChosenTabSlot, width, height);
  GFX3D_Image_Update(gh3DImage[kChosenTabSlot], narrow.get(), 0, 0, width, height);
}

// ---- Buttons that the skin doesn't have

// One frame below the other: normal, pressed, chosen.
Picture TabPicture(const std::string& name, int width, int height) {
  HDC frames = CreateCompatibleDCEx(ghDC, width, 3 * height);
  if (!frames) return {};
  constexpr int kGap = 4;  // to the next name
  // Among many narrow tabs "全部歌星" is still whole, and apart from its neighbour.
  const int size = std::clamp((width - 10) / 4, 12, 16);
  TextStyle style = {.font = LanguageFont(1), .size = size};
  Canvas canvas(frames);
  for (int n = 0; n < 3; ++n) {
    style.colour = n ? 0xffffffff : 0xffccffff;
    canvas.WriteCentred(width / 2, n * height + (height - style.size) / 2,
                        canvas.Fit(gbk::Cut(name, 12), style, width - kGap), style);
  }
  return OwnPicture(frames);
}

// Goes from the last tab to the first because each is pushed to the front, which leaves them in
// order. Tab n gets the code kKind + n, from which ChooseKind gets the index back.
void AddTabs(HotspotList& buttons) {
  const int height = gpPngPic[21] ? gpPngPic[21]->mHeight : 50, width = TabWidth();
  for (int n = std::min<int>(int(kinds.size()), kMostTabs) - 1; n >= 0; --n) {
    Hotspot tab;
    tab.dwID = 0x10291000 + 0x1000 * uint32_t(n);
    tab.byAttribute = 1;
    tab.wFlags = kLive | kStateFrame | kPressedFrame | kStateFrame >> kHeld;
    tab.rcHotspot = {40 + n * width, 45, 40 + (n + 1) * width, 45 + height};
    tab.hBitmap = TabPicture(kinds[size_t(n)].name, width, height);
    buttons.push_front(std::move(tab));
  }
}

}  // namespace

// Asks for the kinds first, as the number of them sets the width of the tabs. If the answer is
// empty the earlier kinds stay; otherwise the list is cut back to entry 0, so that repeated calls
// add no duplicates.
void InitActorHotSpot(WindowRecord& view) {
  constexpr size_t kLongest = 19;
  const auto types = Query<ActorTypeRecord>(Ask::kVenue, "GetActorTypeInfo\r\n\r\n");
  DebugLog(kSource, __LINE__, "nActorTypeTotal %d\n", int(types.size()));
  if (!types.empty()) {
    kinds.resize(1);
    for (const ActorTypeRecord& type : types)
      kinds.push_back(
          {int(type.dwTypeID), std::string(gbk::Cut(SingerTypeName(gbk::Field(type.szTypeName)), kLongest))});
  }
  HotspotList& buttons = view.Hotspots();
  AddCardButtons(kCards, buttons);
  AddTabs(buttons);
}

// True as long as the band is still started on this view, which Destroy ends.
bool SingersAreKept() { return Wall().IsOn(&gClientView[kSingerView]); }

void ActorSelViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  // The mask 0xff000 covers the same bits 12 to 19 that CodeOf reads.
  view.on.Counts = CountsAmong<0xff000, kPageBack << 12, kPageForward << 12>;
  view.on.Draw = Draw;
  view.on.Show = Show;
  view.on.IdlePro = IdlePro;
  view.on.Proc = ViewWindowProcNormal;
  view.lCurData = view.lDBTotal = 0;
  view.lPageSize = kRows * kColumns;
  view.pNavigation = &gNavigationView;
  view.pDownChild = nullptr;
  pressed = -1;
  // The filter starts empty with each creation, and pressed is reset so that no frame is put
  // around a card from an earlier visit.
  PageStack = {};
  MakePictures();
  UpdateSecondLevelBackground();
  NarrowBy(view, KEYBOARD_PINYIN | KEYBOARD_HANDWRITE);
  ShowPageKeyboard(KEYBOARD_PINYIN | KEYBOARD_HANDWRITE);
}

}  // namespace ktv
