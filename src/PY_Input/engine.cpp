// The dispatcher: decides for each key whether the input method, an English text, a page key or a hot key
// takes it.

#include "PY_Input/engine.h"

#include <atomic>
#include <cstdlib>
#include <utility>

#include "PY_Input/candidates.h"
#include "PY_Input/code_table.h"
#include "PY_Input/config.h"
#include "PY_Input/pinyin.h"
#include "PY_Input/small_tables.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv {

namespace py {

namespace {

std::atomic<bool> ready = false;

bool bLastIsNumber;       // the last key was a digit that nobody took
char cLastIsAutoConvert;  // a . , or : that stayed ASCII after it

IMRecord* Method() { return size_t(iIMIndex) < im.size() ? &im[size_t(iIMIndex)] : nullptr; }

bool IsPrintable(int key) { return key >= 32 && key < 127; }
bool IsDigit(int key) { return key >= '0' && key <= '9'; }

// ---- Switches

int ResetLines() {
  ResetInput();
  ResetInputWindow();
  return 0;
}

KeyResult Flip(int32_t& option, KeyResult result) {
  option = !option;
  SaveProfile();
  return result;
}

KeyResult ChangeCorner() {
  ResetLines();
  Flip(bCorner, KEYRESULT_DO_NOTHING);
  SwitchIM(iIMIndex);
  return KEYRESULT_DO_NOTHING;
}
KeyResult ChangePunc() { return Flip(bChnPunc, KEYRESULT_DO_NOTHING); }
KeyResult ChangeGBK() { return ResetLines(), Flip(bUseGBK, KEYRESULT_CLEAN); }
KeyResult ChangeGBKT() { return ResetLines(), Flip(bUseGBKT, KEYRESULT_CLEAN); }
KeyResult ChangeLegend() { return ResetLines(), Flip(bUseLegend, KEYRESULT_CLEAN); }
KeyResult ChangeTrack() { return Flip(bTrackCursor, KEYRESULT_DO_NOTHING); }
KeyResult HideMainWindow() {
  bMainWindow_Hiden = !bMainWindow_Hiden;
  return KEYRESULT_DO_NOTHING;
}
KeyResult SaveAll() {
  SaveIM();
  ShowTip(messageDown, "词库已保存");
  return KEYRESULT_SHOW_MESSAGE;
}

struct HotKey {
  const HotKeyPair& keys;
  KeyResult (*run)();
};
const HotKey kHotKeys[] = {
    {hkCorner, ChangeCorner},           {hkPunc, ChangePunc},   {hkGBK, ChangeGBK},
    {hkLegend, ChangeLegend},           {hkTrack, ChangeTrack}, {hkGBT, ChangeGBKT},
    {hkHideMainWindow, HideMainWindow}, {hkSaveAll, SaveAll},
};

// ---- English text

bool QuickPhraseMode() { return iInCap == kAfterSemicolon && semicolonToDo == 2; }

KeyResult ShowEnglish() { return QuickPhraseMode() ? QuickPhraseGetCandWords() : KEYRESULT_SHOW_MESSAGE; }

KeyResult TypeEnglish(int key) {
  if (IsPrintable(key)) {
    if (strCodeInput.size() >= kMaxInput) return KEYRESULT_DO_NOTHING;
    if (key == ';' && iInCap == kAfterSemicolon && strCodeInput.empty()) return KEYRESULT_SHOW_MESSAGE;
    strCodeInput += char(key);
    return ShowEnglish();
  }
  if (key != kBackspace && key != kCtrlH) return KEYRESULT_TO_PROCESS;
  if (!strCodeInput.empty()) strCodeInput.pop_back();
  return strCodeInput.empty() ? KEYRESULT_CLEAN : ShowEnglish();
}

KeyResult EnglishKey(int key) {
  if (key == kSpace && strCodeInput.empty()) {
    strStringGet = "；";
    ResetInputWindow();
    iInCap = kNoEnglish;
    return KEYRESULT_COMMIT_CONVERT;
  }
  KeyResult result = TypeEnglish(key);
  iCursorPos = int32_t(strCodeInput.size());
  const char* tip = strCodeInput.empty() ? "空格输入；Enter输入;" : "按 Enter 输入英文";
  messageUp.clear();
  if (iInCap == kAfterSemicolon) {
    ShowTip(messageUp, semicolonToDo == 1 ? "英文输入 " : "自定义输入 ");
    iCursorPos += int32_t(messageUp[0].text.size());
  }
  if (!strCodeInput.empty()) messageUp.push_back({strCodeInput, kInput});
  if (result != KEYRESULT_SHOW_CANDWORDS) ShowTip(messageDown, tip);
  return result;
}

// ---- Keys that the input method left

std::string FirstCandidate() {
  std::string word;
  if (!bIsInLegend && Method()) Method()->GetCandWord(0, word);
  return word;
}

// A capital letter begins English text; the words on show give their first one before.
void StartAfterCapital() {
  iInCap = kAfterCapital;
  if (iCandWordCount == 0 || bIsInLegend) return;
  std::string word = FirstCandidate();
  iCandWordCount = 0;
  if (word.empty()) return;
  strStringGet = word;
  strCodeInput.clear();
}

KeyResult TurnPage(int key, int mode) {
  bool typing = !strCodeInput.empty() || bIsInLegend;
  KeyResult result = Method() ? Method()->GetCandWords(mode) : KEYRESULT_TO_PROCESS;
  // On a single page "-" and "=" turn nothing, and must not commit its first word with the sign behind it.
  return result == KEYRESULT_TO_PROCESS && typing && !HasPunc(key) ? KEYRESULT_DO_NOTHING : result;
}

KeyResult StartEnglishOrTurnPage(int& key) {
  if (iInCap == kNoEnglish && key >= 'A' && key <= 'Z' && bEngAfterCap) {
    StartAfterCapital();
  } else if (key == ';' && semicolonToDo && strCodeInput.empty()) {
    if (iInCap == kAfterSemicolon) {
      key = kSpace;
    } else {
      iInCap = kAfterSemicolon;
    }
  } else if (iInCap == kNoEnglish) {
    if (IsHotKey(key, hkPrevPage)) return TurnPage(key, kPreviousPage);
    if (IsHotKey(key, hkNextPage)) return TurnPage(key, kNextPage);
  }
  return KEYRESULT_TO_PROCESS;
}

KeyResult CommitWithFirstCandidate(std::string sign, KeyResult result) {
  strStringGet = FirstCandidate() + sign;
  ResetInputWindow();
  return result;
}

KeyResult PunctuationKey(int key) {
  if (bLastIsNumber && bEngPuncAfterNumber && iCandWordCount == 0 &&
      (key == '.' || key == ',' || key == ':')) {
    cLastIsAutoConvert = char(key);
    bLastIsNumber = false;
    return KEYRESULT_TO_PROCESS;
  }
  char keptSign = std::exchange(cLastIsAutoConvert, 0);
  if (!bChnPunc) return KEYRESULT_TO_PROCESS;
  std::string form;
  if (GetPunc(key, form)) return CommitWithFirstCandidate(form, KEYRESULT_COMMIT);
  if (key == kBackspace && keptSign) return KEYRESULT_DO_NOTHING;
  if (IsDigit(key)) bLastIsNumber = true;
  if (IsDigit(key) || !IsPrintable(key)) return KEYRESULT_TO_PROCESS;
  bLastIsNumber = false;
  if (key == kSpace) return KEYRESULT_PASS_CLEAN;
  return CommitWithFirstCandidate(std::string(1, char(key)), KEYRESULT_COMMIT_CONVERT);
}

KeyResult ReloadEngine() {
  LoadConfig(false);
  SetIM();
  LoadQuickPhrase();
  LoadAutoEng();
  LoadPuncDict();
  SwitchIM(-2);
  return KEYRESULT_DO_NOTHING;
}

KeyResult EnterKey() {
  bool english = iInCap != kNoEnglish;
  if (!english && strCodeInput.empty()) return KEYRESULT_PASS;
  if (!english && enterToDo == 0) return KEYRESULT_DO_NOTHING;
  if (!english && enterToDo == 1) return KEYRESULT_CLEAN;
  if (!english && enterToDo != 2) return KEYRESULT_TO_PROCESS;
  strStringGet = strCodeInput.empty() ? ";" : strCodeInput;
  ResetInputWindow();
  iInCap = kNoEnglish;
  return english ? KEYRESULT_COMMIT : KEYRESULT_COMMIT_CONVERT;
}

KeyResult ControlKey(int key) {
  if (key == kEscape) {
    return !strCodeInput.empty() || iInCap != kNoEnglish || bIsInLegend ? KEYRESULT_CLEAN : KEYRESULT_PASS;
  }
  if (key == kReloadEngine) return ReloadEngine();
  if (key == kEnter) return EnterKey();
  return IsPrintable(key) ? KEYRESULT_PASS_CLEAN : KEYRESULT_PASS;
}

// ---- The way of a key

KeyResult MethodKey(int key) {
  if (!Method()) return KEYRESULT_TO_PROCESS;
  KeyResult result = Method()->DoInput(key);
  bool isPinyin = Method()->name.find(strNameOfPinyin) != std::string::npos;
  if (!isPinyin) iCursorPos = int32_t(strCodeInput.size());
  std::string typed = strCodeInput;
  if (result == KEYRESULT_TO_PROCESS && IsPrintable(key)) typed += char(key);
  if (!SwitchToEng(typed)) return result;
  iInCap = kKnownWord;
  if (result != KEYRESULT_TO_PROCESS && !strCodeInput.empty())
    strCodeInput.pop_back();  // typed again as English
  return KEYRESULT_TO_PROCESS;
}

KeyResult Decide(int key) {
  if (bVK) return DoVKInput(key);
  if (key == 301 || key == 305) return KEYRESULT_TO_PROCESS;
  if (bCorner && IsPrintable(key)) {
    strStringGet = key == kSpace ? "\xA1\xA1" : std::string{'\xA3', char(key + 128)};
    return KEYRESULT_COMMIT_WORD;
  }
  KeyResult result = KEYRESULT_TO_PROCESS;
  if (iInCap == kNoEnglish) {
    result = MethodKey(key);
  } else if (QuickPhraseMode() && !bIsInLegend) {
    result = QuickPhraseDoInput(key);
  }
  if (key != kBackspace) cLastIsAutoConvert = 0;
  if (result == KEYRESULT_TO_PROCESS && !bIsDoInputOnly) result = StartEnglishOrTurnPage(key);
  if (result == KEYRESULT_TO_PROCESS && iInCap != kNoEnglish) result = EnglishKey(key);
  if (result == KEYRESULT_TO_PROCESS && iInCap == kNoEnglish) result = PunctuationKey(key);
  return result == KEYRESULT_TO_PROCESS ? ControlKey(key) : result;
}

void ConvertPunc() {
  std::string converted, form;
  for (std::string_view rest = strStringGet; !rest.empty();) {
    std::string_view character = gbk::Next(rest);
    bool has = character.size() == 1 && GetPunc(character[0], form);
    converted += has ? std::string_view(form) : character;
  }
  strStringGet = gbk::Cut(converted, kMaxInput);
}

void DoPhraseTips() {
  if (bPhraseTips && Method() && Method()->PhraseTips && !bVK)
    lastIsSingleHZ = Method()->PhraseTips() ? -1 : 0;
}

void Act(KeyResult result) {
  switch (result) {
    case KEYRESULT_PASS_CLEAN:
    case KEYRESULT_CLEAN:
      ResetLines();
      break;
    case KEYRESULT_SHOW_LAST:
      messageUp = {{strCodeInput.substr(0, 1), kInput}};
      ShowTip(messageDown, strStringGet);
      break;
    case KEYRESULT_COMMIT_CONVERT:
      if (bChnPunc && bConvertPunc) ConvertPunc();
      [[fallthrough]];
    case KEYRESULT_COMMIT:
      ResetInput();
      bLastIsNumber = false;
      lastIsSingleHZ = 0;
      break;
    case KEYRESULT_COMMIT_LEGEND:
      bLastIsNumber = false;
      if (iLegendCandWordCount > 0) {
        strCodeInput.clear();
      } else {
        ResetInput();
      }
      break;
    case KEYRESULT_COMMIT_WORD:
      bLastIsNumber = false;
      DoPhraseTips();
      ResetInput();
      lastIsSingleHZ = 0;
      break;
    case KEYRESULT_COMMIT_KEEP:
      bLastIsNumber = false;
      lastIsSingleHZ = 0;
      break;
    default:
      break;
  }
}

// The candidates that the lower line shows, as the keyboards hold them.
int GiveCandidates(void*& list, int32_t& page, int32_t& lastPage) {
  page = iCurrentCandPage;
  lastPage = iCandPageCount;
  size_t count = messageDown.size() / 2;
  if (count == 0) return 0;
  auto* texts = static_cast<CandidateText*>(calloc(count, sizeof(CandidateText)));
  if (!texts) return 0;
  for (size_t i = 0; i < count; ++i) gbk::Copy(texts[i], messageDown[2 * i + 1].text);
  list = texts;
  return int(count);
}

}  // namespace

std::string CandidateLabel(int slot, bool withPoint) {
  std::string label(1, slot == 9 ? '0' : char('1' + slot));
  return withPoint ? label + "." : label;
}

int SlotOfDigit(int key) { return key == '0' ? 9 : IsDigit(key) ? key - '1' : -1; }

void ResetInputWindow() {
  messageUp.clear();
  messageDown.clear();
}

void ResetInput() {
  iCandPageCount = iCurrentCandPage = iCandWordCount = 0;
  iLegendCandWordCount = iCurrentLegendCandPage = iLegendCandPageCount = 0;
  iCursorPos = 0;
  strCodeInput.clear();
  bIsDoInputOnly = bIsInLegend = false;
  iInCap = kNoEnglish;
  if (Method() && Method()->ResetStatus) Method()->ResetStatus();
}

void SetIM() {
  im.clear();
  if (bUseTable) LoadTableInfo();
  bool hasTable = bUseTable && !table.empty();
  if (bUsePinyin || (!bUseSP && !hasTable)) {
    im.push_back({strNameOfPinyin, ResetPYStatus, DoPYInput, PYGetCandWords, PYGetCandWord,
                  PYGetLegendCandWord, nullptr, PYInit, nullptr});
  }
  if (hasTable) {
    table[0].nIMSlot = int(im.size());
    im.push_back({table[0].szName, TableResetStatus, DoTableInput, TableGetCandWords, TableGetCandWord,
                  TableGetLegendCandWord, TablePhraseTips, TableInit, FreeTableIM});
  }
  for (IMRecord& method : im) method.name = gbk::Cut(method.name, 15);
  SwitchIM(iIMIndex);
}

void SwitchIM(int index) {
  constexpr int kNext = -1, kReload = -2;
  if (im.empty() || (index != kReload && bVK)) return;
  int last = int(im.size()) - 1;
  int previous = std::min(iIMIndex, last);
  if (index == kNext) {
    iIMIndex = iIMIndex >= last ? 0 : iIMIndex + 1;
  } else if (index > last) {
    iIMIndex = last;
  }
  if (index != kReload) {
    if (im[size_t(previous)].Destroy) im[size_t(previous)].Destroy();
    if (Method() && Method()->Init) Method()->Init();
  }
  ResetInput();
  SaveProfile();
}

void SaveIM() {
  if (iTableChanged) SaveTableDict();
  if (iNewPYPhraseCount) SavePYUserPhrase();
  if (iOrderCount) SavePYIndex();
  if (iNewFreqCount) SavePYFreq();
}

}  // namespace py

