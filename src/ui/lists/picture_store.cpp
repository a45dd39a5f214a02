/*
 * Fetches pictures by address, brings them to the size and shape a page asks for and keeps them
 * for its next draws. Get answers at once with what there is and queues an order if need be. A
 * fetcher thread downloads and shapes the picture outside the lock, and Keep files it and notes
 * who waits. The herald thread then watches for a moment when a waiting window is on top and
 * nothing moves, and has Tell redraw it on the message thread; the redraw asks again and can now
 * find the picture.
 */
#include "ui/lists/picture_store.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <tuple>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/file.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/url.h"
#include "device/worker.h"
#include "ktv/net/http_services.h"
#include "osd/drawing.h"
#include "osd/large_pictures.h"
#include "ui/window/draw_proc.h"
#include "ui/window/motion/page_effects.h"
#include "widget/gif.h"
#include "widget/kept_pictures.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/open_windows.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/picture_store";
// A picture of 1280 by 720 counts as 3,686,400 bytes, so 18 of them fit into kMostBytes.
constexpr size_t kMostBytes = 64 << 20, kMostPictures = 512, kFetchers = 4;
constexpr int kRetryMs = 10000, kGatherMs = 40;
constexpr int kCopy = 1, kInside = 33, kOver = 49;

// ---- From a file to a shape. These contexts are nobody else's yet, so no frame waits for a lock meanwhile.

MemoryDC Decode(const KRImage& image) {
  const int width = image.mWidth, height = image.mHeight;
  // Widened before the product: that of 50000 by 50000 would not fit into an int.
  if (!image.mBitmap || width <= 0 || height <= 0 || int64_t(width) * height > kMostPixels) return nullptr;
  MemoryDC whole(CreateCompatibleDCEx(nullptr, width, height));
  if (!whole) return nullptr;
  if (const KRBitmap* bitmap = PixelsOf(image)) {
    KRFillBoxWithBitmapPart16(whole.get(), 0, 0, width, height, width, height, bitmap, 0, 0);
    return whole;
  }
  // With no plain pixels at hand the data goes through a surface, which has to be destroyed here
  // once it is copied.
  const int32_t surface = SP_Surface_CreateFromPicture(image.mType, image.mBitmap, image.mDataSize);
  if (!IsValidSurface(surface)) return nullptr;
  const KMRect all = {0, 0, width, height};
  KM_SurfaceCopy(SurfaceOf(whole.get()), &all, surface, &all);
  KM_DestorySurface(surface);
  return whole;
}

// All that makes two pictures of one address differ, ordered so that it can be part of a map's
// key. The mask counts by its handle and is read later by a fetcher, so it has to outlive the
// order.
struct Shape {
  int width, height;
  Fitting fit;
  Rounding corners;
  HDC mask;
  auto operator<=>(const Shape&) const = default;
};

Shape ShapeOf(PictureSize size, const PictureLook& look) {
  return {size.width, size.height, look.fit, look.corners, look.mask};
}

MemoryDC InShape(HDC whole, const Shape& shape) {
  if (!whole) return nullptr;
  KMRect part = WholeOf(whole), place = {0, 0, shape.width, shape.height};
  if (shape.fit == Fitting::kOwnSize) place = part;
  // A picture of 400 by 300 for a box of 200 by 100 gets height 150 and is then cut to 100. A very
  // flat one would come to 0, hence the lower bound. Fits not named here stretch the whole picture
  // over the box.
  if (shape.fit == Fitting::kToWidth) place.h = std::max(1, int(int64_t(part.h) * shape.width / part.w));
  CutToBounds(place, part, {0, 0, shape.width, shape.height});
  const int w = place.w, h = place.h;
  MemoryDC shaped(CreateCompatibleDCEx(nullptr, w, h));
  if (!shaped) return nullptr;
  HDC to = shaped.get(), below = shape.mask ? shape.mask : to;
  const KMRect under = WholeOf(below);
  BitBltDirectEx(to, 0, 0, w, h, shape.mask ? kInside : kCopy, whole, 0, 0, part.w, part.h,  //
                 below, 0, 0, under.w, under.h, 0, 255);
  if (shape.corners == Rounding::kRound)
    RoundCorners(to, place, std::max(w, h));
  else if (shape.corners != Rounding::kSquare)
    PhoneAppendMediaQRCircle(to, 0, 0, w, h, shape.corners == Rounding::kLarge);
  return shaped;
}

