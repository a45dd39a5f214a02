// KM_SurfaceBlit: two pictures, each stretched to the same place, composed row by row.
#include <atomic>
#include <cmath>
#include <cstring>
#include <vector>

#include "platform/internal.h"
#include "platform/pixels.h"
#include "platform/rectangle.h"
#include "platform/surface.h"

namespace ktv {
namespace {

// What a mode does; its low four bits never matter.
struct Mode {
  Operation operation;
  bool zeroIsFull;  // an opacity of 0 means "not given"
};
constexpr Mode kModes[] = {
    {Operation::kCopy, false}, {Operation::kOver, true},  {Operation::kInside, true},
    {Operation::kOver, true},  {Operation::kOver, false}, {Operation::kOver, false},
};

Mode ModeOf(int32_t mode) {
  uint32_t row = uint32_t(mode) >> 4;
  if (row < std::size(kModes)) return kModes[row];
  static std::atomic<bool> told;
  if (!told.exchange(true)) Log(__FILE__, __LINE__, "blit mode %d is unknown, drawn as 49\n", mode);
  return kModes[3];
}

// Buffers of a thread that draws: kept, so that a frame allocates nothing.
struct Scratch {
  std::vector<int32_t> columns;
  std::vector<int16_t> weights;
  std::vector<Weighted> rows[2], mixed;
  std::vector<uint32_t> pixels;
};

template <typename T>
T* Room(std::vector<T>& buffer, size_t count) {
  if (buffer.size() < count) buffer.resize(count);
  return buffer.data();
}

struct Position {
  int64_t index;
  int weight;  // of the next one, in 1/32768
};

// Where the middle of pixel `at` of `size` pixels lies among `sourceSize` others that cover the same length.
Position Along(int64_t at, int64_t size, int64_t sourceSize, int64_t low, int64_t high) {
  double exact = (at + 0.5) * sourceSize / size - 0.5;
  double whole = std::floor(exact);
  if (whole < low) return {low, 0};
  if (whole >= high - 1) return {high - 1, 0};
  return {int64_t(whole), std::min(int((exact - whole) * 32768), 32767)};
}

// The pixels of `at` of `size` whose middle falls on [low, high) of a source of `sourceSize`.
void KeepCovered(int64_t& from, int64_t& to, int64_t start, int64_t size, int64_t sourceSize, int64_t low,
                 int64_t high) {
  double scale = double(size) / sourceSize;
  from = std::max(from, start + int64_t(std::ceil(std::max(low * scale - 0.5, 0.0))));
  to = std::min(to, start + int64_t(std::ceil(std::min(high * scale - 0.5, double(size)))));
}

// Gives the rows of one source as they fall on the place drawn to.
class Reader {
 public:
  // `area`: the wanted part, which may stick out of the surface.
  Reader(const Surface* surface, const Box& area, const Box& place, Scratch& scratch)
      : surface_(surface), area_(area), place_(place), scratch_(scratch) {
    if (!surface) return;
    inside_ = area.And(BoxOf(nullptr, *surface)).Moved(-area.left, -area.top);
    plain_ = area.Width() == place.Width() && area.Height() == place.Height();
    pixels_ = surface->pixels.get();
    pitch_ = surface->width;
    originX_ = area.left;
    originY_ = area.top;
  }

  bool Missing() const { return !surface_; }
  bool Plain() const { return plain_; }

  // Leaves only what the source has pixels for.
  void Clip(Box& clip) const {
    if (!surface_) return;
    if (area_.Empty() || inside_.Empty()) {
      clip = {};
      return;
    }
    KeepCovered(clip.left, clip.right, place_.left, place_.Width(), area_.Width(), inside_.left,
                inside_.right);
    KeepCovered(clip.top, clip.bottom, place_.top, place_.Height(), area_.Height(), inside_.top,
                inside_.bottom);
  }

  // Reads from a copy, because drawing would overwrite what is still to be read.
  void Detach() {
    copy_.resize(inside_.Width() * inside_.Height());
    for (int64_t y = 0; y < inside_.Height(); ++y)
      memcpy(&copy_[y * inside_.Width()],
             surface_->Row(area_.top + inside_.top + y) + area_.left + inside_.left, inside_.Width() * 4);
    pixels_ = copy_.data();
    pitch_ = inside_.Width();
    originX_ = -inside_.left;
    originY_ = -inside_.top;
  }

