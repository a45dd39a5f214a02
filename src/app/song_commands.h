// Handlers of the messages with which the venue, phones and boxes steer the queue and the playing.
#pragma once

#include <cstdint>

#include "ktv/player/video.h"

namespace ktv {

// ---- Songs for the queue
void AppendFromServer(intptr_t text, intptr_t);
void AppendFromClientBox(intptr_t text, intptr_t);
void AppendFromPhone(intptr_t text, intptr_t);

// ---- The queue
void SendRoomState(intptr_t, intptr_t);  // lists, volume, mute, key, microphones, voice, pause and broadcast
void SendPlayingSong(intptr_t, intptr_t);
void SendSungSongs(intptr_t, intptr_t);
void MoveSong(intptr_t text, intptr_t);
void DeleteSong(intptr_t text, intptr_t);
void ReceiveSongList(intptr_t text, intptr_t);  // client box: the main box's queue

// ---- The playing
void PlayNext(intptr_t text, intptr_t);
void PlayAgain(intptr_t text, intptr_t);
void TogglePause(intptr_t text, intptr_t);
void SwitchVoice(intptr_t text, intptr_t);
void ToggleMute(intptr_t text, intptr_t);
void ChangeVolume(intptr_t text, intptr_t);
void ChangeKey(intptr_t text, intptr_t);
void ChangeMicrophone(intptr_t text, intptr_t);
void FollowVideoType(intptr_t text, intptr_t);  // client box: what kind of video and sound the main box plays
void FollowAudioType(intptr_t text, intptr_t);
void SwitchBroadcast(intptr_t text, intptr_t);
void ControlRecording(intptr_t text, intptr_t);
void ShowPieceEnd(intptr_t why, intptr_t wasPlayback);  // of a recording or a playback
void SwitchScore(intptr_t text, intptr_t);
void TakeScoreMessage(intptr_t text, intptr_t);  // 80: the cloud's ranking of the last song
void JumpToClimax(intptr_t text, intptr_t);

// ---- What has changed is shown
void ShowSongChange(intptr_t, intptr_t);
void ShowCurrentViewAgain(intptr_t, intptr_t);
void ShowBroadcastViewAgain(intptr_t, intptr_t);
void ShowQueueAgain(intptr_t, intptr_t);
void ShowTuneAgain(intptr_t, intptr_t);

// ---- Common to all room commands
// The fields behind the number: of a phone's command on the main box, of the notice on a client box. Null:
// there are none.
const char* CommandFields(intptr_t text);
bool ReadField(const char* fields, const char* key, int& value);
// In a room that has just been opened the first command ends the opening videos. True: it has, and does no
// more.
bool EndsOpeningVideos();
// The same for a request that may queue something, as long as it lasts: when that starts to play, it has
// ended them itself, and the song change would take it away again.
class EndOfOpeningVideos {
 public:
  EndOfOpeningVideos();
  ~EndOfOpeningVideos();

 private:
  const bool isDue_;
  const VideoId playing_;
};

}  // namespace ktv
