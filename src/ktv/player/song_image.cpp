/*
 * Plays a song package: the pump checks the head, hands the lyrics to the display, then reads the
 * rest in chunks that belong to the two tracks in turn, decodes them and queues the sound for one
 * player thread per track. A background video runs on the main decoder meanwhile. Pump and players
 * share the exit flag of the audio side: it is claimed before a package starts, and whoever ends
 * first raises it for the others. The lyrics have a mutex of their own, because the display waits
 * for them on another thread.
 */
#include "ktv/player/song_image.h"

#include <array>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <optional>
#include <vector>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image_audio.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/songimage";

struct SongImageFileInfo {
  char szFileName[32];
  int32_t nFileLen;
  int32_t nFileOffSet;
};
struct PackageHead {
  char mark[48];
  SongImageFileInfo fileinfo[3];  // the lyrics; the tracks' places are not needed
};
// The head is read straight into the struct, so padding would shift the lengths: 48 + 3 * (32 + 4
// + 4) = 168.
static_assert(sizeof(PackageHead) == 168);
constexpr char kMark[] = "KAVIMORLENTA_MUSIC v1.0";
constexpr int kChunk = 1024;  // the tracks take turns
// The length comes from the package and decides an allocation, hence the limit of 64 MB.
constexpr int64_t kMostLyric = 64 << 20;
constexpr size_t kDecodedAhead = 10;
constexpr int kReconnects = 10;

SharedInt KtvSongImageThreadisRuning{0};
std::mutex SongImageAudioLyric_mutex;
std::condition_variable gLyricRead;
std::optional<std::vector<char>> SongImageAudioLyric;  // nothing: not read yet

// After the swap the old text sits in the parameter and is freed once the lock has been released.
void SetLyric(std::optional<std::vector<char>> lyric) {
  {
    std::lock_guard held(SongImageAudioLyric_mutex);
    SongImageAudioLyric.swap(lyric);
  }
  gLyricRead.notify_all();
}

class Package {
 public:
  explicit Package(VideoPtr video) : video_(std::move(video)), stream_(video_->mVideoStream.get()) {}

  // True: its sound has been played to the end.
  bool Play() {
    if (!ReadHead()) return false;
    // Before the players start, as they set their channel's volume from these values.
    TakeRoomControls();
    for (int track = 0; track < kTracks; ++track) {
      decoders_[track] = creatMadDecode();
      players_[track].Start("song track",
                            [track, this](Worker&) { PlaySongImageBuffers(track, queues_[track]); });
    }
    background_ = CreateBGVideo();
    if (!background_) {
      KRDebugFunction(kLog, __LINE__, "KRKtvVideoCreate BG video error");
      return false;
    }
    return ReadTracks();
  }

  void End(bool playedOut) {
    // Back to "not read yet", or the next song would be shown with these lyrics.
    SetLyric(std::nullopt);
    // The room's controls look after the sound until the tracks have played out.
    while (playedOut && RestOrEnd(20)) {
    }
    // Must come before Stop(): the players loop until they see the flag.
    SetSongImageAudio_Exit(1);
    for (Worker& player : players_) player.Stop();
    KRKtvVideoDestroy(std::move(background_));
    CloseVideo(video_->id);
  }

 private:
  enum class Got { kAll, kEnd, kFailed };

  // Goes on behind what it has got already.
  Got Read(void* buffer, int size, int& got) {
    while (got < size) {
      int part = 0;
      if (!KRVideoStreamRead(stream_, static_cast<char*>(buffer) + got, size - got, &part))
        return Got::kFailed;
      // No bytes without an error is the stream's end; got keeps what came before it.
      if (part == 0) return Got::kEnd;
      got += part;
    }
    return Got::kAll;
  }

  bool ReadHead() {
    PackageHead head;
    int got = 0;
    if (Read(&head, sizeof head, got) != Got::kAll) {
      DebugLog(kLog, __LINE__, "read ReadBytes = %d error", got);
      return false;
    }
    // sizeof counts the closing zero too, so a longer text that merely begins with the mark is
    // refused.
    if (memcmp(head.mark, kMark, sizeof kMark) != 0) {
      DebugLog(kLog, __LINE__, "read headinfo1 = %.48s error", head.mark);
      return false;
    }
    const int length = head.fileinfo[0].nFileLen;
    if (length < 0 || length > kMostLyric) {
      KRDebugFunction(kLog, __LINE__, "malloc error");
      return false;
    }
    std::vector<char> lyric(length);
    got = 0;
    if (length > 0 && Read(lyric.data(), length, got) != Got::kAll) {
      DebugLog(kLog, __LINE__, "read KRVideoStreamRead = %d error", got);
      return false;
    }
    // An empty text is set as well: it is not "nothing", so a waiting display stops waiting.
    SetLyric(std::move(lyric));
    return true;
  }

