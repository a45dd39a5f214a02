// What those who open and end streams must know of the reading.
#pragma once

#include "ktv/net/stream.h"

namespace ktv {

// For openers that ask for it, and again after a change of the server.
void StartReadingAhead(VideoStream& stream);
bool IsCutOff(const VideoStream& stream);  // it has stopped so far before the file's end that it did not end

}  // namespace ktv
