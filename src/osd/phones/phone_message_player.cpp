// Plays the messages of phones one after another, each with its card, then those that a guest wants to see
// again.

#include <algorithm>
#include <atomic>
#include <optional>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/event.h"
#include "device/file.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/confession.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/guest_message.h"
#include "ktv/message_codes.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/score_state.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/phone_message_card.h"
#include "osd/phones/phone_overlays.h"
#include "osd/singing/recorder.h"
#include "widget/messages.h"
#include "widget/open_windows.h"

namespace ktv {

namespace {

constexpr char kLog[] = "osd/osd";
// The value of nOriginType that has KROsdDrawPhoneVideoMsg pause the song while the video plays.
constexpr int kFromCaptionTool = 2;  // nOriginType
constexpr int kPaused = 2;

// Values below zero are failures and index kFaults as -result - 1, so a new failure needs its text
// at the matching place. kNotNow is no failure: nothing is told of it.
enum Result : int { kPlayed = 1, kNotNow = 0, kNoAddress = -1, kNoFile = -2, kNotLoaded = -3, kNothing = -4 };
constexpr const char* kFaults[] = {"文件路径为空!", "文件不存在!", "文件下载失败!", "文字内容为空!"};

// Guards gpPhoneMsgReplayNode, which the caller's thread fills and the player's thread empties.
CriticalSection gReplayLock = PTHREAD_MUTEX_INITIALIZER;
std::optional<PhoneVoiceMsg> gpPhoneMsgReplayNode;

// False: the party has gone whose message is being played. Its servers may answer long afterwards.
std::atomic<bool> gIsWanted{true};

// Until the condition no longer holds or somebody has ended the message.
template <typename Condition>
void PlayWhile(Worker& self, Condition condition) {
  // The condition is asked before the first wait, so one that does not hold costs no time. An end
  // set from another thread is noticed after about 20 ms.
  while (gIsWanted && gnPhoneMsgPlayStatus != 0 && condition() && self.Wait(20)) {
  }
}

// gIsWanted is read after the file check, because the party may go while a server is being asked.
// The message then counts as one without a file.
bool IsThere(const std::string& address) { return KRFileExist(address.c_str()) && gIsWanted; }

// Drawing comes first and the question whether the party is still there second, so that a card
// finished too late stays off the screen.
void ShowCard(const PhoneVoiceMsg& message, HDC picture) {
  MemoryDC card = DrawPhoneCard(message, picture);
  if (gIsWanted) ShowPhoneCard(std::move(card));
}

void PlayVoice(const std::string& address, const std::string& second = "") {
  if (gIsWanted) PlayIphoneVoicChat(address, second);
  if (!gIsWanted) KRSetPlayIphoneVoicChatThrdStop(1);  // it may have begun as the party went
}

// The time counts from since, not from the call, so a voice played in between uses it up. With
// ShowTime 8 and a voice of 3 seconds the card stays 5 more; after a voice of 12 seconds this
// returns at once. A ShowTime that is zero or negative as an int gives 5 seconds.
void Stay(Worker& self, const PhoneVoiceMsg& message, int64_t since) {
  constexpr int kUsualSeconds = 5;
  const int seconds = int(message.ShowTime) > 0 ? int(message.ShowTime) : kUsualSeconds;
  PlayWhile(self, [=] { return MonotonicMs() < since + int64_t{seconds} * 1000; });
}

void PlayExtension(const PhoneVoiceMsg& message) {
  if (HasVoiceExtension(message)) PlayVoice(message.Addr1);
}

// A picture starts with status 2, so waiting on this ends at once unless the voice bit, 4, has
// been added by then. A voice message starts with that bit set.
bool VoicePlays() { return gnPhoneMsgPlayStatus & kPhoneMsgVoice; }

int KROsdDrawPhonePicMsg(Worker& self, const PhoneVoiceMsg& message) {
  if (message.Addr.empty()) return kNoAddress;
  if (!IsThere(message.Addr)) return kNoFile;
  const MemoryDC picture = LoadOsdPicture(message.Addr);
  if (!picture) {
    DebugLog(kLog, __LINE__, "ERROR:Get Pic %s \n", message.Addr.c_str());
    return kNotLoaded;
  }
  ShowCard(message, picture.get());
  // Taken once the card is up: the time spent on loading the picture does not shorten its stay.
  const int64_t since = MonotonicMs();
  PlayExtension(message);
  PlayWhile(self, VoicePlays);
  Stay(self, message, since);
  return kPlayed;
}

int KROsdDrawPhoneVoiceMsg(Worker& self, const PhoneVoiceMsg& message) {
  if (message.Addr.empty()) return kNoAddress;
  if (!IsThere(message.Addr)) return kNoFile;
  // Both checks stand before ShowCard, so a voice that may not sound leaves no card behind.
  if (IsPlayingBack()) return kNotLoaded;
  if (KRGetCurrentAudioPlayType() != 0) {
    KRDebugFunction(kLog, __LINE__, "KROsdDrawPhoneVoiceMsg 当前正在播放混音,不可以播放PhoneVoice!!");
    return kNothing;
  }
  ShowCard(message, nullptr);
  PlayVoice(message.Addr, HasVoiceExtension(message) ? message.Addr1 : "");
  PlayWhile(self, VoicePlays);
  return kPlayed;
}

int KROsdDrawPhoneTextMsg(Worker& self, const PhoneVoiceMsg& message) {
  if (message.TextInfo.empty()) return kNothing;
  ShowCard(message, nullptr);
  Stay(self, message, MonotonicMs());
  return kPlayed;
}

// ---- Videos, beside the song

bool MayShowVideo() {
  return !gKtvNetVideo.video && !GetConfessingFlag() && !gnConfessChoosesVideo && gCurrentViewID != 0;
}

// A time of 0 means that no picture has come yet. mVideoStream decides which of the two decoders
// knows the index.
bool HasFirstPicture(const KtvVideo& video) {
  uint32_t time = 0;
  if (video.mVideoStream)
    KM_MpegDecoderGetVideoPts(video.mVideoIndex, &time);
  else
    SP_FileStreamGetVideoPTS(video.mVideoIndex, &time);
  return time != 0;
}

// One call serves both directions, so callers look at GetVideoStatus() first; without that a
// paused song would start again, or a playing one stop.
void PauseOrResumeSong() {
  KRKtvPause();
  KM_SendNotifyMessage(nullptr, WM_REDRAWSELECTVIEW, 0, 0);  // the playback bar shows it
}

void PauseSong() {
  // A song that is being recorded, played back or broadcast is not paused halfway: the next one is
  // called up first, and that one is paused.
  if (KRGetBroadcastStatus() || RecordsOrPlaysBack()) {
    KRDebugFunction(kLog, __LINE__, "正在录音或者回放或者转播切掉当前歌曲并暂停");
    KRKtvNext();
  }
  EndSound(Recorder::kSceneSound);  // the song stands still for the video now
  if (GetVideoStatus() != kPaused) PauseOrResumeSong();
}

int KROsdDrawPhoneVideoMsg(Worker& self, const PhoneVoiceMsg& message) {
  constexpr int kAnySize = 1454677;
  if (message.Addr.empty()) return kNoAddress;
  // An address with the unified video path goes on without the file check; others must exist.
  if (message.Addr.find(gServerVidePath[kUnifiedVideoPath]) == std::string::npos && !IsThere(message.Addr))
    return kNoFile;
  // Only these videos stop the song. Others play beside it.
  const bool isAlone = message.nOriginType == kFromCaptionTool;
  if (isAlone) PauseSong();
  MobilePicMsg file;
  file.files = message.Addr;
  file.sizes = {kAnySize};
  file.nFileCount = 1;
  file.originType = message.nOriginType;
  ShowNetVideo(kSmallVideo, std::move(file));
  const VideoPtr video = gKtvNetVideo.video.Get();
  if (video) {
    MemoryDC card = DrawPhoneCard(message, nullptr);
    PlayExtension(message);
    PlayWhile(self, [&] {
      // Runs at each round of PlayWhile. The card is held back until the video has a picture to
      // stand around, then handed over; the test of card keeps that to one time.
      if (card && HasFirstPicture(*video)) ShowPhoneCardAroundVideo(std::move(card));
      // Waits for the longer of the two: with status 20 (16 + 4) the end of the voice leaves 16,
      // and the video plays on.
      return (gnPhoneMsgPlayStatus & (kPhoneMsgVideo | kPhoneMsgVoice)) != 0;
    });
    // It may have opened as the party went; the next one may see another by now.
    if (!gIsWanted && gKtvNetVideo.video.Id() == video->id) EndVideoBesideSong();
  } else {
    KRDebugFunction(kLog, __LINE__, "gKtvNetVideo.hKtvVideo is null");
  }
  // Asked again, since somebody may have resumed the song during the video; the call would then
  // pause it.
  if (isAlone && GetVideoStatus() == kPaused) {
    KRDebugFunction(kLog, __LINE__, "公播小视频播放结束，重新播放歌曲视频");
    PauseOrResumeSong();
  }
  return video ? kPlayed : kNoFile;
}

int KROsdDrawPhoneMsg(Worker& self, const PhoneVoiceMsg& message) {
  constexpr struct {
    int (*play)(Worker&, const PhoneVoiceMsg&);
    // In the order of PhoneMsgType, which starts at 1: a text, type 3, finds kKinds[2] and status
    // 8. The range check below keeps the index inside the table.
    int status;
  } kKinds[] = {{KROsdDrawPhonePicMsg, kPhoneMsgPicture},
                {KROsdDrawPhoneVoiceMsg, kPhoneMsgVoice},
                {KROsdDrawPhoneTextMsg, kPhoneMsgText},
                {KROsdDrawPhoneVideoMsg, kPhoneMsgVideo}};
  if (message.nMsgType < kPictureMsg || message.nMsgType > kVideoMsg) return kNotNow;
  if (message.nMsgType == kVideoMsg && !MayShowVideo()) return kNotNow;
  const auto& kind = kKinds[message.nMsgType - 1];
  // Must be set before play(), as PlayWhile takes 0 for an ended message.
  gnPhoneMsgPlayStatus = kind.status;
  const int result = kind.play(self, message);
  KROsd_ReleaseOsdNode(OSDNODE_PHONEMSG);
  return result;
}

// Takes and empties in one step under the lock, so a repetition is played once. EndPhoneMessage
// uses it to drop one.
std::optional<PhoneVoiceMsg> TakeReplay() {
  LockGuard held(gReplayLock);
  return std::exchange(gpPhoneMsgReplayNode, std::nullopt);
}

void Run(Worker& self) {
  while (!self.Stopping()) {
    // Set anew each round: EndPhoneMessage clears it for the message of that moment, and the next
    // party's messages must play again.
    gIsWanted = true;
    if (const auto message = NextPhoneMessage()) {
      KROsdDrawPhoneMsg(self, *message);
      gnPhoneMsgPlayStatus = 0;
    } else if (const auto replayed = TakeReplay()) {
      const int result = KROsdDrawPhoneMsg(self, *replayed);
      gnPhoneMsgPlayStatus = 0;
      // Only a repetition reports its failure, since a guest asked for it: kNoFile, -2, gives
      // kFaults[1]. Nothing is told once the party has gone.
      if (result < 0 && gIsWanted) MessageBoxWndProcHint(kFaults[-result - 1]);
    } else {
      // The event shortens the wait; without it the queue and Stopping() are looked at again after
      // half a second.
      WaitForSingleObject(PhoneMsgPlayEvent, 500);
    }
  }
}

}  // namespace

// Keeps one repetition: a later request replaces one that still waits, but does not interrupt what
// plays.
void KRPhoneMsgReplay(PhoneVoiceMsg message) {
  {
    LockGuard held(gReplayLock);
    gpPhoneMsgReplayNode = std::move(message);
  }
  SetEvent(PhoneMsgPlayEvent);
}

// The repetition goes first. Were it dropped last, Run could finish the current message, set
// gIsWanted again and begin the repetition. The cleared status then ends PlayWhile, and the stop
// flag ends the voice.
void EndPhoneMessage() {
  TakeReplay();
  gIsWanted = false;
  gnPhoneMsgPlayStatus = 0;
  KRSetPlayIphoneVoicChatThrdStop(1);
}

void KRPhoneMsgPlayThread() { StartJob("phones' messages", Run); }

}  // namespace ktv
