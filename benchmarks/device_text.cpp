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

static volatile int gSum;

static void Work(bool log) {
  for (int i = 0; i < 1000000; ++i) {
    int sum = 0;
    for (int k = 0; k < 20; ++k) sum += gSum + k;
    gSum = sum;
    if (log) KRDebugFunction("ktv/ktv", __LINE__, "next song");
  }
}

int main() {
  bool good = true;
  // Eight times the length takes about eight times as long; copying at each append would take 64 times.
  good &= benchmarks::Compare(
      "append: 8 M bytes against 8 x 1 M bytes", 2, [] { AppendBytes(8 << 20); },
      [] {
        for (int i = 0; i < 8; ++i) AppendBytes(1 << 20);
      },
      7);
  good &= benchmarks::Compare(
      "work with log lines while the log is off", 1.15, [] { Work(true); }, [] { Work(false); });
  return good ? 0 : 1;
}
