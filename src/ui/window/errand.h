// Something that a window has fetched in the background, so that it can close while a server is late.
//
//   errand.Start("boards", [] { return AskServer(); }, [](Boards boards) { ... });  // in Initialize
//   errand.Drop();                                                                  // in Destroy
#pragma once

#include <memory>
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

}  // namespace ktv
