#include "ui/window/shared_pictures.h"

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {
namespace {

struct Shared {
  std::mutex lock;
  std::unordered_map<std::string, std::weak_ptr<DrawingContext>> byFile;
};
Shared& shared = *new Shared;  // never destroyed: the windows let go of their pictures when the program ends

struct Forget {
  std::string file;

  void operator()(HDC dc) const {
    DeleteCompatibleDC(dc);
    std::lock_guard held(shared.lock);
    auto entry = shared.byFile.find(file);
    if (entry != shared.byFile.end() && entry->second.expired()) shared.byFile.erase(entry);
  }
};

Picture Known(const std::string& file) {
  std::lock_guard held(shared.lock);
  auto entry = shared.byFile.find(file);
  return entry == shared.byFile.end() ? nullptr : entry->second.lock();
}

}  // namespace

Picture SharedPicture(const KRImage& file) {
  const std::string bytes(static_cast<const char*>(file.mBitmap), size_t(file.mDataSize));
  if (Picture known = Known(bytes)) return known;
  HDC dc = CreateCompatibleDCExFromImage(ghDC, &file);
  if (!dc) return nullptr;
  Picture made(dc, Forget{bytes});
  std::lock_guard held(shared.lock);
  shared.byFile[bytes] = made;
  return made;
}

HDC ToDrawInto(Picture& picture) {
  if (!std::get_deleter<Forget>(picture)) return picture.get();
  const int width = picture->psd->xres, height = picture->psd->yres;
  if (HDC copy = CreateCompatibleDCEx(ghDC, width, height)) {
    KRBitBlt(copy, 0, 0, width, height, picture.get(), 0, 0);
    picture = OwnPicture(copy);
  }
  return picture.get();
}

}  // namespace ktv
