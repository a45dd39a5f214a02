#include "ui/services/recordings/playing.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/now_playing.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/room/notices.h"
#include "ktv/users.h"
#include "ui/bars/panels.h"
#include "ui/bars/record_control.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/row_page.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewSquare";
constexpr int kQueueNotice = 1;

struct [[gnu::packed]] SongUrlRecord {
  int32_t nUrlState;  // 0 and 1: there is a path
  char szSongPath[256];
};
static_assert(sizeof(SongUrlRecord) == 260);

// False: the player refused.
bool Start(const Work& work, const std::string& path) {
  if (!MayPlayRecording()) return false;
  int mediaId = -1, group = 0;
  GetMediaInfoBySerialNO(work.serial.c_str(), nullptr, nullptr, &mediaId, &group);
  Piece piece(TitleOfWork(work.file), uint8_t(work.language * 16));
  piece.file = path;
  piece.serial = work.serial;
  piece.tracks.vocal = 1;
  piece.isWork = true;
  piece.isFromPhone = work.isFromPhone;
  return KRDoRecordPlay(uint8_t(group), mediaId, piece, {Listening::kWork, work.song}) == 0;
}

bool CountListen(const Work& work) {
  const Status counted =
      QueryStatus(Ask::kInternet, CommandText("NewMusicStatistics MusicID:%d ListenerID:%d\r\n\r\n",
                                              work.song, std::max(CurrentKUser().id, 0)));
  if (counted.value < 1) KRDebugFunction(kSource, __LINE__, "试听计数 error !!");
  return counted.value >= 1;
}

}  // namespace

std::string PathOfWork(int user, int song) {
  auto answer = Query<SongUrlRecord>(
      Ask::kInternet, CommandText("SearchUserSongsURL UserID:%d SongID:%d\r\n\r\n", user, song));
  const bool isThere = !answer.empty() && (answer[0].nUrlState == 0 || answer[0].nUrlState == 1);
  return isThere ? std::string(gbk::Field(answer[0].szSongPath)) : std::string();
}

void StopWork(WindowRecord& view) {
  if (KRGetRecordIsInNextMedia()) return;
  EndPiece(PieceEnd::kByGuest);
  RefreshPanel(gBottomPanel);
  ShowRowsAgain(view);
  KRKtvNext();
}

bool IsWorkPlaying(int song) { return song && GuestsListenTo() == Listening{Listening::kWork, song}; }

void PlayWork(WindowRecord& view, const Work& work, const std::function<void()>& counted) {
  if (OnlineAdPlays()) return;
  if (IsWorkPlaying(work.song)) return StopWork(view);
  if (!gszRecordSvrIP[0]) return KRMessageBox("没有配置录音服务器!!", kFailure);
  if (IsRecording())
    return work.isInContest ? KRSecondaryMessageBox("有歌曲正在录音，请先切歌!", kSuccess)
                            : KRSecondaryMessageBox("正在录音，不能试听!", kFailure);

  KRMessageBox("正在下载歌曲，请稍后", kSuccess);
  const NextPieceIsSought sought;
  if (!EndPlayback()) return CloseTopMenu();
  DebugLog(kSource, __LINE__, "将要播放录音编号：%s", work.serial.c_str());
  const std::string path = PathOfWork(work.user, work.song);
  if (path.empty()) return KRMessageBox("由于网络原因，获取歌曲路径失败！", kFailure);
  if (Start(work, path)) {
    STBSendInfo(kQueueNotice, 0);  // the other boxes show that no song plays
    TellWhatPlays();
    if (CountListen(work)) counted();
  }
  CloseTopMenu();
  gBottomPanel.Initialize();
  RefreshPanel(gBottomPanel);
  RefreshPanel(gRightTopPanel);  // a work has no climax to jump to
  ShowRowsAgain(view);
}

void PutPlayingMark(HDC to, int x, int y) {
  constexpr int kSlot = 311, kWidth = 21, kHeight = 20;
  MemoryDC mark(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!mark || !gh3DImage[kSlot]) return;
  GFX3D_Image_Update_New(gh3DImage[kSlot], 0, 0, mark.get(), 0, 0, kWidth, kHeight, 1);
  KRBitBlt(to, x, y, kWidth, kHeight, mark.get(), 0, 0);
}

void ShowBelowPopUps(WindowRecord& page) {
  if (PageIsHidden()) return;
  if (!gpCurSecondaryTopMenu) page.Show(nullptr, gpCurTopMenu ? int32_t(kKeepShowing) : int32_t(kShowAgain));
  ShowVideoThroughPopUp();
}

void FollowPlayback(WindowRecord& page, uint32_t changes) {
  if (!(changes & kPlaybackEnded)) return;
  page.Draw();
  const bool glides = !TryLockGuard(gDrawDCMutex);  // then its next frame shows it
  if (!glides) ShowBelowPopUps(page);
}

}  // namespace ktv
