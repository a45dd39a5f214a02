// The queue: songs from outside the touch screen, and the lists that phones and boxes ask for.

#include "app/song_commands.h"

#include <cstdlib>
#include <cstring>
#include <string>

#include "device/box.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/message_text.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_forms.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "ui/window/background.h"
#include "ui/window/refresh.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

// ---- Common

const char* CommandFields(intptr_t text) {
  // The prefix is skipped by its length alone, 2 characters on the main box and 11 on a client
  // box; its content isn't compared. A text of exactly that length gives an empty string, a
  // shorter one null.
  const auto* command = reinterpret_cast<const char*>(text);
  const size_t offset = gBoxType == kMainBox ? 2 : strlen("STBCMD:nn: ");
  return command && strlen(command) >= offset ? command + offset : nullptr;
}

// Takes the first match of the key, even inside a longer word, so a key has to bring its own
// delimiters. Without a match the value stays as it was; a match without digits sets 0.
bool ReadField(const char* fields, const char* key, int& value) {
  const char* at = fields ? strstr(fields, key) : nullptr;
  if (!at) return false;
  value = atoi(at + strlen(key));
  return true;
}

// A song can play before it, sung again after a restart: that goes on, and the opening videos come behind it.
static bool EndsThemNow() {
  const bool guestsPlay = hKtvVideo.Id() && QueuePlays();
  int notYet = 0;
  // The exchange lets one caller alone take the step from 0 to 1. A closed room leaves the state
  // at 0 for later, but playing guests use the step up, although the answer is then false.
  return gRoom.IsOpen() && gnADVideoPlayStates.compare_exchange_strong(notYet, 1) && !guestsPlay;
}
static void ChangeSong() { KM_SendNotifyMessage(nullptr, WM_UDP_NEXTMEDIA, 0, 0); }

bool EndsOpeningVideos() {
  if (gBoxType != kMainBox || !EndsThemNow()) return false;
  ChangeSong();
  return true;
}

EndOfOpeningVideos::EndOfOpeningVideos() : isDue_(EndsThemNow()), playing_(hKtvVideo.Id()) {}
// If video 7 played at the start and still does, the request has started nothing and the song
// changes here. If it is 8 by now, that one is left to play.
EndOfOpeningVideos::~EndOfOpeningVideos() {
  if (isDue_ && hKtvVideo.Id() == playing_) ChangeSong();
}

// ---- Songs

namespace {

constexpr char kLog[] = "app/song_commands";
constexpr size_t kLongestSinger = 16, kLongestName = 61;

// Reads fields from a message without copying it, so the message must outlive this object. Number
// gives 0 for an empty value as well, so Has is asked where 0 has a meaning of its own, as with
// nIndex.
class SongText {
 public:
  explicit SongText(intptr_t text) : text_(text ? reinterpret_cast<const char*>(text) : "") {}
  std::string Text(const char* key) const {
    std::string value;
    KRKtvGetValueFromResponse(text_, value, key);
    return value;
  }
  bool Has(const char* key) const {
    std::string value;
    return KRKtvGetValueFromResponse(text_, value, key) != 0;
  }
  int Number(const char* key) const { return atoi(Text(key).c_str()); }
  // Some senders put a small number into the text as one character.
  uint8_t Character(const char* key) const { return static_cast<uint8_t>(Text(key).c_str()[0]); }

