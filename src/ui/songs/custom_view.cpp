/*
 * Shows a theme module's entries as a row of tiles that the pen scrolls, and turns a tap into a
 * page of songs. OpenCustomThemePage stores the module before it switches the view, because the
 * theme's pictures and its entries are both asked for by that number. CustomViewCreate hooks in
 * the handlers and fills the picture slots; Initialize fetches the entries and starts the band
 * that paints them. IdlePro then puts each frame together from the slots, the band's offset and
 * the pressed entry. Destroy stops the draw thread before it takes these away.
 */
#include "ui/songs/custom_view.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/card_wall.h"
#include "ui/lists/list_frame.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnCurActorModuleID{0};

namespace {

struct [[gnu::packed]] ThemeEntry {
  char unused[8];
  uint32_t category;
  int32_t singer;  // below 1: the entry is its category
  char picture[40];
  char name[36];
};
// 8 + 4 + 4 + 40 + 36 bytes, without padding: a field that changes the record's layout fails to
// compile here.
static_assert(sizeof(ThemeEntry) == 92);

struct [[gnu::packed]] ThemePicture {
  int32_t x, y, width, height;
  char unused[4];
  char picture[40];
};
static_assert(sizeof(ThemePicture) == 60);

constexpr char kSource[] = "ui/custom_view";
// The tiles take slots 0 to 17, the theme's pictures 76 to 80. Raising either count must not run
// into the slots of the frames or of other users.
constexpr int kOnPage = 6, kPlaces = 3 * kOnPage, kMostPictures = 5;
constexpr int kLeft = 60, kTop = 300, kWidth = 150, kHeight = 224, kPitch = 210;
constexpr int kPictureSlot = 76, kHighlightSlot = 99, kFrameSlot = 102;
constexpr int32_t kShowAndPrepare = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// A button's code: bits 12 to 19 of its command.
enum Code : int { kPageBack = 0x01, kPageForward = 0x02, kBack = 0x03 };
int CodeOf(uint32_t command) { return int(command >> 12 & 0xff); }

// The skin's picture is loaded once, by InitCustomHotSpot, and stays in its DC between visits; the
// slot is filled from it on each visit and dropped again.
struct Frame {
  const char* file;
  int slot;
  PicDcInfo picture = {};
} frames[] = {{"CustomTileFrame.png", kFrameSlot}, {"CustomTileHighlight.png", kHighlightSlot}};
const Frame &tileFrame = frames[0], &highlight = frames[1];

// Index n belongs to slot kPictureSlot + n.
std::vector<KRPoint> pictures;  // where the theme's own stand
float parallax = 0;             // how far they follow the row; 0: not at all
// Show sets it and IdlePro reads it; -1 means that no tile is highlighted.
SharedInt pressed{-1};          // entry

ColumnBand& Row() {
  static ColumnBand band("theme tiles", {.rows = 1,
                                         .left = kLeft,
                                         .top = kTop,
                                         .width = kWidth,
                                         .height = kHeight,
                                         .pitch = kPitch,
                                         .slot = 0,
                                         .places = kPlaces,
                                         .before = kOnPage});
  return band;
}

// Holds the function Row, not the band, so it can be a constant while the band is built at first
// use.
constexpr CardWall kTiles = {.band = Row, .columns = kOnPage, .rowPitch = 0};

// ---- Pictures

PicturePtr Fetch(std::string_view file) {
  PicturePtr picture(KRImageCreate());
  const std::string url = CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), gpVersionPath.Get().c_str(),
                                      std::string(file).c_str());
  // A name with ".." is turned down before a request is made. The bitmap is looked at only after a
  // successful download, and a picture without one counts as a failure too.
  const char* why = file.find("..") != file.npos || !GetPicFromApache(picture.get(), url.c_str())
                        ? "Get_submodule KRImageLoadSync == NULL"
                    : !picture->mBitmap ? "Get pImage->mBitmap == NULL"
                                        : nullptr;
  if (!why) return picture;
  KRDebugFunction(kSource, __LINE__, why);
  return nullptr;
}

void PaintTile(const ThemeEntry& entry, HDC to) {
  constexpr int kFirstLine = 170, kSecondLine = 195, kLineBytes = 13;
  constexpr TextStyle kStyle = {.size = 22};
  if (PicturePtr picture = Fetch(gbk::Field(entry.picture)))
    KRFillBoxWithPng(to, 0, 0, kWidth, kWidth, picture.get());
  // The second line starts where Cut really stopped, not at byte 13: if the first line ends after
  // 12 bytes, the second goes on from byte 12 and nothing is lost between them.
  const std::string_view name = gbk::Field(entry.name), first = gbk::Cut(name, kLineBytes);
  Canvas canvas(to);
  canvas.Write(0, kFirstLine, first, kStyle, kWidth);
  canvas.Write(0, kSecondLine, name.substr(first.size()), kStyle, kWidth);
}

// Does nothing without a picture or when the slot can't be made, so one bad file leaves the rest
// of the page as it is.
void ShowInSlot(int slot, HDC picture, int width, int height) {
  if (picture && MakePictureSlot(slot, width, height))
    GFX3D_Image_Update(gh3DImage[slot], picture, 0, 0, width, height);
}

