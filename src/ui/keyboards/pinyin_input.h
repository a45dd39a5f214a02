// The pinyin that a guest is typing on a text keyboard: what the input engine makes of it, and a page of
// words to choose from. One at a time, on the message thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ktv {

class PinyinInput {
 public:
  explicit PinyinInput(size_t mostLetters) : most_(mostLetters) {}

  bool IsOpen() const { return !letters_.empty(); }
  const std::string& Shown() const { return shown_; }
  const std::vector<std::string>& Words() const { return words_; }
  bool HasPrevious() const { return page_ > 0; }
  bool HasNext() const { return page_ < lastPage_; }

  void Type(char letter);  // ignored when there are `mostLetters`
  void Backspace();
  std::optional<std::string> Choose(int word);  // from 0; the phrase when this completes it
  void Turn(bool forward);                      // another page of words
  // The keyboard shows only the first `count` words of a page, after turning back only the last ones. The
  // others come on the next page.
  void ShowOnly(size_t count);
  std::string Drop();  // gives the letters as they were typed

 private:
  void Feed(const char* keys);
  void Read(int count, void* list);

  size_t most_;
  std::string letters_, shown_;
  std::vector<std::string> words_;
  int32_t page_ = 0, lastPage_ = 0;
  bool turnedBack_ = false;
};

}  // namespace ktv
