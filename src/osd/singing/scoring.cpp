/*
 * Runs scoring for one song after another in a single worker. It waits until gScoreThrdStat is
 * kAsked, makes it kRuns, hands the song to HandleScore or HandleGame, and puts it back to kIdle.
 * Both follow the song through FollowSinging, which feeds a Scorer with the sung loudness. Shared
 * atomics carry pause, stop and exit between this worker and the rest, and nScoreDrawBgExit tells
 * WaitForScoreThreadExit when drawing is over.
 */
#include "osd/singing/scoring.h"

#include <cmath>
#include <cstdlib>
#include <string>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/draw_codes.h"
#include "ktv/engine/score_switch.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/singing_level.h"
#include "osd/lyrics.h"
#include "osd/singing/game_tools.h"
#include "osd/singing/microphones.h"
#include "osd/singing/score_show.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "osd/scoring";
enum ThreadStates { kIdle = 0, kAsked = 1, kRuns = 2, kPaused = 3 };
enum ScoreStates { kStatePaused = 2, kStateStopped = 5 };

void RunScorer(Worker& self) {
  constexpr int kLook = 50;
  while (self.Wait(kLook)) {
    int state = kAsked;
    // Only an asked start is taken, and in one step, so it cannot be taken twice or overwrite
    // another state.
    if (!gScoreThrdStat.compare_exchange_strong(state, kRuns)) continue;
    nScoreDrawBgExit = 0;
    QuitScoreThread = 0;
    NoteSinger();
    const bool isGame = NowPlays(SONGPLAY_GAME);
    isGame ? HandleGame(self) : HandleScore(self);
    nScoreDrawBgExit = 1;
    // A kAsked set meanwhile matches neither value and survives, so the next song is still scored.
    // `ended` is a copy for each round because a failed exchange writes to it.
    for (int ended : {kRuns, kPaused})
      gScoreThrdStat.compare_exchange_strong(ended, kIdle);  // not a new start
    // Comes after nScoreDrawBgExit is set, so that nobody waiting for the song's drawing has to
    // wait for the game's result as well.
    if (isGame) KRGameShowResult();
  }
}

}  // namespace

void NoteSinger() {
  // When nothing plays, an empty entry clears the last singer's fields.
  const SongEntry song = GetPlayingMediaNode().value_or(SongEntry());
  gbk::Copy(ScoreInfo.songId, song.szMediaSerialNo);
  gbk::Copy(ScoreInfo.appId, song.AppID);
  gbk::Copy(ScoreInfo.userId, song.UrNmID);
  ScoreInfo.current = 0;
  ScoreInfo.total = 0;
}

bool ScoringGoesOn(const Worker& self) {
  return !self.Stopping() && ScoreInfo.state != kStateStopped && !gIsScoreStop && !QuitScoreThread &&
         gScoreThrdStat != kIdle;
}

std::optional<ScoreReference> LookUpReference() {
  // atoi gives 0 for an empty or non-numeric number, and then no server is asked.
  const int song = atoi(ScoreInfo.songId);
  if (song == 0) return {};
  const auto answer = Query<char>(Ask::kVenue, CommandText("Lookup_Mp3_JsonAndTxt Mp3_ID %d\r\n\r\n", song));
  if (answer.empty()) {
    KRDebugFunction(kSource, __LINE__, "ERROR: Lookup faile");
    return {};
  }
  return ReadScoreReference({answer.begin(), answer.size()});
}

void FollowSinging(Worker& self, Scorer& scorer, const std::function<void(double)>& ended,
                   const std::function<void()>& passing) {
  constexpr int kStep = 100;
  constexpr int kMostUnheard = 5;  // steps: so long the last loudness stands when nobody listens
  double loudness = 0;
  int unheard = 0;
  TakeSingingLevel();
  while (ScoringGoesOn(self)) {
    self.Wait(kStep);
    const double level = TakeSingingLevel();
    unheard = level < 0 ? unheard + 1 : 0;
    // A negative level means that nothing was heard. For five steps, about half a second, the last
    // loudness stands; from the sixth on, Loudness turns the negative level into 0.
    if (level >= 0 || unheard > kMostUnheard) loudness = Loudness(level);
    // Looked at again because the song may have paused or ended during the wait. `continue` leads
    // back to the loop's condition, which tells the two apart.
    if (ScoreInfo.state == kStatePaused || gScoreThrdStat == kPaused || !ScoringGoesOn(self)) continue;
    if (const auto score = scorer.Hear(PlayedMs(), loudness)) ended(*score);
    passing();
  }
}

void HandleScore(Worker& self) {
  constexpr int kScoreNotice = 49;
  constexpr int64_t kSentenceShown = 2000;
  auto reference = LookUpReference();
  if (!reference) return;  // a song without: scoring stays on for the next one
  Scorer scorer(std::move(*reference));
  int64_t sentenceEnds = 0;
  FollowSinging(
      self, scorer,
      [&](double sentence) {
        ScoreInfo.current = scorer.Current();
        ScoreInfo.total = int(std::lround(scorer.Current()));
        ShowRunningScore(ScoreInfo.total, int(std::lround(sentence)));
        sentenceEnds = MonotonicMs() + kSentenceShown;
      },
      [&] {
        // 0 means that no sentence's score is on show, so the picture is redrawn just once when
        // its two seconds are over.
        if (!sentenceEnds || MonotonicMs() < sentenceEnds) return;
        ShowRunningScore(ScoreInfo.total, {});
        sentenceEnds = 0;
      });
  HideRunningScore();
  // The pump has ended the song. Who switches scoring off, jumps, begins again or leaves a game wants no result.
  const bool songHasEnded = gScoreThrdStat != kRuns && gScoreThrdStat != kPaused;
  if (!songHasEnded || scorer.Sentences() == 0 || EndsUncounted()) return;
  ShowScoreResult(ScoreInfo.total);
  STBSendInfo(kScoreNotice, 0);
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_REFLUSH, 0, 0);  // a page of levels shows the new score
}

void StartScoring() {
  StartJob("scorer", RunScorer);
  StartScoreNotes();
}

// gScoreThrdStat must have left kIdle before this is called, or the thread ends at once.
void KRGetAudioRecordBufThrd1() {
  StartJob("singing", [](Worker& self) {
    Microphones microphones;
    while (!self.Stopping() && gScoreThrdStat != kIdle) HearSinging(kMicrophones, microphones.Listen());
  });
}

void WaitForScoreThreadExit() {
  constexpr int kStep = 20, kPatience = 3000;
  // Gives up after three seconds with a log entry, so the caller goes on even if something is
  // still drawn.
  for (int waited = 0; nScoreDrawBgExit != 1 || AreLyricsShown(); waited += kStep) {
    if (waited >= kPatience) return KRDebugFunction(kSource, __LINE__, "scores or lyrics have not ended");
    SleepMs(kStep);
  }
}

}  // namespace ktv
