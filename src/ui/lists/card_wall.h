// Cards in rows and columns on a band: singers, masters of the community, the entries of a theme. No skin has
// their buttons; what a tap on one means depends on how far the band has moved.
#pragma once

#include <cstdint>

#include "ui/lists/column_band.h"

namespace ktv {

struct CardWall {
  ColumnBand& (*band)();
  int columns;   // on the screen
  int rowPitch;  // from card to card
};

// With the page's skin, and in front of its own buttons: also for the columns beside the page, which are
// partly seen.
void AddCardButtons(const CardWall& wall, HotspotList& buttons);
int CardAt(const CardWall& wall, const WindowRecord& page, uint32_t command);  // its record; -1: none
KRPoint PlaceOfCard(const CardWall& wall, int card);  // on the screen, as it lies now

void PaintWall(const CardWall& wall);  // in a Draw, with its counter
void DrawWallCounter(const ColumnBand& band);

}  // namespace ktv
