/*
 * Asks the cloud about one logged-in user and paints the answers as six panels, each uploaded to
 * its own 3-D picture slot. AskAbout sends five requests in turn and gathers the replies in one
 * LoginUserPageRecord. PaintPanel takes that record, makes a memory context, lets the painter
 * found in kPainters fill it through a Sheet, and uploads the result. Nothing is kept here between
 * calls, so a button changes its look only when its panel is painted again with another pressed
 * command.
 */
#include "ui/services/users/user_panels.h"

#include <algorithm>
#include <iterator>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ui/services/users/user_parts.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv::users {

namespace {

// kMiddle is the centre of the head that DrawPerson puts at x 109 with width 90: 109 + 45 = 154.
// The name below it is centred on the same line.
constexpr int kLeft = 59, kRowsTop = 76, kButtonsTop = 306, kMiddle = 154;
constexpr int kInsertX = 329, kFlashX = 273;  // of the buttons behind names
constexpr int kRedPackets = 4, kRank = 5;     // types of details

constexpr TextStyle Style(int size, uint32_t colour = kWhite) { return {2, size, colour}; }

// What a painter gets for one panel. It holds references to PaintPanel's canvas and to the
// caller's page, so it must not outlive that call.
struct Sheet {
  HDC to;
  Canvas& canvas;
  const LoginUserPageRecord& page;
  uint32_t pressed;

  // The look depends only on whether this command equals the pressed one. The default of 0 equals
  // no command, so everything is then drawn in its normal look.
  void Button(uint32_t command, int picture, int x, int y = kButtonsTop) const {
    LayHalf(to, x, y, WebPicture(picture), command == pressed);
  }
  void Title(const char* text) const { canvas.Write(kLeft, 25, text, Style(24)); }
  // Shortens the name so that it ends at least 8 pixels before the button. For a song that leaves
  // 329 - 8 - 59 = 262 pixels, for a user 273 - 8 - 85 = 180.
  void NameBefore(int button, int x, int y, std::string_view name, const TextStyle& style) const {
    constexpr int kGap = 8;
    canvas.Write(x, y, canvas.Shortened(name, style, button - kGap - x), style);
  }
};

int RowsOf(const auto& list) { return int(std::min<size_t>(list.size(), kPanelRows)); }

void DrawPerson(const Sheet& sheet, const LoginUserNode& user) {
  const int level = user.UserLogin.UserLv;
  constexpr TextStyle kName = {.font = 2, .laidOut = true};
  sheet.canvas.WriteCentred(kMiddle, 183,
                            sheet.canvas.Limited(gbk::Field(user.UserLogin.UserName), kName, 18), kName);
  // A level outside 1 to 12 has no group, so it gets neither this picture nor a row from
  // DrawLevel; the head and the name are drawn all the same.
  if (const auto group = LevelGroup(level)) LayAt(sheet.to, 94, 26, ghLoginUserOxHornDC[*group]);
  DrawHead(sheet.to, {109, 64, 90, 90}, user, ghLoginUserRound90DC);
  DrawLevel(sheet.to, {114, 223, WidthOf(ghLoginUserLevelDC), 25}, level);
}

// The rank comes among the details as type 5. If the cloud sends none, neither the ranking button
// nor its number is painted.
void DrawBasics(const Sheet& sheet) {
  constexpr uint32_t kOnPressedFrame = 0xFF5A283D;
  if (sheet.page.user) DrawPerson(sheet, *sheet.page.user);
  for (const LoginUserDetailRecord& detail : sheet.page.details) {
    if (detail.type != kRank) continue;
    sheet.Button(kOpenRanking, kRankFrame, 40, 264);
    sheet.canvas.Write(128, 267, std::to_string(detail.value),
                       Style(17, sheet.pressed == kOpenRanking ? kOnPressedFrame : kWhite));
  }
  sheet.Button(kLogOut, kCancelButton, 40);
  sheet.Button(kHide, kInvisibleButton, 167);
}

// The rank and unknown types give an empty text, by which DrawDetails knows to pass over them.
std::string DetailText(int type, int value) {
  switch (type) {
    case 0:
      return CommandText("亲，您被闪过%d次", value);
    case 1:
      return CommandText("曾经与%d位朋友一起唱歌", value);
    case 2:
      return CommandText("曾去过%d家KTV", value);
    case 3:
      return CommandText("共唱过%d首歌", value);
    case kRedPackets:
      return CommandText("共有%d个红包用来结账", value);
  }
  return {};
}

void DrawDetails(const Sheet& sheet) {
  constexpr int kLines = 4, kPitch = 70;
  // The four marks stand at y 26, 96, 166 and 236, however many details have come. The texts below
  // use the same pitch and must keep step with them.
  for (int line = 0; line < kLines; ++line)
    LayAt(sheet.to, kLeft, 26 + kPitch * line, ghLoginUserLightningDC);
  LayScaled(sheet.to, {kLeft, 326, 190, 20}, ghLoginUserRedEnvelopesDC);
  int size = 20, line = 0;
  for (const LoginUserDetailRecord& detail : sheet.page.details) {
    const std::string text = DetailText(detail.type, detail.value);
    if (detail.type == kRedPackets) {
      size = 16;
      sheet.canvas.WriteCentred(kMiddle, 329, text, Style(size));
    } else if (!text.empty()) {
      // The line advances only when a text is written, so a skipped detail leaves no gap. The
      // returned end of the text places the arrows.
      const int end = sheet.canvas.Write(101, 27 + kPitch * line++, text, Style(size));
      // Compares addresses, not values: the arrows go only with the first record, and only if that
      // record is one of the line texts.
      if (&detail == &sheet.page.details.front()) LayAt(sheet.to, end + 5, 11, WebPicture(kArrowsIcon));
    }
  }
  sheet.Button(kCheckOut, kCheckOutButton, 261);
}

// The group keeps the commands of the two song panels apart, though both use the same rows and
// icon.
void DrawSongs(const Sheet& sheet, const std::vector<CloudSongRecord>& songs, uint32_t group) {
  for (int row = 0; row < RowsOf(songs); ++row) {
    const CloudSongRecord& song = songs[size_t(row)];
    const int font = SongFont(uint8_t(song.mediaType), 2), y = kRowsTop + kRowPitch * row;
    // Fonts 3 to 5 give 1 when divided by 3 and are written at size 23, all others at 20.
    const TextStyle style = {font, font / 3 == 1 ? 23 : 20, ColourOf(song)};
    sheet.NameBefore(kInsertX, kLeft, y, gbk::Field(song.szSongName), style);
    // The second preferred song, row 1, gets 0x7D030000 + 2 * 16 + 1 = 0x7D030021. The caller must
    // pass this same value as pressed for the icon to look pressed.
    sheet.Button(RowCommand(group, row) + kOnIcon, kInsertIcon, kInsertX, y - 5);
  }
}

void DrawPreferred(const Sheet& sheet) {
  sheet.Title("我爱唱的歌曲");
  DrawSongs(sheet, sheet.page.preferred, kPreferredRows);
  sheet.Button(kMorePreferred, kMorePinkButton, kLeft);
}

void DrawWouldLike(const Sheet& sheet) {
  sheet.Title("猜你喜欢");
  DrawSongs(sheet, sheet.page.wouldLike, kWouldLikeRows);
  sheet.Button(kMoreWouldLike, kMorePurpleButton, kLeft);
}

void DrawOthers(const Sheet& sheet) {
  sheet.Title("这些歌他们也唱");
  for (int row = 0; row < RowsOf(sheet.page.others); ++row) {
    const int y = kRowsTop + kRowPitch * row;
    const std::string_view name = gbk::Field(sheet.page.others[size_t(row)].UserName);
    sheet.NameBefore(kFlashX, 85, y, name, Style(20));
    LayAt(sheet.to, kLeft, y - 1, WebPicture(kWeChatIcon));
    sheet.Button(RowCommand(kOtherRows, row) + kOnIcon, kFlashIcon, kFlashX, y - 12);
  }
}

void DrawFood(const Sheet& sheet) {
  sheet.Title("你爱吃的");
  for (int row = 0; row < RowsOf(sheet.page.food); ++row) {
    const std::string_view name = gbk::Field(sheet.page.food[size_t(row)].name);
    sheet.canvas.Write(kLeft, kRowsTop + kRowPitch * row, sheet.canvas.Limited(name, Style(20), 30),
                       Style(20));
  }
  sheet.Button(kOrderFood, kFoodButton, kLeft);
}

// PaintPanel indexes this by panel number, so the order must be that of the Panel enum. A panel
// added there without a painter here would leave a null pointer at the end.
constexpr void (*kPainters[kPanels])(const Sheet&) = {DrawBasics,    DrawDetails, DrawPreferred,
                                                      DrawWouldLike, DrawOthers,  DrawFood};

}  // namespace

