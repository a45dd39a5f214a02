// Video handles: whatever the room's screens show comes through one.
//
// Who owns a handle. A handle is shared by the place where it plays (hKtvVideo, hKtvVideo1) and by its pump
// thread; the last of them to let go frees it, so a handle is never freed under somebody's hands. Three rules
// follow:
//   - Who ends a video takes it out of its place first. Take() gives it to one thread only, and that thread
//   destroys
//     it. To end just the video that you opened, name it: hKtvVideo1.Take(id).
//   - A video that reaches its own end says so with its id (KRKtvVideoOver). When another one has taken its
//   place by
//     then, nothing happens: nobody skips a song that has just begun.
//   - A decoder belongs to the video that opened it last (playback.h); an earlier one can neither feed nor
//   close it.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "device/box.h"
#include "ktv/net/stream.h"

namespace ktv {

using VideoId = uint64_t;  // never given twice; 0: none

enum DecoderNumber : int { kMainDecoder = 0, kSecondDecoder = 1 };

// What the engine asks of a running pump. Both fields may be 0: then it only answers.
struct VideoOrder {
  int speed = 0;
  int jumpOffset = 0;  // kilobytes of the stream
};

class KtvVideo {
 public:
  explicit KtvVideo(int decoder, int playType = 0);
  KtvVideo(const KtvVideo&) = delete;
  KtvVideo& operator=(const KtvVideo&) = delete;

  const VideoId id;
  const int mVideoIndex;  // the decoder
  // What it was opened as, where that changes how it is played or ended: a medley's part, a confession, a
  // partner's film. WhatPlays() is the room's word, and may still be that of the video before.
  const int mPlayType;
  VideoId mFirstId = id;      // of the handle that it is a replay of, else its own; with the engine lock held
  StreamPtr mVideoStream;     // set before the pump starts; null for players that read elsewhere
  std::string mVideoAddress;  // of a video that the board reads itself
  SharedInt mVideoCycle{0};   // 1: at its end it starts again, on either decoder
  SharedInt mVideoSpeed{1};
  SharedInt mBeginsPaused{0};  // a guest was quicker than the video

  // ---- For the engine
  void AskToStop();                   // wakes the pump, whatever it waits for
  bool WaitForEnd(int milliseconds);  // false: the pump still runs
  bool Ended() const;
  // Waits until the pump has done it. The result of the last speed change; 0 when the pump has ended.
  int Order(const VideoOrder& order);

  // ---- For its pump
  bool Stopping() const;
  bool Rest(int milliseconds);  // ends early for an order; false when the pump is to stop
  void RestWhenEmpty();         // before it begins again: nobody asks for an empty file without a pause
  bool HasOrder() const;
  bool TakeOrder(VideoOrder& order);
  void AnswerOrder(int speedResult = -1);  // -1: it was no speed change
  void MarkEnded() {                       // the last thing that it does, apart from KRKtvVideoOver
    std::lock_guard held(lock_);
    ended_ = true;
    changed_.notify_all();
  }

 private:
  mutable std::mutex lock_;
  std::condition_variable changed_;
  std::mutex oneOrder_;
  VideoOrder order_;
  bool ordered_ = false, stopping_ = false, ended_ = false;
  int speedResult_ = 0;
};
using VideoPtr = std::shared_ptr<KtvVideo>;

// Runs a video's pump on a thread of its own, which keeps the handle until it ends. False: no thread could be
// made.
using VideoPump = void (*)(VideoPtr video);
bool StartPump(const VideoPtr& video, const char* name, VideoPump pump);

// A place where one video plays.
class VideoPlace {
 public:
  VideoPtr Get() const;
  VideoId Id() const;  // 0: empty
  explicit operator bool() const { return Id() != 0; }
  void Put(VideoPtr video);   // what was there must have been taken out
  VideoPtr Take();            // null when it is empty
  VideoPtr Take(VideoId id);  // null too when another video plays there by now

 private:
  mutable std::mutex lock_;
  VideoPtr video_;
};
extern VideoPlace hKtvVideo;   // main decoder; changed with the engine lock held
extern VideoPlace hKtvVideo1;  // second decoder

// Open a stream and the main decoder and start the pump that fits the file. Null: could not be played.
// `noServer` is the stream client's word for that, see stream.h; it may be null. The offset counts kilobytes.
VideoPtr KRKtvVideoCreate(const char* url, int group, int mediaId, const char* serial, int* noServer,
                          int offset, int playType = 0);
VideoPtr KRKtvVideoCreateByType(const char* url, int group, int mediaId, const char* serial, int* noServer,
                                int offset, int playKind);
VideoPtr KRKtvVideoCreateCircle(const char* url, int group, int mediaId, const char* serial, int* noServer,
                                int offset);

// Ends a video that was taken out of its place: stops its pump and waits for it. Null: nothing.
void KRKtvVideoDestroy(VideoPtr video);
void KtvVideoThread(VideoPtr video);  // the main pump

int KRKtvVideoPause();
void PauseIfAsked(KtvVideo& video);  // pumps, once they run: makes up for a pause before that
int KRKtvVideoPlay();
int KRKtvVideoAudioSwitch(int channel);
int KRKtvVideoPlayCommand(const VideoPtr& video, int speed);  // 1 changed
int KRKtvVideoJumpCommand(const VideoPtr& video, int offset);
int KRKtvVideoGetSpeed(const VideoPtr& video);  // 0 for none

// A pump's last call, after MarkEnded: the video has ended by itself, the next one may start. After a song a
// picture is shown until then when others wait, and the change counts as automatic (medleys and
// advertisements go by that).
enum class VideoEnd { kSong, kRecording, kFilm };
void KRKtvVideoOver(VideoId video, VideoEnd end);

}  // namespace ktv
