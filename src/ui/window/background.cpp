/*
 * Fetches the background pictures from the venue's server, composes the one for the current page
 * and keeps it where the pages and the 3-D frames take it from. FetchBackgrounds only loads;
 * UseBackgrounds moves the result into the default or the template set. KR3D_UpdateBGSurface picks
 * a picture by page and gnBGIndex, composes it in ghScrMemBackgroundTmpDC, copies it to
 * ghScrMemBackgroundDC and uploads it for the 3-D frames. Pages that replace the shared background
 * save and restore it through a map keyed by window. The rest blurs the screen for pop-ups, holds
 * the first page's animation and sets up the list pages' common objects.
 */
#include "ui/window/background.h"

#include <algorithm>
#include <map>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/blur.h"
#include "gfx3d/object.h"
#include "ktv/actions.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnBGIndex{0}, gnSecondViewBGIndex{-1}, gnBGColorIndex{0}, gnNewModuleType{0}, gnLabelViewFlag{0};
BackgroundSet gDefaultBackgrounds, gTemplateBackgrounds;
HDC ghScrMemBackgroundTmpDC = nullptr;
int32_t gnBGMaxWidth = 1280;
SharedInt gnKaraokThread{0};

uint32_t TextColourOnBackground() {
  constexpr uint32_t gBGFontColor[] = {0xFFFFFFFF, 0xFF1E1E1E};
  return gBGFontColor[gnBGColorIndex != 0];
}

