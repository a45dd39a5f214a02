// Key codes: every key, and every hot key of the configuration, is one number made of its byte and its
// modifiers.
#pragma once

#include <cstdint>
#include <string_view>

namespace ktv::py {

constexpr int kBackspace = 8, kEnter = 13, kEscape = 27, kSpace = 32, kDelete = 255;
constexpr int kCtrlH = 1072, kReloadEngine = 1053, kCtrlDelete = 1255;
constexpr int kHome = 8080, kLeft = 8081, kRight = 8083, kEnd = 8087;

enum Modifiers { kShift = 1, kCtrl = 4, kAlt = 8, kSuper = 64 };

struct HotKeyPair {
  int32_t codes[2];  // 0: none
};

constexpr bool IsHotKey(int code, const HotKeyPair& keys) {
  return code == keys.codes[0] || code == keys.codes[1];
}

int GetKey(uint8_t byte, int state, int count);  // `count` is 0 for a key that makes no character
int GetKeyList(std::string_view name);           // a named key such as "HOME", or -1
int ParseKey(std::string_view name);             // "CTRL_SPACE" is 1032; -1 for an unknown name

}  // namespace ktv::py
