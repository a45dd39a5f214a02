#include "PY_Input/characters.h"

#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "device/gbk.h"

namespace ktv::py {

bool CheckHZCharset(std::string_view text) {
  if (bUseGBK) return true;
  if (text.size() % 2) return false;
  for (size_t i = 0; i < text.size(); i += 2) {
    auto lead = uint8_t(text[i]), trail = uint8_t(text[i + 1]);
    if (lead < 0xA1 || lead > 0xF7 || trail < 0xA1 || trail > 0xFE) return false;
  }
  return true;
}

int CalHZIndex(std::string_view character) {
  if (character.size() < 2) return -1;
  return (int8_t(character[0]) + 127) * 255 + int8_t(character[1]) + 128;
}

std::string ConvertGBKSimple2Tradition(std::string_view text) {
  static std::string gGBKS2TTable;
  if (gGBKS2TTable.empty()) ReadEngineFile("gbks2t.tab", gGBKS2TTable);
  std::string result;
  while (!text.empty()) {
    std::string_view character = gbk::Next(text);
    result += character;
    if (character.size() < 2) continue;
    auto lead = uint8_t(character[0]), trail = uint8_t(character[1]);
    if (lead > 0xFE || trail < 0x40 || trail == 0x7F || trail > 0xFE) continue;
    size_t at = 2 * ((lead - 0x81) * 190 + trail - (trail < 0x7F ? 0x40 : 0x41));
    constexpr char kKeep = 0x7F;
    if (at + 1 < gGBKS2TTable.size() && gGBKS2TTable[at + 1] != kKeep) {
      result.replace(result.size() - 2, 2, gGBKS2TTable, at, 2);
    }
  }
  return result;
}

}  // namespace ktv::py
