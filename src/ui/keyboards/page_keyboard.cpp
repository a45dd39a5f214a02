#include "ui/keyboards/page_keyboard.h"

#include <algorithm>
#include <map>
#include <string>

#include "device/gbk.h"
#include "gfx3d/object.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/keyboards/handwriting.h"
#include "ui/keyboards/song_filter.h"
#include "ui/window/canvas.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

WindowRecord gInputSpellView;

namespace {

constexpr int kLeft = 852, kTop = 119, kWidth = 428, kHeight = 392;
constexpr int kSlot = 1000, kBackgroundPicture = 198;
constexpr KRRect kTextLine{12, 8, 416, 44}, kKeyField{8, 92, 420, 384};
constexpr int kTabTop = 50, kTabHeight = 34;
constexpr KRRect kPad{8, 92, 348, 336};

// Where a keyboard's keys stand, row by row.
struct Grid {
  int kind, columns, rows;
  int backspace;  // its cell, clear lies behind it; 0: neither
};
constexpr Grid kGrids[] = {{KEYBOARD_PINYIN, 7, 4, 26}, {KEYBOARD_STROKE, 3, 3, 7},
                           {KEYBOARD_LENGTH, 4, 3, 0},  {KEYBOARD_LANGUAGE, 3, 3, 0},
                           {KEYBOARD_KOREAN, 7, 5, 33}, {KEYBOARD_JAPANESE, 9, 6, 52}};

int shownKinds = KEYBOARD_NONE, currentKind = KEYBOARD_NONE;
const WindowRecord* shownFor = nullptr;  // the page that has said so; most others say nothing
std::map<const WindowRecord*, int> narrowing;
std::map<const WindowRecord*, KRRect> ownLetters;
MemoryDC background, face;
WritingDesk desk;

int ShownKinds() { return shownFor == gpCurClientView ? shownKinds : KEYBOARD_NONE; }
bool IsWriting() { return currentKind == KEYBOARD_HANDWRITE; }

// ---- Layout

void AddKey(uint32_t command, KRRect place) {
  Hotspot key;
  key.dwID = command;
  key.byAttribute = 1;
  key.wFlags = kLive;
  key.rcHotspot = place;
  gInputSpellView.Hotspots().push_back(std::move(key));
}

void LayOutWriting() {
  constexpr int kCellHeight = 41, kSlotWidth = 58;
  for (int i = 0; i < kWrittenCharacters; ++i) {
    const int left = kTextLine.left + i * kSlotWidth;
    AddKey(kWrittenCharacter + 1 + i, {left, kTextLine.top, left + kSlotWidth - 4, kTextLine.bottom});
  }
  for (int i = 0; i < kOfferedCandidates; ++i) {
    const int top = kPad.top + i * kCellHeight;
    AddKey(kCandidateKey + 1 + i, {356, top, 420, top + kCellHeight});
  }
  AddKey(kWritingBackspace, {8, 344, 210, 384});
  AddKey(kWritingClear, {218, 344, 420, 384});
}

void LayOutKeys() {
  gInputSpellView.rcWindow = {kLeft, kTop, kLeft + kWidth, kTop + kHeight};
  gInputSpellView.Hotspots().clear();
  const int tabs = int(std::count_if(std::begin(kFilterKeys), std::end(kFilterKeys),
                                     [](auto& keyboard) { return shownKinds & keyboard.kind; }));
  const int tabWidth = (kKeyField.right - kKeyField.left) / std::clamp(tabs, 1, kKeyboardKinds);
  int left = kKeyField.left;
  for (const FilterKeys& keyboard : kFilterKeys) {
    if (!(shownKinds & keyboard.kind)) continue;
    AddKey(keyboard.tab, {left, kTabTop, left + tabWidth, kTabTop + kTabHeight});
    left += tabWidth;
  }
  if (IsWriting()) return LayOutWriting();
  auto grid =
      std::find_if(std::begin(kGrids), std::end(kGrids), [](auto& g) { return g.kind == currentKind; });
  if (grid == std::end(kGrids)) return;
  const int w = (kKeyField.right - kKeyField.left) / grid->columns;
  const int h = (kKeyField.bottom - kKeyField.top) / grid->rows;
  auto add = [&](uint32_t command, int cell) {
    const int x = kKeyField.left + cell % grid->columns * w, y = kKeyField.top + cell / grid->columns * h;
    AddKey(command, {x, y, x + w, y + h});
  };
  const FilterKeys& keyboard = KeysOf(currentKind);
  for (int i = 0; i < keyboard.keys; ++i) add(keyboard.first + i * keyboard.step, i);
  if (!grid->backspace) return;
  const bool strokes = currentKind == KEYBOARD_STROKE;
  add(strokes ? kStrokeBackspaceKey : kBackspaceKey, grid->backspace);
  add(strokes ? kStrokeClearKey : kClearKey, grid->backspace + 1);
}

// ---- Drawing

std::string_view CharacterAt(std::string_view text, int number) {
  std::string_view character;
  for (int i = 0; i <= number; ++i) character = gbk::Next(text);
  return character;
}

std::string Caption(uint32_t command) {
  if (const FilterKeys* tab = KeysOfTab(command)) return tab->caption;
  const int number = int(command & 15) - 1;
  switch (IsWriting() ? command & ~15u : command) {
    case kBackspaceKey:
    case kStrokeBackspaceKey:
    case kWritingBackspace:
      return "←";
    case kClearKey:
    case kStrokeClearKey:
    case kWritingClear:
      return "清空";
    case kWrittenCharacter:
      return std::string(CharacterAt(gInputSpellView.czNavigation, number));
    case kCandidateKey:
      return std::string(CharacterAt(desk.Candidates(), number));
  }
  const FilterKeys& keyboard = KeysOf(currentKind);
  const int key = KeyNumber(keyboard, command);
  if (key < 0) return {};
  return keyboard.AreLetters() ? LetterCaption(currentKind, key) : UserText(keyboard.textNumber + key);
}

void FillRounded(HDC to, KRRect area, uint32_t colour) {
  constexpr int kInsets[] = {4, 2, 1, 1};
  SetBrushColor(to, colour);
  for (int i = 0; i < 4; ++i) {
    FillBox(to, area.left + kInsets[i], area.top + i, area.right - kInsets[i], area.top + i + 1);
    FillBox(to, area.left + kInsets[i], area.bottom - i - 1, area.right - kInsets[i], area.bottom - i);
  }
  FillBox(to, area.left, area.top + 4, area.right, area.bottom - 4);
}

void DrawKey(const Hotspot& key, Canvas& canvas) {
  constexpr uint32_t kFace = 0xff3b4467, kAccent = 0xffffb040, kDead = 0xff272e4a;
  const KRRect& at = key.rcHotspot;
  const bool dead = key.wState == kDisabled, isTab = KeysOfTab(key.dwID) != nullptr;
  const bool isCorrected =
      desk.IsCorrecting() && key.dwID == kWrittenCharacter + 1 + uint32_t(desk.Offered());
  const bool lit = key.wState == kPressed || key.dwID == KeysOf(currentKind).tab || isCorrected;
  FillRounded(face.get(), {at.left + 2, at.top + 2, at.right - 2, at.bottom - 2},
              lit    ? kAccent
              : dead ? kDead
                     : kFace);
  const int size = isTab ? 18 : 20;
  const uint32_t ink = lit ? 0xff1b2139 : dead ? 0xff606a84 : isTab ? 0xffcfd3d7 : 0xffffffff;
  canvas.WriteCentred((at.left + at.right) / 2, (at.top + at.bottom - size) / 2 - 1,
                      {Caption(key.dwID), Script::kMixed}, {1, size, ink});
}

// Letters that don't fit leave on the left.
std::string LastThatFit(Canvas& canvas, std::string text, const TextStyle& style) {
  constexpr int kRoom = kTextLine.right - kTextLine.left - 20;
  if (!KeysOf(currentKind).AreLetters()) return text;
  const PageStackRecord& filter = FilterOf(gpCurClientView);
  for (size_t most = TypedCodes(filter).size();
       most > 1 && canvas.Width({text, Script::kMixed}, style) > kRoom;)
    text = LastLetters(filter, --most);
  return text;
}

void DrawFace() {
  if (!face) return;
  KRBitBlt(face.get(), 0, 0, kWidth, kHeight, background.get(), 0, 0);
  Canvas canvas(face.get());
  if (IsWriting()) {
    FillRounded(face.get(), kPad, 0xff0f1426);
  } else {
    const TextStyle style = {1, 22, 0xffd2d2d2};
    FillRounded(face.get(), kTextLine, 0xff0f1426);
    const std::string text = LastThatFit(canvas, TypedText(currentKind, FilterOf(gpCurClientView)), style);
    canvas.Write(kTextLine.left + 10, kTextLine.top + 7, {text, Script::kMixed}, style, kTextLine.right);
  }
  for (const Hotspot& key : gInputSpellView.Hotspots()) DrawKey(key, canvas);
  desk.DrawInk(face.get());
}

void ShowFace() { GFX3D_Image_Update(gh3DImage[kSlot], face.get(), 0, 0, kWidth, kHeight); }

void ShowAgain() {
  KeyBoardDraw();
  // A pop-up that has opened meanwhile would vanish behind the page; the page shows itself when it closes.
  if (gpCurClientView && !gpCurTopMenu) gpCurClientView->Show(nullptr, 0);
}

// ---- Writing

void UpdateWritingKeys() {
  const int written = int(gbk::Count(gInputSpellView.czNavigation));
  const int offered = int(gbk::Count(desk.Candidates()));
  for (Hotspot& key : gInputSpellView.Hotspots()) {
    if (KeysOfTab(key.dwID)) continue;
    const int number = int(key.dwID & 15);
    const uint32_t what = key.dwID & ~15u;
    const bool usable = what == kWrittenCharacter ? number <= written
                        : what == kCandidateKey   ? number <= offered
                                                  : written > 0;
    if (key.wState != kPressed) key.wState = usable ? kNormal : kDisabled;
  }
}

void OpenDesk() {
  desk.Open({.window = &gInputSpellView,
             .pads = {kPad},
             .most = kWrittenCharacters,
             .searches = true,
             .paper = [] { return face.get(); },
             .paperIsScreen = false,
             .inked =
                 [] {
                   if (KM_MoveIsWaiting()) return;
                   ShowFace();
                   if (gpCurClientView && !gpCurTopMenu) gpCurClientView->Show();
                 },
             .wiped = ShowAgain,
             .changed = ShowAgain});
}

void OpenEmptyDesk() {
  gInputSpellView.SetText({});
  OpenDesk();
}

// ---- Commands

// The page asks for its list anew, which also says what the keys can do next.
void Refresh(WindowRecord& view) { AskPageAgain(view, int32_t(SHOWNEXTANDPROCPAGE)); }

void ChangeKeyboard(WindowRecord& view, int to) {
  if (to == currentKind) return;
  const bool isOtherList = UseKeyboard(to, FilterOf(&view));
  SetCurrentShowType(to);
  if (isOtherList) return Refresh(view);
  KeyBoardInit(0, 0);
  ShowAgain();
}

// An empty text lists everything again.
void EditText(WindowRecord& view, uint32_t command) {
  const bool isOther = EditWriting(desk, command);
  if (isOther && gInputSpellView.czNavigation[0]) {
    desk.SearchAgain();
  } else if (isOther) {
    szHandWriteMsg[0] = 0;
    return Refresh(view);
  }
  ShowAgain();
}

}  // namespace

