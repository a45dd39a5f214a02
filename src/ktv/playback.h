// Volume, key, microphones, mute, pause and channel of the room: the state and the operations that change it.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

struct EventObject;

struct PlaybackState {
  SharedInt AppRunMode, ScreenMode;
  SharedInt VideoStatus;   // 5 before the first video, 1 playing, 2 paused, 3 fast forward, 4 fast backward
  SharedInt AudioChannel;  // 0 vocal, 1 accompaniment, 2 cycling through the streams
  SharedInt VocalTrack, AccompanyTrack, AudioTrack;
  SharedInt CurrentVolume, CurrentBroadcastVolume, Mp3Volume;
  SharedInt DataBaseVolume;  // 1 to 10: the song's own level
  SharedInt MicVolume;
  SharedInt YinDiao;  // key shift in semitones
  SharedInt SecondVolume;
  SharedInt IsVideoOpen, Mute;
  SharedInt StaticShowVolume;
  EventObject* OSDEvent;  // set after every change of OSDType
  std::atomic<uint32_t> OSDType;
};
extern PlaybackState info;   // main decoder
extern PlaybackState info1;  // second decoder

int KR_VideoInit();
int KR_VideoSoundEffectInitFromFile();  // volumes, key and effect back to the configured values

int KR_VideoGetVolume();  // the volume in force, whatever plays
int GetVideoStatus();
int GetMuteStatus();
int AudioChannelStatus();
void PovVideoShowMute(int muted);  // badge on the TV

}  // namespace ktv
