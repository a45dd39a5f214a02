/*
 * Keeps the activity that the guest has chosen, asks the internet server for its texts, and draws
 * its card and details. ChooseActivity stores a copy of the record and sets the shared id, state,
 * type and name. The requests then take the id from gnActivityID, while DrawActivityDetails takes
 * the card from the copy and the name and state from the globals, so a choice has to come before
 * either. The texts arrive as lines, which callers join or hand back for drawing.
 */
#include "ui/services/activities/activity.h"

#include <algorithm>
#include <iterator>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/servers.h"
#include "ui/lists/row_page.h"
#include "ui/window/canvas.h"
#include "ui/window/dotted_text.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

SharedInt gnActivityIsDoing{0}, gnActivityType{0};
char gszActivityViewNavigation[128];

namespace {

constexpr int kLayerSlot = 301;
constexpr KRRect kLayer = {0, 80, kPanelWidth, 610};
constexpr const char* kStateWords[] = {"即将开始", "正在进行", "已经结束"};

struct [[gnu::packed]] ActivityTextLine {
  char text[80];
};
static_assert(sizeof(ActivityTextLine) == 80);

// A copy, because the card needs the picture's file name, which the globals don't hold.
ActivityRecord chosen;

// No answer and an answer without rows both give an empty vector, so a caller can't tell them
// apart.
ActivityLines AskLines(const std::string& question) {
  ActivityLines lines;
  for (const ActivityTextLine& line : Query<ActivityTextLine>(Ask::kInternet, question))
    lines.emplace_back(gbk::Field(line.text));
  return lines;
}

// Two activities may have had one file name, each for its own picture: the store knows it as "ID address".
PicturePtr FetchCard(const std::string& name) { return DownloadPicture(name.substr(name.find(' ') + 1)); }

}  // namespace

// The copy and the globals change together; setting one alone would put one activity's card beside
// another's name.
void ChooseActivity(const ActivityRecord& activity) {
  chosen = activity;
  gnActivityID = activity.id;
  gnActivityIsDoing = activity.state;
  gnActivityType = activity.type;
  gbk::Copy(gszActivityViewNavigation, gbk::Field(activity.name));
}

void BackToActivities() { SwitchView(kActivityView); }

// ---- Requests. The blanks are those that the server expects.

ActivityLines AskActivityInfo() {
  return AskLines(CommandText("GetKTVActivityInfo ActivityID:%d\r\n\r\n", int(gnActivityID)));
}

ActivityLines AskScoreRules() {
  return AskLines(CommandText("LooKUp_KTVNewActivityRule  ActivityID:%d ActivityType:%d\r\n\r\n",
                              int(gnActivityID), kScoreContest));
}

ActivityLines AskLevelRules() {
  return AskLines(CommandText("LooKUp_KTVNewActivityRule ActivityID:%d ActivityType:%d\r\n\r\n",
                              int(gnActivityID), kLevelChallenge));
}

ActivityLines AskPrizeWinners() {
  return AskLines(CommandText("GetKTVActivityPrizeInfo ActivityID:%d\r\n\r\n", int(gnActivityID)));
}

Status SubmitActivitySignUp() {
  return QueryStatus(Ask::kInternet, CommandText("SubmitActivitySignUp ActivityID:%d RoomIp:%s\r\n\r\n",
                                                 int(gnActivityID), m_szMyIP));
}

std::string Joined(std::span<const std::string> lines) {
  std::string text;
  for (const std::string& line : lines) text += line;
  return text;
}

// ---- Drawing

// The server keeps a BMP beside each picture, whose own extension has three letters or four.
std::string ActivityPictureAddress(std::string_view server, std::string_view file) {
  constexpr size_t kExtension = 4;
  if (server.empty() || file.size() <= kExtension) return {};
  // The cut takes the dot along: "a1.jpg" has its dot four from the end and loses four characters,
  // "a1.jpeg" hasn't and loses five, and both leave "a1". The length test above keeps the cut
  // within the name.
  file.remove_suffix(file[file.size() - kExtension] == '.' ? kExtension : kExtension + 1);
  return CommandText("http://%s/%s/%s.bmp", std::string(server).c_str(), "Activity",
                     std::string(file).c_str());
}

