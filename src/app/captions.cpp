#include "app/captions.h"

#include <cctype>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "osd/info_bar.h"

namespace ktv {

SharedInt GnmyDrawFlag{0}, StyleNum{0}, NewColorSize{0};
SharedInt gnFirstVolume{1}, gnSecondVolume{1}, gnModuleTest{0};

namespace {

constexpr size_t kLongest = 1024;
constexpr int kCaptionColour = 0xD4F4D2;

// What stands behind a key, or null.
const char* After(const char* text, const char* key) {
  const char* at = strstr(text, key);
  return at ? at + strlen(key) : nullptr;
}

// Finds a field; the caption's text ends where its first field begins.
const char* CutField(std::string& text, const std::string& whole, const char* key) {
  size_t at = whole.find(key);
  if (at == std::string::npos) return nullptr;
  if (at < text.size()) text.resize(at);
  return whole.c_str() + at + strlen(key);
}

int PlainColour(const char* value) {
  if (!value) return kCaptionColour;
  uint32_t c = uint32_t(atoi(value));
  int swapped = int((c & 0xFF00FF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF));
  return swapped <= 0 ? 1 : swapped;
}

// Six characters, the last one first.
int ReversedColour(const char* value) {
  if (!value || strlen(value) < 6) return kCaptionColour;
  std::string reversed(std::make_reverse_iterator(value + 6), std::make_reverse_iterator(value));
  return NewColorSize = HToi(reversed.c_str());
}

// Texts with which the venue's staff sets the box by a caption.
bool IsControlText(const char* text) {
  if (const char* first = After(text, "分子:")) {
    gnFirstVolume = atoi(first);
    const char* second = After(text, "分母:");
    gnSecondVolume = second ? atoi(second) : gnSecondVolume.load();
    if (gnFirstVolume == 0 || gnSecondVolume == 0) gnFirstVolume = gnSecondVolume = 1;
    return true;
  }
  if (const char* volume = After(text, "回放音量:")) {
    gnPhoneSongVolome = gnPhoneSongVolomeMax = atoi(volume);
    return true;
  }
  if (strstr(text, "岚沐更新模版测试")) {
    gnModuleTest = 1;
    return true;
  }
  return false;
}

}  // namespace

void ShowVenueCaption(const std::string& command, bool isNew) {
  const char* begin = command.size() <= kLongest ? After(command.c_str(), "Text:") : nullptr;
  if (!begin) return;
  const std::string whole = begin;
  std::string text = whole;
  const char* time = CutField(text, whole, "Time:");
  const char* language = CutField(text, whole, "Language:");
  const char* colour = CutField(text, whole, "Color:");
  if (isNew) {
    if (const char* style = CutField(text, whole, "Music")) StyleNum = *style ? atoi(style + 1) : 0;
  }
  GnmyDrawFlag = isNew;
  if (!isNew && IsControlText(text.c_str())) return;
  int languageId = language ? atoi(language) : -1;
  if (language && (languageId < 0 || languageId > 2)) languageId = 0;
  Tell(gSongEvents.caption, text.c_str(), 1, time ? atoi(time) : 0, languageId,
       static_cast<const char*>(nullptr), 0, isNew ? ReversedColour(colour) : PlainColour(colour));
  SetInfoBarCaption(text, languageId);
}

int HToi(const char* text) {
  if (text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) text += 2;
  uint32_t value = 0;
  for (; isalnum(uint8_t(*text)) && uint8_t(*text) < 0x80; ++text) {
    value = value * 16 + uint32_t(isdigit(uint8_t(*text)) ? *text - '0' : HighTotolower(*text) - 87);
  }
  return int(value);
}

int HighTotolower(int c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; }

}  // namespace ktv
