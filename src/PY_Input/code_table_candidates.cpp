// Finds and shows the words for a typed table code, and what may follow a committed one.

#include <algorithm>

#include "PY_Input/candidates.h"
#include "PY_Input/characters.h"
#include "PY_Input/code_table.h"
#include "PY_Input/pinyin.h"
#include "PY_Input/state.h"

namespace ktv::py {

namespace {

std::string strTableLegendSource;  // the text whose continuations are offered
Pages<TableCandidate> legendPages = {
    {}, {}, iLegendCandWordCount, iCurrentLegendCandPage, iLegendCandPageCount};

bool HasMatchingKey() {
  return Table().bWildcardOn && strCodeInput.find(Table().chWildcard) != std::string::npos;
}

// Whether a code begins with the typed keys (or is them, where only whole codes count).
bool Matches(std::string_view code) {
  if (code.size() < strCodeInput.size() || (Table().bExactOnly && code.size() != strCodeInput.size()))
    return false;
  return std::equal(strCodeInput.begin(), strCodeInput.end(), code.begin(), [](char typed, char key) {
    return typed == key || (Table().bWildcardOn && typed == Table().chWildcard);
  });
}

bool Ranks(const TableCandidate& a, const TableCandidate& b) {
  int order = Table().nOrderMode;
  if (order != 1 && order != 2) return false;  // as in the dictionary
  if (int codes = a.record->pCode.compare(b.record->pCode)) return codes < 0;
  return order == 1 ? a.record->nStamp > b.record->nStamp : a.record->nHits > b.record->nHits;
}

bool AddRecords() {
  Best<TableCandidate, decltype(&Ranks)> best(tableCandWord.Room(), Ranks);
  auto first = records.begin();
  if (!HasMatchingKey()) {
    first = std::lower_bound(first, records.end(), strCodeInput,
                             [](auto& r, auto& code) { return r->pCode < code; });
  }
  for (; first != records.end(); ++first) {
    TableRecord& record = **first;
    if (!Matches(record.pCode)) {
      if (HasMatchingKey() || record.pCode.starts_with(strCodeInput)) continue;
      break;  // the codes are in order
    }
    if (!record.bShown() && CheckHZCharset(record.pText)) best.Offer({record.pText, &record, &record});
  }
  tableCandWord.Append(best.List());
  return best.LeftSomeOut();
}

bool AddAutoPhrases() {
  if (Table().pRules.empty() || !Table().bAutoPhraseOn || strCodeInput.size() != Table().nCodeLen)
    return false;
  for (auto phrase = autoPhrase.rbegin(); phrase != autoPhrase.rend(); ++phrase) {
    if (phrase->bShown() || !Matches(phrase->pCode) || TableHasPhrase(phrase->pCode, phrase->pText)) continue;
    if (tableCandWord.Room() == 0) return true;
    tableCandWord.page.push_back({phrase->pText, &*phrase, nullptr, &*phrase});
  }
  return false;
}

// What is still to type for a candidate, or a character's table code when it was found by its pinyin.
std::string CodePart(const TableCandidate& candidate) {
  if (!candidate.phrase && (!candidate.record || candidate.record->bPinyinCode)) {
    TableRecord* known = candidate.text.size() == 2 ? RecordOfCharacter(candidate.text) : nullptr;
    return known ? known->pCode : "";
  }
  const std::string& code = candidate.phrase ? candidate.phrase->pCode : candidate.record->pCode;
  return HasMatchingKey() ? code : code.substr(strCodeInput.size());
}

KeyResult ShowPage() {
  messageDown.clear();
  const auto& page = tableCandWord.page;
  for (size_t i = 0; i < page.size(); ++i) {
    messageDown.push_back({CandidateLabel(int(i)), kIndex});
    messageDown.push_back({page[i].text, page[i].phrase ? kTip : i == 0 ? kFirstCandidate : kOther});
    messageDown.push_back({CodePart(page[i]) + (i + 1 < page.size() ? " " : ""), kCode});
  }
  return KEYRESULT_SHOW_CANDWORDS;
}

KeyResult TableGetPinyinCandWords(int mode) {
  if (mode == kNewSearch) {
    strFindString = strCodeInput.substr(1);
    DoPYInput(kParseAgain);
    strCodeInput = Table().chPinyinKey + strFindString;
  } else {
    PYGetCandWords(mode);
  }
  tableCandWord.page.clear();
  for (int i = 0; i < int(PYCandWords.page.size()); ++i) tableCandWord.page.push_back({PYGetCandText(i)});
  return ShowPage();
}

// ---- Symbols

bool IsSymbolCode() { return !strCodeInput.empty() && strCodeInput == Table().szSymbolCode; }

KeyResult TableGetFHCandWords(int mode) {
  if (fh.empty()) return KEYRESULT_SHOW_MESSAGE;
  messageDown.clear();
  int onPage = iMaxCandWord;
  if (mode == kNewSearch) {
    tableCandWord.Clear();
    iCandPageCount = (int(fh.size()) + onPage - 1) / onPage - 1;
    iCurrentCandPage = 0;
  } else {
    if (iCandPageCount == 0) return KEYRESULT_TO_PROCESS;
    int page = iCurrentCandPage + (mode == kNextPage ? 1 : -1);
    if (page < 0 || page > iCandPageCount) return KEYRESULT_DO_NOTHING;
    iCurrentCandPage = page;
  }
  size_t first = size_t(iCurrentCandPage * onPage);
  iCandWordCount = std::min(onPage, int(fh.size() - first));
  for (int i = 0; i < iCandWordCount; ++i) {
    messageDown.push_back({CandidateLabel(i), kIndex});
    messageDown.push_back(
        {fh[first + size_t(i)] + (i + 1 < onPage ? " " : ""), i == 0 ? kFirstCandidate : kOther});
  }
  return KEYRESULT_SHOW_CANDWORDS;
}

bool TableGetFHCandWord(int slot, std::string& word) {
  messageDown.clear();
  if (iCandWordCount == 0) return false;
  word = fh[size_t(iCurrentCandPage * iMaxCandWord + std::min(slot, iCandWordCount - 1))];
  return true;
}

// The code that was typed and the one of the text's first character.
void ShowCodes(const std::string& text) {
  ResetInputWindow();
  if (!Table().bShowCode) return;
  messageUp = {{strCodeInput, kInput}};
  messageDown = {{text, kTip}};
  if (TableRecord* known = RecordOfCharacter(text)) messageDown.push_back({known->pCode, kCode});
}

void CountAutoPhrasePick(AutoPhrase& phrase) {
  int most = Table().nPromoteAfter;
  if (most == 0) return;
  if (phrase.nPicks < most) ++phrase.nPicks;
  if (phrase.nPicks == most) TableInsertPhrase(phrase.pCode, phrase.pText);
}

}  // namespace

bool IsPinyinLookup() {
  return Table().bPinyinOn && strCodeInput.starts_with(Table().chPinyinKey) && !IsSymbolCode();
}

TableRecord* RecordOfCharacter(std::string_view text) {
  size_t slot = size_t(CalHZIndex(text));
  return slot < tableSingleHZ.size() ? tableSingleHZ[slot] : nullptr;
}

void TableUpdateHitFrequency(TableRecord& record) {
  ++record.nHits;
  record.nStamp = ++iTableIndex;
}

KeyResult TableGetCandWords(int mode) {
  if (!bTableDictLoaded) return KEYRESULT_TO_PROCESS;
  if (bIsInLegend) return TableGetLegendCandWords(mode);
  if (strCodeInput.empty()) return KEYRESULT_TO_PROCESS;
  if (IsSymbolCode()) return TableGetFHCandWords(mode);
  if (IsPinyinLookup()) return TableGetPinyinCandWords(mode);
  if (mode == kNewSearch) {
    tableCandWord.Clear();
    PYResetFlags();
  } else if (KeyResult result = tableCandWord.Turn(mode); result != KEYRESULT_SHOW_CANDWORDS) {
    return result;
  }
  if (mode != kPreviousPage) {
    bool more = AddRecords();
    more |= AddAutoPhrases();
    tableCandWord.Show(more);
  }
  return ShowPage();
}

bool TableGetCandWord(int slot, std::string& word) {
  if (!bTableDictLoaded) return false;
  if (IsSymbolCode()) return TableGetFHCandWord(slot, word);
  bIsInLegend = false;
  if (iCandWordCount == 0 || tableCandWord.page.empty()) return false;
  const TableCandidate candidate = tableCandWord.page[std::min(size_t(slot), tableCandWord.page.size() - 1)];
  word = candidate.text;
  ++iTableChanged;
  if (candidate.phrase) CountAutoPhrasePick(*candidate.phrase);
  if (candidate.record) TableUpdateHitFrequency(*candidate.record);
  if (bUseLegend) {
    strTableLegendSource = word;
    TableGetLegendCandWords(kNewSearch);
  } else {
    ShowCodes(word);
  }
  lastIsSingleHZ = word.size() == 2;
  return true;
}

KeyResult TableGetLegendCandWords(int mode) {
  if (strTableLegendSource.empty()) return KEYRESULT_TO_PROCESS;
  if (mode == kNewSearch) {
    legendPages.Clear();
    PYResetFlags();
  } else if (KeyResult result = legendPages.Turn(mode); result != KEYRESULT_SHOW_CANDWORDS) {
    return result;
  }
  if (mode != kPreviousPage) {
    auto ranks = [](const TableCandidate& a, const TableCandidate& b) {
      return a.record->nHits > b.record->nHits;
    };
    Best<TableCandidate, decltype(ranks)> best(legendPages.Room(), ranks);
    for (const auto& record : records) {
      bool follows = record->pText.size() == strTableLegendSource.size() + 2 &&
                     record->pText.starts_with(strTableLegendSource);
      if (follows && !record->bShown() && CheckHZCharset(record->pText)) {
        best.Offer({record->pText.substr(strTableLegendSource.size()), record.get(), record.get()});
      }
    }
    legendPages.Append(best.List());
    // Here the option lets the pages be turned.
    legendPages.Show(best.LeftSomeOut() && bDisablePagingInLegend);
  }
  messageUp = {{"联想：", kTip}, {strTableLegendSource, kInput}};
  messageDown.clear();
  const auto& page = legendPages.page;
  for (size_t i = 0; i < page.size(); ++i) {
    messageDown.push_back({CandidateLabel(int(i)), kIndex});
    messageDown.push_back(
        {page[i].text + (i + 1 < page.size() ? " " : ""), i == 0 ? kFirstCandidate : kOther});
  }
  bIsInLegend = !page.empty();
  return KEYRESULT_SHOW_CANDWORDS;
}

bool TableGetLegendCandWord(int slot, std::string& word) {
  const auto& page = legendPages.page;
  if (page.empty()) return false;
  const TableCandidate& candidate = page[std::min(size_t(slot), page.size() - 1)];
  ++candidate.record->nHits;
  word = strTableLegendSource = std::string(candidate.text);
  TableGetLegendCandWords(kNewSearch);
  return true;
}

}  // namespace ktv::py
