// What the whole screen is busy with. Pages, pop-ups and the idle screen read and write it.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

// Windows that the rules of the screen know by name, beside those of widget/open_windows.h
constexpr uint32_t kSurveyPage = 0xf110002;
constexpr uint32_t kReminder = 0xf200000;
constexpr uint32_t kStagePictureZoom = 0xf360007;
constexpr uint32_t kMessageBox = 0xf190000;
constexpr uint32_t kBillShare = 0xf370002;

extern SharedInt gnScreenTouchEnable;   // 0 while the page of a room device loads
extern SharedInt gIsReverbViewOK;       // the effect processor's page takes the pen
extern SharedInt gnISSelectViewEffect;  // a pop-up's list is being thrown
extern SharedInt gbPreviewIsMove;       // the song preview is being dragged

}  // namespace ktv
