// A song's singer: photo, name, and what the venue has of him.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/records.h"
#include "ui/lists/text_sheet.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/page_song.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/songs/singer_photo.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/singer_info";
constexpr uint32_t kSongsButton = 0, kCloseButton = 1;
constexpr int kMostSongs = 180, kVisible = 7;
constexpr KRRect kListPlace = {222, 190, 622, 374};  // in the pop-up
constexpr KRRect kPen = {430, 260, 890, 450};        // where it scrolls the list

struct [[gnu::packed]] SingerInfoRecord {
  int32_t id, type;
  char name[32];
  int32_t songs;
  char songNames[kMostSongs][23];
};
static_assert(sizeof(SingerInfoRecord) == 4184);

TextSheet gSongs(kVisible);
MemoryDC gPhoto;
int gFound = 0;  // by the question for the singer
int gStep = 0, gLastY = -1;

const SingerInfoRecord* Singer(const WindowRecord& menu) {
  const auto records = menu.Records<SingerInfoRecord>();
  return records.empty() ? nullptr : &records[0];
}

// ---- Data

void LoadPhoto(int id) {
  gPhoto.reset();
  const PicturePtr photo = FetchSingerPhoto(std::to_string(id));
  if (!photo) return;
  const int w = photo->mWidth, h = photo->mHeight;
  MemoryDC whole(CreateCompatibleDCEx(nullptr, w, h));
  const int shownW = 2 * w / 5, shownH = 2 * h / 5;
  gPhoto.reset(CreateCompatibleDCEx(nullptr, std::max(shownW, 1), std::max(shownH, 1)));
  if (!whole || !gPhoto) return;
  KRFillBoxWithBitmap(whole.get(), 0, 0, w, h, PixelsOf(*photo));
  KRBitBltEx(gPhoto.get(), 0, 0, shownW, shownH, 49, whole.get(), 0, 0, w, h, gPhoto.get(), 0, 0, shownW,
             shownH, 255, 0);
  PhoneAppendMediaQRCircle(gPhoto.get(), 0, 0, shownW, shownH, 0);
}

int Initialize(WindowRecord& menu, intptr_t index, intptr_t, intptr_t) {
  menu.llUserData = index;
  gFound = 0;
  const auto song = SongOfPage(gpCurClientView, index);
  if (!song) return 1;
  const std::string question =
      CommandText("GetActors_star Actor_ID:%d Actor_Name:%s ActorType_ID:0 Actor_SS:NULL Type_ID:1\r\n\r\n",
                  int(song->singerId), song->singer.c_str());
  KRDebugFunction(kLog, __LINE__, question.c_str());
  auto answer = Query<SingerInfoRecord>(Ask::kVenue, question);
  gFound = answer.total;
  menu.Take(std::move(answer));
  const SingerInfoRecord* singer = Singer(menu);
  if (!singer) return 1;
  std::vector<std::string_view> names;
  for (int i = 0; i < std::clamp(singer->songs, 0, kMostSongs); ++i)
    names.push_back(gbk::Field(singer->songNames[i]));
  gSongs.Fill(names, kListPlace.right - kListPlace.left);
  LoadPhoto(singer->id);
  return 1;
}

// ---- Drawing

void DrawList(HDC to, const WindowRecord& menu) {
  constexpr int kTravel = 84, kThumb = 100;
  gSongs.Draw(to, PlaceOf(menu, kListPlace));
  if (gSongs.CanScroll() && ghScrollbarDC)
    KRBitBlt(to, 870, 260 + gSongs.Scrolled() * kTravel / gSongs.MostScrolled(), 2, kThumb, ghScrollbarDC, 0,
             0);
}

