#pragma once

#include <string>
#include <string_view>

#include "device/gbk.h"

namespace ktv {

// The characters that begin within so many bytes: the last one may reach one byte further.
inline std::string_view CutBehind(std::string_view text, size_t bytes) {
  const std::string_view fitting = gbk::Cut(text, bytes);
  return fitting.size() < bytes ? gbk::Cut(text, bytes + 1) : fitting;
}

// The same, with ".." behind a text that is longer than that.
inline std::string ShortenBehind(std::string_view text, size_t bytes) {
  return std::string(CutBehind(text, bytes)) + (text.size() > bytes ? ".." : "");
}

}  // namespace ktv
