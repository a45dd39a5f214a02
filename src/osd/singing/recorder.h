// The room's singing is recorded on the venue's record server and played back from there: one thread does
// either. Beside it scenes and phones have sounds.
#pragma once

#include <string>

namespace ktv {

class Worker;

int SPKTV_RecoderInit();                    // 0: the recording device is ready
int SPKTV_RecorderStart(int mode);          // the song that begins is recorded; always 1
int SPKTV_AudioMixStart(const char* name);  // plays the scene's sound of that address; "": the current piece
int StartHostTestPlayer();                  // plays the current piece: always 1
// Until nothing is recorded or played any more, which takes less than a second once it has been told to end.
void WaitForRecordOrPlayThreadExit();
void ForgetRecordingsOnTheirWay();  // the record server has yet to store them, and their party has gone
// The last party's, on the record server. One that is away is told again, until this party records something.
int DeleteRecordFile();

void KRStartRecordThrd(Worker& self);             // records until QuitRecordThread
void KRRecvFromServerThrd(Worker& self);          // a recording, until QuitHostThread
void KRRecvFromInternetServerThrd(Worker& self);  // a work from the internet
void PlaySceneSound(Worker& self, const std::string& address);
void StopSceneSound();  // its song goes on, unless something else plays then

// ---- Voice messages from phones

// Returns at once. Nothing is heard while something else has the player.
void PlayIphoneVoicChat(const std::string& address, const std::string& second = {});
void KRSetPlayIphoneVoicChatThrdStop(int ignored);  // returns at once
void StopVoiceMessage();                            // and waits until nothing is heard of it

}  // namespace ktv