int KeyBoardAnalysis() {
  face.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  background.reset(CreateCompatibleDCEx(nullptr, kWidth, kHeight));
  if (!face || !background) return 0;
  SetBrushColor(background.get(), 0xff1b2139);
  FillBox(background.get(), 0, 0, kWidth, kHeight);
  if (const KRImage* picture = gpPngPic[kBackgroundPicture])
    if (MemoryDC dc{CreateCompatibleDCExFromImage(ghWindowDC, picture)})
      KRBitBltEx(background.get(), 0, 0, kWidth, kHeight, 49, dc.get(), 0, 0, WidthOf(dc), HeightOf(dc),
                 background.get(), 0, 0, kWidth, kHeight, 0, 0);
  if (!gh3DImage[kSlot]) gh3DImage[kSlot] = GFX3D_Image_Create(ghDisplay, nullptr, kWidth, kHeight, kSlot);
  if (!gh3DObject[kSlot] && gh3DImage[kSlot])
    gh3DObject[kSlot] = GFX3D_Object_Create(ghDisplay, gh3DImage[kSlot]);
  gInputSpellView.on.Counts = [](const WindowRecord&, uint32_t key) { return IsTyped(currentKind, key); };
  return 1;
}

// ---- Kinds

void NarrowBy(const WindowRecord& page, int kinds) { narrowing[&page] = kinds; }
void HasOwnLetters(const WindowRecord& page, const KRRect& place) { ownLetters[&page] = place; }

