// Guests and their accounts, as the rest of the program needs them: the cloud's users with their pages, the
// community's login, the personal library and the phones' messages. Message thread only.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ui/services/users/login_users.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kUserRankingView = 44;
constexpr int kFlashMenu = 31, kFlashedYouMenu = 32;
constexpr uint32_t kCommunityLoginPopUp = 0x0f210000;
constexpr uint32_t kCommunityUsersPopUp = 0x0f210001;
constexpr uint32_t kCommunitySignInPopUp = 0x0f210002;
constexpr uint32_t kCommunityRegisterPopUp = 0x0f210003;
constexpr uint32_t kLibraryPadPopUp = 0x10600000;
constexpr uint32_t kFlashPopUp = 0x0f510000;
constexpr uint32_t kFlashedYouPopUp = 0x0f520000;
constexpr uint32_t kMessageTabs = 0x0fee0100;  // its variants: 1 all, 2 of users, 3 of the system

struct WindowRecord;

// ---- The cloud's users; their list is in login_users.h

void UserNavigationViewCreate();  // at the start: the heads bar, the room's users and the posters
void OpenUserPage(const UserKey& user);
// The next user on that page; from any other, the first one. False: nobody is logged in.
bool TurnToNextUser();
bool UserPageLiesBelow();  // another page was opened over it, and it has kept its records
void ForgetUserPage();     // the guest has gone elsewhere from there
void ReturnToUserPage();   // from that one
void FollowLoginUsers();   // the list has changed: an open page that shows its users does so anew

// ---- The community

// What goes on afterwards: the page's HandleLBtnUp gets kFlowerChosen once somebody has been chosen.
constexpr int kFlowerCommand = 3, kFlowerChosen = 6;

// Offers those who are logged in on this box, or the login. Sets gnKUserCommandType
// (ui/window/pop_ups/message_box.h); with command 0 nothing follows, and users can be logged out.
void OpenCommunityLogin(int command);
void WipeLoginInfo();  // what has been typed there

// ---- The personal library

void OpenLibrary();  // its songs while the server accepts the room's number, else the page that asks for one
void OpenLibraryPad();  // asks for the number in a pop-up

// ---- Phones' messages

void ExchangePhoneMessages(std::string_view json);  // what a phone or another box says of them; GBK
void ForgetMessageTab();                            // where their pop-up would come back

// ---- For the tables of windows

void ConnectUsers();  // once, while the box starts: the first page and the songs' pop-up find the pages
void ViewLoginUserInfoCreate(WindowRecord& view);
void UsrRankingViewCreate(WindowRecord& view);
void MyLibLoginViewCreate(WindowRecord& view);
void TopMenuLightItCreate(WindowRecord& menu);
void TopMenuLightYouCreate(WindowRecord& menu);
void MessageCenterTopmenuCreate(WindowRecord& menu);
void SettleFlashedYou(intptr_t direction, intptr_t distance);  // draw message DRAWMSG_THEYFLASHEDYOUMOVE

}  // namespace ktv
