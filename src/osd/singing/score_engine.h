// Scores singing: its loudness against that of the song's own singer.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace ktv {

struct Sentence {
  int begin, end;  // milliseconds of the song
};

// How loud the singer is, 0 to 100, from point to point. Without sentences every five seconds count as one.
struct ScoreReference {
  int step = 100;  // milliseconds from one point to the next
  std::vector<uint8_t> curve;
  std::vector<Sentence> sentences;
};

// {"step": 100, "curve": [0, 70, ...], "sentences": [[begin, end], ...]}; what follows is no part of it.
std::optional<ScoreReference> ReadScoreReference(std::string_view utf8);

double Loudness(double level);  // of a root mean square from 0 to 1: 0 for silence, 100 for a full voice

class Scorer {
 public:
  explicit Scorer(ScoreReference reference) : reference_(std::move(reference)) {}

  // The room has just sung so loud, at this time of the song. The sentence's score when one has ended.
  std::optional<double> Hear(int time, double loudness);
  double Current() const { return sentences_ ? sum_ / sentences_ : 0; }
  int Sentences() const { return sentences_; }

 private:
  Sentence At(size_t number) const;  // past the last one: one that never ends
  void Count(int time, double loudness);

  ScoreReference reference_;
  size_t sentence_ = 0, next_ = 0;  // number of the sentence, and of the point to be counted next
  double points_ = 0, sum_ = 0;
  int counted_ = 0, sentences_ = 0;
};

}  // namespace ktv
