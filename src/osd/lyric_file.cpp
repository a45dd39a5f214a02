// Timed text becomes lyrics.

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "device/code_pages.h"
#include "device/gbk.h"
#include "osd/lyrics.h"

namespace ktv {

namespace {

// Copies of a refrain count too, so many tags on one line cannot make the lyrics grow without end.
constexpr size_t kMostLines = 4000;

// "01:02.50" or "01:02": milliseconds, -1 for anything else.
int32_t TimeOf(std::string_view text) {
  // Minutes, seconds and a fraction, with the number of digits of each. "01:02.50" gives 1, 2 and
  // 50: 62 * 1000 + 50 * 10 = 62500.
  int fields[3] = {}, digits[3] = {}, field = 0;
  for (char c : text) {
    if (c >= '0' && c <= '9') {
      // Three digits at most keep the result far inside 32 bits: 999:999.999 is 60,939,999.
      if (++digits[field] > 3) return -1;
      fields[field] = fields[field] * 10 + (c - '0');
    } else if (field < 2 && digits[field] && (field == 0 ? c == ':' : c == '.' || c == ':')) {
      ++field;
    } else {
      return -1;
    }
  }
  if (field == 0 || !digits[1]) return -1;
  // The fraction's unit depends on its digits: ".5", ".50" and ".500" are all 500 ms. A bare dot
  // behind the seconds adds nothing.
  constexpr int kUnits[] = {0, 100, 10, 1};
  return (fields[0] * 60 + fields[1]) * 1000 + fields[2] * kUnits[digits[2]];
}

// A line of a UTF-8 file. The Chinese code page has no Hangul: such a line comes in the Korean one.
std::string TextOf(std::string_view utf8, Script& script) {
  constexpr std::string_view kFirstHangul = "\xEA\xB0\x80", kLastHangul = "\xED\x9E\xA3";
  script = Script::kChinese;
  // Every offset is tried, not only the starts of characters. That finds no false Hangul: the
  // bytes inside a UTF-8 character are 80 to BF and cannot pass for a first byte EA to ED.
  for (size_t at = 0; at + 3 <= utf8.size(); ++at) {
    const std::string_view character = utf8.substr(at, 3);
    if (character >= kFirstHangul && character <= kLastHangul) script = Script::kKorean;
  }
  const char* page = script == Script::kKorean ? "cp949" : "gbk";
  const std::string text = ConvertedTo(page, utf8);
  return text.empty() ? NearlyConvertedTo(page, utf8) : text;
}

// "[...]" at the front, without its brackets. False: there is none.
bool TakeTag(std::string_view& line, std::string_view& tag) {
  if (line.empty() || line[0] != '[') return false;
  // The second byte of a GBK character may equal ']', so a plain byte search could cut a character
  // in two.
  const size_t end = gbk::Find(line, ']');
  if (end == std::string_view::npos) return false;
  tag = line.substr(1, end - 1);
  line.remove_prefix(end + 1);
  return true;
}

// "<00:01.00>word <00:01.50>word": the words' times go out of the text.
LyricLine LineOf(std::string_view text) {
  LyricLine line;
  while (!text.empty()) {
    // A '<' that opens no valid time stays in the text as an ordinary character.
    const size_t end = text[0] == '<' ? gbk::Find(text, '>') : std::string_view::npos;
    const int32_t time = end == std::string_view::npos ? -1 : TimeOf(text.substr(1, end - 1));
    if (time < 0) {
      line.text += gbk::Next(text);
      // A length is an end within the whole text: "<00:01.00>ab<00:01.50>cd" gives {1000, 2} and
      // {1500, 4}. A time behind the last word adds a word without text, which marks where the one
      // before it ends.
      if (!line.words.empty()) line.words.back().length = line.text.size();
      continue;
    }
    text.remove_prefix(end + 1);
    line.words.push_back({time, line.text.size()});
  }
  return line;
}

struct Reader {
  Lyric lyric;
  int32_t offset = 0;  // milliseconds by which the lyrics come earlier

  void TakeInfo(std::string_view tag) {
    // Empty when the key differs or nothing follows it, so an empty tag does not wipe out an
    // earlier value.
    auto value = [&](std::string_view key) {
      return tag.substr(0, key.size()) == key ? std::string(tag.substr(key.size())) : std::string();
    };
    if (std::string title = value("ti:"); !title.empty()) lyric.title = title;
    if (std::string singers = value("ar:"); !singers.empty()) lyric.singers = singers;
    if (std::string text = value("offset:"); !text.empty())
      offset = std::clamp(atoi(text.c_str()), -600000, 600000);
  }

  void TakeLine(std::string_view text, Script script) {
    std::vector<int32_t> times;  // a refrain stands once, with all its times
    for (std::string_view tag; TakeTag(text, tag);) {
      const int32_t time = TimeOf(tag);
      if (time >= 0)
        times.push_back(time);
      else
        TakeInfo(tag);
    }
    LyricLine line = LineOf(text);
    line.script = script;
    // With [00:10.00][01:10.00]<00:10.50>la the word is at 10500 in the first copy and at 70500 in
    // the second. A line without times adds nothing.
    for (int32_t time : times) {
      if (lyric.lines.size() >= kMostLines) return;
      lyric.lines.push_back(line);
      lyric.lines.back().time = time;
      // Words are timed for the line's first appearance.
      for (LyricWord& word : lyric.lines.back().words) word.time += time - times[0];
    }
  }
};

}  // namespace

Lyric LyricParse(std::span<const char> bytes) {
  std::string_view text(bytes.data(), bytes.size());
  constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
  const bool isUtf8 = text.substr(0, 3) == kUtf8Mark;
  if (isUtf8) text.remove_prefix(3);
  Reader reader;
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
    if (line.find('\0') != std::string_view::npos) return {};  // no text
    Script script = Script::kChinese;
    std::string converted;
    // The view points into the converted string, which therefore has to live until the line is
    // taken.
    if (isUtf8) line = converted = TextOf(line, script);
    reader.TakeLine(line, script);
  }
  std::vector<LyricLine>& lines = reader.lyric.lines;
  // Only now is the offset final, as its tag may stand anywhere in the file. An offset of 500
  // moves 62500 to 62000.
  for (LyricLine& line : lines) {
    line.time = std::max(line.time - reader.offset, 0);
    for (LyricWord& word : line.words) word.time = std::max(word.time - reader.offset, 0);
  }
  // Stable, so that a line and its translation, which share one time, keep the file's order.
  std::stable_sort(lines.begin(), lines.end(),
                   [](const LyricLine& a, const LyricLine& b) { return a.time < b.time; });
  // A member of a local object is not moved by a plain return; it would be copied.
  return std::move(reader.lyric);
}

}  // namespace ktv