// A module's list is narrowed by letters alone.
bool CanNarrowBy(int kind) {
  if (kind == KEYBOARD_PINYIN) return true;
  const auto said = narrowing.find(gpCurClientView);
  return said != narrowing.end() && said->second & kind && gnCurSongModuleID == 0;
}

void CleanKeyBoardShowType() {
  shownKinds = 0;
  shownFor = gpCurClientView;
}

void SetKeyBoardShowType(int kinds) {
  if (kinds == KEYBOARD_NONE) {
    shownKinds = KEYBOARD_NONE;
    SetCurrentShowType(KEYBOARD_NONE);
  } else {
    shownKinds = (ShownKinds() & ~KEYBOARD_NONE) | kinds;
  }
  shownFor = gpCurClientView;
}

int GetKeyBoardShowType(int kinds) { return (ShownKinds() & kinds) != 0; }
void SetCurrentShowType(int kind) {
  if (kind == currentKind) return;
  currentKind = kind;
  gInputSpellView.SetText({});
  IsWriting() ? OpenDesk() : desk.Close();
  LayOutKeys();
}
int GetCurrentShowType() { return currentKind; }

void ShowPageKeyboard(int kinds) {
  CleanKeyBoardShowType();
  SetKeyBoardShowType(kinds);
  SetCurrentShowType(KEYBOARD_PINYIN);
  LayOutKeys();
}

