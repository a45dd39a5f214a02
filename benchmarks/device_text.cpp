// Strings that grow byte by byte, and a debug log that is off.
#include <string>

#include "device/krstring.h"
#include "device/log.h"
#include "measure.h"

using namespace ktv;

static void AppendBytes(int count) {
  KRStringPtr s(KRString_Create());
  for (int i = 0; i < count; ++i) KRString_AppendChar(s.get(), 'x');
}

static volatile int gFound;

// A song list is searched, with or without a line in the log for each song.
template <bool log>
static void Search() {
  KRStringPtr name(KRString_Create());
  KRString_AssignPChar(name.get(), "a song with a name of ordinary length");
  for (int i = 0; i < 100000; ++i) {
    gFound = KRString_FindPChar(name.get(), "LENGTH", 1);
    if (log) KRDebugFunction("ktv/ktv", __LINE__, "next song");
  }
}

int main() {
  bool good = true;
  // Eight times the length takes about eight times as long; copying at each append would take 64 times.
  good &= benchmarks::CompareWork(
      "append: 8 M bytes against 8 x 1 M bytes", 2, [] { AppendBytes(8 << 20); },
      [] {
        for (int i = 0; i < 8; ++i) AppendBytes(1 << 20);
      },
      7);
  good &= benchmarks::CompareWork("search with log lines while the log is off", 1.15, Search<true>,
                                  Search<false>);
  return good ? 0 : 1;
}
