/*
 * Turns a work's file name into the title shown in its row, and its language number into a font.
 */
#include "ui/services/recordings/records.h"

#include <algorithm>

#include "ui/window/canvas.h"

namespace ktv {

std::string TitleOfWork(std::string_view file) {
  const bool hasExtension = file.find(".mp3") != file.npos;
  // "abc-1234567_Song.mp3" becomes "Song"; without the '_' at 11 only "abc-" goes.
  if (file.size() > 3 && file[3] == '-') file.remove_prefix(file.size() > 11 && file[11] == '_' ? 12 : 4);
  if (hasExtension) file.remove_suffix(std::min<size_t>(file.size(), 4));
  return std::string(file);
}

int FontOfLanguage(int language, int sizeClass) {
  return SongFont(uint8_t(std::clamp(language, 0, 15) << 4), sizeClass);
}

}  // namespace ktv
