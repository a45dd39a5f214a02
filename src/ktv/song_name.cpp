#include "ktv/song_name.h"

#include "device/gbk.h"

namespace ktv {

namespace {

constexpr size_t kSwitchLength = 3;

bool IsSwitch(std::string_view text) {
  return text.size() >= kSwitchLength && text[0] == '#' && text[1] >= '0' && text[1] <= '8' && text[2] == '#';
}

}  // namespace

std::string Mixed(const SongName& name) {
  if (name.script == Script::kChinese || name.script == Script::kMixed) return name.text;
  const auto to = [](Script script) { return "#" + std::to_string(FontOf(script, 1)) + "#"; };
  return to(name.script) + name.text + to(Script::kChinese);
}

std::string WithoutFonts(const SongName& name) {
  if (name.script != Script::kMixed) return name.text;
  std::string plain;
  for (std::string_view rest = name.text; !rest.empty();) {
    const bool isSwitch = IsSwitch(rest);
    const size_t length = isSwitch ? kSwitchLength : gbk::LengthAt(rest, 0);
    if (!isSwitch) plain += rest.substr(0, length);
    rest.remove_prefix(length);
  }
  return plain;
}

std::string_view CutName(const Words& name, size_t bytes) {
  if (name.script != Script::kMixed) return gbk::Cut(name.text, bytes);
  size_t end = 0;
  while (end < name.text.size()) {
    const size_t length = IsSwitch(name.text.substr(end)) ? kSwitchLength : gbk::LengthAt(name.text, end);
    if (end + length > bytes) break;
    end += length;
  }
  return name.text.substr(0, end);
}

}  // namespace ktv
