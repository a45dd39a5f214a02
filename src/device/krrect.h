// Rectangles, regions and the small shapes, and their text forms ("1,2,3,4", "#ff0000").
//
// Mind the edges: KRPtInRect counts all four as inside, PtInRect of the windowing layer leaves out right and
// bottom, and the region operations take rectangles that only touch for separate ones.
#pragma once

#include <cstdint>

#include "device/krlist.h"
#include "device/krstring.h"

namespace ktv {

struct KRRect {
  int32_t left, top, right, bottom;
};
struct KRPoint {
  int32_t x, y;
};
struct KRCircle {
  int32_t x, y, radius;
};
struct KRSize {
  int32_t width, height;
};
struct KRArea {
  intptr_t mKind;
  void* mData;  // a block of its own, owned by the area
};
struct KRPoly {
  int32_t mCount;
  KRPoint* mPoints;  // in the same block, right after the header
};

inline void KRRectSet(KRRect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  *rect = {left, top, right, bottom};
}
inline int KRPtInRect(const KRRect* rect, KRPoint point) {
  return point.x >= rect->left && point.x <= rect->right && point.y >= rect->top && point.y <= rect->bottom;
}
inline void KRF_SetRect(const KRRect* from, KRRect* to) { *to = *from; }  // source first
inline void KRCopyRect(KRRect* to, const KRRect* from) { *to = *from; }   // destination first
inline void KROffsetRect(KRRect* rect, int32_t dx, int32_t dy) {
  *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
}
inline int KRF_PtEqual(KRPoint a, KRPoint b) { return a.x == b.x && a.y == b.y; }
void KRNormalRect(KRRect* rect);
int KRIntersectRect(KRRect* out, KRRect* a, KRRect* b);  // normalises a and b in place
int KRF_PtInPolygon(int32_t x, int32_t y, const KRPoly* poly);

KRRect* KRRectCreate();
int KRRectDestroy(KRRect* rect);
KRCircle* KRCircleCreate();
int KRCircleDestroy(KRCircle* circle);
KRArea* KRAreaCreate();
int KRAreaDestroy(KRArea* area);
KRPoly* KRPolyCreate(int32_t n);
int KRPolyDestroy(KRPoly* poly);

// A region is an array of rectangles that it owns. The destination may be one of the sources.
using KRRgn = KR_Array;

KRRgn* KRRgn_Create();
KRRgn* KRRgn_CreateRect(const KRRect* rect);
KRRgn* KRCreateRectRgn(int32_t left, int32_t top, int32_t right, int32_t bottom);
int KRRgn_Destroy(KRRgn* region);
int32_t KRRgn_GetSize(const KRRgn* region);
KRRect* KRRgn_GetAt(const KRRgn* region, int32_t i);
int KRRgn_Empty(KRRgn* region);
int KRRgn_Copy(const KRRgn* from, KRRgn* to);
int KRRgn_AndRect(KRRgn* from, KRRect* rect, KRRgn* to);
int KRRgn_AndRgn(KRRgn* a, KRRgn* b, KRRgn* to);
int KRRgn_SubRect(KRRgn* from, KRRect* cut, KRRgn* to);
int KRRgn_SubRgn(KRRgn* a, KRRgn* b, KRRgn* to);
int KRRgn_OrRect(KRRgn* from, KRRect* rect, KRRgn* to);
int KRRgn_OrRgn(KRRgn* a, KRRgn* b, KRRgn* to);

// Text forms. Readers of shapes compress the white space of s; the caller frees the records.
int KRString_GetRect(KRString* s, KRRect* rect);
KRRect* KRString_ToRect(KRString* s);
KRCircle* KRString_ToCircle(KRString* s);
KRSize* KRString_ToSize(KRString* s);
KRPoly* KRString_ToPoly(KRString* s);
int32_t KRString_ToColor(const KRString* s);  // "#ff0000" or a decimal number; 0 for anything else
int KRString_AppendRect(KRString* s, const KRRect* rect);
int KRString_AppendCircle(KRString* s, const KRCircle* circle);
int KRString_AppendSize(KRString* s, const KRSize* size);
int KRString_AppendPoly(KRString* s, const KRPoly* poly);
int KRString_AppendColor(KRString* s, int32_t colour);

}  // namespace ktv
