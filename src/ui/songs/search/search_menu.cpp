/*
 * Runs the search pop-up: keys, pinyin or handwriting make a text, a row of words offers what
 * matches, and a search opens the result page or asks it anew. A released key goes through
 * HandleLBtnUp, which changes typed, pinyin or desk; most changes end in TextChanged, which sets
 * the window's text, looks for words and redraws. LookOf derives the keys' states from this shared
 * state at each drawing. The window's text is typed with the unfinished pinyin behind it, or the
 * placeholder while isFresh holds. The state is file-wide, so creating and destroying the pop-up
 * have to reset it.
 */
#include "ui/songs/search/search_menu.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>

#include "PY_Input/engine.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/play_state.h"
#include "ui/bars/panels.h"
#include "ui/bars/right_top_panel.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/keyboards/handwriting.h"
#include "ui/keyboards/pinyin_input.h"
#include "ui/keyboards/search_pictures.h"
#include "ui/songs/search/search_words.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// 22 bytes are 11 characters of two bytes, which is also the limit given to the writing desk.
// Japanese and Korean codes stop at 8.
constexpr size_t kMostBytes = 22, kMostCodes = 8, kMostPinyin = 31;
constexpr KRRect kPad = {11, 178, 669, 386};
constexpr int kRowTop = 50, kRowHeight = 61, kTextX = 10, kTextY = 15;
constexpr int kMovedLetters = 36;  // the lowest row of letters makes room for the numbers key
constexpr int kPlaceholder = 222;

// Letters, digits and the space are not listed: their top twelve bits are 0x601 to 0x604 and the
// lowest byte is the sign itself.
enum Key : uint32_t {
  kSearch = 0x61200000,
  kDelete = 0x61400000,
  kLetters = 0x61a00000,
  kNumbers = 0x61b00000,
  kNextPage = 0x61c00000,
  kPreviousPage = 0x61d00000,
  kClear = 0x62700000,
  kBar = 0x62800000,
  kPadKey = 0xf0400001,
  // With numbers from 1 in the lowest bits
  kHotWord = 0x91000000,
  kPinyinWord = 0x19202000,
  kCandidate = 0xf0402000,
  // Setting the top four bits of a SearchTab gives its key, and masking them off gives the tab
  // back.
  kTab = 0xfdef0000,
};

struct Tab {
  SearchTab id;
  const char* caption;
  int origin;    // gnSearchID of songs that are found there
  int search;    // how the result page asks
  int keyboard;  // whose keys are shown, and typed as codes; 0: others
};
// Has to stay in the order of the SearchTab values, because TabOf takes the distance from the
// first one as index.
constexpr Tab kTabs[] = {
    {SEARCHTAB_INITIALS, "首字母", 0x03, 4, KEYBOARD_PINYIN},
    {SEARCHTAB_PINYIN, "全拼", 0x81, 1, 0},
    {SEARCHTAB_JAPANESE, "日文", 0x101, 5, KEYBOARD_JAPANESE},
    {SEARCHTAB_KOREAN, "韩文", 0x201, 6, KEYBOARD_KOREAN},
    {SEARCHTAB_ENGLISH, "英文", 0x81, 1, 0},
    {SEARCHTAB_HANDWRITE, "手写", 0x05, 1, 0},
};

// What the guest has typed. Letter codes in the tabs with a keyboard of their own, else text.
std::string typed;
bool isFresh = false;  // nothing yet: the bar shows what can be searched
bool showsNumbers = false;
// True just while Search closes the pop-up; it tells ShowWhatLayBelow not to bring the old page to
// the screen.
bool isStarting = false;  // the result page comes next
// Bit 0 stands for code 65, bit 1 for 66 and so on. Suggest sets it in the tabs with a keyboard of
// their own; the text tabs do not read it.
uint64_t usableLetters = 0;
// Counted from the left edge of the window; DrawBar sets it and Blink uses it.
int cursorX = 0;
PinyinInput pinyin(kMostPinyin);
WordRow words;
WritingDesk desk;
Worker cursor;

