// The picture of the camera or the HDMI input, for the TV and for the encoder.
#pragma once

#include <memory>

#include "platform/internal.h"

namespace ktv {

// While there is one, it stands in the TV's second window in place of decoder 1's. Null: no input is on.
void SetInputPicture(std::shared_ptr<const VideoFrame> picture);
std::shared_ptr<const VideoFrame> InputPicture();

void StopVideoInputs();
void StopEncoder();  // and waits for its threads

}  // namespace ktv
