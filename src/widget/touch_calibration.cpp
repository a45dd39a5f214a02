// Calibration of the serial touch panel: the way from raw positions to the screen, the file that keeps it,
// and the screen on which the guest or the fitter touches four crosses.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <numeric>

#include "device/box.h"
#include "device/clock.h"
#include "device/log.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/text.h"
#include "widget/texts.h"
#include "widget/touch_panel.h"

namespace ktv {

namespace {

constexpr char kRomFile[] = "/etc/touchpanel.rom";

// Calibrated space: 0 to 2,047 in both directions, y upwards, its targets 102 from the edges.
constexpr int kMeasure = 2047, kNear = 102, kFar = 1945, kSide = kFar - kNear;
// Word offsets in the image: 0 to 7 hold the mapping, 8 to 32 the 5 by 5 grid, 33 to 40 a second
// mapping. Word 63 is the checksum over all words before it.
constexpr int kModeWord = 58, kChecksumWord = 63, kGridWord = 8, kSecondRecordWord = 33;

// Raw x and y of P0 to P3 in turn, as in gMapping. Here raw x falls towards the right and raw y
// falls upwards; CorrectPoint copes with either direction.
constexpr int kDefaultMapping[8] = {1424, 1467, 253, 1474, 1425, 441, 260, 438};

int gMapping[8];  // P0 lower left, P1 lower right, P2 upper left, P3 upper right
bool gIs25Point = false;
Correction25 gCorrection{};
KRRect gRange{0, 0, 1280, 720};
int gTimeOut = 5;  // seconds that the calibration screen waits for a touch

}  // namespace

// ---- From raw to screen positions

void TPSetRange(int minX, int minY, int maxX, int maxY) { gRange = {minX, minY, maxX, maxY}; }

void LoadDefaultMapping() { std::copy(std::begin(kDefaultMapping), std::end(kDefaultMapping), gMapping); }

// The order of products and divisions decides the last pixel. 64 bits: raw ranges reach past 2,000.
void CorrectPoint(const int* mapping, int* x, int* y) {
  // The diagonal from P0 to P3 splits the panel into two triangles. The sign of the cross product
  // tells on which side the point lies, and P0, P3 and the corner on that side (P2 or P1) fix the
  // linear map. With the default mapping, raw (253, 1474), which is P1, lies away from P2 and
  // becomes (1945, 102).
  const int64_t x0 = mapping[0], y0 = mapping[1];
  const int64_t dx = mapping[6] - x0, dy = mapping[7] - y0;
  const int64_t u = *x - x0, v = *y - y0;
  const int64_t side = u * dy - dx * v;
  const int64_t sideOfP2 = (mapping[4] - x0) * dy + dx * (y0 - mapping[5]);
  const bool besideP2 = (side < 0) == (sideOfP2 < 0);
  const int64_t ax = mapping[besideP2 ? 4 : 2] - x0, ay = mapping[besideP2 ? 5 : 3] - y0;
  const int64_t tx = besideP2 ? 0 : kSide, ty = besideP2 ? kSide : 0;
  const int64_t det = (ax * dy - ay * dx) / 4;
  // The three corners lie on one line, or nearly so, and give no map. This is also the case while
  // gMapping is still all zeros.
  if (det == 0) {
    *x = *y = 0;
    return;
  }
  // t is the third corner's target in this direction, less kNear; for P0 it is 0 and for P3 kSide
  // in both directions. The clamp comes before the cast because points far outside can exceed 32
  // bits.
  auto place = [&](int64_t t) {
    int64_t value = ((dy * t - ay * kSide) / 4 * u + v * ((ax * kSide - t * dx) / 4)) / det + kNear;
    return static_cast<int>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
  };
  *x = place(tx);
  *y = place(ty);
}

namespace {

// Which cell of the grid a coordinate lies in, and how far along it (0 to 1,024).
struct CellPlace {
  int index;
  int16_t offset;
};

// The five grid lines lie at 102, 511, 1023, 1535 and 1945. The inner spans are scaled by 2 and
// the shorter outer ones by 2.5, so that a whole cell is about 1,024: 600 lies 89 into cell 1,
// offset 178. Beyond the outer lines the offset runs on, from -255 at 0 to 1,280 at 2,047, which
// extends the outer cells to the edge.
CellPlace PlaceOf(int value) {
  constexpr int kSpans[] = {409, 512, 512, 410};
  int offset = value - kNear, i = 0;
  while (i < 3 && kSpans[i] < offset) offset -= kSpans[i++];
  return {i, static_cast<int16_t>(i == 1 || i == 2 ? 2 * offset : 2 * offset + offset / 2)};
}

}  // namespace

// Neighbours in a column are 1 apart, neighbours in a row 5. Column and row must be at most 3, so
// that the last index read is 24.
CellCorrections Update25PtCoefficient(const uint8_t* corrections, int column, int row) {
  const uint8_t* cell = corrections + column * 5 + row;
  return {cell[0], cell[1], cell[5], cell[6]};
}

// Interpolates between the cell's four corners and subtracts the result. With 4 at both left
// corners and 8 at both right ones, the middle (512, 512) gives 6. Each product is divided on its
// own, so regrouping the terms can change the rounding.
void Update25PtCorrectData(const CellCorrections& cell, int16_t right, int16_t up, int* value) {
  const auto [c00, c01, c10, c11] = cell;
  *value -= static_cast<int16_t>(c00 + right * (c10 - c00) / 1024 + up * (c01 - c00) / 1024 +
                                 right * (up * (c00 + c11 - c01 - c10) / 1024) / 1024);
}

// Both places are found before either value changes; otherwise the corrected x would choose the
// cell for y.
void Calibration25Pt(const Correction25* record, int* x, int* y) {
  const CellPlace column = PlaceOf(*x), row = PlaceOf(*y);
  auto correct = [&](const uint8_t* corrections, int* value) {
    Update25PtCorrectData(Update25PtCoefficient(corrections, column.index, row.index), column.offset,
                          row.offset, value);
  };
  correct(record->x, x);
  correct(record->y, y);
}

// Raw to calibrated, then the grid if there is one, then the screen. Calibrated y points upwards,
// so 0 lands on the bottom edge: on 1280 by 720, (1023, 0) becomes (639, 720).
void TPCorrect(int rawX, int rawY, int* x, int* y) {
  CorrectPoint(gMapping, &rawX, &rawY);
  // Touches outside the crosses can map beyond the space, and PlaceOf keeps its offsets in 16
  // bits.
  rawX = std::clamp(rawX, 0, kMeasure);
  rawY = std::clamp(rawY, 0, kMeasure);
  if (gIs25Point) {
    Calibration25Pt(&gCorrection, &rawX, &rawY);
    // The correction can push a point near the edge out again.
    rawX = std::clamp(rawX, 0, kMeasure);
    rawY = std::clamp(rawY, 0, kMeasure);
  }
  *x = (gRange.right - gRange.left) * rawX / kMeasure + gRange.left;
  *y = (gRange.top - gRange.bottom) * rawY / kMeasure + gRange.bottom;
}

// ---- The calibration's file

namespace {

// The low 16 bits of the sum. As it starts at 0x55, an image of nothing but zeros does not pass.
uint16_t ChecksumOf(const uint16_t* image) {
  return static_cast<uint16_t>(std::accumulate(image, image + kChecksumWord, 0x55));
}

}  // namespace

// Call it after the last change to the image, since any later one makes the checksum wrong.
void FixEEPROM(uint16_t* image) { image[kChecksumWord] = ChecksumOf(image); }
// 0 when the checksum is right, 1 when it is not.
int CheckEEPROM(const uint16_t* image) { return image[kChecksumWord] != ChecksumOf(image); }

// 0 when good, 1 when the checksum is wrong, -1 when the file is missing or too short. With 1 the
// image has been filled all the same; with -1 it is untouched. Words are stored low byte first,
// whatever the machine's own order.
int LoadEEPROM(const char* path, uint16_t* image) {
  uint8_t bytes[2 * kCalibrationWords];
  std::ifstream file(path, std::ios::binary);
  if (!file.read(reinterpret_cast<char*>(bytes), sizeof bytes)) return -1;
  for (int i = 0; i < kCalibrationWords; ++i)
    image[i] = static_cast<uint16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8);
  return CheckEEPROM(image);
}

