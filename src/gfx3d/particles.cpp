// Stars that fly off an ellipse, and bubbles in a box.
#include <algorithm>
#include <cmath>
#include <ctime>
#include <random>
#include <utility>
#include <vector>

#include "device/log.h"
#include "gfx3d/effects.h"
#include "widget/fitting.h"
#include "widget/screens.h"

namespace ktv {
namespace {

// Keeps one pool of particle records that stars and bubbles share, so starting either effect wipes
// out the other. For stars, Get_Star_TEXTURE puts the picture into its slot and Init_Star sizes
// the pool and fills in the first batch; after that each frame takes an Update and then a Render.
// Bubbles are all made by Init_PaoPao and moved by Update_PaoPao, and are not drawn here:
// Particles hands out the records.
constexpr int kStarSlot = 293, kStarSize = 128;
constexpr float kSpread = 3.14f / 3;  // to both sides of straight outward

std::vector<Particle> particles;
std::minstd_rand numbers;

// One of 256 evenly spaced values, both ends included: a draw of 51 between 0 and 1 gives 0.2.
float frand(float a, float b) { return a + (b - a) * (numbers() % 256) / 255; }

void Start(const ParticleParam& params) {
  // The seed counts whole seconds, so two starts within the same second repeat the same numbers.
  numbers.seed(uint32_t(time(nullptr)));
  particles.assign(std::max(params.nCapacity, 0), {});
}

// Fills up to n free records.
template <typename Make>
void AddParticles(int n, Make make) {
  // Passes make the number of the new particle, counted from 0. When the pool is full the
  // remaining ones are dropped, as the pool never grows here.
  int made = 0;
  for (Particle& particle : particles) {
    if (made >= n) return;
    if (!particle.nActive) particle = make(made++);
  }
}

void AddPar(int n, const ParticleParam& p) {
  AddParticles(n, [&p](int) {
    Particle star = {};
    star.fY = frand(-p.fRadiusY, p.fRadiusY);
    const float part = p.fRadiusY != 0 ? star.fY / p.fRadiusY : 0;
    // Solves the ellipse for x: with radii 2 and 1 and y = 0.6, x is 2 * 0.8 = 1.6. The max keeps
    // rounding from putting a negative number under the root. A vertical radius of 0 leaves the
    // two points at the ends of the horizontal one.
    star.fX = std::fabs(p.fRadiusX) * std::sqrt(std::max(1 - part * part, 0.0f));
    if (numbers() % 2 == 0) star.fX = -star.fX;
    // The direction from the centre to the star, turned at random by up to 60 degrees either way.
    const float outward = std::atan2(star.fY, star.fX), angle = frand(outward - kSpread, outward + kSpread);
    star.fVX = p.fSpeed * std::cos(angle), star.fVY = p.fSpeed * std::sin(angle);
    star.fSize = frand(0.5f, 1);
    star.fAlpha = 1;
    star.nActive = 1;
    star.fR = frand(0, 1), star.fG = frand(0, 1), star.fB = frand(0, 1);
    return star;
  });
}

void AddPar_PaoPao(int n, const ParticleParam& p) {
  AddParticles(n, [&p, n](int i) {
    Particle bubble = {};
    // Here the radii serve as the centre of the swarm and fSpeed as its depth. The angle covers
    // the full circle, so both signs of side spread bubbles over the same ring of radius 0.2,
    // which the random offsets then blur.
    const float angle = frand(-3.14f, 3.14f), side = i < n / 2 ? -0.2f : 0.2f;
    bubble.fAlpha = frand(0.9f, 1);
    bubble.fSize = frand(0.05f, 0.3f);
    bubble.fX = p.fRadiusX + side * std::cos(angle) + frand(-0.1f, 0.1f);
    bubble.fY = p.fRadiusY + side * std::sin(angle) + frand(-0.1f, 0.1f);
    bubble.fZ = p.fSpeed + frand(-0.1f, 0.1f);
    bubble.fVX = frand(-1, 1) * 25, bubble.fVY = frand(-1, 1) * 25;
    bubble.nActive = 1;
    return bubble;
  });
}

void Move(Particle& particle, float time) {
  particle.fX += particle.fVX * time;
  particle.fY += particle.fVY * time;
  particle.fZ += particle.fVZ * time;
}

// A wall by its normal, which points into the box, and its distance from the middle.
struct Wall {
  float x, y, distance;
};
constexpr Wall g_Plane[] = {{-1, 0, -2.3f}, {0, -1, -1.5f}, {1, 0, -2.3f}, {0, 1, -1.5f}};

// Positive inside the box, 0 on the wall, negative behind it: x = 2 is 0.3 away from the right
// wall.
float PointDistPlane(const Wall& wall, float x, float y) { return wall.x * x + wall.y * y - wall.distance; }

// Throws a bubble back that is about to meet a wall.
void CollisionDetection(Particle& bubble) {
  constexpr float ahead = 0.02f, near = 0.5f;
  for (const Wall& wall : g_Plane) {
    const float now = PointDistPlane(wall, bubble.fX, bubble.fY);
    const float then = PointDistPlane(wall, bubble.fX + bubble.fVX * ahead, bubble.fY + bubble.fVY * ahead);
    // Turns the bubble if it would come within 0.5 of the wall or cross it. At x = 1.7 with a
    // speed of 10 to the right, the distance would fall from 0.6 to 0.4, so it turns. The look
    // ahead is a fixed time and does not follow fTimeStep.
    if (std::fabs(then) >= near && now * then >= 0) continue;
    const float speed = bubble.fVX * wall.x + bubble.fVY * wall.y;
    // Reverses only the part of the velocity along the normal: (10, 3) at the right wall becomes
    // (-10, 3). The next wall is tested with the new velocity, so a corner can turn both parts.
    bubble.fVX -= 2 * speed * wall.x;
    bubble.fVY -= 2 * speed * wall.y;
  }
}

}  // namespace

// Includes free records, so readers must check nActive. The span must be fetched again after
// either Init function, which refills the pool.
std::span<const Particle> Particles() { return particles; }

void Init_Star(ParticleParam params) {
  // Must come first, since AddPar can only fill records that the pool already has.
  Start(params);
  AddPar(params.nFirst, params);
}

void Update(int frame, ParticleParam params) {
  // No stars are added in the last nTail frames, so that the flying ones can die out: with 60
  // frames and a tail of 15, frames 0 to 44 add some.
  if (frame < params.nFrames - params.nTail) AddPar(params.nPerFrame, params);
  for (Particle& star : particles) {
    if (!star.nActive) continue;
    star.fAge += params.fTimeStep;
    Move(star, params.fTimeStep);
    // Fading, shrinking and spinning go by calls, while age and movement go by fTimeStep. A star
    // fades out over ten calls, whatever the time step.
    star.fAlpha -= 0.1f;
    star.fSize = std::max(star.fSize - 0.1f, 0.01f);
    star.fAngle += 30;
    // Frees the record, which the next Update may fill again.
    if (star.fAge >= params.fLifetime) star.nActive = 0;
  }
}

void Render(int, ParticleParam params) {
  GFX3D_Display_Clear3D(ghDisplay);
  for (const Particle& star : particles)
    if (star.nActive)
      GFX3D_Object_Draw3D_Star(gh3DObject[kStarSlot], star.fX + params.fOffsetX, star.fY + params.fOffsetY,
                               star.fSize, star.fAlpha);
  GFX3D_Display_Show(ghDisplay);
}

int Get_Star_TEXTURE(const void* bmp, int length) {
  if (!bmp || length < 1) return 0;
  // The caller's bytes are const; the loader gets a copy that it may write to.
  std::vector<uint8_t> bytes(static_cast<const uint8_t*>(bmp), static_cast<const uint8_t*>(bmp) + length);
  KRBitmap bitmap = {};
  if (HstBitmapLoad(&bitmap, bytes.data(), length) < 0 || !bitmap.bmBits) return 0;
  const MemoryDC picture(CreateCompatibleDCEx(ghDC, bitmap.bmWidth, bitmap.bmHeight));
  if (!picture) return 0;
  KRFillBoxWithBitmap(picture.get(), 0, 0, bitmap.bmWidth, bitmap.bmHeight, &bitmap);

  // The old star goes only once the new picture has been decoded, so a bad bitmap leaves it in
  // place. The object goes before the image it points to, and the slots are emptied so that a
  // failure below leaves null and no dangling pointer.
  GFX3D_Object_Destroy(std::exchange(gh3DObject[kStarSlot], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[kStarSlot], nullptr));
  GFX3D_Image* image = gh3DImage[kStarSlot] =
      GFX3D_Image_Create(ghDisplay, nullptr, kStarSize, kStarSize, kStarSlot);
  if (!image) return KRDebugFunction("test/Effect3D", __LINE__, "Create 3DImage Error...\n"), 0;
  GFX3D_Image_Update(image, picture.get(), 0, 0, kStarSize, kStarSize);
  gh3DObject[kStarSlot] = GFX3D_Object_Create(ghDisplay, image);
  return 1;
}

void Init_PaoPao(ParticleParam params) {
  Start(params);
  // Fills the whole pool at once; Update_PaoPao adds none, so the number of bubbles only falls.
  AddPar_PaoPao(params.nCapacity, params);
}

int Update_PaoPao(int, ParticleParam params) {
  for (Particle& bubble : particles) {
    if (!bubble.nActive) continue;
    bubble.fAge += params.fTimeStep;
    // The limit is drawn anew in each call: no bubble bursts before age 0.15, about half of those
    // tested at 0.25 do, and at 0.35 each one does.
    bubble.nActive = bubble.fAge < frand(0.15f, 0.35f);
    if (!bubble.nActive) continue;
    Move(bubble, params.fTimeStep);
    // Tests the place just reached; a changed velocity takes effect with the next call.
    CollisionDetection(bubble);
  }
  return 1;
}

}  // namespace ktv
