// What the venue's modules open. A module is a tile of the first page, one of the pictures that such a tile
// turns over, or a tile of a section; the posters of a user's page name modules too. Its kind says where it
// leads: a service's way in is a row of the table in modules.cpp.
#pragma once

#include <cstdint>
#include <vector>

#include "ui/window/window.h"

namespace ktv {

struct LabelModuleRecord;
struct Tile;
struct TilePicture;

// Each opens its page, or says why not, and counts the visit.
void OpenModule(const Tile& tile);
void OpenModule(const TilePicture& picture);
void OpenModule(const LabelModuleRecord& module);

// A poster names a module of a section or, with section 0, of the first page and perhaps one of its pictures.
// One that names nothing does nothing.
void FollowPoster(int32_t section, int32_t module, int32_t picture);

// How the modules look that it names.
struct PosterFace {
  int width = 0, height = 0;
  Picture picture;  // null: it is a tile of the first page, in this 3-D slot
  int slot = 0;
};
std::vector<PosterFace> FacesOfPoster(int32_t section, int32_t module, int32_t picture);

bool RefusedOnClientBox();  // true: this is one, and the guest has been told

}  // namespace ktv