// 0 when all words are written, -1 when the file can't be opened or takes nothing, otherwise minus
// the number of words written.
int SaveEEPROM(const char* path, const uint16_t* image) {
  uint8_t bytes[2 * kCalibrationWords];
  for (int i = 0; i < kCalibrationWords; ++i) {
    bytes[2 * i] = static_cast<uint8_t>(image[i]);
    bytes[2 * i + 1] = static_cast<uint8_t>(image[i] >> 8);
  }
  std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "wb"),
                                             [](FILE* f) { return f ? std::fclose(f) : 0; });
  if (!file) return -1;
  // With a buffer, fwrite would report success and the error would come up only in fclose, whose
  // result nobody looks at.
  std::setbuf(file.get(), nullptr);  // a full disk shows at once
  int words = static_cast<int>(std::fwrite(bytes, 2, kCalibrationWords, file.get()));
  if (words == kCalibrationWords) return 0;
  return words == 0 ? -1 : -words;
}

// Puts the image to use but does not check it; the checksum is the caller's concern. The file's
// grid runs row by row, the one in memory column by column: column 2, row 1 is word 15 of the
// image and index 11 here. The low byte corrects x, the high byte y.
void LoadMappingFromEeprom(const uint16_t* image) {
  std::copy_n(image, 8, gMapping);
  gIs25Point = image[kModeWord] & 1;
  std::copy_n(image + kSecondRecordWord, 8, gCorrection.mapping);
  for (int column = 0; column < 5; ++column) {
    for (int row = 0; row < 5; ++row) {
      const uint16_t word = image[kGridWord + 5 * row + column];
      gCorrection.x[column * 5 + row] = static_cast<uint8_t>(word);
      gCorrection.y[column * 5 + row] = static_cast<uint8_t>(word >> 8);
    }
  }
}

