// Reading ahead of a stream, for openers that ask for it.
#pragma once

#include "ktv/net/stream.h"

namespace ktv {

void StartReadingAhead(VideoStream& stream);  // again after a change of the server

}  // namespace ktv
