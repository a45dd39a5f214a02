#include "app/phone_videos.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/song_commands.h"
#include "device/base64.h"
#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/cloud/film_orders.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/message_text.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/second_video.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/playlist.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/room/notices.h"
#include "osd/phones/phone_pictures.h"
#include "ui/services/payments/payments.h"
#include "ui/songs/menus/preview.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/refresh.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "app/phone_videos";
constexpr int kListNotice = 1;
constexpr size_t kNumberLength = 3;  // "90:"
enum PhoneFiles { kVideoFiles = 0, kPictureFiles = 1 };
enum FilmOrder { kPlayNow = 1, kQueue = 2 };

std::string_view TextOf(intptr_t text) {
  return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

// The value between a key and the next one, cut to `size` bytes; up to the end when `next` is not there. A
// key that is given without its colon may stand without it in the text.
std::string Field(std::string_view text, std::string_view key, std::string_view next, size_t size) {
  size_t begin = text.find(key);
  if (begin == std::string_view::npos) return "";
  text.remove_prefix(begin + key.size());
  if (!next.empty()) text = text.substr(0, text.find(next));
  if (!key.ends_with(':') && text.starts_with(':')) text.remove_prefix(1);
  return std::string(gbk::Cut(text, size - 1));
}

std::string DecodeBase64(const std::string& text) {
  int32_t size = 0;
  HeapBlock<char> block(base64_decode(text.data(), static_cast<int32_t>(text.size()), &size));
  return block ? block.get() : "";
}

Json JsonIn(intptr_t text) {
  std::string_view all = TextOf(text);
  const size_t begin = all.find('{');
  Json object = begin == std::string_view::npos ? Json() : Json::ParseGbk(all.substr(begin));
  if (!object) KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  return object;
}

void Refuse(const char* why) { MessageBoxWndProcHint(why, kFailure); }

void RefreshQueue() { KM_SendNotifyMessage(nullptr, WM_REDRAWSELECTVIEW, 0, 0); }

// ---- Files

std::vector<int32_t> Numbers(std::string_view list) {
  std::vector<int32_t> numbers;
  while (!list.empty()) {
    int32_t number = 0;
    std::from_chars(list.data(), list.data() + list.size(), number);
    numbers.push_back(number);
    list.remove_prefix(std::min(list.find('|'), list.size() - 1) + 1);
  }
  return numbers;
}

int CountFiles(std::string_view list) {
  return list.empty() ? 0 : static_cast<int>(std::count(list.begin() + 1, list.end(), '|'));
}

constexpr size_t kMostList = 64 * 1024;

}  // namespace

void ShowPhoneFiles(intptr_t text, intptr_t) {
  const std::string_view fields = TextOf(text);
  MobilePicMsg files;
  files.files = Field(fields, "FileList:", ":ID", kMostList);
  files.id = Field(fields, ":ID", ":FileSize", 40);
  files.sizes = Numbers(Field(fields, ":FileSize", "", kMostList));
  files.nFileCount = CountFiles(files.files);
  const int type = atoi(Field(fields, "Type:", ":", 12).c_str());
  if (files.files.empty()) return;
  if (type == kVideoFiles && gKtvNetVideo.nType != kRedPacketVideo)
    ShowNetVideo(kPhoneVideos, std::move(files));
  if (type == kPictureFiles) ShowPhonePictures(std::move(files));
}

void QueuePhoneMV(intptr_t text, intptr_t) {
  const std::string_view fields = TextOf(text);
  MobileMVMsg message;
  message.pictures.files = Field(fields, "PicUrlList:", ":SongID:", kMostList);
  message.pictures.nFileCount = CountFiles(message.pictures.files);
  message.serial = Field(fields, ":SongID:", ":LyricUrl", 12);
  message.lyricUrl = Field(fields, ":LyricUrl", ":SongName:", 256);
  message.songName = Field(fields, ":SongName:", ":ActorList:", 64);
  message.singers = Field(fields, ":ActorList:", "", 64);
  int id = -1, group = 0;
  GetMediaInfoBySerialNO(message.serial.c_str(), nullptr, nullptr, &id, &group);
  if (id <= 0) {
    DebugLog(kLog, __LINE__, "the venue has no song %s", message.serial.c_str());
    return;
  }
  SongEntry song;
  song.dwSongID = static_cast<uint32_t>(id);
  song.szMediaSerialNo = message.serial;
  song.szSongName = {message.songName, Script::kChinese};
  song.ActorNm = message.singers;
  song.btMediaGroup = static_cast<uint8_t>(group);
  song.MvFlg = SONGPLAY_MAKEMV;
  ChosenByCurrentUser(song);
  gMobileMVMsg = std::move(message);
  AppendMedia(-1, std::move(song));
  RefreshQueue();
}

// ---- Films