// ---- For the page

int KeyBoardInit(intptr_t mode, intptr_t data) {
  constexpr intptr_t kHandedOver = 10, kKeepList = 1;
  if (!gpCurClientView || !PageHasKeyboard()) return 0;
  // Another list than the one that was written for.
  if (IsWriting() && mode != kHandedOver && data != kKeepList && gInputSpellView.czNavigation[0])
    OpenEmptyDesk();
  const FilterKeys& keyboard = KeysOf(currentKind);
  const uint64_t letters =
      keyboard.AreLetters() ? SelectableLetters(*gpCurClientView, LanguageOfKeyboard(currentKind)) : 0;
  for (Hotspot& key : gInputSpellView.Hotspots()) {
    const FilterKeys* tab = KeysOfTab(key.dwID);
    const int number = keyboard.AreLetters() ? KeyNumber(keyboard, key.dwID) : -1;
    const bool usable = tab ? CanNarrowBy(tab->kind) : number < 0 || letters >> number & 1;
    key.wState = usable ? kNormal : kDisabled;
  }
  return 1;
}

void KeyBoardDraw() {
  if (!PageHasKeyboard()) return;
  if (IsWriting()) UpdateWritingKeys();
  DrawFace();
  ShowFace();
}

void Key3DDrawDisplay() {
  if (!PageHasKeyboard()) return;
  GFX3D_Object_Move(gh3DObject[kSlot], 0, kLeft, kTop, 0);
  GFX3D_Object_Draw3D(gh3DObject[kSlot]);
}

void SetTypeBySearch() {
  if (IsWriting()) OpenEmptyDesk();
  ShowAgain();
}

// ---- Pen

bool OnPageKeyboard(int x, int y) {
  return x > kLeft && x <= kLeft + kWidth && y > kTop && y <= kTop + kHeight;
}

bool OnOwnLetters(int x, int y) {
  const auto own = ownLetters.find(gpCurClientView);
  return own != ownLetters.end() && KRPtInRect(&own->second, {x, y});
}

int KeyBoardLButtonDown(uint32_t, int x, int y) {
  if (desk.PenDown(x, y)) return 1;
  if (Hotspot* key = ButtonAt(gInputSpellView, x, y)) {
    key->wState = kPressed;
    ShowAgain();
  }
  return 1;
}

int KeyBoardLButtonUp(uint32_t, int x, int y) {
  if (desk.PenUp(x, y)) return 1;
  for (Hotspot& key : gInputSpellView.Hotspots()) {
    if (key.wState != kPressed) continue;
    key.wState = kNormal;
    const uint32_t command = key.dwID;
    const bool hit = Hits(key, {x - kLeft, y - kTop});
    ShowAgain();
    if (hit) KeyBoardHandleLBtnUp(command);
    break;
  }
  return 1;
}

int KeyBoardMouseMove(uint32_t, int x, int y) {
  desk.PenMove(x, y);
  return 1;
}

int KeyBoardHandleLBtnUp(uint32_t command) {
  WindowRecord* view = gpCurClientView;
  if (!view || !PageHasKeyboard()) return 0;
  PageStackRecord& filter = FilterOf(view);
  if (const FilterKeys* tab = KeysOfTab(command)) {
    ChangeKeyboard(*view, tab->kind);
  } else if (IsWriting()) {
    EditText(*view, command);
  } else if (EditFilter(currentKind, command, filter)) {
    filter.TakeEffect();
    Refresh(*view);
  }
  return 1;
}

}  // namespace ktv