// The requests run one after another in the caller's thread, so this lasts as long as all five
// together. The user is copied into the page.
LoginUserPageRecord AskAbout(const LoginUserNode& user) {
  const UserKey key = KeyOf(user.UserLogin);
  // The values fill the record by position. Preferred and wouldLike have the same type, so
  // exchanging their two requests would compile and show each list under the other's title.
  LoginUserPageRecord page = {
      user,
      AskCloud<LoginUserDetailRecord>(RequestAbout("GetLoginUserInfo", key) + " Roomip:" + m_szMyIP),
      AskCloud<CloudSongRecord>(RequestAbout("GetLonginUserPreferSong", key)),
      AskCloud<CloudSongRecord>(RequestAbout("GetLoginUserWouldLikeSong", key)),
      AskCloud<LoginUserInfo>(RequestAbout("GetUserNameLikeTheSameSong", key)),
      AskCloud<LikeFoodRecord>(RequestAbout("GetLoginUserPreferFood", key))};
  DebugLog("ui/user_panels", __LINE__, "%zu details, %zu and %zu songs, %zu users, %zu dishes\n",
           page.details.size(), page.preferred.size(), page.wouldLike.size(), page.others.size(),
           page.food.size());
  return page;
}

// The panel must be 0 to 5: it selects the painter and the slot, 352 to 357.
void PaintPanel(int panel, const LoginUserPageRecord& page, uint32_t pressed) {
  const int width = WidthOfPanel(panel);
  const MemoryDC picture(CreateCompatibleDCEx(nullptr, width, kPanelsHeight));
  // Without a context nothing is uploaded, and this call leaves the slot as it was.
  if (!picture) return;
  Canvas canvas(picture.get());
  kPainters[panel]({picture.get(), canvas, page, pressed});
  // Laid after the painter has finished, so that the dividing line lies on top, flush with the
  // right edge.
  LayAt(picture.get(), width - WidthOf(ghLoginUserMidLineDC), 25, ghLoginUserMidLineDC);
  GFX3D_Image_Update(gh3DImage[kFirstPanelSlot + panel], picture.get(), 0, 0, width, kPanelsHeight);
}

}  // namespace ktv::users
