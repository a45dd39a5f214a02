// Pinyin spellings and their map codes: two characters a syllable, one for its initial and one for its final.
// A half that is missing is '0' in what was typed and ' ' in a dictionary.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv::py {

// Two sounds that many people don't tell apart; while the switch is on they match one another.
struct FuzzyPair {
  char szPair[3];
  int32_t bOn;
};
enum FuzzyFinal { kAnAng, kEnEng, kIanIang, kInIng, kOuU, kUanUang };
enum FuzzyInitial { kCCh, kFH, kLN, kSSh, kZZh, kWholeAnAng };
extern FuzzyPair MHPY_C[6], MHPY_S[6];

// First row of a table that equals the text or, with `prefix`, begins it; -1 for none.
int IsSyllabary(std::string_view text, bool prefix);    // initials, and syllables without one
int IsConsonant(std::string_view text, bool prefix);    // finals; the shortest one
int FindPYFAIndex(std::string_view text, bool prefix);  // whole syllables; the longest one
std::string_view Syllable(int index);                   // of FindPYFAIndex

std::string MapPY(std::string_view spelling, char fill);  // empty: no syllable
bool MapToPY(std::string_view map, std::string& spelling);

struct ParsedSyllable {
  std::string spelling;  // as typed, with a ' before it where one stood
  std::string map;
};
enum ParseMode { PARSE_NONE = 0, PARSE_ONE_SYLLABLE = 1, PARSE_SYLLABLES = 2, PARSE_HAS_INITIAL_ONLY = 4 };
struct ParsedPinyin {
  std::vector<ParsedSyllable> syllables;
  int nParseMode = PARSE_ONE_SYLLABLE;  // PARSE_NONE: the input is no pinyin
};
void ParsePY(std::string_view input, ParsedPinyin& result, char fill);

// Comparisons under the fuzzy switches: `a` stands in a dictionary, `b` was typed; 0 when they match.
int Cmp1Map(char a, char b, bool initials, bool widen);
int Cmp2Map(std::string_view a, std::string_view b);
int CmpMap(std::string_view a, std::string_view b, int& matched);

// Typed syllables made ready to be compared with a whole dictionary.
class TypedCode {
 public:
  TypedCode() = default;
  explicit TypedCode(const ParsedPinyin& typed);
  size_t Syllables() const { return accepted_.size() / 2; }
  // Whether a dictionary's code fits the typed syllables from number `start` on. It may cover only the first
  // ones.
  bool Begins(std::string_view map, size_t start) const {
    const uint64_t* accepted = accepted_.data() + 2 * start;
    if (map.size() > accepted_.size() - 2 * start) return false;
    for (char code : map) {
      if (!(*accepted++ >> Place(code) & 1)) return false;
    }
    return true;
  }

 private:
  static int Place(char code) { return code >= 'A' ? (code - 'A') & 63 : code == '0' ? 62 : 63; }
  std::vector<uint64_t> accepted_;  // for each half the codes that match it
};

}  // namespace ktv::py
