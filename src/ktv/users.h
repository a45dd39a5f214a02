// The community user who is chosen on this box.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

struct KUserInfo {
  int32_t id = 0;  // 0 or below: nobody is logged in
  std::string account, name, nickname;
};

KUserInfo CurrentKUser();  // a copy: other threads change the choice
void SetCurrentKUser(const KUserInfo& user);

}  // namespace ktv
