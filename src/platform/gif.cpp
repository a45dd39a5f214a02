// GIF animations, frame by frame, from a file or fetched from a server.
#include <gif_lib.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>
#include <vector>

extern "C" {
#include <libavformat/avio.h>
#include <libavutil/dict.h>
#include <libavutil/error.h>
}

#include "platform/internal.h"
#include "platform/rectangle.h"
#include "platform/surface.h"

namespace ktv {
namespace {

constexpr int kMostSide = 4096;
constexpr int64_t kMostFramePixels = int64_t(1) << 25;  // of one frame, also where it lies beside the picture
constexpr size_t kMostBytes = 64 << 20;
constexpr auto kFetchTime = std::chrono::seconds(8);

using Bytes = std::vector<uint8_t>;
using Clock = std::chrono::steady_clock;

// Gives the whole file or nothing: a broken transfer returns an empty vector. The eight seconds
// count for the opening and the reads together, since the callback looks at the same end time
// throughout.
Bytes Fetch(const char* url) {
  Clock::time_point end = Clock::now() + kFetchTime;
  AVIOInterruptCB late = {
      [](void* time) { return int(Clock::now() > *static_cast<Clock::time_point*>(time)); }, &end};
  AVDictionary* options = nullptr;
  av_dict_set(&options, "protocol_whitelist", "http,https,tcp,tls,httpproxy", 0);
  AVIOContext* source = nullptr;
  int result = avio_open2(&source, url, AVIO_FLAG_READ, &late, &options);
  av_dict_free(&options);
  if (result < 0) return {};
  Bytes bytes;
  uint8_t block[16384];
  int got;
  // The size is tested after the read, so stopping at 64 MiB leaves got positive and the result is
  // dropped, while a file that ends just there still meets its end.
  while ((got = avio_read_partial(source, block, sizeof block)) > 0 && bytes.size() < kMostBytes)
    bytes.insert(bytes.end(), block, block + got);
  avio_closep(&source);
  bool whole = got == AVERROR_EOF || got == 0;
  return whole ? bytes : Bytes{};
}

// Opened at its end, the file tells its size by tellg. Missing, empty, too large and partly read
// files give an empty vector, with which DGifOpen fails later.
Bytes Load(const char* address) {
  if (!strncasecmp(address, "http://", 7) || !strncasecmp(address, "https://", 8)) return Fetch(address);
  std::ifstream file(address, std::ios::binary | std::ios::ate);
  std::streamoff size = file ? std::streamoff(file.tellg()) : 0;
  if (size <= 0 || size > std::streamoff(kMostBytes)) return {};
  Bytes bytes(size);
  file.seekg(0).read(reinterpret_cast<char*>(bytes.data()), size);
  return file ? bytes : Bytes{};
}

class Animation {
 public:
  // The canvas needs the screen size, which DGifOpen reads, so Rewind runs first and must cope
  // with a null canvas_. Where opening fails or a side exceeds 4096, the canvas stays null and
  // KM_GIF_DecoderOpen refuses the animation.
  explicit Animation(Bytes bytes) : bytes_(std::move(bytes)) {
    Rewind();
    if (gif_)
      canvas_ = gif_->SWidth <= kMostSide && gif_->SHeight <= kMostSide
                    ? MakeSurface(gif_->SWidth, gif_->SHeight)
                    : nullptr;
  }
  Animation(const Animation&) = delete;
  ~Animation() { Close(); }

  const Surface* Canvas() const { return canvas_.get(); }

  // The next whole frame lies in the canvas. False: the animation has ended, and starts anew.
  bool Next(int* delay) {
    std::lock_guard guard(lock_);
    // Starts from the defaults in each call, so a transparent colour or delay applies to the one
    // image that follows it. DelayTime counts hundredths of a second: 7 becomes 70 ms.
    GraphicsControlBlock control = {DISPOSAL_UNSPECIFIED, false, 0, NO_TRANSPARENT_COLOR};
    GifRecordType type;
    while (gif_ && DGifGetRecordType(gif_, &type) == GIF_OK) {
      if (type == EXTENSION_RECORD_TYPE) {
        if (!ReadExtension(control)) break;
      } else if (type == IMAGE_DESC_RECORD_TYPE) {
        if (!ReadImage(control)) break;
        *delay = control.DelayTime * 10;
        return true;
      } else {
        break;
      }
    }
    // The terminator, a damaged record and a null gif_ end here alike, and the next call tries the
    // first frame again.
    Rewind();
    return false;
  }

 private:
  static int Read(GifFileType* gif, GifByteType* to, int count) {
    auto* self = static_cast<Animation*>(gif->UserData);
    int given = int(std::min<size_t>(count, self->bytes_.size() - self->position_));
    std::copy_n(self->bytes_.data() + self->position_, given, to);
    self->position_ += given;
    return given;
  }

  void Close() {
    int error;
    if (gif_) DGifCloseFile(gif_, &error);
    gif_ = nullptr;
  }

  void Rewind() {
    Close();
    // DGifOpen reads the header through Read at once, so the position must be back at zero before
    // it.
    position_ = 0;
    int error;
    gif_ = DGifOpen(this, Read, &error);
    disposal_ = DISPOSE_DO_NOT;
    if (canvas_) std::fill_n(canvas_->Row(0), size_t(canvas_->width) * canvas_->height, 0);
  }

