#include "PY_Input/keys.h"

namespace ktv::py {

namespace {

struct NamedKey {
  std::string_view name;
  int code;
};

constexpr NamedKey keyList[] = {
    {"TAB", 9},           {"ENTER", 13},        {"LCTRL", 227},       {"LSHIFT", 225},
    {"LALT", 233},        {"RCTRL", 228},       {"RSHIFT", 226},      {"RALT", 234},
    {"INSERT", 8099},     {"HOME", 8080},       {"PGUP", 8085},       {"END", 8087},
    {"PGDN", 8086},       {"SHIFT_TAB", 11032}, {"CTRL_CTRL", 300},   {"CTRL_LSHIFT", 301},
    {"CTRL_LALT", 302},   {"CTRL_RSHIFT", 303}, {"CTRL_RALT", 304},   {"SHIFT_LCTRL", 305},
    {"SHIFT_SHIFT", 306}, {"SHIFT_LALT", 307},  {"SHIFT_RCTRL", 308}, {"SHIFT_RALT", 309},
    {"ALT_LCTRL", 310},   {"ALT_LSHIFT", 311},  {"ALT_ALT", 312},     {"ALT_RCTRL", 313},
    {"ALT_RSHIFT", 314},
};

// The longer prefixes first.
constexpr NamedKey kPrefixes[] = {
    {"CTRL_ALT_SHIFT_", kCtrl | kAlt | kShift},
    {"CTRL_ALT_", kCtrl | kAlt},
    {"CTRL_SHIFT_", kCtrl | kShift},
    {"ALT_SHIFT_", kAlt | kShift},
    {"CTRL_", kCtrl},
    {"ALT_", kAlt},
    {"SHIFT_", kShift},
    {"SUPER_", kSuper},
};

int WithCharacter(uint8_t byte, int state) {
  if (state == 0) return byte >= 0xB0 && byte <= 0xB9 ? byte - 0xB0 + '0' : byte;  // the keypad's digits
  if (state < 128 && byte >= 'a' && byte <= 'z') byte -= 'a' - 'A';
  switch (state) {
    case kCtrl:
      return byte + 1000;
    case kShift:
      return byte == kSpace ? 2032 : byte;
    case kAlt:
      return byte + 3000;
    case kCtrl | kShift:
      return byte + 4000;
    case kCtrl | kAlt:
      return byte + 5000;
    case kAlt | kShift:
      return byte + 6000;
    case kCtrl | kAlt | kShift:
      return byte + 7000;
    case kSuper:
      return byte + 8000;
  }
  return byte;
}

// A second modifier pressed while one is held. Bytes 225 to 234 are the Shift, Ctrl and Alt keys.
int TwoModifiers(uint8_t byte, int state) {
  constexpr int kKeys = 10;
  constexpr int kWithCtrl[kKeys] = {301, 303, 300, 300, 0, 0, 0, 0, 302, 304};
  constexpr int kWithShift[kKeys] = {306, 306, 305, 308, 0, 0, 0, 0, 307, 309};
  constexpr int kWithAlt[kKeys] = {311, 314, 310, 313, 0, 0, 0, 0, 312, 312};
  if (byte < 225 || byte >= 225 + kKeys) return 0;
  return (state == kCtrl ? kWithCtrl : state == kShift ? kWithShift : kWithAlt)[byte - 225];
}

int WithoutCharacter(uint8_t byte, int state) {
  switch (state) {
    case 0:
      if (byte >= 80 && byte <= 99) return byte + 8000;
      return byte >= 225 && byte <= 233 ? byte + 9000 : byte;
    case kCtrl:
    case kShift:
    case kAlt:
      if (int code = TwoModifiers(byte, state)) return code;
      return byte + (state == kCtrl ? 10000 : state == kShift ? 11000 : 12000);
  }
  return byte;
}

}  // namespace

int GetKey(uint8_t byte, int state, int count) {
  return count ? WithCharacter(byte, state) : WithoutCharacter(byte, state);
}

int GetKeyList(std::string_view name) {
  for (const NamedKey& key : keyList) {
    if (key.name == name) return key.code;
  }
  return -1;
}

int ParseKey(std::string_view name) {
  if (int code = GetKeyList(name); code >= 0) return code;
  for (const NamedKey& prefix : kPrefixes) {
    if (!name.starts_with(prefix.name)) continue;
    name.remove_prefix(prefix.name.size());
    if (int code = GetKeyList(name); code >= 0) return GetKey(uint8_t(code), prefix.code, 0);
    if (name == "SPACE") return GetKey(kSpace, prefix.code, 1);
    if (name == "DELETE") return GetKey(kDelete, prefix.code, 1);
    return name.size() == 1 ? GetKey(uint8_t(name[0]), prefix.code, 1) : -1;
  }
  return name.size() == 1 ? uint8_t(name[0]) : -1;
}

}  // namespace ktv::py
