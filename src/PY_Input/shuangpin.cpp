#include "PY_Input/shuangpin.h"

#include <algorithm>
#include <iterator>

#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"
#include "device/gbk.h"

namespace ktv::py {

std::string strDefaultSP = "自然码";
bool bSP_UseSemicolon = false;

namespace {

struct SoundKey {
  std::string_view text;
  char key;
};

char cNonS = 'o';  // typed first for a syllable without an initial
SoundKey SPMap_S[] = {{"ch", 'i'}, {"sh", 'u'}, {"zh", 'v'}};  // all other initials are on their own letter
SoundKey SPMap_C[] = {{"ai", 'l'},  {"an", 'j'}, {"ang", 'h'}, {"ao", 'k'},   {"ei", 'z'},   {"en", 'f'},
                      {"eng", 'g'}, {"er", 'r'}, {"ia", 'w'},  {"ian", 'm'},  {"iang", 'd'}, {"iao", 'c'},
                      {"ie", 'x'},  {"in", 'n'}, {"ing", 'y'}, {"iong", 's'}, {"iu", 'q'},   {"ng", 'g'},
                      {"ong", 's'}, {"ou", 'b'}, {"ua", 'w'},  {"uai", 'y'},  {"uan", 'r'},  {"uang", 'd'},
                      {"ue", 't'},  {"ui", 'v'}, {"un", 'p'},  {"uo", 'o'},   {"ve", 't'}};

template <size_t N>
SoundKey* FindSound(SoundKey (&map)[N], std::string_view text) {
  auto found =
      std::find_if(std::begin(map), std::end(map), [&](const SoundKey& s) { return s.text == text; });
  return found == std::end(map) ? nullptr : found;
}

char LowerCase(char key) { return key >= 'A' && key <= 'Z' ? char(key + 32) : key; }

// "sh=u": the initial or final on a key; "=o": the key for no initial.
void ReadSound(std::string_view line) {
  size_t equals = line.find('=');
  if (equals == std::string_view::npos || equals + 1 >= line.size()) return;
  char key = LowerCase(line[equals + 1]);
  std::string_view text = line.substr(0, equals);
  SoundKey* sound = FindSound(SPMap_S, text);
  if (!sound) sound = FindSound(SPMap_C, text);
  if (text.empty()) {
    cNonS = key;
  } else if (sound) {
    sound->key = key;
  }
}

// "NAME=VALUE" with one blank before the value; false for another name.
bool TakeValue(std::string_view line, std::string_view name, std::string_view& value) {
  if (!line.starts_with(name)) return false;
  value = line.substr(name.size());
  if (value.starts_with(' ') || value.starts_with('\t')) value.remove_prefix(1);
  return true;
}

bool IsSyllable(std::string_view spelling) { return FindPYFAIndex(spelling, false) >= 0; }

}  // namespace

bool LoadSPData() {
  std::string content;
  if (!ReadEngineFile("sp.dat", content)) return false;
  bool active = false;
  std::string_view line, value;
  for (std::string_view rest = content; NextLine(rest, line);) {
    if (line.starts_with(' ') || line.starts_with('\t')) line.remove_prefix(1);
    if (line.empty() || line[0] == '#') continue;
    if (TakeValue(line, "默认方案=", value)) {
      strDefaultSP = gbk::Cut(value, 99);
    } else if (TakeValue(line, "方案名称=", value)) {
      active = value == strDefaultSP;
    } else if (active) {
      ReadSound(line);
    }
  }
  auto onSemicolon = [](const SoundKey& sound) { return sound.key == ';'; };
  bSP_UseSemicolon |= cNonS == ';' || std::any_of(std::begin(SPMap_S), std::end(SPMap_S), onSemicolon) ||
                      std::any_of(std::begin(SPMap_C), std::end(SPMap_C), onSemicolon);
  return true;
}

void SPInit() {
  bSP = true;
  LoadSPData();
}

std::string SP2QP(std::string_view keys) {
  std::string initial;
  if (keys[0] != cNonS) {
    auto sound =
        std::find_if(std::begin(SPMap_S), std::end(SPMap_S), [&](auto& s) { return s.key == keys[0]; });
    initial = sound == std::end(SPMap_S) ? std::string(1, keys[0]) : std::string(sound->text);
  } else if (keys.size() == 1) {
    return std::string(keys);
  }
  if (keys.size() == 1) return initial;
  for (const SoundKey& final : SPMap_C) {
    if (final.key == keys[1] && IsSyllable(initial + std::string(final.text)))
      return initial + std::string(final.text);
  }
  std::string spelling = initial + keys[1];
  return !IsSyllable(spelling) && IsSyllable(keys) ? std::string(keys) : spelling;
}

// ---- Quwei: two digits for the zone, one for the page of ten positions, one for the position on it

std::string GetQuWei(int zone, int position) {
  if (zone < 95) return {char(zone + 0xA0), char(position + 0xA0)};
  int trail = position + 0x40;
  return {char(zone + 0x49), char(trail > 0x7E ? trail + 1 : trail)};
}

bool QWGetCandWord(int slot, std::string& word) {
  if (iCandPageCount == 0) return false;
  messageDown.clear();
  int zone = Number(std::string_view(strCodeInput).substr(0, 2));
  word = GetQuWei(zone, (slot == -1 ? 9 : slot) + 10 * iCurrentCandPage + 1);
  return true;
}

KeyResult QWGetCandWords(int mode) {
  constexpr int kLastPage = 9;
  if (mode == kNewSearch) {
    iCandPageCount = kLastPage;
    iCurrentCandPage = strCodeInput[2] - '0';
  } else if (iCandPageCount == 0) {
    return KEYRESULT_TO_PROCESS;
  } else if (mode == kNextPage) {
    iCurrentCandPage = std::min(iCurrentCandPage + 1, kLastPage);
  } else {
    iCurrentCandPage = std::max(iCurrentCandPage - 1, 0);
  }
  int zone = Number(std::string_view(strCodeInput).substr(0, 2));
  messageDown.clear();
  for (int i = 0; i < 10; ++i) {
    messageDown.push_back({CandidateLabel(i), kIndex});
    std::string blank = i == 9 ? "" : " ";
    messageDown.push_back(
        {GetQuWei(zone, 10 * iCurrentCandPage + i + 1) + blank, i == 0 ? kFirstCandidate : kOther});
  }
  strCodeInput[2] = char('0' + iCurrentCandPage);
  messageUp = {{strCodeInput, kInput}};
  return KEYRESULT_SHOW_CANDWORDS;
}

KeyResult DoQWInput(int key) {
  KeyResult result = KEYRESULT_SHOW_CANDWORDS;
  if (key >= '0' && key <= '9') {
    if (strCodeInput.size() == 4) return KEYRESULT_TO_PROCESS;
    strCodeInput += char(key);
    if (strCodeInput.size() == 4) {
      QWGetCandWord(key - '1', strStringGet);
      result = KEYRESULT_COMMIT_WORD;
    } else if (strCodeInput.size() == 3) {
      result = QWGetCandWords(kNewSearch);
    }
  } else if (key == kBackspace) {
    if (strCodeInput.empty()) return KEYRESULT_PASS_CLEAN;
    strCodeInput.pop_back();
    iCandPageCount = 0;
    if (strCodeInput.empty()) result = KEYRESULT_CLEAN;
  } else if (key == kSpace) {
    if (strCodeInput.empty()) return KEYRESULT_TO_PROCESS;
    if (strCodeInput.size() != 3) return KEYRESULT_DO_NOTHING;
    QWGetCandWord(0, strStringGet);
    result = KEYRESULT_COMMIT_WORD;
  } else {
    return KEYRESULT_TO_PROCESS;
  }
  messageUp = {{strCodeInput, kInput}};
  if (strCodeInput.size() != 3) messageDown.clear();
  return result;
}

}  // namespace ktv::py
