/*
 * Draws the pieces that the windows of the cloud's users have in common, and sends one user's
 * flash to another. WebPicture turns a loaded picture into a drawing context once and keeps it,
 * and LayHalf cuts the wanted look out of such a context. Flash extends the line from RequestAbout
 * with the receiver and turns the cloud's status into a message.
 */
#include "ui/services/users/user_parts.h"

#include <array>
#include <mutex>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "ui/lists/picture_store.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/krdc.h"

namespace ktv::users {

// The lock covers both the lookup and the making, so two threads cannot make the same context
// twice. A picture that is not there yet stores nothing and is tried again at the next call. The
// number must not exceed kSpacePicture, the last place in the array.
HDC WebPicture(int number) {
  static std::mutex making;
  static std::array<MemoryDC, kSpacePicture + 1> made;
  std::lock_guard one(making);
  MemoryDC& context = made[size_t(number)];
  const KRImage* picture = gpApachePic[number];
  if (!context && picture) {
    context.reset(CreateCompatibleDCEx(nullptr, picture->mWidth, picture->mHeight));
    if (context) KRFillBoxWithPng(context.get(), 0, 0, picture->mWidth, picture->mHeight, picture);
  }
  return context.get();
}

// In a picture 80 high the normal look starts at row 0 and the pressed one at row 40.
void LayHalf(HDC to, int x, int y, HDC picture, bool isPressed) {
  const int w = WidthOf(picture), h = HeightOf(picture) / 2;
  if (h > 0) LayPicture(to, {x, y, w, h}, picture, {0, isPressed ? h : 0, w, h});
}

void DrawHead(HDC to, const KMRect& box, const LoginUserNode& user, HDC mask) {
  if (box.w > 0 && box.h > 0) DrawPicture(to, box, "", {}, {.mask = mask, .standIn = user.head.get()});
}

// Four levels share a group: level 4 gives 3 / 4 = 0, level 5 gives 4 / 4 = 1, and level 12 gives
// 11 / 4 = 2.
std::optional<int> LevelGroup(int level) {
  constexpr int kLevels = 12, kInGroup = 4;
  return level >= 1 && level <= kLevels ? std::optional((level - 1) / kInGroup) : std::nullopt;
}

// The picture holds one row of 25 pixels per level, so level 3 is taken from y 50. LevelGroup
// serves here only as the range check.
void DrawLevel(HDC to, const KMRect& box, int level) {
  constexpr int kRow = 25;
  const HDC rows = ghLoginUserLevelDC;
  if (rows && LevelGroup(level)) LayPicture(to, box, rows, {0, (level - 1) * kRow, WidthOf(rows), kRow});
}

uint32_t ColourOf(const CloudSongRecord& song) {
  return GetMediaProperty(song.dwMediaID) ? kQueuedColour : kWhite;
}

std::string RequestAbout(const char* name, const UserKey& user) {
  return CommandLine(name).Add("Appid", user.appId).Add("UserID", user.userId).Open();
}

void Flash(const std::optional<LoginUserInfo>& receiver) {
  constexpr int kFlashed = 1, kTooOften = 2;
  // Stays 0 if the sender or receiver is missing or the cloud gives no status; all of these end in
  // the failure message.
  int status = 0;
  if (const std::optional<UserKey> sender = UserOfPage(); sender && receiver) {
    const UserKey to = KeyOf(*receiver);
    status = AskCloudStatus(RequestAbout("FlashOtherUser", *sender) +
                            CommandText(" RAppid:%s RUserID:%s Roomip:%s", to.appId.c_str(),
                                        to.userId.c_str(), m_szMyIP))
                 .value_or(0);
    DebugLog("ui/users", __LINE__, "buf === %d\n", status);
  }
  if (status == kTooOften) return KRSecondaryMessageBox("闪他频繁，请稍后再试!", kFailure);
  const bool isDone = status == kFlashed;
  if (gpCurTopMenu)
    KRSecondaryMessageBox(isDone ? "闪他成功!" : "闪他失败!", isDone ? kSuccess : kFailure);
  else
    KRMessageBox(isDone ? "闪他成功" : "闪他失败", isDone ? kSuccess : kFailure);
}

}  // namespace ktv::users