MemoryDC StandIn(const PictureLook& look, const Shape& shape) {
  if (const HDC* context = std::get_if<HDC>(&look.standIn)) return InShape(*context, shape);
  const KRImage* const* image = std::get_if<const KRImage*>(&look.standIn);
  if (!image || !*image) return nullptr;
  const MemoryDC whole(CreateCompatibleDCEx(nullptr, (*image)->mWidth, (*image)->mHeight));
  KRFillBoxWithPng(whole.get(), 0, 0, (*image)->mWidth, (*image)->mHeight, *image);
  return InShape(whole.get(), shape);
}

void Lay(HDC to, int x, int y, HDC picture) {
  if (!to || !picture) return;
  KMRect part = WholeOf(picture), at = {x, y, part.w, part.h};
  CutToBounds(at, part, WholeOf(to));
  if (at.w <= 0 || at.h <= 0) return;
  KRBitBltEx(to, at.x, at.y, at.w, at.h, kOver, picture, part.x, part.y, at.w, at.h,  //
             to, at.x, at.y, at.w, at.h, 0, 0);
}

// ---- Telling the windows

bool IsGone(const PictureWatcher& watcher) { return watcher.window && !IsWindowOpen(watcher.window); }

// A watcher without a window counts as on top at all times, and IsGone never drops it.
bool IsOnTop(const PictureWatcher& watcher) {
  const uint32_t top = gSecondaryTopMenuID ? gSecondaryTopMenuID : gTopMenuID ? gTopMenuID : gCurrentViewID;
  return !watcher.window || watcher.window == top;
}

void Redraw(const PictureWatcher& watcher) {
  if (watcher.redraw) return watcher.redraw();
  for (WindowRecord* window : {gpCurSecondaryTopMenu, gpCurTopMenu, gpCurClientView}) {
    if (!window || window->dwModuleID != watcher.window) continue;
    window->Draw();
    return window->Show();
  }
}

// A window asks again at each draw while the picture is on its way; without the check it would be
// redrawn once for each of these.
void AddOnce(std::vector<PictureWatcher>& watchers, const PictureWatcher& watcher) {
  if (std::find(watchers.begin(), watchers.end(), watcher) == watchers.end()) watchers.push_back(watcher);
}

// ---- The store

class Store {
 public:
  using Fetch = decltype(PictureLook::fetch);
  struct Key {
    std::string address;
    Shape shape;
    uintptr_t fetch;  // names are those of one source
    auto operator<=>(const Key&) const = default;
  };

  Store() {
    for (Worker& fetcher : fetchers_) fetcher.Start("pictures", [this](Worker& self) { Serve(self); });
    herald_.Start("pictures have come", [this](Worker& self) { Announce(self); });
  }

  StoredPicture Get(const Key& key, Fetch fetch, const PictureWatcher& watcher) {
    std::lock_guard held(lock_);
    Entry& entry = entries_[key];
    entry.lastUse = ++uses_;
    // isAsked keeps it to one order at a time, and retryAt keeps a missing picture from being
    // ordered at every draw. A new entry has retryAt 0 and is ordered at once.
    if (!entry.stored.picture && !entry.isAsked && MonotonicMs() >= entry.retryAt) {
      entry.isAsked = true;
      orders_.push_back({key, fetch});
      for (Worker& fetcher : fetchers_) fetcher.Wake();
    }
    if (entry.isAsked) AddOnce(entry.watchers, watcher);
    // Copied first, since DropOldest may erase the entry to which the reference belongs.
    const StoredPicture stored = entry.stored;
    DropOldest();
    return stored;
  }

