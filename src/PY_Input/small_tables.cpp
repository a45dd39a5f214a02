#include "PY_Input/small_tables.h"

#include <algorithm>
#include <vector>

#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

struct Punctuation {
  char key;
  std::vector<std::string> forms;
  size_t next = 0;
};
std::vector<Punctuation> chnPunc;

struct QuickPhrase {
  std::string code, phrase;
};
std::vector<QuickPhrase> quickPhrases;
std::vector<const QuickPhrase*> quickPhraseCandWords;

std::vector<std::string> AutoEng;

constexpr std::string_view vkTable = "`1234567890-=qwertyuiop[]\\asdfghjkl;'zxcvbnm,./";
constexpr std::string_view strCharTable =
    "`~1!2@3#4$5%6^7&8*9(0)-_=+[{]}\\|;:'\",<.>/?";  // plain and with Shift

struct SymbolMap {
  std::string name;
  std::string plain[vkTable.size()], shifted[vkTable.size()];
};
std::vector<SymbolMap> vks;
constexpr size_t iCurrentVK = 0;

char MyToUpper(char key) {
  for (size_t i = 0; i < strCharTable.size(); i += 2) {
    if (strCharTable[i] == key) return strCharTable[i + 1];
  }
  return key >= 'a' && key <= 'z' ? char(key - 32) : key;
}

Punctuation* FindPunc(int key) {
  auto found =
      std::find_if(chnPunc.begin(), chnPunc.end(), [&](const Punctuation& p) { return p.key == key; });
  return found == chnPunc.end() ? nullptr : &*found;
}

void ReadMapLine(std::string_view line) {
  if (line == "[VK]") {
    constexpr size_t kMostMaps = 50;
    if (vks.size() < kMostMaps) vks.emplace_back();
    return;
  }
  if (vks.empty()) return;
  if (line.starts_with("NAME=")) {
    vks.back().name = gbk::Cut(line.substr(5), 12);
    return;
  }
  size_t key = vkTable.find(line[0] >= 'A' && line[0] <= 'Z' ? char(line[0] + 32) : line[0]);
  if (key == vkTable.npos || line.size() < 2) return;
  line.remove_prefix(2);
  vks.back().plain[key] = gbk::Cut(NextWord(line), 2);
  vks.back().shifted[key] = gbk::Cut(NextWord(line), 2);
}

}  // namespace

bool LoadPuncDict() {
  chnPunc.clear();
  std::string content;
  if (!ReadEngineFile("punc.mb", content)) return false;
  std::string_view line;
  for (std::string_view rest = content; NextLine(rest, line);) {
    std::string_view key = NextWord(line);
    if (key.empty()) continue;
    line = {key.data() + 1,
            size_t(line.data() + line.size() - key.data() - 1)};  // no blank need follow the key
    Punctuation punctuation = {key[0], {}};
    for (std::string_view form; punctuation.forms.size() < 2 && !(form = NextWord(line)).empty();) {
      punctuation.forms.emplace_back(gbk::Cut(form, 4));
    }
    if (!punctuation.forms.empty()) chnPunc.push_back(std::move(punctuation));
  }
  return true;
}

bool HasPunc(int key) { return FindPunc(key) != nullptr; }

bool GetPunc(int key, std::string& form) {
  Punctuation* punctuation = FindPunc(key);
  if (!punctuation) return false;
  form = punctuation->forms[punctuation->next];
  punctuation->next = (punctuation->next + 1) % punctuation->forms.size();
  return true;
}

void LoadQuickPhrase() {
  quickPhraseCandWords.clear();
  quickPhrases.clear();
  std::string content;
  ReadEngineFile("QuickPhrase.mb", content);
  std::string_view rest = content;
  while (true) {
    std::string_view code = NextWord(rest), phrase = NextWord(rest);
    if (phrase.empty()) break;
    quickPhrases.push_back({std::string(gbk::Cut(code, 10)), std::string(gbk::Cut(phrase, 40))});
  }
}

KeyResult QuickPhraseGetCandWords() {
  quickPhraseCandWords.clear();
  if (quickPhrases.empty()) return KEYRESULT_SHOW_MESSAGE;
  iCandWordCount = iCurrentCandPage = iCandPageCount = 0;
  constexpr size_t kMostMatches = 10;
  for (const QuickPhrase& phrase : quickPhrases) {
    if (phrase.code.starts_with(strCodeInput)) quickPhraseCandWords.push_back(&phrase);
    if (quickPhraseCandWords.size() == kMostMatches) break;
  }
  if (quickPhraseCandWords.empty()) return KEYRESULT_SHOW_MESSAGE;
  iCandWordCount = int(quickPhraseCandWords.size());
  messageDown.clear();
  for (const QuickPhrase* phrase : quickPhraseCandWords) {
    bool first = phrase == quickPhraseCandWords.front(), last = phrase == quickPhraseCandWords.back();
    messageDown.push_back({CandidateLabel(int(messageDown.size() / 3), false), kIndex});
    messageDown.push_back({phrase->phrase, first ? kFirstCandidate : kOther});
    messageDown.push_back({phrase->code.substr(strCodeInput.size()) + (last ? "" : " "), kCode});
  }
  return KEYRESULT_SHOW_CANDWORDS;
}

KeyResult QuickPhraseDoInput(int key) {
  int slot = key == kSpace ? 0 : SlotOfDigit(key);
  if (slot < 0 || iCandWordCount == 0) return KEYRESULT_TO_PROCESS;
  if (size_t(slot) >= quickPhraseCandWords.size()) return KEYRESULT_DO_NOTHING;
  strStringGet = quickPhraseCandWords[size_t(slot)]->phrase;
  messageDown.clear();
  return KEYRESULT_COMMIT_WORD;
}

void LoadAutoEng() {
  AutoEng.clear();
  std::string content;
  ReadEngineFile("AutoEng.dat", content);
  std::string_view rest = content;
  for (std::string_view word; !(word = NextWord(rest)).empty();) AutoEng.emplace_back(gbk::Cut(word, 10));
}

bool SwitchToEng(std::string_view text) {
  return std::find(AutoEng.begin(), AutoEng.end(), text) != AutoEng.end();
}

void LoadVKMapFile() {
  vks.clear();
  std::string content;
  ReadEngineFile("vk.conf", content);
  std::string_view line;
  for (std::string_view rest = content; NextLine(rest, line);) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    if (!line.empty() && line[0] != '#') ReadMapLine(line);
  }
}

std::string VKGetSymbol(char key) {
  if (vks.empty()) return {};
  for (size_t i = 0; i < vkTable.size(); ++i) {
    if (key == MyToUpper(vkTable[i])) return vks[iCurrentVK].shifted[i];
    if (key == vkTable[i]) return vks[iCurrentVK].plain[i];
  }
  return {};
}

KeyResult DoVKInput(int key) {
  std::string symbol = key > 0 && key < 128 ? VKGetSymbol(char(key)) : "";
  if (symbol.empty()) return KEYRESULT_TO_PROCESS;
  strStringGet = symbol;
  return KEYRESULT_COMMIT_WORD;
}

}  // namespace ktv::py
