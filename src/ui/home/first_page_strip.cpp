// The first page as a 3-D scene: the tiles on their strip, the bar that tells how far it is scrolled, and the
// row of buttons above them.

#include <algorithm>
#include <array>
#include <cstdlib>

#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/home/first_page_tiles.h"
#include "ui/window/background.h"
#include "ui/window/frame.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnKaraokOffset{0}, gnMaxOffset{0};

namespace {

constexpr char kSource[] = "ui/first_page_strip";
constexpr int kPageWidth = 1280, kPageTop = 80;
constexpr int kRightMargin = 40;  // behind the last tile
constexpr int kBackgroundSlot = 75, kFirstTileSlot = 453, kUserHomeSlot = 265;
constexpr int kLargestTile = 4096;  // of a texture

enum PieceSlot : int {
  kUserHomePiece = 266,
  kMessagesPiece = 267,
  kWeatherPiece = 268,
  kRedPacketPiece = 269,
  kBillPiece = 270,
  kThumbPiece = 428,
  kTrackPiece = 429,
  kScoreTipPiece = 430
};

int tileSlots = 0;  // made by the last build

const KRImage* UserHomePicture() { return gpApachePic[57]; }
const KRImage* MessagesPicture() { return gpApachePic[58]; }
const KRImage* BillPicture() { return gnVerIsTamsel && gpApachePic[58] ? gpApachePic[59].load() : nullptr; }
const KRImage* RedPacketPicture() { return gpPngPic[182]; }
const KRImage* ThumbPicture() { return gpPngPic[64]; }
const KRImage* TrackPicture() { return gpPngPic[65]; }

// ---- Pictures of the tiles

void LayIcon(HDC to, const KRImage& icon, int x, int y) {
  MemoryDC from(CreateCompatibleDCExFromImage(ghDC, &icon));
  const int w = icon.mWidth, h = icon.mHeight;
  if (from) KRBitBltEx(to, x, y, w, h, 49, from.get(), 0, 0, w, h, to, x, y, w, h, 0, 0);
}

// Arrows at both sides and a row of dots, the one of the current picture larger.
void LayArrowsAndDots(HDC to, int w, int h, int pictures, int current) {
  constexpr int kSmallest = 315, kArrowMargin = 8, kGap = 8, kDotsFromBottom = 22;
  const KRImage *large = gpPngPic[0], *small = gpPngPic[1], *left = gpPngPic[66], *right = gpPngPic[67];
  if (w <= kSmallest || h <= kSmallest || pictures < 2 || !large || !small || !left || !right) return;
  LayIcon(to, *left, kArrowMargin, (h - left->mHeight) / 2);
  LayIcon(to, *right, w - kArrowMargin - right->mWidth, (h - right->mHeight) / 2);
  int x = (w - (pictures - 1) * (small->mWidth + kGap) - large->mWidth) / 2;
  for (int n = 0; n < pictures; ++n) {
    const KRImage& dot = n == current ? *large : *small;
    LayIcon(to, dot, x, h - kDotsFromBottom - (dot.mHeight - small->mHeight) / 2);
    x += dot.mWidth + kGap;
  }
}

void ShowPicture(int slot, const KRImage& picture, int pictures = 1, int current = 0) {
  const int w = picture.mWidth, h = picture.mHeight;
  MemoryDC hdc(CreateCompatibleDCEx(ghDC, w, h));
  if (!hdc || !gh3DImage[slot]) return;
  KRFillBoxWithPng(hdc.get(), 0, 0, w, h, &picture);
  LayArrowsAndDots(hdc.get(), w, h, pictures, current);
  GFX3D_Image_Update(gh3DImage[slot], hdc.get(), 0, 0, w, h);
}

PicturePtr FetchTilePicture(const std::string& url) {
  PicturePtr picture(KRImageCreate());
  if (GetPicFromApache(picture.get(), url.c_str()) && picture->mBitmap) return picture;
  DebugLog(kSource, __LINE__, "Get_gpModuleImage KRImageLoadSync == NULL: %s\n", url.c_str());
  return nullptr;
}

// Tells pictures that the venue doesn't have from those that were lost with its web server.
class PictureFetcher {
 public:
  PicturePtr Fetch(const std::string& folder, std::string_view file) {
    if (file.empty()) return nullptr;
    const std::string url = "http://" + gKtvsvrip.Get() + "/" + folder + "/" + std::string(file);
    PicturePtr picture = FetchTilePicture(url);
    if (picture) lastThatCame_ = url;
    someAreMissing_ |= !picture;
    return picture;
  }
  bool GotAllThereIs() const {
    return !someAreMissing_ || (!lastThatCame_.empty() && FetchTilePicture(lastThatCame_));
  }

