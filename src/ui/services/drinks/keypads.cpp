#include "ui/services/drinks/keypads.h"

#include "ui/lists/paged_list.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr uint32_t kClearKey = 0x65C00000;
constexpr TextStyle kWhite = {.size = 20};

KRPoint In(const WindowRecord& menu, int x, int y) { return {menu.rcWindow.left + x, menu.rcWindow.top + y}; }

void LayPicture(HDC to, KRPoint at, const PicDcInfo& picture, int frame, int frames) {
  if (!picture.hDC) return;
  const int w = picture.nWidth, h = picture.nHeight / frames;
  KRBitBltEx(to, at.x, at.y, w, h, 49, picture.hDC, 0, frame * h, w, h, to, at.x, at.y, w, h, 0, 255);
}

// ---- A number or a code

constexpr uint32_t kInputBox = 0x67000000, kCardCaption = 0x67100000, kNumberCaption = 0x67200000,
                   kEmptyBox = 0x67300000;

struct NumberPad : NumberQuestion {
  bool hasCaret = false;
};
NumberPad numberPads[2];  // the second may open over the first

NumberPad& PadOf(const WindowRecord& menu) {
  return numberPads[&menu == &gTopMenu[kDrinkChangeDiscountMenu]];
}

int DrawNumber(WindowRecord& menu, int) {
  const NumberPad& pad = PadOf(menu);
  const bool isCard = !pad.field.highest && !pad.field.isSecret, isEmpty = pad.field.text.empty();
  for (Hotspot& key : menu.Hotspots()) {
    if (key.dwID == kCardCaption || key.dwID == kNumberCaption)
      SetLiveIf(key, pad.caption.empty() && isCard == (key.dwID == kCardCaption), kDisabled);
    else
      SetLiveIf(key, key.dwID != (isEmpty ? kClearKey : kEmptyBox));
  }
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  const KRPoint caption = In(menu, 100, 110), text = In(menu, 122, 183);
  canvas.Write(caption.x, caption.y, pad.caption, kWhite, In(menu, 520, 0).x);
  const bool isOverPayment = menu.dwModuleID == TopMenuID(kDrinkChangeDiscountMenu);
  canvas.Write(text.x, text.y, pad.field.Shown(isOverPayment ? pad.field.isSecret || isEmpty : pad.hasCaret),
               {.size = 20, .colour = 0xFF1E1E1E});
  if (pad.hasCaret) DrawInputBox(to, In(menu, 102, 171), 0);
  return 1;
}

void PressNumberKey(WindowRecord& menu, uint32_t, int x, int y) {
  if (ButtonAt(menu, x, y)) return PressButtonAt(menu, x, y);
  PadOf(menu).hasCaret = false;
  RefreshPopUp(menu);
}

// What OK does may close the pop-up, which forgets its question.
void ConfirmNumber(WindowRecord& menu) {
  NumberQuestion question = PadOf(menu);
  const std::string typed = question.field.text;
  if (question.ok) question.ok(question.field);
  if (IsOpenPopUp(menu) && question.field.text != typed) PadOf(menu).field = question.field;
}

int RunNumberKey(WindowRecord& menu, uint32_t command) {
  NumberPad& pad = PadOf(menu);
  const KeypadPress press = ReadKeypad(command);
  if (command == kKeypadClose) {
    ClosePopUp(menu);
  } else if (press.key == KeypadKey::kOk) {
    ConfirmNumber(menu);
  } else if (pad.field.Edit(press) || command == kInputBox || command == kEmptyBox) {
    pad.hasCaret = true;
    RefreshPopUp(menu);
  }
  return 0;
}

void SetUpNumberPad(WindowRecord& menu, const KRRect& place) {
  SetUpPopUp(menu, {.place = place, .shadows = kKeypadShadows, .pageAgain = PageAgain::kAsItNeeds},
             {.Destroy = [](WindowRecord& closing) { PadOf(closing) = {}; },
              .LBtnDown = PressNumberKey,
              .HandleLBtnUp = RunNumberKey,
              .Draw = DrawNumber,
              .Counts = CountsOnKeypad<>});
}

Opening Asking(const NumberQuestion& question) {
  return {.beforeCreate = [&question](WindowRecord& menu) { PadOf(menu) = {question}; }};
}

// ---- A quantity and a taste

constexpr int kTastesOfPage = 4;

struct QuantityPad : QuantityQuestion {
  std::string chosen = {};
  int page = 0;

  Pager Pages() const { return {int(tastes.size()), kTastesOfPage, page}; }
  // That of a key; null for other keys, and for empty cells.
  const std::string* TasteOf(uint32_t key) const {
    const size_t index = Pages().First() + size_t(key - kFirstTaste);
    return IsTasteKey(key) && index < tastes.size() ? &tastes[index] : nullptr;
  }
};
QuantityPad quantityPad;

