#include "ui/keyboards/spelling_keyboard.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/play_state.h"
#include "ktv/room/notices.h"
#include "osd/caption.h"
#include "ui/keyboards/greeting_box.h"
#include "ui/keyboards/pinyin_input.h"
#include "ui/keyboards/spelling_keys.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

WritingDesk gSpellingDesk;

namespace {

using namespace spelling;

constexpr char kSource[] = "ui/spelling_keyboard";
constexpr int kWords = 5, kMostLetters = 32;
constexpr KRRect kTextPlace = {16, 4, 400, 28};

const SpellingField* opening = nullptr;  // while OpenSpellingKeyboard is at work
SpellingField field;
PinyinInput pinyin(kMostLetters);
std::string typed;  // without the pinyin
bool isEnglish = false, showsNumbers = false;

WindowRecord* Open() {
  auto isKeyboard = [](const WindowRecord* menu) {
    return menu && (menu->dwTopID == kSpellingPopUp || menu->dwTopID == kWritingPopUp);
  };
  return isKeyboard(gpCurSecondaryTopMenu) ? gpCurSecondaryTopMenu
         : isKeyboard(gpCurTopMenu)        ? gpCurTopMenu
                                           : nullptr;
}

bool IsWriting(const WindowRecord& menu) { return menu.dwTopID == kWritingPopUp; }

bool IsLetter(uint32_t key) {
  const uint32_t kind = key >> 20;
  return (kind == 0x603 || kind == 0x604) && (key & 255) >= 'a' && (key & 255) <= 'z';
}
bool IsSign(uint32_t key) {  // digits too
  const uint32_t kind = key >> 20;
  return key == kDotCom || ((kind == 0x601 || kind == 0x602) && (key & 255) >= ' ' && (key & 255) < 127);
}

bool IsTyped(const WindowRecord&, uint32_t key) {
  constexpr uint32_t kOthers[] = {kBackspace, kBackspace2, kNextWords, kPreviousWords, kPad};
  return IsLetter(key) || IsSign(key) || std::ranges::count(kOthers, key);
}

// Each letter and each chosen word brings others.
uint64_t WordOn(const WindowRecord& menu, const Hotspot& key) {
  const uint32_t kind = key.dwID & ~15u;
  return kind == kWord || kind == kCandidate ? std::hash<std::string_view>()(menu.czNavigation) : 0;
}

// ---- The text

size_t Caret() {
  return gpGreetingTopPanel ? std::min(size_t(std::max<int>(gnSearchNum, 0)), typed.size()) : typed.size();
}

// It may have been a password.
void WipeText() {
  typed.resize(typed.capacity());
  explicit_bzero(typed.data(), typed.size());
  typed.clear();
}

void MoveCaret(size_t to) {
  gnSearchNum = int(to);
  gnSearLable = 1;
}

void ShowText(WindowRecord& menu) {
  std::string text = typed;
  menu.SetText(text.insert(Caret(), pinyin.Shown()));
  if (gpGreetingTopPanel) {
    gpGreetingTopPanel->Initialize(intptr_t(menu.czNavigation));
    gpGreetingTopPanel->Draw();
    gpGreetingTopPanel->Show();
  }
  if (field.changed) field.changed(menu.czNavigation);
  if (Open() != &menu) return;  // the page has closed it
  menu.Draw();
  menu.Show();
  gSpellingDesk.DrawInk(ghDC);
}

void Insert(std::string_view text) {
  if (typed.size() + text.size() > size_t(field.most)) return;
  const size_t caret = Caret();
  typed.insert(caret, text);
  MoveCaret(caret + text.size());
}

void RemoveBeforeCaret() {
  const size_t caret = Caret(), from = gbk::Before(typed, caret);
  typed.erase(from, caret - from);
  MoveCaret(from);
}

// ---- Drawing

struct Look {
  bool live;
  HotspotState state;
};

Look LookOf(const WindowRecord& menu, uint32_t key) {
  constexpr Look kShown = {true, kNormal}, kHidden = {false, kDisabled};
  const bool writing = IsWriting(menu), numbers = showsNumbers || field.onlyDigits;
  auto when = [&](bool shown) { return shown ? kShown : kHidden; };
  auto usable = [](bool can) { return Look{true, can ? kNormal : kDisabled}; };
  const uint32_t number = key & 15;
  if (IsLetter(key)) return when(!writing && !numbers);
  if (IsSign(key)) {
    const bool isDigit = key >> 20 == 0x601 && (key & 255) >= '0' && (key & 255) <= '9';
    const bool isSpace = (key & 255) == ' ' && key != kDotCom;
    return when(!writing && (isSpace ? !field.onlyDigits : numbers && (isDigit || !field.onlyDigits)));
  }
  switch (key & ~15u) {
    case kWord:
      return when(!writing && number <= pinyin.Words().size());
    case kCandidate:
      return when(writing && number <= gbk::Count(gSpellingDesk.Candidates()));
  }
  switch (key) {
    case kPad:
      return when(writing);
    case kNextWords:
      return usable(!writing && pinyin.HasNext());
    case kPreviousWords:
      return usable(!writing && pinyin.HasPrevious());
    case kLetters:
      return field.onlyDigits ? Look{true, kDisabled} : when(numbers);
    case kNumbers:
      return when(!numbers);
    case kLanguage:
    case kLanguage2:
      return usable(!writing && !field.onlyDigits);
    case kSpelling:
      return {true, writing ? kNormal : kHeld};
    case kWriting:
      return {true, field.onlyDigits ? kDisabled : writing ? kHeld : kNormal};
  }
  return kShown;
}

bool IsBarred(uint32_t key) {
  constexpr std::string_view kAccountSigns = "0123456789@._";
  if (key == kLanguage || key == kLanguage2) return field.onlyEnglish;
  if (!field.ofAccount || key == kDotCom) return false;
  return key == kWriting || (IsSign(key) && kAccountSigns.find(char(key & 255)) == kAccountSigns.npos);
}

void UpdateKeys(WindowRecord& menu) {
  for (Hotspot& key : menu.Hotspots()) {
    const Look look = LookOf(menu, key.dwID);
    SetLiveIf(key, look.live, IsBarred(key.dwID) ? kDisabled : look.state);
  }
}

TextStyle Style(int size) { return {.font = LanguageFont(0), .size = size, .colour = kInk}; }

// A long word is written smaller: its neighbour begins where the cell ends.
void WriteInCell(WindowRecord& menu, Canvas& canvas, uint32_t key, std::string_view text, int size) {
  const Hotspot* cell = menu.Find(key);
  if (!cell || text.empty()) return;
  const KRRect place = PlaceOf(menu, cell->rcHotspot);
  size = std::min(size, 2 * (place.right - place.left) / int(text.size()));
  canvas.WriteCentred((place.left + place.right) / 2, (place.top + place.bottom - size) / 2 - 1, text,
                      Style(size));
}

void DrawWords(WindowRecord& menu, Canvas& canvas) {
  for (uint32_t key = kWord; const std::string& word : pinyin.Words())
    WriteInCell(menu, canvas, ++key, word, 18);
}

void DrawCandidates(WindowRecord& menu, Canvas& canvas) {
  std::string_view rest = gSpellingDesk.Candidates();
  for (uint32_t key = kCandidate; !rest.empty();) WriteInCell(menu, canvas, ++key, gbk::Next(rest), 24);
}

int Draw(WindowRecord& menu, int) {
  UpdateKeys(menu);
  Canvas canvas(BeginPopUp(menu));
  const KRRect line = PlaceOf(menu, kTextPlace);
  TextStyle style = Style(20);
  style.laidOut = true;
  const std::string stars(typed.size(), '*');
  std::string_view text = field.isSecret ? stars.c_str() : menu.czNavigation;
  while (!text.empty() && canvas.Width(text, style) > line.right - line.left)
    gbk::Next(text);  // its end matters
  const int end = canvas.Write(line.left, line.top, text, style, line.right + style.size);
  if (!gpGreetingTopPanel) canvas.Write(text.empty() ? line.left : end, line.top, "|", Style(20));
  if (!field.onlyDigits)
    canvas.Write(menu.rcWindow.right - 50, line.top + 2, isEnglish ? "英" : "中", Style(18));
  IsWriting(menu) ? DrawCandidates(menu, canvas) : DrawWords(menu, canvas);
  return 1;
}

// The words lie over their keys.
void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  const uint32_t kind = key ? key->dwID & ~15u : 0;
  if (kind != kWord && kind != kCandidate) return ShowFramed(menu, key, code);
  menu.Draw();
  ShowContent(menu, ContentOf(menu), PlaceOf(menu, key->rcHotspot));
}

