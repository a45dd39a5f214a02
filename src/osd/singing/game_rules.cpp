/*
 * Keeps the singing game's oil between 0 and 100 and the tools that guests set on one another.
 * BeginGame resets both, EndSentence settles one sentence, and KRGameShowResult reports the level
 * as won if oil is left. Timed tools are stored as the moment they end, so they lapse without a
 * timer, while the skull is a flag that the next sentence uses up. The fields are changed
 * atomically, as several threads reach them without a lock.
 */
#include "osd/singing/game_rules.h"

#include <algorithm>

#include "device/clock.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "osd/singing/game_tools.h"

namespace ktv {

GameState gGame;
SharedInt gnGameCurLevel{0}, gnGameCurScore{30};

namespace {

constexpr int kFirstOil = 50, kMostOil = 100, kSentenceOil = 10;

// A failed exchange reloads before and the sum is made anew, so changes from two threads both
// count. From 95, adding 10 gives 100.
void AddOil(int amount) {
  int before = gGame.oil;
  while (!gGame.oil.compare_exchange_weak(before, std::clamp(before + amount, 0, kMostOil))) {
  }
}

bool Works(const std::atomic<int64_t>& ends) { return MonotonicMs() < ends; }

// A tool that still works is not prolonged.
int Use(std::atomic<int64_t>& ends, int milliseconds) {
  constexpr int kUsed = 0, kWorksAlready = 2;
  if (Works(ends)) return kWorksAlready;
  ends = MonotonicMs() + milliseconds;
  return kUsed;
}

}  // namespace

void BeginGame(int sentences) {
  gGame.oil = kFirstOil;
  gGame.sentencesLeft = sentences;
  KRSetGameToolDefaultPic();
}

bool EndSentence(double score) {
  // The skull is spent by this sentence even if it is good or a shield covers the miss.
  const bool isDouble = gGame.skull.exchange(0) != 0, isGood = score >= gnGameCurScore;
  if (gGame.sentencesLeft > 0) --gGame.sentencesLeft;
  if (isGood)
    AddOil(kSentenceOil);
  else if (!Works(gGame.shieldEnds))
    AddOil(isDouble ? -2 * kSentenceOil : -kSentenceOil);
  return isGood;
}

int KRGetGameOil() { return gGame.oil; }
void KRGameOilDecrease(int amount) { AddOil(-amount); }

void KRGameShowResult() {
  if (KRGetGameOil() > 0) gRoomSlots.levelWon(gnGameCurLevel.load());
}

void KRSetGameToolDefaultPic() {
  gGame.skull = 0, gGame.octopusEnds = gGame.shieldEnds = gGame.wiperEnds = 0;
}

int KRSetGameToolKuLou() {
  constexpr int kNoSentence = 1, kWorksAlready = 2;
  if (gGame.sentencesLeft == 0) return kNoSentence;
  return gGame.skull.exchange(1) ? kWorksAlready : 0;
}

int KRSetGameToolZhangYu() { return Use(gGame.octopusEnds, 5000); }
int KRSetGameToolBaoHuZhao() { return Use(gGame.shieldEnds, 3000); }

int KRSetGameToolYuShua() {
  constexpr int kWipes = 1000;
  const int result = Use(gGame.wiperEnds, kWipes);
  int64_t octopus = gGame.octopusEnds;
  const int64_t wiped = gGame.wiperEnds;
  // Moves the octopus's end forward to the wiper's, never back: with 4000 ms left and a fresh
  // wiper, it goes after 1000 ms.
  while (octopus > wiped && !gGame.octopusEnds.compare_exchange_weak(octopus, wiped)) {
  }
  return result;
}

int KRGetCurGameTool() {
  return (gGame.skull ? kSkull : 0) | (Works(gGame.shieldEnds) ? kShield : 0) |
         (Works(gGame.octopusEnds) || Works(gGame.wiperEnds) ? kOctopusOrWiper : 0);
}

}  // namespace ktv
