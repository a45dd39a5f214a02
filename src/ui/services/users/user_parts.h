// What the windows of the cloud's users share.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/board.h"
#include "ui/services/users/users.h"
#include "ui/window/canvas.h"
#include "ui/window/window.h"

namespace ktv::users {

constexpr char kCaption[] = "个人空间";
constexpr uint32_t kWhite = 0xFFFFFFFF, kQueuedColour = 0xFF9999FF, kLight = 0xFFD2D2D2, kGrey = 0xFF787878;

// ---- Pictures

// clang-format off
enum WebPictureNumber : int {  // places in gpApachePic
  kCancelButton = 1, kInvisibleButton, kCheckOutButton, kMorePinkButton, kMorePurpleButton, kFoodButton,
  kThumbPicture = 13, kTrackPicture, kFlashIcon, kArrowsIcon, kWeChatIcon, kInsertIcon = 19,
  kGoldMedal = 40, kSmallStar = 43, kDefaultHead = 46, kRankFrame,
  kHomePageButton = 54, kHeadFrame, kSpacePicture
};
// clang-format on
HDC WebPicture(int number);  // null: the venue lacks it. Any thread

// Of a picture with the normal look above the pressed one.
void LayHalf(HDC to, int x, int y, HDC picture, bool isPressed);
void DrawHead(HDC to, const KMRect& box, const LoginUserNode& user, HDC mask);

std::optional<int> LevelGroup(int level);  // 0 green, 1 blue, 2 yellow; none outside 1 to 12
void DrawLevel(HDC to, const KMRect& box, int level);

uint32_t ColourOf(const CloudSongRecord& song);  // tells whether it is in the queue

// ---- The cloud

// "NAME Appid:... UserID:..."
std::string RequestAbout(const char* name, const UserKey& user);

template <typename Record>
std::vector<Record> AskCloud(std::string_view request) {
  const auto records = Query<Record>(Ask::kCloudSongs, request);
  return {records.begin(), records.end()};
}

// From the user whose page is open; tells the guest how it went. Over a pop-up the texts are more emphatic.
void Flash(const std::optional<LoginUserInfo>& receiver);

// ---- The windows

std::optional<UserKey> UserOfPage();  // whom the user page shows, while he is listed
void OpenPersonalSpace();
void KUserHomeViewCreate(WindowRecord& view);
void OpenFlashPopUp(const std::optional<LoginUserInfo>& user);  // none: he is no longer there

constexpr int kHeadsBarSlot = 351;
constexpr KRPoint kHeadsBarPlace = {64, 80};
void CreateHeadsBar();
bool HitsArrowOfHeads(int x, int y);

}  // namespace ktv::users
