/*
 * Serves the community's pages with photos that arrive late and with the playing of recorded
 * works. Painting asks PhotoAlbum::Get, which does not wait: it notes the page of photos that is
 * lacking, a loader brings it through FetchWanted, and ShowLatecomers then puts it on the screen.
 * The album's lock guards the pages and the wish list between the two. PlayWork ends what plays,
 * asks the server for the work's path, starts the player and has the listen counted; the same work
 * chosen again goes to StopWork instead.
 */
#include "ui/services/recordings/community.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/room/notices.h"
#include "ktv/users.h"
#include "ui/bars/panels.h"
#include "ui/bars/record_control.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/row_page.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/fitting.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewSquare";
constexpr int kQueueNotice = 1, kVideoTypeNotice = 1007;

}  // namespace

// Cuts by position: "123-4567890_Song.mp3" has '-' at 3 and '_' at 11 and loses 12 characters,
// while "123-Song.mp3" loses 4; both give "Song". The extension is looked for before the front is
// cut, and the last 4 characters go if ".mp3" was found; the minimum guards a name that has become
// shorter than that.
std::string TitleOfWork(std::string_view file) {
  const bool hasExtension = file.find(".mp3") != file.npos;
  if (file.size() > 3 && file[3] == '-') file.remove_prefix(file.size() > 11 && file[11] == '_' ? 12 : 4);
  if (hasExtension) file.remove_suffix(std::min<size_t>(file.size(), 4));
  return std::string(file);
}

int FontOfLanguage(int language, int sizeClass) {
  // The language goes into the upper four bits: 3 becomes 0x30. The clamp keeps larger numbers
  // from losing bits in the cast: 20 becomes 15, thus 0xF0.
  return SongFont(uint8_t(std::clamp(language, 0, 15) << 4), sizeClass);
}

// ---- Photos

std::string PhotoFile(int user, std::string_view file) {
  // The empty name stands for "no photo": Get returns null for it without asking, and Fetch sends
  // "NULL" in its place.
  if (user < 1 || file.empty()) return {};
  return std::to_string(user) + "\\photo\\" + std::string(file);
}

Picture PhotoAlbum::Get(int index) {
  // files_ is const, so it can be read before the lock is taken.
  if (index < 0 || size_t(index) >= files_.size() || files_[size_t(index)].empty()) return nullptr;
  // Photos are asked for by the page: with 6 places, index 14 is place 2 of page 2.
  const int page = index / kind_.places;
  std::lock_guard held(lock_);
  if (auto found = pages_.find(page); found != pages_.end())
    return found->second[size_t(index % kind_.places)];
  // Painting comes by again and again while a page is on its way; it is noted once.
  if (std::find(wanted_.begin(), wanted_.end(), page) == wanted_.end()) wanted_.push_back(page);
  return nullptr;
}

namespace {

// A BMP of 32 bits whose rows come top first.
Picture ReadPhoto(char* bytes, int size) {
  KRBitmap bitmap = {};
  // A photo that can't be read becomes null, and the album keeps that as its entry: Get then
  // returns null without asking again for as long as the page is kept.
  if (HstBitmapLoad(&bitmap, bytes, size) < 0 || bitmap.bmWidth == 0) return nullptr;
  const int width = int(bitmap.bmWidth), height = int(bitmap.bmHeight);
  HDC photo = CreateCompatibleDCEx(nullptr, width, height);
  if (photo) KRFillBoxWithBitmap(photo, 0, 0, width, height, &bitmap);
  return OwnPicture(photo);
}

}  // namespace

std::optional<int> PhotoAlbum::NextWanted() {
  std::lock_guard held(lock_);
  // A page may have come since it was wanted; asking for it again would be wasted.
  std::erase_if(wanted_, [this](int page) { return pages_.contains(page); });
  if (wanted_.empty()) return {};
  const int page = wanted_.back();  // the guest looks at it now
  wanted_.pop_back();
  return page;
}

// Asks for one page of photos in one question, with places numbered from 1 and "NULL" where there
// is none. The answer has a head of 4 bytes and then the pictures of the places that named a file,
// without gaps. Takes no lock, as it touches only const members.
std::vector<Picture> PhotoAlbum::Fetch(int page) const {
  constexpr int kHead = 4;
  std::vector<Picture> photos(size_t(kind_.places));
  CommandLine question(kind_.command);
  int asked = 0;
  auto fileOf = [&](int n) {
    const size_t index = size_t(page * kind_.places + n);
    // The last page may reach beyond the list; those places count as having no photo.
    return index < files_.size() ? files_[index] : std::string();
  };
  for (int n = 0; n < kind_.places; ++n) {
    const std::string file = fileOf(n);
    asked += !file.empty();
    question.Add(std::to_string(n + 1), file.empty() ? "NULL" : file);
  }
  // The BMP's headers take 54 bytes and each pixel 4: a side of 80 gives 25654.
  const int size = 54 + kind_.side * kind_.side * 4;
  auto answer = Query<char>(Ask::kPictures, question.End());
  // Only complete pictures count: with three asked and 60000 bytes at a side of 80, 59996 / 25654
  // gives 2. An empty answer gives 0.
  const int whole = std::min(asked, (int(answer.size()) - kHead) / size);  // those cut off have no photo
  if (whole < 1) return {};
  HeapBlock<char> bytes(answer.release());
  // `place` moves on only where a file was named. If the second of three places has none, the
  // third gets the second picture of the answer.
  for (int n = 0, place = 0; n < kind_.places && place < whole; ++n)
    if (!fileOf(n).empty()) photos[size_t(n)] = ReadPhoto(bytes.get() + kHead + size * place++, size);
  return photos;
}