// Null as soon as the pop-up is closed or another one is current. Code that runs later, such as
// the cursor and the desk's callbacks, asks here instead of holding on to a window.
WindowRecord* Open() { return ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SEARCH ? gpCurTopMenu : nullptr; }
const Tab& TabOf(const WindowRecord& menu) {
  // An id below the first one wraps round to a huge index, so one check catches both ends and
  // falls back to the first tab.
  const size_t index = menu.dwTopID - SEARCHTAB_INITIALS;
  return kTabs[index < std::size(kTabs) ? index : 0];
}
bool HasNumbers(const WindowRecord& menu) {
  return menu.dwTopID == SEARCHTAB_PINYIN || menu.dwTopID == SEARCHTAB_ENGLISH;
}

bool IsLetter(uint32_t key) {
  const uint32_t kind = key >> 20;
  return (kind == 0x603 || kind == 0x604) && (key & 255) >= 'a' && (key & 255) <= 'z';
}
bool IsNumberOrSpace(uint32_t key) {
  const uint32_t sign = key & 255;
  return (key >> 20 == 0x601 && sign >= '0' && sign <= '9') || (key >> 20 == 0x602 && sign == ' ');
}
// The letter code of a Korean or Japanese key, -1: another key.
int CodeOf(uint32_t key, int keyboard) {
  // The initials tab has a keyboard too, but its keys are plain letters and are handled by
  // IsLetter.
  if (keyboard != KEYBOARD_KOREAN && keyboard != KEYBOARD_JAPANESE) return -1;
  const int number = KeyNumber(KeysOf(keyboard), key);
  // The same codes as capital letters: key 0 is 65, key 5 is 70.
  return number < 0 ? -1 : 65 + number;
}

// ---- What matches

void Suggest(const WindowRecord& menu) {
  const Tab& tab = TabOf(menu);
  // The text tabs get words for what is typed; the others get songs by their letters, and the
  // letters that can still follow.
  if (!tab.keyboard) return words.Set(HintWords(typed));
  const int language = LanguageOfKeyboard(tab.keyboard);
  usableLetters = LettersThatFollow(typed, language);
  words.Set(SongsByLetters(typed, language));
}

// ---- Buttons

struct Look {
  // A key that is not live is hidden; a live one may still be disabled, such as a letter with
  // which no song goes on.
  bool live;
  HotspotState state;
};
constexpr Look kShown = {true, kNormal}, kHidden = {false, kDisabled};
Look When(bool shown) { return shown ? kShown : kHidden; }
Look Usable(bool can) { return {true, can ? kNormal : kDisabled}; }

// Decides by tab, text and words how a key looks, and changes nothing. Signs are tested first,
// then the numbered groups without their lowest four bits, then single keys; an unknown key is
// hidden.
Look LookOf(const WindowRecord& menu, uint32_t key) {
  const Tab& tab = TabOf(menu);
  const size_t number = key & 15;
  if (IsLetter(key)) {
    // The letter c tests bit 2. A letter that leads nowhere stays in its place but is disabled.
    if (tab.id == SEARCHTAB_INITIALS) return Usable(usableLetters >> ((key & 255) - 'a') & 1);
    return When(HasNumbers(menu) && !showsNumbers);
  }
  if (IsNumberOrSpace(key)) return When(HasNumbers(menu) && showsNumbers);
  if (int code = CodeOf(key, tab.keyboard); code >= 0) return Usable(usableLetters >> (code - 65) & 1);
  switch (key & ~15u) {
    case kHotWord:
      // Hot words and pinyin words share one row, so open pinyin hides the hot words.
      return When(!pinyin.IsOpen() && number >= 1 && number <= words.Count());
    case kPinyinWord:
      return When(pinyin.IsOpen() && number >= 1 && number <= pinyin.Words().size());
    case kCandidate:
      return When(number >= 1 && number <= std::min<size_t>(gbk::Count(desk.Candidates()), 5));
    case kTab:
      return {true, menu.dwTopID == (key & 0x0fffffff) ? kHeld : kNormal};
  }
  const bool hasWords = pinyin.IsOpen() ? !pinyin.Words().empty() : words.Count() > 0;
  switch (key) {
    case kSearch:
    case kBar:
      return kShown;
    case kDelete:
    case kClear:
      // The placeholder also stands in the window's text, hence the second condition: there is
      // nothing to delete while the bar is fresh.
      return When(menu.czNavigation[0] != 0 && !isFresh);
    case kLetters:
      return When(HasNumbers(menu) && showsNumbers);
    case kNumbers:
      return When(HasNumbers(menu) && !showsNumbers);
    case kNextPage:
      // At the last page the key is disabled; without words it disappears.
      return hasWords ? Usable(pinyin.IsOpen() ? pinyin.HasNext() : words.HasNext()) : kHidden;
    case kPreviousPage:
      return hasWords ? Usable(pinyin.IsOpen() ? pinyin.HasPrevious() : words.HasPrevious()) : kHidden;
    case kPadKey:
      return When(tab.id == SEARCHTAB_HANDWRITE);
  }
  return kHidden;
}