 private:
  std::string lastThatCame_;
  bool someAreMissing_ = false;
};

void LoadPicturesOf(PictureSet& set, PictureFetcher& web) {
  for (TilePicture& picture : set.pictures) {
    if (picture.picture || picture.source == kOnlinePicture) continue;
    const SharedAddress& folder =
        picture.source == kFromTemplate ? gpSelectedTemplateVersionPath : gpVersionPath;
    picture.picture = web.Fetch(folder.Get(), gbk::Field(picture.record.szSubModulePic));
  }
}

// ---- Building

void DropTileSlots() {
  for (int slot = kFirstTileSlot; slot < kFirstTileSlot + tileSlots; ++slot) {
    GFX3D_Object_Destroy(gh3DObject[slot]);
    GFX3D_Image_Destroy(gh3DImage[slot]);
    gh3DObject[slot] = nullptr;
    gh3DImage[slot] = nullptr;
  }
  tileSlots = 0;
}

// Once each: a picture of the web server may come later.
void MakePieces() {
  auto make = [](int slot, int width, int height) {
    return !gh3DObject[slot] && MakePictureSlot(slot, width, height);
  };
  auto show = [&](int slot, const KRImage* picture) {
    if (picture && make(slot, picture->mWidth, picture->mHeight)) ShowPicture(slot, *picture);
  };
  if (GetTovelServer() == 1)
    make(kUserHomePiece, 400, 30);
  else
    show(kUserHomePiece, UserHomePicture());
  if (gBoxType == kMainBox) show(kMessagesPiece, MessagesPicture());
  make(kWeatherPiece, 110, 32);
  show(kRedPacketPiece, RedPacketPicture());
  if (BillPicture()) show(kBillPiece, MessagesPicture());  // of that size; what it shows is drawn later
  show(kThumbPiece, ThumbPicture());
  show(kTrackPiece, TrackPicture());
}

bool CanBeShown(const Tile& tile, int n) {
  return n < kMaxTiles && tile.nWidth > 0 && tile.nHeight > 0 && tile.nWidth <= kLargestTile &&
         tile.nHeight <= kLargestTile && std::abs(int64_t(tile.nX)) < 1000 * kPageWidth;
}

void BuildTile(TileLayout& layout, Tile& tile, int slot) {
  tile.slot = slot;
  PictureSet* set = layout.SetOf(tile);
  if (set && set->slot) {  // another tile shows these pictures already
    const KMRect place{0, 0, tile.nWidth, tile.nHeight};
    gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[set->slot], &place);
    return;
  }
  MakePictureSlot(slot, tile.nWidth, tile.nHeight);
  if (set) {
    set->slot = slot;
    set->current = 0;
    ShowCurrentPicture(*set);
  } else if (PicturePtr picture = std::move(tile.picture)) {
    ShowPicture(slot, *picture);
  }
}

// ---- The row above the tiles

struct HeadPiece {
  KRRect touch;  // on the screen; empty: there is no such button
  int slot, x, y;
  bool isShown;
};

KRRect Sized(int x, int y, int w, int h) { return {x, y, x + w, y + h}; }

