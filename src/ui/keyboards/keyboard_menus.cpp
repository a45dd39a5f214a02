/*
 * Runs seven keyboards with one set of functions, which tell by the window's place in gTopMenu
 * which keyboard they serve. Create prepares the filter, the writing desk and the window's slots;
 * Initialize finds the usable letters, and Draw and Show put them on the screen. A command reaches
 * KeyboardMenuHandleKey, which edits the drinks' letters, the handwriting or the page's filter,
 * and after a change has the list or search renewed. The desk, the remembered letters and the
 * usable ones exist once for all keyboards, so a keyboard that opens must go through Create and
 * Initialize before it is drawn.
 */
#include "ui/keyboards/keyboard_menus.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/keyboards/handwriting.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/font.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

// Nine letters and the closing zero. Destroy of any of these keyboards empties it.
char gczDrinkPinYin[10] = {};

namespace {

constexpr int kTextX = 40, kTextY = 78;
constexpr uint32_t kTyped = 0xff3c3c3c;
constexpr uint32_t kNotForSingers[] = {0x64a00000, 0x64b00000}, kNeverUsable = 0x19202400;
constexpr uint32_t kSpellingKey = 0x61000000, kHandwritingKey = 0x61100000;  // lead to these keyboards
const std::vector<KRRect> kPads = {{3, 113, 265, 321}, {300, 113, 590, 321}};

struct Menu {
  int index;  // in gTopMenu
  int kind;
  uint32_t id;
};
// SwitchTo uses the row it finds without a check, so every kind that a tab can lead to needs one
// here.
constexpr Menu kMenus[] = {{kDrinkSpellMenu, KEYBOARD_PINYIN, kSpellSongsPopUp},
                           {TOPMENUVIEW_HANDWRITE, KEYBOARD_HANDWRITE, kHandwritingPopUp},
                           {kStrokeMenu, KEYBOARD_STROKE, kStrokePopUp},
                           {kWordCountMenu, KEYBOARD_LENGTH, kWordCountPopUp},
                           {kLanguageMenu, KEYBOARD_LANGUAGE, kLanguagePopUp},
                           {kKoreanMenu, KEYBOARD_KOREAN, kKoreanPopUp},
                           {kJapaneseMenu, KEYBOARD_JAPANESE, kJapanesePopUp}};

// Compares addresses, not module ids, because the letters' window has another id over the drinks
// pages. Null for a window that isn't one of these.
const Menu* MenuOf(const WindowRecord* menu) {
  auto found = std::find_if(std::begin(kMenus), std::end(kMenus),
                            [&](const Menu& row) { return menu == &gTopMenu[row.index]; });
  return found == std::end(kMenus) ? nullptr : &*found;
}
int KindOf(const WindowRecord& menu) {
  const Menu* row = MenuOf(&menu);
  return row ? row->kind : KEYBOARD_PINYIN;
}
bool IsAmong(uint32_t id, std::initializer_list<uint32_t> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

// The letters that the list was narrowed by when the keyboard opened. Its line begins empty, and the first
// letter replaces them.
uint64_t remembered = 0;
bool choseLanguage = false;  // by opening the Korean or the Japanese keyboard
// Bit n belongs to letter key n. Only Initialize fills it, so it is out of date after a change of
// the filter until that runs.
uint64_t usableLetters = 0;
// Keeps a pointer to the handwriting window, so it has to be closed when that one goes.
WritingDesk desk;

// A 0 takes back only a language that a keyboard has set. From Korean to strokes it clears the
// filter's language; from letters to strokes it leaves alone what was chosen otherwise.
void UseLanguage(int language) {
  if (language || choseLanguage) FilterOf(gpCurClientView).SetLanguage(language);
  choseLanguage = language != 0;
}

// Changes the filter but asks for no new list, so the page goes on showing the narrowed one until
// a key is used.
void SetLettersAside(int kind) {
  PageStackRecord& filter = FilterOf(gpCurClientView);
  remembered = filter.DropLetters();
  if (kind == KEYBOARD_JAPANESE) filter.DropLength();
}

// ---- Keys

bool ListsSingers() { return ModuleOf(gpCurClientView) == MODULE_CLIENTVIEW_ACTORSELVIEW; }

bool IsHidden(const WindowRecord& menu, uint32_t key) {
  if (KindOf(menu) == KEYBOARD_HANDWRITE) {
    // The low four bits number the keys from 1. With two characters written, kWrittenCharacter + 2
    // is seen and + 3 is hidden.
    const size_t number = key & 15;
    switch (key & ~15u) {
      case kWrittenCharacter:
        return number > gbk::Count(menu.czNavigation);
      case kCandidateKey:
        return number > gbk::Count(desk.Candidates());
      case kWritingClear:
        return menu.czNavigation[0] == 0;
    }
    return false;
  }
  return KeysOf(KindOf(menu)).AreLetters() && ListsSingers() && std::ranges::count(kNotForSingers, key);
}

HotspotState StateOf(const WindowRecord& menu, uint32_t key) {
  const int kind = KindOf(menu);
  // Tabs come first, as they follow the same rule on each keyboard, the drinks' one included.
  if (const FilterKeys* tab = KeysOfTab(key)) return CanNarrowBy(tab->kind) ? kNormal : kDisabled;
  auto when = [](bool usable) { return usable ? kNormal : kDisabled; };
  if (kind == KEYBOARD_HANDWRITE) return when(!IsHidden(menu, key));
  if (menu.dwModuleID == kSpellDrinksPopUp) return when((key & 0xfff00000) != kHandwritingKey);
  if (IsHidden(menu, key) || (key == kNeverUsable && !ListsSingers())) return kDisabled;
  const PageStackRecord& filter = FilterOf(gpCurClientView);
  if (key == kClearKey) return when(filter.ullSpell1 || filter.ullSpell2);
  const int number = KeysOf(kind).AreLetters() ? KeyNumber(KeysOf(kind), key) : -1;
  // Keys that are no letters have number -1 and stay usable. With usableLetters 5, binary 101,
  // keys 0 and 2 can be pressed and key 1 can't.
  return when(number < 0 || usableLetters >> number & 1);
}

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  const int kind = KindOf(menu);
  // The others get 0, which does no harm: StateOf answers for drinks before it looks at the
  // letters, and finds no letter number on keyboards without letters.
  const bool asks = KeysOf(kind).AreLetters() && menu.dwModuleID != kSpellDrinksPopUp && gpCurClientView;
  usableLetters = asks ? SelectableLetters(*gpCurClientView, LanguageOfKeyboard(kind)) : 0;
  return 1;
}

// ---- Drawing

TextStyle Style(int size, uint32_t colour) {
  return {.font = LanguageFont(1), .size = size, .colour = colour};
}

// A chosen length or language is seen below the list. Their skins have no line for it.
std::string ShownText(const WindowRecord& menu) {
  const int kind = KindOf(menu);
  // Drinks have their own text, apart from the page's filter.
  if (menu.dwModuleID == kSpellDrinksPopUp) return gczDrinkPinYin;
  const bool hasLine = KeysOf(kind).AreLetters() || kind == KEYBOARD_STROKE;
  return hasLine ? TypedText(kind, FilterOf(gpCurClientView)) : "";
}

// Character i belongs on the key firstKey + 1 + i, the first on + 1. Drawing ends at the first key
// that the skin lacks, even if there is more text.
void DrawCharacters(WindowRecord& menu, Canvas& canvas, uint32_t firstKey, std::string_view text,
                    uint32_t colour, int marked = -1) {
  constexpr int kMarkColour = 3;
  for (int i = 0; !text.empty(); ++i) {
    const std::string_view character = gbk::Next(text);
    const Hotspot* key = menu.Find(firstKey + 1 + uint32_t(i));
    if (!key) return;
    const KRRect place = PlaceOf(menu, key->rcHotspot);
    canvas.WriteCentred((place.left + place.right) / 2, (place.top + place.bottom) / 2 - 12, character,
                        {LanguageFont(0), 22, i == marked ? ColorID2RGB(kMarkColour) : colour});
  }
}

int Draw(WindowRecord& menu, int) {
  // States have to be set before the skin is drawn, and the texts come after it, or the keys would
  // cover them.
  for (Hotspot& key : menu.Hotspots()) SetLiveIf(key, !IsHidden(menu, key.dwID), StateOf(menu, key.dwID));
  ClearArea(ghScrMemDC2, menu.rcWindow);
  ShowTopModuleHotspot(ghScrMemDC2, menu);
  Canvas canvas(ghScrMemDC2);
  canvas.Write(menu.rcWindow.left + kTextX, menu.rcWindow.top + kTextY, {ShownText(menu), Script::kMixed},
               Style(22, kTyped), menu.rcWindow.left + 640);
  if (KindOf(menu) == KEYBOARD_HANDWRITE) {
    // Offered also names the last character when none is being corrected, so the mark depends on
    // IsCorrecting.
    DrawCharacters(menu, canvas, kWrittenCharacter, menu.czNavigation, kTyped,
                   desk.IsCorrecting() ? desk.Offered() : -1);
    DrawCharacters(menu, canvas, kCandidateKey, desk.Candidates(), 0xffffffff);
  }
  return 1;
}

// The characters lie over their keys.
void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  const uint32_t kind = key ? key->dwID & ~15u : 0;
  if (kind == kWrittenCharacter || kind == kCandidateKey) {
    // The whole window is drawn again in memory, so that the character is on top of its key, but
    // only the key's place goes to the screen.
    menu.Draw();
    return ShowContent(menu, ContentOf(menu), PlaceOf(menu, key->rcHotspot));
  }
  ShowFramed(menu, key, code);
  // The ink is only on the screen, not in the memory picture, so showing the whole window wipes
  // it. The character under way is therefore drawn once more.
  if (!key && KindOf(menu) == KEYBOARD_HANDWRITE) desk.DrawInk(ghDC);
}