void DrawActivityCard(HDC to, KRPoint at, const ActivityRecord& activity, uint32_t page) {
  constexpr uint32_t kGrey = 0xFF808080;
  const std::string server = gTransfersvrip.Get();
  if (server.empty())
    KRDebugFunction("test/ViewActivity", __LINE__, "load Activity error gTransfersvrip = NULL");
  std::string name = ActivityPictureAddress(server, gbk::Field(activity.picture));
  // FetchCard drops this prefix again at the first blank: "12 address" becomes "address". An empty
  // name gets no id, so it still reads as no picture.
  if (!name.empty()) name = std::to_string(activity.id) + " " + name;
  const MemoryDC grey(CreateCompatibleDCEx(nullptr, kCardWidth, kCardHeight));
  if (grey) ClearArea(grey.get(), {0, 0, kCardWidth, kCardHeight}, kGrey);
  DrawPicture(to, {at.x, at.y, kCardWidth, kCardHeight}, name, {page},
              {.corners = Rounding::kLarge, .standIn = grey.get(), .fetch = FetchCard});
}

// The last of `lines` is the time and those before it are the description: of three lines, two are
// joined and the third stands below. A single line is taken as the time, with no description.
void DrawActivityDetails(const WindowRecord& view, const ActivityLines& lines) {
  constexpr uint32_t kLight = 0xffd2d2d2;
  constexpr int kNameWidth = 600, kTextWidth = 900, kLinePitch = 28, kRoomOfDots = 24;
  constexpr int kMostLines = 7;  // more would cover the page's buttons and push the time off it
  const int left = view.rcWindow.left + 340, top = view.rcWindow.top, right = left + kTextWidth;
  const int font = LanguageFont(1);
  const TextStyle name{font, 24, kLight, true}, heading{font, 20, kLight, true}, text{font, 16, kLight};
  DrawActivityCard(ghScrWithOutBGMemDC, {40, 200}, chosen, view.dwModuleID);

  Canvas canvas(ghScrWithOutBGMemDC);
  const int end =
      canvas.Write(left, top + 120, canvas.Fit(gszActivityViewNavigation, name, kNameWidth), name, right);
  // A negative state turns into a huge size_t, so this one comparison keeps out values on both
  // sides of the table.
  if (const size_t state = size_t(int(gnActivityIsDoing)); state < std::size(kStateWords))
    canvas.Write(end + 20, top + 130, kStateWords[state], {font, 16}, right);

  canvas.Write(left, top + 220, "活动简介：", heading, right);
  const std::string description = lines.empty() ? "" : Joined(std::span(lines).first(lines.size() - 1));
  int y = top + 260;
  std::string_view rest = description;
  // y moves on with each row written, so the time follows a short text closely. After seven rows y
  // is top + 456, which puts the heading at top + 486 and the time at top + 516.
  for (int n = 1; n <= kMostLines && !rest.empty(); ++n, y += kLinePitch) {
    const std::string_view line = canvas.Fit(rest, text, kTextWidth);
    // Dots appear on the seventh row if text is left over; that row is cut to 876 pixels, which
    // keeps 24 for them.
    const bool isCut = n == kMostLines && line.size() < rest.size();
    canvas.Write(left, y, isCut ? CutWithDots(canvas, rest, text, kTextWidth - kRoomOfDots, "...") : line,
                 text);
    // At least one byte goes, even if nothing fitted, so that the next row doesn't start at the
    // same place.
    rest.remove_prefix(std::max<size_t>(line.size(), 1));
  }
  canvas.Write(left, y + 30, "活动时间：", heading, right);
  if (!lines.empty()) canvas.Write(left, y + 60, lines.back(), text, right);
}

void UploadLayer() { UploadPart(kLayerSlot, kLayer); }

// Moves the picture that UploadLayer last stored; changes drawn since then don't show until it's
// uploaded again.
void PutLayer(float shift, float opacity, float depth) {
  PutObject(kLayerSlot, kLayer.left + shift, kLayer.top, opacity, depth);
}

}  // namespace ktv
