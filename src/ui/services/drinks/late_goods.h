// The goods of a page that waits a moment for its server, and goes on without a late one.
#pragma once

#include <utility>
#include <vector>

#include "ui/keyboards/keyboard_menus.h"
#include "ui/lists/paged_list.h"
#include "ui/services/drinks/visit.h"
#include "ui/window/errand.h"

namespace ktv {

template <typename Goods>
void ShowGoods(WindowRecord& view, std::vector<Goods>& shown, std::vector<Goods> found) {
  shown = std::move(found);
  view.Take(int(shown.size()));
}

// Until the answer comes `shown` is what the guest sees. A late one opens on the page that was left.
template <typename Goods, typename Fetch>
void AskForGoods(WindowRecord& view, std::vector<Goods>& shown, Errand& errand, Fetch fetch) {
  const auto showLate = [&view, &shown](std::vector<Goods> found) {
    ShowGoods(view, shown, std::move(found));
    view.lCurData = CurrentLevel().lCurData;
    RefreshFlatPage(view);
  };
  const int patienceMs = *gczDrinkPinYin ? kTypingPatienceMs : kPatienceMs;
  if (auto found = AwaitBriefly(errand, "drinks", fetch, showLate, patienceMs))
    ShowGoods(view, shown, std::move(*found));
}

}  // namespace ktv
