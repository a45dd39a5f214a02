#include "ui/services/live/match_panels.h"

#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "ui/lists/picture_store.h"
#include "ui/services/live/live.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/live_sport";
constexpr uint32_t kText = 0xFFC5C5C5, kTitle = 0xFF00C0E3, kRelayedText = 0xFF00C0FF;
constexpr int kGlow = 17;  // around a picture and a row

struct Column {
  const char* header;
  int left, width;
};
constexpr Column kColumns[] = {{"日期/编号", 43, 104},   {"赛事", 148, 90}, {"开赛时间", 238, 104},
                               {"主队VS客队", 344, 137}, {"让球", 482, 71}, {"胜", 554, 72},
                               {"平", 627, 73},          {"负", 701, 70}};
struct Band {
  int top, height;
};
constexpr Band kHeaders = {172, 55}, kWholeCell = {229, 100}, kUpperCell = {229, 52}, kLowerCell = {282, 47};

const PicDcInfo& Skin(SportPicture picture) { return gNetSportEventLive_Pic[picture]; }
void Lay(HDC to, KRPoint place, SportPicture picture) { LayAt(to, place.x, place.y, Skin(picture).hDC); }

void DrawDots(HDC to, int count, int chosen) {
  constexpr int kMiddle = 406, kTop = 424, kGap = 10;
  const int pitch = Skin(kSportDot).nWidth + kGap, left = kMiddle - (count * pitch - kGap) / 2;
  for (int n = 0; n < count; ++n) Lay(to, {left + n * pitch, kTop}, kSportDot);
  Lay(to, {left + chosen * pitch, kTop}, kSportChosenDot);
}

void WriteCell(Canvas& canvas, const Column& column, Band band, std::string_view text,
               const TextStyle& style) {
  canvas.WriteCentred(column.left + column.width / 2, band.top + (band.height - style.size) / 2, text, style);
}

void WriteTeams(Canvas& canvas, const Column& column, const std::string& teams, const TextStyle& style) {
  constexpr size_t kLongestOnOneLine = 10;
  constexpr int kFirstLine = 22, kPitch = 21;
  const auto [home, away] = TwoValues(teams);
  if (teams.size() <= kLongestOnOneLine)
    return WriteCell(canvas, column, kWholeCell, home + "VS" + away, style);
  int top = kWholeCell.top + kFirstLine;
  for (const std::string& line : {home, std::string("VS"), away}) {
    WriteCell(canvas, column, {top, style.size}, line, style);
    top += kPitch;
  }
}

void WriteCells(Canvas& canvas, const NetSportEventLiveInfo& match, const TextStyle& style) {
  const Column* column = kColumns;
  for (const std::string* text : {&match.live_day, &match.live_match, &match.live_time})
    WriteCell(canvas, *column++, kWholeCell, *text, style);
  WriteTeams(canvas, *column++, match.live_team, style);
  for (const std::string* text : {&match.live_ball, &match.live_win, &match.live_equal, &match.live_loss}) {
    const auto [first, second] = TwoValues(*text);
    WriteCell(canvas, *column, kUpperCell, first, style);
    WriteCell(canvas, *column++, kLowerCell, second, style);
  }
}

void WriteInformation(Canvas& canvas, std::string_view text, const TextStyle& style) {
  constexpr int kLeft = 40, kWidth = 732, kLastWidth = 378, kTop = 398, kLastTop = 482, kPitch = 28;
  for (int y = kTop; y < kLastTop; y += kPitch) {
    const std::string_view line = canvas.Fit(text, style, kWidth);
    canvas.Write(kLeft, y, line, style);
    text.remove_prefix(line.size());
  }
  canvas.Write(kLeft, kLastTop, canvas.Shortened(text, style, kLastWidth), style);
}

}  // namespace

void DrawMatchRow(HDC to, const NetSportEventLiveInfo& match, int item, MatchState state) {
  constexpr int kLeft = 31, kWidth = 330, kBeforeFlag = 40;
  const bool isRelayed = state == MatchState::kRelayed;
  const SportPicture ground = state == MatchState::kChosen ? kChosenRow : kPlainRow;
  const int inset = ground == kPlainRow ? kGlow : 0, middle = inset + Skin(ground).nHeight / 2;
  const TextStyle style = {
      .font = 1, .size = 18, .colour = isRelayed ? kRelayedText : kText, .laidOut = true};
  Lay(to, {inset, inset}, ground);
  Canvas canvas(to);
  const std::string title = CommandText("%d. %s", item + 1, match.live_name.c_str());
  const int end = canvas.Write(kLeft, middle - style.size / 2, canvas.Shortened(title, style, kWidth), style);
  if (isRelayed) Lay(to, {end + kBeforeFlag, middle - Skin(kPlayingFlag).nHeight / 2}, kPlayingFlag);
}

void DrawMatchPicture(HDC to, const NetSportEventLiveInfo& match, int picture) {
  constexpr KRPoint kFrame = {25, 112};
  const int count = int(match.live_pic.size());
  const KMRect place = {kFrame.x + kGlow, kFrame.y + kGlow, Skin(kOuterGlow).nWidth - 2 * kGlow,
                        Skin(kOuterGlow).nHeight - 2 * kGlow};
  Lay(to, kFrame, kOuterGlow);
  if (count == 0 || DrawPicture(to, place, SportAddress(match.live_pic[size_t(picture)]), {kLiveSportPage}) ==
                        PictureState::kMissing)
    KRDebugFunction(kLog, __LINE__, "pCurPic == NULL ,loadpic error !!");
  Lay(to, {place.x, 409}, kCaptionStrip);
  Canvas canvas(to);
  const TextStyle name = {.size = 22, .laidOut = true}, description = {.size = 16};
  canvas.Write(56, 420, canvas.Fit(match.live_name, name, 300), name);
  canvas.Write(56, 456, canvas.Shortened(match.live_desc, description, 690), description);
  if (count < 2) return KRDebugFunction(kLog, __LINE__, "此频道只有一张图");
  Lay(to, kLeftArrowPlace, kLeftArrow);
  Lay(to, kRightArrowPlace, kRightArrow);
  DrawDots(to, count, picture);
}

void DrawMatchTable(HDC to, const NetSportEventLiveInfo& match) {
  constexpr int kRight = 793, kBeforeSubname = 42;
  const int font = LanguageFont(1);
  const TextStyle title = {font, 22, kTitle, true}, text = {font, 16, kText};
  Canvas canvas(to);
  const int subname = canvas.Write(40, 126, "本场竞彩", title) + kBeforeSubname;
  canvas.Write(subname, 126, canvas.Fit(match.live_subname, title, kRight - subname), title);
  Lay(to, {31, 162}, kTableFrame);
  for (const Column& column : kColumns)
    WriteCell(canvas, column, kHeaders, column.header, {font, 18, kText, true});
  WriteCells(canvas, match, text);
  canvas.Write(40, 355, "本场资讯", {font, 24, kTitle, true});
  WriteInformation(canvas, match.live_information, text);
}

}  // namespace ktv
