// The box's one player of sound beside the video. One sounds in it at a time: a song that is only sound and a
// recording end what sounds, a scene ends short sounds, a cheer and a voice message come only while nothing
// sounds.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

namespace ktv {

enum class PcmSound : int { kNothing, kScene, kRecording, kVoiceMessage, kSong, kCheer };
// Of what the video shows: it pauses with it, and no scene ends it.
inline bool IsOfVideo(PcmSound sound) { return sound == PcmSound::kSong || sound == PcmSound::kRecording; }

// For a song, a recording or a scene. False: a scene leaves it to the other two.
bool TakePcmPlayer(PcmSound sound);
bool AskForPcmPlayer(PcmSound sound);  // for a cheer or a voice message. False: something else has it
void LeavePcmPlayer(PcmSound sound);   // unless another one has taken it
void EndShortSounds();                 // scenes, cheers and voice messages

// What has the player, by its number. The room hears of each change, and a client box follows its main box.
int KRSetCurrentAudioPlayType(int type);
int KRGetCurrentAudioPlayType();

struct [[gnu::packed]] WavHead {
  char riff[22];
  uint16_t channels;
  uint32_t rate;
  char rest[16];
};
static_assert(sizeof(WavHead) == 44);

// Gives the running player all of the sound, as it takes it. `goesOn` is asked before each piece and while
// the player is full; false: it said no.
bool FeedPcmPlayer(std::span<const uint8_t> sound, const std::function<bool()>& goesOn);

}  // namespace ktv
