// The singing is scored while a song plays, or plays the singing game.
#pragma once

#include <functional>
#include <optional>

#include "osd/singing/score_engine.h"

namespace ktv {

class Worker;

void StartScoring();              // its threads, once at the start
void KRGetAudioRecordBufThrd1();  // a song begins: hears the microphones until it ends
void WaitForScoreThreadExit();    // until neither scores nor lyrics are drawn over the song that has ended

void NoteSinger();  // who sings the song that begins, not scored yet

void HandleScore(Worker& self);  // one song
void HandleGame(Worker& self);   // one song of the game

// ---- For both

bool ScoringGoesOn(const Worker& self);
std::optional<ScoreReference> LookUpReference();  // of the song that plays
// Follows the song to its end. Each sentence's score goes to `ended`; `passing` is called ten times a second.
void FollowSinging(Worker& self, Scorer& scorer, const std::function<void(double)>& ended,
                   const std::function<void()>& passing);

}  // namespace ktv
