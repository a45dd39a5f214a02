// The medley's page waits a moment for the cloud, so that it comes in one piece, and then goes on without it.
#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <optional>

#include "ui/window/errand.h"

namespace ktv {

constexpr int kPatienceMs = 1000;

// The result of `fetch` if it comes in time. Else `takeLate` gets it, as from any errand.
template <typename Fetch, typename Take>
auto AwaitBriefly(Errand& errand, const char* name, Fetch fetch, Take takeLate, int patienceMs = kPatienceMs)
    -> std::optional<decltype(fetch())> {
  const auto promise = std::make_shared<std::promise<decltype(fetch())>>();
  const auto result = promise->get_future().share();
  auto fetchAndTell = [promise, result, fetch] {
    promise->set_value(fetch());
    return result.get();
  };
  errand.Start(name, fetchAndTell, takeLate);
  if (result.wait_for(std::chrono::milliseconds(patienceMs)) != std::future_status::ready) return {};
  errand.Drop();
  return result.get();
}

}  // namespace ktv