void Redraw(WindowRecord& menu) {
  // First, because Draw takes the state of the letter keys from what Initialize finds.
  menu.Initialize();
  menu.Draw();
  menu.Show();
}

// ---- Writing

void ShowResults() {
  WindowRecord* menu = gpCurTopMenu;
  // The desk calls this when an answer arrives, and by then another pop-up may be open.
  if (ModuleOf(menu) != kHandwritingPopUp) return;
  // The page goes first, since the keyboard lies over it.
  if (gpCurClientView) gpCurClientView->Show(nullptr, kKeepShowing);
  menu->Draw();
  menu->Show();
}

// The desk's callbacks are plain function pointers and can't hold the window, so they look at
// gpCurTopMenu. Ink goes straight to the screen, which is why there is no `inked`.
void OpenDesk(WindowRecord& menu) {
  desk.Open({.window = &menu,
             .pads = kPads,
             .most = kWrittenCharacters,
             .searches = true,
             .paper = [] { return ghDC; },
             .wiped =
                 [] {
                   if (ModuleOf(gpCurTopMenu) == kHandwritingPopUp) gpCurTopMenu->Show();
                 },
             .changed = ShowResults});
}

// ---- Its life

void Destroy(WindowRecord& menu) {
  if (KindOf(menu) == KEYBOARD_HANDWRITE) desk.Close();
  std::fill(std::begin(gczDrinkPinYin), std::end(gczDrinkPinYin), 0);
}

