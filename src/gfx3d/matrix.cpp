/*
 * Builds transforms and projections by changing a matrix in place. Each step is put in front of
 * what the matrix does already, so calls act on a vertex in reverse: after esTranslate, esScale
 * and esRotate it is turned, then scaled, then moved. Before does this with a full product;
 * esTranslate and esScale work out just the columns that change.
 */
#include "gfx3d/matrix.h"

#include <cmath>

namespace ktv {
namespace {

constexpr float kRadians = 3.1415927f / 180;

// What `matrix` does to the vertices comes before what the result does to them.
void Before(ESMatrix* result, const ESMatrix& matrix) { esMatrixMultiply(result, &matrix, result); }

}  // namespace

void esMatrixLoadIdentity(ESMatrix* result) {
  *result = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

// The move counts in the axes the matrix has by now: after esScale by 2, a move by 3 shifts by 6.
void esTranslate(ESMatrix* result, float tx, float ty, float tz) {
  auto& m = result->m;
  for (int j = 0; j < 4; ++j) m[3][j] += m[0][j] * tx + m[1][j] * ty + m[2][j] * tz;
}

void esScale(ESMatrix* result, float sx, float sy, float sz) {
  const float factors[] = {sx, sy, sz};
  for (int i = 0; i < 3; ++i)
    for (float& value : result->m[i]) value *= factors[i];
}

void esRotate(ESMatrix* result, float degrees, float x, float y, float z) {
  float length = std::sqrt(x * x + y * y + z * z);
  // Written with a negation so that a length that is not a number is caught too.
  if (!(length > 0) || degrees == 0) return;
  // The terms below hold for an axis of length 1. Turning by 90 degrees about z takes x to y.
  x /= length, y /= length, z /= length;
  float s = std::sin(degrees * kRadians), c = std::cos(degrees * kRadians), d = 1 - c;
  Before(result, {{{x * x * d + c, x * y * d + z * s, z * x * d - y * s, 0},
                   {x * y * d - z * s, y * y * d + c, y * z * d + x * s, 0},
                   {z * x * d + y * s, y * z * d - x * s, z * z * d + c, 0},
                   {0, 0, 0, 1}}});
}

void esFrustum(ESMatrix* result, float left, float right, float bottom, float top, float near, float far) {
  float dx = right - left, dy = top - bottom, dz = far - near;
  if (near <= 0 || far <= 0 || dx <= 0 || dy <= 0 || dz <= 0) return;
  // The -1 makes w = -z, so distant things shrink. Depth -near ends at -1, -far at 1.
  Before(result, {{{2 * near / dx, 0, 0, 0},
                   {0, 2 * near / dy, 0, 0},
                   {(right + left) / dx, (top + bottom) / dy, -(near + far) / dz, -1},
                   {0, 0, -2 * near * far / dz, 0}}});
}

void esPerspective(ESMatrix* result, float fovy, float aspect, float near, float far) {
  float half = fovy / 2 * kRadians, dz = far - near, sine = std::sin(half);
  if (dz == 0 || sine == 0 || aspect == 0) return;
  // With fovy 90 the half is 45 degrees and the cotangent 1: at distance 5 the view reaches 5 up
  // and 5 down.
  float cotangent = std::cos(half) / sine;
  Before(result, {{{cotangent / aspect, 0, 0, 0},
                   {0, cotangent, 0, 0},
                   {0, 0, -(far + near) / dz, -1},
                   {0, 0, -2 * near * far / dz, 0}}});
}

void esOrtho(ESMatrix* result, float left, float right, float bottom, float top, float near, float far) {
  float dx = right - left, dy = top - bottom, dz = far - near;
  if (dx == 0 || dy == 0 || dz == 0) return;
  Before(result, {{{2 / dx, 0, 0, 0},
                   {0, 2 / dy, 0, 0},
                   {0, 0, -2 / dz, 0},
                   {-(right + left) / dx, -(top + bottom) / dy, -(near + far) / dz, 1}}});
}

void esMatrixMultiply(ESMatrix* result, const ESMatrix* a, const ESMatrix* b) {
  // Built aside, because Before passes one matrix as b and as result.
  ESMatrix product;
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j)
      product.m[i][j] = a->m[i][0] * b->m[0][j] + a->m[i][1] * b->m[1][j] + a->m[i][2] * b->m[2][j] +
                        a->m[i][3] * b->m[3][j];
  *result = product;
}

int esInverse(const ESMatrix* matrix, ESMatrix* result) {
  const auto& m = matrix->m;
  double cofactors[3][3], determinant = 0, size = 0;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      // Indices that run in a circle give each cofactor its sign already.
      int r0 = (i + 1) % 3, r1 = (i + 2) % 3, c0 = (j + 1) % 3, c1 = (j + 2) % 3;
      double plus = double(m[r0][c0]) * m[r1][c1], minus = double(m[r0][c1]) * m[r1][c0];
      cofactors[i][j] = plus - minus;
      if (i > 0) continue;
      determinant += m[0][j] * cofactors[0][j];
      size += std::fabs(m[0][j] * plus) + std::fabs(m[0][j] * minus);
    }
  }
  // Measured against the size of its own terms, so that a small scale alone does not count as
  // singular. The result is still untouched here.
  if (determinant == 0 || std::fabs(determinant / size) < 1e-15) return 0;
  const float moved[3] = {m[3][0], m[3][1], m[3][2]};
  ESMatrix inverse = {};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) inverse.m[i][j] = float(cofactors[j][i] / determinant);
  // Undoes the move in the inverse's axes: a scale of 2 with a move of 6 gives -3.
  for (int j = 0; j < 3; ++j)
    inverse.m[3][j] = -(moved[0] * inverse.m[0][j] + moved[1] * inverse.m[1][j] + moved[2] * inverse.m[2][j]);
  inverse.m[3][3] = 1;
  *result = inverse;
  return 1;
}

}  // namespace ktv
