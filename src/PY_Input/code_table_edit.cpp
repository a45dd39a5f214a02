// Adds, deletes and reorders phrases of a code table, and makes new ones of what was typed before.

#include <algorithm>

#include "PY_Input/code_table.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

constexpr size_t kHistory = 10, kMostAutoPhrases = 10000;
std::vector<std::string> hzLastInput;  // the last characters, oldest first

RecordList::iterator Find(const TableRecord* record) {
  return std::find_if(records.begin(), records.end(), [&](auto& one) { return one.get() == record; });
}

// All records whose codes begin with one key.
std::pair<RecordList::iterator, RecordList::iterator> Group(char key) {
  auto first =
      std::partition_point(records.begin(), records.end(), [&](auto& r) { return r->pCode[0] < key; });
  return {first, std::partition_point(first, records.end(), [&](auto& r) { return r->pCode[0] == key; })};
}

TableRecord* RecordOnPage(int n) {
  const auto& page = tableCandWord.page;
  return n >= 1 && size_t(n) <= page.size() ? page[size_t(n) - 1].record : nullptr;
}

void StoreAutoPhrase(const std::string& text, const std::string& code) {
  if (autoPhrase.size() < kMostAutoPhrases) {
    tableCandWord.Clear();  // its candidates point into the list, which may move
    autoPhrase.push_back({{}, text, code, 0});
    return;
  }
  autoPhrase[insertPoint] = {{}, text, code, 0};
  insertPoint = (insertPoint + 1) % kMostAutoPhrases;
}

void TableCreateAutoPhrase(size_t count) {
  size_t longest = size_t(std::clamp(Table().nAutoPhraseLen, 0, int(kHistory)));
  size_t length = hzLastInput.size();
  for (size_t start = length - std::min(length, longest + count); start + 2 <= length; ++start) {
    for (size_t size = std::min(longest, length - start); size >= 2; --size) {
      std::string text, code;
      for (size_t i = 0; i < size; ++i) text += hzLastInput[start + i];
      auto same = [&](const AutoPhrase& phrase) { return phrase.pText == text; };
      if (std::any_of(autoPhrase.begin(), autoPhrase.end(), same) || TableFindPhrase(text)) continue;
      if (TableCreatePhraseCode(text, code)) StoreAutoPhrase(text, code);
    }
  }
}

}  // namespace

bool TableHasPhrase(std::string_view code, std::string_view text) {
  auto at = std::partition_point(records.begin(), records.end(), [&](auto& r) { return r->pCode < code; });
  for (; at != records.end() && (*at)->pCode == code; ++at) {
    if ((*at)->pText == text && !(*at)->bPinyinCode) return true;
  }
  return false;
}

void TableInsertPhrase(std::string_view code, std::string_view text) {
  if (code.empty() || TableHasPhrase(code, text)) return;
  auto place =
      std::partition_point(records.begin(), records.end(), [&](auto& r) { return r->pCode <= code; });
  auto record = std::make_unique<TableRecord>();
  record->pCode = code;
  record->pText = text;
  record->nStamp = iTableIndex;
  records.insert(place, std::move(record));
}

TableRecord* TableFindPhrase(std::string_view text) {
  TableRecord* character = RecordOfCharacter(text);
  if (!character) return nullptr;
  auto [first, end] = Group(character->pCode[0]);
  auto found = std::find_if(first, end, [&](auto& r) { return !r->bPinyinCode && r->pText == text; });
  return found == end ? nullptr : found->get();
}

void TableDelPhrase(TableRecord* record) {
  auto found = Find(record);
  if (found == records.end()) return;
  std::replace(tableSingleHZ.begin(), tableSingleHZ.end(), record, static_cast<TableRecord*>(nullptr));
  tableCandWord.Clear();  // no candidate may point at it any more
  records.erase(found);
}

void TableDelPhraseByIndex(int n) {
  TableRecord* record = RecordOnPage(n);
  if (record && record->pText.size() > 2) TableDelPhrase(record);
}

void TableDelPhraseByHZ(std::string_view text) {
  if (TableRecord* record = TableFindPhrase(text)) TableDelPhrase(record);
}

void TableAdjustOrderByIndex(int n) {
  auto chosen = Find(RecordOnPage(n));
  if (chosen == records.end()) return;
  auto first = chosen;
  while (first != records.begin() && (*std::prev(first))->pCode == (*chosen)->pCode) --first;
  if (first == chosen) return;
  std::rotate(first, chosen, chosen + 1);
  ++iTableChanged;
}

bool TableCreatePhraseCode(std::string_view text, std::string& code) {
  size_t count = text.size() / 2, whole = Table().nCodeLen;
  auto fits = [&](const PhraseRule& r) {
    return r.nChars == std::min(count, whole) && bool(r.bAtLeast) == (count >= whole);
  };
  auto rule = std::find_if(Table().pRules.begin(), Table().pRules.end(), fits);
  if (rule == Table().pRules.end()) return false;
  code.clear();
  for (const RuleItem& item : rule->items) {
    if (item.nCharPos == 0 || item.nCharPos > count || item.nKeyPos == 0) return false;
    size_t character = item.bFromStart ? item.nCharPos - 1u : count - item.nCharPos;
    TableRecord* record = RecordOfCharacter(text.substr(2 * character, 2));
    if (!record || item.nKeyPos > record->pCode.size()) return false;
    code += record->pCode[item.nKeyPos - 1u];
  }
  return true;
}

size_t HistoryLength() { return hzLastInput.size(); }

std::string LastCharacters(size_t count) {
  std::string text;
  for (size_t i = hzLastInput.size() - std::min(count, hzLastInput.size()); i < hzLastInput.size(); ++i) {
    text += hzLastInput[i];
  }
  return text;
}

void UpdateHZLastInput(std::string_view text) {
  size_t count = 0;
  for (std::string_view rest = text; !rest.empty(); ++count) {
    if (hzLastInput.size() == kHistory) hzLastInput.erase(hzLastInput.begin());
    hzLastInput.emplace_back(gbk::Next(rest));
  }
  if (bTableDictLoaded && !Table().pRules.empty() && Table().bAutoPhraseOn) TableCreateAutoPhrase(count);
}

int TablePhraseTips() {
  if (!bTableDictLoaded || lastIsSingleHZ != 1) return 0;
  for (size_t count = hzLastInput.size(); count >= 2; --count) {
    std::string text = LastCharacters(count);
    TableRecord* record = TableFindPhrase(text);
    if (!record) continue;
    messageUp = {{"词库中有词组 ", kTip}, {text, kInput}};
    messageDown = {{"编码为 ", kFirstCandidate}, {record->pCode, kCode}, {" ^DEL删除", kTip}};
    bTablePhraseTips = true;
    return 1;
  }
  return 0;
}

}  // namespace ktv::py
