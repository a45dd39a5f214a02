// What comes next in the queue, asked at each song change.
//
// A download that is not complete and a partner's song that has not started keep the playing place while they
// are waited for; what can be played meanwhile goes before them.

#include <algorithm>
#include <iterator>
#include <utility>

#include "device/event.h"
#include "device/log.h"
#include "ktv/engine/record_play.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/downloads.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/song_queue.h"

namespace ktv {

SharedInt gnChuanShaoStartLocation{0}, gnChuanShaoEndLocation{0};
int32_t gnClimaxPointTime[5] = {};
SharedInt iChuanShaoOSDisReady{0};
EventObject* gChuanShaoThreadEvent = CreateEvent();
EventObject* gChuanShaoThreadEvent1 = CreateEvent();
EventObject* gChuanShaoThreadEvent2 = CreateEvent();

namespace {

constexpr char kLog[] = "ktv/song_change";

MedleyPart gCurrentPart;                // under gSongListCrtSec, as is
const SongEntry* gSungAgain = nullptr;  // has started, and was the first one of gFirstIsSungAgain

// How a look at the queue ended.
struct Outcome {
  int found = 0;
  bool placeLeft = true;   // the head of the database's waiting list has gone
  bool undecided = false;  // the other question decides: nothing is noted yet
  int overtakes = 0;       // from this number in that list
};
constexpr Outcome kNothing = {};
constexpr Outcome kKeptWaiting = {.placeLeft = false};
constexpr Outcome kUndecided = {.placeLeft = false, .undecided = true};
constexpr Outcome kFound = {.found = 1};

Place FirstNotPlayed() { return EntryAt(gSongs, 0, 0); }

void LogMessage(const SongEntry& song) {
  if (!song.message.empty()) KRDebugFunction(kLog, __LINE__, song.message.c_str());
}

void MoveBefore(Place where, Place entry) { gSongs.splice(where, gSongs, entry); }

void Finish(SongEntry& song) {
  song.bIsPlayed = CHAIN_PLAYED;
  if (song.MvFlg != SONGPLAY_MAKEMV) return;
  song.mvMessage = nullptr;
  song.MvFlg = SONGPLAY_SONG;
}

// ---- Films

Outcome StartFilm(Place entry, NextFilm& film) {
  entry->bIsPlayed = CHAIN_PLAYING;
  gSungAgain = nullptr;
  if (entry->MvFlg == SONGPLAY_DAMSONG) entry->LdPt = 1;
  film = {entry->dwSongID, InScript(entry->szSongName, ScriptOf(entry->btMediaType)),
          entry->MvUrl,    entry->MvFlg,
          entry->MvTmLen,  entry->MvReTm};
  LogMessage(*entry);
  return kFound;
}

// NextMediaEx chooses the game itself, and tells the database then.
Outcome AnnounceGame(NextFilm& film) {
  film.playType = SONGPLAY_GAME;
  return {.found = 1, .placeLeft = false};
}

Outcome LookAtWaiting(Place entry, NextFilm& film) {
  if (entry->MvFlg == SONGPLAY_GAME) return AnnounceGame(film);
  return IsFilm(*entry) ? StartFilm(entry, film) : kUndecided;
}

bool PartsWait(const SongEntry& medley) {
  return medley.parts && medley.partsBegun < static_cast<int>(medley.parts->size());
}

// A medley ends here for a film behind it; otherwise NextMediaEx goes on with its parts.
Outcome LookBehindMedley(Place medley, Place next, NextFilm& film) {
  bool goesOn = gnReplayFlag || (gnISAutoNextSong && PartsWait(*medley));
  if (goesOn || next == gSongs.end() || !IsFilm(*next)) return kUndecided;
  KRDebugFunction(kLog, __LINE__, "正在播放串烧的时候，立即播放电影 ，切掉串烧播放电影\n");
  medley->bIsPlayed = CHAIN_PLAYED;
  Outcome outcome = StartFilm(next, film);
  outcome.placeLeft = false;
  return outcome;
}

// The first film behind a row of downloads. end(): a song or nothing comes first.
Place FilmBehindDownloads(Place at) {
  for (; at != gSongs.end(); ++at) {
    if (IsFilm(*at)) {
      DebugLog(kLog, __LINE__,
               "找到电影 NextMediaIsMovieOrNot pCurrNode->szSongName = %s, pCurrNode->dwSongID = %u\n",
               at->szSongName.text.c_str(), at->dwSongID);
      return at;
    }
    if (at->MvFlg == SONGPLAY_SONG || at->MvFlg == SONGPLAY_MEDLEY) break;
  }
  return gSongs.end();
}

Outcome LookForFilm(NextFilm& film) {
  if (gSongs.empty()) return kKeptWaiting;
  Place current = FirstNotPlayed();
  if (current == gSongs.end()) return kNothing;
  if (current->bIsPlayed == CHAIN_UNPLAY) return LookAtWaiting(current, film);

  Place next = std::next(current);
  if (current->MvFlg == SONGPLAY_MEDLEY) return LookBehindMedley(current, next, film);
  if (next != gSongs.end() && next->MvFlg == SONGPLAY_GAME) return AnnounceGame(film);
  if (current->MvFlg == SONGPLAY_DAMSONG && !current->LdPt) return StartFilm(current, film);

  const bool keepsPlace = current->MvFlg == SONGPLAY_DOWNLOAD;
  if (!keepsPlace) Finish(*current);
  if (next == gSongs.end()) return keepsPlace ? kKeptWaiting : kNothing;
  Place found = next->MvFlg == SONGPLAY_DOWNLOAD ? FilmBehindDownloads(next)
                : IsFilm(*next)                  ? next
                                                 : gSongs.end();
  if (found == gSongs.end()) return kUndecided;
  const int number = DatabaseNumber(found, 0);
  MoveBefore(keepsPlace ? current : next, found);
  if (keepsPlace) current->bIsPlayed = CHAIN_UNPLAY;
  Outcome outcome = StartFilm(found, film);
  outcome.overtakes = number;
  return outcome;
}

// ---- Songs and medleys

void ClearMedleyTimes() {
  gnChuanShaoStartLocation = gnChuanShaoEndLocation = 0;
  std::fill(std::begin(gnClimaxPointTime), std::end(gnClimaxPointTime), 0);
}

// Phones and boxes name the times: what no song has must not overflow where they are counted with.
int32_t PumpTime(int32_t milliseconds) {
  constexpr int32_t kDay = 24 * 3600 * 1000;
  return static_cast<int32_t>(std::clamp(milliseconds, 0, kDay) / 1000.0 * 1024);
}
int32_t PlaceInFile(int32_t tenThousandths) { return std::clamp(tenThousandths, 0, 10000); }

// `times` is the part, or the medley's own entry for its first one.
void BeginPart(const SongEntry& part, const SongEntry& times, EventObject* card) {
  gnChuanShaoStartLocation = PumpTime(times.MvTmLen);
  gnChuanShaoEndLocation = PumpTime(times.MvReTm);
  std::transform(times.ClimaxPt.begin(), times.ClimaxPt.end(), gnClimaxPointTime, PlaceInFile);
  gCurrentPart = {part.szSongName, part.ActorNm};
  SetEvent(card);
  DebugLog(kLog, __LINE__, "startlocation == %f endlocation == %f\n", times.MvTmLen / 1000.0,
           times.MvReTm / 1000.0);
  const int32_t* climax = gnClimaxPointTime;
  DebugLog(kLog, __LINE__, "高潮位置(%s:%s)[%d][%d][%d][%d][%d]\n", part.szSongName.text.c_str(),
           part.ActorNm.c_str(), climax[0], climax[1], climax[2], climax[3], climax[4]);
}

Outcome Describe(const SongEntry& entry, NextSong& song) {
  song = {entry.dwSongID, entry.szMediaSerialNo, entry.szSongName.text, entry.btMediaType,
          entry.btMediaGroup};
  if (entry.MvFlg == SONGPLAY_GAME) song.playType = SONGPLAY_GAME;
  LogMessage(entry);
  return kFound;
}

Outcome StartSong(Place entry, NextSong& song) {
  entry->bIsPlayed = CHAIN_PLAYING;
  entry->partsBegun = 0;
  const bool leftPlace = !std::exchange(gFirstIsSungAgain, false);
  gSungAgain = leftPlace ? nullptr : &*entry;
  const bool isMedley = entry->MvFlg == SONGPLAY_MEDLEY && PartsWait(*entry);
  if (isMedley) {
    entry->partsBegun = 1;
    BeginPart(entry->parts->front(), *entry, gChuanShaoThreadEvent1);
    DebugLog(kLog, __LINE__, "第一首歌曲为串烧歌曲 播放串烧歌曲 pChuanShaoNext->szSongName == %s\n",
             entry->parts->front().szSongName.text.c_str());
  } else {
    ClearMedleyTimes();
  }
  if (entry->MvFlg == SONGPLAY_MAKEMV) gnIsMakeMV = 1;
  DebugLog(
      kLog, __LINE__,
      "CHAIN_UNPLAY pCurrNode->szSongName = %s, pCurrNode->dwSongID = %u, pCurrNode->szMediaSerialNo = %s, "
      "pCurrNode->btMediaGroup = %d\n",
      entry->szSongName.text.c_str(), entry->dwSongID, entry->szMediaSerialNo.c_str(), entry->btMediaGroup);
  Outcome outcome = Describe(*entry, song);
  if (isMedley) song.playType = SONGPLAY_MEDLEY;
  outcome.placeLeft = leftPlace;
  return outcome;
}

// The medley's next part, or its first one again. False: it is over.
bool GoOnWithMedley(SongEntry& medley, NextSong& song) {
  const bool again = gnReplayFlag.exchange(0);
  if (again) medley.partsBegun = 0;
  if (!PartsWait(medley)) return false;
  const SongEntry& part = (*medley.parts)[medley.partsBegun++];
  BeginPart(part, part, again ? gChuanShaoThreadEvent1 : gChuanShaoThreadEvent);
  DebugLog(kLog, __LINE__,
           "自动切到当前串烧歌曲的下一首歌，或重唱此首串烧 pChuanShaoNext->szSongName == %s\n",
           part.szSongName.text.c_str());
  Describe(part, song);
  song.playType = SONGPLAY_MEDLEY;
  return true;
}

// Plays the first song, medley or game behind `at` now; an entry that keeps the playing place waits behind
// it.
Outcome Overtake(Place at, bool keepsPlace, NextSong& song) {
  auto isPlayable = [](const SongEntry& entry) {
    return entry.MvFlg == SONGPLAY_SONG || entry.MvFlg == SONGPLAY_MEDLEY || entry.MvFlg == SONGPLAY_GAME;
  };
  Place found = std::find_if(std::next(at), gSongs.end(), isPlayable);
  if (found == gSongs.end()) return kKeptWaiting;
  const int number = DatabaseNumber(found, 0);
  MoveBefore(keepsPlace ? at : std::next(at), found);
  if (keepsPlace) at->bIsPlayed = CHAIN_UNPLAY;
  Outcome outcome = StartSong(found, song);
  outcome.overtakes = number;
  return outcome;
}

Outcome TakeWaiting(Place entry, NextSong& song) {
  if (entry->MvFlg == SONGPLAY_DOWNLOAD || entry->MvFlg == SONGPLAY_DAMSONG) {
    Outcome outcome = Overtake(entry, true, song);
    if (!outcome.found) entry->bIsPlayed = CHAIN_PLAYING;
    return outcome;
  }
  if (IsFilm(*entry)) return kKeptWaiting;  // for its own player, at the next change
  return StartSong(entry, song);
}

Outcome LookForSong(NextSong& song) {
  if (gSongs.empty()) return kKeptWaiting;
  for (Place at = FirstNotPlayed(); at != gSongs.end(); ++at) {
    if (at->bIsPlayed == CHAIN_PLAYED) continue;
    if (at->bIsPlayed == CHAIN_UNPLAY) return TakeWaiting(at, song);

    if (at->MvFlg == SONGPLAY_MEDLEY) {
      if ((gnISAutoNextSong || gnReplayFlag) && GoOnWithMedley(*at, song)) return kFound;
      KRDebugFunction(kLog, __LINE__, "串烧歌曲播放结束,继续播放下一个节点的歌曲");
    } else if (at->MvFlg == SONGPLAY_DOWNLOAD || (at->MvFlg == SONGPLAY_DAMSONG && !at->LdPt)) {
      return Overtake(at, true, song);
    }
    const bool wasSong = at->MvFlg != SONGPLAY_MEDLEY && at->MvFlg != SONGPLAY_DAMSONG;
    Finish(*at);
    Place next = std::next(at);
    if (wasSong && next != gSongs.end() && next->MvFlg == SONGPLAY_DOWNLOAD) return Overtake(at, false, song);
  }
  return kNothing;
}

// What follows a look, with the list free again: the database and the client boxes may take their time.
int Conclude(Outcome outcome) {
  if (outcome.placeLeft) {
    if (outcome.overtakes > 1) InsertMediaToDatabase(outcome.overtakes);
    DeleteDatabaseTopMedia(1);
  }
  if (!outcome.undecided) RestartRecordStatus();
  return outcome.found;
}

template <typename Look, typename Next>
int LookIntoQueue(Look look, Next& next) {
  Outcome outcome;
  {
    LockGuard held(gSongListCrtSec);
    outcome = look(next);
    if (!outcome.undecided) gnSelectedIsHaveSong = outcome.found;
  }
  return Conclude(outcome);
}

}  // namespace

void RestartRecordStatus() { ClientGetRecordStatus(); }

int NextMediaIsMovieOrNot(NextFilm& film) {
  GetFirstSelectSong_DownLoadInfoAndOrder();
  return LookIntoQueue(LookForFilm, film);
}

int NextMediaEx(NextSong& song) {
  KRDebugFunction(kLog, __LINE__, "\n\n==============NextMediaEx==================\n");
  ClearMedleyTimes();
  return LookIntoQueue(
      [](NextSong& next) {
        Outcome outcome = LookForSong(next);
        if (next.playType == SONGPLAY_MEDLEY) outcome.placeLeft = false;  // the database knows no medleys
        return outcome;
      },
      song);
}

bool ReturnPlayingSong() {
  SongEntry song;
  int waiting;
  {
    LockGuard held(gSongListCrtSec);
    Place entry = PlayingEntry();
    if (entry == gSongs.end()) return false;
    entry->bIsPlayed = CHAIN_UNPLAY;
    gFirstIsSungAgain = &*entry == std::exchange(gSungAgain, nullptr);
    if (gFirstIsSungAgain) return true;  // in the database it still plays
    song = *entry;
    waiting = static_cast<int>(std::count_if(entry, gSongs.end(), IsKnownToDatabase));
  }
  if (!IsKnownToDatabase(song)) return true;
  AppendMediaToDatabase(song.dwSongID, song.szMediaSerialNo.c_str());
  if (waiting > 1) InsertMediaToDatabase(waiting);
  return true;
}

void SkipNextSong() {
  bool leavesPlace;
  {
    LockGuard held(gSongListCrtSec);
    Place entry = FirstNotPlayed();
    if (entry == gSongs.end()) return;
    leavesPlace = !std::exchange(gFirstIsSungAgain, false) && IsKnownToDatabase(*entry);
    Finish(*entry);
  }
  if (leavesPlace) DeleteDatabaseTopMedia(1);
}

MedleyPart CurrentMedleyPart() {
  LockGuard held(gSongListCrtSec);
  return gCurrentPart;
}

std::shared_ptr<const MobileMVMsg> CurrentMakeMVMsg() {
  LockGuard held(gSongListCrtSec);
  const Place playing = PlayingEntry();
  return playing != gSongs.end() && playing->entryNo == WhatPlays().song ? playing->mvMessage : nullptr;
}

}  // namespace ktv
