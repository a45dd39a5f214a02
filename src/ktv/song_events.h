// What the player tells the on-screen display, the scorer and the recorder. They fill the table at their
// start, before the threads run; an empty slot does nothing and gives 0.
//
// A song ends when waitForScore and waitForRecorder are empty. While startPlayback is empty nobody sets
// giCanStartPlayMP3 and gnIsMp3End: the player does not wait for them then.
#pragma once

#include "ktv/song_name.h"

namespace ktv {

struct SongEvents {
  int (*caption)(const char* text, int kind, int count, int language, const char* suffix, int suffixColour,
                 int colour);
  void (*lyrics)(const char* serial, const SongName& song, const char* singers, const char* file);
  void (*loopPicture)(int show);
  void (*smallVideoStart)(int mode);
  void (*smallVideoEnd)();
  void (*screenshot)(int advertisement);
  void (*startRecorder)(int mode);
  void (*startPlayback)(const char* name);
  void (*startScoreCapture)();
  void (*waitForScore)();
  void (*waitForRecorder)();
  void (*stopSceneSound)();
  void (*stopVoiceChat)();
  int (*gameOil)();
};
extern SongEvents gSongEvents;

// Calls a slot with its arguments; an empty one gives 0.
template <typename Result, typename... Parameters, typename... Arguments>
Result Tell(Result (*slot)(Parameters...), Arguments... arguments) {
  if (slot) return slot(arguments...);
  return Result();
}

}  // namespace ktv
