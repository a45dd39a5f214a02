#include "PY_Input/dictionary.h"

#include <algorithm>
#include <cstdio>

#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

constexpr size_t kKeySize = 11;  // of a spelling in "pyfreq.mb"
constexpr int32_t kLongestPhrase =
    62;  // bytes after the first character: 32 syllables are the most to be typed

std::string phraseFile;  // the system phrases point into it

void RaiseCounter(uint32_t stamp) { iCounter = std::max(iCounter, stamp); }

struct PhraseBytes {
  std::string_view map, text;
  uint32_t stamp;
};

bool TakePhrase(Bytes& file, PhraseBytes& phrase) {
  int32_t length;
  if (!file.Take(length) || length < 2 || length > kLongestPhrase || length % 2) return false;
  if (!file.Take(size_t(length), phrase.map) || !file.Take(size_t(length), phrase.text)) return false;
  if (!file.Take(phrase.stamp)) return false;
  RaiseCounter(phrase.stamp);
  return true;
}

// Groups of phrases that begin with one character. The first group or phrase that can't be right ends the
// reading.
template <typename ReadPhrase>
void ReadGroups(std::string_view content, ReadPhrase&& readPhrase) {
  Bytes file(content);
  int32_t syllable, count;
  std::string_view character;
  while (file.Take(syllable) && file.Take(2, character) && file.Take(count)) {
    int base = GetBaseIndex(syllable, character);
    if (base < 0) return;
    for (int32_t i = 0; i < count; ++i) {
      if (!readPhrase(file, PYFAList[size_t(syllable)].bases[size_t(base)])) return;
    }
  }
}

void ReadSystemPhrases() {
  if (!ReadEngineFile("pyphrase.mb", phraseFile))
    fputs("\nCan not find System Database of Pinyin!\n", stderr);
  ReadGroups(phraseFile, [](Bytes& file, BaseChar& base) {
    PhraseBytes phrase;
    if (!TakePhrase(file, phrase)) return false;
    base.phrases.push_back(
        {{}, phrase.map.data(), phrase.text.data(), phrase.stamp, 0, uint8_t(phrase.map.size())});
    return true;
  });
}

void ReadUserPhrases() {
  std::string content;
  ReadEngineFile("pyusrphrase.mb", content);
  ReadGroups(content, [](Bytes& file, BaseChar& base) {
    PhraseBytes phrase;
    uint32_t hits;
    if (!TakePhrase(file, phrase) || !file.Take(hits)) return false;
    base.userPhrases.emplace_back(phrase.map, phrase.text, phrase.stamp, hits);
    return true;
  });
}

template <typename List>
bool Within(int32_t index, const List& list) {
  return index >= 0 && size_t(index) < list.size();
}

void ReadIndex() {
  std::string content;
  ReadEngineFile("pyindex.dat", content);
  Bytes file(content);
  uint32_t counter;
  if (file.Take(counter)) RaiseCounter(counter);
  int32_t syllable, character, phrase;
  uint32_t stamp, hits;
  while (file.Take(syllable) && file.Take(character) && file.Take(phrase) && file.Take(stamp) &&
         file.Take(hits)) {
    if (!Within(syllable, PYFAList) || !Within(character, PYFAList[size_t(syllable)].bases)) continue;
    BaseChar& base = PYFAList[size_t(syllable)].bases[size_t(character)];
    if (phrase == -1) {
      base.nStamp = stamp, base.nHits = hits;
    } else if (Within(phrase, base.phrases)) {
      base.phrases[size_t(phrase)].nStamp = stamp, base.phrases[size_t(phrase)].nHits = hits;
    } else {
      continue;
    }
    RaiseCounter(stamp);
  }
}

void ReadFrequentCharacters() {
  std::string content;
  ReadEngineFile("pyfreq.mb", content);
  Bytes file(content);
  int32_t groups = 0, count, syllable;
  file.Take(groups);
  std::string_view key, character;
  uint32_t hits, stamp;
  for (int32_t i = 0; i < groups && file.Take(kKeySize, key) && file.Take(count); ++i) {
    FreqGroup& group = pyFreq.emplace_back(FreqGroup{std::string(key.substr(0, key.find('\0'))), false, {}});
    for (int32_t j = 0; j < count; ++j) {
      if (!file.Take(2, character) || !file.Take(syllable) || !file.Take(hits) || !file.Take(stamp)) return;
      if (!Within(syllable, PYFAList)) return;
      group.chars.push_back({{}, std::string(character), syllable, hits, stamp});
      RaiseCounter(stamp);
    }
  }
}

