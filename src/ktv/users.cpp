#include "ktv/users.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/query.h"

namespace ktv {

namespace {

struct [[gnu::packed]] KUserLoginRecord {
  int32_t id;
  char unused1[20];
  char nickname[28];
  uint32_t counters[3];
  char unused2[20];
  char photo[32];
};
static_assert(sizeof(KUserLoginRecord) == 116);

std::mutex lock;  // guards the three
KUserInfo gSongKMasterCurSelect;
std::vector<KUserInfo> gSongKMasterListList;
std::map<int32_t, int> gSongKMasterListSaveList;  // the uploads of all who were logged in

// Tells the community where an account was made.
std::string UploadTail() {
  const auto venue = VenueInfo();
  return "STB_" + (venue ? venue->name : "");
}

}  // namespace

KUserInfo CurrentKUser() {
  std::lock_guard guard(lock);
  return gSongKMasterCurSelect;
}

void SetCurrentKUser(const KUserInfo& user) {
  std::lock_guard guard(lock);
  gSongKMasterCurSelect = user;
}

std::vector<KUserInfo> LoggedInKUsers() {
  std::lock_guard guard(lock);
  return gSongKMasterListList;
}

bool IsKUserLoggedIn(std::string_view account) {
  return std::ranges::count(LoggedInKUsers(), account, &KUserInfo::account) > 0;
}

void AddKUserInfoToList(KUserInfo user) {
  std::lock_guard guard(lock);
  user.uploads = 0;
  gSongKMasterCurSelect = user;
  user.uploads = gSongKMasterListSaveList[user.id];
  gSongKMasterListList.insert(gSongKMasterListList.begin(), std::move(user));
}

int DeleteKUserInfoFromListByID(int32_t id) {
  std::lock_guard guard(lock);
  const auto user = std::ranges::find(gSongKMasterListList, id, &KUserInfo::id);
  if (user == gSongKMasterListList.end()) return 0;
  gSongKMasterListList.erase(user);
  if (gSongKMasterCurSelect.id == id) gSongKMasterCurSelect = {};
  return 1;
}

void ChangeSelMasterUploadCount(int32_t id, int direction) {
  auto change = [&](int& uploads) { uploads = std::max(uploads + (direction == 1 ? 1 : -1), 0); };
  std::lock_guard guard(lock);
  if (const auto saved = gSongKMasterListSaveList.find(id); saved != gSongKMasterListSaveList.end())
    change(saved->second);
  for (KUserInfo& user : gSongKMasterListList) {
    if (user.id == id) change(user.uploads);
  }
}

void ClearKUserInfoList() {
  std::lock_guard guard(lock);
  gSongKMasterListList.clear();
  gSongKMasterCurSelect = {};
}

void ClearKUserSaveInfoList() {
  std::lock_guard guard(lock);
  gSongKMasterListSaveList.clear();
}

int LogInKUser(const std::string& account, const std::string& passwordDigest) {
  const auto reply = Query<KUserLoginRecord>(
      Ask::kInternet, CommandText("NewUserLogin UserAccountNumber:%s PassWord:%s\r\n\r\n", account.c_str(),
                                  passwordDigest.c_str()));
  if (!reply.answered) return kNoCommunity;
  if (reply.size() != 1) return reply.total == kKUserAccepted ? kNoCommunity : reply.total;
  const KUserLoginRecord& user = reply[0];
  AddKUserInfoToList({user.id,
                      account,
                      std::string(gbk::Field(user.nickname)),
                      std::string(gbk::Field(user.photo)),
                      {user.counters[0], user.counters[1], user.counters[2]}});
  // The picture service gets his photo ready.
  QueryStatus(Ask::kPictures, CommandText("GetUserPicById nUserID:%d\r\n\r\n", user.id));
  return kKUserAccepted;
}

int RegisterKUser(const std::string& account, const std::string& nickname,
                  const std::string& passwordDigest) {
  const Status reply = QueryStatus(
      Ask::kInternet,
      CommandText(
          "InsertRegist UserAccountNumber:%s UserNickName:%s PassWord:%s UserSex:%d UploadTail:%s\r\n\r\n",
          account.c_str(), nickname.c_str(), passwordDigest.c_str(), 1, UploadTail().c_str()));
  return reply.answered ? reply.value : kNoCommunity;
}

}  // namespace ktv
