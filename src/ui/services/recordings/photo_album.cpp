#include "ui/services/recordings/photo_album.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "gfx3d/image.h"
#include "ktv/net/query.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pictures.h"
#include "widget/fitting.h"
#include "widget/krdc.h"

namespace ktv {

std::string PhotoFile(int user, std::string_view file) {
  if (user < 1 || file.empty()) return {};
  return std::to_string(user) + "\\photo\\" + std::string(file);
}

Picture PhotoAlbum::Get(int index) {
  if (index < 0 || size_t(index) >= files_.size() || files_[size_t(index)].empty()) return nullptr;
  const int page = index / kind_.places;
  std::lock_guard held(lock_);
  if (auto found = pages_.find(page); found != pages_.end())
    return found->second[size_t(index % kind_.places)];
  if (std::find(wanted_.begin(), wanted_.end(), page) == wanted_.end()) wanted_.push_back(page);
  return nullptr;
}

namespace {

// A BMP of 32 bits whose rows come top first.
Picture ReadPhoto(char* bytes, int size) {
  KRBitmap bitmap = {};
  if (HstBitmapLoad(&bitmap, bytes, size) < 0 || bitmap.bmWidth == 0) return nullptr;
  const int width = int(bitmap.bmWidth), height = int(bitmap.bmHeight);
  HDC photo = CreateCompatibleDCEx(nullptr, width, height);
  if (photo) KRFillBoxWithBitmap(photo, 0, 0, width, height, &bitmap);
  return OwnPicture(photo);
}

}  // namespace

std::optional<int> PhotoAlbum::NextWanted() {
  std::lock_guard held(lock_);
  std::erase_if(wanted_, [this](int page) { return pages_.contains(page); });
  if (wanted_.empty()) return {};
  const int page = wanted_.back();  // the guest looks at it now
  wanted_.pop_back();
  return page;
}

std::vector<Picture> PhotoAlbum::Fetch(int page) const {
  constexpr int kHead = 4;
  std::vector<Picture> photos(size_t(kind_.places));
  CommandLine question(kind_.command);
  int asked = 0;
  auto fileOf = [&](int n) {
    const size_t index = size_t(page * kind_.places + n);
    return index < files_.size() ? files_[index] : std::string();
  };
  for (int n = 0; n < kind_.places; ++n) {
    const std::string file = fileOf(n);
    asked += !file.empty();
    question.Add(std::to_string(n + 1), file.empty() ? "NULL" : file);
  }
  const int size = 54 + kind_.side * kind_.side * 4;
  auto answer = Query<char>(Ask::kPictures, question.End());
  const int whole = std::min(asked, (int(answer.size()) - kHead) / size);  // those cut off have no photo
  if (whole < 1) return {};
  HeapBlock<char> bytes(answer.release());
  for (int n = 0, place = 0; n < kind_.places && place < whole; ++n)
    if (!fileOf(n).empty()) photos[size_t(n)] = ReadPhoto(bytes.get() + kHead + size * place++, size);
  return photos;
}

bool PhotoAlbum::FetchWanted() {
  constexpr size_t kKept = 8;
  while (const auto page = NextWanted()) {
    std::vector<Picture> photos = Fetch(*page);
    if (photos.empty()) continue;
    std::lock_guard held(lock_);
    pages_[*page] = std::move(photos);
    order_.push_back(*page);
    if (order_.size() > kKept) {
      pages_.erase(order_.front());
      order_.erase(order_.begin());
    }
    return true;
  }
  return false;
}

void PaintCover(HDC to, int y, const Picture& cover) {
  constexpr int kSide = 80;
  const HDC source = cover ? cover.get() : ghSquareSongDefaultDC;
  if (!source) return;
  KRBitBltEx(to, 0, y, kSide, kSide, 17, source, 0, 0, WidthOf(source), HeightOf(source), to, 0, y, kSide,
             kSide, 0, 255);
  PhoneAppendMediaQRCircle(to, 0, y, kSide, kSide, 0);
}

void ShowLatecomers(ColumnBand& band) {
  constexpr int kTries = 20, kPause = 50;
  band.RepaintAll();
  GFX3D_MakeCurrent_NO();
  for (int n = 0; n < kTries; ++n, SleepMs(kPause)) {
    TryWindows windows;
    if (!windows) continue;
    if (band.IsOn(gpCurClientView) && !gpCurTopMenu) gpCurClientView->Show();
    return;
  }
}

}  // namespace ktv
