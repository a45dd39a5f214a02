/*
 * Computes with rectangles, polygons and regions and turns shapes into text and back. Combining
 * regions first normalises the caller's rectangles and copies them into vectors, then intersects
 * or cuts the copies, and last refills the destination with rectangles of its own; that order lets
 * a source be the destination. Regions ignore mere touching, while the intersection of two single
 * rectangles counts it. Readers of shapes collect the numbers first and allocate the record after;
 * the writers join numbers with commas.
 */
#include "device/krrect.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

namespace ktv {

void KRNormalRect(KRRect* rect) {
  if (!rect) return;
  if (rect->right < rect->left) std::swap(rect->left, rect->right);
  if (rect->bottom < rect->top) std::swap(rect->top, rect->bottom);
}

// For rectangles that lie apart the result has left > right or top > bottom; each caller tests for
// that.
static KRRect Shared(const KRRect& a, const KRRect& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

int KRIntersectRect(KRRect* out, KRRect* a, KRRect* b) {
  if (!a || !b) return 0;
  KRNormalRect(a);
  KRNormalRect(b);
  KRRect shared = Shared(*a, *b);
  // Touching counts: {0,0,10,10} and {10,0,20,10} share {10,0,10,10} and give 1.
  bool touch = shared.left <= shared.right && shared.top <= shared.bottom;
  *out = touch ? shared : KRRect{};
  return touch;
}

// Where the line through y crosses the edge from a to b. Whole numbers, as the shapes were made for: a slope
// below one counts as flat, and the edge then crosses at one of its ends.
static bool Crosses(KRPoint a, KRPoint b, int32_t y, int64_t* x) {
  if (a.y == b.y) return false;
  *x = a.x;
  if (a.x != b.x) {
    // The division drops the fraction: from (0,0) to (10,25) the slope is 2, so y = 9 gives x = 4.
    // From (0,0) to (10,5) it is 0, and y = 3 gives x = 10.
    int64_t slope = (int64_t{b.y} - a.y) / (int64_t{b.x} - a.x);
    if (slope == 0)
      *x = y == a.y ? a.x : b.x;
    else
      *x = (y - (a.y - slope * a.x)) / slope;
  }
  // The larger y is left out so that a corner where one edge ends and the next goes on counts
  // once.
  return *x >= std::min(a.x, b.x) && *x <= std::max(a.x, b.x) && y >= std::min(a.y, b.y) &&
         y < std::max(a.y, b.y);
}

// Sorts the places where the edges cross the row y and takes the space from first to second, third
// to fourth and so on as inside. For the square (0,0), (10,0), (10,10), (0,10) the row y = 5 gives
// 0 and 10, so x = 10 is inside; y = 10 gives none. Two points stand for a box whose four edges
// all count.
int KRF_PtInPolygon(int32_t x, int32_t y, const KRPoly* poly) {
  if (!poly || poly->mCount < 2) return 0;
  const KRPoint* points = poly->mPoints;
  if (poly->mCount == 2) {
    KRRect box = {points[0].x, points[0].y, points[1].x, points[1].y};
    KRNormalRect(&box);
    return KRPtInRect(&box, {x, y});
  }
  constexpr int kMostCrossings = 119;
  int64_t crossings[kMostCrossings];
  int count = 0;
  for (int32_t i = 0; i < poly->mCount; ++i) {
    int64_t at;
    if (!Crosses(points[i], points[(i + 1) % poly->mCount], y, &at)) continue;
    // More crossings than the array holds make the point count as outside.
    if (count == kMostCrossings) return 0;
    crossings[count++] = at;
  }
  std::sort(crossings, crossings + count);
  for (int i = 0; i + 1 < count; i += 2) {
    if (x >= crossings[i] && x <= crossings[i + 1]) return 1;
  }
  return 0;
}

// --- records ----------------------------------------------------------------------------------------------

template <typename T>
static T* New() {
  return static_cast<T*>(Malloc(sizeof(T)));
}

static int Free(void* record) {
  KRFree(record);
  return 1;
}

KRRect* KRRectCreate() { return New<KRRect>(); }
int KRRectDestroy(KRRect* rect) { return Free(rect); }
KRCircle* KRCircleCreate() { return New<KRCircle>(); }
int KRCircleDestroy(KRCircle* circle) { return Free(circle); }

KRArea* KRAreaCreate() {
  KRArea* area = New<KRArea>();
  if (area) *area = {};  // so that an area nobody filled can go too
  return area;
}
int KRAreaDestroy(KRArea* area) {
  if (area) KRFree(area->mData);
  return Free(area);
}

// Header and points share one block, so one free ends both. The points are not filled in, and a
// negative n gives none.
KRPoly* KRPolyCreate(int32_t n) {
  n = MaxInt(n, 0);
  auto* poly = static_cast<KRPoly*>(std::malloc(sizeof(KRPoly) + n * sizeof(KRPoint)));
  if (poly) *poly = {n, reinterpret_cast<KRPoint*>(poly + 1)};
  return poly;
}
int KRPolyDestroy(KRPoly* poly) { return Free(poly); }

// --- regions ----------------------------------------------------------------------------------------------

using Rects = std::vector<KRRect>;

static bool Overlap(const KRRect& a, const KRRect& b, KRRect* shared) {
  *shared = Shared(a, b);
  // Strict, so a shared edge is no overlap; otherwise cutting could leave pieces without area.
  return shared->left < shared->right && shared->top < shared->bottom;
}

static Rects RectsOf(const KRRgn* region) {
  Rects rects;
  for (int32_t i = 0; i < KRRgn_GetSize(region); ++i) rects.push_back(*KRRgn_GetAt(region, i));
  return rects;
}

// The operations leave the caller's rectangles normalised.
static KRRect Normal(KRRect* rect) {
  KRNormalRect(rect);
  return *rect;
}

static Rects NormalRects(KRRgn* region) {
  for (int32_t i = 0; i < KRRgn_GetSize(region); ++i) KRNormalRect(KRRgn_GetAt(region, i));
  return RectsOf(region);
}

// Each overlapping pair gives one rectangle, so where rectangles of one region overlap each other,
// the result can too.
static Rects And(const Rects& a, const Rects& b) {
  Rects out;
  KRRect shared;
  for (const KRRect& outer : b) {
    for (const KRRect& inner : a) {
      if (Overlap(inner, outer, &shared)) out.push_back(shared);
    }
  }
  return out;
}

// Left and right pieces are as high as the rectangle, top and bottom lie between them.
static Rects Cut(const Rects& from, const KRRect& cut) {
  Rects out;
  for (KRRect rest : from) {
    KRRect shared;
    if (!Overlap(rest, cut, &shared)) {
      out.push_back(rest);
      continue;
    }
    // Cutting {4,4,6,6} out of {0,0,10,10} leaves {0,0,4,10}, {6,0,10,10}, {4,0,6,4} and
    // {4,6,6,10}: areas 40 + 40 + 8 + 8 = 96. A rectangle wholly covered by the cut leaves
    // nothing.
    if (rest.left < shared.left) out.push_back({rest.left, rest.top, shared.left, rest.bottom});
    if (rest.right > shared.right) out.push_back({shared.right, rest.top, rest.right, rest.bottom});
    if (rest.top < shared.top) out.push_back({shared.left, rest.top, shared.right, shared.top});
    if (rest.bottom > shared.bottom) out.push_back({shared.left, shared.bottom, shared.right, rest.bottom});
  }
  return out;
}

static Rects Sub(const Rects& a, const Rects& b) {
  Rects out = a;
  // Each shared piece is cut from what the earlier cuts left.
  for (const KRRect& shared : And(a, b)) out = Cut(out, shared);
  return out;
}

static int Fill(KRRgn* region, std::span<const KRRect> rects) {
  // Empties region first, so rects must not lie in it; the operations pass copies.
  KRRgn_Empty(region);
  KR_ArrayInit(region, static_cast<int32_t>(rects.size()));
  for (const KRRect& rect : rects) {
    KRRect* own = KRRectCreate();
    if (!own) break;
    *own = rect;
    KR_ArrayAppendElement(region, own);
  }
  return 1;
}

KRRgn* KRRgn_Create() {
  KRRgn* region = New<KRRgn>();
  if (region) KR_ArrayInit(region, 0);
  return region;
}

KRRgn* KRRgn_CreateRect(const KRRect* rect) {
  KRRgn* region = KRRgn_Create();
  if (region && rect) Fill(region, {rect, 1});
  return region;
}

KRRgn* KRCreateRectRgn(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  KRRect rect = {left, top, right, bottom};
  return KRRgn_CreateRect(&rect);
}

// The rectangles go before the record; a null region gives 0 and frees nothing.
int KRRgn_Destroy(KRRgn* region) { return KRRgn_Empty(region) && Free(region); }
int32_t KRRgn_GetSize(const KRRgn* region) { return KR_ArrayCount1(region); }
KRRect* KRRgn_GetAt(const KRRgn* region, int32_t i) {
  return static_cast<KRRect*>(KR_ArrayElementAt1(region, i));
}

int KRRgn_Empty(KRRgn* region) {
  if (!region) return 0;
  for (int32_t i = 0; i < region->mCount; ++i) KRFree(region->mItems[i]);
  // KR_ArrayClear frees only the slots, so the rectangles must be gone by now. The region can be
  // filled again.
  KR_ArrayClear(region);
  return 1;
}

int KRRgn_Copy(const KRRgn* from, KRRgn* to) {
  if (!from || !to) return 0;
  // Copies the rectangles as they are, without normalising them.
  return from == to ? 1 : Fill(to, RectsOf(from));
}

int KRRgn_AndRect(KRRgn* from, KRRect* rect, KRRgn* to) {
  return from && rect && to ? Fill(to, And(NormalRects(from), {Normal(rect)})) : 0;
}
int KRRgn_AndRgn(KRRgn* a, KRRgn* b, KRRgn* to) {
  return a && b && to ? Fill(to, And(NormalRects(a), NormalRects(b))) : 0;
}
int KRRgn_SubRect(KRRgn* from, KRRect* cut, KRRgn* to) {
  return from && cut && to ? Fill(to, Cut(NormalRects(from), Normal(cut))) : 0;
}
int KRRgn_SubRgn(KRRgn* a, KRRgn* b, KRRgn* to) {
  return a && b && to ? Fill(to, Sub(NormalRects(a), NormalRects(b))) : 0;
}
int KRRgn_OrRect(KRRgn* from, KRRect* rect, KRRgn* to) {
  if (!from || !rect || !to) return 0;
  // Cutting rect out first keeps it from overlapping the rest: {0,0,10,10} joined with {5,0,15,10}
  // becomes {0,0,5,10} and {5,0,15,10}.
  Rects out = Sub(NormalRects(from), {Normal(rect)});
  out.push_back(*rect);
  return Fill(to, out);
}
int KRRgn_OrRgn(KRRgn* a, KRRgn* b, KRRgn* to) {
  if (!a || !b || !to) return 0;
  // first must be declared before out, which uses it. Only b is cut; a goes in whole.
  Rects first = NormalRects(a), out = Sub(NormalRects(b), first);
  out.insert(out.end(), first.begin(), first.end());
  return Fill(to, out);
}

// --- text forms -------------------------------------------------------------------------------------------

static bool SkipSeparator(const KRString* s, int32_t* position) {
  int byte = KRString_CharAt(s, *position);
  if (byte != ',' && byte != ' ') return false;
  ++*position;
  return true;
}

// Keeps what it read before a failure.
static int ReadNumbers(KRString* s, std::span<int32_t> numbers) {
  KRString_CompressWhitespace(s, 1, 1);
  int32_t position = 0;
  for (int32_t& number : numbers) {
    if (position > 0) SkipSeparator(s, &position);
    position = KRString_GetIntegerFrom(s, position, &number);
    if (position == 0) return 0;
  }
  return 1;
}

int KRString_GetRect(KRString* s, KRRect* rect) {
  // The old sides stand in for numbers not reached, as rect is written even when 0 is returned.
  int32_t n[4] = {rect->left, rect->top, rect->right, rect->bottom};
  int good = ReadNumbers(s, n);
  *rect = {n[0], n[1], n[2], n[3]};
  return good;
}

// Fills the record as N numbers in the order of its fields, which the assertion on the size backs
// up. Null unless all N were read.
template <typename T, size_t N>
static T* ReadShape(KRString* s) {
  static_assert(sizeof(T) == N * sizeof(int32_t));
  int32_t numbers[N] = {};
  T* shape = ReadNumbers(s, numbers) ? New<T>() : nullptr;
  if (shape) std::copy_n(numbers, N, reinterpret_cast<int32_t*>(shape));
  return shape;
}

KRRect* KRString_ToRect(KRString* s) { return ReadShape<KRRect, 4>(s); }
KRCircle* KRString_ToCircle(KRString* s) { return ReadShape<KRCircle, 3>(s); }
KRSize* KRString_ToSize(KRString* s) { return ReadShape<KRSize, 2>(s); }

KRPoly* KRString_ToPoly(KRString* s) {
  KRString_CompressWhitespace(s, 1, 1);
  std::vector<KRPoint> points;
  // A point is kept only when both its numbers were read, so half a point at the end is dropped.
  // Text without points gives an empty polygon.
  for (int32_t position = 0; position < s->mLength;) {
    KRPoint point;
    position = KRString_GetIntegerFrom(s, position, &point.x);
    if (position == 0 || !SkipSeparator(s, &position)) break;
    position = KRString_GetIntegerFrom(s, position, &point.y);
    if (position == 0) break;
    points.push_back(point);
    if (!SkipSeparator(s, &position)) break;
  }
  KRPoly* poly = KRPolyCreate(static_cast<int32_t>(points.size()));
  if (poly) std::copy(points.begin(), points.end(), poly->mPoints);
  return poly;
}

int32_t KRString_ToColor(const KRString* s) {
  // The bool also serves as 0 or 1: "#ff0000" has 7 characters, so number covers the 6 behind the
  // '#', in the same memory, and is read in base 16.
  bool hexadecimal = KRString_First(s) == '#';
  KRString number = {s->mLength - hexadecimal, 0, s->mStr + hexadecimal};
  return KRString_ToInteger(&number, nullptr, hexadecimal ? 16 : 10);
}

static int AppendNumbers(KRString* s, std::span<const int32_t> numbers) {
  for (size_t i = 0; i < numbers.size(); ++i) {
    if (i > 0) KRString_AppendChar(s, ',');
    KRString_AppendInt(s, numbers[i], 10);
  }
  return 1;
}

int KRString_AppendRect(KRString* s, const KRRect* rect) {
  return s && rect ? AppendNumbers(s, std::vector{rect->left, rect->top, rect->right, rect->bottom}) : 0;
}
int KRString_AppendCircle(KRString* s, const KRCircle* circle) {
  return s && circle ? AppendNumbers(s, std::vector{circle->x, circle->y, circle->radius}) : 0;
}
int KRString_AppendSize(KRString* s, const KRSize* size) {
  return s && size ? AppendNumbers(s, std::vector{size->width, size->height}) : 0;
}
int KRString_AppendPoly(KRString* s, const KRPoly* poly) {
  if (!s || !poly) return 0;
  std::vector<int32_t> numbers;
  for (int32_t i = 0; i < poly->mCount; ++i)
    numbers.insert(numbers.end(), {poly->mPoints[i].x, poly->mPoints[i].y});
  return AppendNumbers(s, numbers);
}
// Writes no '#', and KRString_ToColor needs one to read hexadecimal, so text meant for it must get
// one before this call.
int KRString_AppendColor(KRString* s, int32_t colour) {
  if (!s) return 0;
  KRString_AppendInt(s, colour, 16);
  return 1;
}

}  // namespace ktv
