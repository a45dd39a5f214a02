// The room's singing is recorded on the venue's record server and played back from there. The same thread
// plays scene sounds; one at a time records or plays.
#pragma once

#include <string>

namespace ktv {

class Worker;

int SPKTV_RecoderInit();                    // 0: the recording device is ready
int SPKTV_RecorderStart(int mode);          // the song that begins is recorded; always 1
int SPKTV_AudioMixStart(const char* name);  // plays RecordSongName over the video that begins
int StartHostTestPlayer();                  // plays RecordSongName: always 1
// Until nothing is recorded or played any more, which takes less than a second once it has been told to end.
void WaitForRecordOrPlayThreadExit();

void KRStartRecordThrd(Worker& self);             // records until QuitRecordThread
void KRRecvFromServerThrd(Worker& self);          // a recording or a scene sound, until QuitHostThread
void KRRecvFromInternetServerThrd(Worker& self);  // a work from the internet

// ---- Voice messages from phones

void PlayIphoneVoicChat(const std::string& address, const std::string& second = {});  // returns at once
void KRSetPlayIphoneVoicChatThrdStop(int ignored);
void KRWaitForPlayIphoneVoicChatThrdExit();

}  // namespace ktv
