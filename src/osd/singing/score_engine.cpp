/*
 * Turns loudness heard during a song into one score for each sentence, by comparing it with a
 * reference curve. ReadScoreReference supplies curve and sentences, Loudness brings a level to the
 * curve's scale, and Scorer::Hear gathers points until a sentence is over and returns their
 * average. Times are expected to move forward: neither points nor sentences are gone back to.
 */
#include "osd/singing/score_engine.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "device/json.h"

namespace ktv {

namespace {

constexpr int kPiece = 5000;      // a sentence where nobody knows them
constexpr int kLongestGap = 500;  // what was not heard for so long is not counted

// Where nobody knows the singer's curve, a firm voice all along is what counts.
int WantedAt(const ScoreReference& reference, size_t point) {
  constexpr int kFirmVoice = 70;
  if (reference.curve.empty()) return kFirmVoice;
  return point < reference.curve.size() ? reference.curve[point] : 0;
}

// The JSON object at the beginning of a text.
std::string_view FirstObject(std::string_view text) {
  int depth = 0;
  for (size_t n = 0; n < text.size(); ++n) {
    if (text[n] == '{') ++depth;
    if (text[n] == '}' && --depth == 0) return text.substr(0, n + 1);
  }
  return text;
}

}  // namespace

std::optional<ScoreReference> ReadScoreReference(std::string_view utf8) {
  const Json json = Json::Parse(FirstObject(utf8));
  ScoreReference reference;
  reference.step = std::clamp(json["step"].Int(reference.step), 20, 1000);
  for (JsonValue point : json["curve"]) reference.curve.push_back(uint8_t(std::clamp(point.Int(), 0, 100)));
  for (JsonValue sentence : json["sentences"]) {
    const Sentence read = {sentence[0].Int(), sentence[1].Int()};
    const int after = reference.sentences.empty() ? 0 : reference.sentences.back().end;
    // A sentence that overlaps the one before or has no length is dropped. Scorer relies on this
    // order, as it only steps forward.
    if (read.begin >= after && read.end > read.begin) reference.sentences.push_back(read);
  }
  if (reference.curve.empty()) return {};
  return reference;
}

double Loudness(double level) {
  constexpr double kSilence = -50, kFull = -10;  // dBFS
  if (level <= 0) return 0;
  // A level of 0.1 is -20 dB, which lies 30 of the 40 dB above silence and gives 75.
  return std::clamp((20 * std::log10(level) - kSilence) / (kFull - kSilence) * 100, 0.0, 100.0);
}

Sentence Scorer::At(size_t number) const {
  if (reference_.sentences.empty()) return {int(number) * kPiece, int(number + 1) * kPiece};
  return number < reference_.sentences.size() ? reference_.sentences[number] : Sentence{INT_MAX, INT_MAX};
}

void Scorer::Count(int time, double loudness) {
  constexpr int kNobodySings = 10;
  // After a jump to 10000 ms with a step of 100, counting resumes at point 95, not where it
  // stopped.
  const size_t first = size_t(std::max(time - kLongestGap, 0) / reference_.step);
  for (next_ = std::max(next_, first); int(next_) * reference_.step <= time; ++next_) {
    const int at = int(next_) * reference_.step, wanted = WantedAt(reference_, next_);
    const Sentence sentence = At(sentence_);
    if (wanted <= kNobodySings || at < sentence.begin || at >= sentence.end) continue;
    // Singing at 50 where 70 is wanted earns 100 - 30 = 70 points. Silence earns none but is still
    // counted, and so lowers the average.
    if (loudness > 0) points_ += std::max(0.0, 100 - 1.5 * std::abs(loudness - wanted));
    ++counted_;
  }
}

std::optional<double> Scorer::Hear(int time, double loudness) {
  if (time < 0) return {};
  // Stops short of the sentence's end, so that points of the next one are not used up before
  // sentence_ has moved on.
  Count(std::min(time, At(sentence_).end - 1), loudness);
  if (time < At(sentence_).end) return {};
  while (time >= At(sentence_).end) ++sentence_;
  if (counted_ == 0) return {};
  const double score = points_ / counted_;
  sum_ += score;
  ++sentences_;
  points_ = counted_ = 0;
  return score;
}

}  // namespace ktv