// Other pages use these slots too, for pictures of other sizes.
void DropPictures() {
  for (int slot = 0; slot < kPlaces; ++slot) DropPictureSlot(slot);
  for (int n = 0; n < kMostPictures; ++n) DropPictureSlot(kPictureSlot + n);
  for (const Frame& frame : frames) DropPictureSlot(frame.slot);
  pictures.clear();
}

void CreateCustomObject() {
  DropPictures();
  for (const Frame& frame : frames)
    ShowInSlot(frame.slot, frame.picture.hDC, frame.picture.nWidth, frame.picture.nHeight);
  for (const ThemePicture& record : Query<ThemePicture>(
           Ask::kVenue, CommandText("GetThemePic ModuleID:%d\r\n\r\n", int(gnCurActorModuleID)))) {
    // Failed downloads count as well, so a visit fetches five pictures at most.
    if (pictures.size() == kMostPictures) break;
    const PicturePtr picture = Fetch(gbk::Field(record.picture));
    if (picture && picture->mWidth <= kPanelWidth && picture->mHeight <= kPanelHeight) {
      const MemoryDC drawn(CreateCompatibleDCExFromImage(ghDC, picture.get()));
      ShowInSlot(kPictureSlot + int(pictures.size()), drawn.get(), picture->mWidth, picture->mHeight);
    }
    // Pushed even if the picture failed or is larger than the panel: otherwise the later positions
    // would no longer match their slots.
    pictures.push_back({record.x, record.y});
  }
}

// ---- Drawing

void DrawAround(const Frame& frame, int column) {
  // The column counts from the first one on the screen and may be -1, which at rest gives x = 60 -
  // 210 = -150. The frame is centred on the tile: one 170 wide starts (170 - 150) / 2 = 10 to the
  // left of it.
  const int x = kLeft + column * kPitch - Row().InColumn();
  PutObject(frame.slot, float(x - (frame.picture.nWidth - kWidth) / 2),
            float(kTop - (frame.picture.nHeight - kHeight) / 2));
}

void IdlePro(WindowRecord& view, int copy) {
  FrameLock frame;
  BeginListFrame();
  // Clamped, so that the pictures stand still while the row is pulled beyond its ends.
  const float followed = float(std::clamp(Row().Offset(), 0, Row().MaxOffset())) * parallax;
  // Each further picture follows more slowly, by a third, a fifth, a seventh and so on: at 300
  // followed, the first moves 100 and the second 60.
  for (int n = 0; n < int(pictures.size()); ++n)
    PutObject(kPictureSlot + n, float(pictures[n].x) - followed / float(2 * n + 3), float(pictures[n].y));
  const int first = Row().First();
  // One column more on either side than fit on the screen, since a row between two columns shows
  // part of a neighbour. The frames come before the tiles and the highlight after them, so that it
  // lies on top.
  for (int entry = std::max(first - 1, 0); entry <= first + kOnPage && entry < view.lDBTotal; ++entry)
    DrawAround(tileFrame, entry - first);
  Row().Draw();
  if (pressed >= 0) DrawAround(highlight, pressed - first);
  PutEdge();
  if (copy) GFX3D_GetDisplay();
}

void UpdateButtons(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    const int code = CodeOf(button.dwID);
    const bool turnsPage = code == kPageBack || code == kPageForward;
    // Page buttons need at least one entry, a card button needs an entry under it, and a button
    // with an unknown code is switched off.
    const bool isLive =
        turnsPage ? view.lDBTotal > 0 : code == kBack || CardAt(kTiles, view, button.dwID) >= 0;
    button.wFlags = isLive ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = kNormal;
  }
}

int Draw(WindowRecord& view, int) {
  UpdateButtons(view);
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  UploadEdge();
  gNavigationView.Draw();
  PaintWall(kTiles);
  return 1;
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  // A code other than kShowPressed takes the highlight away. CardAt gives -1 for a button that is
  // no card, so a pressed page button highlights no tile.
  if (button) {
    const bool isDown = (code & 0xff00) == kShowPressed;
    pressed = isDown ? CardAt(kTiles, view, button->dwID) : -1;
    DrawEdgeButton(view, *button, isDown ? kPressed : kNormal);
  } else if (const int what = code & 0xffff; what == kShowSpringEnd || what == kShowSpringStart) {
    return Row().SpringBack();
  } else if (what == kKeepShowing) {
    return ShowUnderPopUp(view);
  }
  // Held from the painting to the showing of the frame, although IdlePro takes it for itself as
  // well.
  FrameLock frame;
  view.IdlePro();
  ShowListFrame();
}

// ---- Commands

