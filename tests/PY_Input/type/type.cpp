// Types letters and digits as a guest would and prints what the keyboards show:
//
//   type [--fuzzy] zhongguo1 "wo'ai'ni" ...
//
// What it learns stays in build/typing. The dictionary is the one that ./run has made.
#include <cctype>
#include <cstdio>
#include <filesystem>

#include "../typing.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"
#include "device/worker.h"

using namespace ktv;
namespace fs = std::filesystem;

static void Print(const Shown& shown) {
  if (!shown.committed.empty()) printf("  = %s\n", Utf8(shown.committed).c_str());
  if (shown.composed.empty() && shown.candidates.empty()) return;
  printf("  %-24s %s%s\n", Utf8(shown.composed).c_str(), Utf8(shown.candidates).c_str(),
         shown.page < shown.lastPage ? " ..." : "");
}

int main(int count, char** arguments) {
  fs::path made = KTV_SOURCE "/build/venue-content", own = KTV_SOURCE "/build/typing/";
  if (count < 2 || !fs::exists(made / "data/pybase.mb")) {
    fputs("usage: type [--fuzzy] KEYS...   (./run makes the dictionary first)\n", stderr);
    return 1;
  }
  fs::create_directories(own);
  fs::copy(made / "data", own, fs::copy_options::update_existing | fs::copy_options::recursive);
  fs::copy(made / "pyphrase.mb", own, fs::copy_options::update_existing);
  py::respath = own;
  main_PY();
  for (int i = 1; i < count; ++i) {
    std::string_view keys = arguments[i];
    if (keys == "--fuzzy") {
      for (auto& pair : py::MHPY_C) pair.bOn = 1;
      for (auto& pair : py::MHPY_S) pair.bOn = 1;
      continue;
    }
    printf("%s\n", arguments[i]);
    while (!keys.empty()) {  // the page before each digit, and what the digit did
      size_t letters = 0;
      while (letters < keys.size() && !isdigit(uint8_t(keys[letters]))) ++letters;
      Print(Type(keys.substr(0, letters ? letters : 1)));
      keys.remove_prefix(letters ? letters : 1);
    }
    ProcessKey(kEscapeKey, 0, 1);
  }
  StopJobs();
  return 0;
}