  // Fetches nothing itself: the next Get of a missing picture places the order.
  void RetryMissing() {
    std::lock_guard held(lock_);
    for (auto& [key, entry] : entries_) entry.retryAt = 0;
  }

 private:
  struct Entry {
    StoredPicture stored = {PictureState::kOnItsWay, nullptr};
    size_t bytes = 0;
    uint64_t lastUse = 0;
    int64_t retryAt = 0;
    bool isAsked = false;
    std::vector<PictureWatcher> watchers;
  };
  struct Order {
    Key key;
    Fetch fetch;
  };

  // The lock is held.
  void DropOldest() {
    while (entries_.size() > kMostPictures || bytes_ > kMostBytes) {
      auto oldest = std::min_element(entries_.begin(), entries_.end(), [](const auto& a, const auto& b) {
        return a.second.lastUse < b.second.lastUse;
      });
      bytes_ -= oldest->second.bytes;
      // NextOrder looks entries up with [], so an order left behind would bring back an empty
      // entry.
      std::erase_if(orders_, [&](const Order& order) { return order.key == oldest->first; });
      entries_.erase(oldest);
    }
  }

  // What only closed windows have asked for is left out.
  std::optional<Order> NextOrder() {
    std::lock_guard held(lock_);
    while (!orders_.empty()) {
      Order order = std::move(orders_.front());
      orders_.pop_front();
      Entry& entry = entries_[order.key];
      std::erase_if(entry.watchers, IsGone);
      if (!entry.watchers.empty()) return order;
      // Lets a later Get order the picture again; with the flag still set it would place no order.
      entry.isAsked = false;
    }
    return {};
  }

  void Serve(Worker& self) {
    do {
      while (!self.Stopping()) {
        const std::optional<Order> order = NextOrder();
        if (!order) break;
        // No lock is held until Keep, so Get does not wait for downloads. The entry may be dropped
        // meanwhile.
        const PicturePtr image = order->fetch(order->key.address);
        MemoryDC shaped = image ? InShape(Decode(*image).get(), order->key.shape) : nullptr;
        if (!shaped) DebugLog(kSource, __LINE__, "no picture: %s", order->key.address.c_str());
        Keep(order->key, std::move(shaped));
      }
    } while (self.Wait(-1));
  }

  void Keep(const Key& key, MemoryDC shaped) {
    std::lock_guard held(lock_);
    const auto found = entries_.find(key);
    // The entry may have been dropped, or dropped, ordered again and filled by another fetcher;
    // then this result is let go.
    if (found == entries_.end() || found->second.stored.picture) return;
    Entry& entry = found->second;
    const PictureState state = shaped ? PictureState::kThere : PictureState::kMissing;
    // A retry that fails again leaves the state as it was and so causes no redraw.
    for (const PictureWatcher& watcher : std::exchange(entry.watchers, {}))
      if (state != entry.stored.state) AddOnce(due_, watcher);
    if (shaped) bytes_ += entry.bytes = size_t(4) * WidthOf(shaped) * HeightOf(shaped);
    entry.stored = {state, std::move(shaped)};
    entry.isAsked = false;
    entry.retryAt = MonotonicMs() + kRetryMs;
    DropOldest();
    herald_.Wake();
  }

  // Looks again and again while a window that has news is covered or moves.
  void Announce(Worker& self) {
    for (bool isDue = false; self.Wait(isDue ? 0 : -1);) {
      // Gives pictures that arrive close together one redraw, and paces the loop while news is
      // still due.
      SleepMs(kGatherMs);
      const bool moves = SomethingMoves();
      std::lock_guard held(lock_);
      std::erase_if(due_, IsGone);
      isDue = !due_.empty();
      if (moves || !posted_.expired() || std::none_of(due_.begin(), due_.end(), IsOnTop)) continue;
      // Its content is only `this`; what counts is its lifetime, by which posted_ tells whether a
      // call is still pending.
      const auto call = std::make_shared<Store*>(this);
      posted_ = call;
      CallOnMessageThread([call] { (*call)->Tell(); });
    }
  }

