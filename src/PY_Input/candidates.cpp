/*
 * Builds the pages of words offered for typed pinyin, and of words that may follow a chosen one.
 * PYGetCandWords starts a search or turns the page; FillPage then adds the sentence, phrases,
 * frequent characters and single characters in this order, each kind taking the room left by those
 * before. What has been offered carries a shown flag, so the next page goes on with the rest, and
 * a new search resets the flags. PYGetLegendCandWords works the same way on pages of its own, from
 * the source given to SetLegendSource. The results go to messageUp and messageDown.
 */
#include "PY_Input/candidates.h"

#include <tuple>

#include "PY_Input/characters.h"
#include "PY_Input/state.h"

namespace ktv {

using namespace py;

// Sets or clears the shown flag for `count` slots of the current page from `start` on; cleared
// ones can be offered again on a later page. The range is cut to the page: start -2 with count 5
// touches slots 0 to 2.
void PYSetCandWordsOffset(int start, int count, int flag) {
  if (!IsInputReady()) return;
  int end = std::min({start + count, iMaxCandWord, int(PYCandWords.page.size())});
  for (int slot = std::max(start, 0); slot < end; ++slot) {
    Offered* item = PYCandWords.page[size_t(slot)].item;
    // The automatic sentence is no entry of the dictionary and has no item to flag.
    if (!item) continue;
    item->Show(flag);
    // Happens once at most in this loop, as the two numbers differ after it.
    if (!flag && iCandPageCount == iCurrentCandPage) ++iCandPageCount;  // there is a next page now
  }
}

// Cuts the current page down to `count` slots from `offset` on. With total 10, offset 3 and count
// 4, slots 0 to 2 become an earlier page, 3 to 6 stay and 7 to 9 are dropped. Dropped words keep
// their shown flag, so clear it with PYSetCandWordsOffset beforehand if they are to come again.
void PYSetCandWordSContext(int count, int offset, int total) {
  auto& page = PYCandWords.page;
  if (!IsInputReady() || count < 1 || count >= total || offset < 0 || offset + count > total) return;
  if (size_t(offset + count) > page.size()) return;
  // What stood before them makes a page of its own.
  if (offset > 0) {
    PYCandWords.earlier.emplace_back(page.begin(), page.begin() + offset);
    ++iCurrentCandPage, ++iCandPageCount;
  }
  // The new page is built from the old one as a temporary and only then takes its place.
  page = {page.begin() + offset, page.begin() + offset + count};
  iCandWordCount = count;
}

}  // namespace ktv

