#include "ui/songs/search/search_words.h"

#include <strings.h>

#include <algorithm>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ktv/records.h"
#include "ui/window/canvas.h"

namespace ktv {

namespace {

constexpr size_t kMostLetters = 16, kMostNames = 30;

std::string Sequence(std::string_view codes) {
  return codes.empty() ? "NULL" : ChangeToJapAndKorAscllChar(codes);
}

}  // namespace

std::string ChangeToJapAndKorAscllChar(std::string_view codes) {
  constexpr std::string_view kSigns = "0123456789+()*&./:;<=>?@";
  std::string text(codes);
  for (char& code : text)
    if (const size_t sign = size_t(uint8_t(code)) - 91; sign < kSigns.size()) code = kSigns[sign];
  return text;
}

uint64_t LettersThatFollow(std::string_view codes, int language) {
  if (codes.size() >= kMostLetters) return 0;
  const std::string letters = Sequence(codes);
  const std::string question =
      language ? CommandText(
                     "Lookup_CanSelectLetterMark Length:0 Sound_Sequence:%s IsNewSong:0 LanguageMark:%d "
                     "LanguageID:%d TypeID:0 ActorID:0 STB_IP:%s\r\n\r\n",
                     letters.c_str(), 0, language, m_szMyIP)
               : CommandText(
                     "Lookup_CanSelectLetter_WINPHONE Length:0 Sound_Sequence:%s IsNewSong:0 LanguageID:0 "
                     "TypeID:0 ActorID:0 HeadStroke_Sequence:NULL nHot:0 STB_IP:%s\r\n\r\n",
                     letters.c_str(), m_szMyIP);
  auto answer = Query<uint64_t>(Ask::kVenue, question);
  return answer.empty() ? 0 : answer[0];
}

std::vector<HotWord> SongsByLetters(std::string_view codes, int language) {
  std::vector<HotWord> names;
  if (codes.empty()) return names;
  auto songs = Query<SongRecord>(
      Ask::kVenue, CommandText("New3DSearchFullNameSongs ActorID:0 IsNewSong:0 MediaTypeID:0 LanguageID:%d "
                               "MediaLength:0 HeadStroke_Sequence:NULL StrokeNum_Sequence:0 Media_SS:%s "
                               "Length:0 Type_ID:0 STB_IP:%s\r\n\r\n",
                               language, Sequence(codes).c_str(), m_szMyIP));
  for (const SongRecord& song : songs) {
    std::string name(gbk::Field(song.szSongName));
    const bool isKnown = std::any_of(names.begin(), names.end(), [&](const HotWord& word) {
      return strcasecmp(word.text.c_str(), name.c_str()) == 0;
    });
    if (!isKnown) names.push_back({std::move(name), SongFont(song.btMediaType, 2)});
    if (names.size() == kMostNames) break;
  }
  return names;
}

std::vector<HotWord> HintWords(std::string_view text) {
  struct Hint {
    char text[128];
  };
  std::vector<HotWord> words;
  if (text.empty()) return words;
  auto hints = Query<Hint>(Ask::kVenue,
                           CommandText("GetHintFromJava SearchWord:%s\r\n\r\n", std::string(text).c_str()));
  for (const Hint& hint : hints) words.push_back({std::string(gbk::Field(hint.text))});
  return words;
}

size_t WordsSideBySide(const std::vector<std::string_view>& words, int margin) {
  constexpr size_t kRoom = 2 * kWordRowWidth, kByte = 20;
  size_t longest = 0, count = 0;
  for (; count < std::min(words.size(), kWordCells); ++count) {
    longest = std::max(longest, words[count].size());
    if ((count + 1) * (longest * kByte + size_t(margin)) > kRoom) break;
  }
  return words.empty() ? 0 : std::max<size_t>(count, 1);
}

void WordRow::Set(std::vector<HotWord> words) {
  words_ = std::move(words);
  starts_ = {0};
  page_ = 0;
  LayOut();
}

void WordRow::LayOut() {
  constexpr int kMargin = 20;
  std::vector<std::string_view> rest;
  for (size_t i = First(); i < words_.size() && rest.size() < kWordCells; ++i) rest.push_back(words_[i].text);
  count_ = WordsSideBySide(rest, kMargin);
}

void WordRow::Turn(bool forward) {
  if (forward ? !HasNext() : !HasPrevious()) return;
  const size_t next = First() + count_;
  page_ += forward ? 1 : -1;
  if (page_ == starts_.size()) starts_.push_back(next);
  LayOut();
}

}  // namespace ktv
