// The sound that leaves the box: one sum of the decoders, the PCM player and the quick mixer.
#pragma once

#include <cstdint>

namespace ktv {

constexpr int kSoundRate = 48000;

// The next frames of the sum: interleaved stereo, full scale 32768. Sources add theirs.
struct SoundBlock {
  float* frames;
  int count;
  double when;  // the layer's time at which the first frame leaves the speakers
};

void MixDecoders(const SoundBlock& block);
void MixPcmPlayer(const SoundBlock& block);
void MixQuickChannels(const SoundBlock& block);

// The microphones are opened at the first wish to hear them.
void OpenMicrophones();
bool MicrophonesOpen();
void TakeMicrophones(const int16_t* frames, int count);

void StopDecoders();  // end all playing and join its threads
void StopPcmPlayer();
void StopQuickChannels();

}  // namespace ktv