void MoveLowestLetters(WindowRecord& menu) {
  static bool areMoved = false;
  const bool shouldBe = menu.dwTopID == SEARCHTAB_INITIALS;
  // The shift is relative, so the flag has to remember where the letters stand. Without it each
  // drawing would push them 36 further.
  if (areMoved == shouldBe) return;
  areMoved = shouldBe;
  const int by = shouldBe ? -kMovedLetters : kMovedLetters;
  for (Hotspot& key : menu.Hotspots()) {
    if (!IsLetter(key.dwID) || !strchr("zxcvbnm", int(key.dwID & 255))) continue;
    key.rcHotspot.left += by;
    key.rcHotspot.right += by;
  }
}

void PlaceWords(Hotspot& cell, size_t count) {
  // The row is shared out evenly: of four words, number 2 gets the second quarter. With no words
  // the divisor is 1, to avoid dividing by zero; the cells are hidden then.
  const int number = int(cell.dwID & 15) - 1, width = kWordRowWidth / int(std::max<size_t>(count, 1));
  cell.rcHotspot = {number * width, kRowTop, (number + 1) * width, kRowTop + kRowHeight};
}

void UpdateKeys(WindowRecord& menu) {
  MoveLowestLetters(menu);
  for (Hotspot& key : menu.Hotspots()) {
    const Look look = LookOf(menu, key.dwID);
    // Just the live bit changes, the other flags of the key stay.
    key.wFlags = uint16_t(look.live ? key.wFlags | kLive : key.wFlags & ~kLive);
    key.wState = look.state;
    if ((key.dwID & ~15u) == kHotWord) PlaceWords(key, words.Count());
    if ((key.dwID & ~15u) == kPinyinWord) PlaceWords(key, pinyin.Words().size());
  }
}

// ---- Drawing

TextStyle Style(int size, uint32_t colour = 0xffffffff) {
  return {.font = LanguageFont(0), .size = size, .colour = colour};
}

// As the bar shows it: letters a little apart.
std::string ShownText(const WindowRecord& menu) {
  const Tab& tab = TabOf(menu);
  // A fresh bar shows the placeholder even in a tab with codes, and a text tab shows the window's
  // text, unfinished pinyin included.
  if (isFresh || !tab.keyboard) return menu.czNavigation;
  std::string text;
  // Code 65 is key 0. A code outside the keyboard is left out.
  for (char code : typed)
    if (const int key = uint8_t(code) - 65; key >= 0 && key < KeysOf(tab.keyboard).keys)
      text += LetterCaption(tab.keyboard, key) + " ";
  return text;
}

void DrawBar(WindowRecord& menu, Canvas& canvas) {
  const KRRect& at = menu.rcWindow;
  const std::string text = ShownText(menu);
  // The bar's text, not the word row: this name hides the file-wide one.
  const Words words(text, TabOf(menu).keyboard ? Script::kMixed : Script::kChinese);
  TextStyle style = Style(22, 0xff818181);
  style.laidOut = !TabOf(menu).keyboard;
  const int end = canvas.Write(at.left + kTextX, at.top + kTextY, words, style, at.left + 622);
  // With an empty text the cursor goes to the margin, whatever the writing returned.
  cursorX = text.empty() ? kTextX : end - at.left;
  // The thin line goes with the delete and clear keys and appears under the same condition.
  if (menu.czNavigation[0] && !isFresh)
    ClearArea(ghScrMemDC2, {at.left + 688, at.top + kTextY, at.left + 690, at.top + kTextY + 20}, 0xffdbdbdb);
}