int Draw(WindowRecord& menu, int) {
  const SingerInfoRecord* singer = Singer(menu);
  const int x0 = menu.rcWindow.left, y0 = menu.rcWindow.top;
  if (Hotspot* button = menu.Find(kSongsButton)) {
    const bool isOn = singer && ModuleOf(gpCurClientView) != kSingerSongsPage;
    button->wFlags = isOn ? button->wFlags | kLive : button->wFlags & ~kLive;
    button->wState = isOn ? kNormal : kDisabled;
  }
  ClearArea(ghScrMemDC2, menu.rcWindow);
  ShowTopModuleHotspot(ghScrMemDC2, menu);
  Canvas canvas(ghScrMemDC2);
  if (!singer) {
    if (gFound == 0) canvas.Write(x0 + 172, y0 + 190, "对不起,网络错误", {}, menu.rcWindow.right);
    return 1;
  }
  if (gPhoto)
    KRBitBltEx(ghScrMemDC2, x0 + 102, y0 + 110, WidthOf(gPhoto), HeightOf(gPhoto), 49, gPhoto.get(), 0, 0,
               WidthOf(gPhoto), HeightOf(gPhoto), ghScrMemDC2, x0 + 102, y0 + 110, WidthOf(gPhoto),
               HeightOf(gPhoto), 0, 255);
  const TextStyle style = {.size = 20, .laidOut = true};
  const int left = x0 + 172, right = menu.rcWindow.right - 90;
  canvas.Write(left, y0 + 130, canvas.Shortened(SingerName(gbk::Field(singer->name)), style, right - left),
               style, right);
  if (gSongs.Lines() == 0) canvas.Write(x0 + 172, y0 + 190, "对不起,暂无资料", {}, menu.rcWindow.right);
  DrawList(ghScrMemDC2, menu);
  return 1;
}

// ---- The pen

void ScrollList(WindowRecord& menu, int distance) {
  gSongs.ScrollBy(distance);
  menu.Draw();
  menu.Show();
}

void LButtonDown(WindowRecord& menu, uint32_t, int x, int y) {
  gStep = 0;
  gLastY = -1;
  Hotspot* button = ButtonAt(menu, x, y);
  if (!button) return;
  button->wState = kPressed;
  menu.Show(button, FrameOf(*button, kPressed));
}

void MouseMove(WindowRecord& menu, uint32_t, int x, int y) {
  if (!gSongs.CanScroll() || x <= kPen.left || x >= kPen.right || y <= kPen.top || y >= kPen.bottom) return;
  gStep = gLastY < 0 ? 0 : y - gLastY;
  gLastY = y;
  if (gStep != 0) ScrollList(menu, -gStep);
}

void Glide(WindowRecord& menu) {
  const int direction = gStep > 0 ? -1 : 1;
  for (int speed = std::abs(gStep) >= 7 ? std::abs(gStep) : 0; speed > 0;) {
    const bool isFast = speed >= 11;
    ScrollList(menu, direction * (isFast ? 5 : 2));
    speed -= isFast ? 3 : 1;
  }
}

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  if (gStep != 0) Glide(menu);
  gStep = 0;
  ReleaseButtonAt(menu, x, y);
}

// ---- Commands

void OpenSingerSongs(const WindowRecord& menu) {
  const SingerInfoRecord* singer = Singer(menu);
  if (!singer) return;
  constexpr int kFirstType = 4;
  const std::string path =
      std::string(UserText(kFirstType + singer->type)) + " " + SingerName(gbk::Field(singer->name));
  OpenSongsOfSinger(singer->id, path, {.effect = 2});
}

int HandleLBtnUp(WindowRecord& menu, uint32_t command) {
  if (command == kSongsButton) OpenSingerSongs(menu);
  if (command == kCloseButton) CloseTopMenu();
  return 1;
}

void Destroy(WindowRecord&) {
  gSongs.Clear();
  gPhoto.reset();
}

}  // namespace

void SingerInfoTopMenuCreate(WindowRecord& menu) {
  menu.lPageSize = 12;
  SetUpPopUp(menu,
             {.place = {308, 70, 980, 642}, .shadows = {82, 90, 90, 82}, .pageAgain = PageAgain::kRedrawn},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = HandleLBtnUp,
              .Draw = Draw});
}

}  // namespace ktv
