// The two outputs: planes, decoder windows, and how they lie over one another.
#include "platform/screens.h"

#include <algorithm>
#include <cstring>
#include <mutex>

extern "C" {
#include <libswscale/swscale.h>
}

#include "platform/internal.h"
#include "platform/pixels.h"
#include "platform/plat.h"
#include "platform/video_input.h"

namespace ktv {
namespace {

// Paints each output from the back: black, its two decoder windows, the graphics plane or the 3-D
// frame in its place, and last the cursor. The board's calls and the decoders change only `state`,
// under `lock`, and draw nothing themselves. DrawOutput works on a copy of it, whose shared
// pointers keep the pictures alive when a setter replaces them meanwhile. Scaled decoder pictures
// stay in `scaledPictures` from one composition to the next, under `drawLock`.
constexpr int kWindows = 4, kWindowOfInput = 3;
constexpr int kMostWindowSide = 4096;
// Indexed by window. DrawPlanes puts windows 0 and 1 on the panel, 2 and 3 on the TV, so each
// output can show both decoders.
constexpr int kDecoderOf[kWindows] = {0, 1, 0, 1};

struct Layer {
  int32_t own[2] = {};  // the surfaces that the board lends: picture and, on the panel, cursor
  // A handle, not a reference: DrawPlanes looks it up each time, and a destroyed surface is simply
  // left out.
  int32_t shown = 0;
  SurfaceRef frame;  // of the 3-D plane; while there is one, it is shown instead
};

struct Window {
  KMDecodeWindow place = {0, 0, kScreenWidth, kScreenHeight, 0, 0, 0, 0};
  int32_t order = 0;
};

struct State {
  int32_t tvMode = 1;
  Layer layers[kOutputs];
  bool enabled[kOutputs] = {true, true};
  KMScreenOffset margins = {};
  Window windows[kWindows];
  std::shared_ptr<const VideoFrame> pictures[2], input;

  // DrawWindow skips a window whose s1 is 0. Setting it here lets decoder 0 appear on the TV
  // before anybody calls KM_SetDecodeWindow.
  State() { windows[2].place.s1 = 1; }
};

std::mutex lock;
State state;

// The copy is short work, so setters need not wait for a whole composition.
State Snapshot() {
  std::lock_guard guard(lock);
  return state;
}

// A decoder's picture in the size of its window, kept while neither changes.
struct ScaledPicture {
  std::shared_ptr<const VideoFrame> picture;
  int width = 0, height = 0;
  SurfaceRef surface;  // a little wider than the picture: libswscale writes whole blocks
  SwsContext* scaler = nullptr;