// ---- The calibration screen

namespace {

enum Colour : uint32_t { kBlack = 0xFF000000, kWhite = 0xFFFFFFFF, kYellow = 0xFFFFFF00, kRed = 0xFFFF0000 };

// Numbers of the skin's texts.
enum Text {
  kNoCalibration = 152,
  kTouchTheCrosses = 153,
  kPointTaken = 154,
  kDone = 155,
  kTimeOutLater = 156,
  kTimeOutFirst = 157,
  kTimeOutLaterNoFile = 158,
  kTimeOutFirstNoFile = 159,
  kWithoutCalibration = 160
};

void FastFillRect(HDC hdc, const KRRect& area, uint32_t colour) {
  SetBrushColor(hdc, colour);
  FillBox(hdc, area.left, area.top, area.right, area.bottom);
}

// Drawing goes into ghScrMemDC and is seen only after this copy.
void Show(const KRRect& area) {
  KRBitBlt(ghDC, area.left, area.top, area.right - area.left, area.bottom - area.top, ghScrMemDC, area.left,
           area.top);
}

// Clips to the screen range, so callers may pass boxes that reach over the edge or have no width.
void Paint(KRRect area, uint32_t colour) {
  area = {std::max(area.left, gRange.left), std::max(area.top, gRange.top),
          std::min(area.right, gRange.right), std::min(area.bottom, gRange.bottom)};
  if (area.left >= area.right || area.top >= area.bottom) return;
  FastFillRect(ghScrMemDC, area, colour);
  Show(area);
}

void ClearScreen() { Paint(gRange, kBlack); }

// Drawn in black, the same cross erases itself.
void DrawCross(int x, int y, uint32_t colour) {
  const int arm = (gRange.right - gRange.left) / 32;
  Paint({x - arm, y - 1, x + arm, y + 1}, colour);
  Paint({x - 1, y - arm, x + 1, y + arm}, colour);
}

// The white part is the time left, and it shrinks towards the right. On 1280 by 720 with 2 of 5
// seconds gone, it reaches from 518 to 1250 and black covers 30 to 518.
void DrawTimeoutBar(int seconds) {
  const int left = gTimeOut - std::clamp(seconds, 0, gTimeOut);
  const int height = gRange.bottom - gRange.top, margin = height / 32 + height / 20;
  const int top = gRange.bottom - margin - 20, right = gRange.right - 30;
  const int middle = right - (gRange.right - gRange.left - 60) * left / gTimeOut;
  Paint({middle, top, right, top + 10}, kWhite);
  Paint({gRange.left + 30, top, middle, top + 10}, kBlack);
}

// Replaces the text shown before, one line for each number. The inset is an eighth of the width on
// all four sides; on 1280 by 720 the area ends well short of the crosses and above the time bar,
// so clearing it leaves them alone.
void DrawTextInfo(std::initializer_list<Text> texts) {
  constexpr int kLine = 30;
  const int inset = (gRange.right - gRange.left) / 8;
  const KRRect area{gRange.left + inset, gRange.top + inset, gRange.right - inset, gRange.bottom - inset};
  Paint(area, kBlack);
  std::unique_ptr<KRHDC, int (*)(KRHDC*)> context(KRHDC_CompatibleCreate(ghScrMemDC), KRHDC_Destroy);
  const int language = gi8LanguageID;
  KRTextFont font{};
  // Language 3 takes font 3, language 4 font 6; those up to 2 share font 0.
  font.fontIndex = language > 2 ? 3 * language - 6 : 0;
  font.textColour = 0xFFFFFF;
  KRHDC_setTextFont(context.get(), &font);
  KRStringPtr words(KRString_Create());
  int top = area.top, most = (area.bottom - area.top) / 20;
  for (Text text : texts) {
    if (most-- <= 0) break;
    KRRect line{area.left, top, area.right, top + kLine - 1};
    KRRect drawn = line;  // the drawer moves it
    KRString_AssignPChar(words.get(), UserText(text));
    KRHDC_drawString_BF(context.get(), &drawn, words.get(), 0);
    Show(line);
    top += kLine;
  }
}

// Rounded by timelen, so a limit of 5 seconds is reached after 4.5.
int SecondsSince(int64_t start) {
  const int64_t elapsed = MonotonicMs() - start;
  return timelen(0, 0, elapsed / 1000, elapsed % 1000 * 1000);
}

// Without this, a finger still resting on one cross would count for the next. The time limit keeps
// a panel that reports no release from holding up the calibration.
void WaitForRelease() {
  const int64_t start = MonotonicMs();
  for (int state = 1, x, y; state == 1 && SecondsSince(start) < gTimeOut;) {
    if (!TPRead(&state, &x, &y)) SleepMs(1);
  }
}

// A steady touch is this many reports, none further than kSteady from the one before it.
constexpr int kSamples = 100, kSteady = 40;

// Gives the mean of kSamples steady reports in a row and returns 1, or returns 0 when time runs
// out. White means waiting, yellow touched, red too late.
int TPGetPoint(int screenX, int screenY, int* rawX, int* rawY) {
  // Reports left over from before the cross appeared must not count for it.
  while (TPDiscardInput() > 0) {
  }
  // None of the colours in use, so the first paint draws.
  uint32_t colour = 0;
  auto paint = [&](uint32_t wanted) {
    if (colour != wanted) DrawCross(screenX, screenY, colour = wanted);
  };
  paint(kWhite);
  DrawTimeoutBar(0);

  int64_t start = MonotonicMs();
  int shown = 0, state = 0, n = 0, lastX = 0, lastY = 0, sumX = 0, sumY = 0;
  while (n < kSamples) {
    const int elapsed = SecondsSince(start);
    if (elapsed >= gTimeOut) {
      paint(kRed);
      return 0;
    }
    if (elapsed != shown) DrawTimeoutBar(shown = elapsed);
    int x, y;
    if (!TPRead(&state, &x, &y)) {
      SleepMs(1);
      continue;
    }
    // Compared with the report before, not with the first, so a slow drift passes. The first
    // report has nothing to be compared with.
    const bool steady = n == 0 || (std::abs(x - lastX) <= kSteady && std::abs(y - lastY) <= kSteady);
    if (state != 1 || !steady) {
      // The report that broke the run is dropped too; the next one starts a new run. The time
      // limit goes on from the last accepted report.
      n = sumX = sumY = 0;
      paint(kWhite);
      continue;
    }
    ++n;
    sumX += lastX = x;
    sumY += lastY = y;
    // The time limit counts from the last good report, so it can't end a touch in progress.
    start = MonotonicMs();
    paint(kYellow);
  }
  *rawX = sumX / kSamples;
  *rawY = sumY / kSamples;
  paint(kBlack);
  WaitForRelease();
  return 1;
}

// The guest holds the panel for more than 3 seconds: he wants to calibrate it.
int NeedPrepareMapping() {
  // Looks every half second whether new reports have come in, and the first look without any ends
  // it with 0. Because of the rounding, "more than 3" is reached after about 3.5 seconds. Without
  // a touch this costs one second.
  const int64_t start = MonotonicMs();
  SleepMs(1000);
  while (TPDiscardInput() > 0) {
    if (SecondsSince(start) > 3) return 1;
    SleepMs(500);
  }
  return 0;
}

// The crosses in the order in which they are touched, on a scale of 2,048 from the top left, and the word of
// the image that takes the raw x of each.
constexpr struct {
  // Here y points downwards, so the touches go upper left, upper right, lower left, lower right
  // and fill P2, P3, P0, P1. The raw y goes into the word after the raw x.
  int x, y, word;
} kTargets[] = {{kNear, kNear, 4}, {kFar, kNear, 6}, {kNear, kFar, 0}, {kFar, kFar, 2}};

// From 0 to 1280, target 102 falls on pixel 63, which is also where TPCorrect puts a calibrated
// 102.
int OnScreen(int low, int high, int target) { return (high - low + 1) * target / 2048 + low; }

void ShowFailure(bool firstCross, bool hadFile) {
  if (hadFile) {
    DrawTextInfo({firstCross ? kTimeOutFirst : kTimeOutLater});
  } else {
    DrawTextInfo({firstCross ? kTimeOutFirstNoFile : kTimeOutLaterNoFile, kWithoutCalibration});
  }
  SleepMs(2000);
  DebugLog("test/TouchPanel", __LINE__, "PrepareMapping: going to clear screen.\n");
  ClearScreen();
  DebugLog("test/TouchPanel", __LINE__, "PrepareMapping: done clear screen.\n");
}

}  // namespace

