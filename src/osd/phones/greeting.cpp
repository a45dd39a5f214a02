// Greetings from phones: a large frame in the middle of the screen, with words and faces in up to two lines.

#include "osd/phones/greeting.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/worker.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_overlays.h"
#include "osd/shared_pictures.h"

namespace ktv {

namespace {

// A face's place here, and one, is the number of its picture.
constexpr const char* kFaces[] = {
    "[笑脸]", "[可爱]", "[发呆]", "[不错]", "[吃惊]", "[发怒]", "[调皮]", "[认真]", "[微笑]",
    "[怂样]", "[委屈]", "[困了]", "[憨笑]", "[坏笑]", "[顽皮]", "[不服]", "[大笑]", "[阴险]",
    "[可以]", "[真酷]", "[大哭]", "[花痴]", "[鬼脸]", "[好听]", "[赞个]", "[好啊]", "[愤怒]",
    "[天使]", "[美女]", "[冷汗]", "[吐了]", "[真棒]", "[撇嘴]", "[眼红]", "[哈欠]", "[白眼]"};
// Two brackets and two characters of two bytes each in GBK: 1 + 4 + 1. The analysis skips this
// many bytes for each face it finds.
constexpr size_t kFaceCode = 6;

constexpr KMRect kPlace = {214, 337, 1246, 434};  // on a screen of 1,920 x 1,080
// Eight faces fill a line: 8 x 116 = 928 is within 947, and a ninth would reach 1,044.
constexpr int kWordsWidth = 928, kFacesWidth = 947, kFaceAdvance = 116;
constexpr int kFaceWidth = 130, kFaceHeight = 127;
constexpr int kLineGap = 85, kMostLines = 2;
constexpr OsdTextStyle kStyle = {.size = 58};
constexpr int kShowMs = 5000;

// Held wherever the node and gGreetingEnd change, so that the two agree.
CriticalSection gGreetingMsgDCMutex = PTHREAD_MUTEX_INITIALIZER;
int64_t gGreetingEnd = 0;  // 0: none is shown

}  // namespace

int KROsdGetFaceImgIndex(std::string_view text) {
  const auto* face = std::find_if(std::begin(kFaces), std::end(kFaces),
                                  [&](const char* code) { return text.starts_with(code); });
  return face == std::end(kFaces) ? -1 : int(face - kFaces);
}

// The pieces hold views into the greeting, so its bytes must outlive the lines. There is at least
// one line, even for an empty greeting.
std::vector<GreetingLine> KROsdAnalysisGreetingMsg(std::string_view greeting) {
  std::vector<GreetingLine> lines(1);
  auto add = [&](GreetingPiece piece) {
    lines.back().width += piece.width;
    lines.back().pieces.push_back(piece);
  };
  auto addWords = [&](std::string_view words) {
    while (!words.empty()) {
      const bool isFresh = lines.back().pieces.empty();
      std::string_view fits = FitOsdWords(words, kStyle, kWordsWidth - lines.back().width).text;
      // Without this, a character wider than an empty line would open new lines without end. The
      // rest of these words is dropped.
      if (fits.empty() && isFresh) return;                       // not even alone
      // A fresh line skips this test, so a word longer than a whole line is split there and the
      // loop moves on.
      if (!isFresh && !MayBreak(words, fits.size())) fits = {};  // the word goes on into the next line, whole
      if (!fits.empty()) add({-1, fits, OsdTextWidth(fits, kStyle)});
      words.remove_prefix(fits.size());
      if (!words.empty()) lines.emplace_back();
    }
  };
  size_t begin = 0;
  for (size_t at = 0; at < greeting.size();) {
    const int face = greeting[at] == '[' ? KROsdGetFaceImgIndex(greeting.substr(at)) : -1;
    if (face < 0) {
      // Steps over whole characters, because the second byte of a GBK character can equal '['.
      at += gbk::LengthAt(greeting, at);
      continue;
    }
    addWords(greeting.substr(begin, at - begin));
    if (lines.back().width + kFaceAdvance > kFacesWidth) lines.emplace_back();
    add({face, {}, kFaceAdvance});
    begin = at += kFaceCode;
  }
  addWords(greeting.substr(begin));
  return lines;
}

namespace {

// Returns the x behind it.
int DrawLine(HDC hdc, const GreetingLine& line, int y) {
  int x = (kPlace.w - line.width) / 2;
  for (const GreetingPiece& piece : line.pieces) {
    if (piece.face < 0) {
      DrawOsdText(hdc, x, y, piece.words, kStyle);
    } else if (const KRImage* face = gpImageGreetingMsgPic[piece.face + 1]) {
      // Centres the face, 127 high, on the text, 58 high: its top is at y + 29 - 63 = y - 34.
      const MemoryDC picture = OsdPictureOf(*face);
      LayPicture(hdc, {x, y + kStyle.size / 2 - kFaceHeight / 2, kFaceWidth, kFaceHeight}, picture.get());
    }
    // Counts even where a face's picture is missing, so the pieces behind it keep their measured
    // places.
    x += piece.width;
  }
  return x;
}

MemoryDC DrawGreeting(std::string_view greeting) {
  MemoryDC picture = NewOsdPicture(kPlace.w, kPlace.h);
  if (!picture) return picture;
  if (const KRImage* card = gpImageGreetingMsgPic[0])
    LayPicture(picture.get(), WholeOf(picture.get()), OsdPictureOf(*card).get());
  const std::vector<GreetingLine> lines = KROsdAnalysisGreetingMsg(greeting);
  const int shown = std::min(int(lines.size()), kMostLines);
  // Centres the lines as a block: one begins at (434 - 58) / 2 = 188, two at (434 - 85 - 116) / 2
  // = 116, the second of them 143 lower.
  int y = ((1 - shown) * kLineGap - kStyle.size * shown + kPlace.h) / 2;
  for (int n = 0; n < shown; ++n, y += kStyle.size + kLineGap) {
    const int end = DrawLine(picture.get(), lines[n], y);
    if (n + 1 == kMostLines && int(lines.size()) > kMostLines)
      DrawOsdText(picture.get(), end, y, "..", kStyle);
  }
  return picture;
}

}  // namespace

int KROsdDispGreetingMsg(const char* greeting) {
  if (!greeting) return 0;
  // Drawn before the lock is taken, so the thread that ends greetings doesn't wait for the
  // drawing.
  MemoryDC picture = DrawGreeting(greeting);
  KMRect place = kPlace;
  KROsdShowChangeRect(&place);
  LockGuard held(gGreetingMsgDCMutex);
  KROsd_ShowPicture(OSDNODE_GREETING, std::move(picture), place);
  // Set under the same lock as the picture; otherwise the thread could take the new greeting down
  // at the old one's end.
  gGreetingEnd = MonotonicMs() + kShowMs;
  return 1;
}

void KRClearGreetingMsgOnOSD() {
  LockGuard held(gGreetingMsgDCMutex);
  KROsd_ReleaseOsdNode(OSDNODE_GREETING);
  gGreetingEnd = 0;
}

void StartGreetings() {
  StartJob("greetings", [](Worker& self) {
    // Looks every 200 ms, so a greeting may stay about that much longer than its five seconds.
    // While the end is 0 the node is left alone.
    while (self.Wait(200)) {
      LockGuard held(gGreetingMsgDCMutex);
      if (!gGreetingEnd || MonotonicMs() < gGreetingEnd) continue;
      KROsd_ReleaseOsdNode(OSDNODE_GREETING);
      gGreetingEnd = 0;
    }
  });
}

}  // namespace ktv
