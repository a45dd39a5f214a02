// The microphones' sound, as it comes from the effect processor: from the sound card, from a file for tests,
// or silence at the right pace where there is neither.
#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "platform/audio.h"
#include "platform/board.h"
#include "platform/decoder_input.h"
#include "platform/decoder_sound.h"
#include "platform/internal.h"
#include "platform/plat.h"

namespace ktv {
namespace {

// Bytes in one stereo frame, 4. The board's calls count in bytes, while the vectors below hold
// single samples, two to a frame.
constexpr size_t kFrame = 2 * sizeof(int16_t);
// Frames, not samples: two seconds of sound.
constexpr int64_t kKept = 2 * kSoundRate;
constexpr int64_t kLongestFile = int64_t(2) * kSoundRate * 60 * 30;  // samples

// New sound is gathered in `heard` and handed out from `lent`, so that what arrives never moves
// memory that the caller is still reading.
struct Capture {
  std::mutex lock;
  bool started = false;
  std::vector<int16_t> heard;  // interleaved stereo, oldest first
  std::vector<int16_t> lent;
  double start = 0;   // the layer's time at which a file, or silence, began
  int64_t taken = 0;  // frames since then
  std::vector<int16_t> file;
};

// Never destroyed, so a thread that still calls in while the program exits finds the lock and the
// vectors alive.
Capture& capture = *new Capture;

// The caller holds the lock. Beyond two seconds the oldest frames go, so a reader that falls
// behind loses old sound and memory stays bounded.
void Keep(const int16_t* frames, int64_t count) {
  std::vector<int16_t>& heard = capture.heard;
  heard.insert(heard.end(), frames, frames + count * 2);
  int64_t over = int64_t(heard.size() / 2) - kKept;
  if (over > 0) heard.erase(heard.begin(), heard.begin() + over * 2);
}

// What a file or silence has given since it was last asked.
void CatchUp() {
  int64_t now = int64_t((PlatSeconds() - capture.start) * kSoundRate);
  // After a long gap only the last two seconds are made. Asked first after 5 seconds, `from`
  // stands at second 3 and `taken` moves on to second 5; the file's first 3 seconds are skipped,
  // as live sound would have been lost.
  int64_t from = std::max(capture.taken, now - kKept);
  capture.taken = std::max(capture.taken, now);
  // The vector starts as zeros, which is the silence: without a file, or past its end, the loop
  // below leaves them as they are.
  std::vector<int16_t> frames(size_t(std::max<int64_t>(now - from, 0)) * 2);
  for (size_t i = 0; i < frames.size() && size_t(from) * 2 + i < capture.file.size(); ++i) {
    frames[i] = capture.file[size_t(from) * 2 + i];
  }
  Keep(frames.data(), int64_t(frames.size() / 2));
}

// Appends the first audio stream that FFmpeg judges best. False also when the file opens but
// yields no sound, so an empty vector can go on meaning "no file".
bool ReadSoundFile(const char* path, std::vector<int16_t>& sound) {
  std::atomic<bool> broken{false};
  AddressInput source = OpenAddress(path, broken, false);
  if (!source.input) return false;
  int stream = av_find_best_stream(source.input.get(), AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
  if (stream < 0) return false;
  SoundDecoder decoder(source.input->streams[stream]->codecpar);
  auto take = [&](int64_t, const int16_t* frames, int count) {
    sound.insert(sound.end(), frames, frames + size_t(count) * 2);
  };
  Packet packet(av_packet_alloc());
  // The limit is checked between packets, so the sound may run past it by what one packet holds.
  while (int64_t(sound.size()) < kLongestFile && av_read_frame(source.input.get(), packet.get()) >= 0) {
    if (packet->stream_index == stream) decoder.Decode(packet.get(), take);
    av_packet_unref(packet.get());
  }
  decoder.Decode(nullptr, take);
  return !sound.empty();
}

}  // namespace

void TakeMicrophones(const int16_t* frames, int count) {
  std::lock_guard guard(capture.lock);
  // A chosen file replaces the microphones; mixing both into `heard` would break the file's pace.
  if (capture.started && capture.file.empty()) Keep(frames, count);
}

}  // namespace ktv

using ktv::capture;

int32_t KM_DecoderAnalogAudioStart() {
  // Done before the lock is taken, because TakeMicrophones needs the same lock and would be held
  // up while the device opens.
  ktv::OpenMicrophones();
  std::lock_guard guard(capture.lock);
  capture.started = true;
  capture.heard.clear();
  capture.lent.clear();
  capture.start = ktv::PlatSeconds();
  capture.taken = 0;
  return 0;
}

int32_t KM_GetRecordBuf(void** area, int32_t* size) {
  std::lock_guard guard(capture.lock);
  // Live sound arrives by itself through TakeMicrophones; a file or silence is made only here, up
  // to the present moment.
  if (capture.started && (!capture.file.empty() || !ktv::MicrophonesOpen())) ktv::CatchUp();
  // New sound is lent only when the last lot has been given back in full. Until then the caller
  // gets the rest of the old lot again.
  if (capture.lent.empty()) capture.lent.swap(capture.heard);
  *area = capture.lent.data();
  *size = int32_t(capture.lent.size() * sizeof(int16_t));
  return 0;
}

int32_t KM_PCMRecordReadComplete(int32_t size) {
  std::lock_guard guard(capture.lock);
  // Rounded down to whole frames, so left and right never swap: 10 bytes are 2 frames, thus 4
  // samples. A negative size counts as 0, and one too large ends at what was lent.
  size_t count = std::min(size_t(std::max(size, 0)) / ktv::kFrame * 2, capture.lent.size());
  // The rest moves to the front, so the caller must ask for the area and size again before reading
  // on.
  capture.lent.erase(capture.lent.begin(), capture.lent.begin() + count);
  return 0;
}

int32_t Plat_SetCaptureFile(const char* path) {
  std::vector<int16_t> file;
  // Decoded before the lock is taken, since a long file would hold up the sound thread. If it
  // fails, the former file stays; a null or empty path removes the file.
  if (path && *path && !ktv::ReadSoundFile(path, file)) return -1;
  std::lock_guard guard(capture.lock);
  capture.file = std::move(file);
  capture.start = ktv::PlatSeconds();
  capture.taken = 0;
  return 0;
}
