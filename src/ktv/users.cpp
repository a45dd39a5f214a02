#include "ktv/users.h"

#include <mutex>

namespace ktv {

static std::mutex lock;
static KUserInfo gSongKMasterCurSelect;

KUserInfo CurrentKUser() {
  std::lock_guard guard(lock);
  return gSongKMasterCurSelect;
}

void SetCurrentKUser(const KUserInfo& user) {
  std::lock_guard guard(lock);
  gSongKMasterCurSelect = user;
}

}  // namespace ktv
