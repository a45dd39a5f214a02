/*
 * Fetches the panel beside the songs, prepares its pictures and draws it. One of the two Create
 * functions fills `module` from the venue's server or from a JSON file, and LoadPictures makes the
 * 3D images and paints the text, so that DrawSongModule only has to place finished objects. A
 * worker thread may meanwhile change the large picture from `group`. LoadPictures adds to that
 * group without emptying it, so DestroySongModule, which stops the worker first, belongs between
 * two Create calls.
 */
#include "ui/songs/pages/song_module.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "gfx3d/object.h"
#include "ktv/cloud/module_list.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/songs/online_module.h"
#include "ui/songs/pages/song_band.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnViewSongFirstPageModuleState{0}, nInfoModuleState{0};

namespace {

constexpr char kSource[] = "test/ViewSong";
// The folded text and the picture share the panel's height: 114 + 256 = 370.
constexpr int kWidth = 360, kHeight = 370, kFolded = 114, kPictureHeight = 256;
enum Slot { kText = 347, kUnfoldedText = 348, kBackground = 349, kPicture = 350 };
enum SkinPicture { kUpArrow = 12, kDownArrow = 13 };
constexpr int kFramePicture = 11;  // of gSongInfoPic
constexpr int kMostPictures = 50, kPictureSeconds = 3;

RecommendModule module;
std::vector<PicturePtr> group;  // null: could not be had. Changed while no rotation runs
size_t shown;                   // of the group
// The sizes count only while dc is set; LoadPictures leaves them alone when the picture could not
// be had.
struct {
  MemoryDC dc;
  int width, height;
} smallPicture;
std::string onlineSongs;
Worker rotation;

// ---- Pictures

std::string Address(const char* folder, std::string_view file) {
  // An empty address makes Load return null without asking the server, so a field left empty
  // simply means no picture.
  if (file.empty() || file.find("..") != file.npos) return {};
  return CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), folder, std::string(file).c_str());
}

PicturePtr Load(const std::string& address) {
  if (address.empty()) return nullptr;
  PicturePtr picture(KRImageCreate());
  if (GetPicFromApache(picture.get(), address.c_str()) && picture->mBitmap) return picture;
  KRDebugFunction(kSource, __LINE__, "ERROR: KRImageLoadSync == NULL");
  return nullptr;
}

MemoryDC Drawn(const KRImage* picture) {
  return MemoryDC(picture ? CreateCompatibleDCExFromImage(ghWindowDC, picture) : nullptr);
}

// Without a picture the slot's image keeps what it had. One that is too large is cut at the right
// and at the bottom, not scaled.
void Upload(int slot, const KRImage* picture, int height) {
  if (MemoryDC dc = Drawn(picture))
    GFX3D_Image_Update(gh3DImage[slot], dc.get(), 0, 0, std::min(kWidth, int(WidthOf(dc))),
                       std::min(height, int(HeightOf(dc))));
}

void MakeObjects() {
  struct {
    int slot, height;
  } static constexpr kObjects[] = {{kText, kFolded}, {kBackground, kHeight}, {kPicture, kPictureHeight}};
  for (auto [slot, height] : kObjects) {
    const int whole = slot == kPicture ? kPictureHeight : kHeight + 2;
    // Slots that are already filled are kept, so only what is missing gets made.
    if (!gh3DImage[slot]) gh3DImage[slot] = GFX3D_Image_Create(ghDisplay, nullptr, kWidth, whole, slot);
    const KMRect part{0, 0, kWidth, height};
    if (!gh3DObject[slot] && gh3DImage[slot])
      gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[slot], &part);
  }
  const KMRect whole{0, 0, kWidth, kHeight};
  // Both text objects use the image of kText: the folded one shows its upper 114 rows, this one
  // all 370. So PaintText uploads the full height in either state.
  if (!gh3DObject[kUnfoldedText] && gh3DImage[kText])
    gh3DObject[kUnfoldedText] = GFX3D_Object_Create(ghDisplay, gh3DImage[kText], &whole);
}

// ---- The text panel

