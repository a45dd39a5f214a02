// The pinyin dictionary in memory: for every syllable its characters, for every character the phrases that
// begin with it, and lists of frequent characters and of symbols for some spellings.
#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <string_view>
#include <vector>

namespace ktv::py {

// Items that a page of the current search has offered. A new search forgets all marks at once.
inline uint32_t gSearch = 1;
inline void PYResetFlags() { ++gSearch; }

struct Offered {
  uint32_t search = 0;
  bool bShown() const { return search == gSearch; }
  void Show(bool shown) { search = shown ? gSearch : 0; }
};

struct PinyinPhrase : Offered {
  const char *pMap, *pText;  // without the first syllable and character; both as long
  uint32_t nStamp, nHits;    // when it was last chosen, and how often
  uint8_t length;
  std::string_view Map() const { return {pMap, length}; }
  std::string_view Text() const { return {pText, length}; }
};

struct UserPhrase : PinyinPhrase {
  UserPhrase(std::string_view map, std::string_view text, uint32_t stamp, uint32_t hits);
  UserPhrase(const UserPhrase&) = delete;

 private:
  std::string owned_;
};

struct BaseChar : Offered {
  char szHZ[3];
  uint32_t nStamp, nHits = 0;
  int32_t nPhraseSelects = 0;  // phrases chosen since the start
  std::vector<PinyinPhrase> phrases;
  std::list<UserPhrase> userPhrases;
  std::string_view Text() const { return {szHZ, 2}; }
};

struct SyllableEntry {
  char szMap[3];
  int32_t nBaseSelects = 0;  // characters chosen since the start
  std::vector<BaseChar> bases;
  std::string_view Map() const { return {szMap, 2}; }
};
inline std::vector<SyllableEntry> PYFAList;

struct FreqChar : Offered {
  std::string szHZ;  // a character, or a symbol of at most 23 bytes
  int32_t nSyllable;
  uint32_t nHits, nStamp;
};
struct FreqGroup {
  std::string szKey;  // the spelling it belongs to
  bool bIsSymbol;
  std::list<FreqChar> chars;
};
inline std::list<FreqGroup> pyFreq;

inline uint32_t iCounter = 0;                                          // the highest use stamp
inline int iNewPYPhraseCount = 0, iOrderCount = 0, iNewFreqCount = 0;  // changes that are not saved yet
inline bool bPYBaseDictLoaded = false, bPYOtherDictLoaded = false;

bool LoadPYBaseDict();
void LoadPYOtherDict();

int GetBaseMapIndex(std::string_view map);                   // the syllable, or -1
int GetBaseIndex(int syllable, std::string_view character);  // the character's place under it, or -1
std::string PYGetPYByHZ(std::string_view character);         // all its readings

bool PYAddUserPhrase(std::string_view text, std::string_view map);
bool AddMyPhrase(std::string_view text, std::string_view spelling);  // "zhong'guo'"
void PYDelUserPhrase(int syllable, int character, const PinyinPhrase* phrase);

void SavePYUserPhrase();
void SavePYFreq();
void SavePYIndex();
void CountFreqChange();  // saves the frequent characters after 32 changes

}  // namespace ktv::py
