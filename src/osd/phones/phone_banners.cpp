// Banners that phones put over the video: a comment in a speech bubble, a ranking on a board, a gift, and a
// user's picture sequence. They are drawn for a screen of 1,920 x 1,080 and share one slot.

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/net/servers.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_texts.h"
#include "osd/shared_pictures.h"
#include "widget/krdc.h"
#include "widget/text_line.h"

namespace ktv {

namespace {

constexpr char kLog[] = "osd/osd";
constexpr int kSlotHeight = 800;
constexpr int kWordsWidth = 1800, kWordsHeight = 469;  // what a banner writes its words on
constexpr int kStayMs = 5000;

// False: there is such a file, but it holds no picture.
bool LoadSide(const std::string& pathOrUrl, MemoryDC& side) {
  PicturePtr image(KRImageCreate());
  // A picture that can't be loaded is no error: side stays null and the banner goes on without it.
  if (!KRImageLoadSync(image.get(), pathOrUrl.c_str())) return true;
  side = OsdPictureOf(*image);
  return side != nullptr;
}

MemoryDC SharedPicture(const KRImage* image) { return image ? OsdPictureOf(*image) : nullptr; }

// The slot while a banner moves in it.
class Stage {
 public:
  // Waits first, then takes the slot from whatever is in it and sets it up anew. Drawing on the
  // stage counts from x and y, not from the corner of the screen.
  Stage(Worker& self, int x, int y, int width, int height) : self_(self) {
    WaitForScore();
    KROsd_ReleaseOsdNode(OSDNODE_USERMSG);
    KROsd_InitOsdNode(OSDNODE_USERMSG, x, y, width, height, 1);
  }
  // Empties the slot on each way out of a banner, also when its animation was broken off.
  ~Stage() { KROsd_ReleaseOsdNode(OSDNODE_USERMSG); }

  // Draws the steps 1 to `last`, as many between two pictures as the time wants.
  template <typename Draw>
  void Play(int last, int stepMs, Draw draw) {
    // The step follows the clock, not the number of drawings: with 8 ms a step, a drawing 20 ms
    // after the start shows step 20 / 8 + 1 = 3. Slow drawing skips steps but still ends on
    // `last`, unless the running flag, the worker or a missing drawing context breaks it off.
    const int64_t start = MonotonicMs();
    for (int step = 0; step < last && gCaiCaiIsRuning && KROsd_WaitForPass(self_);) {
      step = int(std::min<int64_t>((MonotonicMs() - start) / stepMs + 1, last));
      OsdDrawing drawing(OSDNODE_USERMSG);
      if (!drawing) return;
      const KMRect all = WholeOf(drawing.Context());
      // Each step is drawn from nothing, so `draw` must lay everything that is to stay visible.
      OsdClearBox(drawing.Context(), 0, 0, all.w, all.h);
      draw(drawing.Context(), step);
      gOsdNode[OSDNODE_USERMSG].shown = 1;
    }
  }
  template <typename Draw>
  void Show(Draw draw) {
    Play(1, 1, [&](HDC hdc, int) { draw(hdc); });
  }
  void Stay(int milliseconds) { WaitWhile(self_, gCaiCaiIsRuning, milliseconds); }

 private:
  // A result or a ranking goes in some seconds. While the next song is paused it stays.
  void WaitForScore() {
    // Looks every 50 ms and goes on after about 7 seconds, even if the result is still shown.
    constexpr int kMostWait = 7000;
    const int64_t end = MonotonicMs() + kMostWait;
    while (gOsdNode[OSDNODE_SCORERESULT].shown && gCaiCaiIsRuning && MonotonicMs() < end && self_.Wait(50)) {
    }
  }

