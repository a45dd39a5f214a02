// Reads and writes the code tables' definitions and dictionaries.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <variant>

#include "PY_Input/characters.h"
#include "PY_Input/code_table.h"
#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

// ---- "tables.conf"

struct TextField {
  std::string TableDefinition::*field;
  size_t size;
  bool skipsBlanks = false;
};
struct ByteField {  // a number that is kept in a signed byte: 255 is -1
  int TableDefinition::*field;
};
using Field = std::variant<TextField, ByteField, int TableDefinition::*, char TableDefinition::*>;

struct Setting {
  std::string_view key;
  Field field;
};

const Setting kSettings[] = {
    {"名称=", TextField{&TableDefinition::szName, 15}},
    {"码表=", TextField{&TableDefinition::szDictFile, 4095}},
    {"调频=", &TableDefinition::nOrderMode},
    {"拼音=", &TableDefinition::bPinyinOn},
    {"拼音键=", &TableDefinition::chPinyinKey},
    {"自动上屏=", ByteField{&TableDefinition::nAutoCommit}},
    {"空码自动上屏=", ByteField{&TableDefinition::nAutoCommitEmpty}},
    {"中止键=", TextField{&TableDefinition::pStopKeys, 255, true}},
    {"模糊=", &TableDefinition::bWildcardOn},
    {"模糊键=", &TableDefinition::chWildcard},
    {"精确匹配=", &TableDefinition::bExactOnly},
    {"自动词组=", &TableDefinition::bAutoPhraseOn},
    {"自动词组长度=", ByteField{&TableDefinition::nAutoPhraseLen}},
    {"词组参与自动造词=", &TableDefinition::bPhraseInAuto},
    {"保存自动词组=", ByteField{&TableDefinition::nPromoteAfter}},
    {"提示编码=", &TableDefinition::bShowCode},
    {"符号=", TextField{&TableDefinition::szSymbolCode, 30}},
    {"符号文件=", TextField{&TableDefinition::szSymbolFile, 4095}},
    {"候选词选择键=", TextField{&TableDefinition::szSelectKeys, 10}},
};

void ReadSetting(std::string_view line, TableDefinition& definition) {
  auto setting = std::find_if(std::begin(kSettings), std::end(kSettings),
                              [&](const Setting& one) { return line.starts_with(one.key); });
  if (setting == std::end(kSettings)) return;
  std::string_view value = line.substr(setting->key.size());
  std::string_view trimmed = value.substr(std::min(value.find_first_not_of(" \t"), value.size()));
  const Field& field = setting->field;
  if (auto text = std::get_if<TextField>(&field)) {
    definition.*text->field = gbk::Cut(text->skipsBlanks ? trimmed : value, text->size);
  } else if (auto byte = std::get_if<ByteField>(&field)) {
    definition.*byte->field = int8_t(Number(value));
  } else if (auto number = std::get_if<int TableDefinition::*>(&field)) {
    definition.** number = Number(value);
  } else if (!trimmed.empty()) {
    definition.*std::get<char TableDefinition::*>(field) = trimmed[0];
  }
}

// ---- A dictionary

constexpr size_t kLongestCode = 31, kLongestText = 24, kMostAutoPhrases = 10000, kAutoPhraseText = 21;
constexpr uint8_t iInternalVersion = 3;

// A text of a given size with the zero that ends it.
bool TakeText(Bytes& file, size_t size, std::string& text) {
  std::string_view bytes;
  if (!file.Take(size, bytes)) return false;
  text = bytes.substr(0, bytes.find('\0'));
  return true;
}

