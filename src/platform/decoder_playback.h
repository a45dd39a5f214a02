// One playing of a stream: bytes in, pictures on the screens and sound in the speakers, both at their time.
//
// A reader thread takes the stream apart and decodes all its sound; a picture thread decodes and shows the
// pictures. The clock of both is the sound: Mix moves it on by what the speakers get.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/audio.h"
#include "platform/audio_track.h"
#include "platform/decoder_input.h"
#include "platform/decoder_sound.h"
#include "platform/decoder_timeline.h"
#include "platform/internal.h"
#include "platform/keyshift.h"

namespace ktv {

// Playing time counts the frames of the speakers.
constexpr int64_t kSecond = kSoundRate;
constexpr int64_t kPicture = kSecond / 25;         // where a stream does not say how long a picture lasts
constexpr int64_t kMostSoundAhead = 60 * kSecond;  // a few bytes can hold hours of silence

struct PlaybackSetup {
  int screen = -1;             // decoder whose windows show the pictures; -1: sound alone
  std::string address;         // what to play; empty: bytes that are pushed
  int track = -1;              // the choice of the stream or channel to start with; -1: none
  int rate = 0, channels = 0;  // pushed bytes are bare 16-bit samples of that kind
  int mostBytes = 0;           // of sound alone: how much may wait
};

struct PlaybackTimes {  // milliseconds, 0: not known
  uint32_t video = 0, firstVideo = 0, audio = 0, firstAudio = 0, total = 0;
};

class Playback : private ByteSource {
 public:
  explicit Playback(PlaybackSetup setup);
  ~Playback() override;

  void Stop();  // silent and dark at once; the threads end in their own time
  bool HasEnded() const { return threads_ == 0; }  // the threads have
  bool WaitUntilOpen(double seconds);              // of an address; false: could not be opened

  void Pause(bool on);
  void Flush();
  int Room();  // bytes that a push may have now; 0: none
  void Push(const uint8_t* bytes, int count);
  bool PlayedOut();  // marks the end of the input
  PlaybackTimes Times();

  int TrackCount();
  void SelectTrack(int index);
  void SelectMode(int mode);

  void Mix(const SoundBlock& block, float volume, int semitones);

 private:
  struct VideoPacket {
    Packet packet;  // null: the end, give out what is left
    std::shared_ptr<AVCodecParameters> codec;
  };
  struct Picture {
    int64_t time, duration;
    std::shared_ptr<const VideoFrame> frame;
  };
  struct Mark {  // so many bytes of packets lie before this playing time
    int64_t time, bytes;
  };

  int Read(uint8_t* into, int size) override;

  // The reader thread.
  void RunReader();
  void PlayPushed();
  void PlayAddress();
  InputOptions PushedFormat();
  bool ReadPackets(AVFormatContext* input);  // false: stopped or flushed
  void TakeVideo(AVFormatContext* input, AVStream* stream, Packet packet);
  void TakeSound(AVFormatContext* input, AVStream* stream, AVPacket* packet);
  void DecodeSound(int track, SoundDecoder& decoder, const AVPacket* packet);
  void PutOnTimeline(AVStream* stream, AVPacket* packet, bool stamps);
  void DrainDecoders();

  // The picture thread.
  void RunPictures();
  void DecodePictures(const VideoPacket& next, double late);
  void TakePicture(AVFrame* frame);
  bool ShowDuePicture();

  // With lock_ held.
  void Drop();
  int64_t Clock() const;
  std::map<int, AudioTrack>::const_iterator Choice() const;  // what is heard, of several tracks
  void KeepChoice();
  int Mode() const;
  const AudioTrack* ChosenTrack() const;
  const AudioTrack* SoundingTrack() const;
  int64_t Lead(bool least) const;
  int64_t BytesAhead() const;
  bool Full() const;
  bool ReadyToPlay() const;
  bool MayMoveOn(int count);
  int64_t End() const;
  void ReadChosen(int64_t from, int count, float* out) const;
  uint32_t Milliseconds(int64_t time) const;

  const PlaybackSetup setup_;
  std::atomic<bool> stopped_{false};
  std::atomic<int> threads_{0};
  std::thread reader_, painter_;

  std::mutex lock_;  // of all that follows up to the threads' own things
  std::condition_variable changed_;
  int generation_ = 0;  // counts the flushes
  bool paused_ = false;

  // Pushed, not read yet.
  std::deque<std::vector<uint8_t>> pushed_;
  std::vector<uint8_t> cutFrame_;  // of bare samples: the beginning of the next frame
  size_t pushedOffset_ = 0;
  int64_t pushedBytes_ = 0;
  int64_t readSincePacket_ = 0;
  bool first_ = true;       // nothing has been pushed since the start
  bool endMarked_ = false;  // no more will be pushed
  bool inputEnded_ = false;

  // Read, not played yet.
  std::deque<VideoPacket> packets_;
  bool decoding_ = false;
  std::deque<Picture> pictures_;
  std::map<int, AudioTrack> tracks_;
  std::deque<Mark> marks_;
  Stamps stamps_;
  int64_t packetBytes_ = 0, playedBytes_ = 0;
  int64_t videoEnd_ = 0, pictureEnd_ = 0;
  bool videoSeen_ = false;

  // Playing time: position_ is the next frame that the speakers get.
  bool placed_ = false, streamsKnown_ = false, buffering_ = true, moving_ = false;
  int64_t position_ = 0, blockStart_ = 0;
  int64_t held_ = 0;  // what the clock showed at the pause
  double blockWhen_ = 0;
  float gain_ = 0;
  KeyShift shift_;
  std::vector<float> own_;

  // Choice of sound: until a call after the start says otherwise, it follows from one number.
  int startTrack_;
  bool chosen_ = false;
  int track_ = 0, mode_ = 2;
  int64_t heard_ = 0;

  // What the callers ask for.
  bool opened_ = false, openFailed_ = false;
  int64_t total_ = 0, base_ = 0;
  uint32_t shown_ = 0, firstShown_ = 0;

  // The reader thread's own.
  int readerGeneration_ = 0;
  Timeline timeline_;
  std::map<int, std::unique_ptr<SoundDecoder>> sounds_;
  int videoStream_ = -1;

  // The picture thread's own.
  int painterGeneration_ = 0;
  Codec video_;
};

}  // namespace ktv
