// Waits in the background for the venue's song database, after it has left a window without an answer.
#pragma once

#include <functional>

#include "ui/window/errand.h"

namespace ktv {

// Of the message thread.
class ServerReturn {
 public:
  // `then` finds the windows uncovered and untouched. It takes the place of what was awaited before.
  void Await(std::function<void()> then);
  void Drop() { errand_.Drop(); }

 private:
  Errand errand_;
};

}  // namespace ktv
