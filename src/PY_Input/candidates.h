// The words that a typed pinyin spelling may mean, and those that may follow a committed word.
#pragma once

#include <string>
#include <vector>

#include "PY_Input/dictionary.h"
#include "PY_Input/engine.h"
#include "PY_Input/pages.h"
#include "PY_Input/syllables.h"

namespace ktv::py {

enum CandidateKind { PYCAND_AUTO, PYCAND_SYMBOL, PYCAND_BASE, PYCAND_PHRASE, PYCAND_USERPHRASE, PYCAND_FREQ };

struct PinyinCandidate {
  CandidateKind kind;
  Offered* item = nullptr;
  int syllable = 0, character = 0;  // the character, or the phrase's first one
  PinyinPhrase* phrase = nullptr;
  FreqChar* freq = nullptr;

  BaseChar& Base() const { return PYFAList[size_t(syllable)].bases[size_t(character)]; }
  std::string Text() const;
  std::string Map() const;
};

inline ParsedPinyin findMap;           // the spelling that still has to be converted
inline std::string strFindString;      // the same as typed
inline std::string strPYAuto;          // a sentence made of the likeliest words
inline std::string strPYAutoMap;       // its map code
inline FreqGroup* pCurFreq = nullptr;  // frequent characters or symbols of the spelling
inline int iYCDZ = 0;                  // the slot whose characters two keys can take

inline Pages<PinyinCandidate> PYCandWords = {{}, {}, iCandWordCount, iCurrentCandPage, iCandPageCount};

KeyResult PYGetCandWords(int mode);
void PYCreateCandString();
std::string PYGetCandText(int slot);

// The spelling's frequent characters: take in or take out the candidate of a slot.
void PYAddFreq(int slot);
void PYDelFreq(int slot);

void SetLegendSource(std::string text, std::string map);
KeyResult PYGetLegendCandWords(int mode);
bool PYGetLegendCandWord(int slot, std::string& word);

}  // namespace ktv::py