// ---- Keys

void SendGreeting(const char* text) {
  if (!*text || !gpGreetingTopPanel) return;
  WindowRecord& menu = *Open();
  gbk::Copy(gszGreetingMsg, text);
  STBSendInfo(47, 0);  // from a client box to its main box
  if (gBoxType == kMainBox) SetOsdShowWord(gszGreetingMsg, kCaptionMessage, 1, 0);
  typed.clear();
  MoveCaret(0);
  menu.SetText({});
  gpGreetingTopPanel->Initialize();
  gpGreetingTopPanel->Draw();
  gpGreetingTopPanel->Show(nullptr, kShowGreetingSent);
  menu.Draw();
  menu.Show();
}

void SearchSongs(const char* text) {
  CloseSpellingKeyboard();
  gbk::Copy(strSaveTopNavigation, text);
  bIsSearch = 1;
  m_nSearchType = 0;
  SwitchView(CLIENTVIEW_SEARCHRESULT, {.effect = 5});
}

// The letters of an unfinished pinyin stay as they are; a second tap confirms. What is being written is read
// first.
void Confirm(WindowRecord& menu) {
  if (pinyin.IsOpen()) {
    Insert(pinyin.Drop());
    return ShowText(menu);
  }
  if (IsWriting(menu) && gSpellingDesk.IsBusy()) return gSpellingDesk.WhenRead([&menu] { Confirm(menu); });
  field.confirmed ? field.confirmed(std::string(typed).c_str()) : CloseSpellingKeyboard();
}

