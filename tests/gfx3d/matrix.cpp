// Matrices: an inverse takes back every move, and both ways to a perspective agree.
#include "gfx3d/matrix.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ktv {
namespace {

// Builds matrices in two ways and compares their 16 elements within 1e-5, which leaves room for
// float rounding.
void ExpectSame(const ESMatrix& a, const ESMatrix& b) {
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(a.m[i / 4][i % 4], b.m[i / 4][i % 4], 1e-5) << i;
}

TEST(Matrices, AreTakenBackByTheirInverse) {
  ESMatrix moved, back, none;
  esMatrixLoadIdentity(&none);
  esMatrixLoadIdentity(&moved);
  esTranslate(&moved, 3, -2, 5);
  esRotate(&moved, 50, 1, 2, -1);
  esScale(&moved, 2, 0.5f, 3);
  ASSERT_EQ(esInverse(&moved, &back), 1);
  // The result is also the left operand, so the multiplication must not overwrite what it still
  // reads.
  esMatrixMultiply(&back, &back, &moved);
  ExpectSame(back, none);
  // A scale of 0 flattens one axis, which no inverse can restore.
  esScale(&moved, 1, 0, 1);
  EXPECT_EQ(esInverse(&moved, &back), 0);
}

TEST(Matrices, ProjectAlikeFromAnglesAndSides) {
  ESMatrix angles, sides;
  for (ESMatrix* matrix : {&angles, &sides}) esMatrixLoadIdentity(matrix);
  // Half the angle has the tangent 0.5, so at distance 1 the sides are 0.5 and 0.5 * 16 / 9 = 8 /
  // 9.
  esPerspective(&angles, float(2 * std::atan(0.5) * 180 / M_PI), 16 / 9.0f, 1, 100);
  esFrustum(&sides, -8 / 9.0f, 8 / 9.0f, -0.5f, 0.5f, 1, 100);
  ExpectSame(angles, sides);
  // A near plane at 0 and an axis without length must leave the matrix as it was.
  esFrustum(&sides, -1, 1, -1, 1, 0, 100);
  esRotate(&sides, 90, 0, 0, 0);
  ExpectSame(angles, sides);
}

}  // namespace
}  // namespace ktv
