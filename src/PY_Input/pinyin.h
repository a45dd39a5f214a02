// The pinyin input method: edits the typed spelling and carries out what is chosen.
#pragma once

#include <string>
#include <string_view>

#include "PY_Input/engine.h"

namespace ktv::py {

constexpr int kParseAgain = -1;  // no key: parses strFindString and builds its first page

void PYInit();
void ResetPYStatus();
KeyResult DoPYInput(int key);
// True with the whole text when the choice finishes the input; else the rest of the spelling goes on.
bool PYGetCandWord(int slot, std::string& word);

void SendUsage(std::string_view phrase, std::string_view map);  // usage.cpp: tells the venue what was chosen

}  // namespace ktv::py
