// What each key does to a typed table code.

#include <cstring>

#include "PY_Input/candidates.h"
#include "PY_Input/code_table.h"
#include "PY_Input/pinyin.h"
#include "PY_Input/small_tables.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

enum TableMode { kTyping, kAdjustOrder, kDelPhrase, kAddPhrase };  // what the next select key does
TableMode tableMode;
int iTableNewPhraseHZCount;

constexpr size_t kLongestLookup = 31;

bool IsOneOf(int key, const std::string& keys) {
  return key > 0 && key < 128 && keys.find(char(key)) != keys.npos;
}
bool IsEndKey(int key) { return IsOneOf(key, Table().pStopKeys); }
bool IsInputKey(int key) {
  return IsOneOf(key, Table().pKeyChars) || (Table().bHasPinyinRecords && key >= 'a' && key <= 'z');
}
bool IsTypingKey(int key) {
  return key && (IsInputKey(key) || IsEndKey(key) || key == Table().chWildcard || key == Table().chPinyinKey);
}

KeyResult Committed() { return bIsInLegend ? KEYRESULT_COMMIT_LEGEND : KEYRESULT_COMMIT_WORD; }

// Its dictionary learns the choice too, and then goes on with pages and a spelling of its own.
void ChooseInPinyin(int slot) {
  const std::string typed = strCodeInput;
  const int32_t count = iCandWordCount;
  std::string word;
  PYGetCandWord(slot, word);
  ResetPYStatus();
  strCodeInput = typed;
  iCandWordCount = count;
}

KeyResult Choose(int slot) {
  if (IsPinyinLookup()) ChooseInPinyin(slot);
  if (!TableGetCandWord(slot, strStringGet)) return KEYRESULT_DO_NOTHING;
  return Committed();
}

KeyResult ChooseFollowing(int slot) {
  TableGetLegendCandWord(slot, strStringGet);
  return KEYRESULT_COMMIT_LEGEND;
}

// ---- Typing a code

KeyResult StartAgainWith(char key, KeyResult result) {
  strCodeInput = key;
  bIsInLegend = false;
  TableGetCandWords(kNewSearch);
  return result;
}

KeyResult StopKey() {
  if (strCodeInput.size() == 1) return KEYRESULT_TO_PROCESS;
  if (iCandWordCount == 0) {
    strCodeInput.clear();
    return KEYRESULT_CLEAN;
  }
  if (iCandWordCount > 1) return KEYRESULT_SHOW_CANDWORDS;
  TableGetCandWord(0, strStringGet);
  return KEYRESULT_COMMIT_WORD;
}

// The code has grown by a key; `before` is the first candidate that it had.
KeyResult AfterTyping(char key, const TableCandidate& before, KeyResult result) {
  const TableDefinition& definition = Table();
  if (IsEndKey(key)) return StopKey();
  int typed = int(strCodeInput.size());
  if (definition.nAutoCommitEmpty && typed == definition.nAutoCommitEmpty + 1 && iCandWordCount == 0) {
    if (before.text.empty() || before.phrase) return StartAgainWith(key, KEYRESULT_SHOW_CANDWORDS);
    strStringGet = before.text;
    if (before.record) TableUpdateHitFrequency(*before.record);
    return StartAgainWith(key, KEYRESULT_COMMIT_KEEP);
  }
  if (definition.nAutoCommit && typed >= definition.nAutoCommit) {
    if (iCandWordCount != 1) return result;
    const TableCandidate only = tableCandWord.page.empty() ? TableCandidate() : tableCandWord.page[0];
    if ((only.phrase && definition.nPromoteAfter) || (only.record && only.record->bPinyinCode)) return result;
    TableGetCandWord(0, strStringGet);
    iCandWordCount = 0;
    return Committed();
  }
  return typed == 1 && iCandWordCount == 0 && GetPunc(key, strStringGet) ? KEYRESULT_COMMIT : result;
}