namespace ktv::py {

std::string PinyinCandidate::Text() const {
  if (kind == PYCAND_AUTO) return strPYAuto;
  if (freq) return freq->szHZ;
  std::string text(Base().Text());
  // A phrase stores only what follows its first character, so that character is put in front.
  return phrase ? text.append(phrase->Text()) : text;
}

std::string PinyinCandidate::Map() const {
  if (kind == PYCAND_AUTO) return strPYAutoMap;
  // Has to come before the next line, since a symbol has `freq` set too but no syllable.
  if (kind == PYCAND_SYMBOL) return {};
  std::string map(PYFAList[size_t(freq ? freq->nSyllable : syllable)].Map());
  return phrase ? map.append(phrase->Map()) : map;
}

namespace {

bool RanksByHits(const PinyinCandidate& a, const PinyinCandidate& b) {
  return a.phrase->nHits > b.phrase->nHits;
}

bool PhraseRanks(const PinyinCandidate& a, const PinyinCandidate& b) {
  // Length outweighs use: a phrase of length 4 without hits stands before one of length 2 with
  // fifty.
  auto rank = [](const PinyinPhrase& p) { return std::tuple(p.length, p.nHits, p.nStamp); };
  return rank(*a.phrase) > rank(*b.phrase);
}

// Order 0 ranks nothing before anything else, 1 puts the latest stamp first, and any other value
// the most hits; the second number decides between equals.
template <typename Item>
bool RanksInOrder(int order, const Item& a, const Item& b) {
  if (order == 0) return false;
  if (order == 1) return std::tuple(a.nStamp, a.nHits) > std::tuple(b.nStamp, b.nHits);
  return std::tuple(a.nHits, a.nStamp) > std::tuple(b.nHits, b.nStamp);
}

// All characters that the typed syllable number `start` may mean.
template <typename Take>
void ForCharacters(const TypedCode& typed, size_t start, Take&& take) {
  for (size_t i = 0; i < PYFAList.size(); ++i) {
    if (!typed.Begins(PYFAList[i].Map(), start)) continue;
    auto& bases = PYFAList[i].bases;
    for (size_t j = 0; j < bases.size(); ++j) {
      // The candidate points into PYFAList, so the list must not be changed while candidates are
      // held.
      if (CheckHZCharset(bases[j].Text())) take(PinyinCandidate{PYCAND_BASE, &bases[j], int(i), int(j)});
    }
  }
}

// All phrases that cover the typed syllables from number `start` on, or the first ones of them: the guests'
// own first.
template <typename Take>
void ForPhrases(const TypedCode& typed, size_t start, Take&& take) {
  // A phrase needs a syllable for its first character and at least one more.
  if (typed.Syllables() < start + 2) return;
  auto takeAll = [&](auto& phrases, const PinyinCandidate& first, CandidateKind kind) {
    for (auto& phrase : phrases) {
      // The first syllable was matched by ForCharacters, so the phrase's own map is compared from
      // the next one on.
      if (!typed.Begins(phrase.Map(), start + 1) || !CheckHZCharset(phrase.Text())) continue;
      take(PinyinCandidate{kind, &phrase, first.syllable, first.character, &phrase});
    }
  };
  // Two full passes, so that guests' phrases of every matching character come before the
  // dictionary's first.
  ForCharacters(typed, start,
                [&](const PinyinCandidate& c) { takeAll(c.Base().userPhrases, c, PYCAND_USERPHRASE); });
  ForCharacters(typed, start, [&](const PinyinCandidate& c) { takeAll(c.Base().phrases, c, PYCAND_PHRASE); });
}

// The longest phrase, else the likeliest character, for the syllables from number `start` on.
const std::vector<PinyinCandidate> LikeliestWord(const TypedCode& typed, size_t start) {
  // Room for one, so the list returned holds a single word, or none if nothing fits the syllables.
  Best<PinyinCandidate, decltype(&PhraseRanks)> phrase(1, PhraseRanks);
  ForPhrases(typed, start, [&](const PinyinCandidate& one) { phrase.Offer(one); });
  if (!phrase.List().empty()) return phrase.List();
  auto ranks = [](const PinyinCandidate& a, const PinyinCandidate& b) {
    return a.Base().nHits > b.Base().nHits;
  };
  Best<PinyinCandidate, decltype(ranks)> character(1, ranks);
  ForCharacters(typed, start, [&](const PinyinCandidate& one) { character.Offer(one); });
  return character.List();
}

// Leaves no sentence when one phrase of the dictionary covers the whole input.
void PYCreateAuto(const TypedCode& typed) {
  // Cleared first, so that every early return below leaves no sentence.
  strPYAuto.clear();
  strPYAutoMap.clear();
  if (!bPYCreateAuto || typed.Syllables() < 2) return;
  std::string text, map;
  // Each character takes two bytes and stands for one syllable, so half the length is the next
  // syllable to cover. With four syllables typed and a phrase of two characters found, the text
  // has 4 bytes and the search goes on at syllable 2. A word once taken is not given up again.
  while (text.size() / 2 < typed.Syllables()) {
    auto word = LikeliestWord(typed, text.size() / 2);
    // A gap leaves no sentence at all, not a shortened one.
    if (word.empty()) return;
    bool isWhole = text.empty() && word[0].Text().size() / 2 == typed.Syllables();
    if (isWhole) return;
    text += word[0].Text();
    map += word[0].Map();
  }
  strPYAuto = text;
  strPYAutoMap = map;
}

bool IsSymbolSearch() { return pCurFreq && pCurFreq->bIsSymbol; }

bool PYIsInFreq(std::string_view character) {
  // Symbols do not count, so a symbol group holds back no character.
  if (!pCurFreq || pCurFreq->bIsSymbol) return false;
  return std::any_of(pCurFreq->chars.begin(), pCurFreq->chars.end(),
                     [&](auto& c) { return c.szHZ == character; });
}

// Each of these fills what room the page has and tells whether some of its kind were left out.

bool AddPhrases(const TypedCode& typed) {
  Best<PinyinCandidate, decltype(&PhraseRanks)> best(PYCandWords.Room(), PhraseRanks);
  ForPhrases(typed, 0, [&](const PinyinCandidate& one) {
    if (one.item->bShown()) return;
    // This phrase reads like the sentence already on the page, so it is marked as shown instead of
    // being offered twice. The lengths are compared first to spare building the text; the phrase's
    // lacks the first character: 6 for a sentence of 8 bytes.
    if (!strPYAuto.empty() && size_t(one.phrase->length) + 2 == strPYAuto.size() && one.Text() == strPYAuto) {
      return one.item->Show(true);
    }
    best.Offer(one);
  });
  PYCandWords.Append(best.List());
  return best.LeftSomeOut();
}

bool AddFrequent() {
  if (!pCurFreq) return false;
  // Symbols keep the order of their group, whatever order is set for frequent characters.
  int order = pCurFreq->bIsSymbol ? 0 : freqOrder;
  auto ranks = [order](const PinyinCandidate& a, const PinyinCandidate& b) {
    return RanksInOrder(order, *a.freq, *b.freq);
  };
  Best<PinyinCandidate, decltype(ranks)> best(PYCandWords.Room(), ranks);
  for (FreqChar& one : pCurFreq->chars) {
    if (!one.bShown())
      best.Offer({pCurFreq->bIsSymbol ? PYCAND_SYMBOL : PYCAND_FREQ, &one, 0, 0, nullptr, &one});
  }
  PYCandWords.Append(best.List());
  return best.LeftSomeOut();
}

bool AddCharacters(const TypedCode& typed) {
  auto ranks = [](const PinyinCandidate& a, const PinyinCandidate& b) {
    return RanksInOrder(baseOrder, a.Base(), b.Base());
  };
  Best<PinyinCandidate, decltype(ranks)> best(PYCandWords.Room(), ranks);
  ForCharacters(typed, 0, [&](const PinyinCandidate& one) {
    // Characters in the frequent group are left to AddFrequent, or they would appear twice.
    if (!one.item->bShown() && !PYIsInFreq(one.Base().Text())) best.Offer(one);
  });
  PYCandWords.Append(best.List());
  return best.LeftSomeOut();
}

void FillPage() {
  if (IsSymbolSearch()) return PYCandWords.Show(AddFrequent());
  TypedCode typed(findMap);
  // Only the first page makes the sentence and puts it in front; later ones keep strPYAuto for the
  // comparison in AddPhrases.
  if (iCurrentCandPage == 0) {
    PYCreateAuto(typed);
    if (!strPYAuto.empty()) PYCandWords.page.push_back({PYCAND_AUTO});
  }
  bool more = AddPhrases(typed);
  // |= instead of || makes each kind run even when something was already left out, as there may
  // still be room to fill.
  more |= AddFrequent();
  more |= AddCharacters(typed);
  PYCandWords.Show(more);
}

}  // namespace

KeyResult PYGetCandWords(int mode) {
  if (findMap.nParseMode == PARSE_NONE) {
    PYCandWords.Clear();
    messageDown.clear();
    return KEYRESULT_SHOW_MESSAGE;
  }
  // While following words are on show, page turns belong to them.
  if (bIsInLegend) return PYGetLegendCandWords(mode);
  if (mode == kNewSearch) {
    PYCandWords.Clear();
    // Makes everything shown in the search before available again.
    PYResetFlags();
    iYCDZ = 0;
    strPYAuto.clear();
    auto group = std::find_if(pyFreq.begin(), pyFreq.end(), [](auto& g) { return g.szKey == strFindString; });
    // Any other result means there is no page to show, and it goes to the caller unchanged.
    pCurFreq = group == pyFreq.end() ? nullptr : &*group;
  } else if (KeyResult result = PYCandWords.Turn(mode); result != KEYRESULT_SHOW_CANDWORDS) {
    return result;
  }
  // An earlier page comes back with its candidates, so only a new or a next page is filled.
  if (mode != kPreviousPage) FillPage();
  PYCreateCandString();
  return KEYRESULT_SHOW_CANDWORDS;
}

void PYCreateCandString() {
  messageDown.clear();
  const auto& page = PYCandWords.page;
  for (size_t i = 0; i < page.size(); ++i) {
    MessageKind kind = page[i].kind == PYCAND_USERPHRASE ? kUserPhrase
                       : page[i].kind == PYCAND_FREQ     ? kCode
                                                         : kOther;
    // The chosen slot overrides the colour of its kind, and the sentence in turn overrides both.
    if (int(i) == iYCDZ) kind = kFirstCandidate;
    if (page[i].kind == PYCAND_AUTO) kind = kTip;
    messageDown.push_back({CandidateLabel(int(i)), kIndex});
    messageDown.push_back({page[i].Text() + (i + 1 < page.size() ? " " : ""), kind});
  }
}

std::string PYGetCandText(int slot) { return PYCandWords.page[size_t(slot)].Text(); }

// Only a plain character of the dictionary can be added, and only once. The first one for an input
// creates the group under strFindString. The slot must be on the current page.
void PYAddFreq(int slot) {
  const PinyinCandidate& candidate = PYCandWords.page[size_t(slot)];
  if (candidate.kind != PYCAND_BASE || IsSymbolSearch() || PYIsInFreq(candidate.Base().Text())) return;
  if (!pCurFreq) pCurFreq = &pyFreq.emplace_back(FreqGroup{strFindString, false, {}});
  pCurFreq->chars.push_back({{}, candidate.Text(), candidate.syllable, 0, 0});
  CountFreqChange();
}

void PYDelFreq(int slot) {
  // A copy, because Clear below empties the page it comes from.
  const PinyinCandidate candidate = PYCandWords.page[size_t(slot)];
  if (candidate.kind != PYCAND_FREQ) return;
  PYCandWords.Clear();  // no slot may point at it any more
  // Compared by address, so exactly the entry on the page goes and not another with the same text.
  pCurFreq->chars.remove_if([&](const FreqChar& one) { return &one == candidate.freq; });
  CountFreqChange();
}

// ---- Words that may follow

namespace {

// The word whose followers are sought, and its pinyin code; they are set together, with two bytes
// for each character in both.
std::string strPYLegendSource, strPYLegendMap;
BaseChar* pyBaseForLengend;
Pages<PinyinCandidate> PYLegendCandWords = {
    {}, {}, iLegendCandWordCount, iCurrentLegendCandPage, iLegendCandPageCount};

bool FindLegendBase() {
  // Phrases are kept under their first character, so the first two bytes of the source are enough
  // to find them.
  int syllable = GetBaseMapIndex(strPYLegendMap),
      character = GetBaseIndex(syllable, strPYLegendSource.substr(0, 2));
  pyBaseForLengend = character < 0 ? nullptr : &PYFAList[size_t(syllable)].bases[size_t(character)];
  return pyBaseForLengend;
}

// One character more than the source. A single character is followed by what makes a word of two.
bool Follows(const PinyinPhrase& phrase) {
  // The phrase lacks its first character, so its length equals the source's when the whole word is
  // one character longer. For a source of two characters, 4 bytes, it must hold 4 bytes and begin
  // with the source's second character.
  return phrase.length == strPYLegendSource.size() &&
         phrase.Text().starts_with(std::string_view(strPYLegendSource).substr(2)) && !phrase.bShown();
}

void FillLegendPage() {
  // All that Follows lets through are of one length, so hits alone decide.
  Best<PinyinCandidate, decltype(&RanksByHits)> best(PYLegendCandWords.Room(), RanksByHits);
  auto takeAll = [&](auto& phrases) {
    for (auto& phrase : phrases) {
      if (Follows(phrase)) best.Offer({PYCAND_PHRASE, &phrase, 0, 0, &phrase});
    }
  };
  takeAll(pyBaseForLengend->phrases);
  takeAll(pyBaseForLengend->userPhrases);
  PYLegendCandWords.Append(best.List());
  // Without paging, whatever did not fit is not announced as a further page.
  PYLegendCandWords.Show(best.LeftSomeOut() && !bDisablePagingInLegend);
}

}  // namespace

// Takes effect with the next PYGetLegendCandWords(kNewSearch), which looks up the new first
// character.
void SetLegendSource(std::string text, std::string map) {
  strPYLegendSource = std::move(text);
  strPYLegendMap = std::move(map);
}

KeyResult PYGetLegendCandWords(int mode) {
  if (strPYLegendSource.empty()) return KEYRESULT_TO_PROCESS;
  if (mode == kNewSearch) {
    // Stays off if the search finds nothing, so that PYGetCandWords goes back to the typed input.
    bIsInLegend = false;
    PYLegendCandWords.Clear();
    PYResetFlags();
    if (!FindLegendBase()) return KEYRESULT_TO_PROCESS;
  } else if (KeyResult result = PYLegendCandWords.Turn(mode); result != KEYRESULT_SHOW_CANDWORDS) {
    return result;
  }
  if (mode != kPreviousPage) FillLegendPage();

  messageUp = {{"联想：", kTip}, {strPYLegendSource, kInput}};
  messageDown.clear();
  const auto& page = PYLegendCandWords.page;
  for (size_t i = 0; i < page.size(); ++i) {
    // Shows only the new part: for a source of 4 bytes the phrase's first 2 repeat the source and
    // are cut off.
    std::string text(page[i].phrase->Text().substr(strPYLegendSource.size() - 2));
    messageDown.push_back({CandidateLabel(int(i), false), kIndex});
    messageDown.push_back({text + (i + 1 < page.size() ? " " : ""), i == 0 ? kFirstCandidate : kOther});
  }
  // An empty page ends this mode, though the cleared messages are still to be shown.
  bIsInLegend = !page.empty();
  return KEYRESULT_SHOW_CANDWORDS;
}

bool PYGetLegendCandWord(int slot, std::string& word) {
  const auto& page = PYLegendCandWords.page;
  if (page.empty()) return false;
  // A slot beyond the page means its last word.
  const PinyinPhrase& phrase = *page[std::min(size_t(slot), page.size() - 1)].phrase;
  size_t skip = strPYLegendSource.size() - 2;
  word = phrase.Text().substr(skip);
  // The word just taken becomes the next source, so suggestions follow one another. Both parts are
  // cut alike, which keeps text and code in step.
  SetLegendSource(word, std::string(phrase.Map().substr(skip)));
  PYGetLegendCandWords(kNewSearch);
  return true;
}

}  // namespace ktv::py
