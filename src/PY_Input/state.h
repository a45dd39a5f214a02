// What the parts of the input engine share: its options, the input being typed, and the two lines it shows.
// After the start only the message thread touches any of it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "PY_Input/engine.h"
#include "PY_Input/keys.h"

namespace ktv::py {

inline std::string respath = "/home/data/";  // the folder of all the engine's files

// ---- Options (config.cpp reads them)
inline int32_t bChnPunc = 1;             // ASCII punctuation becomes Chinese
inline int32_t bConvertPunc = 1;         // in committed English text too
inline int32_t bEngPuncAfterNumber = 1;  // . , and : right after a digit stay as they are
inline int32_t bEngAfterCap = 1;         // a capital letter starts English text
inline int32_t semicolonToDo = 2;  // ; with nothing typed starts: 0 nothing, 1 English text, 2 a quick phrase
inline int32_t enterToDo = 2;      // Enter: 0 nothing, 1 clears, 2 commits the letters as typed
inline int32_t bPhraseTips = 1, bUseLegend = 1;
inline int32_t bDisablePagingInLegend = 1;  // words that may follow: one page only
inline int32_t bPointAfterNumber = 1;       // labels read "1." in place of "1"
inline int32_t bUsePinyin = 1, bUseSP = 1, bUseQW = 1, bUseTable = 1;
inline int32_t bCorner = 0;  // full-width characters
inline int32_t bUseGBK = 0, bUseGBKT = 0, bLocked = 0, bTrackCursor = 1, bCompactMainWindow = 0;
inline int32_t bMainWindow_Hiden = 0, bDoubleSwitchKey = 0, bVK = 0;
inline int32_t bFullPY = 0;  // a lone initial does not stand for all its syllables
inline int32_t bPYCreateAuto = 1, bPYSaveAutoAsPhrase = 0;
inline int32_t baseOrder = 2,
               freqOrder = 0;         // 0 as in the dictionary, 1 the last used first, 2 the most used first
inline char cPYYCDZ[2] = {'[', ']'};  // take the first or the second character of a phrase
inline std::string strNameOfPinyin = "智能拼音", strNameOfShuangpin = "智能双拼", strNameOfQuwei = "区位";

inline uint8_t switchKey = '%', i2ndSelectKey = '%', i3rdSelectKey = '>';
inline HotKeyPair hkTrigger = {{1032}}, hkCorner = {{2032}}, hkPunc = {{3032}}, hkGBK = {{1077}},
                  hkLegend = {{1076}}, hkTrack = {{1075}}, hkGBT = {{5070}}, hkHideMainWindow = {{5072}},
                  hkSaveAll = {{5083}}, hkVK = {{5075}}, hkPrevPage = {{','}}, hkNextPage = {{'.'}},
                  hkPYAddFreq = {{1056}}, hkPYDelFreq = {{1055}}, hkPYDelUserPhr = {{kCtrlDelete}},
                  hkGetPY = {{5069}}, hkTableAddPhrase = {{1056}}, hkTableAdjustOrder = {{1054}},
                  hkTableDelPhrase = {{1055}};

// ---- The input
constexpr size_t kMaxInput = 300;
inline std::string strCodeInput;  // the keys typed so far
inline std::string strStringGet;  // what the last key committed, until GetPYFinalString takes it
inline int32_t iCursorPos = 0;
inline int32_t iMaxCandWord = 5;
inline int32_t iCandWordCount = 0, iCurrentCandPage = 0,
               iCandPageCount = 0;  // iCandPageCount: the last page known
inline int32_t iLegendCandWordCount = 0, iCurrentLegendCandPage = 0, iLegendCandPageCount = 0;
inline bool bIsInLegend = false;     // words that may follow the committed one are on show
inline bool bIsDoInputOnly = false;  // the input method alone decides about the next key
inline int lastIsSingleHZ = 0;
inline bool bSP = false;  // syllables are typed with two keys

enum EnglishMode { kNoEnglish, kAfterCapital, kAfterSemicolon, kKnownWord };
inline EnglishMode iInCap = kNoEnglish;

// ---- The lines
enum MessageKind : int32_t { kTip, kInput, kIndex, kFirstCandidate, kUserPhrase, kCode, kOther };

struct EngineMessage {
  std::string text;
  MessageKind kind;
};
using MessageLine = std::vector<EngineMessage>;
inline MessageLine messageUp;  // what is being composed
inline MessageLine
    messageDown;  // pairs of label and candidate (three a candidate for code tables), or one tip

inline void ShowTip(MessageLine& line, std::string text) { line = {{std::move(text), kTip}}; }
std::string CandidateLabel(int slot, bool withPoint = bPointAfterNumber);  // "1." to "9.", "0."
int SlotOfDigit(int key);  // '1' is 0, '0' is 9; -1 for no digit

// ---- Input methods
struct IMRecord {
  std::string name;  // at most 15 bytes
  void (*ResetStatus)();
  KeyResult (*DoInput)(int key);
  KeyResult (*GetCandWords)(int mode);
  bool (*GetCandWord)(int slot, std::string& word);  // false: nothing to commit yet
  bool (*GetLegendCandWord)(int slot, std::string& word);
  int (*PhraseTips)();
  void (*Init)();
  void (*Destroy)();
};
inline std::vector<IMRecord> im;
inline int iIMIndex = 0;

enum PageMode { kNewSearch, kNextPage, kPreviousPage };

// engine.cpp
void ResetInput();
void ResetInputWindow();
void SetIM();
void SwitchIM(int index);  // -1 the next one, -2 reload
void SaveIM();

}  // namespace ktv::py
