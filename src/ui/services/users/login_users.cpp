/*
 * Keeps the list of the room's users and the selected one behind one mutex, and brings it in line
 * with the cloud. Work runs in two halves: the fetching functions ask the cloud and download heads
 * without holding the mutex, then AddLoginUsers or ReplaceLoginUsers puts the result into the list
 * under it. Logging a user out goes the other way: the cloud must confirm first, then he leaves
 * the list, and then the requests under way are told. The mutex is not recursive, so a function
 * that holds it must not call another that locks it.
 */
#include "ui/services/users/login_users.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ui/lists/picture_store.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/login_users";
constexpr size_t kMostUsers = 25;
constexpr int kDone = 1;

std::mutex gUserLoginListMutex;  // guards the two
std::vector<LoginUserNode> gUserLoginHead;
// A key and not a pointer, so it survives changes of the list. Whatever takes users out must also
// correct it: a key in here is always that of a listed user.
std::optional<UserKey> gpCurUserLogin;

// Takes no lock itself: the caller holds the mutex, and uses the iterator only as long as he does.
auto Find(const UserKey& user) {
  return std::find_if(gUserLoginHead.begin(), gUserLoginHead.end(),
                      [&](const LoginUserNode& node) { return KeyOf(node.UserLogin) == user; });
}

bool IsListed(const LoginUserInfo& user) {
  std::lock_guard held(gUserLoginListMutex);
  return Find(KeyOf(user)) != gUserLoginHead.end();
}

// False: he is not listed.
bool UpdateLevel(const LoginUserInfo& user) {
  std::lock_guard held(gUserLoginListMutex);
  const auto listed = Find(KeyOf(user));
  if (listed == gUserLoginHead.end()) return false;
  // Only the level is refreshed; the name and the head stay as they were when he was listed.
  listed->UserLogin.UserLv = user.UserLv;
  return true;
}

Picture FetchHead(const LoginUserInfo& user) {
  std::string address(gbk::Field(user.PicAddr));
  // The server's common head stands in for an empty address only. When a given address fails to
  // load, the result is empty.
  if (address.empty()) address = CommandText("http://%s/STBPic/Head.png", gKtvsvrip.Get().c_str());
  return DownloadScaledPicture(address, {kHeadSide, kHeadSide});
}

void LogNotAdded(const LoginUserInfo& user) {
  DebugLog(kSource, __LINE__, "Add user error,CURRENTID:%s, USERNAME:%s", KeyOf(user).userId.c_str(),
           std::string(gbk::Field(user.UserName)).c_str());
}

}  // namespace

UserKey KeyOf(const LoginUserInfo& user) {
  return {std::string(gbk::Field(user.Appid)), std::string(gbk::Field(user.UserID))};
}

std::vector<LoginUserNode> LoginUsers() {
  std::lock_guard held(gUserLoginListMutex);
  // The copies share their heads with the list through the pointer, so no picture is copied.
  return gUserLoginHead;
}

std::optional<LoginUserNode> CurrentLoginUser() {
  std::lock_guard held(gUserLoginListMutex);
  if (!gpCurUserLogin) return {};
  // Not checked against end(), because the selected key is always in the list.
  return *Find(*gpCurUserLogin);
}

void SelectLoginUser(const UserKey& user) {
  std::lock_guard held(gUserLoginListMutex);
  gpCurUserLogin = Find(user) == gUserLoginHead.end() ? std::nullopt : std::optional(user);
}

// The head only of who is not listed yet.
LoginUserNode FetchUser(const LoginUserInfo& user) {
  return {user, IsListed(user) ? Picture() : FetchHead(user)};
}

// A listed user counts as added even without a head, since FetchUser brings none for him. He keeps
// his place in the list.
bool AddUser(const LoginUserNode& user) {
  if (UpdateLevel(user.UserLogin)) {
    KRDebugFunction(kSource, __LINE__, "LOGIN USER IS exist");
    return true;
  }
  // Also catches a user who was listed when he was fetched and has left since: he comes without a
  // head and is not listed again.
  if (!user.head) {
    KRDebugFunction(kSource, __LINE__, "Get_LoginPhoto KRImageLoadSync == NULL");
    return false;
  }
  // Locked only now, because UpdateLevel locks the mutex itself.
  std::lock_guard held(gUserLoginListMutex);
  gUserLoginHead.insert(gUserLoginHead.begin(), user);
  return true;
}

int KRInserLoginUser(const LoginUserInfo& user) { return AddUser(FetchUser(user)); }

int KRRemoveLoginUser(const UserKey& user) {
  std::lock_guard held(gUserLoginListMutex);
  const auto listed = Find(user);
  if (listed == gUserLoginHead.end()) return 0;
  // With A, B, C listed and B selected, removing B selects A; removing A while it is selected
  // leaves nobody. This must precede the erase, which ends the iterator's life.
  if (gpCurUserLogin == user) {
    gpCurUserLogin.reset();
    if (listed != gUserLoginHead.begin()) gpCurUserLogin = KeyOf(std::prev(listed)->UserLogin);
  }
  gUserLoginHead.erase(listed);
  return 1;
}