bool ReadHeader(Bytes& file, TableDefinition& definition, bool& isCurrent) {
  uint32_t keys, ignored;
  uint8_t version = 0, codeLength, pinyinLength, hasRules;
  if (!file.Take(keys)) return false;
  if (keys == 0 && !(file.Take(version) && file.Take(keys))) return false;
  isCurrent = version >= iInternalVersion;
  if (!TakeText(file, size_t(keys) + 1, definition.pKeyChars) || !file.Take(codeLength)) return false;
  pinyinLength = codeLength;
  if (isCurrent && !file.Take(pinyinLength)) return false;
  if (codeLength == 0 || codeLength > kLongestCode || pinyinLength > kLongestCode) return false;
  if (!file.Take(ignored) || !TakeText(file, size_t(ignored) + 1, definition.pIgnoreChars)) return false;
  if (!file.Take(hasRules)) return false;
  definition.nCodeLen = codeLength;
  definition.nPinyinCodeLen = pinyinLength;
  for (int i = 1; hasRules && i < codeLength; ++i) {
    PhraseRule rule;
    rule.items.resize(codeLength);
    if (!file.Take(rule.bAtLeast) || !file.Take(rule.nChars)) return false;
    for (RuleItem& item : rule.items) {
      if (!file.Take(item)) return false;
    }
    definition.pRules.push_back(std::move(rule));
  }
  return true;
}

bool ReadRecord(Bytes& file, size_t codeSize, bool isCurrent, TableRecord& record) {
  uint32_t length;
  uint8_t isPinyin = 0;
  if (!TakeText(file, codeSize, record.pCode) || !file.Take(length) || length == 0 || length > kLongestText) {
    return false;
  }
  if (!TakeText(file, length, record.pText) || (isCurrent && !file.Take(isPinyin))) return false;
  record.bPinyinCode = isPinyin & 1;
  return file.Take(record.nHits) && file.Take(record.nStamp) && !record.pCode.empty();
}

void IndexCharacter(TableRecord& record) {
  if (record.pText.size() != 2 || record.bPinyinCode) return;
  if (Table().pIgnoreChars.find(record.pCode[0]) != std::string::npos) return;
  size_t slot = size_t(CalHZIndex(record.pText));
  if (slot >= tableSingleHZ.size()) return;
  TableRecord*& known = tableSingleHZ[slot];
  if (!known || known->pCode.size() < record.pCode.size()) known = &record;
}

void ReadDictionary(std::string_view content) {
  Bytes file(content);
  TableDefinition& definition = Table();
  bool isCurrent = false;
  uint32_t count = 0;
  if (!ReadHeader(file, definition, isCurrent) || !file.Take(count)) return;
  for (uint32_t i = 0; i < count; ++i) {
    auto record = std::make_unique<TableRecord>();
    if (!ReadRecord(file, definition.nPinyinCodeLen + 1, isCurrent, *record)) break;
    iTableIndex = std::max(iTableIndex, record->nStamp);
    definition.bHasPinyinRecords |= record->bPinyinCode;
    IndexCharacter(*record);
    records.push_back(std::move(record));
  }
  // Searches rely on the order of the codes.
  std::stable_sort(records.begin(), records.end(), [](auto& a, auto& b) { return a->pCode < b->pCode; });
}

std::string AutoPhraseFile() { return Table().szName + "_LastAutoPhrase.tmp"; }

void ReadAutoPhrases() {
  std::string content;
  ReadEngineFile(AutoPhraseFile(), content);
  Bytes file(content);
  uint32_t count = 0;
  file.Take(count);
  for (uint32_t i = 0; i < count && i < kMostAutoPhrases; ++i) {
    AutoPhrase phrase;
    int32_t picks;
    if (!TakeText(file, Table().nCodeLen + 1, phrase.pCode) || !TakeText(file, kAutoPhraseText, phrase.pText))
      return;
    if (!file.Take(picks)) return;
    phrase.nPicks = int8_t(picks);
    autoPhrase.push_back(std::move(phrase));
  }
}

void PutText(std::string& out, std::string text, size_t size) {
  text.resize(size);
  out += text;
}

std::string DictionaryBytes() {
  const TableDefinition& definition = Table();
  std::string out;
  Put(out, uint32_t(0));
  Put(out, iInternalVersion);
  Put(out, uint32_t(definition.pKeyChars.size()));
  PutText(out, definition.pKeyChars, definition.pKeyChars.size() + 1);
  Put(out, uint8_t(definition.nCodeLen));
  Put(out, uint8_t(definition.nPinyinCodeLen));
  Put(out, uint32_t(definition.pIgnoreChars.size()));
  PutText(out, definition.pIgnoreChars, definition.pIgnoreChars.size() + 1);
  Put(out, uint8_t(!definition.pRules.empty()));
  for (const PhraseRule& rule : definition.pRules) {
    Put(out, rule.bAtLeast);
    Put(out, rule.nChars);
    for (const RuleItem& item : rule.items) Put(out, item);
  }
  Put(out, uint32_t(records.size()));
  for (const auto& record : records) {
    PutText(out, record->pCode, definition.nPinyinCodeLen + 1);
    Put(out, uint32_t(record->pText.size() + 1));
    PutText(out, record->pText, record->pText.size() + 1);
    Put(out, uint8_t(record->bPinyinCode));
    Put(out, record->nHits);
    Put(out, record->nStamp);
  }
  return out;
}

