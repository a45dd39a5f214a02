// A song's name and the script in which its bytes are written, together: all that shows a song takes both.
//
//   SongName name(gbk::Field(record.szSongName), record.btMediaType);
//   DrawOsdText(picture, x, y, name, style);
//
// Names are GBK, Shift_JIS or KS C 5601. Singers' names, and texts of the box and of guests, are GBK.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

enum class Script : uint8_t {
  kChinese,
  kJapanese,
  kKorean,
  kMixed,  // Chinese until "#4#" or the like switches the font: texts that the box itself puts together
};

// The upper four bits of a song's media type, and of a recording's language, tell it.
constexpr Script ScriptOf(uint8_t mediaType) {
  return mediaType >> 4 < 3 ? Script(mediaType >> 4) : Script::kChinese;
}

// The font index of a script in a size class from 0 to 2.
constexpr int FontOf(Script script, int sizeClass) {
  return script == Script::kMixed ? sizeClass : int(script) * 3 + sizeClass;
}

struct SongName {
  SongName() = default;
  SongName(std::string_view name, Script writtenIn) : text(name), script(writtenIn) {}
  SongName(std::string_view name, uint8_t mediaType) : SongName(name, ScriptOf(mediaType)) {}

  bool operator==(const SongName&) const = default;

  std::string text;  // for servers, logs and comparisons; to write it takes the script too
  Script script = Script::kChinese;
};

// What can be written: a song's name in its script, or any other text.
struct Words {
  Words(const SongName& name) : text(name.text), script(name.script) {}
  Words(std::string_view name, Script writtenIn) : text(name), script(writtenIn) {}
  Words(std::string_view chinese) : text(chinese) {}
  Words(const std::string& chinese) : text(chinese) {}
  Words(const char* chinese) : text(chinese) {}

  std::string_view text;
  Script script = Script::kChinese;
};

std::string Mixed(const SongName& name);  // as a part of a mixed text
// For who knows one script and no switches: the others' characters as that one writes them, or not at all.
std::string InScript(const SongName& name, Script script);
// As many bytes as hold whole characters, and whole switches of a mixed text.
std::string_view CutName(const Words& name, size_t bytes);

}  // namespace ktv