std::array<HeadPiece, 5> HeadPieces() {
  constexpr int kRight = 1116, kTouchTop = 91, kTop = 111, kTouchMore = 20;
  const bool isMainBox = gBoxType == kMainBox, hasPartner = GetTovelServer() == 1;
  std::array<HeadPiece, 5> pieces = {};
  if (const KRImage* home = UserHomePicture(); home || hasPartner)
    pieces[0] = {hasPartner ? KRRect{} : Sized(40, 106, home->mWidth, home->mHeight), kUserHomePiece, 40, 106,
                 isMainBox};
  int left = 0;  // of the buttons from the right
  if (const KRImage* messages = MessagesPicture()) {
    left = kRight - messages->mWidth;
    pieces[1] = {Sized(left, kTouchTop, messages->mWidth, messages->mHeight + kTouchMore), kMessagesPiece,
                 left, kTop, isMainBox};
    if (const KRImage* bill = BillPicture()) {
      left -= bill->mWidth;
      pieces[2] = {Sized(left, kTouchTop, bill->mWidth, messages->mHeight + kTouchMore), kBillPiece, left,
                   kTop, isMainBox};
    }
  }
  pieces[3] = {Sized(1126, 96, 110, 42), kWeatherPiece, 1126, 106, true};
  if (const KRImage* packet = RedPacketPicture()) {
    const int x = left - packet->mWidth - 10;
    pieces[4] = {Sized(x, 108, packet->mWidth, packet->mHeight), kRedPacketPiece, x, 108,
                 isMainBox && nRedPacketTime > 0};
  }
  return pieces;
}

void AddButton(HotspotList& list, uint32_t id, const KRRect& onScreen) {
  Hotspot button;
  button.dwID = id;
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame;
  if (onScreen.right > onScreen.left)
    button.rcHotspot = {onScreen.left, onScreen.top - kPageTop, onScreen.right, onScreen.bottom - kPageTop};
  list.push_back(std::move(button));
}

void InitMainPageHotspotList(WindowRecord& view) {
  if (GetTovelServer() == 1) gIsShowKuhome = 0;  // the room's state takes its place
  auto list = std::make_shared<HotspotList>();
  const auto pieces = HeadPieces();
  for (int n = int(pieces.size()) - 1; n >= 0; --n) AddButton(*list, kUserHomeButton + n, pieces[n].touch);
  const std::vector<Tile>& tiles = TilesInUse().tiles;
  for (size_t n = 0; n < tiles.size(); ++n) {
    const Tile& tile = tiles[n];
    AddButton(*list, kTileButton + n,
              tile.slot ? Sized(tile.nX, tile.nY, tile.nWidth, tile.nHeight) : KRRect{});
  }
  view.pHotspot = std::move(list);
}

// ---- Drawing

void Draw(int slot, float x, float y, float depth = 0, float opacity = 1) {
  GFX3D_Object* object = gh3DObject[slot];
  GFX3D_Object_Move(object, 0, x, y, depth);
  GFX3D_Object_Rotate(object, 0, 0, 0, 0);
  GFX3D_Object_Scale(object, 0, 1, 1, 1);
  GFX3D_Object_Fade(object, 0, opacity);
  GFX3D_Object_Draw3D(object);
}

void BeginFrame() {
  if (gh3DObject[kBackgroundSlot]) GFX3D_Object_Move(gh3DObject[kBackgroundSlot], 0, 0, 0, 0.0001f);
  GFX3D_Display_Clear3D(ghDisplay);
}

void DrawTiles(float opacity = 1, float depth = 0, int offset = gnKaraokOffset) {
  for (const Tile& tile : TilesInUse().tiles) {
    const int x = tile.nX - offset;
    if (tile.slot && x + tile.nWidth >= 0 && x < kPageWidth)
      Draw(tile.slot, float(x), float(tile.nY), depth, opacity);
  }
}

// Where the page begins, for what doesn't scroll with the tiles: the personal space pushes it to the right.
int PageLeft() {
  const int offset = gnKaraokOffset;
  if (gCurrentViewID == kMainPage) return offset < 0 ? -offset : 0;
  return offset < 0 ? kPageWidth : kPageWidth - offset;
}

