#include "osd/caption.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/event.h"
#include "device/file.h"
#include "device/worker.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/song_start.h"
#include "osd/status_pictures.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr int kStandingTime = 8000;
constexpr int kLate = 3000;        // at most, after which the change of songs is told
constexpr int kPieceWidth = 4000;  // a long text is drawn in several contexts
constexpr size_t kMostWaiting = 64;
constexpr uint32_t kDefaultColour = 0xD4F4D2;  // 0xBBGGRR

std::atomic<unsigned> gPartiesGone{0}, gPartiesCome{0};

struct ColouredText {
  SongName text;
  uint32_t colour;  // 0xAARRGGBB
};
struct Caption {
  std::vector<ColouredText> texts;
  int count = 1;
  int standingTime = 0;   // of a text that fits; 0: it always runs
  int64_t keptUntil = 0;  // until then nobody can end it
  uint32_t song = 0;      // gStartPts of the song that it belongs to; 0: it stays when the song changes
  const std::atomic<unsigned>* endsWith = &gPartiesGone;  // the next of these
  unsigned parties = *endsWith;
  bool isInterrupted = false;  // by the name of a song

  bool IsOver() const { return song ? song != gStartPts : parties != *endsWith; }
};

// ---- What waits

std::mutex gLock;
std::deque<Caption> gLines, gMessages;  // lines first
int64_t gRunningKeptUntil = 0;          // of the text that is shown
std::atomic<bool> gIsActive{false}, gEnds{false};
std::atomic<int64_t> dwOsdTickCount{0};
EventObject* const gNewText = CreateEvent();

uint32_t ColourOf(int colour) {
  constexpr int kMarks[] = {-1, 0, 200, 241, 244};  // callers say "as usual" with these
  uint32_t c = std::count(std::begin(kMarks), std::end(kMarks), colour) ? kDefaultColour : uint32_t(colour);
  return 0xFF000000 | (c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF);
}

void Put(std::deque<Caption>& queue, Caption caption, bool isFirst = false) {
  {
    std::lock_guard held(gLock);
    if (queue.size() < kMostWaiting) queue.insert(isFirst ? queue.begin() : queue.end(), std::move(caption));
  }
  dwOsdTickCount = MonotonicMs() / 1000;
  SetEvent(gNewText);
}

// Until the change to this song has been told, that ends no message which has begun after it.
std::optional<Caption> TakeNext(int64_t changeIsToldBy) {
  std::lock_guard held(gLock);
  gEnds = false;  // whoever ends a text from now on means this one
  for (auto* queue : {&gLines, &gMessages}) {
    std::erase_if(*queue, [](const Caption& caption) { return caption.IsOver(); });
    if (queue->empty()) continue;
    Caption next = std::move(queue->front());
    queue->pop_front();
    gRunningKeptUntil = next.isInterrupted ? next.keptUntil : std::max(next.keptUntil, changeIsToldBy);
    return next;
  }
  return std::nullopt;
}

// ---- The bar

KMRect gPlace{};
int BarTop() { return ByPlane(124, 104); }
int TextLeft() { return (BACK_WIDTH - WORD_WIDTH) / 2; }

class CaptionBar {
 public:
  CaptionBar();
  // How many times the text is still to run, because a song has begun meanwhile.
  int Show(Worker& self, const Caption& caption);
  bool SongHasBegun() { return std::exchange(songHasBegun_, false) || song_.HasBegun(); }

 private:
  struct Piece {
    MemoryDC picture;
    int width;
  };
  void Write(const Caption& caption);
  void Draw(int x, bool fades);
  void DrawPart(HDC bar, int x, int left, int width, int opacity);
  bool Stand(Worker& self, int milliseconds);
  bool Run(Worker& self);
  bool GoesOn(Worker& self);

  std::vector<MemoryDC> backgrounds_;  // frames of an animation
  std::vector<Piece> text_;
  int width_ = 0;
  const Caption* shown_ = nullptr;
  unsigned drawn_ = 0;
  SongStart song_;
  bool songHasBegun_ = false;
};