namespace {

constexpr char kSource[] = "ui/background";
constexpr int kWidth = 1280, kHeight = 720, kPageTop = 80, kPageBottom = 610;
constexpr int kBackgroundSlot = 75;

bool IsAmong(uint32_t id, std::initializer_list<uint32_t> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

// The slot is made on first use; later calls only upload new pixels into it.
void ShowBehindPages(HDC from) {
  if (!gh3DObject[kBackgroundSlot]) MakePictureSlot(kBackgroundSlot, kWidth, kHeight);
  GFX3D_Image_Update(gh3DImage[kBackgroundSlot], from, 0, 0, kWidth, kHeight);
}

// A null picture draws nothing, so callers may pass a background that could not be fetched.
void DrawWhole(HDC to, const KRImage* picture) {
  if (picture) KRFillBoxWithPng(to, 0, 0, picture->mWidth, picture->mHeight, picture);
}

void LayOver(HDC to, int x, int y, int width, int height, HDC from) {
  KRBitBltEx(to, x, y, width, height, 49, from, 0, 0, width, height, to, x, y, width, height, 0, 0);
}

// Never waits: a new tip may be on its way.
void LayFilmTip() {
  TryLockGuard tip(gPushTipsLock);
  if (!tip) return;
  const KRImage* picture = gpPushToTipsImg.get();
  // The size limits keep an unexpectedly large picture from covering the page; it is then left
  // out, but the action below is still requested.
  if (picture && gnMovieLabelFlag && picture->mWidth > 0 && picture->mWidth <= 512 && picture->mHeight > 0 &&
      picture->mHeight <= 128) {
    DrawWhole(ghScrMemDC6, picture);
    LayOver(ghScrMemBackgroundTmpDC, gnPushToMovieX, 58, picture->mWidth, picture->mHeight, ghScrMemDC6);
  }
  RequestAction(kFilmTips);
}

// A template counts only while gnNewModuleType is 0: theme 3 with type 1 still gives the defaults.
BackgroundSet& SetInUse() {
  return gnThemeSelectID > 0 && gnNewModuleType == 0 ? gTemplateBackgrounds : gDefaultBackgrounds;
}

// A template may have fewer backgrounds, and the index comes from a server's record.
const KRImage* ModuleBackground(const BackgroundSet& set) {
  if (set.modules.empty()) return nullptr;
  const int index = gnBGIndex;
  // Any index outside the set falls back to the first picture: with 5 pictures, both 7 and -1 give
  // number 0. The entry itself may be null after a failed fetch.
  return set.modules[index < 0 || index >= int(set.modules.size()) ? 0 : index].get();
}

bool KeepsItsBackground(uint32_t page) {
  return IsAmong(page, {kContestSongsPage, kMastersPage, kWorksPage, kUserRankingPage, kUserInfoPage,
                        kRedPacketPage, MODULE_CLIENTVIEW_COURTSHIPCONFESS});
}

}  // namespace

void MakeBackgroundContext() {
  // The context is a plain handle without an owner, so the old one has to go here before the new
  // one takes its place.
  DeleteCompatibleDC(ghScrMemBackgroundTmpDC);
  ghScrMemBackgroundTmpDC = CreateCompatibleDCEx(ghDC, gnBGMaxWidth, kHeight);
  SetBrushColor(ghScrMemBackgroundTmpDC, 0xFF000000);
  FillBox(ghScrMemBackgroundTmpDC, 0, 0, gnBGMaxWidth, kHeight);
}

// The context is cleared first, so without a picture nothing of the former background remains. The
// 3-D frames do not follow until BackgroundChanged is called.
void LayModuleBackground() {
  SetBrushColor(ghScrMemBackgroundDC, 0);
  FillBox(ghScrMemBackgroundDC, 0, 0, 1680, kHeight);
  DrawWhole(ghScrMemBackgroundDC, ModuleBackground(SetInUse()));
}

static std::map<const WindowRecord*, MemoryDC> savedBackgrounds;  // message thread

void BackgroundChanged() { ShowBehindPages(ghScrMemBackgroundDC); }

void LayBackground(HDC picture) {
  if (!picture) return;
  // Only the part that both have is copied: a picture of 1000 x 800 fills 1000 x 720, and the
  // columns to its right keep what they had.
  KRBitBlt(ghScrMemBackgroundDC, 0, 0, std::min(kWidth, WidthOf(picture)),
           std::min(kHeight, HeightOf(picture)), picture, 0, 0);
  BackgroundChanged();
}

void SaveBackground(const WindowRecord* page) {
  // Looking up the page creates its entry. A second save by the same page reuses the context and
  // overwrites the earlier copy. If no context can be made, the entry stays empty and a later
  // restore changes nothing.
  MemoryDC& saved = savedBackgrounds[page ? page : gpCurClientView];
  if (!saved) saved.reset(CreateCompatibleDCEx(ghDC, kWidth, kHeight));
  if (saved) KRBitBlt(saved.get(), 0, 0, kWidth, kHeight, ghScrMemBackgroundDC, 0, 0);
}

void RestoreBackground(const WindowRecord* page) {
  // Extracting takes the copy out of the map, so a second restore does nothing; the extracted
  // entry keeps the context alive until it has been laid.
  if (auto saved = savedBackgrounds.extract(page ? page : gpCurClientView))
    LayBackground(saved.mapped().get());
}

void DropSavedBackground(const WindowRecord* page) { savedBackgrounds.erase(page ? page : gpCurClientView); }

void LaySavedBackground() {
  if (auto saved = savedBackgrounds.find(gpCurClientView); saved != savedBackgrounds.end())
    LayBackground(saved->second.get());
}

void KR3D_UpdateBGSurface() {
  const int count = int(gDefaultBackgrounds.modules.size());
  DebugLog(kSource, __LINE__,
           "gnBGIndex = %d, gnThemeSelectID = %d, gnNewModuleType = %d, gnModuleBGNum = %d\n", int(gnBGIndex),
           int(gnThemeSelectID), int(gnNewModuleType), count);
  // The limit is the size of the default set, whichever set is in use: with 6 defaults, 6 becomes
  // 0. ModuleBackground checks the index again against the set it draws from.
  if (gnBGIndex >= count) gnBGIndex = 0;
  const uint32_t page = ModuleOf(gpCurClientView);
  // These two pages get no new background, but the index above has been corrected for the pages
  // that follow.
  if (page == kWeatherPage || page == kLabelMoviePage) return;
  if (!ghScrMemBackgroundTmpDC) MakeBackgroundContext();

  const BackgroundSet& set = SetInUse();
  const bool isHome = IsAmong(page, {kMainPage, kCommunityHomePage, kPhonePage});
  // Without a first-page picture, the home pages take a module background like the others.
  if (isHome && set.mainPage) {
    DrawWhole(ghScrMemBackgroundTmpDC, set.mainPage.get());
    if (gnPushToMovieX >= 0 && page != kPhonePage) LayFilmTip();
  } else {
    DrawWhole(ghScrMemBackgroundTmpDC, ModuleBackground(set));
  }
  // The picture has been composed in any case; here it is decided whether it replaces the shared
  // background. A page that keeps its own must not have it overwritten.
  if (!gnLabelViewFlag && !KeepsItsBackground(page)) {
    KRBitBlt(ghScrMemBackgroundDC, 0, 0, kWidth, kHeight, ghScrMemBackgroundTmpDC, 0, 0);
    ShowBehindPages(ghScrMemBackgroundTmpDC);
    if (!isHome) GFX3D_MakeCurrent_NO();
  }
  DebugLog(kSource, __LINE__, "Change BG module id = 0x%x", page);
}

void UpdateSecondLevelBackground() {
  // The first call remembers the current index and later ones return to it: if it was 4 and a page
  // further in set 2, the next call brings back 4.
  if (gnSecondViewBGIndex < 0) gnSecondViewBGIndex = int(gnBGIndex);
  gnBGIndex = int(gnSecondViewBGIndex);
  KR3D_UpdateBGSurface();
}

void KR3D_UpdateClientBgBlut() {
  const int below = kHeight - kPageBottom;
  // The source of the blur is put together from three bands: rows 0 to 79 and 610 to 719 come from
  // the bare background, and the 530 rows between from the page. So the panels leave no smear in
  // the blurred picture.
  KRBitBlt(ghBlurDC2, 0, 0, kWidth, kPageTop, ghScrMemBackgroundDC, 0, 0);
  KRBitBlt(ghBlurDC2, 0, kPageTop, kWidth, kPageBottom - kPageTop, ghScrMemDC, 0, kPageTop);
  KRBitBlt(ghBlurDC2, 0, kPageBottom, kWidth, below, ghScrMemBackgroundDC, 0, kPageBottom);
  GFX3D_DrawBlurAndGetDC(0, 0, kWidth, kHeight);
  // The result of the first pass becomes the source of the second, which makes the blur stronger.
  KRBitBlt(ghBlurDC2, 0, 0, kWidth, kHeight, ghBlurDC, 0, 0);
  GFX3D_DrawBlurAndGetDC(0, 0, kWidth, kHeight);

  // Black with alpha 76 of 255, about 30 percent.
  constexpr uint32_t kShade = 0x4C000000;
  SetBrushColor(ghScrMemDC1, kShade);
  FillBox(ghScrMemDC1, 0, 0, kWidth, kHeight);
  LayOver(ghBlurDC, 0, 0, kWidth, kHeight, ghScrMemDC1);

  // This overwrites the shared background too; it stays blurred until a background is laid again.
  for (HDC to : {ghScrMemBackgroundDC, ghScrMemDC, ghClientBlurDC})
    KRBitBlt(to, 0, 0, kWidth, kHeight, ghBlurDC, 0, 0);
  ShowBehindPages(ghBlurDC);
  // The panels stay sharp.
  for (auto [top, height] : {std::pair{0, kPageTop}, {kPageBottom, below}}) {
    // The panels go into ghScrMemDC only; the other two contexts keep the blur without them.
    KRBitBltEx(ghScrMemDC, 0, top, kWidth, height, 49, ghScrWithOutBGMemDC, 0, top, kWidth, height,
               ghScrMemDC, 0, top, kWidth, height, 0, 0);
  }
}

// ---- The first page's animation

void PauseThreadLock() {
  if (ModuleOf(gpCurClientView) != kMainPage) return;
  // The flag has to be set before the mutex is taken. Getting the mutex then means that a pass
  // under way has ended, and whoever takes it next can already see the hold.
  gnKaraokThread = 1;
  LockGuard passEnds(gKaraokThreadMutex);
}

// A device's page holds it until it goes, whoever else takes and ends a hold meanwhile.
void ResumeThreadLock() {
  if (!DeviceHasScreen()) gnKaraokThread = 0;
}

// ---- Objects that the list pages share

int InitNormalPageObject() {
  struct Piece {
    int slot, textureWidth, width, height;
    KRPoint at;
  };
  // Each row gives slot, texture width, picture width, height and place. A texture may be wider
  // than its picture, such as 512 for 290.
  static constexpr Piece kPieces[] = {
      {151, 432, 430, 50, {114, 545}},                           // navigation strip
      {153, 640, 640, 20, {40, 129}},                            // line below it
      {154, 160, 159, 70, {0, 540}},                             // left part of the bottom strip
      {155, 748, 748, 70, {532, 540}},                           // page counter
      {148, 852, 850, 110, {}},                                  // bottom panel
      {149, 432, 430, 110, {}},        {147, 992, 990, 80, {}},  // tab bar
      {150, 512, 290, 80, {}},                                   // right-top panel
      {301, 1280, 1280, 530, {0, 80}}                            // flat pages
  };
  for (const Piece& piece : kPieces) {
    GFX3D_Object* object = MakePictureSlot(piece.slot, piece.width, piece.height, piece.textureWidth);
    // A piece without a place is not moved here; {0, 540} counts as a place because one coordinate
    // is set.
    if (object && (piece.at.x || piece.at.y))
      GFX3D_Object_Move(object, 0, float(piece.at.x), float(piece.at.y), 0);
  }
  constexpr int kDownloading = 425;
  // The slot exists only if this picture was loaded; ghScrMemDC2 merely carries the pixels into
  // it.
  if (const KRImage* tip = gpPngPic[93]) {
    MakePictureSlot(kDownloading, tip->mWidth, tip->mHeight);
    DrawWhole(ghScrMemDC2, tip);
    GFX3D_Image_Update(gh3DImage[kDownloading], ghScrMemDC2, 0, 0, tip->mWidth, tip->mHeight);
    GFX3D_Image_Surface_Destroy(gh3DImage[kDownloading]);
  }
  return 1;
}

void DrawNormalPageObject() {
  for (int slot : {151, 154, 155}) GFX3D_Object_Draw2D(gh3DObject[slot]);
}

// ---- The venue's pictures

namespace {

PicturePtr FetchBackground(const std::string& folder, std::string_view name) {
  PicturePtr picture(KRImageCreate());
  std::string url =
      CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), folder.c_str(), std::string(name).c_str());
  // Two failures are told apart in the log: the load itself, and a load that left no bitmap. Both
  // end in null, and the picture made above is freed with its pointer.
  const char* why = !GetPicFromApache(picture.get(), url.c_str()) ? "Get_BG KRImageLoadSync == NULL"
                    : !picture->mBitmap                           ? "Get_BG pLoginImage->mBitmap == NULL"
                                                                  : nullptr;
  if (why) {
    KRDebugFunction(kSource, __LINE__, why);
    return nullptr;
  }
  KRChangePngToBmp(picture.get());
  return picture;
}

}  // namespace

