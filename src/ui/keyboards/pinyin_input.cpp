#include "ui/keyboards/pinyin_input.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "PY_Input/engine.h"
#include "device/gbk.h"

namespace ktv {

void PinyinInput::Read(int count, void* list) {
  words_.clear();
  const auto* texts = static_cast<const CandidateText*>(list);
  for (int i = 0; texts && i < count; ++i) words_.emplace_back(gbk::Field(texts[i]));
  free(list);
  char shown[256] = {};
  shown_ = GetPYTempStr(shown, sizeof shown);
  turnedBack_ = false;
}

void PinyinInput::Feed(const char* keys) {
  void* list = nullptr;
  const int count = GetPYData(keys, list, page_, lastPage_);
  Read(count, list);
}

void PinyinInput::Type(char letter) {
  if (letters_.size() >= most_) return;
  letters_ += letter;
  Feed(std::string(1, letter).c_str());
}

void PinyinInput::Backspace() {
  if (letters_.empty()) return;
  letters_.pop_back();
  void* list = nullptr;
  const int count = GetPYDeleteData(list, page_, lastPage_);
  Read(count, list);
  if (letters_.empty()) Drop();
}

std::optional<std::string> PinyinInput::Choose(int word) {
  if (word < 0 || size_t(word) >= words_.size()) return {};
  Feed(std::to_string(word + 1).c_str());
  char phrase[256] = {};
  if (GetPYFinalString(phrase, sizeof phrase) != 1) return {};
  Drop();
  return phrase;
}

void PinyinInput::Turn(bool forward) {
  Feed(forward ? "=" : "-");
  turnedBack_ = !forward;
}

void PinyinInput::ShowOnly(size_t count) {
  if (count >= words_.size()) return;
  const int hidden = int(words_.size() - count);
  if (turnedBack_) {
    PYSetCandWordSContext(int(count), hidden, int(words_.size()));
    words_.erase(words_.begin(), words_.begin() + hidden);
    ++page_, ++lastPage_;  // what stood before them is a page of its own now
  } else {
    PYSetCandWordsOffset(int(count), hidden, 0);
    words_.resize(count);
    lastPage_ = std::max(lastPage_, page_ + 1);
  }
}

std::string PinyinInput::Drop() {
  if (!letters_.empty()) ProcessKey(kEscapeKey, 0, 1);
  words_.clear();
  shown_.clear();
  page_ = lastPage_ = 0;
  return std::exchange(letters_, {});
}

}  // namespace ktv