void PaintText() {
  constexpr int kLineTop = 55, kLinePitch = 27, kFirstLeft = 90, kLeft = 10, kRight = 350;
  MemoryDC panel(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!panel) return;
  if (smallPicture.dc)
    KRBitBlt(panel.get(), kLeft, 10, std::min(smallPicture.width, kFirstLeft - kLeft),
             std::min(smallPicture.height, 90), smallPicture.dc.get(), 0, 0);
  Canvas canvas(panel.get());
  canvas.Write(kFirstLeft, 15, gbk::Field(module.szTitle), {LanguageFont(1), 20, 0xffd2d2d2}, kRight);

  const TextStyle style{LanguageFont(1), 16, 0xff787878};
  std::string_view rest = gbk::Field(module.szDescribed);
  const bool hasText = !rest.empty();
  for (int line = 0; !rest.empty(); ++line) {
    const int left = line ? kLeft : kFirstLeft, y = kLineTop + line * kLinePitch;
    if (y + style.size > kHeight || (!nInfoModuleState && line > 1)) break;
    std::string_view part = canvas.Fit(rest, style, kRight - left);
    if (part.empty()) break;
    // `rest` still includes this part, so a smaller part means that more text follows, which the
    // folded panel has to cut off.
    if (!nInfoModuleState && line == 1 && part.size() < rest.size())
      canvas.Write(left, y, Shorten(part, 30), style, kRight);
    else
      canvas.Write(left, y, part, style, kRight);
    rest.remove_prefix(part.size());
  }
  if (hasText)
    if (const KRImage* arrow = gpPngPic[nInfoModuleState ? kUpArrow : kDownArrow])
      KRFillBoxWithPng(panel.get(), 334, nInfoModuleState ? 340 : 85, arrow->mWidth, arrow->mHeight, arrow);
  if (const PicDcInfo& frame = gSongInfoPic[kFramePicture]; frame.hDC) {
    const int w = std::min(frame.nWidth, kWidth), h = std::min(frame.nHeight, kHeight);
    KRBitBltEx(panel.get(), 0, 0, w, h, 49, frame.hDC, 0, 0, w, h, panel.get(), 0, 0, w, h, 0, 255);
  }
  GFX3D_Image_Update(gh3DImage[kText], panel.get(), 0, 0, kWidth, kHeight);
}

// ---- Where the panel comes from

void LoadPictures(const char* folder, const std::vector<std::string>& names) {
  // The images must exist before Upload writes into them.
  MakeObjects();
  for (const std::string& name : names) group.push_back(Load(Address(folder, name)));
  // A group without a single picture is emptied, so that no rotation starts and ShowNextPicture
  // can count on finding one.
  if (std::all_of(group.begin(), group.end(), [](const PicturePtr& picture) { return !picture; }))
    group.clear();
  Upload(kBackground, Load(Address(folder, gbk::Field(module.szBGPic))).get(), kHeight);
  Upload(kPicture, Load(Address(folder, gbk::Field(module.szPic))).get(), kPictureHeight);
  smallPicture.dc = Drawn(Load(Address(folder, gbk::Field(module.szSmallPic))).get());
  if (smallPicture.dc) {
    smallPicture.width = WidthOf(smallPicture.dc);
    smallPicture.height = HeightOf(smallPicture.dc);
  }
  // The text comes last because PaintText also copies the small picture into the panel.
  PaintText();
}

// ---- The next picture of the group, on a thread of its own

bool IsLookedAt() {
  return ModuleOf(gpCurClientView) == kAllSongsPage && !PageIsCovered() && !nInfoModuleState;
}

// False: the band was scrolled past the panel.
bool ShowNextPicture(int64_t& since) {
  // True only means "try again at the next wait". `since` stays as it is, so a picture that is
  // already due follows as soon as the guest and the other threads are done.
  if (gnKaraokThread || gnTouchState || KM_HasDrawMessage()) return true;
  LockGuard firstPage(gKaraokThreadMutex);
  // These two locks are only tried: if another thread is drawing, the worker gives up its turn
  // instead of waiting. All three are held until the new picture has been shown.
  TryLockGuard drawing(gDrawDCMutex);
  if (!drawing) return true;
  TryLockGuard window(gDCMutex);
  if (!window) return true;
  // While the page is covered, left or unfolded the time starts over, so the guest gets the full
  // three seconds after coming back.
  if (!IsLookedAt()) since = MonotonicMs();
  if (MonotonicMs() - since < kPictureSeconds * 1000) return true;
  since = MonotonicMs();
  if (SongBand().Offset() >= kColumnPitch) return false;
  // Pictures that could not be had are skipped: in a group of three with the second missing, 0
  // leads to 2. As many steps as pictures lead back to the present one if it is the only one.
  for (size_t step = 0; step < group.size(); ++step) {
    shown = (shown + 1) % group.size();
    if (group[shown]) break;
  }
  Upload(kPicture, group[shown].get(), kPictureHeight);
  GFX3D_MakeCurrent_NO();
  gpCurClientView->Show(nullptr, 0);
  return true;
}

}  // namespace

void RotateSongModulePictures() {
  // One picture needs no change, and a second call while the worker runs does nothing, so this may
  // be called repeatedly.
  if (group.size() < 2 || rotation.Running()) return;
  rotation.Start("song pictures", [](Worker& self) {
    int64_t since = MonotonicMs();
    // The loop also ends when the band has scrolled past the panel; then a new call has to start
    // the rotation again. Only the fire alarm goes on to set gFireStatus.
    while (self.Wait(100) && !nFireAlarm && ShowNextPicture(since)) {
    }
    if (!nFireAlarm) return;
    KRDebugFunction(kSource, __LINE__, "show fire error");
    gFireStatus = 1;  // the alarm's own message brings its picture
  });
}