using namespace py;

bool IsInputReady() { return ready; }

int ProcessKey(int key, int state, int count) {
  if (!ready) return 0;
  int code = GetKey(uint8_t(key), state, count);
  if (code == 0) return 0;
  bool isSelectKey = state == 0 && !bVK && (uint8_t(key) == i2ndSelectKey || uint8_t(key) == i3rdSelectKey);
  if (uint8_t(key) == switchKey || IsHotKey(code, hkTrigger) || isSelectKey) return KEYRESULT_DO_NOTHING;

  KeyResult result = Decide(code);
  if (result == KEYRESULT_TO_PROCESS || result == KEYRESULT_PASS) {
    for (const HotKey& hotKey : kHotKeys) {
      if (!IsHotKey(code, hotKey.keys)) continue;
      result = hotKey.run();
      break;
    }
  }
  Act(result);
  return result;
}

int GetPYData(const char* text, void*& list, int32_t& page, int32_t& lastPage) {
  free(list);
  list = nullptr;
  page = lastPage = 0;
  if (!ready) return 0;
  for (const char* key = text; *key; ++key) ProcessKey(uint8_t(*key), 0, 1);
  if (*text) return GiveCandidates(list, page, lastPage);
  page = iCurrentCandPage;
  lastPage = iCandPageCount;
  return 0;
}

