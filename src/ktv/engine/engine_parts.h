// What a song change, a replay and a recording have in common.
#pragma once

#include <cstdint>
#include <string>

#include "ktv/engine/engine.h"
#include "ktv/now_playing.h"
#include "ktv/player/video.h"

namespace ktv {

struct NextSong;

int PlayTypeOfFile(const std::string& fileName, int playType);  // packages and sound files have their own
void PrepareRecordOf(int group, uint32_t mediaId, const std::string& serial);
void CloseSportRelay(ClosingFor what);      // if one is on, and tells its page why
void ShowCaptionInLog();                    // and takes it off
void NoteQueuesSong(const NextSong& song);  // what the queue plays now, for lists and recordings

// ---- All with the engine lock held
void ResumeToClose();  // a paused video that something else replaces: the other boxes no longer show a pause
void CloseNetVideo(ClosingFor what);  // a phone's, in place of the song or beside it
void BeginVideo(VideoPtr video, PlayingVideo playing, int playType);  // it plays now, as what
bool PlayUrl(const std::string& url, PlayingVideo playing, int playType);
// What may come before the next song: a confession's second video, advertisements, a welcome, a countdown, a
// game's result. False: nothing does.
bool PlayBeforeSongs(int endedType);
bool PlayOnlineAd();
void PlayMidSongAd();
bool CountdownIsDue();
// The next entry of the queue that can be played, else a video of the venue's.
enum class RoundsFor { kNext, kStart };  // a song change, or a start from silence (KRKtvOk)
void PlayFromQueue(RoundsFor what);

// For the entry that has just not opened. False: a server answers, the fault lies with the entry. Else it
// waits again as the next one, until a server is back.
bool WaitForServers();
bool WaitAsNext();  // for one that has lost them while it played. False: the queue has none
void EndWaitForServers();

void AnnounceSong();  // tells the lyric display what the queue plays

}  // namespace ktv
