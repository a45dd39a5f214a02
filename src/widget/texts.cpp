/*
 * Holds the interface texts, null until loaded, and the language number.
 */
#include "widget/texts.h"

namespace ktv {

char* gczInfo[kTextCount] = {};
std::atomic<int16_t> gi8LanguageID{0};

}  // namespace ktv
