// The skin's pictures for a lottery ticket and its scroll bar.
#pragma once

#include "ui/window/pictures.h"

namespace ktv {

struct ScrollBarPictures {
  PicDcInfo bottom, middle, top;
};

extern PicDcInfo gLotteryTicketPicDcInfo[3];  // line, shadow of the code, small box
extern ScrollBarPictures gLotteryTicketScrollBar;
int KRInitTicketPicturetoDc();

}  // namespace ktv
