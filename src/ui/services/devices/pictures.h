// Pictures of the device pages, from the folder SmartDevices of the database server's web site, and the texts
// on them.
#pragma once

#include <initializer_list>
#include <memory>
#include <string_view>
#include <vector>

#include "ui/window/canvas.h"
#include "ui/window/window.h"

namespace ktv {

using PagePictures =
    std::shared_ptr<const std::vector<Picture>>;  // loaders go on with those of a closed page
PagePictures LoadDevicePictures(std::initializer_list<const char*> files);  // null: one of them can't be had

// The picture, or frame `frame` of `frames` below one another, over what is there.
void LayPicture(HDC to, int x, int y, const Picture& picture, int frame = 0, int frames = 1);
void LayWebPicture(HDC to, const KRRect& place,
                   std::string_view url);  // scaled; nothing when it can't be had

TextStyle PageText(int size = 20);  // in the guest's language

void ShowInSlot(int slot, HDC picture, int width, int height);  // into the 3-D picture there
void DrawSlot(int slot, int x, int y);

}  // namespace ktv
