// Pictures by their address: heads, posters, photos. Nobody waits for one: it is fetched in the background,
// brought into shape and kept, and the window that asked is drawn again when it has come.
//
//   DrawPicture(to, {x, y, 50, 50}, user.address, {kUserRankingPage},
//               {.corners = Rounding::kSmall, .standIn = gpApachePic[46]});
//
// Every function may be called on any thread, at every Draw.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

#include "platform/board.h"
#include "ui/window/window.h"
#include "widget/image.h"

namespace ktv {

// Who hears that pictures have come, or turned out to be missing: once for all that came together, on the
// message thread, when nothing glides, no finger is down and no pop-up covers the window. A window that has
// closed hears nothing.
struct PictureWatcher {
  uint32_t window = 0;         // its dwModuleID; 0: a bar, which is always there
  void (*redraw)() = nullptr;  // null: the window's Draw and Show
  bool operator==(const PictureWatcher&) const = default;
};

enum class Fitting : uint8_t {
  kStretch,  // to the box
  kToWidth,  // in proportion; what reaches below the box is cut off
  kOwnSize,  // from the box's top left corner, cut to the box
};
enum class Rounding : uint8_t { kSquare, kSmall, kLarge, kRound };  // 4 pixels, 12 pixels, a circle

// The picture of an address, null when it can't be had. Waits for the network; never opens a file of the box.
PicturePtr DownloadPicture(const std::string& address);
Picture DownloadScaledPicture(const std::string& address, PictureSize size);  // stretched to that size
PicturePtr PictureOfWebServer(const std::string& address);  // or of another one, when the venue's is away

struct PictureLook {
  Fitting fit = Fitting::kStretch;
  Rounding corners = Rounding::kSquare;
  HDC mask = nullptr;  // of the skin: the picture is seen where it is opaque
  // Drawn in the same shape while the picture is on its way, and when it is missing.
  std::variant<std::monostate, HDC, const KRImage*> standIn = {};
  // For pictures that a request brings: gets the "address", which may be any name, on a thread of the store.
  PicturePtr (*fetch)(const std::string& name) = DownloadPicture;
};

// What is missing is asked for again after ten seconds, or the next time that it is drawn after this call.
void RetryMissingPictures();
enum class PictureState : uint8_t { kOnItsWay, kThere, kMissing };

// Lays the picture over `to`. A box that reaches past the context is cut.
PictureState DrawPicture(HDC to, const KMRect& box, std::string_view address, const PictureWatcher& watcher,
                         const PictureLook& look = {});

// The same without drawing, for who needs the picture's size or wants it fetched ahead.
struct StoredPicture {
  PictureState state = PictureState::kMissing;
  Picture picture;  // of kThere: at most as large as asked for. Shared: never draw into it
};
StoredPicture PictureAt(std::string_view address, PictureSize size, const PictureWatcher& watcher,
                        const PictureLook& look = {});

}  // namespace ktv
