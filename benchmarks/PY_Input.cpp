// The keyboards' waits: a page of words after each key, and the start of the engine, with 200,000 phrases.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <set>
#include <string>

#include "PY_Input/dictionary.h"
#include "PY_Input/engine.h"
#include "PY_Input/files.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"
#include "device/worker.h"
#include "measure.h"

using namespace ktv;

// A dictionary of the size of the venue's: 60 characters for each syllable, phrases of two to four of them.
static void WriteDictionary() {
  std::set<std::string> maps;
  for (int i = 0; i < 441; ++i) {
    std::string map = py::MapPY(py::Syllable(i), ' ');
    if (map.size() == 2) maps.insert(map);
  }
  std::vector<std::string> syllables(maps.begin(), maps.end());
  constexpr size_t kCharacters = 15;
  std::string base, phrases;
  py::Put(base, int32_t(syllables.size()));
  auto character = [&](size_t syllable, size_t n) {
    size_t place = syllable * kCharacters + n;
    return std::string{char(0xB0 + place / 94 % 72), char(0xA1 + place % 94)};
  };
  std::mt19937 random(1);
  uint32_t stamp = 0;
  for (size_t i = 0; i < syllables.size(); ++i) {
    base += syllables[i];
    py::Put(base, int32_t(kCharacters));
    for (size_t j = 0; j < kCharacters; ++j) {
      base += character(i, j);
      py::Put(base, ++stamp);
      size_t count = 200000 / (syllables.size() * kCharacters) + 1;
      py::Put(phrases, int32_t(i));
      phrases += character(i, j);
      py::Put(phrases, int32_t(count));
      for (size_t k = 0; k < count; ++k) {
        std::string map, text;
        for (size_t more = 1 + random() % 3; more > 0; --more) {
          size_t other = random() % syllables.size();
          map += syllables[other];
          text += character(other, random() % kCharacters);
        }
        py::Put(phrases, int32_t(map.size()));
        phrases += map + text;
        py::Put(phrases, ++stamp);
      }
    }
  }
  py::WriteEngineFile(py::respath + "pybase.mb", base, "%s\n");
  py::WriteEngineFile(py::respath + "pyphrase.mb", phrases, "%s\n");
  py::WriteEngineFile(py::respath + "config", "", "%s\n");
}

// With a folder that has a dictionary it measures that one.
int main(int count, char** arguments) {
  char folder[] = "/tmp/inputXXXXXX";
  py::respath = std::string(mkdtemp(folder)) + "/";
  if (count > 1) {
    std::filesystem::copy(arguments[1], folder);
  } else {
    WriteDictionary();
  }
  bool good = benchmarks::Report("start with 200,000 phrases", 1, benchmarks::SecondsOf(main_PY), 1);

  // The slowest key of each text; letters alone stand for all the syllables that begin with them.
  for (std::string text : {"s", "zhongguoren", "jintianwanshangwomenchangge", "zgr",
                           "sssssssssssssssssssssssssssssssss", "zzzzzzzzzzzzzzzz==--"}) {
    double slowest = 0;
    for (char key : text) {
      std::vector<double> times;  // of a key that is taken back and typed again
      for (int round = 0; round < 5; ++round) {
        if (round && key >= 'a') ProcessKey(8, 0, 1);
        times.push_back(benchmarks::SecondsOf([&] { ProcessKey(key, 0, 1); }));
      }
      slowest = std::max(slowest, benchmarks::Median(times));
    }
    ProcessKey(kEscapeKey, 0, 1);
    good &= benchmarks::Report(("a key of " + text).c_str(), 1, slowest, 0.005);
  }
  std::vector<double> choices;  // which also save what was learnt
  for (int i = 0; i < 21; ++i) {
    for (char key : std::string("zhongyi")) ProcessKey(key, 0, 1);
    choices.push_back(benchmarks::SecondsOf([] { ProcessKey('1', 0, 1); }));
    ProcessKey(kEscapeKey, 0, 1);
  }
  good &= benchmarks::Report("a choice", 1, benchmarks::Median(choices), 0.005);
  StopJobs();
  std::filesystem::remove_all(folder);
  return good ? 0 : 1;
}