void DrawWordRow(WindowRecord& menu, Canvas& canvas) {
  const KRRect& at = menu.rcWindow;
  // With no words the loop does not run, which also keeps the division by count from meeting zero.
  const size_t count = pinyin.IsOpen() ? pinyin.Words().size() : words.Count();
  for (size_t cell = 0; cell < count; ++cell) {
    // The same division as in PlaceWords; if one is changed alone, words and pressed areas drift
    // apart.
    const int width = kWordRowWidth / int(count), left = at.left + int(cell) * width;
    const HotWord word = pinyin.IsOpen() ? HotWord{pinyin.Words()[cell], Style(18).font} : *words.Cell(cell);
    constexpr int kGap = 16;
    TextStyle style = {.font = word.font, .size = 20, .colour = cell == 0 ? 0xffffffff : 0xffa09a97};
    if (pinyin.IsOpen()) style = Style(18);
    // A word too wide for its cell is first made smaller, from 20 to 18, and then cut to what
    // fits.
    if (canvas.Width(word.text, style) > width - kGap) style.size = 18;
    const std::string_view fits = canvas.Fit(word.text, style, width - kGap);
    canvas.WriteCentred(left + width / 2, at.top + 70, fits, style);
  }
}

void DrawCandidates(WindowRecord& menu, Canvas& canvas) {
  const KRRect& at = menu.rcWindow;
  // Four lines between the five rows; the step of 42 is also that of the candidates' buttons.
  for (int line = 1; line < 5; ++line)
    ClearArea(ghScrMemDC2, {at.left + 701, at.top + 174 + 42 * line, at.left + 737, at.top + 175 + 42 * line},
              0xff414769);
  // Next takes one character off the front, so the loop ends with the fifth or the last candidate.
  std::string_view rest = desk.Candidates();
  for (int row = 0; row < 5 && !rest.empty(); ++row)
    canvas.Write(at.left + 710, at.top + 186 + 42 * row, gbk::Next(rest), Style(18));
}

// Below the page keys, which are there already.
void DrawRowBackground(const KRRect& at) {
  const DcInfo& strip = gSearchDcInfo[kSearchBackground];
  // Without the picture the row keeps the background that it has.
  if (!strip.hdc) return;
  // The piece is taken 352 down the strip if it is high enough: a height of 200 gives 200 - 61 =
  // 139, and one below 61 starts at 0.
  const int width = std::min(strip.width, at.right - at.left), top = at.top + kRowTop;
  KRBitBltEx(ghScrMemDC2, at.left, top, width, kRowHeight, 49, ghScrMemDC2, at.left, top, width, kRowHeight,
             strip.hdc, 0, std::clamp(strip.height - kRowHeight, 0, 352), width, kRowHeight, 0, 255);
}

int Draw(WindowRecord& menu, int) {
  // Has to precede the drawing of the buttons, which goes by these states and places.
  UpdateKeys(menu);
  ClearArea(ghScrMemDC2, menu.rcWindow);
  ShowTopModuleHotspot(ghScrMemDC2, menu);
  const KRRect& at = menu.rcWindow;
  // Painted after the page keys and before the words, so that it covers neither.
  DrawRowBackground(at);
  Canvas canvas(ghScrMemDC2);
  DrawBar(menu, canvas);
  DrawWordRow(menu, canvas);
  if (menu.dwTopID == SEARCHTAB_HANDWRITE) DrawCandidates(menu, canvas);
  return 1;
}

void ShowPressedWord(const WindowRecord& menu, const Hotspot& cell) {
  const KRRect place = PlaceOf(menu, cell.rcHotspot);
  // The light is laid over the screen alone. ghScrMemDC2 keeps the plain word, from which Show
  // restores it on release.
  ClearArea(ghScrMemDC1, place, 0x50ffffff);
  LayOver(ghDC, ghScrMemDC1, ghDC, place);
}

void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  if (!key) {
    ShowPopUp(menu, code);
    // The ink is painted straight on the screen and is not in the memory picture, so it has to be
    // drawn again after the pop-up.
    desk.DrawInk(ghDC);
    return;
  }
  const uint32_t kind = key->dwID & ~15u;
  // Word cells have no pictures for their states: a press lays light over them, and another code
  // brings back the drawn content.
  if (kind == kHotWord || kind == kPinyinWord) {
    code == kShowPressed ? ShowPressedWord(menu, *key)
                         : ShowContent(menu, ghScrMemDC2, PlaceOf(menu, key->rcHotspot));
  } else if ((code & 0xff00) == 0 && key->dwID != kPadKey) {
    ShowButtonFrame(menu, *key, code & 0xff);
  }
}

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show();
}

