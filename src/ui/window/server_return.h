// Waits in the background for the venue's song database, after it has left a window without an answer.
#pragma once

#include <functional>

#include "ui/window/errand.h"
#include "ui/window/window.h"

namespace ktv {

// Of the message thread.
class ServerReturn {
 public:
  explicit ServerReturn(bool ofPopUp) : ofPopUp_(ofPopUp) {}
  // `then` finds the window uncovered and untouched. It takes the place of what was awaited before.
  void Await(std::function<void()> then);
  void Drop() { errand_.Drop(); }

 private:
  bool ofPopUp_;
  int pauseMs_ = kPauseMs;
  Errand errand_;

  static constexpr int kPauseMs = 3000, kLongestPauseMs = 60000;
};

// No server has answered the open page: `fill` is called once one does, unless the guest has left the page.
void FillPageWhenServerReturns(std::function<void(WindowRecord&)> fill);

}  // namespace ktv
