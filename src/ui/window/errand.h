// Something that a window has fetched in the background, so that it can close while a server is late.
//
//   errand.Start("boards", [] { return AskServer(); }, [](Boards boards) { ... });  // in Initialize
//   errand.Drop();                                                                  // in Destroy
#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <optional>
#include <utility>

#include "device/worker.h"
#include "widget/messages.h"

namespace ktv {

// Of the message thread.
class Errand {
 public:
  // `fetch` runs on a thread of its own, after the delay: it owns what it reads. `take` gets its result on
  // the message thread, unless the errand was dropped or started anew.
  template <typename Fetch, typename Take>
  void Start(const char* name, Fetch fetch, Take take, int delayMs = 0) {
    ticket_ = std::make_shared<Errand*>(this);
    StartJob(name, [ticket = std::weak_ptr(ticket_), fetch, take, delayMs](Worker& self) {
      if (!self.Wait(delayMs) || ticket.expired()) return;
      CallOnMessageThread([ticket, take, result = std::make_shared<decltype(fetch())>(fetch())] {
        const std::shared_ptr<Errand*> errand = ticket.lock();
        if (!errand) return;
        (*errand)->Drop();
        take(std::move(*result));
      });
    });
  }
  void Drop() { ticket_.reset(); }
  bool IsUnderWay() const { return ticket_ != nullptr; }

 private:
  std::shared_ptr<Errand*> ticket_;
};

// A page that waits a moment for its server comes in one piece, and goes on without a late one.
constexpr int kPatienceMs = 1000;
constexpr int kTypingPatienceMs = 200;  // who types goes on meanwhile: the last letters count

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