void DeleteUserLogin() {
  // First of all, so that no late answer fills the list again after it is emptied.
  DropLateUsers();
  std::lock_guard held(gUserLoginListMutex);
  gUserLoginHead.clear();
  gpCurUserLogin.reset();
}

// ---- The cloud

std::optional<int> AskCloudStatus(std::string_view request) {
  const auto reply = Query<int32_t>(Ask::kCloudSongs, request);
  return reply.empty() ? std::nullopt : std::optional<int>(reply[0]);
}

// Keeps the mark whether the cloud answered, which tells an empty room from silence.
// AskForRoomUsers loses it.
static Answer<LoginUserInfo> QueryRoomUsers() {
  return Query<LoginUserInfo>(Ask::kCloudSongs, CommandText("GetLoginUserList RoomIp:%s\r\n\r\n", m_szMyIP));
}

std::vector<LoginUserInfo> AskForRoomUsers() {
  const auto users = QueryRoomUsers();
  return {users.begin(), users.end()};
}

std::vector<LoginUserNode> FetchNewestUser() {
  const std::vector<LoginUserInfo> users = AskForRoomUsers();
  if (users.empty()) return {};
  return {FetchUser(users.front())};
}

std::vector<LoginUserNode> FetchUnlistedUsers() {
  std::vector<LoginUserNode> users;
  for (const LoginUserInfo& user : AskForRoomUsers()) users.push_back(FetchUser(user));
  return users;
}

bool AddLoginUsers(const std::vector<LoginUserNode>& users) {
  bool all = true;
  // Backwards, because AddUser inserts at the front: for A, B, C it inserts C, B, A, and the list
  // reads A, B, C. One failure does not stop the rest.
  for (auto user = users.rbegin(); user != users.rend(); ++user) {
    if (AddUser(*user)) continue;
    LogNotAdded(user->UserLogin);
    all = false;
  }
  return all;
}

std::vector<LoginUserNode> FetchLoginUsers() {
  const auto asked = QueryRoomUsers();
  const std::vector<LoginUserNode> known = LoginUsers();
  if (!asked.answered) return known;
  std::vector<LoginUserNode> users;
  for (const LoginUserInfo& user : asked) {
    // When the cloud names a user twice, the later entry counts: A, B, A becomes B, A.
    std::erase_if(users, [&](const LoginUserNode& node) { return KeyOf(node.UserLogin) == KeyOf(user); });
    // Downloads the head even of a listed user, so a changed picture gets through; the known head
    // serves only when that fails.
    Picture head = FetchHead(user);
    for (const LoginUserNode& node : known) {
      if (!head && KeyOf(node.UserLogin) == KeyOf(user)) head = node.head;
    }
    if (head)
      users.push_back({user, std::move(head)});
    else
      LogNotAdded(user);
  }
  return users;
}

void ReplaceLoginUsers(std::vector<LoginUserNode> users) {
  std::lock_guard held(gUserLoginListMutex);
  // The old list moves into the parameter, which is destroyed after the lock is released.
  gUserLoginHead.swap(users);
  if (gpCurUserLogin && Find(*gpCurUserLogin) == gUserLoginHead.end()) gpCurUserLogin.reset();
}

static bool HasLeft(const UserKey& user) {
  // Removed before UserHasLeft, which may fetch and replace the list at once. It is told even of a
  // user who was not listed, as a late answer could still bring him.
  const bool wasListed = KRRemoveLoginUser(user);
  UserHasLeft(user);
  return wasListed;
}

// The cloud refuses to let go of who is out already: an earlier answer may have been lost.
static bool IsOut(const UserKey& user) {
  const auto listed = QueryRoomUsers();
  // Silence does not count as gone; an answer with an empty list does.
  return listed.answered &&
         std::ranges::none_of(listed.records(), [&](const auto& each) { return KeyOf(each) == user; });
}

bool KRUnloginUser(const UserKey& user) {
  const auto status = AskCloudStatus(CommandText("DeleteRoomBindUser Ip:%s Userid:%s Appid:%s\r\n\r\n",
                                                 m_szMyIP, user.userId.c_str(), user.appId.c_str()));
  KRDebugFunction(kSource, __LINE__, "ViewLoginUser CanCel 1");
  // The list is asked for only when the cloud did not reply with 1, and nothing is removed here
  // until one of the two confirms. The result is also false when he was not listed.
  return (status == kDone || IsOut(user)) && HasLeft(user);
}

bool MakeUserInvisible(const UserKey& user) {
  const auto status = AskCloudStatus(
      CommandText("LoginUserNotVisibility Appid:%s UserID:%s", user.appId.c_str(), user.userId.c_str()));
  return (status == kDone || IsOut(user)) && HasLeft(user);
}

void KRDeleteUserIfMoreNum() {
  const std::vector<LoginUserNode> users = LoginUsers();
  // Walks a copy, as each log-out shortens the list itself. Of 28 users, those at 25, 26 and 27
  // go, the ones who came first.
  for (size_t n = kMostUsers; n < users.size(); ++n) KRUnloginUser(KeyOf(users[n].UserLogin));
}

}  // namespace ktv
