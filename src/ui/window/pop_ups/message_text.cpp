// The text of a message box: up to seven lines, beside a mark for a failure or a success.

#include <algorithm>
#include <string>
#include <vector>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/records.h"
#include "ktv/users.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/ride_notice.h"
#include "ui/window/window.h"
#include "widget/font.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr uint32_t kFailureMark = 0x60200000, kSuccessMark = 0x60200001;
constexpr uint32_t kOrange = 0xFFFF6700, kGreen = 0xFF88FA00, kBlue = 0xFF00C8FF, kWhite = 0xFFFFFFFF;
// 50 bytes are 25 two-byte characters, by WidthOf 500 pixels at size 20: about the width of the
// body.
constexpr size_t kMostLines = 7, kLongestLine = 50;            // bytes
constexpr int kBodyLeft = 82, kBodyTop = 90, kBodyRight = 90;  // insets of the box

// ---- Lines

// Several messages end with a line feed. A face shows the empty frame of a missing character for it.
std::string_view WithoutLineEnd(std::string_view text) {
  while (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

using Lines = std::vector<std::string>;

// Each tab ends a line, and what exceeds 50 bytes or seven lines is lost. Two tabs in a row leave
// an empty line between, while a tab at the very end adds none: "A\t\tB" gives three lines, "A\t"
// one.
Lines SplitAtTabs(std::string_view text) {
  Lines lines;
  while (!text.empty() && lines.size() < kMostLines) {
    const size_t end = gbk::Find(text, '\t');
    lines.emplace_back(gbk::Cut(text.substr(0, end), kLongestLine));
    text = end == text.npos ? std::string_view() : text.substr(end + 1);
  }
  return lines;
}

Lines Wrap(Canvas& canvas, std::string_view text, const TextStyle& style, int width, size_t most) {
  Lines lines;
  while (!text.empty() && lines.size() < most) {
    std::string_view line = canvas.Fit(text, style, width);
    // When not even one character fits, the first is taken all the same. An empty line would never
    // shorten the text, and the loop would not end.
    if (line.empty()) line = text.substr(0, gbk::LengthAt(text, 0));
    lines.emplace_back(line);
    text.remove_prefix(line.size());
  }
  return lines;
}

// Tabs in the text decide its lines; only text without them is wrapped to the box. `most` also
// tells where the text stands: kMostLines means the whole body, anything less the part below a
// title.
Lines SplitOrWrap(Canvas& canvas, std::string_view text, const TextStyle& style, const WindowRecord& box,
                  size_t most) {
  if (gbk::Find(text, '\t') != text.npos) return SplitAtTabs(text);
  // One character's width stays free on either side. For the box of 671 pixels and size 20 that is
  // 671 - 82 - 90 - 40 = 459, or 22 full characters a line.
  const int width = box.Width() - kBodyLeft - kBodyRight - 2 * style.size;
  Lines lines = Wrap(canvas, text, style, width, most);
  constexpr int kCross = 68;
  const bool reachesCross = lines.size() > 2 && most == kMostLines;  // below a title the text lies deeper
  // From three lines on, the text is wrapped afresh and 68 pixels narrower, 391 instead of 459,
  // which may add lines.
  return reachesCross ? Wrap(canvas, text, style, width - kCross, most) : lines;
}

// A two-byte character is as wide as the font is high, a single byte half of that.
int WidthOf(const std::string& line, int size) { return int(line.size()) * size / 2; }

// ---- Places

constexpr int kBandWidth = 499, kBandHeight = 160;
constexpr int kTextMiddle = 415;  // right of the mark

// Many lines move together, so that all of them stay in the box.
int PitchOf(const Lines& lines, int size, int height) {
  // In a height of 160 and at size 20, up to five lines keep the pitch of 30; six get 26 and seven
  // 22. The 1 guards the division when there are no lines.
  return std::min(size + 10, height / std::max(int(lines.size()), 1));
}

// Centred in the whole body.
void DrawInBand(Canvas& canvas, const WindowRecord& box, const Lines& lines, const TextStyle& style, int top,
                int height) {
  const int pitch = PitchOf(lines, style.size, height);
  // Two lines of size 20 in the whole body: (160 - 2 * 30) / 2 = 50, so they begin 140 below the
  // box's top.
  int y = box.rcWindow.top + top + (height - int(lines.size()) * pitch) / 2;
  for (const std::string& line : lines) {
    canvas.Write(box.rcWindow.left + kBodyLeft + (kBandWidth - WidthOf(line, style.size)) / 2, y, line, style,
                 box.rcWindow.right - kBodyRight + style.size);
    y += pitch;
  }
}

// Beside the mark: each line centred, or all of them flush left with the longest. Long lines take its place.
struct BesideMark {
  // References: the layout must not outlive the box and the lines it was made from.
  const WindowRecord& box;
  const Lines& lines;
  bool flush;
  int size;

  int Longest() const {
    int width = 0;
    for (const std::string& line : lines) width = std::max(width, WidthOf(line, size));
    return width;
  }
  // Right limit for the text, counted from the box's left edge: 671 - 90 - 20 = 561.
  int MostRight() const { return box.Width() - kBodyRight - size; }
  bool LeavesMark() const {
    constexpr int kMarkRight = 190;
    // The longest line decides for all. At size 20, 37 bytes take 370 pixels and begin at 191, so
    // the mark stays; 38 bytes would begin at 181, and it goes.
    return MostRight() - Longest() >= kMarkRight;
  }
  int LeftOf(const std::string& line) const {
    const int width = flush ? Longest() : WidthOf(line, size);
    // Centred on kTextMiddle unless that passes the right limit: a width of 200 begins at 315, but
    // 370 at 561 - 370 = 191 instead of 230. Without the mark the line is centred in the body.
    const int left = LeavesMark() ? std::min(kTextMiddle - width / 2, MostRight() - width)
                                  : kBodyLeft + (kBandWidth - width) / 2;
    // A line wider than the body would begin left of it: 520 pixels give 72, which becomes 82.
    return box.rcWindow.left + std::max(left, kBodyLeft);
  }
  void Draw(Canvas& canvas, const TextStyle& style) const {
    constexpr int kHeight = 170, kRaised = 4;
    const int pitch = PitchOf(lines, size, kBandHeight);
    // A single line begins at 90 + (170 - 30) / 2 - 4 = 156 below the box's top.
    int y = box.rcWindow.top + kBodyTop + (kHeight - int(lines.size()) * pitch) / 2 - kRaised;
    for (const std::string& line : lines) {
      canvas.Write(LeftOf(line), y, line, style, box.rcWindow.right);
      y += pitch;
    }
  }
};

// ---- Special texts

void DrawAppCode(HDC to, Canvas& canvas, const WindowRecord& box) {
  constexpr int kSize = 132;
  const int left = box.rcWindow.left, top = box.rcWindow.top;
  const int slot = KRInitSoftwareQRCodeImageToDC("移动悦唱屋");
  // Without the code its caption is left out too, and the box stays empty.
  if (slot < 0) return KRDebugFunction("ui/message_text", __LINE__, "移动悦唱屋 DC NO FOUND");
  {
    // Held only while the shared picture is read; the block ends before the text is written.
    LockGuard codes(gLoadQRCodeLock);
    const CodePicture& code = gQRCodeDcInfo_st[slot].pictures[0];
    KRBitBltEx(to, left + 76, top + 76, kSize, kSize, 49, code.dc.get(), 0, 0, code.width, code.height,
               ghScrMemDC2, left + 76, top + 76, kSize, kSize, 0, 0);
  }
  const TextStyle style = {.font = LanguageFont(2), .size = 20, .colour = kWhite, .laidOut = true};
  canvas.Write(left + 236, top + 122, "扫描此二维码下载移动悦唱屋后", style, box.rcWindow.right);
  canvas.Write(left + 236, top + 148, "才可以进行歌曲上传", style, box.rcWindow.right);
}

void DrawUploadQuestion(Canvas& canvas, const WindowRecord& box) {
  constexpr size_t kLongestName = 30, kExtension = 4;
  // No open page means an empty list, which the test of `chosen` below then catches.
  auto recordings =
      gpCurClientView ? gpCurClientView->Records<RecordingRecord>() : std::span<const RecordingRecord>();
  // A negative index becomes a huge one here, so a single comparison covers both ends.
  const size_t chosen = size_t(gnKSongDataIndex.load());
  const int left = box.rcWindow.left + 65, top = box.rcWindow.top, right = box.rcWindow.left + 448;
  TextStyle style = {
      .font = LanguageFont(2), .size = 20, .colour = ColorID2RGB(1) | 0xFF000000, .laidOut = true};
  const std::string user = "K友:" + CurrentKUser().nickname;
  canvas.Write(left, top + 64, gbk::Cut(user, kLongestName), style, right);
  canvas.Write(left, top + 102, "上传:", style, right);
  // The user and the label stay without a file name.
  if (chosen >= recordings.size()) return;
  std::string_view name = gbk::Field(recordings[chosen].szFileName);
  // Takes off the last four bytes, the length of a point and three letters; a shorter name becomes
  // empty rather than wrapping below zero.
  name = gbk::Cut(name, name.size() - std::min(name.size(), kExtension));
  // The upper four bits choose the font: 1 gives 5. They can reach 15, hence the cap at the last
  // index.
  style.font = std::min((recordings[chosen].btLanguage >> 4) * 3 + 2, kFontIndexCount - 1);
  canvas.Write(left + 50, top + 102, gbk::Cut(name, kLongestName), style, right);
}

void DrawTitled(Canvas& canvas, const WindowRecord& box, std::string_view title, std::string_view body) {
  const TextStyle titleStyle = {.font = LanguageFont(2), .size = 20, .colour = kOrange};
  const TextStyle bodyStyle = {.font = LanguageFont(2), .size = 18, .colour = kBlue};
  canvas.Write(
      box.rcWindow.left + kBodyLeft + (kBandWidth - WidthOf(std::string(title), titleStyle.size)) / 2,
      box.rcWindow.top + 110, title, titleStyle, box.rcWindow.right - kBodyRight);
  // The body has 100 pixels from 140 down. Three wrapped lines of size 18 have a pitch of 28 and
  // begin at 140 + (100 - 84) / 2 = 148.
  DrawInBand(canvas, box, SplitOrWrap(canvas, body, bodyStyle, box, 3), bodyStyle, 140, 100);
}

// Begins with every hotspot live and normal, because a box that is refilled may have hidden the
// other mark before. Then the mark that doesn't fit the kind goes, or both when the text needs
// their place; a notice fits neither.
void ShowMarks(WindowRecord& box, int kind, bool withMark) {
  for (Hotspot& button : box.Hotspots()) {
    button.wFlags |= kLive;
    button.wState = kNormal;
    const bool isOther = (button.dwID == kFailureMark && kind != kFailure) ||
                         (button.dwID == kSuccessMark && kind != kSuccess);
    const bool isMark = button.dwID == kFailureMark || button.dwID == kSuccessMark;
    if (isOther || (isMark && !withMark)) button.wFlags &= uint16_t(~kLive);
  }
}

}  // namespace

// Draws box and text into the window's content context; showing them is left to the caller. The
// order of the cases matters: the upload question and the ride notice are known by their record,
// so they come before the tests of text and kind.
int MsgBoxTopMenuDrawWindow(WindowRecord& box, int kind) {
  const bool isSecondary = gpCurSecondaryTopMenu == &box;
  HDC to = ContentOf(box);
  Canvas canvas(to);
  // Must run before any text is written, since it clears the whole context.
  auto drawBox = [&](bool withMark = true) {
    ShowMarks(box, kind, withMark);
    ClearArea(to, {0, 0, 1280, 720});
    ShowTopModuleHotspot(to, box);
  };

  const std::string_view text = WithoutLineEnd(gbk::Field(box.czNavigation));
  const TextStyle style = {.font = LanguageFont(2),
                           .size = 20,
                           .colour = kind == kSuccess ? kGreen : kOrange,
                           .laidOut = kind < kNotice};
  const size_t tab = gbk::Find(text, '\t');
  const bool hasMark = kind == kFailure || kind == kSuccess;

  if (box.dwModuleID == kUploadQuestionPopUp) {
    drawBox();
    DrawUploadQuestion(canvas, box);
  } else if (IsRideNotice(box)) {
    drawBox();
    DrawRideNotice(to, canvas, box);
  } else if (isSecondary && text.starts_with(kAppCodeText)) {
    drawBox();
    DrawAppCode(to, canvas, box);
  } else if (!isSecondary && kind == kTitled && tab != text.npos) {
    drawBox();
    // Only the first tab parts title and body; later ones divide the body into lines.
    DrawTitled(canvas, box, text.substr(0, tab), text.substr(tab + 1));
  } else if (hasMark || (isSecondary && kind != kPrompt)) {
    // Lines come before the box here: their width decides whether the mark is drawn at all.
    // Secondary boxes without a mark, such as notices, take the same layout.
    const Lines lines = SplitOrWrap(canvas, text, style, box, kMostLines);
    // Flush left over the page, each line centred by itself in a secondary box.
    const BesideMark layout = {box, lines, !isSecondary, style.size};
    drawBox(layout.LeavesMark());
    layout.Draw(canvas, style);
  } else {
    drawBox();
    // What remains has no mark: prompts, and over the page also notices and titled texts without a
    // tab.
    DrawInBand(canvas, box, SplitOrWrap(canvas, text, style, box, kMostLines), style, kBodyTop, kBandHeight);
  }
  return 1;
}

}  // namespace ktv
