// A guest who types on the keyboards, and what the engine shows.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "PY_Input/engine.h"
#include "device/gbk.h"

namespace ktv {

inline std::string Utf8(std::string_view gbk) { return gbk::ToUtf8LeavingOut(gbk); }

struct Shown {
  std::string composed, candidates, committed;
  int page = 0, lastPage = 0;
};

// Sends the keys and collects the outcome. An empty string reads the present state, and committed
// stays empty when the keys completed nothing.
inline Shown Type(std::string_view keys) {
  Shown shown;
  void* list = nullptr;
  int count = GetPYData(std::string(keys).c_str(), list, shown.page, shown.lastPage);
  for (int i = 0; i < count; ++i) shown.candidates += static_cast<CandidateText*>(list)[i];
  free(list);
  // Must begin empty, because GetPYTempStr adds its text behind what is already there.
  char text[256] = {};
  shown.composed = GetPYTempStr(text);
  if (GetPYFinalString(text)) shown.committed = text;
  return shown;
}

}  // namespace ktv