// Returns 1 only when a new calibration was taken and saved; 0 also covers the case where none was
// wanted. With gNotCheckPanel set and a good file, the screen stays as it is unless the guest
// holds the panel. Without a good file the crosses are shown in either case.
int TPPrepareMapping(void*) {
  if (!gNotCheckPanel) ClearScreen();
  uint16_t image[kCalibrationWords] = {};
  const bool hadFile = LoadEEPROM(kRomFile, image) == 0;
  if (hadFile) {
    // Loaded before the crosses, so that the old calibration stays in force if the guest gives up:
    // the new points go into the local image until all four are taken.
    LoadMappingFromEeprom(image);
    if (gNotCheckPanel) {
      if (!NeedPrepareMapping()) return 0;
      ClearScreen();
    }
    DrawTextInfo({kTouchTheCrosses});
  } else {
    // Holds for the crosses, the release and the time bar alike, and is not set back afterwards.
    gTimeOut = 25;
    DrawTextInfo({kNoCalibration, kTouchTheCrosses});
  }

  for (const auto& target : kTargets) {
    DebugLog("test/TouchPanel", __LINE__, "PrepareMapping: going to GetPoint().\n");
    int x, y;
    if (!TPGetPoint(OnScreen(gRange.left, gRange.right, target.x),
                    OnScreen(gRange.top, gRange.bottom, target.y), &x, &y)) {
      ShowFailure(&target == kTargets, hadFile);
      return 0;
    }
    image[target.word] = static_cast<uint16_t>(x);
    image[target.word + 1] = static_cast<uint16_t>(y);
    DrawTextInfo({kPointTaken});
  }
  DrawTextInfo({kDone});
  SleepMs(2000);
  ClearScreen();

  // The grid belonged to the old calibration. The bit must be cleared before the image is loaded,
  // which reads it, and before the checksum, which covers it.
  image[kModeWord] &= ~1;
  // The new mapping is in use from here on, even when saving fails and the result is 0.
  LoadMappingFromEeprom(image);
  FixEEPROM(image);
  if (int failure = SaveEEPROM(kRomFile, image)) {
    DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Failed to save rom file. Error code: %d\n", failure);
    return 0;
  }
  DebugLog("test/TouchPanel", __LINE__, "TouchPanel: Rom file saved.\n");
  return 1;
}

// Whole seconds, rounded to the nearest after cutting to tenths: from 1.9 to 4.4 seconds are 25
// tenths, which gives 3, while 2.49 seconds give 2.
int timelen(int64_t startSeconds, int64_t startMicroseconds, int64_t endSeconds, int64_t endMicroseconds) {
  const int64_t tenths =
      ((endSeconds - startSeconds) * 1000000 + endMicroseconds - startMicroseconds) / 100000;
  return static_cast<int>(tenths / 10 + (tenths % 10 > 4));
}

}  // namespace ktv
