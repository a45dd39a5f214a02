// A song's name and the script in which its bytes are written, together: all that shows a song takes both.
//
//   SongName name(gbk::Field(record.szSongName), record.btMediaType);
//   DrawOsdText(picture, x, y, name, style);
//
// Names are GBK, Shift_JIS or KS C 5601. Singers' names and the box's own texts are always Chinese (GBK).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

enum class Script : uint8_t { kChinese, kJapanese, kKorean };  // the groups of the font indexes

// The upper four bits of a song's media type, and of a recording's language, tell it.
constexpr Script ScriptOf(uint8_t mediaType) {
  return mediaType >> 4 < 3 ? Script(mediaType >> 4) : Script::kChinese;
}

struct SongName {
  SongName() = default;
  SongName(std::string_view name, Script writtenIn) : text(name), script(writtenIn) {}
  SongName(std::string_view name, uint8_t mediaType) : SongName(name, ScriptOf(mediaType)) {}

  bool operator==(const SongName&) const = default;

  std::string text;  // for servers, logs and comparisons; to write it takes the script too
  Script script = Script::kChinese;
};

}  // namespace ktv