void ReadSymbols() {
  std::string content;
  ReadEngineFile("pySym.mb", content);
  std::string_view line;
  for (std::string_view rest = content; NextLine(rest, line);) {
    if (line.starts_with('#')) continue;
    std::string_view key = NextWord(line), symbol = NextWord(line);
    if (symbol.empty()) continue;
    auto group =
        std::find_if(pyFreq.begin(), pyFreq.end(), [&](const FreqGroup& g) { return g.szKey == key; });
    if (group == pyFreq.end()) group = pyFreq.insert(group, {std::string(key), true, {}});
    constexpr size_t kLongestSymbol = 23;
    if (group->bIsSymbol)
      group->chars.push_back({{}, std::string(gbk::Cut(symbol, kLongestSymbol)), 0, 0, 0});
  }
}

}  // namespace

UserPhrase::UserPhrase(std::string_view map, std::string_view text, uint32_t stamp, uint32_t hits)
    : PinyinPhrase{{}, nullptr, nullptr, stamp, hits, uint8_t(map.size())}, owned_(map) {
  owned_ += text;
  pMap = owned_.data();
  pText = pMap + map.size();
}

bool LoadPYBaseDict() {
  std::string content;
  if (!ReadEngineFile("pybase.mb", content)) return false;
  PYFAList.clear();
  pyFreq.clear();
  Bytes file(content);
  int32_t syllables = 0, count;
  file.Take(syllables);
  std::string_view text;
  bool whole = true;
  for (int32_t i = 0; whole && i < syllables && file.Take(2, text) && file.Take(count); ++i) {
    SyllableEntry& entry = PYFAList.emplace_back(SyllableEntry{{text[0], text[1]}, 0, {}});
    for (int32_t j = 0; j < count; ++j) {
      uint32_t stamp;
      whole = file.Take(2, text) && file.Take(stamp);
      if (!whole) break;
      BaseChar& base = entry.bases.emplace_back();
      memcpy(base.szHZ, text.data(), 2);
      base.szHZ[2] = 0;
      base.nStamp = stamp;
      RaiseCounter(stamp);
    }
  }
  return bPYBaseDictLoaded = true;
}

void LoadPYOtherDict() {
  if (!bPYBaseDictLoaded) return;
  bPYOtherDictLoaded = true;
  ReadSystemPhrases();
  ReadUserPhrases();
  ReadIndex();
  ReadFrequentCharacters();
  ReadSymbols();
}

int GetBaseMapIndex(std::string_view map) {
  for (size_t i = 0; i < PYFAList.size(); ++i) {
    if (PYFAList[i].Map() == map.substr(0, 2)) return int(i);
  }
  return -1;
}

int GetBaseIndex(int syllable, std::string_view character) {
  if (!Within(syllable, PYFAList)) return -1;
  const auto& bases = PYFAList[size_t(syllable)].bases;
  for (size_t i = 0; i < bases.size(); ++i) {
    if (bases[i].Text() == character) return int(i);
  }
  return -1;
}

std::string PYGetPYByHZ(std::string_view character) {
  std::string readings, spelling;
  for (size_t i = PYFAList.size(); i-- > 0;) {
    if (GetBaseIndex(int(i), character) < 0 || !MapToPY(PYFAList[i].Map(), spelling)) continue;
    readings += (readings.empty() ? "" : " ") + spelling;
  }
  return readings;
}

bool PYAddUserPhrase(std::string_view text, std::string_view map) {
  if (text.size() < 4 || map.size() != text.size() || text.size() > size_t(kLongestPhrase) + 2) return false;
  int syllable = GetBaseMapIndex(map), character = GetBaseIndex(syllable, text.substr(0, 2));
  if (character < 0) return false;
  BaseChar& base = PYFAList[size_t(syllable)].bases[size_t(character)];
  map.remove_prefix(2);
  text.remove_prefix(2);
  auto same = [&](const PinyinPhrase& phrase) { return phrase.Map() == map && phrase.Text() == text; };
  if (std::any_of(base.userPhrases.begin(), base.userPhrases.end(), same)) return false;
  if (std::any_of(base.phrases.begin(), base.phrases.end(), same)) return false;

  auto place = std::find_if(base.userPhrases.begin(), base.userPhrases.end(), [&](const UserPhrase& phrase) {
    int matched;
    return CmpMap(map, phrase.Map(), matched) > 0;
  });
  base.userPhrases.emplace(place, map, text, ++iCounter, 1u);
  SavePYUserPhrase();
  return true;
}

