// What the room's recorder does. It does one thing at a time: who wants to know asks here.
#pragma once

#include <cstdint>

namespace ktv {

enum class Recorder : uint8_t {
  kIdle,
  kRecords,      // the song, at the guests' wish
  kPlays,        // a recording, or a work of the community
  kEffectSound,  // a cheer or a game's sound takes the place of both
  kSceneSound,
  kMarks,
};
Recorder RecorderState();

inline bool IsRecording() { return RecorderState() == Recorder::kRecords; }
inline bool IsPlayingBack() { return RecorderState() == Recorder::kPlays; }
inline bool RecordsOrPlaysBack() { return IsRecording() || IsPlayingBack(); }
inline bool IsRecorderFree() {  // for a recording
  return RecorderState() == Recorder::kIdle || RecorderState() == Recorder::kMarks;
}
inline bool IsSceneSoundOn() { return RecorderState() == Recorder::kSceneSound; }

}  // namespace ktv