  void Start(const Box& clip) {
    clip_ = clip;
    int64_t width = clip.Width();
    if (!surface_) {
      memset(Room(scratch_.pixels, width), 0, width * 4);
      return;
    }
    if (plain_) return;
    int32_t* columns = Room(scratch_.columns, width);
    int16_t* weights = Room(scratch_.weights, width);
    auto place = [&](int64_t x) {
      return Along(x - place_.left, place_.Width(), area_.Width(), inside_.left, inside_.right);
    };
    first_ = place(clip.left).index;
    for (int64_t i = 0; i < width; ++i) {
      Position position = place(clip.left + i);
      columns[i] = int32_t(position.index - first_);
      weights[i] = int16_t(position.weight);
    }
    count_ = columns[width - 1] + 1;
    if (first_ + count_ < inside_.right) ++count_;
    for (std::vector<Weighted>& row : scratch_.rows) Room(row, count_ + 1);
    Room(scratch_.mixed, count_ + 1);
    Room(scratch_.pixels, width);
    held_[0] = held_[1] = -1;
  }

  const uint32_t* Row(int64_t y) {
    if (!surface_) return scratch_.pixels.data();
    if (plain_) return Source(y - place_.top, clip_.left - place_.left);
    const RowFunctions& functions = Rows();
    Position position = Along(y - place_.top, place_.Height(), area_.Height(), inside_.top, inside_.bottom);
    Weighted* row = WeightedRow(position.index, position.index + 1);
    if (position.weight) {
      const Weighted* next = WeightedRow(position.index + 1, position.index);
      functions.mixRows(scratch_.mixed.data(), row, next, count_, position.weight);
      row = scratch_.mixed.data();
    }
    row[count_] = row[count_ - 1];
    functions.sample(scratch_.pixels.data(), row, scratch_.columns.data(), scratch_.weights.data(),
                     clip_.Width());
    return scratch_.pixels.data();
  }

 private:
  const uint32_t* Source(int64_t y, int64_t x) const {
    return pixels_ + (y + originY_) * pitch_ + x + originX_;
  }

  // The weighted form of a source row; the two last ones are kept, `other` among them.
  Weighted* WeightedRow(int64_t index, int64_t other) {
    int slot = held_[0] == index ? 0 : held_[1] == index ? 1 : held_[0] == other ? 1 : 0;
    Weighted* row = scratch_.rows[slot].data();
    if (held_[slot] != index) Rows().weigh(row, Source(index, first_), count_);
    held_[slot] = index;
    return row;
  }