KeyResult TypeKey(char key) {
  bIsInLegend = false;
  if (tableMode != kTyping) return KEYRESULT_DO_NOTHING;
  if (IsPinyinLookup()) {
    if (strCodeInput.size() >= kLongestLookup) return KEYRESULT_DO_NOTHING;
    strCodeInput += key;
    return TableGetCandWords(kNewSearch);
  }
  const auto& page = tableCandWord.page;
  TableCandidate first = page.empty() || iCandWordCount == 0 ? TableCandidate() : page[0];
  size_t room =
      Table().bHasPinyinRecords ? std::max(Table().nCodeLen, Table().nPinyinCodeLen) : Table().nCodeLen;
  if (strCodeInput.size() >= room) {
    if (Table().nAutoCommit == 0) return KEYRESULT_DO_NOTHING;
    if (first.text.empty() || first.phrase) {
      strCodeInput = key;
      return KEYRESULT_SHOW_CANDWORDS;
    }
    TableGetCandWord(0, strStringGet);
    return StartAgainWith(key, KEYRESULT_COMMIT_KEEP);
  }
  strCodeInput += key;
  if (IsPinyinLookup()) {
    tableCandWord.Clear();
    return KEYRESULT_SHOW_LAST;
  }
  return AfterTyping(key, first, TableGetCandWords(kNewSearch));
}

// ---- Making a phrase of the last characters

KeyResult ShowNewPhrase() {
  std::string phrase = LastCharacters(size_t(iTableNewPhraseHZCount)), code;
  if (!TableCreatePhraseCode(phrase, code)) code = "????";
  messageDown = {{phrase, kFirstCandidate}, {code, kCode}};
  return KEYRESULT_SHOW_MESSAGE;
}

KeyResult AddPhraseKey(int key) {
  int longest = int(std::min<size_t>(HistoryLength(), 10));
  if (key == kLeft || key == kRight) {
    iTableNewPhraseHZCount = std::clamp(iTableNewPhraseHZCount + (key == kLeft ? 1 : -1), 2, longest);
    return ShowNewPhrase();
  }
  if (key != kEscape && key != kEnter) return KEYRESULT_DO_NOTHING;
  std::string phrase = LastCharacters(size_t(iTableNewPhraseHZCount)), code;
  if (key == kEnter && TableCreatePhraseCode(phrase, code)) TableInsertPhrase(code, phrase);
  TableResetStatus();
  return KEYRESULT_CLEAN;
}

KeyResult StartAddPhrase() {
  if (HistoryLength() < 2 || Table().pRules.empty()) return KEYRESULT_DO_NOTHING;
  tableMode = kAddPhrase;
  bIsDoInputOnly = true;
  iTableNewPhraseHZCount = 2;
  ShowTip(messageUp, "左/右键增加/减少，ENTER确定，ESC取消");
  return ShowNewPhrase();
}

KeyResult ShowReadings() {
  if (!bPYBaseDictLoaded) LoadPYBaseDict();
  if (gbk::Count(strStringGet) != 1) return KEYRESULT_DO_NOTHING;
  strCodeInput.clear();
  std::string readings = PYGetPYByHZ(strStringGet);
  messageUp = {{strStringGet, kInput}};
  messageDown = {{"读音：", kCode}, {readings.empty() ? "无法查到该字读音" : readings, kTip}};
  return KEYRESULT_SHOW_MESSAGE;
}

// ---- All other keys

KeyResult SelectKey(int slot) {
  if (bIsInLegend) return ChooseFollowing(slot);
  if (iCandWordCount == 0) return KEYRESULT_TO_PROCESS;
  if (slot >= iCandWordCount) return KEYRESULT_DO_NOTHING;
  if (tableMode == kTyping) return Choose(slot);
  if (tableMode == kDelPhrase) TableDelPhraseByIndex(slot + 1);
  if (tableMode == kAdjustOrder) TableAdjustOrderByIndex(slot + 1);
  TableResetStatus();
  return TableGetCandWords(kNewSearch);
}

