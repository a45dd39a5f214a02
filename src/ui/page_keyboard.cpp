/*
 * Runs the on-screen keyboard beside a page: it lays out tabs and keys, paints them into a 3-D
 * image and turns keys into changes of the page's filter. KeyBoardAnalysis makes the contexts
 * first, ShowPageKeyboard chooses the kinds and lays out the keys, and KeyBoardInit then enables
 * those that can still lead somewhere. A released key goes through KeyBoardHandleLBtnUp to Edit,
 * and Refresh reloads the list. Drawing, layout and commands share currentKind and the hotspots of
 * gInputSpellView.
 */
#include "ui/page_keyboard.h"

#include <algorithm>
#include <string>

#include "device/krstring.h"
#include "gfx3d/object.h"
#include "ui/canvas.h"
#include "ui/page_context.h"
#include "ui/pictures.h"
#include "ui/song_filter.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"

namespace ktv {

WindowRecord gInputSpellView;

namespace {

constexpr int kLeft = 852, kTop = 119, kWidth = 428, kHeight = 392;
constexpr int kSlot = 1000, kBackgroundPicture = 198;
// Measured from the keyboard's corner, as are the hotspots; the pen's screen coordinates need
// kLeft and kTop taken off.
constexpr KRRect kTextLine{12, 8, 416, 44}, kKeyField{8, 92, 420, 384};
constexpr int kTabTop = 50, kTabHeight = 34, kMostTabs = 7;
constexpr uint32_t kBackspace = 0x61200000, kClear = 0x61300000;
constexpr uint32_t kStrokeBackspace = 0xf0506000, kStrokeClear = 0xf0507000;
constexpr int kKorean = 7, kJapanese = 6;  // languages

// A keyboard's keys: `keys` of them from the command `first` on, `step` apart, row by row.
struct Keyboard {
  // A single bit; shownKinds joins several of them, currentKind holds one.
  int kind;
  uint32_t tab;
  const char* caption;
  int columns, rows;
  uint32_t first, step;
  int keys;
  int textNumber;  // of the first key's caption; 0: letters
  int backspace;   // its cell, clear lies behind it; 0: neither
};
// The order is that of the tabs, and KeyBoardInit relies on pinyin being first. Cells must suffice
// for the keys and both editing keys: pinyin has 7 * 4 = 28, with letters in 0 to 25, backspace in
// 26 and clear in 27.
constexpr Keyboard kKeyboards[] = {
    {KEYBOARD_PINYIN, 0x71100001, "拼音", 7, 4, 0x66100000, 0x100000, 26, 0, 26},
    {KEYBOARD_STROKE, 0x71100003, "笔画", 3, 3, 0xf0501000, 0x1000, 5, 131, 7},
    {KEYBOARD_LENGTH, 0x71100004, "字数", 4, 3, 0xf0901000, 0x1000, 10, 18, 0},
    {KEYBOARD_LANGUAGE, 0x71100005, "语言", 3, 3, 0xf1101000, 0x1000, 7, 31, 0},
    {KEYBOARD_KOREAN, 0x71100006, "韩语", 7, 5, 0x63000000, 0x100000, 33, 0, 33},
    {KEYBOARD_JAPANESE, 0x71100007, "日语", 9, 6, 0x74000000, 0x100000, 50, 0, 52},
};

int shownKinds = KEYBOARD_NONE, currentKind = KEYBOARD_NONE;
// The background is painted once; the face starts from a copy of it at every drawing.
MemoryDC background, face;

const Keyboard* KeyboardOf(int kind) {
  auto found =
      std::find_if(std::begin(kKeyboards), std::end(kKeyboards), [&](auto& k) { return k.kind == kind; });
  return found == std::end(kKeyboards) ? nullptr : &*found;
}
bool IsLetters(const Keyboard& keyboard) { return !keyboard.textNumber; }
bool IsTab(uint32_t command) { return command >> 8 == 0x711000; }

// The key's number on its keyboard, -1: another one.
int KeyNumber(const Keyboard& keyboard, uint32_t command) {
  // For pinyin, 0x66300000 lies 0x200000 behind the first command, which is key 2, the letter C. A
  // smaller command would wrap around here, hence the comparison below.
  const uint32_t distance = command - keyboard.first;
  return command >= keyboard.first && distance % keyboard.step == 0 &&
                 distance / keyboard.step < uint32_t(keyboard.keys)
             ? int(distance / keyboard.step)
             : -1;
}

// ---- Layout

void AddKey(uint32_t command, KRRect place) {
  Hotspot key;
  key.dwID = command;
  key.byAttribute = 1;
  key.wFlags = kLive;
  key.rcHotspot = place;
  gInputSpellView.Hotspots().push_back(std::move(key));
}

void LayOutKeys() {
  gInputSpellView.rcWindow = {kLeft, kTop, kLeft + kWidth, kTop + kHeight};
  // This ends all references to keys and forgets their states, so KeyBoardInit has to set the
  // usable ones again.
  gInputSpellView.Hotspots().clear();
  const int tabs = int(std::count_if(std::begin(kKeyboards), std::end(kKeyboards),
                                     [](auto& keyboard) { return shownKinds & keyboard.kind; }));
  // Six tabs get 412 / 6 = 68 pixels each, and 4 stay free at the right. The lower bound of 1
  // avoids a division by zero when no tab shows.
  const int tabWidth = (kKeyField.right - kKeyField.left) / std::clamp(tabs, 1, kMostTabs);
  int left = kKeyField.left;
  for (const Keyboard& keyboard : kKeyboards) {
    if (!(shownKinds & keyboard.kind)) continue;
    AddKey(keyboard.tab, {left, kTabTop, left + tabWidth, kTabTop + kTabHeight});
    left += tabWidth;
  }
  const Keyboard* keyboard = KeyboardOf(currentKind);
  if (!keyboard) return;
  const int w = (kKeyField.right - kKeyField.left) / keyboard->columns;
  const int h = (kKeyField.bottom - kKeyField.top) / keyboard->rows;
  auto add = [&](uint32_t command, int cell) {
    // Pinyin cells are 58 by 73 pixels, so cell 9 is column 2 of row 1 and begins at 8 + 116 =
    // 124, 92 + 73 = 165.
    const int x = kKeyField.left + cell % keyboard->columns * w,
              y = kKeyField.top + cell / keyboard->columns * h;
    AddKey(command, {x, y, x + w, y + h});
  };
  for (int i = 0; i < keyboard->keys; ++i) add(keyboard->first + i * keyboard->step, i);
  if (!keyboard->backspace) return;
  // Strokes have editing commands of their own, because Edit keeps them in another field than the
  // letters.
  const bool strokes = keyboard->kind == KEYBOARD_STROKE;
  add(strokes ? kStrokeBackspace : kBackspace, keyboard->backspace);
  add(strokes ? kStrokeClear : kClear, keyboard->backspace + 1);
}

// ---- Drawing

std::string LetterCaption(int kind, int key) {
  // The key indexes the tables unchecked; both callers make sure that it lies on the keyboard.
  if (kind == KEYBOARD_KOREAN) return std::string("#7#") + gnKoreanChar[key] + "#0#";
  if (kind == KEYBOARD_JAPANESE) return std::string("#5#") + gnJapaneseChar[key] + "#0#";
  return std::string(1, char('A' + key));
}

std::string Caption(const Keyboard& keyboard, uint32_t command) {
  // Tabs of all kinds show on every keyboard, so they are looked up in the whole table and not in
  // the current keyboard alone.
  for (const Keyboard& other : kKeyboards)
    if (command == other.tab) return other.caption;
  if (command == kBackspace || command == kStrokeBackspace) return "←";
  if (command == kClear || command == kStrokeClear) return "清空";
  const int key = KeyNumber(keyboard, command);
  if (key < 0) return {};
  return IsLetters(keyboard) ? LetterCaption(keyboard.kind, key) : UserText(keyboard.textNumber + key);
}

void FillRounded(HDC to, KRRect area, uint32_t colour) {
  constexpr int kInsets[] = {4, 2, 1, 1};
  SetBrushColor(to, colour);
  // The four outer rows at top and bottom are drawn in by 4, 2, 1 and 1 pixels; the box below
  // fills what lies between, so an area needs at least 8 rows.
  for (int i = 0; i < 4; ++i) {
    FillBox(to, area.left + kInsets[i], area.top + i, area.right - kInsets[i], area.top + i + 1);
    FillBox(to, area.left + kInsets[i], area.bottom - i - 1, area.right - kInsets[i], area.bottom - i);
  }
  FillBox(to, area.left, area.top + 4, area.right, area.bottom - 4);
}

void DrawKey(const Keyboard& keyboard, const Hotspot& key, Canvas& canvas) {
  constexpr uint32_t kFace = 0xff3b4467, kAccent = 0xffffb040, kDead = 0xff272e4a;
  const KRRect& at = key.rcHotspot;
  const bool dead = key.wState == kDisabled, isTab = IsTab(key.dwID);
  // The current keyboard's tab stays lit like a pressed key, and lit wins over disabled.
  const bool lit = key.wState == kPressed || key.dwID == keyboard.tab;
  FillRounded(face.get(), {at.left + 2, at.top + 2, at.right - 2, at.bottom - 2},
              lit    ? kAccent
              : dead ? kDead
                     : kFace);
  const int size = isTab ? 18 : 20;
  const uint32_t ink = lit ? 0xff1b2139 : dead ? 0xff606a84 : isTab ? 0xffcfd3d7 : 0xffffffff;
  canvas.WriteCentred((at.left + at.right) / 2, (at.top + at.bottom - size) / 2 - 1,
                      Caption(keyboard, key.dwID), {1, size, ink});
}

std::string TypedText(const Keyboard& keyboard, const PageStackRecord& filter) {
  std::string text;
  switch (keyboard.kind) {
    case KEYBOARD_STROKE:
      for (char stroke : TypedStrokes(filter)) text += UserText(82 + stroke);
      return text;
    case KEYBOARD_LENGTH:
      // The numbers match the key captions: the first length key stores 1 and has text 18.
      // Likewise the first language key stores 2 and has text 31.
      return filter.wNameLength ? UserText(17 + filter.wNameLength) : "";
    case KEYBOARD_LANGUAGE:
      return filter.nLanguageID ? UserText(29 + filter.nLanguageID) : "";
  }
  constexpr size_t kMost = 18;
  std::string codes = TypedCodes(filter);
  // The oldest codes go, so the letters typed last stay in view.
  if (codes.size() > kMost) codes.erase(0, codes.size() - kMost);
  for (char code : codes) {
    // Undoes the 65 that Edit adds to a key. Codes outside this keyboard are left out, as they
    // have no caption here.
    const int key = uint8_t(code) - 65;
    if (key >= 0 && key < keyboard.keys) text += LetterCaption(keyboard.kind, key);
  }
  return text;
}

void DrawFace() {
  const Keyboard* keyboard = KeyboardOf(currentKind);
  if (!face || !keyboard) return;
  KRBitBlt(face.get(), 0, 0, kWidth, kHeight, background.get(), 0, 0);
  FillRounded(face.get(), kTextLine, 0xff0f1426);
  Canvas canvas(face.get());
  canvas.Write(kTextLine.left + 10, kTextLine.top + 7, TypedText(*keyboard, FilterOf(gpCurClientView)),
               {1, 22, 0xffd2d2d2}, kTextLine.right);
  for (const Hotspot& key : gInputSpellView.Hotspots()) DrawKey(*keyboard, key, canvas);
  // The screen shows the 3-D image, not this context, so the new face must be handed over.
  GFX3D_Image_Update(gh3DImage[kSlot], face.get(), 0, 0, kWidth, kHeight);
}

void ShowAgain() {
  KeyBoardDraw();
  if (gpCurClientView) gpCurClientView->Show(nullptr, 0);
}

// ---- Commands

// The page asks for its list anew, which also says what the keys can do next.
void Refresh(WindowRecord& view, PageStackRecord& filter) {
  // The changed filter gives another list, in which the old position means nothing; it is reset
  // before Initialize.
  filter.lSaveCurData = 0;
  const bool ofTheme = view.dwModuleID == 0x11600000, singers = view.dwModuleID == 0x11000000;
  view.Initialize(0, ofTheme ? PageStack.nSelectID : 0);
  view.Draw(singers);
  view.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

int LanguageOf(int kind) {
  return kind == KEYBOARD_KOREAN ? kKorean : kind == KEYBOARD_JAPANESE ? kJapanese : 0;
}

void ChangeKeyboard(const Keyboard& to, PageStackRecord& filter) {
  if (to.kind == currentKind) return;
  const int before = LanguageOf(currentKind), after = LanguageOf(to.kind);
  // Leaving Korean or Japanese for another keyboard sets the language back to 0. A change between
  // two others, such as pinyin and strokes, keeps a language chosen by key.
  if (before || after) ActorPage.nLanguageID = PageStack.nLanguageID = after;
  const Keyboard* from = KeyboardOf(currentKind);
  if (from && before != after) filter.ullSpell1 = filter.ullSpell2 = 0;  // the codes are other letters there
  currentKind = to.kind;
  // The order counts: the layout reads currentKind, and KeyBoardInit sets states on the keys that
  // the layout has just made.
  LayOutKeys();
  KeyBoardInit(0, 0);
  ShowAgain();
}

// False: the key changes nothing.
bool Edit(const Keyboard& keyboard, uint32_t command, PageStackRecord& filter) {
  // Taken before the switch, since clear wipes the letters and then has to tell whether there were
  // any.
  const bool hadLetters = filter.ullSpell1 || filter.ullSpell2;
  switch (command) {
    case kBackspace:
      if (!filter.RemoveLetter()) return false;
      // Letters set gnSongSource alone, while length and language also set gnOldSongSource. With
      // the last letter gone, the list therefore falls back to that earlier choice.
      if (!filter.ullSpell1) gnSongSource = int(gnOldSongSource);
      return true;
    case kClear:
      filter.ullSpell1 = filter.ullSpell2 = 0;
      gnSongSource = int(gnOldSongSource);
      return hadLetters;
    case kStrokeBackspace:
      // A stroke takes one byte; the shift drops the lowest.
      filter.ullHeadStroke >>= 8;
      return true;
    case kStrokeClear:
      filter.ullHeadStroke = 0;
      return true;
  }
  const int key = KeyNumber(keyboard, command);
  if (key < 0) return false;
  switch (keyboard.kind) {
    case KEYBOARD_STROKE:
      gnSongSource = 5;
      filter.AddStroke(uint8_t(key + 1));
      return true;
    case KEYBOARD_LENGTH:
      gnSongSource = gnOldSongSource = 2;
      // In PageStack the tenth key counts as 9, like the ninth; other filters store 10.
      filter.wNameLength = uint16_t(&filter == &PageStack ? std::min(key + 1, 9) : key + 1);
      return true;
    case KEYBOARD_LANGUAGE:
      gnSongSource = gnOldSongSource = 4;
      // Key 4 gives 6, Japanese, and key 5 gives 7, Korean. For PageStack these two drop the typed
      // letters, whose codes stand for other characters there.
      filter.nLanguageID = key + 2;
      if (&filter == &PageStack && (filter.nLanguageID == kJapanese || filter.nLanguageID == kKorean))
        filter.ullSpell1 = filter.ullSpell2 = 0;
      return true;
  }
  gnSongSource = 1;
  // Pinyin gives 0 here and leaves the chosen language alone.
  if (int language = LanguageOf(keyboard.kind)) filter.nLanguageID = language;
  filter.AddLetter(uint8_t(65 + key));
  return true;
}

}  // namespace

int KeyBoardAnalysis() {
  face.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  background.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!face || !background) return 0;
  // The plain colour comes first, so without the picture the keyboard still has a background.
  SetBrushColor(background.get(), 0xff1b2139);
  FillBox(background.get(), 0, 0, kWidth, kHeight);
  if (const KRImage* picture = gpPngPic[kBackgroundPicture])
    if (MemoryDC dc{CreateCompatibleDCExFromImage(ghWindowDC, picture)})
      KRBitBltEx(background.get(), 0, 0, kWidth, kHeight, 49, dc.get(), 0, 0, dc->psd->xres, dc->psd->yres,
                 background.get(), 0, 0, kWidth, kHeight, 0, 0);
  // Made once and kept: a second call renews the contexts but goes on with the same image and
  // object.
  if (!gh3DImage[kSlot]) gh3DImage[kSlot] = GFX3D_Image_Create(ghDisplay, nullptr, kWidth, kHeight, kSlot);
  if (!gh3DObject[kSlot] && gh3DImage[kSlot])
    gh3DObject[kSlot] = GFX3D_Object_Create(ghDisplay, gh3DImage[kSlot]);
  return 1;
}

// ---- Kinds

void CleanKeyBoardShowType() { shownKinds = 0; }

void SetKeyBoardShowType(int kinds) {
  if (kinds == KEYBOARD_NONE) {
    shownKinds = currentKind = KEYBOARD_NONE;
  } else {
    // Kinds add up over several calls; a fresh choice needs CleanKeyBoardShowType before it, as in
    // ShowPageKeyboard.
    shownKinds = (shownKinds & ~KEYBOARD_NONE) | kinds;
  }
}

int GetKeyBoardShowType(int kinds) { return (shownKinds & kinds) != 0; }
void SetCurrentShowType(int kind) { currentKind = kind; }
int GetCurrentShowType() { return currentKind; }

void ShowPageKeyboard(int kinds) {
  CleanKeyBoardShowType();
  SetKeyBoardShowType(kinds);
  SetCurrentShowType(KEYBOARD_PINYIN);
  LayOutKeys();
}

// ---- For the page

int KeyBoardInit(intptr_t, intptr_t) {
  if (!gpCurClientView || !PageHasKeyboard()) return 0;
  const Keyboard* keyboard = KeyboardOf(currentKind);
  if (!keyboard) return 0;
  const uint64_t letters =
      IsLetters(*keyboard) ? SelectableLetters(*gpCurClientView, LanguageOf(keyboard->kind) != 0) : 0;
  for (Hotspot& key : gInputSpellView.Hotspots()) {
    const int number = IsLetters(*keyboard) ? KeyNumber(*keyboard, key.dwID) : -1;
    const bool isOtherTab = IsTab(key.dwID) && key.dwID != kKeyboards[0].tab;
    // Bit n stands for key n: letters of binary 101 leave A and C usable and disable B. Editing
    // keys, the pinyin tab and keys without letters have number -1 and stay usable. Tabs other
    // than pinyin need gnCurSongModuleID to be 0.
    const bool usable = isOtherTab ? gnCurSongModuleID == 0 : number < 0 || letters >> number & 1;
    key.wState = usable ? kNormal : kDisabled;
  }
  return 1;
}

void KeyBoardDraw() {
  if (PageHasKeyboard()) DrawFace();
}

void Key3DDrawDisplay() {
  if (!PageHasKeyboard()) return;
  GFX3D_Object_Move(gh3DObject[kSlot], 0, kLeft, kTop, 0);
  GFX3D_Object_Draw3D(gh3DObject[kSlot]);
}

void SetTypeBySearch() {
  if (int language = LanguageOf(currentKind)) FilterOf(gpCurClientView).nLanguageID = language;
  gnOldSongSource = 0;
  ShowAgain();
}

// ---- Pen

bool OnPageKeyboard(int x, int y) {
  return x > kLeft && x <= kLeft + kWidth && y > kTop && y <= kTop + kHeight;
}

int KeyBoardLButtonDown(uint32_t, int x, int y) {
  if (Hotspot* key = ButtonAt(gInputSpellView, x, y)) {
    key->wState = kPressed;
    ShowAgain();
  }
  return 1;
}

int KeyBoardLButtonUp(uint32_t, int x, int y) {
  for (Hotspot& key : gInputSpellView.Hotspots()) {
    // The pressed key is sought, not the one under the pen: sliding off before release frees the
    // key without running its command.
    if (key.wState != kPressed) continue;
    key.wState = kNormal;
    // Copied, because a tab's command lays out the keys anew and the reference dies with the old
    // list; for the same reason the loop ends after it.
    const uint32_t command = key.dwID;
    const bool hit = Hits(key, {x - kLeft, y - kTop});
    ShowAgain();
    if (hit) KeyBoardHandleLBtnUp(command);
    break;
  }
  return 1;
}

int KeyBoardMouseMove(uint32_t, int, int) { return 1; }

int KeyBoardHandleLBtnUp(uint32_t command) {
  WindowRecord* view = gpCurClientView;
  const Keyboard* keyboard = KeyboardOf(currentKind);
  if (!view || !keyboard) return 0;
  PageStackRecord& filter = FilterOf(view);
  for (const Keyboard& other : kKeyboards)
    if (command == other.tab) {
      ChangeKeyboard(other, filter);
      return 1;
    }
  // A key that changes nothing is still handled, but spares the reload of the list. Tabs have
  // returned before this, as they change the keyboard and need no new list.
  if (!Edit(*keyboard, command, filter)) return 1;
  filter.bKeep = 1;
  Refresh(*view, filter);
  return 1;
}

}  // namespace ktv
