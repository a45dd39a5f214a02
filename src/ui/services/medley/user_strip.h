// Who stands where in the strip over the medley's songs. The one in the centre owns the medley.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ui/services/users/login_users.h"

namespace ktv {

constexpr int kStripPlaces = 15, kStripCentre = 7;
constexpr int kAddUserEntry = 0, kMascotEntry = 1;

struct ChuanShaoUser {
  std::string UserID, name, Appid;
  std::shared_ptr<DrawingContext> head;  // null: the skin lacks it
  int position = 0;
};

// An entry keeps its number; its position changes.
class UserStrip {
 public:
  using Head = std::shared_ptr<DrawingContext>;
  explicit UserStrip(const std::vector<LoginUserNode>& users = {}, Head addButton = {}, Head mascot = {});

  void ChuanShaoAddUser(const LoginUserNode& user);  // at an end, unless he is there or the strip is full
  void BringToCentre(int entry);

  const std::vector<ChuanShaoUser>& Entries() const { return entries_; }
  bool IsFull() const { return entries_.size() == kStripPlaces; }
  int CentreEntry() const;
  const ChuanShaoUser& Owner() const { return entries_[size_t(CentreEntry())]; }
  const ChuanShaoUser* Find(std::string_view userId) const;

 private:
  bool Append(const LoginUserNode& user);  // without a position
  void Shift(int from, int to, int by);    // who stands at these positions

  std::vector<ChuanShaoUser> entries_;
};

// The room's strip, as a copy: the TV's thread reads it too.
UserStrip CurrentStrip();
void SetCurrentStrip(UserStrip strip);

}  // namespace ktv
