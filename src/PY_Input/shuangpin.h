// Two further ways to type that no input method offers yet: shuangpin, two keys for each syllable, and quwei,
// the four digits of a character's place in the code table.
#pragma once

#include <string>
#include <string_view>

#include "PY_Input/engine.h"

namespace ktv::py {

extern std::string strDefaultSP;  // name of the shuangpin scheme in use
extern bool bSP_UseSemicolon;     // it has a syllable on the key ;

void SPInit();  // from now on pinyin is typed with two keys
bool LoadSPData();
std::string SP2QP(std::string_view keys);  // the full spelling of one or two keys

KeyResult DoQWInput(int key);
KeyResult QWGetCandWords(int mode);
bool QWGetCandWord(int slot, std::string& word);
std::string GetQuWei(int zone, int position);

}  // namespace ktv::py
