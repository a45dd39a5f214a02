/*
 * Keeps one entry for equal picture files and decodes it when somebody first reads from it. An
 * entry lives while it has users, readers or decoded pixels; the decoded ones form a list, and
 * when their pixel count passes a limit, the least recently drawn ones without a reader lose their
 * surface. A SurfaceToRead counts as a reader, so a kept surface stays valid until it is
 * destroyed. files.lock guards the entries and the list and is let go during decoding. TakePixels
 * turns a device that draws from such a file into one with a surface of its own.
 */
#include "widget/kept_pictures.h"

#include <unistd.h>

#include <algorithm>
#include <list>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "device/log.h"
#include "platform/board.h"
#include "widget/image.h"
#include "widget/screen_device.h"

namespace ktv {

struct PictureFile {
  const std::string* bytes = nullptr;
  int32_t type = 0, width = 0, height = 0;
  // users counts the uses handed out by KeepPictureFile, readers the living SurfaceToRead objects.
  // While either is above 0 the entry stays, and readers also protect the surface.
  int users = 0, readers = 0;
  bool isBroken = false;
  int32_t surface = 0;                        // 0: not decoded, or its pixels had to go
  std::list<PictureFile*>::iterator place{};  // among the decoded ones
};

namespace {

constexpr char kSource[] = "widget/kept_pictures";
constexpr int64_t kMostPixels = (32 << 20) / 4;  // nine pictures of the panel's size

// The end of a file holds the check sum of its pixels.
struct HashOfEnd {
  using is_transparent = void;
  size_t operator()(std::string_view file) const {
    constexpr size_t kEnd = 64;
    return std::hash<std::string_view>()(file.substr(file.size() - std::min(file.size(), kEnd))) ^
           file.size();
  }
};

struct Files {
  std::mutex lock;
  // An unordered_map keeps its elements in place when it grows, so pointers to a PictureFile and
  // to its key stay good until the entry is erased.
  std::unordered_map<std::string, PictureFile, HashOfEnd, std::equal_to<>> all;
  std::list<PictureFile*> decoded;  // the last one drawn comes first
  int64_t pixels = 0;
};
Files& files = *new Files;  // never destroyed: the windows let go of their pictures when the program ends

int64_t PixelsOf(const PictureFile& file) { return int64_t{file.width} * file.height; }

// With the lock held, like all below.
void ForgetUnused(PictureFile& file) {
  // May destroy file, so the caller must not touch it afterwards.
  if (file.users == 0 && file.readers == 0 && !file.surface) files.all.erase(files.all.find(*file.bytes));
}

void DropOldPixels() {
  for (auto place = files.decoded.end(); files.pixels > kMostPixels && place != files.decoded.begin();) {
    PictureFile& file = **--place;
    // A surface being read has to stay, so the total can remain above the limit until a later
    // call.
    if (file.readers > 0) continue;
    place = files.decoded.erase(place);
    files.pixels -= PixelsOf(file);
    KM_DestorySurface(std::exchange(file.surface, 0));
    ForgetUnused(file);
  }
}

void KeepPixels(PictureFile& file, int32_t surface) {
  file.surface = surface;
  files.decoded.push_front(&file);
  file.place = files.decoded.begin();
  files.pixels += PixelsOf(file);
  DropOldPixels();
}

// In the size that the picture claims, whatever comes out of the decoder.
int32_t DecodeFile(const PictureFile& file) {
  int32_t surface = SP_Surface_CreateFromPicture(file.type, file.bytes->data(), int32_t(file.bytes->size()));
  if (!IsValidSurface(surface)) {
    KRDebugFunction(kSource, __LINE__, "create surface error\n");
    usleep(100);
    surface = SP_Surface_CreateFromPicture(file.type, file.bytes->data(), int32_t(file.bytes->size()));
  }
  if (!IsValidSurface(surface)) {
    KRDebugFunction(kSource, __LINE__, "create surface error 2\n");
    return 0;
  }
  KMSurfaceInfo size = {};
  KM_GetSurfaceInfo(surface, &size);
  if (size.width == file.width && size.height == file.height) return surface;
  // PixelsOf counts the claimed size, so the kept surface must really have it, or the total would
  // be wrong.
  const int32_t whole = KM_CreateSurface(file.width, file.height);
  const KMRect all = {0, 0, size.width, size.height};
  KM_SurfaceCopy(whole, &all, surface, &all);
  KM_DestorySurface(surface);
  return whole;
}

}  // namespace

void LeavePictureFile::operator()(PictureFile* file) const {
  std::lock_guard held(files.lock);
  --file->users;
  ForgetUnused(*file);
}

PictureFileUse KeepPictureFile(const KRImage& image) {
  if (!image.mBitmap || image.mDataSize <= 0 || image.mWidth <= 0 || image.mHeight <= 0) return nullptr;
  const std::string_view bytes(static_cast<const char*>(image.mBitmap), size_t(image.mDataSize));
  std::lock_guard held(files.lock);
  auto found = files.all.find(bytes);
  if (found == files.all.end()) {
    found = files.all.try_emplace(std::string(bytes)).first;
    found->second.bytes = &found->first;
    found->second.type = image.mType;
    found->second.width = image.mWidth;
    found->second.height = image.mHeight;
  }
  ++found->second.users;
  return PictureFileUse(&found->second);
}

// ---- Reading

// Others go on with their pictures while this one is decoded.
void SurfaceToRead::Read(std::unique_lock<std::mutex>& held) {
  // Counted before the lock opens, so the entry can't vanish during decoding, nor its surface
  // afterwards. surface is looked at again once the lock is back, as two readers may decode the
  // same file at once.
  ++file_->readers;
  if (file_->surface) {
    files.decoded.splice(files.decoded.begin(), files.decoded, file_->place);
  } else if (!file_->isBroken) {
    held.unlock();
    const int32_t decoded = DecodeFile(*file_);
    held.lock();
    if (file_->surface)
      KM_DestorySurface(decoded);  // another reader was faster
    else if (decoded)
      KeepPixels(*file_, decoded);
    else
      file_->isBroken = true;
  }
  surface_ = file_->surface;
}

SurfaceToRead::SurfaceToRead(const PictureFileUse& file) : file_(file.get()) {
  if (!file_) return;
  std::unique_lock held(files.lock);
  Read(held);
}

SurfaceToRead::SurfaceToRead(HDC hdc) : SurfaceToRead(hdc ? hdc->psd : nullptr) {}

SurfaceToRead::SurfaceToRead(const ScreenDevice* psd) {
  if (psd && IsPictureFile(*psd)) {
    std::unique_lock held(files.lock);
    file_ = psd->file;
    if (file_) Read(held);  // or somebody has just drawn into it
  }
  if (!file_ && psd && psd->surface) surface_ = *psd->surface;
}

SurfaceToRead::~SurfaceToRead() {
  if (!file_) return;
  std::lock_guard held(files.lock);
  --file_->readers;
  ForgetUnused(*file_);
}

void TakePixels(ScreenDevice* psd) {
  const int32_t surface = KM_CreateSurface(psd->xres, psd->yres);
  const KMRect all = {0, 0, psd->xres, psd->yres};
  KM_SurfaceCopy(surface, &all, SurfaceToRead(psd), &all);
  KMSurfaceMemory memory = {};
  KM_GetSurfaceMemory(surface, &memory);

  // Declared before held, so destroyed after the lock is open: its deleter takes files.lock, and
  // one thread can't lock a std::mutex twice.
  PictureFileUse file;
  std::lock_guard held(files.lock);
  if (!psd->file) {  // another thread was faster
    KM_DestorySurface(surface);
    return;
  }
  psd->surface = new int32_t(surface);
  psd->addr = static_cast<uint8_t*>(memory.address);
  file.reset(psd->file);
  // Comes last, with release order: whoever sees the null with an acquire load also sees surface
  // and addr set.
  __atomic_store_n(&psd->file, nullptr, __ATOMIC_RELEASE);
}

}  // namespace ktv
