// The guests who have bound their phones to the room, newest first, and the one whose page is open. Knows no
// window. The list changes on the message thread; any thread may read it, and gets copies.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ktv/records.h"
#include "widget/dc.h"

namespace ktv {

// Who a cloud user is.
struct UserKey {
  std::string appId, userId;
  bool operator==(const UserKey&) const = default;
};
UserKey KeyOf(const LoginUserInfo& user);

struct LoginUserNode {
  LoginUserInfo UserLogin;
  std::shared_ptr<DrawingContext> head;  // kHeadSide square, in the list never null; never draw into it
};
constexpr int kHeadSide = 132;
constexpr int kUsersChangedNotice = 1004;  // to phones and client boxes: 1 somebody came, 0 somebody left

std::vector<LoginUserNode> LoginUsers();

// The selected user. When he leaves, the one before him follows; nobody, when he was the first.
std::optional<LoginUserNode> CurrentLoginUser();
void SelectLoginUser(const UserKey& user);  // nobody, when he is not listed

// These ask the cloud, and wait a moment for the users' heads: who comes late is listed later, unless the
// party has gone. A user whose head can't be had is not listed.
void GetUserAndPutIn();   // adds the room's users to those who are listed
void ReloadLoginUsers();  // in their place; the selected one stays if he is there
// Who was bound to the room last, for AddLoginUsers; nobody when the cloud knows none.
void AwaitNewestUser(void (*take)(const std::vector<LoginUserNode>& newest));
void UserHasLeft(const UserKey& user);  // what is under way does not list him again
void DropLateUsers();

// These ask the cloud and the web server, and wait for them.
std::vector<LoginUserInfo> AskForRoomUsers();
int KRInserLoginUser(const LoginUserInfo& user);  // 1: he is listed now
void KRDeleteUserIfMoreNum();                     // logs out all but the first 25
bool KRUnloginUser(const UserKey& user);          // true: the cloud has let him go, and he has left the list
bool MakeUserInvisible(const UserKey& user);      // likewise

// The same in two halves: any thread may wait for the first one, which changes nothing.
std::vector<LoginUserNode> FetchLoginUsers();  // a silent cloud leaves those who are listed
void ReplaceLoginUsers(std::vector<LoginUserNode> users);
std::vector<LoginUserNode> FetchNewestUser();                 // those who are listed come without a head
std::vector<LoginUserNode> FetchUnlistedUsers();              // likewise
bool AddLoginUsers(const std::vector<LoginUserNode>& users);  // false: not all are listed now

int KRRemoveLoginUser(const UserKey& user);  // 0: he is not listed
void DeleteUserLogin();                      // empties the list

// The first number of the cloud's reply to such a request as a log-out; none without a reply.
std::optional<int> AskCloudStatus(std::string_view request);

}  // namespace ktv