bool PhotoAlbum::FetchWanted() {
  constexpr size_t kKept = 8;
  while (const auto page = NextWanted()) {
    // Fetched without the lock, so that Get, and with it the painting, does not wait for the
    // network.
    std::vector<Picture> photos = Fetch(*page);
    if (photos.empty()) continue;
    std::lock_guard held(lock_);
    pages_[*page] = std::move(photos);
    order_.push_back(*page);
    // The ninth page pushes out the one that came first. Get wants that again when it is next
    // looked at.
    if (order_.size() > kKept) {
      pages_.erase(order_.front());
      order_.erase(order_.begin());
    }
    return true;
  }
  return false;
}

void PaintCover(HDC to, int y, const Picture& cover) {
  constexpr int kSide = 80;
  // Without a cover the usual picture is taken; without that either, nothing is painted.
  const HDC source = cover ? cover.get() : ghSquareSongDefaultDC;
  if (!source) return;
  KRBitBltEx(to, 0, y, kSide, kSide, 17, source, 0, 0, WidthOf(source), HeightOf(source), to, 0, y, kSide,
             kSide, 0, 255);
  PhoneAppendMediaQRCircle(to, 0, y, kSide, kSide, 0);
}

void PutPlayingMark(HDC to, int x, int y) {
  constexpr int kSlot = 311, kWidth = 21, kHeight = 20;
  MemoryDC mark(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!mark || !gh3DImage[kSlot]) return;
  GFX3D_Image_Update_New(gh3DImage[kSlot], 0, 0, mark.get(), 0, 0, kWidth, kHeight, 1);
  KRBitBlt(to, x, y, kWidth, kHeight, mark.get(), 0, 0);
}

void ShowLatecomers(ColumnBand& band) {
  constexpr int kTries = 20, kPause = 50;
  band.RepaintAll();
  GFX3D_MakeCurrent_NO();
  // Tries for about a second, 20 times with 50 ms between, and then gives up instead of blocking
  // the loader. The columns have been repainted by then, so only the showing is left out.
  for (int n = 0; n < kTries; ++n, SleepMs(kPause)) {
    TryWindows windows;
    if (!windows) continue;
    // The guest may have gone to another page while the loader worked, or opened a menu that this
    // would paint over.
    if (band.IsOn(gpCurClientView) && !gpCurTopMenu) gpCurClientView->Show();
    return;
  }
}

// ---- Playing

namespace {

struct [[gnu::packed]] SongUrlRecord {
  int32_t nUrlState;  // 0 and 1: there is a path
  char szSongPath[256];
};
static_assert(sizeof(SongUrlRecord) == 260);

bool PlaysAnything() {
  return IsPlayingBack() || IsSceneSoundOn() || RecorderState() == Recorder::kEffectSound;
}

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
  // Without a signed-in guest the listener is 0, whatever id below that the user record holds.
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
  // For any other state the path field is not looked at, and the caller gets the empty string.
  const bool isThere = !answer.empty() && (answer[0].nUrlState == 0 || answer[0].nUrlState == 1);
  return isThere ? std::string(gbk::Field(answer[0].szSongPath)) : std::string();
}

void StopWork(WindowRecord& view) {
  // Leaves everything as it is while the player reports this state, so the piece is not ended
  // then.
  if (KRGetRecordIsInNextMedia()) return;
  EndPiece(PieceEnd::kByGuest);
  RefreshPanel(gBottomPanel);
  ShowRowsAgain(view);
  KRKtvNext();
}

// Song 0 counts as not playing: records of a GrowingList that are still to come are zero, and
// their rows must not get the mark.
bool IsWorkPlaying(int song) { return song && GuestsListenTo() == Listening{Listening::kWork, song}; }

void PlayWork(WindowRecord& view, const Work& work, const std::function<void()>& counted) {
  if (OnlineAdPlays()) return;
  // Comes before the checks of server and recording, so that a work that plays can be ended
  // whatever those would say.
  if (IsWorkPlaying(work.song)) return StopWork(view);
  if (!gszRecordSvrIP[0]) return KRMessageBox("没有配置录音服务器!!", kFailure);
  if (IsRecording())
    return work.isInContest ? KRSecondaryMessageBox("有歌曲正在录音，请先切歌!", kSuccess)
                            : KRSecondaryMessageBox("正在录音，不能试听!", kFailure);

  // Shown first, because the query for the path below keeps the guest waiting. CloseTopMenu takes
  // it away again.
  KRMessageBox("正在下载歌曲，请稍后", kSuccess);
  const NextPieceIsSought sought;
  // Up to here a refusal leaves the playback untouched. From here on it has been ended, even if
  // the path then can't be had.
  if (PlaysAnything() && !EndPlayback()) return CloseTopMenu();
  DebugLog(kSource, __LINE__, "将要播放录音编号：%s", work.serial.c_str());
  const std::string path = PathOfWork(work.user, work.song);
  if (path.empty()) return KRMessageBox("由于网络原因，获取歌曲路径失败！", kFailure);
  if (Start(work, path)) {
    STBSendInfo(kQueueNotice, 0);  // the other boxes show that no song plays
    STBSendInfo(kVideoTypeNotice, WhatPlays().type);
    // The caller's own number goes up only if the server has counted, so that the two stay in
    // step.
    if (CountListen(work)) counted();
  }
  // Done even if the player refused: what played before has ended, so the panels and rows have to
  // be painted anew in either case.
  CloseTopMenu();
  gBottomPanel.Initialize();
  RefreshPanel(gBottomPanel);
  RefreshPanel(gRightTopPanel);  // a work has no climax to jump to
  ShowRowsAgain(view);
}

}  // namespace ktv
