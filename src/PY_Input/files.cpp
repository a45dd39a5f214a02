#include "PY_Input/files.h"

#include <cstdio>
#include <cstdlib>
#include <memory>

#include "PY_Input/state.h"

namespace ktv::py {

namespace {

struct FileCloser {
  void operator()(FILE* file) const { fclose(file); }
};
using FilePtr = std::unique_ptr<FILE, FileCloser>;

}  // namespace

bool ReadEngineFile(std::string_view name, std::string& content) {
  content.clear();
  FilePtr file(fopen((respath + std::string(name)).c_str(), "rb"));
  if (!file) return false;
  if (fseek(file.get(), 0, SEEK_END) != 0) return false;
  long size = ftell(file.get());
  if (size < 0 || size > 256 << 20) return false;  // a folder's size is enormous
  rewind(file.get());
  content.resize(size_t(size));
  content.resize(fread(content.data(), 1, content.size(), file.get()));
  return true;
}

bool NextLine(std::string_view& text, std::string_view& line) {
  if (text.empty()) return false;
  size_t end = text.find('\n');
  line = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  line = line.substr(0, line.find_last_not_of(' ') + 1);
  return true;
}

std::string_view NextWord(std::string_view& line) {
  constexpr char kBlanks[] = " \t\r\n\f\v";
  size_t start = line.find_first_not_of(kBlanks);
  if (start == std::string_view::npos) return line = {};
  size_t end = line.find_first_of(kBlanks, start);
  std::string_view word = line.substr(start, end - start);
  line.remove_prefix(end == std::string_view::npos ? line.size() : end);
  return word;
}

int Number(std::string_view text) { return atoi(std::string(text).c_str()); }

bool WriteEngineFile(const std::string& path, std::string_view content, const char* failure) {
  std::string beside = respath + "ZEVRA_DICT_TEMP";
  FILE* file = fopen(beside.c_str(), "wb");
  bool whole = file && fwrite(content.data(), 1, content.size(), file) == content.size();
  if (file) whole &= fclose(file) == 0;
  if (whole && (path.empty() || rename(beside.c_str(), path.c_str()) == 0)) return true;
  fprintf(stderr, failure, whole ? path.c_str() : beside.c_str());
  return false;
}

}  // namespace ktv::py