 private:
  std::string_view text_;
};

// The caller passes the singer's key and the media type, as the senders differ in both. The type
// may come as a character or as digits: read as a character, the digit "1" would give 49.
SongEntry ReadSong(const SongText& text, const char* singerKey, uint8_t mediaType) {
  SongEntry song;
  song.dwSongID = static_cast<uint32_t>(text.Number("nInSongID"));
  song.szSongName = {text.Text("pInSongName"), mediaType};
  song.szMediaSerialNo = text.Text("pInMediaSerialNo");
  song.message = text.Text("nText");
  song.nLang = text.Has("nTextLang") ? text.Number("nTextLang") : -1;
  song.ActorNm = text.Text(singerKey);
  song.btMediaType = mediaType;
  song.btMediaGroup = static_cast<uint8_t>(text.Number("btMediaGroup"));
  return song;
}

// At the end of the queue, or an entry of it once more.
int Append(const SongText& text, SongEntry song) {
  // An index from 0 up is enough by itself. Without one, the song needs an ID, a serial number or
  // a name, or nothing is queued and the result is 0.
  const int index = text.Has("nIndex") ? text.Number("nIndex") : -1;
  const bool namesSong = song.dwSongID || !song.szMediaSerialNo.empty() || !song.szSongName.text.empty();
  return (index >= 0 || namesSong) && AppendMedia(index, std::move(song));
}

// "sSort" asks for the song to be sung next.
void Take(const SongText& text, SongEntry song) {
  // Singers are entered only when the song itself has been accepted.
  int taken = text.Has("sSort") ? InsertSendSong(std::move(song)) : Append(text, std::move(song));
  if (!taken) return;
  for (const char* key : {"sSongerName1", "sSongerName2"}) {
    std::string singer = text.Text(key);
    if (!singer.empty()) InsertActors2Chain(singer.c_str());
  }
}

}  // namespace

void AppendFromServer(intptr_t wParam, intptr_t) {
  SwitchVideo();
  SongText text(wParam);
  SongEntry song = ReadSong(text, "sSongerName1", text.Character("btMediaType"));
  Take(text, std::move(song));
  Announce(kQueueChanged);
}

void AppendFromClientBox(intptr_t wParam, intptr_t) {
  SongText text(wParam);
  SongEntry song = ReadSong(text, "pActorName", text.Character("btMediaType"));
  // This sender writes the group as one character, so the number that ReadSong made of it is
  // replaced.
  song.btMediaGroup = text.Character("btMediaGroup");
  Append(text, std::move(song));
  Announce(kQueueChanged);
}

void AppendFromPhone(intptr_t wParam, intptr_t) {
  if (gBoxType != kMainBox) return;
  // Declared first and so destroyed last: it compares the videos after the song has been queued
  // and announced.
  const EndOfOpeningVideos atEnd;
  SwitchVideo();
  SongText text(wParam);
  SongEntry song = ReadSong(text, "sSongerName1", static_cast<uint8_t>(text.Number("btMediaType")));
  song.ActorNm = gbk::Cut(song.ActorNm, kLongestSinger);
  song.szSongName.text.resize(gbk::Cut(song.szSongName.text, kLongestName).size());
  // The ids from the message are set after this, so they prevail, but only when both are there.
  if (!text.Has("sSort")) ChosenByCurrentUser(song);
  if (text.Has("nAppID") && text.Has("nUserID")) {
    song.AppID = text.Text("nAppID");
    song.UrNmID = text.Text("nUserID");
  }
  Take(text, std::move(song));
  Announce(kQueueChanged);
}

// ---- Lists

void SendRoomState(intptr_t, intptr_t) {
  if (gBoxType != kMainBox) return;
  // Notices 2 and 39 are not in this list; the two handlers below send them singly.
  for (int notice : {1, 13, 11, 15, 19, 9, 7, 28}) STBSendInfo(notice, 0);
  TellWhatPlays();  // a box that joins during a song offers its keys
}

void SendPlayingSong(intptr_t, intptr_t) {
  if (gBoxType == kMainBox) STBSendInfo(2, 0);
}

void SendSungSongs(intptr_t, intptr_t) {
  if (gBoxType == kMainBox) STBSendInfo(39, 0);
}

// Phones name a place in the queue. A client box also names the entry that its guest has seen there.
static bool ReadEntry(const char* fields, int& position) {
  // An entry number other than 0 takes precedence over the place: with "EntryNo:57" the position
  // is where entry 57 stands now, whatever nIndex says.
  int entryNo = 0;
  if (!ReadField(fields, ":nIndex:", position)) return false;
  if (ReadField(fields, "EntryNo:", entryNo) && entryNo) position = PositionOfEntry(entryNo, gbNeedPlayed);
  return true;
}

