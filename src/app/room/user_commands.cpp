/*
 * Handles the room commands about guests' accounts: a login from a phone, a newly bound user, a
 * message, and a changed list of users. FieldOf cuts the values out of the command's text, the
 * user services do the work, and the handlers then bring the open page up to date. Changes to the
 * list go out to the other boxes as kUsersChangedNotice.
 */
#include "app/room/user_commands.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/draw_codes.h"
#include "ktv/room/notices.h"
#include "ktv/users.h"
#include "ui/services/users/users.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/user_commands";

// From behind the key up to `next`, or to the end without one; empty when one of them is missing.
std::string_view FieldOf(intptr_t command, std::string_view key, std::string_view next = {}) {
  // The result points into the command's own text, so it must not outlive it. `next` is looked for
  // only behind the key, so the fields have to come in the order DeviceIp, AccountNumber,
  // MD5Password. From "AccountNumber:annaMD5Password:x" the first key yields "anna".
  std::string_view text = command ? reinterpret_cast<const char*>(command) : "";
  const size_t at = text.find(key);
  if (at == text.npos) return {};
  text.remove_prefix(at + key.size());
  if (next.empty()) return text;
  const size_t end = text.find(next);
  return end == text.npos ? std::string_view() : text.substr(0, end);
}

std::string Cleaned(std::string_view field) { return std::string(fTranstStrSpacebar(CleanValue(field))); }

}  // namespace

void LogInFromPhone(intptr_t text, intptr_t) {
  constexpr int kNumber = 43;
  constexpr size_t kLongest = 63;
  if (gBoxType != kMainBox) return;
  const std::string account = Cleaned(FieldOf(text, "AccountNumber:", "MD5Password:"));
  const std::string digest = Cleaned(FieldOf(text, "MD5Password:"));
  if (IsKUserLoggedIn(account)) return KRSecondaryMessageBox("亲，您已经登录了哦!", kSuccess);
  // The lengths are tested first, so a longer account or digest fails without a login being tried.
  const bool isIn = account.size() <= kLongest && digest.size() <= kLongest &&
                    LogInKUser(account, digest) == kKUserAccepted;
  KRSecondaryMessageBox(isIn ? "登录成功!" : "手机K友登录失败!", isIn ? kSuccess : kFailure);
  // The phone's box hears of a failure too. The field is copied because a view into the text has
  // no terminator of its own.
  STBSendUDPMsg(CommandText("STBCMD:%2d: DeviceIp:%s LoadingSuccessed:%d", kNumber,
                            std::string(FieldOf(text, "DeviceIp:", "AccountNumber:")).c_str(), isIn));
}

static void ShowNewestUser(const std::vector<LoginUserNode>& newest) {
  constexpr int kNewUserMode = 10;  // of the medley page
  if (newest.empty()) {
    if (!DeviceHasScreen()) KRMessageBox("登录失败!", kFailure);
    return KRDebugFunction(kSource, __LINE__, "Get user data error!");
  }
  if (!AddLoginUsers(newest)) return KRDebugFunction(kSource, __LINE__, "Add User error!");
  KRDeleteUserIfMoreNum();
  // The users are already in the list here; only the pages, the notice and the message are left
  // out.
  if (DeviceHasScreen()) return;
  SwitchVideo();  // who logs in wants to see it
  FollowLoginUsers();
  if (ModuleOf(gpCurClientView) == kMedleyPage) {
    gpCurClientView->Initialize(kNewUserMode);
    gpCurClientView->Draw();
  }
  STBSendInfo(kUsersChangedNotice, 1);
  KRMessageBox("登录成功!", kSuccess);
  if (ModuleOf(gpCurClientView) != kRedPacketPage) return;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_GAMEVIEWREDRAW, kRedPacketPage, 0);
}

void TakeNewestUser() { AwaitNewestUser(ShowNewestUser); }

void TakeMessageNotice(intptr_t text, intptr_t) { ExchangePhoneMessages(FieldOf(text, "IphoneVoice_Msg:")); }

// The box at which somebody has left hears of it again: its message stays.
void ReloadRoomUsers(intptr_t, intptr_t) {
  const auto listed = [] {
    std::vector<UserKey> users;
    for (const LoginUserNode& node : LoginUsers()) users.push_back(KeyOf(node.UserLogin));
    return users;
  };
  // The keys before and after the reload are compared without regard to order: a list that goes
  // from A, B to B, A counts as unchanged and nothing is redrawn.
  const std::vector<UserKey> before = listed();
  if (gBoxType == kMainBox) STBSendInfo(kUsersChangedNotice, 0);
  ReloadLoginUsers();
  if (DeviceHasScreen() || std::ranges::is_permutation(before, listed())) return;
  const uint32_t page = ModuleOf(gpCurClientView);
  if (page == kUserInfoPage) FollowLoginUsers();
  // The first page has the personal space beside it. What lies over them stays.
  if (page == kMainPage || page == kCommunityHomePage) gpCurClientView->Draw();
  if (page == kCommunityHomePage && !PageIsCovered()) gpCurClientView->Show();
  if (page != kMedleyPage) return;
  // An open pop-up survives the switch, except kMedleyLandPopUp.
  SwitchView(kMedleyView, {.show = kShowAgain, .keepPopUp = ModuleOf(gpCurTopMenu) != kMedleyLandPopUp});
}

}  // namespace ktv
