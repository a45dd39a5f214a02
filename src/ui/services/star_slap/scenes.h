// The pictures of a round, on the panel and on the TV. They come from the open page.
#pragma once

#include "ui/services/star_slap/round.h"

namespace ktv::star_slap {

void PaPaPaVODDrewPlayDC(HDC layer, const PanelScene& scene);  // with the slap button in its state
void ShowOnTv(const TvScene& scene, const PaPaPaStar& star);
void PaPaPaOsdClearDialog(HDC picture);

}  // namespace ktv::star_slap