void OpenDesk(WindowRecord& menu) {
  Hotspot* pad = menu.Find(kPad);
  gSpellingDesk.Open({.window = &menu,
                      .pads = pad ? std::vector<KRRect>{pad->rcHotspot} : std::vector<KRRect>{},
                      .most = field.most / 2,
                      .paper = [] { return ghDC; },
                      .wiped =
                          [] {
                            if (WindowRecord* keyboard = Open()) keyboard->Show();
                          },
                      .changed =
                          [] {
                            WindowRecord* keyboard = Open();
                            if (!keyboard) return;
                            typed = gbk::Cut(keyboard->czNavigation, size_t(field.most));
                            MoveCaret(typed.size());
                            ShowText(*keyboard);
                          }});
}

void TurnTo(WindowRecord& menu, uint32_t page) {
  if (menu.dwTopID == page) return;
  pinyin.Drop();
  menu.dwTopID = page;
  menu.SetText(typed);
  page == kWritingPopUp ? OpenDesk(menu) : gSpellingDesk.Close();
  ShowText(menu);
}

void PressLetter(char letter) {
  if (isEnglish)
    Insert({&letter, 1});
  else if (typed.size() < size_t(field.most))
    pinyin.Type(letter);
}

void PressSign(uint32_t key) {
  if (pinyin.IsOpen()) return;
  const char sign = char(key & 255);
  if (key == kDotCom)
    Insert(".com");
  else if (!field.onlyDigits || (sign >= '0' && sign <= '9'))
    Insert(sign == '.' && !isEnglish ? std::string_view("。") : std::string_view(&sign, 1));
}

