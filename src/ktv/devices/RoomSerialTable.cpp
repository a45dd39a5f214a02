#include "ktv/devices/RoomSerialTable.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>

#include "device/box.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/devices/RoomSerial.h"

namespace ktv {

SerialUpNode* gpSerUpHead = nullptr;
int gnByteTimeOut = 300, gnIsOtherDevice = 0;
int gpOpenOrCloseRoom[3], gnCloseRoomTime = 0, gpChangeChannel[2], gnUserLightCode[8];
int gnAutoSerial = 0, gnUserDefaultLight = 0, gnDefaultTune = 0;
EffectBoxFrame gSoNixKtvEffect, gSoNixMovieEffect;
int gnServiceLightControl[4] = {106, 110, 1, 0};

int gnSoundInitValue, gnSoundMaxValue, gnSoundMinValue, gnSoundStepValue, gnSoundStaticValue;
int gnMicInitValue, gnMicMaxValue, gnMicMinValue, gnMicStepValue;
int gnSoundEffect, gnSoundEffectInitalValue, gnSoundEffectValue;
SharedAddress gczUserLightInfo[16], gczUserTuneInfo[6];
std::vector<LightEx> gpLightEx;
int gnIsUserLightEx, gnLightNum = 4;

namespace {

constexpr char kLog[] = "ktv/RoomSerialTable";
constexpr int kMostVolume = 90;

std::mutex gTableLock;
SerialTable gTable;
std::deque<SerialUpNode> gUpNodes;  // what gpSerUpHead hangs from

std::string_view NextLine(std::string_view& rest) {
  size_t end = std::min(rest.find('\n'), rest.size());
  std::string_view line = rest.substr(0, end);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  while (!line.empty() && (line.back() == '\r' || line.back() == ' ')) line.remove_suffix(1);
  return line;
}

bool ReadNumber(std::string_view text, int& number) {
  std::string digits(text);
  char* end = nullptr;
  const bool isHexadecimal = digits.starts_with("0x") || digits.starts_with("0X");  // "050" is fifty
  long value = strtol(digits.c_str(), &end, isHexadecimal ? 16 : 10);
  if (digits.empty() || *end || value < INT32_MIN || value > INT32_MAX) return false;
  number = static_cast<int>(value);
  return true;
}

bool ReadHex(std::string_view text, SerialBytes& bytes) {
  bytes.clear();
  if (text.empty() || text.size() % 2) return false;
  for (size_t i = 0; i < text.size(); i += 2) {
    char pair[3] = {text[i], text[i + 1], 0};
    char* end = nullptr;
    long value = strtol(pair, &end, 16);
    if (end != pair + 2 || value < 0) return false;
    bytes.push_back(static_cast<uint8_t>(value));
  }
  return true;
}

// "up.NAME=HEX,CODE"
bool ReadUpKey(std::string_view name, std::string_view value, SerialTable& table) {
  size_t comma = value.find(',');
  SerialBytes bytes;
  int code;
  if (comma == std::string_view::npos || !ReadHex(value.substr(0, comma), bytes) ||
      !ReadNumber(value.substr(comma + 1), code)) {
    return false;
  }
  table.up.push_back({std::string(name), gbk::Upper(value.substr(0, comma)), code});
  return true;
}

bool ReadLine(std::string_view line, SerialTable& table) {
  size_t equals = line.find('=');
  if (equals == std::string_view::npos) return false;
  std::string_view key = line.substr(0, equals), value = line.substr(equals + 1);
  if (key.starts_with("up.")) return ReadUpKey(key.substr(3), value, table);
  struct Kind {
    std::string_view prefix;
    std::map<int, SerialBytes>& entries;
  };
  for (const Kind& kind : {Kind{"fx.", table.effectProcessor}, Kind{"cc.", table.centralControl},
                           Kind{"light.", table.lights}}) {
    if (!key.starts_with(kind.prefix)) continue;
    int code;
    SerialBytes bytes;
    std::string digits(value);
    const size_t level = digits.find("%%");
    if (level != std::string::npos) digits.replace(level, 2, "00");
    if (!ReadNumber(key.substr(kind.prefix.size()), code) || !ReadHex(digits, bytes)) return false;
    if (&kind.entries == &table.effectProcessor) {
      table.levelPlaces.erase(code);  // a later line replaces the whole code
      if (level != std::string::npos) table.levelPlaces[code] = level / 2;
    }
    kind.entries[code] = std::move(bytes);
    return true;
  }
  table.settings[std::string(key)] = value;
  return true;
}

std::string_view Setting(const SerialTable& table, std::string_view key) {
  auto found = table.settings.find(key);
  return found == table.settings.end() ? std::string_view() : found->second;
}

void ReadFrame(const SerialTable& table, std::string_view key, EffectBoxFrame& out) {
  SerialBytes bytes;
  out = {};
  if (!ReadHex(Setting(table, key), bytes) || bytes.size() > sizeof out.bytes) return;
  std::copy(bytes.begin(), bytes.end(), out.bytes);
  out.count = static_cast<uint8_t>(bytes.size());
}

template <size_t N>
void SetNames(SharedAddress (&slots)[N], const std::vector<std::string>& names, size_t most) {
  if (names.empty()) return;
  size_t count = std::min(names.size(), most);
  for (size_t i = 0; i < count; ++i) slots[i].Set(names[i]);
  slots[N - 1].Set(std::to_string(count));
}

}  // namespace

SerialTable ParseSerialTable(std::string_view text) {
  SerialTable table;
  while (!text.empty()) {
    std::string_view line = NextLine(text);
    if (line.empty() || line.front() == '#' || ReadLine(line, table)) continue;
    ++table.badLines;
    DebugLog(kLog, __LINE__, "bad line: %.*s", static_cast<int>(line.size()), line.data());
  }
  return table;
}

void UseSerialTable(const SerialTable& table) {
  struct Number {
    const char* key;
    int* target;
  };
  const Number numbers[] = {
      {"ByteTimeOut", &gnByteTimeOut},      {"OtherDevice", &gnIsOtherDevice},
      {"OpenRoom", &gpOpenOrCloseRoom[0]},  {"CloseRoom", &gpOpenOrCloseRoom[1]},
      {"OpenRoom2", &gpOpenOrCloseRoom[2]}, {"CloseRoomTime", &gnCloseRoomTime},
      {"SongChannel", &gpChangeChannel[0]}, {"MovieChannel", &gpChangeChannel[1]},
      {"AutoLight", &gnAutoSerial},         {"DefaultLight", &gnUserDefaultLight},
  };
  for (const Number& number : numbers) ReadNumber(Setting(table, number.key), *number.target);
  int tune = 0;
  if (ReadNumber(Setting(table, "DefaultTune"), tune) && tune >= 1 && tune <= 4) gnDefaultTune = tune;

  std::string_view lights = Setting(table, "UserLight");
  std::fill(std::begin(gnUserLightCode), std::end(gnUserLightCode), 0);
  for (int& code : gnUserLightCode) {
    size_t end = std::min(lights.find(','), lights.size());
    if (!ReadNumber(lights.substr(0, end), code)) break;
    lights.remove_prefix(std::min(end + 1, lights.size()));
  }
  ReadFrame(table, "声匣歌曲效果", gSoNixKtvEffect);
  ReadFrame(table, "声匣电影效果", gSoNixMovieEffect);

  std::lock_guard held(gTableLock);
  gTable = table;
  gpSerUpHead = nullptr;
  gUpNodes.clear();
  for (const SerialTable::Key& key : table.up) gUpNodes.push_back({key.name, key.value, key.code, nullptr});
  for (size_t i = gUpNodes.size(); i-- > 0;) {
    gUpNodes[i].next = gpSerUpHead;
    gpSerUpHead = &gUpNodes[i];
  }
}

SerialBytes BytesForCode(int code, bool& toEffectProcessor) {
  std::lock_guard held(gTableLock);
  auto processor = gTable.effectProcessor.find(code);
  toEffectProcessor = processor != gTable.effectProcessor.end();
  if (toEffectProcessor) return processor->second;
  auto control = gTable.centralControl.find(code);
  return control == gTable.centralControl.end() ? SerialBytes() : control->second;
}

SerialBytes BytesForLight(int light) {
  std::lock_guard held(gTableLock);
  auto found = gTable.lights.find(light);
  return found == gTable.lights.end() ? SerialBytes() : found->second;
}

SerialBytes BytesForLevel(int code, uint8_t level) {
  std::lock_guard held(gTableLock);
  auto place = gTable.levelPlaces.find(code);
  if (place == gTable.levelPlaces.end()) return {};
  SerialBytes bytes = gTable.effectProcessor.at(code);
  bytes[place->second] = level;
  return bytes;
}

SerialBytes BytesForName(std::string_view name) {
  std::lock_guard held(gTableLock);
  SerialBytes bytes;
  return ReadHex(Setting(gTable, name), bytes) ? bytes : SerialBytes();
}

void UseUserLightInfo(std::string_view text) {
  struct Number {
    const char* section;
    const char* key;
    int* target;
  };
  const Number numbers[] = {
      {"SoundMicBegin", "SoundInit", &gnSoundInitValue},
      {"SoundMicBegin", "SoundMax", &gnSoundMaxValue},
      {"SoundMicBegin", "SoundMin", &gnSoundMinValue},
      {"SoundMicBegin", "SoundStep", &gnSoundStepValue},
      {"SoundMicBegin", "SoundStatic", &gnSoundStaticValue},
      {"SoundMicBegin", "MicInit", &gnMicInitValue},
      {"SoundMicBegin", "MicMax", &gnMicMaxValue},
      {"SoundMicBegin", "MicMin", &gnMicMinValue},
      {"SoundMicBegin", "MicStep", &gnMicStepValue},
      {"SoundEffectBegin", "Value", &gnSoundEffect},
      {"SoundEffectBegin", "InitValue", &gnSoundEffectInitalValue},
  };
  std::vector<std::string> lights, tunes;
  std::vector<LightEx> extended;
  std::string section;
  while (!text.empty()) {
    std::string_view line = NextLine(text);
    if (line.empty()) continue;
    if (line.ends_with("Begin") || line.ends_with("End")) {
      section = line;
      continue;
    }
    if (section == "LightBegin") lights.emplace_back(line);
    if (section == "TuneBegin") tunes.emplace_back(line);
    size_t comma = line.rfind(',');
    int mask;
    if (section == "LightExBegin" && comma != std::string_view::npos &&
        ReadNumber(line.substr(comma + 1), mask)) {
      extended.push_back({std::string(line.substr(0, comma)), mask});
    }
    size_t equals = line.find('=');
    if (equals == std::string_view::npos) continue;
    for (const Number& number : numbers) {
      int value;
      if (section != number.section || line.substr(0, equals) != number.key ||
          !ReadNumber(line.substr(equals + 1), value)) {
        continue;
      }
      *number.target = section == "SoundMicBegin" ? std::min(value, kMostVolume) : value;
    }
  }
  if (gnSoundStepValue && !gnSoundStaticValue) gInitVol = gnSoundInitValue;
  if (gnMicStepValue) gnInitMic = gnMicInitValue;
  if (!extended.empty()) {
    gpLightEx = std::move(extended);
    gnIsUserLightEx = 1;
  }
  SetNames(gczUserLightInfo, lights, 15);
  SetNames(gczUserTuneInfo, tunes, 4);
}

int DefaultLight() {
  return gnUserDefaultLight + gnAutoLight <= CountOfNames(gczUserLightInfo) ? gnUserDefaultLight : 0;
}

void KRGetLightNum() {
  const int count = CountOfNames(gczUserLightInfo);
  gnLightNum = count >= 8 ? 8 : count >= 6 ? 6 : 4;
}

}  // namespace ktv
