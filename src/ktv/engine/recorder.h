// What the room's recorder does, and for which piece. It does one thing at a time. Nobody else keeps that:
// who wants to know asks here, who starts or ends something says so here.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ktv/song_name.h"

namespace ktv {

enum class Recorder : uint8_t {
  kIdle,
  kIsToRecord,   // the song is about to begin again
  kRecords,      // the song, at the guests' wish
  kPlays,        // a recording, or a work of the community
  kEffectSound,  // a cheer or a game's sound takes the place of both
  kSceneSound,
  kMarks,
};
Recorder RecorderState();

inline bool IsRecording() {
  return RecorderState() == Recorder::kRecords || RecorderState() == Recorder::kIsToRecord;
}
inline bool IsPlayingBack() { return RecorderState() == Recorder::kPlays; }
inline bool RecordsOrPlaysBack() { return IsRecording() || IsPlayingBack(); }
inline bool IsRecorderFree() {  // for a recording
  return RecorderState() == Recorder::kIdle || RecorderState() == Recorder::kMarks;
}
inline bool IsSceneSoundOn() { return RecorderState() == Recorder::kSceneSound; }

// ---- The piece

struct Tracks {
  int vocal = 0, accompany = 0, volume = 0, channel = 0;
};

// What is played back or recorded. While a song plays: how a recording of it would be stored.
struct Piece {
  Piece() = default;
  Piece(std::string_view name, uint8_t mediaType) : title(name, mediaType), language(mediaType) {}

  SongName title;
  uint8_t language = 0;                  // the media type of which the title has its script
  std::string file;                      // on the record server; of a work its address
  std::string serial;                    // of the song
  std::string video;                     // the song's number and its group, one behind the other
  std::string videoFormat, audioFormat;  // of that video
  Tracks tracks;
  bool isWork = false;       // a sound from the internet, without a video of its own
  bool isFromPhone = false;  // a work with a volume of its own
};
Piece CurrentPiece();

void NoteSong(Piece song);  // a song begins
void NoteFormats(const std::string& video, const std::string& audio);
void NoteFile(const std::string& name);  // under which the song is being recorded

// ---- What the guests listen to, for the marks of its list

struct Listening {
  enum What : uint8_t { kNothing, kRecording, kWork } what = kNothing;
  int number = 0;  // a recording's place in the room's list, a work's own number
  bool operator==(const Listening&) const = default;
};
Listening GuestsListenTo();
void NoteNewPlace(int recording);  // the list has changed

// ---- Changes

bool AskToRecord();  // false: the recorder is taken
void BeginRecording(Piece song);
void BeginPlayback(Piece piece, Listening mark);

enum class PieceEnd : intptr_t {
  kRefused,  // it has not begun
  kWithSong,
  kByGuest,
  kWithParty,
  kServerLost
};
// Ends a recording or a playback, if there is one, with all that shows it: the TV's badge, the panel's light
// and the list's mark at once; the bar, the other boxes and what the guest reads by the message
// kMsgPieceEnded.
void EndPiece(PieceEnd why);
PieceEnd HowPieceEnded();  // the last one

// Held while servers are asked for what is played back next: the silent video of the last piece waits for it,
// and no song of the queue comes between the two.
struct NextPieceIsSought {
  NextPieceIsSought();
  ~NextPieceIsSought();
  NextPieceIsSought(const NextPieceIsSought&) = delete;
  NextPieceIsSought& operator=(const NextPieceIsSought&) = delete;
};
bool IsNextPieceSought();

bool BeginSound(Recorder sound);  // an effect or a scene. False: the recorder is taken
void EndSound(Recorder sound);
void BeginMarks();

}  // namespace ktv
