// Formats every line that goes to a server or to another box, so that no value can begin a second command.
//
//   CommandText("GetPlaying_Medias STB_IP:%s\r\n\r\n", ip)
//   CommandLine("GetSongs").Add("Name", typed).Add("Count", 9).End()   // "GetSongs Name:... Count:9\r\n\r\n"
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace ktv {

// As printf, in any length. Each "%s" and "%c" value loses CR, LF and other control bytes; the format keeps
// its own.
std::string CommandText(const char* format, ...) __attribute__((format(printf, 1, 2)));

std::string CleanValue(std::string_view value);

class CommandLine {
 public:
  explicit CommandLine(std::string_view name) : text_(name) {}

  CommandLine& Add(std::string_view key, std::string_view value);
  template <typename T, typename = std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>>
  CommandLine& Add(std::string_view key, T value) {
    return Add(key, std::to_string(static_cast<int64_t>(value)));
  }
  CommandLine& Text(std::string_view text);  // added as it stands

  const std::string& Open() const { return text_; }  // for the servers that want no empty line
  std::string End() const { return text_ + "\r\n\r\n"; }

 private:
  std::string text_;
};

}  // namespace ktv
