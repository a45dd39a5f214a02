// Candidates page by page: the best items that no page of the search has offered yet make the next one, and
// going back shows the page that the guest saw.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "PY_Input/dictionary.h"
#include "PY_Input/engine.h"
#include "PY_Input/state.h"

namespace ktv::py {

// Keeps the best few of many: `ranks` tells whether one stands before another; equal ones stay in their
// order.
template <typename Candidate, typename Ranks>
class Best {
 public:
  Best(size_t room, Ranks ranks) : room_(room), ranks_(ranks) {}
  void Offer(const Candidate& candidate) {
    ++offered_;
    if (list_.size() == room_ && (room_ == 0 || !ranks_(candidate, list_.back()))) return;
    if (list_.size() == room_) list_.pop_back();
    list_.insert(std::upper_bound(list_.begin(), list_.end(), candidate, ranks_), candidate);
  }
  const std::vector<Candidate>& List() const { return list_; }
  bool LeftSomeOut() const { return offered_ > list_.size(); }

 private:
  size_t room_, offered_ = 0;
  Ranks ranks_;
  std::vector<Candidate> list_;
};

// A candidate has `Offered* item`: the dictionary's mark, or null for one that is in no dictionary.
template <typename Candidate>
struct Pages {
  std::vector<Candidate> page;                  // on show
  std::vector<std::vector<Candidate>> earlier;  // the pages before it
  int32_t &count, &current, &last;              // the engine's numbers of them

  size_t Room() const { return size_t(iMaxCandWord) - std::min(page.size(), size_t(iMaxCandWord)); }

  void Clear() {
    page.clear();
    earlier.clear();
    count = current = last = 0;
  }

  // KEYRESULT_SHOW_CANDWORDS when the page was turned; a next page is empty then and waits for Show.
  KeyResult Turn(int mode) {
    if (last == 0) return KEYRESULT_TO_PROCESS;
    if (mode == kNextPage) {
      if (current == last) return KEYRESULT_DO_NOTHING;
      std::erase_if(page, [](const Candidate& one) { return one.item && !one.item->bShown(); });
      earlier.push_back(std::move(page));
      page.clear();
      ++current;
    } else {
      // The numbers may be those of another list, whose input was given up.
      if (current == 0 || earlier.empty()) return KEYRESULT_DO_NOTHING;
      Mark(false);
      page = std::move(earlier.back());
      earlier.pop_back();
      --current;
    }
    count = int32_t(page.size());
    return KEYRESULT_SHOW_CANDWORDS;
  }

  void Append(const std::vector<Candidate>& more) { page.insert(page.end(), more.begin(), more.end()); }

  void Show(bool moreFollow) {
    Mark(true);
    count = int32_t(page.size());
    if (moreFollow && current == last) ++last;
  }

  void Mark(bool shown) {
    for (const Candidate& one : page) {
      if (one.item) one.item->Show(shown);
    }
  }
};

}  // namespace ktv::py