void PressBackspace(WindowRecord& menu) {
  if (pinyin.IsOpen()) return pinyin.Backspace();
  if (IsWriting(menu) && gSpellingDesk.IsBusy()) return;
  RemoveBeforeCaret();
  menu.SetText(typed);
  if (IsWriting(menu)) gSpellingDesk.TextChanged();
}

void PressClear(WindowRecord& menu) {
  pinyin.Drop();
  typed.clear();
  MoveCaret(0);
  menu.SetText({});
  if (IsWriting(menu)) OpenDesk(menu);
}

void ChooseCandidate(WindowRecord& menu, int number) {
  if (!gSpellingDesk.Choose(number)) return;
  typed = menu.czNavigation;
}

int HandleLBtnUp(WindowRecord& menu, uint32_t key) {
  const int number = int(key & 15) - 1;
  if (IsLetter(key)) {
    PressLetter(char(key & 255));
  } else if (IsSign(key)) {
    PressSign(key);
  } else if ((key & ~15u) == kWord) {
    if (auto phrase = pinyin.Choose(number))
      Insert(field.ofAccount ? gbk::Cut(*phrase, size_t(field.most) - typed.size()) : *phrase);
  } else if ((key & ~15u) == kCandidate) {
    ChooseCandidate(menu, number);
  } else {
    switch (key) {
      case kNextWords:
      case kPreviousWords:
        pinyin.Turn(key == kNextWords);
        break;
      case kBackspace:
      case kBackspace2:
        PressBackspace(menu);
        break;
      case kClear:
      case kClearAll:
        PressClear(menu);
        break;
      case kLanguage:
      case kLanguage2:
        pinyin.Drop();
        isEnglish = !isEnglish;
        break;
      case kLetters:
      case kNumbers:
        pinyin.Drop();
        showsNumbers = key == kNumbers;
        break;
      case kSpelling:
        TurnTo(menu, kSpellingPopUp);
        return 1;
      case kWriting:
        TurnTo(menu, kWritingPopUp);
        return 1;
      case kOk:
      case kSend:
      case kSearch:
        Confirm(menu);
        return 1;
      default:
        return 1;
    }
  }
  ShowText(menu);
  return 1;
}

// ---- The pen

void LButtonDown(WindowRecord& menu, uint32_t, int x, int y) {
  if (!gSpellingDesk.PenDown(x, y)) PressButtonAt(menu, x, y);
}
void MouseMove(WindowRecord&, uint32_t, int x, int y) { gSpellingDesk.PenMove(x, y); }
void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  if (!gSpellingDesk.PenUp(x, y)) ReleaseButtonAt(menu, x, y);
}

// ---- Its life

void Destroy(WindowRecord& menu) {
  if (pinyin.IsOpen()) {  // the letters stay as they are, as when they are confirmed
    Insert(pinyin.Drop());
    if (field.changed) field.changed(typed.c_str());
  }
  gSpellingDesk.Close();
  WipeText();
  if (const auto closed = std::exchange(field, {}).closed) closed();
  strSaveTopNavigation[0] = 0;
  if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
}

void Create(WindowRecord& menu, KRPoint corner) {
  if (!opening) {
    DebugLog(kSource, __LINE__, "keyboard 0x%x has no field: it stays closed\n", menu.dwModuleID);
    return ClosePopUp(menu);
  }
  if (menu.Hotspots().empty()) MakePlainKeys(menu);
  menu.lPageSize = kWords;
  field = {};
  isEnglish = showsNumbers = false;
  typed.clear();
  menu.SetText({});
  SetUpPopUp(menu,
             {.place = {corner.x, corner.y, corner.x + kWidth, corner.y + kHeight},
              .pageAgain = PageAgain::kWithNeighbours},
             {.Destroy = Destroy,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = HandleLBtnUp,
              .Draw = Draw,
              .Show = Show,
              .RecordOf = WordOn,
              .Counts = IsTyped});
}

}  // namespace

