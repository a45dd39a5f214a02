// Small text tables beside the input methods: Chinese punctuation, quick phrases typed after ";", words that
// switch to English, and maps of symbols on the keys.
#pragma once

#include <string>
#include <string_view>

#include "PY_Input/engine.h"

namespace ktv::py {

// Each replaces what was loaded before; a file that is missing leaves its table empty.
bool LoadPuncDict();     // "punc.mb"
void LoadQuickPhrase();  // "QuickPhrase.mb"
void LoadAutoEng();      // "AutoEng.dat"
void LoadVKMapFile();    // "vk.conf"

bool HasPunc(int key);
bool GetPunc(int key, std::string& form);  // where a key has two forms they take turns
KeyResult QuickPhraseGetCandWords();
KeyResult QuickPhraseDoInput(int key);
bool SwitchToEng(std::string_view text);
std::string VKGetSymbol(char key);  // empty: none
KeyResult DoVKInput(int key);

}  // namespace ktv::py