void DrawTastes(WindowRecord& menu, Canvas& canvas) {
  constexpr int kPitch = 90;
  const QuantityPad& pad = quantityPad;
  const KRPoint row = In(menu, 152, 399);
  if (pad.tastes.empty())
    canvas.WriteCentred(row.x + kTastesOfPage * kPitch / 2, row.y + 16, "无口味选择",
                        {.size = 20, .colour = 0xFF76A0CE});
  for (int cell = 0; cell < pad.Pages().Shown(); ++cell) {
    const std::string& taste = pad.tastes[pad.Pages().First() + cell];
    const Hotspot* key = menu.Find(kFirstTaste + cell);
    const bool isLit =
        taste == (pad.chosen.empty() ? pad.taste : pad.chosen) || (key && key->wState == kPressed);
    canvas.WriteNarrow(row.x + cell * kPitch + kPitch / 2, row.y + 22, taste, TasteStyle(isLit), kPitch - 4);
  }
}

int DrawQuantity(WindowRecord& menu, int) {
  const QuantityPad& pad = quantityPad;
  for (Hotspot& key : menu.Hotspots()) SetLiveIf(key, !IsTasteKey(key.dwID) || pad.TasteOf(key.dwID));
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  DrawTastes(menu, canvas);
  canvas.WriteIn(PlaceOf(menu, {102, 111, 430, 131}), canvas.Shortened(pad.name, kWhite, 320), kWhite);
  canvas.WriteIn(PlaceOf(menu, {162, 186, 410, 206}),
                 pad.field.text + (pad.unit.empty() ? "" : "(" + pad.unit + ")"), kWhite);
  if (!pad.field.text.empty())
    DrawClearMark(to, In(menu, kKeypadShadows.left + 412, kKeypadShadows.top + 95), 1);
  return 1;
}

// The names lie over their keys.
void ShowQuantity(WindowRecord& menu, Hotspot* key, int32_t code) {
  key&& quantityPad.TasteOf(key->dwID) ? RefreshPopUp(menu) : ShowFramed(menu, key, code);
}

int RunQuantityKey(WindowRecord& menu, uint32_t command) {
  QuantityPad& pad = quantityPad;
  const KeypadPress press = ReadKeypad(command);
  if (command == kKeypadClose) {
    ClosePopUp(menu);
  } else if (press.key == KeypadKey::kOk) {
    const QuantityPad typed = pad;
    if (typed.ok) typed.ok(typed.field.Value(), typed.chosen);
  } else {
    if (const std::string* taste = pad.TasteOf(command)) pad.chosen = *taste;
    if (command == kPreviousTastes || command == kNextTastes)
      pad.page = pad.Pages().Around(command == kNextTastes ? 1 : -1);
    if (press.key != KeypadKey::kBackspace) pad.field.Edit(press);
    RefreshPopUp(menu);
  }
  return 0;
}

}  // namespace

void DrawClearMark(HDC to, KRPoint at, int frame) { LayPicture(to, at, gClearInfoBtnDcInfo_st[0], frame, 2); }
void DrawInputBox(HDC to, KRPoint at, int kind) { LayPicture(to, at, gDrinkDigitInfo_st[kind], 0, 1); }

void AskNumber(NumberQuestion question) { OpenTopMenu(kDrinkDigitMenu, Asking(question)); }
void AskNumberOverPopUp(int menu, NumberQuestion question) { OpenSecondaryTopMenu(menu, Asking(question)); }

void AskQuantity(QuantityQuestion question) {
  OpenTopMenu(kDrinkNumberMenu,
              {.beforeCreate = [&](WindowRecord&) { quantityPad = {std::move(question)}; }});
}

void NewDrinkDigitTopMenuCreate(WindowRecord& menu) { SetUpNumberPad(menu, {308, 39, 980, 601}); }

void NewDrinkChangeDiscountTopMenuCreate(WindowRecord& menu) {
  WindowRecord& skin = gTopMenu[kDrinkDigitMenu];
  menu.hBGBitmap = skin.hBGBitmap;
  menu.pHotspot = std::make_shared<HotspotList>(skin.Hotspots());
  SetUpNumberPad(menu, {548, 50, 1220, 612});
}

void NewDrinkNumTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {307, 19, 979, 652}, .shadows = kKeypadShadows, .pageAgain = PageAgain::kAsItNeeds},
             {.Destroy = [](WindowRecord&) { quantityPad = {}; },
              .HandleLBtnUp = RunQuantityKey,
              .Draw = DrawQuantity,
              .Show = ShowQuantity,
              .Counts =
                  [](const WindowRecord&, uint32_t key) {
                    return IsTyped(ReadKeypad(key)) || key == kPreviousTastes || key == kNextTastes;
                  }});
}

}  // namespace ktv