  void Tell() {
    // Asked again, as time has passed since Announce looked. Nothing is lost: due_ stays as it is,
    // and the herald goes on looking and posts another call.
    if (SomethingMoves() || GetCurLButtonDownView()) return;
    std::vector<PictureWatcher> ready;
    {
      std::lock_guard held(lock_);
      std::copy_if(due_.begin(), due_.end(), std::back_inserter(ready), IsOnTop);
      std::erase_if(due_, IsOnTop);
    }
    // Outside the lock, since a redraw can come back to Get, which takes the same lock and would
    // wait for itself forever.
    for (const PictureWatcher& watcher : ready) Redraw(watcher);
  }

  std::mutex lock_;
  std::map<Key, Entry> entries_;
  std::deque<Order> orders_;
  std::vector<PictureWatcher> due_;
  size_t bytes_ = 0;
  uint64_t uses_ = 0;
  std::weak_ptr<Store*> posted_;  // lives until the message has run, or was dropped
  Worker herald_;
  std::array<Worker, kFetchers> fetchers_;  // last: they end first
};

Store& TheStore() {
  static Store store;
  return store;
}

}  // namespace

void RetryMissingPictures() { TheStore().RetryMissing(); }

PicturePtr DownloadPicture(const std::string& address) {
  if (!NamesServer(address)) return nullptr;
  const std::string url = CheckIsLinuxServer() ? gbk::ToUtf8(address).value_or(address) : address;
  const FileHandle file(KRFileOpen(url.c_str()));
  HeapBlock<char> bytes = ReadWhole(file.get(), kPictureFile);
  PicturePtr image(KRImageCreate());
  if (!bytes || !image) return nullptr;
  const bool isGif = std::string_view(bytes.get()).starts_with("GIF8");  // the board's to fetch
  // For a GIF the bytes just read are dropped and the address is opened instead; otherwise
  // release() hands them over, so `bytes` no longer frees them.
  const int isLoaded = isGif ? OpenAnimation(image.get(), url.c_str())
                             : KRImageLoadPicFromBuff(image.get(), bytes.release(), KRFileLength(file.get()));
  return isLoaded ? std::move(image) : nullptr;
}

// Goes round the store: the caller waits for the download, and nothing is kept.
Picture DownloadScaledPicture(const std::string& address, PictureSize size) {
  const PicturePtr image = DownloadPicture(address);
  return image ? InShape(Decode(*image).get(), ShapeOf(size, {})) : nullptr;
}

PicturePtr PictureOfWebServer(const std::string& address) {
  PicturePtr image(KRImageCreate());
  return NamesServer(address) && GetPicFromApache(image.get(), address.c_str()) ? std::move(image) : nullptr;
}

StoredPicture PictureAt(std::string_view address, PictureSize size, const PictureWatcher& watcher,
                        const PictureLook& look) {
  // Such requests get an empty answer and never take an entry in the store.
  if (address.empty() || size.width <= 0 || size.height <= 0 ||
      int64_t(size.width) * size.height > kMostPixels)
    return {};
  return TheStore().Get({std::string(address), ShapeOf(size, look), uintptr_t(look.fetch)}, look.fetch,
                        watcher);
}

PictureState DrawPicture(HDC to, const KMRect& box, std::string_view address, const PictureWatcher& watcher,
                         const PictureLook& look) {
  const StoredPicture stored = PictureAt(address, {box.w, box.h}, watcher, look);
  if (stored.picture)
    Lay(to, box.x, box.y, stored.picture.get());
  else
    Lay(to, box.x, box.y, StandIn(look, ShapeOf({box.w, box.h}, look)).get());
  return stored.state;
}

}  // namespace ktv
