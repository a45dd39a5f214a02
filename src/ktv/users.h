// The community's users who are logged in on this box, and the one who is chosen. Any thread; all give
// copies.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

struct KUserInfo {
  int32_t id = 0;  // 0 or below: nobody is logged in
  std::string account, nickname, photo;
  std::array<uint32_t, 3> counters = {};
  int uploads = 0;  // since the room was opened
};

KUserInfo CurrentKUser();
void SetCurrentKUser(const KUserInfo& user);

std::vector<KUserInfo> LoggedInKUsers();  // newest first
bool IsKUserLoggedIn(std::string_view account);
void AddKUserInfoToList(KUserInfo user);      // and chooses him; he gets his earlier uploads back
int DeleteKUserInfoFromListByID(int32_t id);  // 0: he is not there
void ChangeSelMasterUploadCount(int32_t id, int direction);  // 1: one more, else one less
void ClearKUserInfoList();
void ClearKUserSaveInfoList();

// Asks the community, and adds him when it says kKUserAccepted. Else its refusal, or kNoCommunity.
constexpr int kKUserAccepted = 1, kNoCommunity = -2;
int LogInKUser(const std::string& account, const std::string& passwordDigest);
int RegisterKUser(const std::string& account, const std::string& nickname, const std::string& passwordDigest);

}  // namespace ktv