  ~ScaledPicture() { sws_freeContext(scaler); }
};

std::mutex drawLock;  // one composition at a time; `lock` is never taken for long under it
ScaledPicture scaledPictures[kWindows];

// True when scaled.surface holds this picture in this size. Comparing pointers is enough: the
// cache keeps its picture alive, so no new one can have the same address.
bool Scale(ScaledPicture& scaled, const std::shared_ptr<const VideoFrame>& picture, int width, int height) {
  if (scaled.picture == picture && scaled.width == width && scaled.height == height) return true;
  // Rounds the width up to a multiple of 32: 1000 gives 1031 & ~31 = 1024, while 1280 stays as it
  // is.
  if (scaled.width != width || scaled.height != height || !scaled.surface)
    scaled.surface = MakeSurface((width + 31) & ~31, height + 1);
  scaled.scaler =
      sws_getCachedContext(scaled.scaler, picture->width, picture->height, AVPixelFormat(picture->format),
                           width, height, AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr, nullptr, nullptr);
  // Forgotten before the surface is overwritten. Otherwise a failure after a change from 640 to
  // 320 would leave the old picture and the width 640 noted beside a surface for 320, and a later
  // call would take that for a match.
  scaled.picture = nullptr;
  if (!scaled.surface || !scaled.scaler) return false;
  const int* colours = sws_getCoefficients(picture->colourSpace);
  // Set for each picture, since a reused context keeps the details of the one before. The output
  // has full range; brightness is 0, and contrast and saturation are 1.0 in 16.16 fixed point.
  sws_setColorspaceDetails(scaled.scaler, colours, picture->fullRange, colours, 1, 0, 1 << 16, 1 << 16);
  uint8_t* to[] = {reinterpret_cast<uint8_t*>(scaled.surface->Row(0))};
  // In bytes, and by the padded width of the surface, not by that of the picture.
  int pitch[] = {scaled.surface->width * 4};
  if (sws_scale(scaled.scaler, picture->planes, picture->pitches, 0, picture->height, to, pitch) != height)
    return false;
  scaled.picture = picture;
  scaled.width = width;
  scaled.height = height;
  return true;
}

void DrawWindow(const State& now, int index, const Surface& target) {
  const KMDecodeWindow& place = now.windows[index].place;
  // Window 3 shows the input as long as there is one, and decoder 1 otherwise.
  const auto& picture = index == kWindowOfInput && now.input ? now.input : now.pictures[kDecoderOf[index]];
  ScaledPicture& scaled = scaledPictures[index];
  // The limit on the sides bounds the cached surface: at most 4096 x 4097 pixels for a window.
  bool visible = place.s1 && picture && place.x < target.width && place.y < target.height && place.w > 0 &&
                 place.h > 0 && place.w <= kMostWindowSide && place.h <= kMostWindowSide;
  if (!visible || !Scale(scaled, picture, place.w, place.h)) {
    // A hidden window must not hold on to a decoder's picture. Its surface stays for the next
    // time.
    scaled.picture = nullptr;
    return;
  }
  // Only the picture itself, without the padding that Scale adds on the right and below.
  KMRect part = {0, 0, place.w, place.h};
  DrawSurface(target, {place.x, place.y, place.w, place.h}, *scaled.surface, &part);
}

void Blacken(const Surface& target) {
  // One run over all rows, which therefore must follow each other without gaps, as those from
  // MakeSurface do.
  FillPixels(target.Row(0), 0xff000000, int64_t(target.width) * target.height);
}

// A display reads its planes while they are painted; at worst a picture is torn. The thread sanitizer would
// call that a race, so that with it the plane is read by a function that it does not watch.
#ifdef __SANITIZE_THREAD__
__attribute__((no_sanitize("thread"))) SurfaceRef AsDisplayed(const SurfaceRef& plane) {
  SurfaceRef seen = plane ? MakeSurface(plane->width, plane->height) : nullptr;
  if (!seen) return nullptr;
  const volatile uint32_t* from = plane->pixels.get();  // volatile: no memcpy, which is watched
  uint32_t* to = seen->pixels.get();
  for (int64_t i = 0, count = int64_t(seen->width) * seen->height; i < count; ++i) to[i] = from[i];
  return seen;
}
#else
SurfaceRef AsDisplayed(const SurfaceRef& plane) { return plane; }
#endif

void DrawPlanes(const State& now, int output, const Surface& target) {
  int order[] = {output * 2, output * 2 + 1};  // from the back; of equal ones the higher number lies in front
  // The higher order is painted first, so the lower one lies in front: with order 1 for window 0
  // and 2 for window 1, window 1 is drawn first and window 0 over it.
  if (now.windows[order[0]].order < now.windows[order[1]].order) std::swap(order[0], order[1]);
  for (int index : order) DrawWindow(now, index, target);

  const Layer& layer = now.layers[output];
  KMRect whole = {0, 0, target.width, target.height};
  SurfaceRef picture = layer.frame ? layer.frame : AsDisplayed(FindSurface(layer.shown));
  if (picture) DrawSurface(target, whole, *picture);
  if (SurfaceRef cursor = AsDisplayed(FindSurface(layer.own[1]))) DrawSurface(target, whole, *cursor);
}

// Takes the state as an argument, so that it serves both a snapshot and the live state under
// `lock`.
KMSurfaceInfo PlaneSize(const State& now, int layer) {
  if (layer == kTv && now.tvMode == 0) return {720, 480};
  return {kScreenWidth, kScreenHeight};
}

// The picture's place on the TV of `width` x `height`: within the margins, when these make sense.
KMRect Visible(const KMScreenOffset& margins, int width, int height) {
  // Widened before adding, so that two large margins cannot wrap round to a small sum that passes
  // the check.
  uint64_t across = uint64_t(margins.left) + margins.right, down = uint64_t(margins.top) + margins.bottom;
  if (across >= kScreenWidth || down >= kScreenHeight) return {0, 0, width, height};
  // Margins count in pixels of the full screen, whatever the target's size. On a screen 1280 wide,
  // 64 left and right become 64 x 1920 / 1280 = 96 each on a target of 1920, which leaves 1728.
  int left = margins.left * width / kScreenWidth, top = margins.top * height / kScreenHeight;
  int right = width - margins.right * width / kScreenWidth,
      bottom = height - margins.bottom * height / kScreenHeight;
  return {left, top, std::max(right - left, 1), std::max(bottom - top, 1)};
}

}  // namespace

KMSurfaceInfo PlaneSize(int layer) {
  std::lock_guard guard(lock);
  return PlaneSize(state, layer);
}

void ShowFrame(int layer, SurfaceRef frame) {
  std::lock_guard guard(lock);
  // The old frame moves into the parameter, which outlives the guard, so its memory is given back
  // after the lock.
  std::swap(state.layers[layer].frame, frame);
}

// A null picture empties the decoder's windows.
void SetDecoderPicture(int decoder, std::shared_ptr<const VideoFrame> picture) {
  if (decoder < 0 || decoder > 1) return;
  std::lock_guard guard(lock);
  std::swap(state.pictures[decoder], picture);
}

// Null gives window 3 back to decoder 1.
void SetInputPicture(std::shared_ptr<const VideoFrame> picture) {
  std::lock_guard guard(lock);
  std::swap(state.input, picture);
}

std::shared_ptr<const VideoFrame> InputPicture() {
  std::lock_guard guard(lock);
  return state.input;
}

void DrawOutput(int output, const Surface& target) {
  State now = Snapshot();
  Blacken(target);
  // An output that is switched off stays black.
  if (!now.enabled[output]) return;
  std::lock_guard guard(drawLock);
  KMSurfaceInfo size = PlaneSize(now, output);
  KMRect place = {0, 0, target.width, target.height};
  if (output == kTv) place = Visible(now.margins, target.width, target.height);
  // At the plane's own size, without margins, everything can be painted straight into the target.
  if (place.w == size.width && place.h == size.height && target.width == size.width &&
      target.height == size.height) {
    DrawPlanes(now, output, target);
    return;
  }
  // Otherwise the output is composed in the plane's size, in which the windows' places are given,
  // and the result is scaled once into its place. What lies outside the margins stays black.
  SurfaceRef plane = MakeSurface(size.width, size.height);
  if (!plane) return;
  Blacken(*plane);
  DrawPlanes(now, output, *plane);
  DrawSurface(target, place, *plane);
}

}  // namespace ktv

