#include "ui/window/server_return.h"

#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/window/window.h"

namespace ktv {

void ServerReturn::Await(std::function<void()> then) {
  constexpr int kPauseMs = 3000;
  errand_.Start(
      "server's return", [] { return QueryStatus(Ask::kVenue, "GetSQLServerType\r\n\r\n").answered; },
      [this, then](bool answered) {
        const bool isCovered = gpCurSecondaryTopMenu || gnDouble || gnIsLockScreen || DeviceHasScreen();
        answered && !isCovered && !gpCurLButtonDownView ? then() : Await(then);
      },
      kPauseMs);
}

}  // namespace ktv