int GetPYDeleteData(void*& list, int32_t& page, int32_t& lastPage) {
  list = nullptr;
  page = lastPage = 0;
  if (!ready) return 0;
  ProcessKey(kBackspace, 0, 1);
  return GiveCandidates(list, page, lastPage);
}

int GetPYInMindData(int n, void*& list, int32_t& a, int32_t& b) {
  a = b = 0;
  ProcessKey('0' + n, 0, 1);
  int32_t page, lastPage;
  return ready && !strStringGet.empty() ? GiveCandidates(list, page, lastPage) : 0;
}

char* GetPYTempStr(char* buffer, size_t size) {
  std::string text(buffer, strnlen(buffer, size));
  for (size_t i = 0; ready && i < messageUp.size(); ++i) text += messageUp[i].text;
  gbk::Copy(buffer, size, text);
  return buffer;
}

int GetPYFinalString(char* buffer, size_t size) {
  if (!ready || strStringGet.empty()) return 0;
  gbk::Copy(buffer, size, strStringGet);
  strStringGet.clear();
  return 1;
}

int SetMaxCandWord(int n) {
  if (!ready) return 0;
  return iMaxCandWord = std::clamp(n, 1, 10);
}

int main_PY() {
  LoadConfig(true);
  LoadPuncDict();
  LoadQuickPhrase();
  LoadAutoEng();
  LoadVKMapFile();
  SetIM();
  if (!bPYBaseDictLoaded) LoadPYBaseDict();
  if (!bPYOtherDictLoaded) LoadPYOtherDict();
  ready = true;
  return 0;
}

}  // namespace ktv