  // False: the video is to stop, or the package has ended.
  bool RestOrEnd(int milliseconds) {
    info.IsVideoOpen = 1;  // also when the background has failed: the controls go by it
    PauseIfAsked(*video_);
    video_->AnswerOrder(0);
    return video_->Rest(milliseconds) && !GetSongImageAudio_Exit();
  }

  bool ReadTracks() {
    while (RestOrEnd(0)) {
      if (gnIsLyricVisible == 0) gnIsLyricVisible = 1;
      if (SongImageAudioGetPause()) {
        RestOrEnd(10);
        continue;
      }
      // The tracks alternate in the stream, so one can't be read without the other. Reading rests
      // only when both have more than 10 pieces; with 14 and 3 it goes on for the sake of the
      // second.
      if (queues_[0].Count() > kDecodedAhead && queues_[1].Count() > kDecodedAhead) {
        queues_[0].WaitForRoom(20);
        continue;
      }
      for (int track = 0; track < kTracks; ++track) {
        const Got result = ReadChunk(track);
        if (result != Got::kAll) return result == Got::kEnd;
      }
    }
    return false;
  }

  Got ReadChunk(int track) {
    std::array<uint8_t, kChunk> chunk;
    int got = 0;
    Got result;
    // got is kept between tries: after a failure at 600 of 1024 bytes, the new connection is asked
    // for the other 424.
    while ((result = Read(chunk.data(), kChunk, got)) == Got::kFailed) {
      if (video_->Stopping() || !ChangeServer()) return Got::kFailed;
    }
    if (result == Got::kEnd) {
      DebugLog(kLog, __LINE__, "KRVideoStreamRead[%d] %s ReadBytes == 0", track, got ? "error" : "over");
      // The empty piece tells this track's player to finish, and the player's exit flag ends the
      // other track. A short last chunk, say 300 bytes, is not decoded.
      queues_[track].Insert({});
      return Got::kEnd;
    }
    std::vector<uint8_t> sound = decodeMadDecode(*decoders_[track], chunk);
    // The decoder may give nothing for a chunk. That must not be queued, since an empty piece
    // means the end.
    if (!sound.empty()) queues_[track].Insert({std::move(sound), FormatOf(*decoders_[track])});
    return Got::kAll;
  }

  // The stream goes on with the byte that comes next.
  bool ChangeServer() {
    // The count is for the whole package and is not refilled after a success.
    const bool changed = KRVideoStreamReconnect(stream_, 1) && reconnects_-- >= 0;
    KRDebugFunction(kLog, __LINE__, changed ? "change server success" : "change server error");
    return changed;
  }

  const VideoPtr video_;
  VideoStream* const stream_;
  std::array<MadDecodePtr, kTracks> decoders_;
  std::array<SongImageQueue, kTracks> queues_;
  std::array<Worker, kTracks> players_;
  VideoPtr background_;
  int reconnects_ = kReconnects;
};

}  // namespace

int IsPlaySongImage() { return KtvSongImageThreadisRuning || NowPlays(VIDEO_SONGIMAGE); }

// The display asks as soon as the song is announced, when its package may not have come yet.
int SongImageAudioGetLyric(char** lyric) {
  constexpr int kLook = 100, kLooks = 50;
  if (!lyric) return 0;
  std::unique_lock held(SongImageAudioLyric_mutex);
  // 50 looks of 100 ms, 5 s at most. The wait releases the mutex, so SetLyric() can get in and
  // wake it.
  for (int i = 0; i < kLooks && !SongImageAudioLyric && IsPlaySongImage(); ++i) {
    gLyricRead.wait_for(held, std::chrono::milliseconds(kLook));
  }
  if (!SongImageAudioLyric || SongImageAudioLyric->empty()) return 0;
  const size_t size = SongImageAudioLyric->size();
  *lyric = static_cast<char*>(malloc(size));
  if (!*lyric) return 0;
  memcpy(*lyric, SongImageAudioLyric->data(), size);
  return static_cast<int>(size);
}

void KtvSongImageThread(VideoPtr video) {
  KRDebugFunction(kLog, __LINE__, "start");
  // The tracks of the package before would end this one, or go on with it, while they are still on their way
  // out.
  static std::mutex oneAtATime;
  std::unique_lock only(oneAtATime, std::try_to_lock);
  // Up to 200 * 10 ms = 2 s for the package before to leave.
  for (int i = 0; i < 200 && !only; ++i) {
    SleepMs(10);
    (void)only.try_lock();
  }
  if (!only || !BeginSongImageAudio()) {
    KRDebugFunction(kLog, __LINE__, "the sound of the last package has not ended yet");
    video->MarkEnded();
    return;
  }
  KtvSongImageThreadisRuning = 1;
  gnIsLyricVisible = 1;
  gnIsTransLyricVisible = 0;
  {
    Package package(video);
    package.End(package.Play());
  }
  KtvSongImageThreadisRuning = 0;
  gnIsLyricVisible = 0;
  // Given back after the flags are down, or they would wipe out what the next package has set.
  only.unlock();
  FinishPump(video, VideoEnd::kSong);
}

}  // namespace ktv
