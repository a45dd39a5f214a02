#include "ui/window/server_return.h"

#include <algorithm>

#include "ktv/net/query.h"

namespace ktv {

void ServerReturn::Await(std::function<void()> then) {
  errand_.Start(
      "server's return", [] { return QueryStatus(Ask::kVenue, "GetSQLServerType\r\n\r\n").answered; },
      [this, then](bool answered) {
        const bool isCovered = (gpCurTopMenu && !ofPopUp_) || gpCurSecondaryTopMenu || gnDouble ||
                               gnIsLockScreen || DeviceHasScreen();
        if (!answered || isCovered || gpCurLButtonDownView) return Await(then);
        // A server may answer this and not the window, which holds the panel up each time it asks.
        pauseMs_ = std::min(2 * pauseMs_, kLongestPauseMs);
        then();
        if (!errand_.IsUnderWay()) pauseMs_ = kPauseMs;
      },
      pauseMs_);
}

void FillPageWhenServerReturns(std::function<void(WindowRecord&)> fill) {
  static ServerReturn server(false);
  server.Await([page = gpCurClientView, id = ModuleOf(gpCurClientView), fill] {
    if (page && gpCurClientView == page && ModuleOf(page) == id) fill(*page);
  });
}

}  // namespace ktv