// ---- The cursor blinks once a text has been begun.

void Blink() {
  static bool isShown = false;
  const WindowRecord* menu = Open();
  // Nothing is painted on the screen while another pop-up lies on top or a video fills it.
  if (!menu || isFresh || gpCurSecondaryTopMenu || IsFullScreenVideo()) return;
  isShown = !isShown;
  const int x = menu->rcWindow.left + cursorX, y = menu->rcWindow.top + kTextY;
  // First the drawn content is put back, which wipes the old cursor; every second call then paints
  // a new one.
  ShowContent(*menu, ghScrMemDC2, {x, y, x + 22, y + 24});
  if (isShown) ClearArea(ghDC, {x + 3, y + 1, x + 5, y + 23}, 0xff0570ce);
}

void StartCursor() {
  constexpr int kHalfPeriod = 500;
  // The worker just keeps time. Blink runs on the message thread, because it reads the text state
  // that the key handlers change there.
  cursor.Start("search cursor", [](Worker& self) {
    while (self.Wait(kHalfPeriod)) CallOnMessageThread(Blink, MODULE_TOPMENU_SEARCH);
  });
}

// ---- The text

void ShowText(WindowRecord& menu) { menu.SetText(typed + pinyin.Shown()); }

void Begin(WindowRecord& menu) {
  // The first key removes the placeholder; later calls must not touch the text.
  if (!isFresh) return;
  isFresh = false;
  typed.clear();
  menu.SetText({});
}

// For a changed text. The order counts: the keys' states and the bar read the window's text and
// the words, so both have to be set before the redraw.
void TextChanged(WindowRecord& menu) {
  ShowText(menu);
  Suggest(menu);
  Redraw(menu);
}

void Append(WindowRecord& menu, std::string_view text, size_t most) {
  // The length is checked before adding; the limit holds because callers add one sign at a time.
  if (typed.size() >= most) return;
  typed += text;
  TextChanged(menu);
}

// Only as many words as have room, the others come on the next page.
void PinyinChanged(WindowRecord& menu) {
  constexpr int kMargin = 10;
  std::vector<std::string_view> texts(pinyin.Words().begin(), pinyin.Words().end());
  // The count has to be settled before the redraw, as the row is divided by the number of words.
  // Hot words are not looked up here, since open pinyin hides them.
  pinyin.ShowOnly(WordsSideBySide(texts, kMargin));
  ShowText(menu);
  Redraw(menu);
}

void TypeLetter(WindowRecord& menu, char letter) {
  // Taking off 32 makes a capital, 'b' 98 becoming 66, so that initials are codes from 65 like
  // those of the other keyboards.
  if (menu.dwTopID == SEARCHTAB_INITIALS) return Append(menu, std::string(1, char(letter - 32)), kMostBytes);
  if (menu.dwTopID == SEARCHTAB_ENGLISH) return Append(menu, std::string(1, letter), kMostBytes);
  if (typed.size() >= kMostBytes) return;
  // The letter goes to the unfinished pinyin; typed grows when a phrase has been chosen.
  pinyin.Type(letter);
  PinyinChanged(menu);
}

void ChoosePinyinWord(WindowRecord& menu, int number) {
  const auto phrase = pinyin.Choose(number);
  // Without a finished phrase the choice goes on with the words that pinyin now offers.
  if (!phrase) return PinyinChanged(menu);
  typed += *phrase;
  TextChanged(menu);
}

void OpenDesk(WindowRecord& menu) {
  // Setting up the desk for the one pad. Its callbacks may come when the pop-up is gone, so they
  // look it up through Open.
  desk.Open({.window = &menu,
             .pads = {kPad},
             .most = int(kMostBytes) / 2,
             .paper = [] { return ghDC; },
             .wiped =
                 [] {
                   if (WindowRecord* open = Open()) open->Show();
                 },
             .changed =
                 [] {
                   WindowRecord* open = Open();
                   if (!open) return;
                   // Here the window's text leads and typed follows, the other way round than with
                   // the keys.
                   typed = open->czNavigation;
                   TextChanged(*open);
                 }});
}

