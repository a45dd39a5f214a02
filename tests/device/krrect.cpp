/*
 * Pins down the edge rules of rectangles, regions and polygons, and the text forms they are read
 * from and written to. A region is a list of rectangles, and its tests compare the printed list,
 * so the order of the pieces counts as well as the area they cover. Region operations write to a
 * destination that may also be one of their sources. Several functions put a reversed rectangle in
 * order inside the caller's own variable.
 */
#include "device/krrect.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace ktv {
namespace {

std::string Print(const KRRgn* region) {
  KRStringPtr text(KRString_Create());
  for (int32_t i = 0; i < KRRgn_GetSize(region); ++i) {
    if (i > 0) KRString_AppendChar(text.get(), ' ');
    KRString_AppendRect(text.get(), KRRgn_GetAt(region, i));
  }
  return text->mStr;
}

TEST(Rect, EdgesAndIntersections) {
  KRRect rect = {0, 0, 10, 10}, out = {7, 7, 7, 7};
  // All four edges belong to the rectangle, so 10,10 is inside and 11 is out.
  EXPECT_TRUE(KRPtInRect(&rect, {10, 10}) && KRPtInRect(&rect, {0, 0}));
  EXPECT_FALSE(KRPtInRect(&rect, {11, 5}) || KRPtInRect(&rect, {5, -1}));
  KRRect touching = {20, 10, 10, 0}, apart = {11, 0, 20, 10};
  // Once in order, touching starts at x = 10, where rect ends. The shared line has no width but
  // counts as an intersection; apart starts at 11 and yields none, which also zeroes the result.
  EXPECT_EQ(KRIntersectRect(&out, &rect, &touching), 1);
  EXPECT_EQ(out.left, 10);
  EXPECT_EQ(out.right, 10);
  EXPECT_EQ(touching.left, 10);  // put in order on the way
  EXPECT_EQ(KRIntersectRect(&out, &rect, &apart), 0);
  EXPECT_EQ(out.bottom, 0);
}

TEST(Region, CutsClipsAndJoins) {
  using Region = std::unique_ptr<KRRgn, decltype(&KRRgn_Destroy)>;
  Region region(KRCreateRectRgn(0, 0, 100, 100), KRRgn_Destroy), other(KRRgn_Create(), KRRgn_Destroy);
  KRRect middle = {25, 25, 75, 75}, touching = {100, 0, 200, 100};
  // Regions treat a shared edge differently from KRIntersectRect: subtracting the neighbour at x =
  // 100 cuts nothing, and intersecting with it leaves nothing.
  KRRgn_SubRect(region.get(), &touching, other.get());
  EXPECT_EQ(Print(other.get()), "0,0,100,100");
  KRRgn_AndRect(region.get(), &touching, other.get());
  EXPECT_EQ(Print(other.get()), "");
  KRRgn_OrRect(other.get(), &middle, other.get());
  EXPECT_EQ(Print(other.get()), "25,25,75,75");
  KRRgn_SubRect(region.get(), &middle, region.get());
  // A hole leaves up to four pieces in the order left, right, top, bottom. The side pieces take
  // the full height, so the top and bottom ones span only x from 25 to 75 and nothing overlaps.
  EXPECT_EQ(Print(region.get()), "0,0,25,100 75,0,100,100 25,0,75,25 25,75,75,100");
  KRRgn_AndRgn(region.get(), other.get(), other.get());
  EXPECT_EQ(Print(other.get()), "");
  // The intersection above left other empty, so it serves here as both first source and
  // destination.
  KRRgn_OrRgn(KRRgn_GetSize(other.get()) ? nullptr : other.get(), region.get(), other.get());
  EXPECT_EQ(Print(other.get()), Print(region.get()));
  KRRgn_SubRgn(region.get(), other.get(), region.get());
  EXPECT_EQ(Print(region.get()), "");
  EXPECT_EQ(KRRgn_SubRgn(nullptr, other.get(), region.get()), 0);

  KRRect reversed = {10, 10, 0, 0};
  region.reset(KRCreateRectRgn(30, 30, 5, 5));
  KRRgn_Copy(region.get(), other.get());
  // Creating and copying keep the corners as given; they are put in order only by the operation
  // below.
  EXPECT_EQ(Print(other.get()), "30,30,5,5");
  KRRgn_OrRect(region.get(), &reversed, region.get());
  // The union first cuts the new rectangle out of the old pieces, then appends it whole. From
  // 5,5,30,30 without 0,0,10,10 only a right and a bottom piece remain.
  EXPECT_EQ(Print(region.get()), "10,5,30,30 5,10,10,30 0,0,10,10");
  EXPECT_EQ(reversed.left, 0) << "put in order on the way";
}

TEST(Polygon, HoldsPointsAsItsWholeNumberSlopesSay) {
  const std::vector<KRPoint> square = {{0, 0}, {10, 0}, {10, 10}, {0, 10}},
                             triangle = {{0, 0}, {100, 10}, {0, 20}};
  const std::vector<KRPoint> box = {{0, 0}, {10, 10}}, one = {{0, 0}};
  const struct {
    const std::vector<KRPoint>& points;
    int32_t x, y;
    int inside;
  } cases[] = {{square, 5, 5, 1},     {square, 0, 5, 1},  {square, 10, 5, 1},
               {square, 11, 5, 0},    {square, 5, 10, 0}, {triangle, 50, 5, 1},
               {triangle, 50, 15, 0}, {box, 10, 0, 1},    {one, 0, 0, 0}};
  for (const auto& it : cases) {
    KRPoly* poly = KRPolyCreate(static_cast<int32_t>(it.points.size()));
    std::copy(it.points.begin(), it.points.end(), poly->mPoints);
    EXPECT_EQ(KRF_PtInPolygon(it.x, it.y, poly), it.inside)
        << it.points.size() << ": " << it.x << "," << it.y;
    KRPolyDestroy(poly);
  }
}

TEST(ShapeTexts, ReadWhatTheyWrite) {
  const struct {
    // One space or one comma separates numbers, and a minus sign starts a new one by itself. A
    // comma followed by a space is refused, and numbers after the fourth are ignored.
    const char* text;
    const char* rect;  // null: no rectangle
  } rects[] = {{" 1 2 3 4 ", "1,2,3,4"}, {"1,2,3,4,5", "1,2,3,4"}, {"1-2-3-4", "1,-2,-3,-4"},
               {"1, 2, 3, 4", nullptr},  {"1,2,3", nullptr},       {"", nullptr}};
  KRStringPtr s(KRString_Create()), out(KRString_Create());
  for (const auto& it : rects) {
    KRString_AssignPChar(s.get(), it.text);
    HeapBlock<KRRect> rect(KRString_ToRect(s.get()));
    KRString_AssignPChar(out.get(), "");
    // Appending a null rectangle reports 0 and leaves the text as it was.
    EXPECT_EQ(KRString_AppendRect(out.get(), rect.get()), it.rect != nullptr) << it.text;
    EXPECT_STREQ(out->mStr, it.rect ? it.rect : "");
  }
  // Five numbers make two points; the odd last one is dropped. The output is still empty here
  // because the last row above gave no rectangle.
  KRString_AssignPChar(s.get(), "10,20,30,40,50");
  HeapBlock<KRPoly> poly(KRString_ToPoly(s.get()));
  KRString_AppendPoly(out.get(), poly.get());
  EXPECT_STREQ(out->mStr, "10,20,30,40");

  // A leading # means hexadecimal with red in the highest byte, otherwise the text is decimal.
  // Text that is no number gives 0, the same as black.
  const std::pair<const char*, int32_t> colours[] = {
      {"#FF0000", 0xff0000}, {"#ffffff", 0xffffff}, {"255", 255}, {"red", 0}, {"", 0}};
  for (auto& [text, colour] : colours) {
    KRString_AssignPChar(s.get(), text);
    EXPECT_EQ(KRString_ToColor(s.get()), colour) << text;
  }
}

}  // namespace
}  // namespace ktv
