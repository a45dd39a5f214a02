// The hostesses' photos: from the service server's web folder, or from the song database in packets of eight.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/lists/picture_store.h"

namespace ktv {

// The names that a page is about to draw, in its order: so many of them share a request.
void ExpectPhotos(const std::vector<std::string>& names, size_t onPage);

// The default photo while hers is on its way or missing. On any thread.
void DrawPhoto(HDC to, const KMRect& box, std::string_view name, const PictureWatcher& watcher,
               Rounding corners);

}  // namespace ktv