// Create hands it out, but its body needs SwitchTo, which comes later.
void LButtonDown(WindowRecord& menu, uint32_t, int x, int y);

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  // A stroke that began on a pad ends here even when the finger is lifted over a key, and that key
  // isn't released.
  if (!desk.PenUp(x, y)) ReleaseButtonAt(menu, x, y);
}

void Create(WindowRecord& menu) {
  // Before OpenDesk, because the desk keeps the text it finds in the window.
  menu.SetText({});
  const int kind = KindOf(menu);
  if (KeysOf(kind).AreLetters()) SetLettersAside(kind);
  if (LanguageOfKeyboard(kind)) UseLanguage(LanguageOfKeyboard(kind));
  // SwitchTo doesn't call Destroy for the keyboard it leaves, so the next one closes the desk
  // here. Answers still on their way are then dropped.
  kind == KEYBOARD_HANDWRITE ? OpenDesk(menu) : desk.Close();
  SetUpPopUp(
      menu, {.place = {568, 206, 1240, 530}, .pageAgain = PageAgain::kWithNeighbours},
      {.Destroy = Destroy,
       .Initialize = Initialize,
       .LBtnUp = LButtonUp,
       .LBtnDown = LButtonDown,
       .MouseMove = [](WindowRecord&, uint32_t, int x, int y) { desk.PenMove(x, y); },
       .Draw = Draw,
       .Show = Show,
       .Counts = [](const WindowRecord& window, uint32_t key) { return IsTyped(KindOf(window), key); }});
}

// The keyboard that is left keeps its state.
void SwitchTo(int kind) {
  const Menu& to =
      *std::find_if(std::begin(kMenus), std::end(kMenus), [&](const Menu& m) { return m.kind == kind; });
  WindowRecord& menu = gTopMenu[to.index];
  // A tap on the open keyboard's own tab must not run Create, which would empty its line.
  if (gpCurTopMenu == &menu) return;
  // Korean and Japanese need no reset, as their Create sets the new language over the old.
  if (!LanguageOfKeyboard(kind)) UseLanguage(0);
  const bool drinks =
      IsAmong(ModuleOf(gpCurClientView), {kDrinkChannelPage, kDrinkTypePage, kDrinkRecipePage});
  if (gpCurTopMenu) gpCurTopMenu->pFrame.reset();
  gpCurTopMenu = &menu;
  // Has to be set before Initialize and Draw, which tell drinks from songs by this id.
  menu.dwModuleID = kind == KEYBOARD_PINYIN && drinks ? uint32_t(kSpellDrinksPopUp) : to.id;
  PublishOpenWindows();
  menu.Create();
  menu.Initialize();
  menu.Draw();
  menu.Appear(kShowAgain);
}

void LButtonDown(WindowRecord& menu, uint32_t, int x, int y) {
  // The pen is asked first, so writing never presses a key. Tabs act on the press.
  if (desk.PenDown(x, y)) return;
  const Hotspot* key = ButtonAt(menu, x, y);
  const FilterKeys* tab = key ? KeysOfTab(key->dwID) : nullptr;
  tab ? SwitchTo(tab->kind) : PressButtonAt(menu, x, y);
}