  bool ReadExtension(GraphicsControlBlock& control) {
    int code;
    GifByteType* block;
    if (DGifGetExtension(gif_, &code, &block) != GIF_OK) return false;
    if (code == GRAPHICS_EXT_FUNC_CODE && block) DGifExtensionToGCB(block[0], block + 1, &control);
    // The blocks must be read to the end, or the next record type would be taken from the middle
    // of the extension.
    while (block)
      if (DGifGetExtensionNext(gif_, &block) != GIF_OK) return false;
    return true;
  }

  // Takes the last frame away as it asked for.
  void Dispose() {
    if (disposal_ == DISPOSE_BACKGROUND)
      for (int64_t y = place_.top; y < place_.bottom; ++y)
        std::fill(canvas_->Row(y) + place_.left, canvas_->Row(y) + place_.right, 0);
    if (disposal_ == DISPOSE_PREVIOUS) std::copy(before_.begin(), before_.end(), canvas_->Row(0));
  }

  bool ReadImage(const GraphicsControlBlock& control) {
    if (DGifGetImageDesc(gif_) != GIF_OK) return false;
    const GifImageDesc& image = gif_->Image;
    const ColorMapObject* colours = image.ColorMap ? image.ColorMap : gif_->SColorMap;
    if (!colours || image.Width < 1 || int64_t(image.Width) * image.Height > kMostFramePixels) return false;
    // The last frame is taken away this late so that the caller could use it until now. Dispose
    // needs the old disposal_, place_ and before_, which are overwritten below.
    Dispose();
    disposal_ = control.DisposalMode;
    // Cut to the canvas: an image 20 wide at left 90 on a canvas of 100 gets 90 to 100.
    place_ =
        Box{image.Left, image.Top, int64_t(image.Left) + image.Width, int64_t(image.Top) + image.Height}.And(
            BoxOf(nullptr, *canvas_));
    if (place_.Empty()) place_ = {};
    // Saved after Dispose and before drawing, so it holds the canvas without this frame.
    if (disposal_ == DISPOSE_PREVIOUS)
      before_.assign(canvas_->Row(0), canvas_->Row(0) + size_t(canvas_->width) * canvas_->height);

    // Indices past the colour table meet a zero and draw a clear pixel.
    uint32_t palette[256] = {};
    for (int i = 0; i < std::min(colours->ColorCount, 256); ++i) {
      const GifColorType& colour = colours->Colors[i];
      palette[i] = 0xff000000 | colour.Red << 16 | colour.Green << 8 | colour.Blue;
    }
    line_.resize(image.Width);
    struct Pass {
      int start, step;
    };
    // An interlaced image of ten lines comes as 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
    constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kInOrder[] = {{0, 1}};
    const Pass* passes = image.Interlace ? kInterlaced : kInOrder;
    for (int pass = 0; pass < (image.Interlace ? 4 : 1); ++pass)
      for (int y = passes[pass].start; y < image.Height; y += passes[pass].step) {
        // Lines beside the canvas are decoded too, as the compressed data has to be read in order.
        if (DGifGetLine(gif_, line_.data(), image.Width) != GIF_OK) return false;
        DrawLine(image.Top + y, image.Left, palette, control.TransparentColor);
      }
    return true;
  }

  void DrawLine(int64_t y, int left, const uint32_t* palette, int transparent) {
    if (y < place_.top || y >= place_.bottom) return;
    uint32_t* row = canvas_->Row(y);
    for (int64_t x = place_.left; x < place_.right; ++x)
      if (int index = line_[x - left]; index != transparent) row[x] = palette[index];
  }

  std::mutex lock_;
  const Bytes bytes_;
  size_t position_ = 0;
  GifFileType* gif_ = nullptr;
  SurfaceRef canvas_;
  int disposal_ = DISPOSE_DO_NOT;  // of the last frame
  Box place_ = {};                 // where it was drawn
  std::vector<uint32_t> before_;   // the canvas under it, when it asked for that
  std::vector<GifByteType> line_;
};

std::mutex lock;
std::map<int32_t, std::shared_ptr<Animation>> animations;
int32_t lastHandle = 0;

}  // namespace
}  // namespace ktv

using namespace ktv;

int32_t KM_GIF_DecoderOpen(const char* address, int32_t* width, int32_t* height) {
  if (!address || !width || !height) return 0;
  auto animation = std::make_shared<Animation>(Load(address));
  if (!animation->Canvas()) return 0;
  *width = animation->Canvas()->width;
  *height = animation->Canvas()->height;
  std::lock_guard guard(lock);
  animations.emplace(++lastHandle, std::move(animation));
  return lastHandle;
}

// Zero stands for an unknown handle, null arguments and the end of the animation, after which the
// next call gives the first frame. The lock covers the search alone, and the shared pointer keeps
// the animation alive if it is closed during the decoding. The pixels belong to the canvas: the
// next read overwrites them.
int32_t KM_GIF_DecoderReadFrame(int32_t decoder, void** pixels, int32_t* delay) {
  if (!pixels || !delay) return 0;
  std::shared_ptr<Animation> animation;
  {
    std::lock_guard guard(lock);
    auto found = animations.find(decoder);
    if (found == animations.end()) return 0;
    animation = found->second;
  }
  int wait = 0;
  if (!animation->Next(&wait)) return 0;
  *delay = wait;
  *pixels = animation->Canvas()->pixels.get();
  return animation->Canvas()->width * animation->Canvas()->height * 4;
}

int32_t KM_GIF_DecoderClose(int32_t decoder) {
  std::lock_guard guard(lock);
  animations.erase(decoder);
  return 0;
}
