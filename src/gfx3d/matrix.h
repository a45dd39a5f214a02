// 4 x 4 matrices as OpenGL keeps them: m[i] is column i, the translation stands in m[3]. Each operation acts
// on the vertices before what the matrix holds already.
#pragma once

namespace ktv {

struct ESMatrix {
  float m[4][4];
};

void esMatrixLoadIdentity(ESMatrix* result);
void esTranslate(ESMatrix* result, float tx, float ty, float tz);
void esScale(ESMatrix* result, float sx, float sy, float sz);
void esRotate(ESMatrix* result, float degrees, float x, float y,
              float z);  // an axis of length 0 turns nothing
// Projections. A size that makes no sense leaves the matrix as it is.
void esFrustum(ESMatrix* result, float left, float right, float bottom, float top, float near, float far);
void esPerspective(ESMatrix* result, float fovy, float aspect, float near, float far);
void esOrtho(ESMatrix* result, float left, float right, float bottom, float top, float near, float far);
void esMatrixMultiply(ESMatrix* result, const ESMatrix* a,
                      const ESMatrix* b);                 // a acts first; result may be a or b
int esInverse(const ESMatrix* matrix, ESMatrix* result);  // of an affine matrix; 0: it has none

}  // namespace ktv
