// The room's users as the cloud tells them. Each account says where its head is: the panel waits a moment for
// the heads and goes on without those that are late.

#include <memory>
#include <utility>
#include <vector>

#include "ui/services/users/login_users.h"
#include "ui/services/users/users.h"
#include "ui/window/errand.h"
#include "ui/window/window.h"

namespace ktv {

namespace {

Errand reload, addition;
std::vector<std::unique_ptr<Errand>> arrivals;  // several may come while the first one's head is late

void ShowLateUsers() {
  if (!DeviceHasScreen() && !gpCurTopMenu) FollowLoginUsers();
}

}  // namespace

void ReloadLoginUsers() {
  auto takeLate = [](std::vector<LoginUserNode> users) {
    ReplaceLoginUsers(std::move(users));
    ShowLateUsers();
  };
  if (auto users = AwaitBriefly(reload, "room's users", FetchLoginUsers, takeLate))
    ReplaceLoginUsers(std::move(*users));
}

void GetUserAndPutIn() {
  auto takeLate = [](const std::vector<LoginUserNode>& users) {
    AddLoginUsers(users);
    ShowLateUsers();
  };
  if (const auto users = AwaitBriefly(addition, "room's users", FetchUnlistedUsers, takeLate))
    AddLoginUsers(*users);
}

void AwaitNewestUser(void (*take)(const std::vector<LoginUserNode>& newest)) {
  if (reload.IsUnderWay()) ReloadLoginUsers();  // its list lacks him
  std::erase_if(arrivals, [](const auto& errand) { return !errand->IsUnderWay(); });
  Errand& errand = *arrivals.emplace_back(std::make_unique<Errand>());
  if (const auto newest = AwaitBriefly(errand, "newest user", FetchNewestUser, take)) take(*newest);
}

void DropLateUsers() {
  reload.Drop();
  addition.Drop();
  arrivals.clear();
}

}  // namespace ktv