using namespace ktv;

// `pixels` must hold width x height x 4 bytes; the rows follow each other without padding. A size
// that MakeSurface refuses gives -1.
int32_t Plat_CaptureOutput(int32_t output, int32_t width, int32_t height, void* pixels) {
  if (output < 0 || output >= kOutputs || !pixels) return -1;
  SurfaceRef target = MakeSurface(width, height);
  if (!target) return -1;
  DrawOutput(output, *target);
  memcpy(pixels, target->Row(0), size_t(width) * height * 4);
  return 0;
}

int32_t KM_SetHDMIOutPutMode(int32_t mode) {
  std::lock_guard guard(lock);
  state.tvMode = mode;
  return 0;
}

// The surface is made at the first request, and later ones get the same handle. 0 means that there
// is no such buffer or no memory; after a failure the next call tries again.
int32_t KM_GetGraphicsFramebufferSurface(int32_t layer, int32_t buffer) {
  bool exists = (layer == kPanel && (buffer == 0 || buffer == 1)) || (layer == kTv && buffer == 0);
  if (!exists) return 0;
  std::lock_guard guard(lock);
  Layer& plane = state.layers[layer];
  if (!plane.own[buffer]) {
    KMSurfaceInfo size = PlaneSize(state, layer);
    // Takes the surface table's lock while holding this one. The table's code must never take them
    // the other way round, or both could wait forever.
    plane.own[buffer] = KM_CreateSurface(size.width, size.height);
    // The first picture surface is shown at once, unless the guest has already chosen another.
    if (buffer == 0 && !plane.shown) plane.shown = plane.own[0];
  }
  return plane.own[buffer];
}

int32_t KM_SetGraphicsFramebuffer(int32_t layer, int32_t buffer, int32_t surface) {
  if (layer < 0 || layer >= kOutputs) return -1;
  if (buffer != 0) return 0;  // the cursor always lies on top
  SurfaceRef frame;           // given back after the lock
  std::lock_guard guard(lock);
  state.layers[layer].shown = surface;
  // Dropping the 3-D frame uncovers the surface, since DrawPlanes prefers a frame.
  std::swap(state.layers[layer].frame, frame);
  return 0;
}

int32_t KM_SetOutputEnable(int32_t output, int32_t on) {
  if (output < 0 || output >= kOutputs) return -1;
  std::lock_guard guard(lock);
  state.enabled[output] = on != 0;
  return 0;
}

int32_t HI_UNF_DISP_SetScreenOffset(int32_t, const KMScreenOffset* offset) {
  std::lock_guard guard(lock);
  // Null takes the margins away. Visible judges their values, when the TV is drawn.
  state.margins = offset ? *offset : KMScreenOffset{};
  return 0;
}

int32_t KM_MpegDecoderNtscPalSwitch(int32_t) { return 0; }
int32_t SP_VideoWindow_Drop(int32_t) { return 0; }

int32_t KM_GetDecodeWindow(int32_t window, KMDecodeWindow* place) {
  if (window < 0 || window >= kWindows || !place) return -1;
  std::lock_guard guard(lock);
  *place = state.windows[window].place;
  return 0;
}

// Replaces the whole record, s1 included. To move a window without hiding it, read its place first
// and change that.
int32_t KM_SetDecodeWindow(int32_t window, const KMDecodeWindow* place) {
  if (window < 0 || window >= kWindows || !place) return -1;
  std::lock_guard guard(lock);
  state.windows[window].place = *place;
  return 0;
}

int32_t KM_SetDecoderWindowZoder(int32_t window, int32_t order) {
  if (window < 0 || window >= kWindows) return -1;
  std::lock_guard guard(lock);
  state.windows[window].order = order;
  return 0;
}
