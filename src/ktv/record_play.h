// Recording of songs and playback of recordings.
#pragma once

namespace ktv {

int KRSetRecordStop();

}  // namespace ktv