void Delete(WindowRecord& menu) {
  // Unfinished pinyin loses its letters before the text does. When the last one is gone,
  // TextChanged brings back the hot words.
  if (pinyin.IsOpen()) {
    pinyin.Backspace();
    return pinyin.IsOpen() ? PinyinChanged(menu) : TextChanged(menu);
  }
  const bool writes = menu.dwTopID == SEARCHTAB_HANDWRITE;
  // While the desk is still at work on the writing, nothing is deleted.
  if (writes && desk.IsBusy()) return;
  // Cuts at the start of the last character, so that one of two bytes goes as a whole.
  typed.resize(gbk::Before(typed, typed.size()));
  // The window has to hold the shorter text before the desk is told of the change.
  ShowText(menu);
  if (writes) desk.TextChanged();
  TextChanged(menu);
}

void Clear(WindowRecord& menu) {
  pinyin.Drop();
  typed.clear();
  menu.SetText({});
  // Opened after the window's text has been emptied, so the desk starts from an empty one.
  if (menu.dwTopID == SEARCHTAB_HANDWRITE) OpenDesk(menu);
  TextChanged(menu);
}

void SwitchKeys(WindowRecord& menu, bool numbers) {
  showsNumbers = numbers;
  // Switching gives up unfinished pinyin, and then the hot words have to be looked up again;
  // otherwise a redraw is enough.
  if (pinyin.IsOpen()) {
    pinyin.Drop();
    return TextChanged(menu);
  }
  Redraw(menu);
}

void TurnWords(WindowRecord& menu, bool forward) {
  if (pinyin.IsOpen()) {
    pinyin.Turn(forward);
    // Another page of pinyin has words of other widths, so how many fit is worked out again.
    return PinyinChanged(menu);
  }
  words.Turn(forward);
  Redraw(menu);
}

void ChooseTab(WindowRecord& menu, uint32_t tab) {
  // A tap on the current tab does nothing and keeps the text.
  if (menu.dwTopID == tab || tab < SEARCHTAB_INITIALS || tab > SEARCHTAB_HANDWRITE) return;
  pinyin.Drop();
  // The text cannot be taken along: the same byte is a letter in one tab and the code of another
  // key in the next.
  typed.clear();
  menu.SetText({});
  showsNumbers = false;
  // Set before TextChanged, which looks up keyboard and words by it.
  menu.dwTopID = tab;
  tab == SEARCHTAB_HANDWRITE ? OpenDesk(menu) : desk.Close();
  TextChanged(menu);
}

// ---- The search

void Search(WindowRecord& menu, std::string text, int kind) {
  // Static, because the callback given to SwitchView captures nothing and still has to find the
  // value.
  static int origin;
  const Tab tab = TabOf(menu);
  origin = tab.origin;
  isStarting = true;
  // Closing ends in Destroy, which empties typed and words; the text is therefore a copy by now.
  CloseTopMenu();
  isStarting = false;
  gbk::Copy(strSaveTopNavigation, text);
  m_nSearchType = 0;
  gnSearchID = origin;
  if (ModuleOf(gpCurClientView) != kSearchResultPage) {
    // If the switch fails, the page below has to be shown here, as ShowWhatLayBelow left it out
    // for the sake of the result page.
    if (!SwitchView(CLIENTVIEW_SEARCHRESULT,
                    {.mode = kind, .afterCreate = [](WindowRecord&) { gnSearchID = origin; }}))
      gpCurClientView ? gpCurClientView->Show() : void();
    return;
  }
  // The result page is open already, so it is asked anew and not created.
  gpCurClientView->Initialize(kind);
  gpCurClientView->Draw();
  gpCurClientView->Show(nullptr, kShowWhole);
}

void SearchTyped(WindowRecord& menu) {
  const Tab& tab = TabOf(menu);
  // A fresh bar searches for an empty text, not for the placeholder. Codes are converted from
  // typed, since the window's text is not what the bar shows for them.
  std::string text = isFresh ? "" : tab.keyboard ? ChangeToJapAndKorAscllChar(typed) : menu.czNavigation;
  if (tab.id == SEARCHTAB_HANDWRITE) text = fullToHalf(text);
  Search(menu, text, tab.search);
}