// ---- Commands

void EditDrinks(WindowRecord& menu, uint32_t command) {
  const std::string before = gczDrinkPinYin;
  std::string letters = before;
  const int key = KeyNumber(KeysOf(KEYBOARD_PINYIN), command);
  // Key 2 adds a C. A tenth letter is ignored, and as the text is then unchanged, the drinks pages
  // aren't told.
  if (key >= 0 && letters.size() < sizeof gczDrinkPinYin - 1) letters += char('A' + key);
  if (command == kBackspaceKey && !letters.empty()) letters.pop_back();
  if (command == kClearKey) letters.clear();
  if (letters == before) return;
  gbk::Copy(gczDrinkPinYin, letters);
  gServiceSlots.drinksSpelled();
  // The pages have just run their own code, so the keyboard is drawn only if it is still the open
  // one.
  if (gpCurTopMenu == &menu) Redraw(menu);
}

void ListAgain(WindowRecord& menu) {
  if (WindowRecord* view = gpCurClientView) {
    // The new list may be shorter, so it is shown from its start.
    view->lCurData = 0;
    AskPageAgain(*view, kKeepShowing);
  }
  if (gpCurTopMenu == &menu) Redraw(menu);
}

void EditWritten(WindowRecord& menu, uint32_t command) {
  const bool isOther = EditWriting(desk, command);
  // With nothing written there is nothing to search for, and the page gets its ordinary list back.
  // ListAgain also redraws the keyboard.
  if (isOther && !menu.czNavigation[0]) return ListAgain(menu);
  if (isOther) desk.SearchAgain();
  Redraw(menu);
}

// Taking back a letter when none was typed drops those that were remembered.
bool DropRemembered(uint32_t command) {
  if (command != kBackspaceKey && command != kClearKey) return false;
  // True only the first time: a second backspace on an empty line finds 0 and causes no new list.
  return std::exchange(remembered, 0) != 0;
}

}  // namespace

// True means the key belongs here, even if it changed nothing.
bool KeyboardMenuHandleKey(WindowRecord& menu, uint32_t command) {
  const Menu* row = MenuOf(&menu);
  if (!row) return false;
  if (command == kSpellingKey || command == kHandwritingKey) {
    SwitchTo(command == kSpellingKey ? KEYBOARD_PINYIN : KEYBOARD_HANDWRITE);
    return true;
  }
  if (menu.dwModuleID == kSpellDrinksPopUp) {
    EditDrinks(menu, command);
  } else if (row->kind == KEYBOARD_HANDWRITE) {
    EditWritten(menu, command);
  } else {
    PageStackRecord& filter = FilterOf(gpCurClientView);
    // The remembered letters are tried only when the key changed nothing in the filter. If neither
    // did, the list stays.
    if (!EditFilter(row->kind, command, filter) && !DropRemembered(command)) return true;
    filter.TakeEffect();
    ListAgain(menu);
  }
  return true;
}

// All seven share Create, which finds the kind from the window.
void DrinkSpellTopMenuCreate(WindowRecord& menu) { Create(menu); }
void HandWriteTopMenuCreate(WindowRecord& menu) { Create(menu); }
void StrokeTopMenuCreate(WindowRecord& menu) { Create(menu); }
void TopMenuRightLengthCreate(WindowRecord& menu) { Create(menu); }
void TopMenuRightLanguageCreate(WindowRecord& menu) { Create(menu); }
void TopMenuKoreanCreate(WindowRecord& menu) { Create(menu); }
void TopMenuJapaneseCreate(WindowRecord& menu) { Create(menu); }

// White on its own tab.
void TopMenuInitKeyBoardHotSpotWord(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots()) {
    const FilterKeys* tab = KeysOfTab(button.dwID);
    if (!tab || !button.hBitmap) continue;
    const int width = button.rcHotspot.right - button.rcHotspot.left,
              height = button.rcHotspot.bottom - button.rcHotspot.top;
    const bool isOwn = tab->kind == KindOf(menu);
    Canvas canvas(button.hBitmap.get());
    // The frames lie one below the other in the bitmap. With keys 40 high and a bitmap of 160
    // there are four, with captions at 10, 50, 90 and 130. A height of 0 counts as 1 to avoid
    // dividing by zero.
    const int frames = HeightOf(button.hBitmap) / std::max(height, 1);
    for (int frame = 0; frame < frames; ++frame)
      canvas.WriteCentred(width / 2, frame * height + 10, tab->caption,
                          Style(20, isOwn       ? 0xffffffff
                                    : frame < 2 ? 0xffcfd3d7
                                                : 0xff606a84));
  }
}

}  // namespace ktv
