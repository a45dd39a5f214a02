// Cheers that guests play over the song: an animation on the TV, and its sound.
#pragma once

namespace ktv {

// Wake the animation, which then plays the sound. Nothing while another one runs.
void PovShowWelcome();
void PovShowLaugh();
void PovShowLove();
void PovShowSensorEffect();

enum EffectSound { kWelcomeSound = 0, kLoveSound = 1, kLaughSound = 2, kSensorSound = 4 };
void PovPlayShowWav(int sound);  // on a thread of its own; the animation is idle again when it ends
void StopEffectSound();          // what has been heard of it rings for 3 s: it waits for that

}  // namespace ktv