KeyResult AskForKey(TableMode mode, const char* question) {
  bool tooFew = mode == kAdjustOrder ? iCurrentCandPage == 0 && iCandWordCount < 2 : iCandWordCount == 0;
  if (bIsInLegend || tooFew) return KEYRESULT_DO_NOTHING;
  tableMode = mode;
  bIsDoInputOnly = true;
  ShowTip(messageUp, question);
  return KEYRESULT_SHOW_MESSAGE;
}

KeyResult DropLastKey() {
  if (strCodeInput.empty()) {
    bIsInLegend = false;
    return KEYRESULT_PASS_CLEAN;
  }
  strCodeInput.pop_back();
  if (strCodeInput.empty()) return KEYRESULT_CLEAN;
  if (!IsPinyinLookup() || strCodeInput.size() > 1) return TableGetCandWords(kNewSearch);
  tableCandWord.Clear();
  return KEYRESULT_SHOW_LAST;
}

KeyResult ChooseFirst() {
  if (bIsInLegend) return ChooseFollowing(0);
  if (IsPinyinLookup() && strCodeInput.size() == 1) {
    messageDown.clear();
    return KEYRESULT_COMMIT_WORD;
  }
  if (iCandWordCount > 0) return Choose(0);
  strCodeInput.clear();
  return KEYRESULT_CLEAN;
}

KeyResult OtherKey(int key) {
  if (IsHotKey(key, hkTableAddPhrase)) return StartAddPhrase();
  if (IsHotKey(key, hkGetPY)) return ShowReadings();
  if (strCodeInput.empty() && !bIsInLegend) return key == kBackspace ? DropLastKey() : KEYRESULT_TO_PROCESS;
  if (key == kEscape) {
    if (tableMode == kTyping) return KEYRESULT_CLEAN;
    TableResetStatus();
    return KEYRESULT_SHOW_CANDWORDS;
  }
  if (IsOneOf(key, Table().szSelectKeys)) return SelectKey(int(Table().szSelectKeys.find(char(key))));
  if (tableMode != kTyping) return KEYRESULT_DO_NOTHING;
  if (IsHotKey(key, hkTableAdjustOrder)) return AskForKey(kAdjustOrder, "选择需要提前的词组序号，ESC取消");
  if (IsHotKey(key, hkTableDelPhrase)) return AskForKey(kDelPhrase, "选择需要删除的词组序号，ESC取消");
  if (key == kBackspace || key == kCtrlH) return DropLastKey();
  return key == kSpace ? ChooseFirst() : KEYRESULT_TO_PROCESS;
}

// A tip about a phrase goes with the next key, except a lone Shift or Ctrl.
bool EndTip(int key, KeyResult& result) {
  if (!bTablePhraseTips || (key >= 9225 && key <= 9228)) return false;
  bTablePhraseTips = false;
  std::string phrase = messageUp.size() > 1 ? messageUp[1].text : "";
  ResetInputWindow();
  if (key != kCtrlDelete) return false;
  TableDelPhraseByHZ(phrase);
  result = KEYRESULT_PASS_CLEAN;
  return true;
}

}  // namespace

void TableResetStatus() {
  tableMode = kTyping;
  bIsDoInputOnly = false;
}

void TableInit() {
  bSP = false;
  PYBaseOrder = baseOrder;
  strPYAuto.clear();
}

KeyResult DoTableInput(int key) {
  if (!bTableDictLoaded && !LoadTableDict()) return KEYRESULT_TO_PROCESS;
  KeyResult result;
  if (EndTip(key, result)) return result;
  if (IsTypingKey(key)) {
    result = TypeKey(char(key));
  } else {
    result = tableMode == kAddPhrase ? AddPhraseKey(key) : OtherKey(key);
  }
  if (bIsInLegend || tableMode != kTyping || result == KEYRESULT_SHOW_MESSAGE) return result;
  messageUp.clear();
  if (!strCodeInput.empty()) messageUp = {{strCodeInput, kInput}};
  return result;
}

}  // namespace ktv::py
