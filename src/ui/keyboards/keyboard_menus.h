// The keyboards that open over a page and narrow its list: letters, handwriting, strokes, word count,
// language, Korean and Japanese letters. A row of tabs leads from one to the other.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// Variants of kDrinkSpellMenu, which its opener chooses.

// Letters typed for drinks. After a change the drinks pages are told by gServiceSlots.drinksSpelled.
extern char gczDrinkPinYin[10];

// A key of these keyboards. False: another pop-up.
bool KeyboardMenuHandleKey(WindowRecord& menu, uint32_t command);

void DrinkSpellTopMenuCreate(WindowRecord& menu);
void HandWriteTopMenuCreate(WindowRecord& menu);
void StrokeTopMenuCreate(WindowRecord& menu);
void TopMenuRightLengthCreate(WindowRecord& menu);
void TopMenuRightLanguageCreate(WindowRecord& menu);
void TopMenuKoreanCreate(WindowRecord& menu);
void TopMenuJapaneseCreate(WindowRecord& menu);

void TopMenuInitKeyBoardHotSpotWord(WindowRecord& menu);  // the tabs' captions into its skin, once

}  // namespace ktv
