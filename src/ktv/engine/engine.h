// The play engine: the one object through which every song on the main decoder is started, changed and
// controlled.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "device/lock.h"

namespace ktv {

struct SongEntry;
struct StoredSong;
using StoredSongs = std::vector<StoredSong>;

// Both run under the engine's callback lock, usually with the engine lock held: they only post messages.
using KtvStatusCallback = void (*)(void* userData);  // the state of the main video changed
// What the venue's server, or a client box over the box link, asks by name. Whatever the box tells itself has
// a slot of its own (ktv/room_slots.h), which no name from outside reaches.
using KtvCommandCallback = void (*)(void* userData, std::string_view name, const std::string& text);

struct KtvEngine {
  int32_t mServerPort = 0;  // of the venue link
  std::string mMainBoxAddr;
  int32_t mMainBoxPort = 0;
  int32_t mBoxType = 1;  // 1 main box
  std::atomic<int32_t> mOpenStatus{
      0};  // venue link: 0 linked, 1 no connection, 2 send or receive failed, 3 refused

  CriticalSection mKtvLock = PTHREAD_MUTEX_INITIALIZER;  // held for every change of the main decoder's video;
                                                         // see the order of locks below

  std::atomic<int32_t> mPlayMode{0};        // speed asked for last
  std::atomic<int32_t> mPlayModeResult{0};  // what the pump answered
  std::atomic<int32_t> mPlaySpeed{0};       // speed found by a pause
  std::atomic<int32_t> mKtvPlaying{0};      // 1: the main video runs, 0: paused

  std::atomic<int32_t> mEmergency{0};         // a fire alarm is in force
  std::atomic<int32_t> mEmergencyPending{0};  // and no video has been opened since it came
  std::atomic<int32_t> mCaptionShown{0};
  std::atomic<int32_t> mCaptionPending{0};
};
extern KtvEngine gKtv;
extern SharedInt gnCurrentSongMediaID;  // the song started from the queue, 0 at the start of every change

// Order of locks: interface -> mKtvLock -> advertisement, medley and download lists -> song list -> client
// list, partner player -> callback lock. None of the later ones is held while an earlier one is asked for.

void KRKtvInitial();
void KRKtvDestroy();  // ends the venue link

// Main box: starts the venue link and returns how its first attempt went (mOpenStatus). Client box: 0 at
// once.
int KRKtvOpen(const char* serverAddress, int serverPort, void* ignored, const char* mainBoxAddress);

int KRKtvSetCallback(KtvStatusCallback function, void* userData);  // 0: no function, the old one stays
void KRKtvClearCallback();
void KRKtvRunCallback();
int KRKtvSetCommandCallback(KtvCommandCallback function, void* userData);
void KRKtvClearCommandCallback();
void KRKtvRunCommandCallback(std::string_view name, const std::string& text);

// What the venue's server sent last; written by the link thread, so read as copies.
struct EmergencyVideo {
  std::string video, videoFormat, audioFormat;
};
EmergencyVideo KRKtvEmergencyVideo();
void KRKtvSetEmergencyVideo(EmergencyVideo video);
std::string KRKtvCaptionText();
void KRKtvSetCaptionText(std::string_view text);
std::string KRKtvServerAddress();  // the main server that the link uses
void KRKtvSetServerAddress(std::string_view address);

// Engine commands: what a client box asks of its main box over the box link.
enum EngineCommand {
  kReconnect = 9,
  kAppendMediaRequest = 10,
  kGetList = 11,
  kGetList1 = 12,
  kGetActorList = 13,
  kAppendActorRequest = 14,
  kCallWaiterRequest = 19,
};
// Hands a command to the box link and waits until it is handled; returns at once while no link runs.
void PostEngineCommand(EngineCommand command, int waitMilliseconds, std::string_view body = {});
void KRKtvReconnect();

struct EngineLinkCommand {
  int command = 0;
  std::string body;
};
bool WaitForEngineCommand(int milliseconds, EngineLinkCommand& out);  // the box link's side
void EngineCommandHandled();
void VenueLinkTried(int result);  // by the venue link after each attempt: mOpenStatus
void SetBoxLinkRunning(bool running);

// Before a new main video opens, with mKtvLock held: ends what plays, whatever it is.
enum class ClosingFor { kSong, kStart, kNetworkVideo, kBroadcast, kRecordingOrConfession };
void CloseMainVideo(ClosingFor what);
void ResetKeyShift();  // song change, replay, network video: back to the song's own key

// Mode flags; a setter returns what it set.
int KRSetInBroadcast(int value);  // a hall broadcast is chosen for the main decoder
int KRGetInBroadcast();
int KRSetInBroadcast1(int value);  // for the second decoder
int KRGetInBroadcast1();
int KRSetBroadcastStatus(int value);  // a broadcast stream is open
int KRGetBroadcastStatus();
int KRSetBroadcastStatus1(int value);
int KRGetBroadcastStatus1();
int KRSetNetSportEventInLive(int value);  // 0 none, else number of the live sport item, from 1
int KRGetNetSportEventInLive();
int KRSetNetSportEventLiveStatus(int value);  // 0 none, 1 plays, 2 timed out
int KRGetNetSportEventLiveStatus();
int KRSetSongClimaxStatus(int value);  // 1: sung from its climax only
int KRGetSongClimaxStatus();
int KRSetMaxVol(int value);
int KRGetMaxVol();
int KRSetStaticVol(int value);  // a fixed music volume, 0: none
int KRGetStaticVol();
int KRSetShowDaoChang(int value);  // guide vocals are off
int KRGetShowDaoChang();

// --- Song change (a video that ends by itself: KRKtvVideoOver) ---
void KRKtvNext();
void KRKtvGuestsNext();  // a guest's key: a song that only waits for a server gives way too
int KRKtvOk();           // with mKtvLock held: starts when nothing plays. 1: nothing was started
int KRKtvNextToNULL();   // ends what plays
void EndIntervalAd();    // if one plays; before an edit of the queue, which tells the client boxes itself
bool WaitsForServers();  // the next song does: no video server can be reached
void TellWhatPlays();    // the room's other boxes: what kind of video

// --- Queue operations that may start or stop playback ---
int KRInsertMedia(int position, int target, int countAll, std::string& songName, uint8_t& mediaType);
int KRDeleteMedia(int position, int countAll, std::string& songName, uint8_t& mediaType);
int KRAppendMedia(int position, SongEntry& song);  // -1: at the end; 0 and up: that entry once more
void ReCreateSongList(const StoredSongs& songs);   // main box: adds those that are not here
int InsertSendSong(SongEntry song);           // sing next: looks for the song's file first, client boxes too
int KRInsertSendSong(const SongEntry& song);  // main box: as it stands

// A client box's requests over the box link.
void KRKtvAppendMedia(int index, int mediaId, int ignored, const char* songName, int mediaType,
                      const char* singer, int group);
void KRKtvAppendActor(const char* singer);
void KRKtvGetSongList();
void KRKtvGetSongList1();
void KRKtvGetActorList();
void KRKtvCallWaiter();

// --- Pause, jump, replay and play mode ---
int KRKtvPause();
// A scene's sound holds the song that plays. It goes on afterwards, unless guests have paused or resumed it.
void HoldSongForScene();
void LetHeldSongGoOn();
int KRKtv1Pause();
int KRKtvJump(int position);
int KRKtv1Jump(int position);
int KRKtvReplay(int offset);
int KRKtvPlayModeChange(int mode);
int KRKtvAudioSwitch(int ignored);
void KRKtvVideoFFore();
void KRKtvVideoFBack();

}  // namespace ktv
