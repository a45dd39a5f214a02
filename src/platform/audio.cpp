// Where the sum of all sounds goes: the sound card when there is one, else a sink that takes it at the pace
// of the layer's clock. A card cannot play faster than life, so tests at other speeds use the sink too.
#include "platform/audio.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/internal.h"
#include "platform/plat.h"

extern "C" {
#include <libavutil/log.h>
}

namespace ktv {
namespace {

constexpr int kBlock = kSoundRate / 50;  // the sink takes 20 ms at a time, as a card does
constexpr int kCardBlock = 1024;         // about 20 ms
constexpr double kCardSilence = 0.5;     // a card that asks for nothing this long is gone
constexpr double kMostBehind = 1;        // after a longer sleep the sink does not catch up

struct Output {
  std::mutex lock;  // of the thread and its wishes
  std::condition_variable wake;
  std::thread thread;
  bool stop = false;
  bool microphonesWanted = false;

  std::mutex mixing;  // one block after the other
  std::vector<float> sum;
  std::vector<int16_t> frames;

  // Held while taps run: once Plat_TapAudio returns, the old tap is never called again.
  std::mutex tapping;
  std::map<void*, PlatAudioTap> taps;  // by context

  std::atomic<double> cardAsked{-1e9};  // real seconds
  std::atomic<bool> microphonesOpen{false};
};

// Never destroyed: a program that ends without Plat_Shutdown still has its threads.
Output& output = *new Output;

double RealSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void Mix(int count, double when, int16_t* speakers) {
  std::lock_guard guard(output.mixing);
  output.sum.assign(size_t(count) * 2, 0);
  SoundBlock block{output.sum.data(), count, when};
  MixDecoders(block);
  MixPcmPlayer(block);
  MixQuickChannels(block);
  output.frames.resize(output.sum.size());
  std::transform(output.sum.begin(), output.sum.end(), output.frames.begin(),
                 [](float value) { return int16_t(std::clamp(value, -32768.f, 32767.f)); });
  if (speakers) std::memcpy(speakers, output.frames.data(), output.frames.size() * sizeof(int16_t));

  std::lock_guard tapGuard(output.tapping);
  for (auto& [context, tap] : output.taps) tap(context, output.frames.data(), count);
}

void CardAsks(void*, Uint8* stream, int length) {
  output.cardAsked = RealSeconds();
  if (PlatSpeed() != 1) {
    std::memset(stream, 0, length);
    return;
  }
  int count = length / int(2 * sizeof(int16_t));
  // What is written now is heard when the block that plays at present has ended.
  Mix(count, PlatSeconds() + double(kCardBlock) / kSoundRate, reinterpret_cast<int16_t*>(stream));
}

void CardHears(void*, Uint8* stream, int length) {
  TakeMicrophones(reinterpret_cast<const int16_t*>(stream), length / int(2 * sizeof(int16_t)));
}

// Devices are opened and closed by one thread, since that can take long.
class Cards {
 public:
  // SDL's own dummy is no card: it keeps bad time.
  Cards() : ready_(SDL_AudioInit(nullptr) == 0 && std::strcmp(SDL_GetCurrentAudioDriver(), "dummy") != 0) {
    if (ready_) speakers_ = Open(false, CardAsks);
  }
  ~Cards() {
    output.microphonesOpen = false;
    if (speakers_) SDL_CloseAudioDevice(speakers_);
    if (microphones_) SDL_CloseAudioDevice(microphones_);
    SDL_AudioQuit();
  }
  void OpenMicrophones() {
    if (ready_ && !microphones_) microphones_ = Open(true, CardHears);
    output.microphonesOpen = microphones_ != 0;
  }

 private:
  static SDL_AudioDeviceID Open(bool capture, SDL_AudioCallback callback) {
    SDL_AudioSpec wish = {}, got;
    wish.freq = kSoundRate;
    wish.format = AUDIO_S16SYS;
    wish.channels = 2;
    wish.samples = kCardBlock;
    wish.callback = callback;
    SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, capture, &wish, &got, 0);
    if (device) SDL_PauseAudioDevice(device, 0);
    return device;
  }

  bool ready_;
  SDL_AudioDeviceID speakers_ = 0, microphones_ = 0;
};

void RunOutput() {
  Cards cards;
  bool microphones = false;
  double next = PlatSeconds();
  std::unique_lock guard(output.lock);
  while (!output.stop) {
    bool open = output.microphonesWanted && !microphones;
    guard.unlock();
    if (open) {
      cards.OpenMicrophones();
      microphones = true;
    }
    double now = PlatSeconds(), speed = PlatSpeed();
    double wait = 0.02;
    if (speed == 1 && RealSeconds() - output.cardAsked < kCardSilence) {
      next = now;
    } else {
      constexpr double length = double(kBlock) / kSoundRate;
      if (now - next > kMostBehind * std::max(speed, 1.0)) next = now - length;
      for (; next + length <= now; next += length) Mix(kBlock, next + length, nullptr);
      wait = std::clamp((next + length - now) / speed, 0.001, 0.02);
    }
    guard.lock();
    if (!output.stop) output.wake.wait_for(guard, std::chrono::duration<double>(wait));
  }
}

}  // namespace

void OpenMicrophones() {
  std::lock_guard guard(output.lock);
  output.microphonesWanted = true;
}

bool MicrophonesOpen() { return output.microphonesOpen; }

void StartSound() {
  std::lock_guard guard(output.lock);
  if (output.thread.joinable()) return;
  av_log_set_level(AV_LOG_QUIET);
  output.stop = false;
  output.thread = std::thread(RunOutput);
}

void StopSound() {
  StopDecoders();
  StopPcmPlayer();
  StopQuickChannels();
  std::thread thread;
  {
    std::lock_guard guard(output.lock);
    output.stop = true;
    output.microphonesWanted = false;
    thread.swap(output.thread);
  }
  output.wake.notify_all();
  if (thread.joinable()) thread.join();
}

}  // namespace ktv

void Plat_TapAudio(PlatAudioTap function, void* context) {
  std::lock_guard guard(ktv::output.tapping);
  if (function)
    ktv::output.taps[context] = function;
  else
    ktv::output.taps.erase(context);
}