void TypeInto(const SpellingField& other) {
  WindowRecord* menu = Open();
  if (!menu) return;
  pinyin.Drop();
  WipeText();
  typed.reserve(size_t(other.most));  // so that it leaves no copies behind
  typed = gbk::Cut(other.text, size_t(other.most));
  field = other;
  field.text = {};
  isEnglish = other.english;
  showsNumbers = other.onlyDigits || other.digitsFirst;
  menu->SetText(typed);
  if (other.onlyDigits) menu->dwTopID = kSpellingPopUp;
  IsWriting(*menu) ? OpenDesk(*menu) : gSpellingDesk.Close();
  menu->Draw();
  menu->Show();
}

static Opening OpeningFor(const SpellingField& wanted, uint32_t page = kSpellingPopUp) {
  return {.top = page,
          .beforeCreate =
              [&](WindowRecord&) { opening = wanted.changed || wanted.confirmed ? &wanted : nullptr; },
          .afterInitialize = [](WindowRecord&) { TypeInto(*std::exchange(opening, nullptr)); }};
}

WindowRecord* OpenSpellingKeyboard(int index, const SpellingField& wanted, bool over) {
  // The community's keyboard opens as it was left.
  const bool writes = index == kMasterSpellMenu && IsWriting(gTopMenu[index]);
  const Opening how = OpeningFor(wanted, writes ? kWritingPopUp : kSpellingPopUp);
  return over ? OpenSecondaryTopMenu(index, how) : OpenTopMenu(index, how);
}

void OpenCommunityKeyboard(const SpellingField& wanted) {
  static WindowRecord menu;
  menu.dwModuleID = kCommunitySpellPopUp;
  menu.hBGBitmap = gTopMenu[kInputSpellMenu].hBGBitmap;
  menu.pHotspot = gTopMenu[kInputSpellMenu].pHotspot;
  menu.on.Create = InputSpellTopMenuCreate;
  OpenSecondaryTopMenu(menu, OpeningFor(wanted));
}

void OpenWordSearch() { OpenSpellingKeyboard(kInputSpellMenu, {.confirmed = SearchSongs}); }

void LimitTyping(int most) { field.most = most; }

void CloseSpellingKeyboard() {
  if (WindowRecord* menu = Open()) ClosePopUp(*menu);
}

void OpenGreetings() {
  CloseTopMenu();
  if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
  if (!OpenSpellingKeyboard(kInputSpellMenu, {.most = kLongestGreeting, .confirmed = SendGreeting})) return;
  gpGreetingTopPanel = &gGreetingTopPanel;
  MoveCaret(0);
  gpGreetingTopPanel->Initialize();
  gpGreetingTopPanel->Draw();
  gpGreetingTopPanel->Appear();
}

void InputSpellTopMenuCreate(WindowRecord& menu) { Create(menu, {260, 230}); }
void CallTaxiInputSpellTopMenuCreate(WindowRecord& menu) {
  Create(menu, ModuleOf(gpCurClientView) == kMovieHomePage ? KRPoint{109, 161} : KRPoint{260, 230});
}
void TopMenuMasterInputSpellCreate(WindowRecord& menu) { Create(menu, {480, 230}); }
void VipeSpellTopMenuCreate(WindowRecord& menu) { Create(menu, {450, 225}); }

// It has the others' keys on a body of its own.
void SurveyInPutSpellTopPanelCreate(WindowRecord& menu) {
  Create(menu, {260, 335});
  HDC loaded = nullptr;
  if (!KRInitDcWithPngPic("surveyInput.png", kFromSkin, &loaded, nullptr, nullptr)) return;
  const MemoryDC body(loaded);
  if (HDC stretched = CreateCompatibleDCEx(ghDC, kWidth, kHeight)) {
    LayScaled(stretched, {0, 0, kWidth, kHeight}, body.get());
    menu.hBGBitmap = OwnPicture(stretched);
  }
}

}  // namespace ktv