namespace {

// Before the queue has it: not a second of it is shown, and the song that plays stays.
bool RefusesUnpaid(const SongEntry& film) {
  const char* why = WhyFilmIsNotPaid(film);
  if (why) TellAboutPayment(why, kFailure);
  return why;
}

void QueueIfPaid(const SongEntry& film, bool costs, std::optional<FilmTurn> turn) {
  if (costs && RefusesUnpaid(film)) return;
  if (turn) QueueFilm(film, *turn);
}

// Phones say which film. Its price and its address are the library's word.
void QueueFromLibrary(int id, std::optional<FilmTurn> turn) {
  auto found = AskFilmOfAnyLibrary(id);
  if (found.list.empty()) return Refuse(found.message.empty() ? kNoPayState : found.message.c_str());
  SettlePrice(found.list[0]);
  const SongEntry film = FilmEntry(found.list[0]);
  if (film.MvUrl.empty()) return Refuse("电影未下载 !!");
  QueueIfPaid(film, IsSoldSingly(found.list[0]), turn);
}

// Those of partners are no addresses: their own players know them.
void QueueOfPartner(const SongEntry& asked, std::optional<FilmTurn> turn) {
  SongEntry film;
  film.dwSongID = asked.dwSongID;
  film.szSongName = asked.szSongName;
  film.btMediaType = asked.btMediaType;
  film.ActorNm = asked.MvFlg == SONGPLAY_DAMSONG ? asked.ActorNm : "电影";
  film.MvFlg = asked.MvFlg;
  film.MvTmLen = asked.MvTmLen;
  film.MvReTm = asked.MvReTm;
  film.MvUrl = DecodeBase64(asked.MvUrl);
  QueueIfPaid(film, film.MvFlg == SONGPLAY_SMMOVIE, turn);
}

// Only what their server lists: any other address might be a film that costs.
void QueueUserShow(const std::string& url, std::optional<FilmTurn> turn) {
  const auto show = FindUserShow(url);
  if (!show) return Refuse("本地无此歌曲，不能点歌!");
  if (turn) QueueFilm(*show, *turn);
}

std::optional<FilmTurn> TurnOf(int how, int now, int last) {
  if (how == now) return FilmTurn::kNow;
  return how == last ? std::optional(FilmTurn::kLast) : std::nullopt;
}

}  // namespace

void RefuseFilm() { Refuse("未开台 无法点播电影!!"); }

void OrderFilm(intptr_t text, intptr_t) {
  if (gBoxType != kMainBox) return;
  SwitchVideo();
  std::string id, order;
  const std::string_view fields = TextOf(text).substr(std::min(kNumberLength, TextOf(text).size()));
  KRKtvGetValueFromResponse(fields, id, "movieid");
  KRKtvGetValueFromResponse(fields, order, "type");
  QueueFromLibrary(atoi(id.c_str()), TurnOf(atoi(order.c_str()), kPlayNow, kQueue));
  RefreshQueue();
}

void TakeFilmRequest(intptr_t text, intptr_t) {
  if (gBoxType == kMainBox) {
    SwitchVideo();
    const EndOfOpeningVideos atEnd;
    const Json request = JsonIn(text);
    if (!request) return;
    const SongEntry asked = SongFromJson(request);
    const auto turn = TurnOf(request["PlayMd"].Int(), kFilmNow, kFilmToQueue);
    if (asked.MvFlg == SONGPLAY_MOVIE)
      QueueFromLibrary(int(asked.dwSongID), turn);
    else if (asked.MvFlg == SONGPLAY_SMMOVIE || asked.MvFlg == SONGPLAY_DAMSONG)
      QueueOfPartner(asked, turn);
    else if (asked.MvFlg == SONGPLAY_URLMOVIE)
      QueueUserShow(DecodeBase64(asked.MvUrl), turn);
    else
      Refuse("不支持此功能!");  // an address of its own could be that of a film that costs
  }
  RefreshQueue();
  STBSendInfo(kListNotice, 0);
}

void TakeMedley(intptr_t text, intptr_t) {
  if (gBoxType != kMainBox) return;
  const EndOfOpeningVideos atEnd;
  const Json request = JsonIn(text);
  if (!request) return;
  std::vector<SongEntry> parts;
  for (JsonValue song : request["SongList"]) parts.push_back(SongFromJson(song));
  const std::string title(gbk::Cut(request["ChuanShaoName"].Text(), 127));
  const std::string user(gbk::Cut(request["ChuanShaoUserID"].Text(), 127));
  if (!QueueMedley(std::move(parts), title, user)) KRDebugFunction(kLog, __LINE__, "a medley without songs");
  RefreshQueue();
  STBSendInfo(kListNotice, 0);
}

// ---- A second video

void MakeRoomForSecondVideo(intptr_t netVideoType, intptr_t video) {
  constexpr uint32_t kPreviews[] = {kSongPreviewPopUp, kFilmsAndBroadcastsPage,
                                    MODULE_TOPMENU_MOVIEPREVIEW};  // pop-ups that use the same decoder
  constexpr uint32_t kEndPreview = 0x6000;
  if (std::count(std::begin(kPreviews), std::end(kPreviews), gTopMenuID.load())) CloseTopMenu();
  if (TopOf(gpCurClientView) == MODULE_CONFESS_RECORD) MoviePreview(0, "");
  if (gCurrentViewID == kFilmsAndBroadcastsPage) gpCurClientView->HandleLBtnUp(kEndPreview);
  Announce(kQueueChanged);  // the list may be open with its small video
  SetSecondVideoSound(static_cast<int>(netVideoType), static_cast<VideoId>(video));  // closing them mutes it
}

}  // namespace ktv
