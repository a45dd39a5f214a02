// The keyboard that lies on the right third of the song pages and the singer page. Its keys narrow the list.
#pragma once

#include "ui/window/window.h"

namespace ktv {

enum KeyboardKind : int {
  KEYBOARD_NONE = 1,  // the page has none
  KEYBOARD_PINYIN = 2,
  KEYBOARD_HANDWRITE = 4,
  KEYBOARD_STROKE = 8,
  KEYBOARD_LENGTH = 16,
  KEYBOARD_KOREAN = 32,
  KEYBOARD_JAPANESE = 64,
  KEYBOARD_LANGUAGE = 128
};
constexpr int kAllKeyboards = KEYBOARD_PINYIN | KEYBOARD_HANDWRITE | KEYBOARD_STROKE | KEYBOARD_LENGTH |
                              KEYBOARD_KOREAN | KEYBOARD_JAPANESE | KEYBOARD_LANGUAGE;

extern WindowRecord gInputSpellView;  // its czNavigation: what was written by hand

int KeyBoardAnalysis();  // once at the start; 1 done

// ---- What the page's Create says
// The kinds that can narrow its list, here and in the pop-ups: the others turn grey. Letters alone for a page
// that says nothing.
void NarrowBy(const WindowRecord& page, int kinds);
bool CanNarrowBy(int kind);  // the current page's list
void CleanKeyBoardShowType();
void SetKeyBoardShowType(int kinds);  // added to the others; KEYBOARD_NONE replaces them
int GetKeyBoardShowType(int kinds);   // 1: one of them is there
void SetCurrentShowType(int kind);
int GetCurrentShowType();
inline bool PageHasKeyboard() { return !GetKeyBoardShowType(KEYBOARD_NONE); }
void ShowPageKeyboard(int kinds);  // these kinds, letters first, at the usual place
void HasOwnLetters(const WindowRecord& page, const KRRect& place);  // on the screen

// ---- What its Initialize, Draw and frames do
int KeyBoardInit(intptr_t mode, intptr_t data);  // keys that lead to no song turn grey
void KeyBoardDraw();
void Key3DDrawDisplay();
void SetTypeBySearch();  // after the page has dropped its filter

// ---- Pen, in screen coordinates
bool OnPageKeyboard(int x, int y);
bool OnOwnLetters(int x, int y);  // those that the page itself has
int KeyBoardLButtonDown(uint32_t tick, int x, int y);
int KeyBoardLButtonUp(uint32_t tick, int x, int y);
int KeyBoardMouseMove(uint32_t tick, int x, int y);
int KeyBoardHandleLBtnUp(uint32_t key);

}  // namespace ktv
