// Videos on the second decoder: previews and small pictures beside the song.
#pragma once

#include "ktv/video.h"

namespace ktv {

int KRKtvVideoJump1Command(const VideoPtr& video, int offset);

}  // namespace ktv
