// The engine's files in its data folder. Numbers are 32 bits, least byte first; texts are GBK.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace ktv::py {

bool ReadEngineFile(std::string_view name, std::string& content);  // false: not there

// Takes the next line off the front, without its end and the blanks before that.
bool NextLine(std::string_view& text, std::string_view& line);
std::string_view NextWord(std::string_view& line);  // empty at the end
int Number(std::string_view text);                  // 0 when it begins with none

// Writes "ZEVRA_DICT_TEMP" and then puts it in the place of the file `path`, unless that is empty.
// `failure` is printed with the path of what can't be written.
bool WriteEngineFile(const std::string& path, std::string_view content, const char* failure);

// Reads what a file claims to hold as far as there are bytes. After a short read all further ones fail.
class Bytes {
 public:
  explicit Bytes(std::string_view content) : rest_(content) {}
  bool Take(size_t size, std::string_view& text) {
    if (size > rest_.size()) return rest_ = {}, false;
    text = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return true;
  }
  template <typename T>
  bool Take(T& number) {
    std::string_view text;
    if (!Take(sizeof number, text)) return false;
    memcpy(&number, text.data(), sizeof number);
    return true;
  }
  size_t Left() const { return rest_.size(); }

 private:
  std::string_view rest_;
};

template <typename T>
void Put(std::string& out, T number) {
  out.append(reinterpret_cast<const char*>(&number), sizeof number);
}

}  // namespace ktv::py