  Worker& self_;
};

constexpr int kStepMs = 8;

// ---- A comment

// The items side by side, up to `right`; where a tab stands among them, a piece that is one begins a new
// line.
MemoryDC CommentWords(const PhoneItems& words, int left, int right) {
  constexpr int kLine = 90, kGap = 38;
  MemoryDC picture = NewOsdPicture(kWordsWidth, kWordsHeight);
  int advance = 0, line = 0;
  for (const std::string& item : words.items) {
    if (IsLineBreak(item)) {
      advance = 0;
      line += kLine;
      continue;
    }
    const auto styled = ReadStyledWords(item);
    // Unreadable items and sizes outside 1 to 469 are left out and take no room in the line.
    if (!styled || styled->size <= 0 || styled->size > kWordsHeight) continue;
    const OsdTextStyle style = {.size = styled->size, .colour = styled->colour};
    // Without tabs the one line is centred in the height of two: size 40 gives (180 - 40) / 2 =
    // 70. With tabs each line has its own 90, and the words begin (90 - 40) / 2 = 25 below its
    // top.
    const int y = words.tabs == 0 ? (2 * kLine - styled->size) / 2 : (kLine - styled->size) / 2 + line;
    const int x = left + advance;
    DrawOsdText(picture.get(), x, std::max(y, 0), ShortenOsdText(styled->words, style, right - x), style);
    advance += OsdTextWidth(styled->words, style) + kGap;
  }
  return picture;
}

void SlideComment(Worker& self, HDC sender, HDC bubble, int startX, int startY) {
  constexpr int kSenderX = 40, kSenderStep = 10, kBubbleX = 120, kBubbleY = 448, kBubbleStep = 15;
  const int senderWidth = sender ? WholeOf(sender).w : 0, bubbleWidth = bubble ? WholeOf(bubble).w : 0;
  Stage stage(self, 0, startY, 1920, kSlotHeight - startY);
  // The sender comes in from the left edge until its x is 40. The extra step makes up for the
  // rounding: with a width of 205, 24 steps end at 35, and the 25th is held at 40.
  stage.Play((senderWidth + kSenderX) / kSenderStep + 1, kStepMs, [&](HDC hdc, int step) {
    LayPicture(hdc, std::min(step * kSenderStep - senderWidth, kSenderX), 0, sender);
  });
  stage.Stay(200);
  stage.Play(bubbleWidth / kBubbleStep + 1, kStepMs, [&](HDC hdc, int step) {
    // The bubble grows to the right from x 120, its right end first: at step 10 its last 150
    // columns are seen. So it seems to slide out from behind that edge.
    const int seen = std::min(step * kBubbleStep, bubbleWidth);
    if (bubble) {
      const int height = WholeOf(bubble).h;
      // kBubbleY is a place on the screen, while the stage begins at startY, so startY is taken
      // off.
      LayPicture(hdc, {kBubbleX, kBubbleY - startY, seen, height}, bubble,
                 {bubbleWidth - seen, 0, seen, height});
    }
    LayPicture(hdc, startX, 0, sender);
  });
  stage.Stay(kStayMs);
}

}  // namespace

void KROsdDisplayCommentsMsg(Worker& self, const CommentText& comment) {
  constexpr int kWordsX = 165, kBubbleTextX = 100, kBubbleEnd = 20;
  int x = 0, y = 0;
  // The stage will be 800 - y high, so y must be 1 to 799.
  if (sscanf(comment.point.c_str(), "%d,%d", &x, &y) != 2 || x == 0 || y <= 0 || y >= kSlotHeight)
    return KRDebugFunction(kLog, __LINE__,
                           "KROsdDisplayCommentsMsg USERINFO_STARTX or USERINFO_STARTY error!");
  MemoryDC sender, bubble;
  if (!LoadSide(comment.picture, sender) || !LoadSide(comment.background, bubble))
    return KRDebugFunction(kLog, __LINE__, "Error: pCaiCaiCommentsImage->mBitmap == NULL");
  const PhoneItems words = KROsdAnalysisStrMsg(comment.words);
  if (words.items.empty()) return KRDebugFunction(kLog, __LINE__, "false KROsdAnalysisStrMsg");
  // Column 165 of the written words comes to column 100 of the bubble, and they must end 20 before
  // its right edge. A bubble 1,000 wide gives 165 + 1,000 - 100 - 20 = 1,045, which lands on 100 +
  // 1,045 - 165 = 980.
  const int seen = kWordsX + WidthOf(bubble) - kBubbleTextX - kBubbleEnd;
  const MemoryDC written = CommentWords(words, WidthOf(sender) + 10, std::min(seen, kWordsWidth));
  // Written into the bubble itself, so that the words slide with it; without a bubble no words are
  // shown.
  if (bubble && written) {
    const int width = WidthOf(bubble) - kBubbleTextX, height = HeightOf(bubble);
    LayPicture(bubble.get(), {kBubbleTextX, 0, width, height}, written.get(), {kWordsX, 0, width, height});
  }
  SlideComment(self, sender.get(), bubble.get(), x, y);
}

// ---- A ranking

namespace {

constexpr int kRanks = 3, kRowHeight = 104, kRowPitch = 124, kRowsWidth = 622;

// The rows with their names, and their values at the right. A fourth name has no row.
MemoryDC RankingRows(const std::vector<std::string>& items) {
  constexpr int kNameX = 124, kValueEnd = 590, kRoom = kValueEnd - kNameX, kTextGap = 20;
  constexpr int kTextY = 28, kTextPitch = 120;
  constexpr uint32_t kFirstColour = 0xFFFFDE43, kColour = 0xFFFFF2B6;
  MemoryDC rows = NewOsdPicture(kRowsWidth, (kRanks - 1) * kRowPitch + kRowHeight);
  if (!rows) return rows;
  int y = 0;
  for (int n = 0; n < kRanks; ++n) {
    const MemoryDC row = SharedPicture(gpImageUserMsgPic[n]);
    LayPicture(rows.get(), 0, y, row.get());
    // A missing picture moves on by the same 124 as one that is 104 high, so the rows below keep
    // the places from which the ranking cuts them out.
    y += row ? HeightOf(row) + kRowPitch - kRowHeight : kRowPitch;
  }
  for (int n = 0; n < std::min(int(items.size()), kRanks); ++n) {
    // Splits at the first comma; without one the whole item is the name and the value is empty.
    const size_t comma = gbk::Find(items[n], ',');
    std::string name = items[n].substr(0, comma);
    std::string value = comma == std::string::npos ? "" : items[n].substr(comma + 1);
    const OsdTextStyle style = {.size = 44, .colour = n == 0 ? kFirstColour : kColour, .plain = true};
    const OsdTextStyle valueStyle = {.size = 42, .colour = style.colour, .plain = true};
    // The value may have what the name leaves of 466, but at least half; then the name has what
    // the value leaves. With widths of 300 and 200 the value may take max(466 - 300 - 20, 233) =
    // 233 and stays whole, and the name is cut to 466 - 220 = 246.
    value =
        ShortenOsdText(value, valueStyle, std::max(kRoom - OsdTextWidth(name, style) - kTextGap, kRoom / 2));
    const int valueWidth = OsdTextWidth(value, valueStyle);
    name = ShortenOsdText(name, style, kRoom - (valueWidth ? valueWidth + kTextGap : 0));
    DrawOsdText(rows.get(), kNameX, kTextY + n * kTextPitch, name, style);
    DrawOsdText(rows.get(), kValueEnd - valueWidth, kTextY + 4 + n * kTextPitch, value, valueStyle);
  }
  return rows;
}

}  // namespace

void KROsdDisplayRankingMsg(Worker& self, std::string_view ranking) {
  constexpr int kRight = 1900, kMargin = 20, kBoardY = 240, kBoardStep = 10, kFirstRow = 342, kRowEdge = 10,
                kRowStep = 15;
  const PhoneItems ranks = KROsdAnalysisStrMsg(ranking);
  if (ranks.items.empty() || ranks.tabs) return KRDebugFunction(kLog, __LINE__, "Display Ranking error");
  const MemoryDC board = SharedPicture(gpImageUserMsgPic[kRanks]), rows = RankingRows(ranks.items);
  // Without a board the rows have its place.
  const int width = std::clamp(WidthOf(board), kRowsWidth + 2 * kRowEdge, kRight), height = HeightOf(board);
  Stage stage(self, kRight - width, 0, width + kMargin, kSlotHeight);
  // The board comes down from above: 400 high, it takes 640 / 10 = 64 steps to y 240. If the
  // division leaves a remainder, the rows' part makes it up by laying the board at 240.
  stage.Play((height + kBoardY) / kBoardStep, kStepMs, [&](HDC hdc, int step) {
    LayPicture(hdc, 0, std::min(step * kBoardStep - height, kBoardY), board.get());
  });
  stage.Stay(500);
  // One row after another comes in from the right, its left end first. The rows before it are laid
  // whole at each step, because Play clears the stage. All three come, also those without a name.
  for (int moving = 0; moving < kRanks; ++moving) {
    stage.Stay(100);
    stage.Play((kRowsWidth + kRowStep - 1) / kRowStep, kStepMs, [&](HDC hdc, int step) {
      LayPicture(hdc, 0, kBoardY, board.get());
      for (int n = 0; n <= moving; ++n) {
        const int seen = n < moving ? kRowsWidth : std::min(step * kRowStep, kRowsWidth);
        LayPicture(hdc, {width - kRowEdge - seen, kFirstRow + n * kRowPitch, seen, kRowHeight}, rows.get(),
                   {0, n * kRowPitch, seen, kRowHeight});
      }
    });
  }
  stage.Stay(kStayMs);
}

// ---- A gift

namespace {

constexpr int kGiftWordsWidth = 470, kGiftWordsHeight = 196;

MemoryDC GiftWords(const GiftText& gift, const std::vector<std::string>& lines) {
  constexpr int kNameX = 88, kNameWidth = 260, kTextWidth = 440, kTextY = 86, kLine = 60;
  constexpr OsdTextStyle kStyle = {.size = 40, .outlined = true};
  MemoryDC words = NewOsdPicture(kGiftWordsWidth, kGiftWordsHeight);
  if (!words) return words;
  const std::string name = ShortenOsdText(gift.name, kStyle, kGiftWordsWidth);
  // Centred between 88 and 348. A wider name spreads to both sides, so that a width of 300 gives x
  // 68, but it doesn't begin left of 0.
  DrawOsdText(words.get(), std::max(kNameX + (kNameWidth - OsdTextWidth(name, kStyle)) / 2, 0), 0, name,
              kStyle);
  int x = -1, y = kTextY;
  for (const std::string& line : lines) {
    if (IsLineBreak(line)) continue;
    // The first line that isn't a tab sets x for all: it is centred in 440, and the others begin
    // at the same x below it.
    if (x < 0) x = std::max((kTextWidth - OsdTextWidth(line, kStyle)) / 2, 0);
    DrawOsdText(words.get(), x, y, ShortenOsdText(line, kStyle, kGiftWordsWidth - x), kStyle);
    y += kLine;
  }
  return words;
}

}  // namespace

void KROsdDisplayGiftMsg(Worker& self, const GiftText& gift) {
  constexpr int kZoomSteps = 20, kZoomMs = 10, kWordsX = 106, kWordsY = 187, kBlinkMs = 6000;
  const PhoneItems lines = KROsdAnalysisStrMsg(gift.words);
  if (lines.items.empty())
    return KRDebugFunction(kLog, __LINE__, "KROsdDisplayGiftMsg,KROsdAnalysisStrMsg error!");
  MemoryDC first, second;
  if (!LoadSide(gift.firstPicture, first) || !LoadSide(gift.secondPicture, second))
    return KRDebugFunction(kLog, __LINE__, "KROsdDisplayGift GetPic error!");
  const MemoryDC words = GiftWords(gift, lines.items);
  const int width = WidthOf(first), height = HeightOf(first);
  Stage stage(self, 497, 224, 1423, 576);
  // Grows around the picture's centre: 400 wide, it is 100 wide at x 150 in step 5, so its middle
  // is at 200 as at the end. The words come only after the zoom.
  stage.Play(kZoomSteps, kZoomMs, [&](HDC hdc, int step) {
    LayPicture(
        hdc,
        {width * (kZoomSteps - step) / (2 * kZoomSteps), height * (kZoomSteps - step) / (2 * kZoomSteps),
         width * step / kZoomSteps, height * step / kZoomSteps},
        first.get());
  });
  auto show = [&](const MemoryDC& picture) {
    stage.Show([&](HDC hdc) {
      LayPicture(hdc, 0, 0, picture.get());
      LayPicture(hdc, kWordsX, kWordsY, words.get());
    });
  };
  // A round takes about half a second. The time is looked at only between rounds, so the blinking
  // ends on the first picture.
  for (const int64_t end = MonotonicMs() + kBlinkMs;
       MonotonicMs() < end && gCaiCaiIsRuning && !self.Stopping();) {
    stage.Stay(200);
    show(second);
    stage.Stay(300);
    show(first);
  }
}

// ---- A user's pictures, the last one with words

namespace {

struct TextPoint {
  int x = 0, y = 0, angle = 0, characters = 0;
  uint32_t colour = 0;
};

std::optional<TextPoint> ReadPoint(const std::string& item) {
  TextPoint point;
  char colour[256] = {};
  // The colour may be missing, the four numbers may not. A negative count is refused because
  // SplitUserWords makes it unsigned, which would turn it into a huge one.
  if (sscanf(item.c_str(), "%d,%d,%d,%d,%255s", &point.x, &point.y, &point.angle, &point.characters, colour) <
          4 ||
      point.x < 0 || point.x >= 1920 || point.y < 0 || point.y >= kSlotHeight || point.characters < 0)
    return {};
  point.colour = PhoneColour(colour);
  return point;
}

}  // namespace

static size_t ColumnsOf(std::string_view character) { return character.size() == 1 ? 1 : 2; }

std::string CutToColumns(std::string_view text, size_t columns) {
  std::string kept;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view character = gbk::Next(rest);
    if (ColumnsOf(character) > columns) break;
    columns -= ColumnsOf(character);
    kept += character;
  }
  return kept;
}

