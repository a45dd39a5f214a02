// The code-table input method: short key codes stand for characters and phrases, as a table of the venue
// tells. It is in use only when "config" switches pinyin off.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "PY_Input/dictionary.h"
#include "PY_Input/engine.h"
#include "PY_Input/pages.h"

namespace ktv::py {

// How the code of a phrase is made: for each place of it a character of the phrase and a key of that one's
// code.
struct RuleItem {
  uint8_t bFromStart, nCharPos, nKeyPos;  // positions count from 1
};
struct PhraseRule {
  uint8_t bAtLeast, nChars;  // for phrases of at least, or of exactly, nChars characters
  std::vector<RuleItem> items;
};

struct TableDefinition {
  // From "tables.conf"
  std::string szName, szDictFile, szSymbolFile, szSymbolCode, pStopKeys, szSelectKeys = "1234567890";
  char chWildcard = 0, chPinyinKey = 0;
  int nOrderMode = 0;         // 0 as in the dictionary, 1 the last used first, 2 the most used first
  int nAutoCommit = -1;       // keys after which a single candidate is committed; 0 never, -1 a whole code
  int nAutoCommitEmpty = -1;  // keys after which a code without candidates commits what there was before
  int bPinyinOn = 0, bWildcardOn = 0, bExactOnly = 0, bAutoPhraseOn = 1, bPhraseInAuto = 1, bShowCode = 1;
  int nAutoPhraseLen = 4, nPromoteAfter = 0;  // picks after which an automatic phrase joins the dictionary
  // From its dictionary
  std::string pKeyChars, pIgnoreChars;
  size_t nCodeLen = 0, nPinyinCodeLen = 0;
  std::vector<PhraseRule> pRules;
  bool bHasPinyinRecords = false;

  int nIMSlot = -1;  // place among the input methods
};

struct TableRecord : Offered {
  std::string pCode, pText;
  uint32_t nHits = 0, nStamp = 0;
  bool bPinyinCode = false;  // the code is a pinyin spelling
};

struct AutoPhrase : Offered {  // made of what was typed before
  std::string pText, pCode;
  int nPicks = 0;
};

using RecordList = std::vector<std::unique_ptr<TableRecord>>;

inline std::vector<TableDefinition> table;
inline int iTableIMIndex = 0;                    // the table whose dictionary is loaded
inline RecordList records;                       // in the order of their codes
inline std::vector<TableRecord*> tableSingleHZ;  // by CalHZIndex: the record with a character's longest code
inline std::vector<AutoPhrase> autoPhrase;
inline size_t insertPoint = 0;       // the automatic phrase that a new one replaces once there are too many
inline std::vector<std::string> fh;  // symbols
inline uint32_t iTableIndex = 0;     // the highest use stamp
inline int iTableChanged = 0;
inline bool bTableDictLoaded = false;

inline TableDefinition& Table() { return table[size_t(iTableIMIndex)]; }

// code_table_files.cpp
void LoadTableInfo();
bool LoadTableDict();
void SaveTableDict();
void FreeTableIM();

// code_table_candidates.cpp
struct TableCandidate {
  std::string text;
  Offered* item = nullptr;
  TableRecord* record = nullptr;  // neither of these two: a word of the pinyin dictionary
  AutoPhrase* phrase = nullptr;
};
inline Pages<TableCandidate> tableCandWord = {{}, {}, iCandWordCount, iCurrentCandPage, iCandPageCount};

KeyResult TableGetCandWords(int mode);
bool TableGetCandWord(int slot, std::string& word);
KeyResult TableGetLegendCandWords(int mode);
bool TableGetLegendCandWord(int slot, std::string& word);
void TableUpdateHitFrequency(TableRecord& record);
bool IsPinyinLookup();                                  // the typed code asks the pinyin dictionary
TableRecord* RecordOfCharacter(std::string_view text);  // of its first character, or null

// code_table_edit.cpp
bool TableHasPhrase(std::string_view code, std::string_view text);
void TableInsertPhrase(std::string_view code, std::string_view text);
TableRecord* TableFindPhrase(std::string_view text);
void TableDelPhrase(TableRecord* record);
void TableDelPhraseByIndex(int n);
void TableDelPhraseByHZ(std::string_view text);
void TableAdjustOrderByIndex(int n);
bool TableCreatePhraseCode(std::string_view text, std::string& code);
std::string LastCharacters(size_t count);
size_t HistoryLength();
void UpdateHZLastInput(std::string_view text);
int TablePhraseTips();

// code_table_keys.cpp
void TableInit();
void TableResetStatus();
KeyResult DoTableInput(int key);
inline bool bTablePhraseTips = false;  // a tip about a phrase is on show
inline int PYBaseOrder = 0;            // the pinyin method's order, given back when this one ends

}  // namespace ktv::py