CaptionBar::CaptionBar() {
  for (int n = 1;; ++n) {
    const std::string path = std::string(kOsdFolder) + "caption_" + std::to_string(n) + ".bmp";
    if (!KRFileExist(path.c_str())) break;
    MemoryDC frame(CreateDCFromBitmap(path.c_str(), BACK_WIDTH, BACK_HEIGHT));
    if (!frame) break;
    backgrounds_.push_back(std::move(frame));
  }
  if (!backgrounds_.empty()) return;
  backgrounds_.push_back(NewOsdPicture(BACK_WIDTH, BACK_HEIGHT));
  FillRoundedBox(backgrounds_[0].get(), {0, 0, BACK_WIDTH, BACK_HEIGHT}, BACK_HEIGHT / 3, kOsdBoxColour);
}

void CaptionBar::Write(const Caption& caption) {
  text_.clear();
  width_ = 0;
  for (const ColouredText& part : caption.texts) {
    const OsdTextStyle style = {ByPlane(42, 24), part.colour};
    for (Words rest = part.text; !rest.text.empty();) {
      const Words fitting = FitOsdText(rest, style, kPieceWidth);
      if (fitting.text.empty()) break;
      constexpr int kBorder = 4;
      const int width = OsdTextWidth(fitting, style);
      MemoryDC picture = NewOsdPicture(width + kBorder, BACK_HEIGHT);
      if (!picture) break;
      DrawOsdText(picture.get(), 0, (BACK_HEIGHT - style.size) / 2 - style.size / 8, fitting, style);
      text_.push_back({std::move(picture), width});
      width_ += width;
      rest.text.remove_prefix(fitting.text.size());
    }
  }
}

// The text's left end at x of the text area. One that runs fades towards the area's ends.
void CaptionBar::Draw(int x, bool fades) {
  constexpr unsigned kPassesOfFrame = 8;
  OsdDrawing drawing(OSDNODE_CAPTION);
  if (!drawing) return;
  const MemoryDC& background = backgrounds_[drawn_++ / kPassesOfFrame % backgrounds_.size()];
  KROsdBitBlt(drawing.Context(), 0, 0, BACK_WIDTH, BACK_HEIGHT, background.get(), 0, 0);
  constexpr int kSteps = 10;
  const int step = fades ? ByPlane(4, 3) : 0, fade = kSteps * step;
  for (int n = 0; fades && n < kSteps; ++n) {
    const int opacity = 255 * (n + 1) / (kSteps + 1);
    DrawPart(drawing.Context(), x, n * step, step, opacity);
    DrawPart(drawing.Context(), x, WORD_WIDTH - (n + 1) * step, step, opacity);
  }
  DrawPart(drawing.Context(), x, fade, WORD_WIDTH - 2 * fade, 255);
}

// What of the text lies in a part of the text area.
void CaptionBar::DrawPart(HDC bar, int x, int left, int width, int opacity) {
  constexpr int kOver = 81;
  for (const Piece& piece : text_) {
    const int begin = std::max(x, left), end = std::min(x + WidthOf(piece.picture), left + width);
    if (end > begin) {
      const int to = TextLeft() + begin;
      KROsdBitBltEx(bar, to, 0, end - begin, BACK_HEIGHT, kOver, piece.picture.get(), begin - x, 0,
                    end - begin, BACK_HEIGHT, bar, to, 0, end - begin, BACK_HEIGHT, 0, opacity);
    }
    x += piece.width;
  }
}

bool CaptionBar::GoesOn(Worker& self) {
  songHasBegun_ = songHasBegun_ || song_.HasBegun();
  return !songHasBegun_ && !gEnds && !shown_->IsOver() && KROsd_WaitForPass(self);
}

bool CaptionBar::Stand(Worker& self, int milliseconds) {
  Draw((WORD_WIDTH - width_) / 2, false);
  for (int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end;) {
    if (!GoesOn(self)) return false;
    if (backgrounds_.size() > 1) Draw((WORD_WIDTH - width_) / 2, false);
  }
  return true;
}

// From the right edge until it has left at the other one.
bool CaptionBar::Run(Worker& self) {
  const int step = ByPlane(4, 2);
  for (int x = WORD_WIDTH; x > -width_; x -= step) {
    Draw(x, true);
    if (!GoesOn(self)) return false;
  }
  return true;
}

