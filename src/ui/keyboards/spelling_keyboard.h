// The text keyboard in a pop-up: pinyin with its candidates, letters, digits, signs, and a pad to write on.
// It opens only for a field, which gets the text after every key or with the OK key:
//
//   OpenSpellingKeyboard(kTaxiSpellMenu, {.text = phone, .most = 11, .onlyDigits = true, .changed = Take});
#pragma once

#include <cstdint>
#include <string_view>

#include "ui/keyboards/handwriting.h"
#include "ui/window/window.h"

namespace ktv {

struct SpellingField {
  std::string_view text = {};  // what it holds already
  int most = 22;               // bytes, 255 at most
  bool onlyDigits = false;
  bool digitsFirst = false;  // it opens with the digits and signs
  bool english = false;      // letters are typed as they are, else they spell pinyin
  bool onlyEnglish = false;
  bool ofAccount = false;  // no pad, and of the signs only "@", ".", "_" and ".com"
  bool isSecret = false;   // stars stand for the text
  // After each key and each written character. The page shows itself with kKeepShowing: it lies below.
  void (*changed)(const char* text) = nullptr;
  void (*confirmed)(const char* text) = nullptr;  // the OK key; null: it closes the keyboard
  void (*closed)() = nullptr;                     // in whatever way; the page below shows itself after it
};

// Pop-ups 14, 15, 28, 37 and 43. `over`: over the open pop-up, as the secondary one. Null: the
// field has neither `changed` nor `confirmed`, so nobody would get the text.
WindowRecord* OpenSpellingKeyboard(int menu, const SpellingField& field, bool over = false);
void OpenCommunityKeyboard(const SpellingField& field);  // over the community's login
void TypeInto(const SpellingField& field);               // the open keyboard goes on with another field
void LimitTyping(int most);                              // another `most` for what is typed from now on
void CloseSpellingKeyboard();

// The greeting box above the keyboard; what is sent runs over the room's video.
void OpenGreetings();
void OpenWordSearch();             // songs by a word of their name, singer or lyrics
extern WritingDesk gSpellingDesk;  // what is written on the keyboard

// What the registry's rows name. They refuse every opener but OpenSpellingKeyboard.
void InputSpellTopMenuCreate(WindowRecord& menu);
void CallTaxiInputSpellTopMenuCreate(WindowRecord& menu);
void TopMenuMasterInputSpellCreate(WindowRecord& menu);
void VipeSpellTopMenuCreate(WindowRecord& menu);
void SurveyInPutSpellTopPanelCreate(WindowRecord& menu);

}  // namespace ktv
