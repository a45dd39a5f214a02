// The room's users as the cloud tells them. Each account says where its head is: the panel waits a moment for
// the heads and goes on without those that are late.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "ui/services/users/login_users.h"
#include "ui/services/users/users.h"
#include "ui/window/errand.h"
#include "ui/window/window.h"

namespace ktv {

namespace {

struct Arrival {
  Errand errand;
  std::vector<UserKey> gone;  // who has left meanwhile
};

Errand reload, addition;
std::vector<std::unique_ptr<Arrival>> arrivals;  // several may come while the first one's head is late

// The panel does not wait once more for a cloud that is late already.
int PatienceForUsers() {
  const bool isLate = reload.IsUnderWay() || addition.IsUnderWay() ||
                      std::ranges::any_of(arrivals, [](const auto& one) { return one->errand.IsUnderWay(); });
  return isLate ? 0 : kPatienceMs;
}

void ShowLateUsers() {
  if (!DeviceHasScreen() && !gpCurTopMenu) FollowLoginUsers();
}

}  // namespace

void ReloadLoginUsers() {
  auto takeLate = [](std::vector<LoginUserNode> users) {
    ReplaceLoginUsers(std::move(users));
    ShowLateUsers();
  };
  if (auto users = AwaitBriefly(reload, "room's users", FetchLoginUsers, takeLate, PatienceForUsers()))
    ReplaceLoginUsers(std::move(*users));
}

void GetUserAndPutIn() {
  auto takeLate = [](const std::vector<LoginUserNode>& users) {
    AddLoginUsers(users);
    ShowLateUsers();
  };
  if (const auto users =
          AwaitBriefly(addition, "room's users", FetchUnlistedUsers, takeLate, PatienceForUsers()))
    AddLoginUsers(*users);
}

void AwaitNewestUser(void (*take)(const std::vector<LoginUserNode>& newest)) {
  if (reload.IsUnderWay()) ReloadLoginUsers();  // its list lacks him
  const int patienceMs = PatienceForUsers();
  std::erase_if(arrivals, [](const auto& one) { return !one->errand.IsUnderWay(); });
  Arrival& arrival = *arrivals.emplace_back(std::make_unique<Arrival>());
  auto takeLate = [take, &arrival](const std::vector<LoginUserNode>& newest) {
    const bool hasLeft =
        !newest.empty() && std::ranges::count(arrival.gone, KeyOf(newest.front().UserLogin)) > 0;
    if (!hasLeft) take(newest);
  };
  if (const auto newest = AwaitBriefly(arrival.errand, "newest user", FetchNewestUser, takeLate, patienceMs))
    take(*newest);
}

void UserHasLeft(const UserKey& user) {
  for (const auto& arrival : arrivals) arrival->gone.push_back(user);
  if (reload.IsUnderWay()) ReloadLoginUsers();
  if (addition.IsUnderWay()) GetUserAndPutIn();
}

void DropLateUsers() {
  reload.Drop();
  addition.Drop();
  arrivals.clear();
}

}  // namespace ktv
