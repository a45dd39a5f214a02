// What the first page's files share: the tiles as the venue lays them out, and the strip that shows them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ui/home/first_page.h"
#include "widget/image.h"

namespace ktv {

// ---- The tiles of a template

enum TileSource : int32_t { kFromTemplate = 0, kFromDefaultTemplate = 1, kOnlinePicture = 2 };

// One of the pictures that a tile turns over, with its own command.
struct TilePicture {
  SubModule record;
  TileSource source = kFromTemplate;
  PicturePtr picture;  // null: not loaded yet, or not to be had
  // Of an on-line module
  int onlineIndex = 0;  // from 1
  int nModuleDataID = 0, nModuleDataType = 0;
  std::string name, background;
};

// The pictures of a module. Several tiles may show them, all the same one at a time.
struct PictureSet {
  int moduleId = 0;
  std::vector<TilePicture> pictures;
  int current = 0;          // changes under gKaraokThreadMutex
  bool hadItsTurn = false;  // in this round of the rotation
  int slot = 0;             // 3-D picture that shows the current one, 0 none yet
  struct Place {
    int x, y, width, height;
    bool operator==(const Place&) const = default;
  };
  std::vector<Place> tiles;

  const TilePicture* Current() const { return current < int(pictures.size()) ? &pictures[current] : nullptr; }
  bool Step(int by);  // to the next or previous picture, round and round; false: there is only one
};

struct Tile : MainPageModule {
  int set = -1;             // index of its pictures, -1 none
  int slot = 0;             // 3-D object, 0: it can't be shown
  PicturePtr picture = {};  // of a plain tile, from its fetch until the strip is built
};

struct TileLayout {
  std::vector<Tile> tiles;
  std::vector<PictureSet> sets;
  bool isWhole = false;  // there are tiles, and the venue has answered every question about them

  PictureSet* SetOf(const Tile& tile) { return tile.set < 0 ? nullptr : &sets[tile.set]; }
};
extern TileLayout gDefaultTiles, gTemplateTiles;
TileLayout& TilesInUse();

// These ask the venue about the template that is chosen; what is shown stays.
TileLayout FetchTiles();
bool FetchTilePictures(TileLayout& layout);  // false: the web server gives none, or has gone meanwhile
bool GetMainPageMoveInfo();                  // how the default template's strip moves. False: no answer
void LoadUniqueNumbers();

// ---- The strip

void BuildStrip(bool isFirst);  // objects, pictures and buttons of the tiles in use; back to the first page
void BuildFirstPage(bool isFirst);         // that, and the pages that follow its template
void ShowCurrentPicture(PictureSet& set);  // on its tiles; draws no frame
void MainViewIdlePro(WindowRecord& view, int what);
void MainViewInitEffects();

constexpr uint32_t kTileButton = 0x10100001;  // the first tile's
enum HeadButton : uint32_t {
  kUserHomeButton = 0x10200001,
  kMessagesButton,
  kBillButton,
  kWeatherButton,
  kRedPacketButton
};
constexpr bool IsTileButton(uint32_t id) { return (id & 0xF0F00000) == 0x10100000; }
constexpr int kMaxTiles = 571;

// ---- Tiles that turn their pictures over

void BeginTurningPictures();               // the page is shown
void EndTurningPictures();                 // it goes; no picture turns any more when this returns
void RestartTurningPictures();             // the next one waits its full time
bool TurnNextPicture(TileLayout& layout);  // one step; false: no tile on the screen has several pictures

// ---- Taps

int MainViewHandleLBtnUp(WindowRecord& view, uint32_t command);
bool HitsArrow(uint32_t tileButton, KRPoint inTile);  // that turns the tile's pictures
extern KRPoint gTapInTile;  // where the tapped tile was hit, from its top left corner

}  // namespace ktv