  const Surface* surface_;
  Box area_, place_, inside_{}, clip_{};  // inside_: the part of the area that exists, from the area's corner
  Scratch& scratch_;
  bool plain_ = false;
  const uint32_t* pixels_ = nullptr;
  int64_t pitch_ = 0, originX_ = 0, originY_ = 0;
  int64_t first_ = 0, count_ = 0, held_[2] = {-1, -1};
  std::vector<uint32_t> copy_;
};

struct Picture {
  const Surface* surface;  // null: transparent
  Box area;
};

// The mean of four pixels, each colour counting by its alpha.
uint32_t Mean(const uint32_t (&pixels)[4]) {
  if ((pixels[0] & pixels[1] & pixels[2] & pixels[3]) >> 24 == 255) {
    constexpr uint32_t kEven = 0x00ff00ff;
    uint32_t even = 0x00020002, odd = 0x00020002;  // two channels at a time
    for (uint32_t pixel : pixels) {
      even += pixel & kEven;
      odd += pixel >> 8 & kEven;
    }
    return (even >> 2 & kEven) | (odd >> 2 & kEven) << 8;
  }
  uint32_t weight = 0, sums[3] = {};
  for (uint32_t pixel : pixels) {
    uint32_t alpha = pixel >> 24;
    weight += alpha;
    for (int i = 0; i < 3; ++i) sums[i] += (pixel >> 8 * i & 255) * alpha;
  }
  uint32_t result = (weight + 2) / 4 << 24;
  if (result == 0) return 0;
  for (int i = 0; i < 3; ++i) result |= (sums[i] + weight / 2) / weight << 8 * i;
  return result;
}

// Between neighbours alone, a strongly reduced picture would lose its thin lines: such a one is halved first.
SurfaceRef Reduce(Picture& picture, const Box& place) {
  auto tooLarge = [&] {
    return picture.area.Width() >= 2 * place.Width() && picture.area.Height() >= 2 * place.Height();
  };
  SurfaceRef reduced;
  if (!picture.surface || !tooLarge() || picture.area.And(BoxOf(nullptr, *picture.surface)) != picture.area)
    return reduced;
  while (tooLarge()) {
    SurfaceRef half = MakeSurface(picture.area.Width() / 2, picture.area.Height() / 2);
    if (!half) return reduced;
    for (int y = 0; y < half->height; ++y) {
      const uint32_t* upper = picture.surface->Row(picture.area.top + 2 * y) + picture.area.left;
      const uint32_t* lower = upper + picture.surface->width;
      for (int x = 0; x < half->width; ++x)
        half->Row(y)[x] = Mean({upper[2 * x], upper[2 * x + 1], lower[2 * x], lower[2 * x + 1]});
    }
    picture = {half.get(), BoxOf(nullptr, *half)};
    reduced = half;
  }
  return reduced;
}

void Blit(const Surface& target, const Box& place, Operation operation, int opacity, Picture upper,
          Picture lower) {
  if (place.Empty() || place.And(BoxOf(nullptr, target)).Empty()) return;
  SurfaceRef reduced[] = {Reduce(upper, place), Reduce(lower, place)};
  static thread_local Scratch scratch[2];
  Reader readers[] = {{upper.surface, upper.area, place, scratch[0]},
                      {lower.surface, lower.area, place, scratch[1]}};
  Box clip = place.And(BoxOf(nullptr, target));
  for (const Reader& reader : readers) reader.Clip(clip);
  if (clip.Empty()) return;

  if (operation == Operation::kCopy && !upper.surface) {
    for (int64_t y = clip.top; y < clip.bottom; ++y) memset(target.Row(y) + clip.left, 0, clip.Width() * 4);
    return;
  }
  const Picture* pictures[] = {&upper, &lower};
  for (int i = 0; i < 2; ++i) {
    bool overwritten = pictures[i]->surface == &target && pictures[i]->area.Meets(clip);
    if (overwritten && pictures[i]->area != place) readers[i].Detach();
  }
  for (Reader& reader : readers) reader.Start(clip);
  for (int64_t y = clip.top; y < clip.bottom; ++y) {
    const uint32_t* above = readers[0].Row(y);
    const uint32_t* below = operation == Operation::kCopy ? above : readers[1].Row(y);
    Rows().compose(operation, target.Row(y) + clip.left, above, below, clip.Width(), opacity);
  }
}

}  // namespace

void DrawSurface(const Surface& target, const KMRect& to, const Surface& source, const KMRect* from) {
  Box place = BoxOf(to);
  Blit(target, place, Operation::kOver, 255, {&source, BoxOf(from, source)}, {&target, place});
}

}  // namespace ktv

using namespace ktv;

int32_t KM_SurfaceBlit(int32_t destination, const KMRect* to, int32_t mode, int32_t source1,
                       const KMRect* from1, int32_t source2, const KMRect* from2, int32_t, int32_t blend2) {
  Mode how = ModeOf(mode);
  int opacity = std::clamp(blend2, 0, 255);
  if (opacity == 0 && how.zeroIsFull) opacity = 255;
  if (how.operation == Operation::kCopy && opacity == 0) source1 = source2 = 0;  // clears all of the place
  SurfaceRef target = FindSurface(destination);
  SurfaceRef first = source1 ? FindSurface(source1) : nullptr;
  SurfaceRef second = source2 ? FindSurface(source2) : nullptr;
  if (!target || (source1 && !first) || (source2 && !second)) return -1;
  auto picture = [](const SurfaceRef& surface, const KMRect* area) {
    return surface ? Picture{surface.get(), BoxOf(area, *surface)} : Picture{};
  };
  // A copy reads nothing of its second source, whose rectangle then must not clip it.
  Picture lower = how.operation == Operation::kCopy ? Picture{} : picture(second, from2);
  Blit(*target, BoxOf(to, *target), how.operation, opacity, picture(first, from1), lower);
  return 0;
}