// So many columns, and one more when a character would be split.
static size_t RoomFor(std::string_view text, size_t columns) {
  // With an even number of columns, only an odd count of one-column characters makes a two-column
  // one straddle the end. For a letter followed by two-byte characters and a limit of 4, the
  // places are 1, 3 and 5, so the room is 4 + 1 = 5.
  size_t singles = 0, at = 0;
  while (at < columns && !text.empty()) {
    const size_t wide = ColumnsOf(gbk::Next(text));
    singles += wide == 1;
    at += wide;
  }
  return std::min(at, columns) + singles % 2;
}

std::vector<std::string> SplitUserWords(std::string_view words, const std::vector<int>& characters) {
  constexpr size_t kFits = 16, kKept = 14;
  const bool isLong = CutToColumns(words, kFits).size() < words.size();
  if (characters.size() < 2) {
    if (!isLong) return {std::string(words)};
    return {CutToColumns(words, RoomFor(words, kKept)) + "..."};
  }
  // The count is in characters of two columns, hence the factor 2.
  const size_t firstLine = RoomFor(words, 2 * size_t(characters[0]));
  const std::string first = CutToColumns(words, firstLine);
  const std::string_view rest = words.substr(first.size());
  if (!isLong) return {first, std::string(rest)};
  // With counts of 4 and 4 and a long text of two-byte characters, the first line has 8 columns,
  // the second 14 - 8 = 6 and the dots. The inner min keeps the unsigned difference from wrapping
  // below 0.
  const size_t wanted = kKept - firstLine % 2, taken = 2 * size_t(characters[1]);
  return {first, CutToColumns(rest, RoomFor(rest, wanted - std::min(wanted, taken))) + "..."};
}

