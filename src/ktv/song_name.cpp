#include "ktv/song_name.h"

#include "device/gbk.h"

namespace ktv {

namespace {

constexpr size_t kSwitchLength = 3;
constexpr const char* kCodePages[] = {"GBK", "CP932", "CP949"};

bool IsSwitch(std::string_view text) {
  return text.size() >= kSwitchLength && text[0] == '#' && text[1] >= '0' && text[1] <= '8' && text[2] == '#';
}

std::string Converted(const std::string& text, Script from, Script to) {
  if (from == to || text.empty()) return text;
  std::string written(2 * text.size() + 1, 0);
  const std::string codePage = std::string(kCodePages[int(to)]) + "//IGNORE";
  IConvConvert(kCodePages[int(from)], codePage.c_str(), text.data(), text.size(), written.data(),
               written.size());
  return written.c_str();
}

}  // namespace

std::string Mixed(const SongName& name) {
  if (name.script == Script::kChinese || name.script == Script::kMixed) return name.text;
  const auto to = [](Script script) { return "#" + std::to_string(FontOf(script, 1)) + "#"; };
  return to(name.script) + name.text + to(Script::kChinese);
}

std::string InScript(const SongName& name, Script script) {
  if (name.script != Script::kMixed) return Converted(name.text, name.script, script);
  std::string whole, part;
  Script partsScript = Script::kChinese;
  for (std::string_view rest = name.text; !rest.empty();) {
    if (!IsSwitch(rest)) {
      part += gbk::Next(rest);
      continue;
    }
    whole += Converted(part, partsScript, script);
    part.clear();
    partsScript = Script((rest[1] - '0') / 3);
    rest.remove_prefix(kSwitchLength);
  }
  return whole + Converted(part, partsScript, script);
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
