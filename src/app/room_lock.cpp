#include "app/room_lock.h"

#include <algorithm>

#include "device/box.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/net/query.h"
#include "ktv/room/room_state.h"
#include "ui/window/refresh.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/input.h"

namespace ktv {

bool IsLocked() { return gnIsLockScreen && gnIsInCleanRoom != 1; }

int AskWhetherRoomIsOpen() {
  Status room =
      QueryStatus(Ask::kBusiness, CommandText("RoomCanOrderSongs RoomIpAddress:%s \r\n\r\n", m_szMyIP));
  return std::max(room.value, 0);
}

void UnlockRoom(int light) {
  KRDebugFunction("app/room_lock", __LINE__, "get room states OPEN");
  gnIsLockScreen = gnRoomStates = gnIsInCleanClient = gnDoublePause = 0;
  updateQRCodeInfo();
  if (light) SendLight(light);
  gBottomPanel.Initialize();
  gBottomPanel.Draw();
  if (gpCurTopMenu || !gpCurClientView) return RefreshPlaybackBar();
  gpCurClientView->Draw();
  gpCurClientView->Show();
}

}  // namespace ktv
