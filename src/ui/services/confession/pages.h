// What the confession's pages share.
#pragma once

#include <cstdint>

#include "ui/window/pictures.h"
#include "ui/window/window.h"

namespace ktv {

constexpr char kConfessionLog[] = "test/ViewCourtshipConfess";
constexpr uint32_t COURTSHIPCONFESS_RETURN = 0x608ad002, COURTSHIPCONFESS_ONEKEY = 0x608ad003,
                   COURTSHIPCONFESS_CANCEL = 0x608ae004;

// In gConfess_Pic.
enum ConfessPicture {
  kReturnPicture = 1,
  kOneKeyPicture,
  kPreviewRing,
  kPreviewWindow,
  kCancelPicture,
  kConfessingPicture,
  kOpenRoomHint,
  kNoPreviewHint
};
inline HDC PictureOf(ConfessPicture picture) { return gConfess_Pic[picture].hDC; }

bool MotionsStandStill();  // a button is held, or something covers the page. With gDCMutex held.

WindowSlots InvitationSlots();  // the home page and the record page
WindowSlots PlayingSlots();

}  // namespace ktv
