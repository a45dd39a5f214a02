// Two pop-ups of the contest songs: which list is shown, and one song with a code for the guest's phone.

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/users.h"
#include "ui/services/recordings/contest_songs.h"
#include "ui/services/recordings/playing.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/TopMenu";

// ---- Which list

int ChooseList(WindowRecord&, uint32_t command) {
  const int list = int(command & 15);
  if (list != 1 && list != 2) return 1;
  const bool isAnother = list != gnSquareSongType;
  CloseTopMenu();
  if (!isAnother || !gpCurClientView) return 1;
  gnSquareSongType = list;
  gszSquareSongSearchWord[0] = 0;
  gpCurClientView->Initialize();
  gpCurClientView->Draw();
  gpCurClientView->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
  return 1;
}

// ---- A song for the phone

enum SongCommand : uint32_t { kGiveFlower = 0x307, kGiveSecond = 0x308, kClose = 0x401 };

int SongOfPage() { return gpCurClientView ? int(gpCurClientView->llUserData) : -1; }

void DrawCode(const WindowRecord& menu, const SquareSongRecord& song) {
  constexpr int kSide = 150;
  const std::string path = PathOfWork(song.nUserID, song.nSongID);
  if (path.empty()) return KRDebugFunction(kSource, __LINE__, "获取歌曲路径失败");
  const auto picture = Query<char>(
      Ask::kBusiness, CommandText("GetQRCodeImageByString Width:%d Height:%d IP:%s String:%s|%s \r\n\r\n",
                                  kSide, kSide, m_szMyIP, "INTERNET_RECORDINFO", path.c_str()));
  KRBitmap code = {};
  if (picture.empty() || KRImageLoadBitmapFromBitmapBuffer(&code, picture.begin(), int32_t(picture.size())))
    return KRDebugFunction(kSource, __LINE__, "获取二维码图片失败， 重新获取\n");
  HeapBlock<uint8_t> pixels(code.bmBits);
  KRFillBoxWithBitmap(ghScrMemDC2, menu.rcWindow.left + 26, menu.rcWindow.top + 113, kSide, kSide, &code);
}

// The skin may be that of other pop-ups too.
void UpdateButtons(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots()) {
    const uint32_t group = button.dwID & 0xf00, number = button.dwID & 15;
    if (group == 0x100 && number != 1 && number != 2) continue;
    SetLiveIf(button, group == 0x400 || (group == 0x100 && number == 1) ||
                          (group == 0x300 && (number == 7 || number == 8)));
  }
}

int DrawSong(WindowRecord& menu, int) {
  constexpr uint32_t kWhite = 0xffffffff;
  constexpr int kSingerWidth = 240, kGap = 26, kCrossLeft = 632;
  const int x = menu.rcWindow.left, y = menu.rcWindow.top, right = menu.rcWindow.right;
  const SquareSongRecord song = ContestSong(SongOfPage());
  UpdateButtons(menu);
  BeginPopUp(menu);
  {
    Canvas canvas(ghScrMemDC2);
    const TextStyle ofSinger = {1, 26, kWhite}, ofTitle = {FontOfLanguage(song.nLanguageID, 1), 26, kWhite};
    const std::string singer = canvas.Shortened(gbk::Field(song.szUserName), ofSinger, kSingerWidth);
    const int title = canvas.Write(x + 44, y + 17, singer, ofSinger, right) + kGap;
    canvas.Write(
        title, y + 17,
        canvas.Shortened(TitleOfWork(gbk::Field(song.szSongFileName)), ofTitle, x + kCrossLeft - title),
        ofTitle, right);
    canvas.WriteCentred(x + 68, y + 55, "下载", {LanguageFont(1), 30, HighlightColour()});
    canvas.Write(x + 190, y + 110, "操作说明", {1, 36, kWhite}, right);
    canvas.Write(x + 190, y + 180, "打开手机软件上的（歌曲领取）,对准二维码进行拍摄", {1, 18, kWhite}, right);
  }
  if (song.nUserID) DrawCode(menu, song);
  return 1;
}

int RunSongCommand(WindowRecord&, uint32_t command) {
  const uint32_t kind = command & 0xfff;
  if (kind == kClose) CloseTopMenu();
  if (kind != kGiveFlower && kind != kGiveSecond) return 1;
  if (CurrentKUser().id < 1)
    KRSecondaryMessageBox("请先登录，再进行此操作!", kFailure);
  else
    TellHowItWent(GiveMark(SongOfPage(), kind == kGiveFlower ? kFlowerMark : kSecondMark),
                  {"操作成功!", "超过每天/时规定的赠送数!", "不能对自己操作!", "操作失败!"});
  return 1;
}

}  // namespace

void TopMenuSquareSongTypeCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {36, 509, 294, 576},
              .skin = "SquareSongType.hst",
              .badSkin = "SquareSongType.hst parse FAILED ......"},
             {.HandleLBtnUp = ChooseList});
}

void TopMenuSquareSongCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {272, 113, 964, 527},
              .skin = "SquareSong.hst",
              .badSkin = "SquareSong.hst parse FAILED ......"},
             {.HandleLBtnUp = RunSongCommand, .Draw = DrawSong});
  PaintGreyFrame(menu);
}

}  // namespace ktv
