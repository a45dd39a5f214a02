// What the venue says while a guest types in the search pop-up: which letters can follow, and which songs or
// words match so far. The row above the keys shows them, as many as have room.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

struct HotWord {
  std::string text;
  int font = 2;  // its name's script
};

constexpr size_t kWordCells = 7, kWordPages = 30;
constexpr int kWordRowWidth = 650;

// Letter codes as the Korean and the Japanese keys give them, as they travel: behind Z come digits and signs.
std::string ChangeToJapAndKorAscllChar(std::string_view codes);

// language 0, 6 Japanese or 7 Korean. Bit n for the key with the code 65 + n; nothing follows 16 letters.
uint64_t LettersThatFollow(std::string_view codes, int language);
std::vector<HotWord> SongsByLetters(std::string_view codes, int language);  // 30 names at most
std::vector<HotWord> HintWords(std::string_view text);

// How many of the words from `first` on stand side by side, `margin` apart. At least one.
size_t WordsSideBySide(const std::vector<std::string_view>& words, int margin);

class WordRow {
 public:
  void Set(std::vector<HotWord> words);
  const std::vector<HotWord>& All() const { return words_; }
  size_t First() const { return starts_[page_]; }
  size_t Count() const { return count_; }  // on this page
  bool HasPrevious() const { return page_ > 0; }
  bool HasNext() const { return First() + count_ < words_.size() && page_ + 1 < kWordPages; }
  void Turn(bool forward);
  const HotWord* Cell(size_t cell) const { return cell < count_ ? &words_[First() + cell] : nullptr; }

 private:
  void LayOut();

  std::vector<HotWord> words_;
  std::vector<size_t> starts_ = {0};  // of the pages seen so far
  size_t page_ = 0, count_ = 0;
};

}  // namespace ktv
