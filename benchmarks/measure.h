// Measures ours against a reference in turn and prints one line: name, ours, reference, ratio.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <vector>

namespace ktv::benchmarks {

template <typename F>
double SecondsOf(F&& function) {
  auto start = std::chrono::steady_clock::now();
  function();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// For work that waits for nothing: the processor time of the best of some rounds. Other programs can only add
// to it, by emptying the caches or sharing the core.
template <typename F>
double LeastProcessorSecondsOf(F&& function, int rounds, clockid_t whose = CLOCK_THREAD_CPUTIME_ID) {
  auto now = [whose] {
    timespec time;
    clock_gettime(whose, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
  };
  double least = 0;
  for (int i = 0; i < rounds; ++i) {
    const double start = now();
    function();
    const double seconds = now() - start;
    least = i == 0 ? seconds : std::min(least, seconds);
  }
  return least;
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

// The same for work on this thread that waits for nothing; or on all, such as GL's, which draw.
template <typename Ours, typename Reference>
bool CompareWork(const char* name, double most, Ours&& ours, Reference&& reference, int rounds = 31,
                 clockid_t whose = CLOCK_THREAD_CPUTIME_ID) {
  double mine = LeastProcessorSecondsOf(ours, 1, whose);
  double theirs = LeastProcessorSecondsOf(reference, 1, whose);
  for (int i = 0; i < rounds; ++i) {
    mine = std::min(mine, LeastProcessorSecondsOf(ours, 1, whose));
    theirs = std::min(theirs, LeastProcessorSecondsOf(reference, 1, whose));
  }
  return Report(name, most, mine, theirs);
}

// How a program ends that has opened the panel: its threads go on, and must keep what they work with.
[[noreturn]] inline void End(bool good) {
  std::fflush(stdout);
  std::_Exit(good ? 0 : 1);
}

[[noreturn]] inline void GiveUp(const char* why) {
  std::puts(why);
  End(false);
}

}  // namespace ktv::benchmarks
