// Pictures that a guest sends from a phone, one after the other over the whole TV.
#pragma once

#include <string>
#include <vector>

#include "ktv/play_state.h"

namespace ktv {

void ShowPhonePictures(MobilePicMsg pictures);  // in place of those that are shown
void ClearPhonePictures();
void StartPhonePictures();  // the thread that shows them

std::vector<std::string> PictureFiles(const MobilePicMsg& pictures);

}  // namespace ktv