int HandleLBtnUp(WindowRecord& menu, uint32_t key) {
  constexpr int kByWord = 1;
  DebugLog("test/TopMenuSearch", __LINE__, "SearchTopMenuHandleLBtnUp dwID = 0x%x\n", key);
  // Search must not clear the bar, and the numbers key types nothing yet, so both leave the
  // placeholder alone.
  if (key != kSearch && key != kNumbers) Begin(menu);
  const int number = int(key & 15) - 1;
  if (IsLetter(key)) {
    TypeLetter(menu, char(key & 255));
  } else if (IsNumberOrSpace(key)) {
    // Digits and the space are ignored while pinyin is unfinished.
    if (!pinyin.IsOpen()) Append(menu, std::string(1, char(key & 255)), kMostBytes);
  } else if (int code = CodeOf(key, TabOf(menu).keyboard); code >= 0) {
    Append(menu, std::string(1, char(code)), kMostCodes);
  } else if ((key & ~15u) == kPinyinWord) {
    ChoosePinyinWord(menu, number);
  } else if ((key & ~15u) == kHotWord) {
    // A number without a word gives no cell, and nothing happens.
    if (const HotWord* word = words.Cell(size_t(number))) Search(menu, word->text, kByWord);
  } else if ((key & ~15u) == kCandidate) {
    if (!desk.Choose(number)) return 0;
    // The desk has put the chosen character into the window's text, from where it is taken over.
    typed = menu.czNavigation;
    TextChanged(menu);
  } else if ((key & ~15u) == kTab) {
    ChooseTab(menu, key & 0x0fffffff);
  } else {
    switch (key) {
      case kDelete:
        Delete(menu);
        break;
      case kClear:
        Clear(menu);
        break;
      case kLetters:
      case kNumbers:
        SwitchKeys(menu, key == kNumbers);
        break;
      case kNextPage:
      case kPreviousPage:
        TurnWords(menu, key == kNextPage);
        break;
      case kBar:
        Redraw(menu);
        break;
      case kSearch:
        // With handwriting the search is handed to the desk, to run once what was written has been
        // read.
        if (menu.dwTopID == SEARCHTAB_HANDWRITE)
          desk.WhenRead([&menu] { SearchTyped(menu); });
        else
          SearchTyped(menu);
        break;
    }
  }
  return 1;
}

// ---- The pen

void LButtonDown(WindowRecord& menu, uint32_t, int x, int y) {
  // Writing presses no key, so the placeholder has to go here. The redraw comes before the desk
  // gets the pen, or it would wipe the first ink.
  if (isFresh && desk.OnPad(x, y)) {
    Begin(menu);
    Redraw(menu);
  }
  // The desk is asked first; a button is looked for just when it does not take the pen. The
  // release goes the same way.
  if (!desk.PenDown(x, y)) PressButtonAt(menu, x, y);
}
void MouseMove(WindowRecord&, uint32_t, int x, int y) { desk.PenMove(x, y); }
void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  if (!desk.PenUp(x, y)) ReleaseButtonAt(menu, x, y);
}

// ---- Its life

bool IsTyped(const WindowRecord& menu, uint32_t key) {
  constexpr uint32_t kOthers[] = {kDelete, kNextPage, kPreviousPage, kPadKey};
  return IsLetter(key) || IsNumberOrSpace(key) || CodeOf(key, TabOf(menu).keyboard) >= 0 ||
         std::ranges::count(kOthers, key);
}

// Each letter and each chosen word brings others.
uint64_t WordOn(const WindowRecord&, const Hotspot& key) {
  const uint32_t kind = key.dwID & ~15u;
  return kind == kHotWord || kind == kPinyinWord || kind == kCandidate
             ? std::hash<std::string>()(typed + pinyin.Shown())
             : 0;
}

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  // The placeholder goes into the window's text alone; typed stays empty, so the first words are
  // those for no text.
  if (isFresh) menu.SetText(UserText(kPlaceholder));
  Suggest(menu);
  return 1;
}

void Destroy(WindowRecord& menu) {
  constexpr int kUsualWords = 5;
  // Stopped first, so that no more blinks are sent while the rest is taken down.
  cursor.Stop();
  pinyin.Drop();
  // Takes back the larger number that SearchTopMenuCreate set.
  SetMaxCandWord(kUsualWords);
  desk.Close();
  words.Set({});
  typed.clear();
  RestoreBackground(&menu);
}