// Waits for the server but touches neither set, so what is on the screen stays usable meanwhile.
BackgroundSet FetchBackgrounds() {
  const bool isTemplate = gnThemeSelectID > 0;
  const std::string folder = TemplateFolder();
  struct File {
    char name[40];
  };
  const auto files = Query<File>(
      Ask::kVenue, isTemplate ? CommandText("GetSelectedTemplateNewModuleBGInfo TemplateID:%d Ver:%d\r\n\r\n",
                                            int(gnThemeSelectID), 1)
                              : std::string("GetNewModuleBGInfo\r\n\r\n"));
  KRDebugFunction(kSource, __LINE__, "Load BG picture before");
  BackgroundSet set;
  // The order of the server's list is what gnBGIndex counts in. A picture that fails still takes
  // its place as null, so that those behind it keep their index.
  for (const File& file : files) set.modules.push_back(FetchBackground(folder, gbk::Field(file.name)));
  set.mainPage = FetchBackground(folder, "DefaultMainPageBG.png");
  KRDebugFunction(kSource, __LINE__, "Load BG picture after");
  return set;
}

int UseBackgrounds(BackgroundSet fetched) {
  // Chosen by the theme alone, unlike in SetInUse: the pictures belong to the template even while
  // gnNewModuleType makes pages show the defaults.
  BackgroundSet& set = gnThemeSelectID > 0 ? gTemplateBackgrounds : gDefaultBackgrounds;
  // A list that is not empty replaces the old one whole, null entries included.
  if (!fetched.modules.empty()) set.modules = std::move(fetched.modules);
  if (fetched.mainPage) {
    // The width only ever grows, and it must be settled before MakeBackgroundContext creates a
    // context of that size.
    gnBGMaxWidth = std::max({gnBGMaxWidth, kWidth, fetched.mainPage->mWidth});
    set.mainPage = std::move(fetched.mainPage);
  }
  GetPushTipsImage_Movie();
  MakeBackgroundContext();
  LayModuleBackground();
  return MyKSongViewBGLoad();
}

// The calling thread waits for all the downloads.
int GetBGFile() { return UseBackgrounds(FetchBackgrounds()); }

}  // namespace ktv
