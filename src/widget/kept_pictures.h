// Files of pictures, decoded while somebody draws from them. Equal files are kept once, and so are the pixels
// of those that were drawn last: a skin has far more pictures than are ever seen at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "device/patience.h"
#include "widget/dc.h"

namespace ktv {

// Phones make photos of more than 20 MB.
constexpr AnswerLimits kPictureFile = {kAnswer.beginMs, kAnswer.bytesASecond, kAnswer.mostMs, 64 << 20};

struct PictureFile;
struct ScreenDevice;

struct LeavePictureFile {
  void operator()(PictureFile* file) const;
};
using PictureFileUse = std::unique_ptr<PictureFile, LeavePictureFile>;

PictureFileUse KeepPictureFile(const KRImage& image);  // of a PNG or JPEG picture; null: it has no file

// The surface of a picture or a context, to read from it as long as this lives. 0: it can't be decoded.
class SurfaceToRead {
 public:
  explicit SurfaceToRead(const PictureFileUse& file);
  explicit SurfaceToRead(const ScreenDevice* psd);
  explicit SurfaceToRead(HDC hdc);
  ~SurfaceToRead();
  SurfaceToRead(const SurfaceToRead&) = delete;
  SurfaceToRead& operator=(const SurfaceToRead&) = delete;

  operator int32_t() const { return surface_; }

 private:
  void Read(std::unique_lock<std::mutex>& held);

  PictureFile* file_ = nullptr;
  int32_t surface_ = 0;
};

}  // namespace ktv
