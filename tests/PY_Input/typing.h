// A guest who types on the keyboards, and what the engine shows.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "PY_Input/engine.h"
#include "device/gbk.h"

namespace ktv {

inline std::string Utf8(std::string_view gbk) { return gbk::ToUtf8LeavingOut(gbk); }

// "zhong guo |中国 中古 |"; "中国 = " before it when a word was committed. Of a longer page the first few.
struct Shown {
  std::string composed, candidates, committed;
  int count = 0, page = 0, lastPage = 0;
};

inline Shown Type(std::string_view keys) {
  Shown shown;
  void* list = nullptr;
  shown.count = GetPYData(std::string(keys).c_str(), list, shown.page, shown.lastPage);
  for (int i = 0; i < shown.count; ++i) shown.candidates += static_cast<CandidateText*>(list)[i];
  free(list);
  char text[256] = {};
  shown.composed = GetPYTempStr(text);
  if (GetPYFinalString(text)) shown.committed = text;
  return shown;
}

}  // namespace ktv
