// Measures ours against a reference in turn and prints one line: name, ours, reference, ratio.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace ktv::benchmarks {

template <typename F>
double SecondsOf(F&& function) {
  auto start = std::chrono::steady_clock::now();
  function();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

inline double Median(std::vector<double> values) {
  std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
  return values[values.size() / 2];
}

// `most` is the ratio that the measure may reach; 0 for none. Where there is nothing to compare with, the
// reference is the time that it may take.
inline bool Report(const char* name, double most, double ours, double reference) {
  double ratio = ours / reference;
  bool good = most == 0 || ratio <= most;
  std::printf("%-44s %10.3f ms %10.3f ms  ratio %6.2f%s\n", name, ours * 1e3, reference * 1e3, ratio,
              most == 0 ? ""
              : good    ? "  good"
                        : "  TOO SLOW");
  std::fflush(stdout);
  return good;
}

template <typename Ours, typename Reference>
bool Compare(const char* name, double most, Ours&& ours, Reference&& reference, int rounds = 31) {
  std::vector<double> mine, theirs;
  ours();
  reference();
  for (int i = 0; i < rounds; ++i) {
    mine.push_back(SecondsOf(ours));
    theirs.push_back(SecondsOf(reference));
  }
  return Report(name, most, Median(mine), Median(theirs));
}

}  // namespace ktv::benchmarks
