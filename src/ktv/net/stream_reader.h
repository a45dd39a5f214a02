// What those who open and end streams must know of the reading.
#pragma once

#include "ktv/net/stream.h"

namespace ktv {

void StartReadingAhead(VideoStream& stream);  // for openers that ask for it; again after a change of the server
bool IsCutOff(const VideoStream& stream);     // it has stopped so far before the file's end that it did not end

}  // namespace ktv
