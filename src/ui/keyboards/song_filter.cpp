#include "ui/keyboards/song_filter.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "device/command_line.h"
#include "ktv/net/query.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/window/background.h"
#include "ui/window/page_context.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

PageStackRecord PageStack, ActorPage;
char szHandWriteMsg[128];

// clang-format off
const char gnKoreanChar[33][3] = {"\xa4\xb1", "\xa4\xd0", "\xa4\xba", "\xa4\xb7", "\xa4\xa7", "\xa4\xa9", "\xa4\xbe", "\xa4\xc7", "\xa4\xc1", "\xa4\xc3", "\xa4\xbf", "\xa4\xd3", "\xa4\xd1", "\xa4\xcc", "\xa4\xc0", "\xa4\xc4", "\xa4\xb2", "\xa4\xa1", "\xa4\xa4", "\xa4\xb5", "\xa4\xc5", "\xa4\xbd", "\xa4\xb8", "\xa4\xbc", "\xa4\xcb", "\xa4\xbb", "\xa4\xb3", "\xa4\xb9", "\xa4\xa8", "\xa4\xa2", "\xa4\xb6", "\xa4\xc2", "\xa4\xc6"};
const char gnJapaneseChar[50][3] = {"\x82\xc8", "\x82\xe0", "\x82\xde", "\x82\xca", "\x82\xb7", "\x82\xcb", "\x82\xcc", "\x82\xcd", "\x82\xc2", "\x82\xd0", "\x82\xd3", "\x82\xd6", "\x82\xe4", "\x82\xe2", "\x82\xc1", "\x82\xc4", "\x82\xb3", "\x82\xb9", "\x82\xc9", "\x82\xbb", "\x82\xbf", "\x82\xdf", "\x82\xb5", "\x82\xdd", "\x82\xbd", "\x82\xdc", "\x82\xa0", "\x82\xa2", "\x82\xa4", "\x82\xa6", "\x82\xa8", "\x82\xa9", "\x82\xab", "\x82\xad", "\x82\xaf", "\x82\xb1", "\x82\xf1", "\x82\xc6", "\x82\xe9", "\x82\xd9", "\x82\xeb", "\x82\xe6", "\x82\xed", "\x82\xf0", "\x81\x4b", "\x81\x5b", "\x81\x4a", "\x82\xe7", "\x82\xe8", "\x82\xea"};
// clang-format on

constexpr uint64_t kTopByte = 0xffull << 56, kFifthByte = 0xffull << 32, kFiveBytes = (1ull << 40) - 1;
constexpr size_t kMostLetters = 16;

void PageStackRecord::AddLetter(uint8_t code) {
  uint64_t& word = ullSpell1 & kTopByte ? ullSpell2 : ullSpell1;
  if (!(word & kTopByte)) word = word << 8 | code;
}

bool PageStackRecord::RemoveLetter() {
  uint64_t& word = ullSpell2 ? ullSpell2 : ullSpell1;
  if (!word) return false;
  word >>= 8;
  return true;
}

void PageStackRecord::AddStroke(uint8_t code) {
  if (!(ullHeadStroke & kFifthByte)) ullHeadStroke = (ullHeadStroke << 8 | code) & kFiveBytes;
}

uint64_t PageStackRecord::DropLetters() {
  ullSpell2 = 0;
  return std::exchange(ullSpell1, 0);
}

void PageStackRecord::DropForWritten() {
  DropLetters();
  ullHeadStroke = nLanguageID = nTypeID = bKeep = 0;
}

void PageStackRecord::Drop() { *this = {.nSelectID = nSelectID, .nSubTypeID = nSubTypeID}; }

PageStackRecord& FilterOf(const WindowRecord* view) {
  return (ModuleOf(view) & 0xfff00000) == kSingerSongsPage ? ActorPage : PageStack;
}

// ---- Keys

constexpr int kKorean = 7, kJapanese = 6;

int LanguageOfKeyboard(int kind) {
  return kind == KEYBOARD_KOREAN ? kKorean : kind == KEYBOARD_JAPANESE ? kJapanese : 0;
}

bool UseKeyboard(int kind, PageStackRecord& filter) {
  const int language = LanguageOfKeyboard(kind);
  if (language == LanguageOfKeyboard(std::exchange(filter.keyboard, kind))) return false;
  const bool wasInForce = filter.bKeep;
  filter.DropLetters();
  filter.nLanguageID = 0;
  filter.bKeep = wasInForce && filter.HasFilter();
  filter.nLanguageID = language;
  return wasInForce;
}

bool EditFilter(int kind, uint32_t command, PageStackRecord& filter) {
  switch (command) {
    case kBackspaceKey:
      return filter.RemoveLetter();
    case kClearKey:
      return filter.DropLetters() != 0;
    case kStrokeBackspaceKey:
      filter.ullHeadStroke >>= 8;
      return true;
    case kStrokeClearKey:
      filter.ullHeadStroke = 0;
      return true;
  }
  const int key = KeyNumber(KeysOf(kind), command);
  if (key < 0) return false;
  UseKeyboard(kind, filter);
  switch (kind) {
    case KEYBOARD_STROKE:
      filter.AddStroke(uint8_t(key + 1));
      return true;
    case KEYBOARD_LENGTH:
      filter.wNameLength = uint16_t(&filter == &PageStack ? std::min(key + 1, 9) : key + 1);
      return true;
    case KEYBOARD_LANGUAGE:
      filter.nLanguageID = key + 2;
      if (&filter == &PageStack && (filter.nLanguageID == kJapanese || filter.nLanguageID == kKorean))
        filter.DropLetters();
      return true;
  }
  if (int language = LanguageOfKeyboard(kind)) filter.nLanguageID = language;
  filter.AddLetter(uint8_t(65 + key));
  return true;
}

