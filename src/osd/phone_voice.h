// Voice messages from phones, played beside the song.
#pragma once

namespace ktv {

// Plays a recording on a thread of its own. Bit 4 of gnPhoneMsgPlayStatus is set when it returns, and goes
// when the recording has ended or can't be played; the audio play type is 0 then.
void PlayIphoneVoicChat(const char* pathOrUrl);

}  // namespace ktv
