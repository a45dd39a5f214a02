#include "PY_Input/pinyin.h"

#include <cstdio>
#include <vector>

#include "PY_Input/candidates.h"
#include "PY_Input/shuangpin.h"
#include "PY_Input/state.h"

namespace ktv::py {

namespace {

constexpr size_t kMostSyllables = 32;

struct SelectedSegment {
  std::string szSpelling, szHZ, szMap;
};
std::vector<SelectedSegment> pySelected;  // the parts of the input that are converted already
size_t iPYInsertPoint;

enum EditingMode { kNotEditing, kAddFreq, kDelFreq, kDelUserPhr };  // what the next digit does
EditingMode editing;

std::string SelectedText(std::string SelectedSegment::*part) {
  std::string text;
  for (const SelectedSegment& segment : pySelected) text += segment.*part;
  return text;
}

std::string SpellingOf(size_t first, size_t end) {
  std::string spelling;
  for (size_t i = first; i < std::min(end, findMap.syllables.size()); ++i)
    spelling += findMap.syllables[i].spelling;
  return spelling;
}

void ParseFindString() { ParsePY(strFindString, findMap, '0'); }

// Where the cursor stands in the upper line, in which a blank follows each syllable.
void CalculateCursorPosition() {
  iPYInsertPoint = std::min(iPYInsertPoint, strFindString.size());
  size_t cursor = SelectedText(&SelectedSegment::szHZ).size(), offset = iPYInsertPoint;
  for (const ParsedSyllable& syllable : findMap.syllables) {
    if (offset <= syllable.spelling.size()) break;
    cursor += syllable.spelling.size() + 1;
    offset -= syllable.spelling.size();
  }
  iCursorPos = int32_t(cursor + offset);
}

// The spelling has changed: shows it and looks for its words.
KeyResult ShowInput() {
  strCodeInput = SelectedText(&SelectedSegment::szSpelling) + strFindString;
  CalculateCursorPosition();
  messageUp.clear();
  if (!pySelected.empty()) messageUp.push_back({SelectedText(&SelectedSegment::szHZ), kOther});
  for (const ParsedSyllable& syllable : findMap.syllables)
    messageUp.push_back({syllable.spelling + " ", kCode});
  return PYGetCandWords(kNewSearch);
}

KeyResult ParseAndShow() {
  ParseFindString();
  return ShowInput();
}

KeyResult TypeLetter(char letter) {
  bIsInLegend = false;
  if (letter == '\'') {
    if (iPYInsertPoint == 0) return KEYRESULT_TO_PROCESS;
    if (strFindString[iPYInsertPoint - 1] == '\'') return KEYRESULT_DO_NOTHING;
  }
  if (strFindString.size() >= kMaxInput) return KEYRESULT_DO_NOTHING;
  strFindString.insert(iPYInsertPoint++, 1, letter);
  ParseFindString();
  size_t room = kMostSyllables - SelectedText(&SelectedSegment::szHZ).size() / 2;
  if (findMap.syllables.size() > room) {
    strFindString = SpellingOf(0, room);
    iPYInsertPoint = std::min(iPYInsertPoint, strFindString.size());
    ParseFindString();
  }
  return ShowInput();
}

void TakeBackLastPart() {
  strFindString.insert(0, pySelected.back().szSpelling);
  iPYInsertPoint = pySelected.back().szSpelling.size();
  pySelected.pop_back();
}

KeyResult RemoveBefore() {
  size_t count = iPYInsertPoint > 1 && strFindString[iPYInsertPoint - 2] == '\'' ? 2 : 1;
  strFindString.erase(iPYInsertPoint -= count, count);
  if (strFindString.empty()) {
    if (pySelected.empty()) return KEYRESULT_CLEAN;
    TakeBackLastPart();
  }
  return ParseAndShow();
}

KeyResult RemoveAfter() {
  if (iPYInsertPoint >= strFindString.size()) return KEYRESULT_PASS;
  bool separator = iPYInsertPoint + 1 < strFindString.size() && strFindString[iPYInsertPoint + 1] == '\'';
  strFindString.erase(iPYInsertPoint, separator ? 2 : 1);
  return strFindString.empty() ? KEYRESULT_CLEAN : ParseAndShow();
}

KeyResult MoveLeft() {
  if (strCodeInput.empty()) return KEYRESULT_TO_PROCESS;
  if (iPYInsertPoint <= 1 && !pySelected.empty()) {
    TakeBackLastPart();
    return ParseAndShow();
  }
  if (iPYInsertPoint == 0) return KEYRESULT_DO_NOTHING;
  --iPYInsertPoint;
  return ShowInput();
}

KeyResult MoveRight() {
  if (strCodeInput.empty()) return KEYRESULT_TO_PROCESS;
  if (iPYInsertPoint >= strFindString.size()) return KEYRESULT_DO_NOTHING;
  ++iPYInsertPoint;
  return ShowInput();
}

KeyResult MoveTo(size_t place) {
  if (strCodeInput.empty()) return KEYRESULT_PASS;
  iPYInsertPoint = place;
  return ShowInput();
}

KeyResult Choose(int slot) {
  if (!PYGetCandWord(slot, strStringGet)) return KEYRESULT_SHOW_CANDWORDS;
  return bIsInLegend ? KEYRESULT_COMMIT_LEGEND : KEYRESULT_COMMIT_WORD;
}

KeyResult ChooseFollowing(int slot) {
  PYGetLegendCandWord(slot, strStringGet);
  return KEYRESULT_COMMIT_LEGEND;
}

KeyResult ChooseFirst() {
  if (bIsInLegend) return ChooseFollowing(0);
  if (findMap.nParseMode == PARSE_NONE) return KEYRESULT_DO_NOTHING;
  if (iCandWordCount > 0) return Choose(0);
  if (!bSP || strCodeInput != ";") return KEYRESULT_TO_PROCESS;
  strStringGet = "；";
  return KEYRESULT_COMMIT;
}

// ---- Editing the dictionary: a hot key asks which candidate is meant, a digit tells

KeyResult AskForDigit(EditingMode mode, std::string question) {
  editing = mode;
  bIsDoInputOnly = true;
  ShowTip(messageUp, std::move(question));
  return KEYRESULT_SHOW_MESSAGE;
}

int CountOnPage(CandidateKind kind) {
  const auto& page = PYCandWords.page;
  return int(
      std::count_if(page.begin(), page.end(), [&](auto& candidate) { return candidate.kind == kind; }));
}

KeyResult StartEditing(int key) {
  if (IsHotKey(key, hkPYDelUserPhr)) {
    if (CountOnPage(PYCAND_USERPHRASE) == 0) return KEYRESULT_TO_PROCESS;
    return AskForDigit(kDelUserPhr, "选择标号的用户词组将被删除(ESC取消)");
  }
  if (IsHotKey(key, hkPYAddFreq) && findMap.syllables.size() == 1 && !strCodeInput.empty()) {
    return AskForDigit(kAddFreq, "选择标号的字将进入 " + strFindString + " 的常用字表(ESC取消)");
  }
  if (IsHotKey(key, hkPYDelFreq) && pCurFreq && !pCurFreq->bIsSymbol) {
    int count = CountOnPage(PYCAND_FREQ);
    if (count == 0) return KEYRESULT_DO_NOTHING;
    std::string digits = count == 1 ? "1" : "1-" + std::to_string(count);
    return AskForDigit(kDelFreq, "按 " + digits + " 删除 " + strFindString + " 的常用字(ESC取消)");
  }
  return KEYRESULT_TO_PROCESS;
}

KeyResult Edit(int slot) {
  const PinyinCandidate candidate = PYCandWords.page[size_t(slot)];
  if (editing == kAddFreq) PYAddFreq(slot);
  if (editing == kDelFreq) PYDelFreq(slot);
  if (editing == kDelUserPhr && candidate.kind == PYCAND_USERPHRASE) {
    PYCandWords.Clear();  // no slot may point at it any more
    PYDelUserPhrase(candidate.syllable, candidate.character, candidate.phrase);
  }
  editing = kNotEditing;
  bIsDoInputOnly = false;
  return ShowInput();
}

KeyResult Digit(int slot) {
  if (bIsInLegend) return ChooseFollowing(slot);
  if (strCodeInput.empty()) return KEYRESULT_TO_PROCESS;
  if (slot >= iCandWordCount) return KEYRESULT_DO_NOTHING;
  return editing ? Edit(slot) : Choose(slot);
}

// One character of a phrase: two keys take the first or the second one, shifted digits say of which slot.
KeyResult CharacterOfPhrase(int key) {
  const auto& page = PYCandWords.page;
  bool first = key == cPYYCDZ[0], second = key == cPYYCDZ[1];
  if ((first || second) && size_t(iYCDZ) < page.size() && page[size_t(iYCDZ)].phrase) {
    strStringGet = page[size_t(iYCDZ)].Text().substr(first ? 0 : 2, 2);
    messageDown.clear();
    return KEYRESULT_COMMIT_WORD;
  }
  size_t slot =
      key > 0 && key < 128 ? std::string_view("!@#$%^&*()").find(char(key)) : std::string_view::npos;
  if (bIsInLegend || slot >= page.size()) return KEYRESULT_TO_PROCESS;
  iYCDZ = int(slot);
  PYCreateCandString();
  return KEYRESULT_SHOW_CANDWORDS;
}

KeyResult EditSpelling(int key) {
  if ((key >= 'a' && key <= 'z') || key == '\'' || (key == ';' && bSP && bSP_UseSemicolon))
    return TypeLetter(char(key));
  switch (key) {
    case kBackspace:
    case kCtrlH:
      return iPYInsertPoint == 0 ? KEYRESULT_TO_PROCESS : RemoveBefore();
    case kDelete:
      return RemoveAfter();
    case kHome:
      return MoveTo(0);
    case kEnd:
      return MoveTo(strFindString.size());
    case kLeft:
      return MoveLeft();
    case kRight:
      return MoveRight();
    case kSpace:
      return ChooseFirst();
  }
  return StartEditing(key);
}

// ---- What a choice does to the dictionary

void CountUse(const PinyinCandidate& candidate) {
  uint32_t* stamp = nullptr;
  if (candidate.phrase) {
    ++candidate.phrase->nHits;
    ++candidate.Base().nPhraseSelects;
    stamp = &candidate.phrase->nStamp;
    ++iOrderCount;
  } else if (candidate.kind == PYCAND_BASE) {
    ++candidate.Base().nHits;
    ++PYFAList[size_t(candidate.syllable)].nBaseSelects;
    stamp = &candidate.Base().nStamp;
  } else if (candidate.kind == PYCAND_FREQ) {
    ++candidate.freq->nHits;
    stamp = &candidate.freq->nStamp;
  }
  if (stamp && *stamp != iCounter) *stamp = ++iCounter;
  if (candidate.kind == PYCAND_FREQ) CountFreqChange();
  if (!candidate.phrase) return;
  SendUsage(candidate.Text(), candidate.Map());
  SavePYIndex();
}

void OfferFollowing(const std::string& text, const std::string& map) {
  SetLegendSource(text, map);
  PYGetLegendCandWords(kNewSearch);
  if (!bIsInLegend) messageUp.clear();
}

}  // namespace

void PYInit() { bSP = false; }

void ResetPYStatus() {
  strFindString.clear();
  pySelected.clear();
  strPYAuto.clear();
  iPYInsertPoint = 0;
  editing = kNotEditing;
  findMap = {};
}

KeyResult DoPYInput(int key) {
  if (!bPYBaseDictLoaded) LoadPYBaseDict();
  if (!bPYOtherDictLoaded) LoadPYOtherDict();
  if (key == kParseAgain) {
    iPYInsertPoint = 0;
    return ParseAndShow();
  }
  KeyResult result = editing ? KEYRESULT_TO_PROCESS : EditSpelling(key);
  if (result != KEYRESULT_TO_PROCESS) return result;
  if (int slot = SlotOfDigit(key); slot >= 0) return Digit(slot);
  if (key == kEscape) return KEYRESULT_TO_PROCESS;
  if (editing) return KEYRESULT_DO_NOTHING;
  return iCandWordCount == 0 ? KEYRESULT_TO_PROCESS : CharacterOfPhrase(key);
}

bool PYGetCandWord(int slot, std::string& word) {
  if (iCandWordCount == 0) return false;
  const PinyinCandidate candidate = PYCandWords.page[std::min(size_t(slot), PYCandWords.page.size() - 1)];
  std::string text = candidate.Text(), map = candidate.Map();
  CountUse(candidate);

  size_t characters = text.size() / 2;
  if (candidate.kind != PYCAND_SYMBOL && characters < findMap.syllables.size()) {
    pySelected.push_back({SpellingOf(0, characters), text, map});
    strFindString = SpellingOf(characters, findMap.syllables.size());
    DoPYInput(kParseAgain);
    iPYInsertPoint = strFindString.size();
    CalculateCursorPosition();
    return false;
  }

  text.insert(0, SelectedText(&SelectedSegment::szHZ));
  map.insert(0, SelectedText(&SelectedSegment::szMap));
  constexpr size_t kLongestUserPhrase = 20;
  bool isNew = candidate.kind != PYCAND_SYMBOL && (candidate.kind != PYCAND_AUTO || bPYSaveAutoAsPhrase);
  if (isNew && text.size() <= kLongestUserPhrase) PYAddUserPhrase(text, map);
  PYCandWords.Clear();
  messageUp.clear();
  messageDown.clear();
  if (bUseLegend) {
    OfferFollowing(text, map);
    ResetPYStatus();
  }
  word = strPYAuto = text;
  return true;
}

}  // namespace ktv::py