void Choose(ThemeEntry entry) {
  constexpr int kWithoutMotion = 2;
  // Works on copies of the entry and its name, because opening another page ends this one and
  // ForgetPage lets go of its records.
  const std::string name(gbk::Field(entry.name));
  gnBGIndex = 0;
  // A singer goes before the category: singer 7 opens that singer's songs whatever the category
  // says, while singer 0 with category 12 opens the songs of category 12. The globals are set
  // before the switch.
  if (entry.singer >= 1) return OpenSongsOfSinger(entry.singer, name + " ", {.effect = kWithoutMotion});
  gbk::Copy(gszThemeNavigationName, name);
  gnCurSongModuleID = int(entry.category);
  SwitchView(kTypeSongView, {.show = kShowAndPrepare, .effect = kWithoutMotion});
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  const int code = CodeOf(command);
  if (const int entry = CardAt(kTiles, view, command); entry >= 0) {
    Choose(view.Records<ThemeEntry>()[size_t(entry)]);
  } else if (code == kBack) {
    SwitchView(kMainView);
  } else if (code == kPageBack || code == kPageForward) {
    Row().TurnPage(code == kPageBack ? -1 : 1);
    view.Show();
  } else if (view.lDBTotal <= 0) {
    DebugLog(kSource, __LINE__, "actor view lTotal <= 0 return\n");
  }
  return 1;
}

// beforePress brings the buttons' flags up to date first, since the row may have moved since the
// last Draw and other entries may stand under the cards.
constexpr BandPen kPen = {.band = Row,
                          .top = 165,
                          .bottom = 525,
                          .itemsTop = 125,
                          .itemsBottom = 534,
                          .flingMessage = DRAWMSG_VIEWPAGEMOVE,
                          .beforePress = UpdateButtons};

// ---- From Create to Destroy

// By as much as the background is wider than the screen, and at most half as fast as the tiles.
float ParallaxFor(int way) {
  // A negative index turns into a huge size_t and fails the same bounds test as one past the end.
  const auto& backgrounds = gDefaultBackgrounds.modules;
  const KRImage* picture =
      size_t(gnBGIndex) < backgrounds.size() ? backgrounds[size_t(gnBGIndex)].get() : nullptr;
  // A way of 0 means that the row can't scroll; it also must not reach the division.
  if (!picture || picture->mWidth <= kPanelWidth || way <= 0) return 0;
  // A background 200 wider than the panel over a way of 1000 gives 0.2; over a way of 200 it would
  // give 1 and is held at 0.5.
  return std::min(float(picture->mWidth - kPanelWidth) / float(way), 0.5f);
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(Query<ThemeEntry>(Ask::kVenue,
                              CommandText("GetThemeInfo ModuleID:%d\r\n\r\n", int(gnCurActorModuleID))));
  const auto records = view.Records<ThemeEntry>();
  // The painter shares a copy of its own, so it doesn't depend on how long the view keeps its
  // records.
  auto entries = std::make_shared<const std::vector<ThemeEntry>>(records.begin(), records.end());
  Row().Start(view,
              {.columns = view.lDBTotal,
               .onScreen = kOnPage,
               .paint = [entries](HDC to, int entry) { PaintTile((*entries)[size_t(entry)], to); }},
              [] { DrawWallCounter(Row()); });
  // Only after Start, which tells the row its number of columns and so how far it can go.
  parallax = ParallaxFor(Row().MaxOffset());
  gNavigationView.Initialize(intptr_t(view.czNavigation));
  return 1;
}

void Destroy(WindowRecord& view) {
  // Must come first: IdlePro would otherwise go on drawing from the band and the slots while they
  // are being emptied.
  StopDrawThread();
  Row().End();
  DropPictures();
  ForgetPage(view);
}

}  // namespace

void CustomViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  // The mask covers the same bits that CodeOf shifts down, so the codes are shifted up to be
  // compared in place.
  view.on.Counts = CountsAmong<0xff000, kPageBack << 12, kPageForward << 12>;
  view.on.Draw = Draw;
  view.on.Show = Show;
  view.on.IdlePro = IdlePro;
  view.on.Proc = ViewWindowProcNormal;
  ForgetPage(view);
  view.lPageSize = kOnPage;
  view.pNavigation = &gNavigationView;
  // A highlight left from the last visit would point at an entry of another list.
  pressed = -1;
  SetKeyBoardShowType(KEYBOARD_NONE);
  CreateCustomObject();
  UpdateSecondLevelBackground();
  gnISCustomPageID = 1;
}

void InitCustomHotSpot(WindowRecord& view) {
  // A failure is only logged, and the frames and card buttons are still set up.
  if (!LoadHotspots("PublicView.hst", view, 0)) DebugLog(kSource, __LINE__, "Download Skin Error");
  for (Frame& frame : frames)
    KRInitDcWithPngPic(frame.file, kFromSkin, &frame.picture.hDC, &frame.picture.nWidth,
                       &frame.picture.nHeight);
  AddCardButtons(kTiles, view.Hotspots());
}

WindowRecord* OpenCustomThemePage(int module) {
  WindowRecord& view = gClientView[kCustomThemeView];
  // The hotspot list doubles as the sign that the skin has been loaded.
  if (!view.pHotspot) InitCustomHotSpot(view);
  gnCurActorModuleID = module;
  return SwitchView(kCustomThemeView, {.draw = 1, .show = kShowAndPrepare});
}

}  // namespace ktv