std::string AutoPhraseBytes() {
  std::string out;
  Put(out, uint32_t(autoPhrase.size()));
  for (const AutoPhrase& phrase : autoPhrase) {
    PutText(out, phrase.pCode, Table().nCodeLen + 1);
    PutText(out, phrase.pText, kAutoPhraseText);
    Put(out, int32_t(phrase.nPicks));
  }
  return out;
}

}  // namespace

void LoadTableInfo() {
  FreeTableIM();
  table.clear();
  std::string content;
  ReadEngineFile("tables.conf", content);
  std::string_view line;
  for (std::string_view rest = content; NextLine(rest, line);) {
    if (line.starts_with(' ')) line.remove_prefix(1);
    if (line == "[码表]") {
      table.emplace_back();
    } else if (!table.empty() && !line.starts_with('#')) {
      ReadSetting(line, table.back());
    }
  }
  auto isFaulty = [](const TableDefinition& one) { return one.szName.empty() || one.szDictFile.empty(); };
  auto faulty = std::find_if(table.begin(), table.end(), isFaulty);
  if (faulty == table.end()) return;
  fprintf(stderr, "The config file of No.%d table errors!\n", int(faulty - table.begin()));
  table.clear();
}

bool LoadTableDict() {
  auto current = std::find_if(table.begin(), table.end(), [](auto& one) { return one.nIMSlot == iIMIndex; });
  if (current == table.end()) return false;
  iTableIMIndex = int(current - table.begin());
  fputs("Loading Table Dict\n", stderr);
  std::string content;
  if (!ReadEngineFile(current->szDictFile, content)) {
    fprintf(stderr, "Cannot load table file: %s\n", (respath + current->szDictFile).c_str());
    return false;
  }
  tableSingleHZ.assign(33000, nullptr);
  ReadDictionary(content);
  if (current->nAutoCommit == -1) current->nAutoCommit = int(current->nCodeLen);
  if (current->nAutoCommitEmpty == -1) current->nAutoCommitEmpty = int(current->nCodeLen);
  fputs("Load Table Dict OK\n", stderr);

  constexpr size_t kLongestSymbol = 20;
  if (!current->szSymbolFile.empty())
    ReadEngineFile(current->szSymbolFile, content);
  else
    content.clear();
  std::string_view rest = content;
  for (std::string_view word; !(word = NextWord(rest)).empty();)
    fh.emplace_back(gbk::Cut(word, kLongestSymbol));
  if (current->bAutoPhraseOn) ReadAutoPhrases();
  return bTableDictLoaded = true;
}

void SaveTableDict() {
  if (!bTableDictLoaded) return;
  const char* home = getenv("HOME");
  if (!home) return;
  std::string folder = std::string(home) + "/.zevra/";
  constexpr char kFailure[] = "Cannot create table file: %s\n";
  fputs("Saving TABLE Dict...\n", stderr);
  if (!WriteEngineFile(folder + Table().szDictFile, DictionaryBytes(), kFailure)) return;
  fputs("Rename OK\n", stderr);
  iTableChanged = 0;
  if (Table().bAutoPhraseOn) WriteEngineFile(folder + AutoPhraseFile(), AutoPhraseBytes(), kFailure);
}

void FreeTableIM() {
  if (!bTableDictLoaded) return;
  if (iTableChanged) SaveTableDict();
  tableCandWord.Clear();
  records.clear();
  tableSingleHZ.clear();
  fh.clear();
  autoPhrase.clear();
  insertPoint = 0;
  TableDefinition& definition = Table();
  definition.pRules.clear();
  definition.bHasPinyinRecords = false;
  bTableDictLoaded = false;
  baseOrder = PYBaseOrder;
}

}  // namespace ktv::py