void ShowWhatLayBelow() {
  gRightTopPanel.Draw();
  if (!gpCurClientView) return;
  gpCurClientView->Draw();  // a flat page holds the blurred background in its own picture
  // When a search starts, the old page is drawn but not shown, or it would flash up before the
  // results.
  if (!isStarting) gpCurClientView->Show();
}

void AddButton(WindowRecord& menu, uint32_t command, KRRect place, Picture picture = {}) {
  Hotspot button;
  button.dwID = command;
  button.byAttribute = 1;
  // A button with a picture also gets the flag for the held state, which the lower half of a
  // caption is made for.
  button.wFlags = uint16_t(kLive | kStateFrame | (picture ? kStateFrame >> kHeld : 0));
  button.rcHotspot = place;
  button.hBitmap = std::move(picture);
  // Goes to the front of the list, so a button added later stands before the earlier ones.
  menu.Hotspots().push_front(std::move(button));
}

// Below each other: as it is, and chosen.
Picture Caption(const char* text, int width, int height) {
  Picture strip = OwnPicture(CreateCompatibleDCEx(nullptr, width, 2 * height));
  // Without a picture the button gets no frame for the held state either.
  if (!strip) return strip;
  Canvas canvas(strip.get());
  constexpr uint32_t kColours[] = {0xffffffff, 0xff00e4ff};
  // The chosen caption lies one height lower: with height 40 the texts start at 10 and 50.
  for (int frame = 0; frame < 2; ++frame)
    canvas.WriteCentred(width / 2, frame * height + 10, text, Style(18, kColours[frame]));
  return strip;
}

}  // namespace

std::string fullToHalf(std::string_view text) {
  constexpr std::string_view kSigns = "!#%&'()+.:?_";
  std::string half;
  while (!text.empty()) {
    const std::string_view character = gbk::Next(text);
    // In GBK the full-width forms have the first byte 0xa3 and the second one 0x80 above ASCII:
    // 0xa3 0xc1 gives 0x41, an A. The check for low > 0 keeps negative values away from isalnum.
    const char low = character.size() == 2 ? char(character[1] - 0x80) : 0;
    const bool hasForm =
        character[0] == char(0xa3) && low > 0 && (isalnum(low) || kSigns.find(low) != kSigns.npos);
    // Signs that are not in the list stay as they are, and so do other characters of two bytes.
    half += hasForm ? std::string_view(&low, 1) : character;
  }
  return half;
}

void TopMeuSearchInitHotspot(WindowRecord& menu) {
  constexpr int kWidth = 80, kHeight = 40;
  AddButton(menu, kBar, {2, 0, 622, 50});
  for (int i = 0; i < int(std::size(kTabs)); ++i) {
    // The tabs stand side by side from 15 on: the third one covers 175 to 255.
    const int left = 15 + kWidth * i;
    AddButton(menu, kTabs[i].id | 0xf0000000, {left, 125, left + kWidth, 125 + kHeight},
              Caption(kTabs[i].caption, kWidth, kHeight));
  }
  for (uint32_t i = 1; i <= kWordCells; ++i) {
    // Word cells have no place yet; UpdateKeys gives them one at each drawing, by the number of
    // words.
    AddButton(menu, kHotWord + i, {});
    AddButton(menu, kPinyinWord + i, {});
  }
  for (int i = 0; i < 5; ++i)
    AddButton(menu, kCandidate + 1 + uint32_t(i), {698, 174 + 42 * i, 748, 216 + 42 * i});
}

void SearchTopMenuCreate(WindowRecord& menu) {
  constexpr int kWordsAtOnce = 7;
  menu.dwTopID = SEARCHTAB_INITIALS;
  typed.clear();
  menu.SetText({});
  // Has to be set before Initialize runs, which puts the placeholder into the bar by it.
  isFresh = true;
  showsNumbers = isStarting = false;
  SetMaxCandWord(kWordsAtOnce);
  SetUpPopUp(menu,
             {.place = {260, 110, 1016, 568},
              .backdrop = Backdrop::kPlain,
              .pageAgain = PageAgain::kNot,
              .closed = ShowWhatLayBelow},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = HandleLBtnUp,
              .Draw = Draw,
              .Show = Show,
              .RecordOf = WordOn,
              .Counts = IsTyped});
  // Belongs together with RestoreBackground in Destroy.
  SaveBackground(&menu);
  KR3D_UpdateClientBgBlut();
  StartCursor();
}

}  // namespace ktv