namespace {

void DrawTurned(HDC hdc, const TextPoint& point, int x, const std::string& text) {
  // UserWords measures its lines at the same size, so the two must change together.
  constexpr int kSize = 40;
  const TextFace face = {.way = TextFace::kLaidOut, .font = 1, .size = kSize, .colour = point.colour};
  TextWriter().DrawTurned(hdc, {x, point.y, 1920, 1080}, text, face, point.angle);
}

// Null: a position is no good.
MemoryDC UserWords(const UserText& user) {
  constexpr int kField = 330;  // a short text alone stands in its middle
  std::vector<std::string> items = KROsdAnalysisStrMsg(user.points).items;
  // Only the first two positions count. SplitUserWords gives one line for one position and two for
  // two, so points[n] exists for each line.
  items.resize(std::min<size_t>(items.size(), 2));
  std::vector<TextPoint> points;
  std::vector<int> characters;
  for (const std::string& item : items) {
    const auto point = ReadPoint(item);
    if (!point) return nullptr;
    points.push_back(*point);
    characters.push_back(point->characters);
  }
  MemoryDC picture = points.empty() ? nullptr : NewOsdPicture(1920, kSlotHeight);
  if (!picture) return picture;
  const std::vector<std::string> lines = SplitUserWords(user.words, characters);
  for (size_t n = 0; n < lines.size(); ++n) {
    int x = points[n].x;
    const int width = OsdTextWidth(lines[n], {.size = 40, .plain = true});
    // Only a text that stands alone and uncut is centred: 200 wide, it moves right by 65.
    if (lines.size() == 1 && lines[n] == user.words && width <= kField) x += (kField - width) / 2;
    DrawTurned(picture.get(), points[n], x, lines[n]);
  }
  return picture;
}

struct UserPicture {
  int x = 0, y = 0, delay = 0;
  MemoryDC picture;
};

// Empty: one of them can't be had.
std::vector<UserPicture> LoadUserPictures(const std::string& list) {
  constexpr size_t kLongestUrl = 255;
  std::vector<UserPicture> pictures;
  for (const std::string& item : KROsdAnalysisStrMsg(list).items) {
    UserPicture picture;
    char name[256] = {};
    if (sscanf(item.c_str(), "%d,%d,%d,%255s", &picture.x, &picture.y, &picture.delay, name) != 4) return {};
    const std::string url = CommandText("http://%s/cloudktvsong/%s", gTransfersvrip.Get().c_str(), name);
    // A URL above 255 bytes isn't loaded, and its null picture gives up the whole list, like a
    // failed download.
    if (url.size() <= kLongestUrl) picture.picture = LoadOsdPicture(url);
    if (!picture.picture) {
      KRDebugFunction(kLog, __LINE__, "KROsdDisplayUserMsg KRImageLoadSync error");
      return {};
    }
    pictures.push_back(std::move(picture));
  }
  return pictures;
}

}  // namespace

void KROsdDisplayUserMsg(Worker& self, const UserText& user) {
  SetOsdShowWord("test", kCaptionEnd, 1, -1);
  // Words and pictures are made ready before the stage is set up, so a failure leaves the slot as
  // it is, and the slot isn't empty while pictures load.
  const MemoryDC words = UserWords(user);
  if (!words) return KRDebugFunction(kLog, __LINE__, "KROsdDisplayUserMsg KROsdAnalysisStrMsg error!");
  const std::vector<UserPicture> pictures = LoadUserPictures(user.pictures);
  if (pictures.empty()) return;
  Stage stage(self, 0, 0, 1920, kSlotHeight);
  for (const UserPicture& picture : pictures) {
    stage.Show([&](HDC hdc) {
      LayPicture(hdc, picture.x, picture.y, picture.picture.get());
      if (&picture == &pictures.back()) LayPicture(hdc, 0, 0, words.get());
    });
    stage.Stay(std::max(picture.delay, 0));
  }
}

}  // namespace ktv