int CaptionBar::Show(Worker& self, const Caption& caption) {
  shown_ = &caption;
  Write(caption);
  KROsd_InitOsdNode(OSDNODE_CAPTION, gPlace.x, gPlace.y, gPlace.w, gPlace.h, 0);
  const bool stands = caption.standingTime > 0 && width_ <= WORD_WIDTH;
  Draw(stands ? (WORD_WIDTH - width_) / 2 : WORD_WIDTH, !stands);
  gOsdNode[OSDNODE_CAPTION].shown = 1;
  for (int n = 0; n < caption.count; ++n) {
    if (!(stands ? Stand(self, caption.standingTime) : Run(self)))
      return songHasBegun_ && !gEnds ? caption.count - n : 0;
  }
  return 0;
}

// ---- What plays

// A line that comes and goes with the playing song. The change to this song ends the texts before it, and may
// be told a little late.
Caption LineOfSong(std::initializer_list<SongName> texts, int milliseconds) {
  Caption line = {{}, 1, milliseconds, MonotonicMs() + kLate, gStartPts};
  for (const SongName& text : texts) line.texts.push_back({text, ColourOf(0)});
  return line;
}

void AnnounceSong() {
  uint32_t id;
  SongName song, singer;
  std::string ring;
  if (!GetPlayingMediaOsd(id, song, singer, ring) || song.text.empty()) return;
  if (!singer.text.empty()) singer.text.insert(0, "  ");
  Put(gLines, LineOfSong({{"正在播放：", Script::kChinese}, song, singer}, kStandingTime), true);
}

void RunCaptionBar(Worker& self) {
  CaptionBar bar;
  uint32_t song = gStartPts;
  int64_t changeIsToldBy = 0;
  while (!self.Stopping()) {
    if (const uint32_t before = std::exchange(song, gStartPts); before != song)
      changeIsToldBy = MonotonicMs() + kLate;
    if (bar.SongHasBegun()) AnnounceSong();
    if (std::optional<Caption> next = TakeNext(changeIsToldBy)) {
      next->count = bar.Show(self, *next);
      next->isInterrupted = true;
      if (next->count > 0) Put(gMessages, std::move(*next), true);  // it goes on behind the song's name
      continue;
    }
    if (gOsdNode[OSDNODE_CAPTION].shown) KROsd_ReleaseOsdNode(OSDNODE_CAPTION);
    WaitForSingleObject(gNewText, 500);
  }
  gIsActive = false;
  KROsd_ReleaseOsdNode(OSDNODE_CAPTION);
}

void EndRunningText() {
  std::lock_guard held(gLock);
  const int64_t now = MonotonicMs();
  std::erase_if(
      gLines, [&](const Caption& line) { return line.keptUntil < now; });  // they told of what played before
  if (gRunningKeptUntil < now) gEnds = true;
  std::erase_if(gMessages, [](const Caption& message) { return message.isInterrupted; });  // meant as well
}

}  // namespace

int SetOsdShowWord(const char* text, int kind, int count, int language, const char* suffix, int suffixColour,
                   int colour) {
  if (!gIsActive) return 0;
  if (kind == kCaptionEnd) {
    EndRunningText();
    return 0;
  }
  if (!text || !*text) return 0;
  Caption caption;
  const Script script = OsdScript(language);
  caption.texts = {{{text, script}, ColourOf(colour)}};
  if (suffix && *suffix) caption.texts.push_back({{suffix, script}, ColourOf(suffixColour)});
  caption.count = std::max(count, 1);
  caption.standingTime = kind == kCaptionPlaying ? kStandingTime : 0;
  if (kind == kCaptionForThoseGone) {
    caption.endsWith = &gPartiesCome;
    caption.parties = gPartiesCome;
  }
  Put(kind == kCaptionPlaying ? gLines : gMessages, std::move(caption));
  return 1;
}

void ShowCaptionLine(std::string_view text, int milliseconds) {
  if (!gIsActive || text.empty()) return;
  Put(gLines, LineOfSong({{text, Script::kChinese}}, milliseconds));
}

void ClearCaptions() { ++gPartiesGone; }
void ClearCaptionsForThoseGone() { ++gPartiesCome; }

void CreateOsdInfo() { gPlace = {(KROSDWIDTH - BACK_WIDTH) / 2, BarTop(), BACK_WIDTH, BACK_HEIGHT}; }
int BelowCaptionBar() { return BarTop() + BACK_HEIGHT + ByPlane(16, 8); }

void NewOsdThread() {
  if (gIsActive.exchange(true)) return;
  StartJob("caption bar", RunCaptionBar);
}

int64_t LastCaptionTime() { return dwOsdTickCount; }
bool CaptionBarRuns() { return gIsActive; }

}  // namespace ktv