void DrawScrollBar() {
  const KRImage *thumb = ThumbPicture(), *track = TrackPicture();
  if (gnMaxOffset <= 0 || !thumb || !track) return;
  const int left = PageLeft() + 600, y = 597 - thumb->mHeight / 2, way = track->mWidth - thumb->mWidth;
  const int offset = gCurrentViewID == kMainPage ? std::clamp<int>(gnKaraokOffset, 0, gnMaxOffset) : 0;
  Draw(kTrackPiece, float(left), float(y));
  Draw(kThumbPiece, float(left + int64_t(way) * offset / gnMaxOffset), float(y));
}

void DrawHead(int pageLeft) {
  for (const HeadPiece& piece : HeadPieces()) {
    if (piece.isShown && gh3DObject[piece.slot]) Draw(piece.slot, float(pageLeft + piece.x), float(piece.y));
  }
  if (gBoxType == kMainBox && gh3DObject[kScoreTipPiece] && !gIsClickScoreSwitch)
    Draw(kScoreTipPiece, 647, 538);
}

void DrawUserHome() {
  if (gnKaraokOffset >= 0 || gBoxType != kMainBox || !gIsShowKuhome || !gh3DObject[kUserHomeSlot]) return;
  Draw(kUserHomeSlot, float(-gKUserHomeView.llUserData - gnKaraokOffset), kPageTop);
}

}  // namespace

void ShowCurrentPicture(PictureSet& set) {
  const TilePicture* shown = set.Current();
  if (shown && shown->picture) ShowPicture(set.slot, *shown->picture, int(set.pictures.size()), set.current);
}

bool FetchTilePictures(TileLayout& layout) {
  PictureFetcher web;
  for (PictureSet& set : layout.sets) LoadPicturesOf(set, web);
  for (int n = 0; n < int(layout.tiles.size()); ++n) {
    Tile& tile = layout.tiles[n];
    if (!tile.nHasSubModule && CanBeShown(tile, n))
      tile.picture = web.Fetch(TemplateFolder(), gbk::Field(tile.szModulePic));
  }
  return web.GotAllThereIs();
}

void BuildStrip(bool isFirst) {
  gnMaxOffset = gnKaraokOffset = 0;
  DropTileSlots();
  if (isFirst) gnBGIndex = 0;
  MakePieces();
  KR3D_UpdateBGSurface();

  TileLayout& layout = TilesInUse();
  for (PictureSet& set : layout.sets) set.slot = 0;
  int end = 0;
  for (int n = 0; n < int(layout.tiles.size()); ++n) {
    Tile& tile = layout.tiles[n];
    tile.slot = 0;
    if (!CanBeShown(tile, n)) continue;
    tileSlots = n + 1;
    BuildTile(layout, tile, kFirstTileSlot + n);
    end = std::max(end, tile.nX + tile.nWidth);
  }
  gnMaxOffset = std::max(end - (kPageWidth - kRightMargin), 0);
  InitMainPageHotspotList(gClientView[kMainView]);
}

void KR3D_ShowHotSoptPosition() {
  FrameLock frame;
  BeginFrame();
  DrawTiles();
  DrawUserHome();
  if (gnKaraokOffset >= 0) gClientView[kMainView].lCurData = gnKaraokOffset / kPageWidth;
  DrawScrollBar();
  DrawHead(PageLeft());
  GFX3D_Display_Show(ghDisplay);
}

void DrawFirstPageBeside() {
  DrawTiles(1, 0, -PageLeft());
  DrawScrollBar();
  DrawHead(PageLeft());
}

void MainViewIdlePro(WindowRecord&, int what) {
  FrameLock frame;
  BeginFrame();
  DrawTiles();
  DrawScrollBar();
  DrawHead(0);
  if (what) GFX3D_GetDisplay();
}

void MainViewEffect(float opacity, float depth) {
  FrameLock frame;
  BeginFrame();
  DrawTiles(opacity, depth);
  DrawScrollBar();
  GFX3D_Display_Show(ghDisplay);
}

void MainViewInitEffects() {
  if (gnEffectState != 5) return KR3D_ShowHotSoptPosition();
  ClientViewInitEffects([](float, float opacity, float depth) { MainViewEffect(opacity, depth); },
                        KR3D_ShowHotSoptPosition);
}

}  // namespace ktv
