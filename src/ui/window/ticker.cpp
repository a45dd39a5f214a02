#include "ui/window/ticker.h"

#include "widget/messages.h"

namespace ktv {

void Ticker::Start(const char* name, int periodMs, void (*tick)()) {
  tick_ = std::make_shared<void (*)()>(tick);
  clock_.Start(name, [periodMs, wanted = std::weak_ptr(tick_)](Worker& self) {
    std::weak_ptr<int> waiting;  // lives as long as the last call, also when that is dropped
    while (self.Wait(periodMs)) {
      if (!waiting.expired()) continue;
      auto call = std::make_shared<int>();
      waiting = call;
      CallOnMessageThread([wanted, call] {
        if (const auto function = wanted.lock()) (*function)();
      });
    }
  });
}

void Ticker::Stop() {
  tick_.reset();
  clock_.Stop();
}

}  // namespace ktv