// ---- In requests

static std::string Bytes(uint64_t word) {
  std::string codes;
  for (int shift = 56; shift >= 0; shift -= 8)
    if (char code = char(word >> shift)) codes += code;
  return codes;
}

std::string TypedCodes(const PageStackRecord& filter) {
  return Bytes(filter.ullSpell1) + Bytes(filter.ullSpell2);
}

std::string TypedStrokes(const PageStackRecord& filter) {
  std::string strokes = Bytes(filter.ullHeadStroke & kFiveBytes);
  for (char& stroke : strokes) stroke = stroke == 10 ? '0' : char('0' + stroke);
  return strokes;
}

std::string LettersText(const PageStackRecord& filter, bool signs) {
  constexpr std::string_view kSigns = "0123456789+()*&./:;<=>?@";
  std::string first = Bytes(filter.ullSpell1);
  if (signs)
    for (char& code : first)
      if (size_t sign = size_t(uint8_t(code)) - 91; sign < kSigns.size()) code = kSigns[sign];
  std::string text = first + Bytes(filter.ullSpell2);
  return text.empty() ? "NULL" : text.substr(0, kMostLetters);
}

std::string StrokesText(const PageStackRecord& filter) {
  std::string text = TypedStrokes(filter);
  return text.empty() ? "NULL" : text;
}

// ---- Which letter can follow

static std::string LetterQuestion(const WindowRecord& view, int ofKeyboard) {
  const PageStackRecord& filter = FilterOf(&view);
  const std::string letters = LettersText(filter, &filter == &PageStack), strokes = StrokesText(filter);
  const uint32_t page = view.dwModuleID & 0xfff00000;
  const int length = filter.wNameLength, language = ofKeyboard ? ofKeyboard : filter.nLanguageID;
  const int singer = &filter == &ActorPage ? filter.nSelectID : 0;

  if (page == kThemeSongsPage)
    return CommandText(
        "NewCanSelectLetter_NewMediaType Length:%d Sound_Sequence:%s LanguageID:%d TypeID:%d "
        "HeadStroke_Sequence:%s STB_IP:%s MediaSubTypeID:%d\r\n\r\n",
        length, letters.c_str(), language, filter.nSelectID, strokes.c_str(), m_szMyIP, filter.nSubTypeID);
  if (page == kAllSongsPage && gnCurSongModuleID > 0) {
    if (gnThemeSelectID > 0 && !gnNewModuleType)
      return CommandText(
          "CanSelectLetterSelectedTemplate_NewCustomSong Length:%d Sound_Sequence:%s LanguageID:%d "
          "ModuleID:%d HeadStroke_Sequence:%s STB_IP:%s TemplateID:%d Ver:%d\r\n\r\n",
          length, letters.c_str(), language, int(gnCurSongModuleID), strokes.c_str(), m_szMyIP,
          int(gnThemeSelectID), 1);
    return CommandText(
        "CanSelectLetter_NewCustomSong Length:%d Sound_Sequence:%s LanguageID:%d ModuleID:%d "
        "HeadStroke_Sequence:%s STB_IP:%s\r\n\r\n",
        length, letters.c_str(), language, int(gnCurSongModuleID), strokes.c_str(), m_szMyIP);
  }

  struct Form {
    uint32_t page;
    const char* list;  // in the command's name
    bool ownScripts;   // the Korean and the Japanese keyboard ask in another way
  };
  static constexpr Form kForms[] = {{kSingerSongsPage, "", true},        {kNewSongsPage, "", true},
                                    {kAllSongsPage, "", true},           {kScoredSongsPage, "Score_", false},
                                    {kSoundChartPage, "WavMp3_", false}, {kMedleyPage, "ChuanShao_", false}};
  const Form* form =
      std::find_if(std::begin(kForms), std::end(kForms), [&](auto& f) { return f.page == page; });
  if (form == std::end(kForms)) return {};

  const int isNew = page == kNewSongsPage;
  if (form->ownScripts && ofKeyboard)
    return CommandText(
        "Lookup_CanSelectLetterMark Length:%d Sound_Sequence:%s IsNewSong:%d LanguageMark:%d "
        "LanguageID:%d TypeID:0 ActorID:%d STB_IP:%s\r\n\r\n",
        length, letters.c_str(), isNew, 0, language, singer, m_szMyIP);
  const bool medley = page == kMedleyPage;
  return CommandText(
      "Lookup_%sCanSelectLetter_WINPHONE%s Length:%d Sound_Sequence:%s IsNewSong:%d LanguageID:%d "
      "TypeID:0 ActorID:%d HeadStroke_Sequence:%s nHot:%d STB_IP:%s%s\r\n\r\n",
      form->list, medley ? "Length" : "", length, letters.c_str(), isNew, language, singer, strokes.c_str(),
      filter.nTypeID, m_szMyIP, medley ? " Version:2" : "");
}

uint64_t SelectableLetters(const WindowRecord& view, int language) {
  constexpr uint64_t kAll = ~0ull;
  const uint32_t page = view.dwModuleID;
  if (page == kUserShowPage || page == kPartnerSongsPage ||
      (page & 0xfff00000) == MODULE_CLIENTVIEW_ACTORSELVIEW)
    return kAll;
  if (TypedCodes(FilterOf(&view)).size() >= kMostLetters) return 0;
  std::string question = LetterQuestion(view, language);
  if (question.empty()) return 0;
  auto answer = Query<uint64_t>(Ask::kVenue, question);
  return answer.empty() ? 0 : answer[0];
}

}  // namespace ktv