void MoveSong(intptr_t text, intptr_t) {
  int index = 0, target = 0;
  const char* fields = CommandFields(text);
  if (gBoxType != kMainBox) return;
  SwitchVideo();
  // Both fields must be there before the advertisement is ended; otherwise nothing is moved or
  // announced.
  if (!ReadEntry(fields, index) || !ReadField(fields, "nNewIndex:", target)) return;
  EndIntervalAd();
  // Only an entry number is looked up anew here. A plain nIndex gives the same place again.
  ReadEntry(fields, index);  // the queue may have moved on
  InsertMedia(index, target, gbNeedPlayed);
  Announce(kQueueChanged);
}

void DeleteSong(intptr_t text, intptr_t) {
  int index = 0;
  if (gBoxType != kMainBox) return;
  SwitchVideo();
  // Comes before the entry is read, so the place is looked up in the queue as it is afterwards.
  EndsOpeningVideos();
  if (!ReadEntry(CommandFields(text), index)) return;
  DeleteMedia(index, gbNeedPlayed);
  Announce(kQueueChanged);
}

// Replaces the whole list. The two counts may differ: a Total of 40 with 10 songs sent gives
// gnMainBoxTotal 40 and gSelectedCount 10. A Total below 1 is an empty queue and no error.
static void UseSongList(const Json& list) {
  gnListIsDue = 0;
  DestroySongList();
  gnMainBoxTotal = list["Total"].Int();
  gSelectedCount = 0;
  if (gnMainBoxTotal < 1) return;
  if (list["SongList"].Size() == 0) {
    KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_GetArraySize nTotal == 0\n");
    return;
  }
  gSelectedCount = list["SongList"].Size();
  for (JsonValue song : list["SongList"]) InsertSongList(0, SongFromJson(song), true);
}

void ReceiveSongList(intptr_t text, intptr_t lParam) {
  // On the main box the same message is a question, and the room's state is the answer.
  if (gBoxType == kMainBox) {
    SendRoomState(text, lParam);
    return;
  }
  // Whatever stands before the first brace is skipped. If the text is null or can't be parsed, the
  // old list stays, since only UseSongList destroys it.
  const char* begin = text ? strchr(reinterpret_cast<const char*>(text), '{') : nullptr;
  Json list = begin ? Json::ParseGbk(begin) : Json();
  if (!list) {
    KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
    return;
  }
  UseSongList(list);
  PutAppendedAhead();
  KRSetInBroadcast(0);
  Announce(kQueueChanged);
}

// ---- What has changed is shown

static void ShowMessageOfSong() {
  constexpr int kMessage = 1, kTimes = 2, kColour = 241;
  SongEntry song;
  if (!GetPlayingMediaAndMessage(song) || song.message.empty()) return;
  SetOsdShowWord(song.message.c_str(), kMessage, kTimes, song.nLang, nullptr, 0, kColour);
}

void ShowSongChange(intptr_t, intptr_t) {
  constexpr int kEndCaption = 8, kNowPlaying = 80;
  // The old caption is ended first; after ShowMessageOfSong this would end the new one.
  SetOsdShowWord(nullptr, kEndCaption, 0, 0);
  ShowMessageOfSong();
  {
    // The hold lasts for the announcement only and is released before the info text is shown.
    FirstPageHold hold;
    // The exchange clears the flag while reading it, so one failure is announced with one song
    // change only.
    Announce(gIsMovieOpenErrorFlag.exchange(0) ? kSongChanged | kFilmFailed : kSongChanged);
  }
  ShowInfoText(kNowPlaying);
}

void ShowCurrentViewAgain(intptr_t, intptr_t) {
  gBoxType == kMainBox ? Announce(kPlaybackEnded) : SetInfoBarClientHint();
}

void ShowBroadcastViewAgain(intptr_t, intptr_t) { Announce(kBroadcastChanged); }
void ShowQueueAgain(intptr_t, intptr_t) { Announce(kQueueChanged); }
void ShowTuneAgain(intptr_t, intptr_t) { Announce(kTuneChanged); }

}  // namespace ktv
