// Free text of a guest as a value in a request.
#pragma once

#include <string>
#include <string_view>

#include "device/command_line.h"

namespace ktv {

// Servers take "Word:" for the next key, so a colon goes as the wide one. It is no second byte of a
// character.
inline std::string TypedValue(std::string_view typed) {
  std::string value;
  for (char byte : CleanValue(typed)) byte == ':' ? value += "：" : value += byte;
  return value;
}

}  // namespace ktv