void CreateViewSongFirstPageModule() {
  // This is the same test as in Songs, so the panel and the list beside it come from the same
  // template.
  const bool chosen = gnThemeSelectID > 0 && !gnNewModuleType;
  const int version = 1;
  auto found = Query<RecommendModule>(
      Ask::kVenue,
      chosen ? CommandText("GetSelectedTemplateRecommendInfo ModuleID:%d ModuleTypeID:%d TemplateID:%d "
                           "Ver:%d\r\n\r\n",
                           int(gnModuleID), int(gnModuleType), int(gnThemeSelectID), version)
             : CommandText("GetRecommendInfo ModuleID:%d ModuleTypeID:%d\r\n\r\n", int(gnModuleID),
                           int(gnModuleType)));
  // The state is the number of records found, though only the first is used.
  gnViewSongFirstPageModuleState = int(found.size());
  if (found.empty()) return;
  module = found[0];

  std::vector<std::string> names;
  if (module.nHasPicGroup) {
    const int id = int(module.nModuleID);
    auto pictures = Query<PicGroupRecord>(
        Ask::kVenue, chosen
                         ? CommandText("GetSelectedTemplatePicGroupInfo ID:%d TemplateID:%d Ver:%d\r\n\r\n",
                                       id, int(gnThemeSelectID), version)
                         : CommandText("GetPicGroupInfo ID:%d\r\n\r\n", id));
    for (const PicGroupRecord& picture : pictures) names.emplace_back(gbk::Field(picture.szPicName));
    // The smaller number is taken so that resize only ever shortens: 70 names become 50, while 12
    // stay 12 and get no empty ones added.
    names.resize(std::min<size_t>(names.size(), kMostPictures));
  }
  LoadPictures((chosen ? gpSelectedTemplateVersionPath : gpVersionPath).Get().c_str(), names);
}

void CreateOnlineSongFirstPageModule() {
  gnViewSongFirstPageModuleState = 0;
  onlineSongs.clear();
  const auto entry = CurrentOnlineModule();
  const Json file = entry ? ReadVenueFile(entry->szDataUniqueNo) : Json();
  if (!file) return;
  // The path is set before the return for an empty panel, because the list's request needs it even
  // when there is nothing to recommend.
  onlineSongs = OnlineSongsFile(file);

  // Fields that the file does not fill must not keep an earlier module's text. szBGPic stays empty
  // here, so no background is uploaded.
  module = {};
  gbk::Copy(module.szDescribed, file["described"].Text());
  gbk::Copy(module.szSmallPic, file["smallpic"].Text());
  std::vector<std::string> names;
  for (JsonValue picture : file["pic"])
    if (names.size() < kMostPictures) names.push_back(picture.Text());
  if (!names.empty()) gbk::Copy(module.szPic, names[0]);
  // A single picture already stands in szPic and is not loaded a second time for a group. With
  // several, the first is in both, and as `shown` starts at 0 the rotation goes on with the
  // second.
  if (names.size() < 2) names.clear();
  // A title alone makes no panel: the state stays 0 and nothing is loaded.
  if (!module.szDescribed[0] && !module.szSmallPic[0] && !module.szPic[0]) return;
  gbk::Copy(module.szTitle, entry->szModuleName);
  gnViewSongFirstPageModuleState = 1;
  LoadPictures("modules/online_h", names);
}

const std::string& OnlineSongsFile() { return onlineSongs; }

void DestroySongModule() {
  // The worker reads `group` and `shown` and uploads into the picture's slot, so it has to end
  // before they are cleared.
  rotation.Stop();
  group.clear();
  smallPicture.dc.reset();
  shown = 0;
  module = {};
  gnViewSongFirstPageModuleState = nInfoModuleState = 0;
  for (int slot : {kText, kUnfoldedText, kBackground, kPicture}) {
    // Each slot is left null, which is how MakeObjects knows to make it anew.
    GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
    GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  }
}

bool UnfoldSongModule(bool unfold) {
  if (!module.szDescribed[0] || bool(nInfoModuleState) == unfold) return false;
  // The state is set before PaintText, which reads it to choose the number of lines and the arrow.
  nInfoModuleState = unfold;
  PaintText();
  return true;
}

void DrawSongModule(int x, int y) {
  if (!gnViewSongFirstPageModuleState) return;
  auto draw = [](int slot, int left, int top) {
    GFX3D_Object_Move(gh3DObject[slot], 0, float(left), float(top), 0);
    GFX3D_Object_Draw3D(gh3DObject[slot]);
  };
  draw(kBackground, x, y);
  // The unfolded text takes the whole height, so the picture is not drawn. Folded, the picture
  // starts 114 below the top.
  if (nInfoModuleState) return draw(kUnfoldedText, x, y);
  draw(kText, x, y);
  draw(kPicture, x, y + kFolded);
}

}  // namespace ktv
