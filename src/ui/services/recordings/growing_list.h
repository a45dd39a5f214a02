// A list of which a server sends one piece after the other.
#pragma once

#include <algorithm>
#include <functional>
#include <mutex>
#include <set>
#include <span>
#include <vector>

#include "device/clock.h"
#include "ktv/net/query.h"

namespace ktv {

// It grows on several threads. Records that are still to come are zero.
template <typename Record>
class GrowingList {
 public:
  // `count` records from place `start` (from 1) on; backwards: those before it, 1 being the end of the list.
  using Source = std::function<Answer<Record>(int start, int count, bool backwards)>;

  GrowingList(int total, Source ask)
      : records_(size_t(std::clamp(total, 0, kMost))), isThere_(records_.size()), ask_(std::move(ask)) {}

  int Size() const { return int(records_.size()); }
  Record At(int index) const {
    std::lock_guard held(lock_);
    return index >= 0 && index < Size() ? records_[size_t(index)] : Record{};
  }
  bool Lacks(int index) const {
    std::lock_guard held(lock_);
    return index >= 0 && index < Size() && !isThere_[size_t(index)];
  }
  template <typename Change>
  void Update(int index, Change change) {
    std::lock_guard held(lock_);
    if (index >= 0 && index < Size()) change(records_[size_t(index)]);
  }
  void Put(int index, std::span<const Record> some) {
    std::lock_guard held(lock_);
    for (const Record& record : some) {
      if (index >= Size()) return;
      isThere_[size_t(index)] = true;
      records_[size_t(index++)] = record;
    }
  }

  // The next piece that is missing, from both ends in turn. False: all are there, or can't be had now.
  bool LoadNext(int piece, void (*came)() = nullptr) {
    const int from = Missing(piece, fromEnd_ = !fromEnd_);
    if (from < 0) return false;
    const int count = std::min(piece, Size() - from);
    const int start = !fromEnd_ ? from + 1 : from + count == Size() ? 1 : from + count + 1;
    for (int attempt = 0; attempt < 3; ++attempt) {
      if (attempt) SleepMs(200);
      const Answer<Record> some = ask_(start, count, fromEnd_);
      if (int(some.size()) != count) continue;
      Put(from, some.records());
      if (came) came();
      return true;
    }
    std::lock_guard held(lock_);
    failed_.insert(from);
    return true;
  }
  void TryAgain() {  // what could not be had
    std::lock_guard held(lock_);
    failed_.clear();
  }

 private:
  static constexpr int kMost = 100000;

  int Missing(int piece, bool fromEnd) const {
    std::lock_guard held(lock_);
    const int pieces = (Size() + piece - 1) / piece;
    for (int n = 0; n < pieces; ++n) {
      const int from = (fromEnd ? pieces - 1 - n : n) * piece, to = std::min(from + piece, Size());
      const bool isThere = std::all_of(isThere_.begin() + from, isThere_.begin() + to, std::identity());
      if (!isThere && !failed_.count(from)) return from;
    }
    return -1;
  }

  mutable std::mutex lock_;
  std::vector<Record> records_;
  std::vector<bool> isThere_;
  std::set<int> failed_;
  const Source ask_;
  bool fromEnd_ = true;  // of the loading thread
};

}  // namespace ktv