bool AddMyPhrase(std::string_view text, std::string_view spelling) {
  std::string map;
  for (size_t end; (end = spelling.find('\'')) != 0 && end != spelling.npos;
       spelling.remove_prefix(end + 1)) {
    ParsedPinyin parsed;
    ParsePY(spelling.substr(0, end), parsed, '0');
    for (const ParsedSyllable& syllable : parsed.syllables) map += syllable.map;
  }
  for (size_t i = 1; i < map.size(); i += 2) {
    if (map[i] == '0') map[i] = ' ';
  }
  return PYAddUserPhrase(text, map);
}

void PYDelUserPhrase(int syllable, int character, const PinyinPhrase* phrase) {
  auto& phrases = PYFAList[size_t(syllable)].bases[size_t(character)].userPhrases;
  iNewPYPhraseCount += int(phrases.remove_if([&](const UserPhrase& one) { return &one == phrase; }));
}

void SavePYUserPhrase() {
  std::string out;
  for (size_t i = 0; i < PYFAList.size(); ++i) {
    for (const BaseChar& base : PYFAList[i].bases) {
      if (base.userPhrases.empty()) continue;
      Put(out, int32_t(i));
      out += base.Text();
      Put(out, int32_t(base.userPhrases.size()));
      for (const UserPhrase& phrase : base.userPhrases) {
        Put(out, int32_t(phrase.length));
        out += phrase.Map();
        out += phrase.Text();
        Put(out, phrase.nStamp);
        Put(out, phrase.nHits);
      }
    }
  }
  if (WriteEngineFile(respath + "pyusrphrase.mb", out, "无法保存拼音用户词库：%s\n")) iNewPYPhraseCount = 0;
}

void SavePYFreq() {
  std::string out;
  Put(out,
      int32_t(std::count_if(pyFreq.begin(), pyFreq.end(), [](const FreqGroup& g) { return !g.bIsSymbol; })));
  for (const FreqGroup& group : pyFreq) {
    if (group.bIsSymbol) continue;
    std::string key = group.szKey;
    key.resize(kKeySize);
    out += key;
    Put(out, int32_t(group.chars.size()));
    for (const FreqChar& one : group.chars) {
      out += one.szHZ;
      Put(out, one.nSyllable);
      Put(out, one.nHits);
      Put(out, one.nStamp);
    }
  }
  if (WriteEngineFile(respath + "pyfreq.mb", out, "无法保存常用词表：%s\n")) iNewFreqCount = 0;
}

// Holds only what was chosen since the start, so it never takes the place of the venue's "pyindex.dat".
void SavePYIndex() {
  std::string out;
  Put(out, iCounter);
  auto put = [&](size_t syllable, size_t character, int32_t phrase, uint32_t stamp, uint32_t hits) {
    if (stamp == 0) return;
    Put(out, int32_t(syllable));
    Put(out, int32_t(character));
    Put(out, phrase);
    Put(out, stamp);
    Put(out, hits);
  };
  for (size_t i = 0; i < PYFAList.size(); ++i) {
    const auto& bases = PYFAList[i].bases;
    for (size_t j = 0; PYFAList[i].nBaseSelects && j < bases.size(); ++j)
      put(i, j, -1, bases[j].nStamp, bases[j].nHits);
  }
  for (size_t i = 0; i < PYFAList.size(); ++i) {
    const auto& bases = PYFAList[i].bases;
    for (size_t j = 0; j < bases.size(); ++j) {
      const auto& phrases = bases[j].phrases;
      for (size_t k = 0; bases[j].nPhraseSelects && k < phrases.size(); ++k) {
        put(i, j, int32_t(k), phrases[k].nStamp, phrases[k].nHits);
      }
    }
  }
  if (WriteEngineFile("", out, "无法保存索引文件：%s\n")) iOrderCount = 0;
}

void CountFreqChange() {
  constexpr int kChangesToSave = 32;
  if (++iNewFreqCount >= kChangesToSave) SavePYFreq();
}

}  // namespace ktv::py
