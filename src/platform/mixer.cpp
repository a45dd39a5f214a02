// Sounds beside the videos: the PCM player, and the three channels of the quick mixer.
#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/audio.h"
#include "platform/board.h"
#include "platform/decoder.h"

namespace ktv {
namespace {

// ---- The PCM player

constexpr int kArea = 524288;
constexpr int kWaitingMp3 = 65536;

struct Player {
  std::mutex lock;
  PlaybackSetup setup;
  std::shared_ptr<Playback> playing;
  std::vector<uint8_t> area = std::vector<uint8_t>(kArea);
  std::atomic<int> volume{50};
  std::atomic<bool> muted{false};
};

Player& player = *new Player;

std::shared_ptr<Playback> Playing() {
  std::lock_guard guard(player.lock);
  return player.playing;
}

void Replace(std::shared_ptr<Playback> next) {
  {
    std::lock_guard guard(player.lock);
    player.playing.swap(next);
  }
  Retire(std::move(next));
}

// ---- The quick mixer

constexpr int kChannels = 3;
constexpr size_t kWaiting = kSoundRate / 10;  // frames: lyrics and notes are timed by what has been taken

struct Channel {
  std::mutex lock;
  std::condition_variable played;
  Resampler resampler;  // null: closed
  int opened = 0;       // counts the openings
  int frameSize = 0;
  std::vector<uint8_t> rest;    // the beginning of a frame
  std::vector<int16_t> frames;  // interleaved stereo, waiting
  size_t first = 0;
  std::atomic<int> volume{50};

  size_t Waiting() const { return (frames.size() - first) / 2; }

  void Take(const uint8_t* data, int length) {
    rest.insert(rest.end(), data, data + length);
    int count = int(rest.size()) / frameSize;
    int most = swr_get_out_samples(resampler.get(), count);
    if (count == 0 || most <= 0) return;
    frames.erase(frames.begin(), frames.begin() + first);
    first = 0;
    size_t before = frames.size();
    frames.resize(before + size_t(most) * 2);
    auto* out = reinterpret_cast<uint8_t*>(frames.data() + before);
    const uint8_t* in = rest.data();
    int made = swr_convert(resampler.get(), &out, most, &in, count);
    frames.resize(before + size_t(std::max(made, 0)) * 2);
    rest.erase(rest.begin(), rest.begin() + size_t(count) * frameSize);
  }
};

Channel* const channels = new Channel[kChannels];

Channel* Find(int number) { return number >= 0 && number < kChannels ? &channels[number] : nullptr; }

}  // namespace

void MixPcmPlayer(const SoundBlock& block) {
  if (auto playing = Playing()) playing->Mix(block, player.muted ? 0 : float(player.volume) / 100, 0);
}

void StopPcmPlayer() { Replace(nullptr); }

void MixQuickChannels(const SoundBlock& block) {
  for (int i = 0; i < kChannels; ++i) {
    Channel& channel = channels[i];
    std::lock_guard guard(channel.lock);
    size_t count = std::min(channel.Waiting(), size_t(block.count)) * 2;
    float gain = float(channel.volume) / 100;
    for (size_t n = 0; n < count; ++n) block.frames[n] += channel.frames[channel.first + n] * gain;
    channel.first += count;
    if (count) channel.played.notify_all();
  }
}

void StopQuickChannels() {
  for (int i = 0; i < kChannels; ++i) {
    SP_QuickMixAudioStop(i);
    std::lock_guard guard(channels[i].lock);
    channels[i].frames.clear();
    channels[i].first = 0;
  }
}

}  // namespace ktv

using ktv::player;

int32_t KM_MpegDecoderPlayAudioSetParams(int32_t rate, int32_t bits, int32_t channels, int32_t mp3) {
  bool good = mp3 || (rate >= 1000 && rate <= 384000 && bits == 16 && (channels == 1 || channels == 2));
  if (!good) return -1;
  std::lock_guard guard(player.lock);
  player.setup = {};
  player.setup.mostBytes = mp3 ? ktv::kWaitingMp3 : rate * channels * 2;
  if (!mp3) player.setup.rate = rate, player.setup.channels = channels;
  return 0;
}

int32_t KM_MpegDecoderPlayAudioStart() {
  ktv::PlaybackSetup setup;
  {
    std::lock_guard guard(player.lock);
    setup = player.setup;
  }
  if (!setup.mostBytes) return -1;
  ktv::Replace(std::make_shared<ktv::Playback>(setup));
  return 0;
}

int32_t KM_MpegDecoderPlayAudioGetBuf(void** area, int32_t* size) {
  auto playing = ktv::Playing();
  *area = player.area.data();
  *size = playing ? std::min(playing->Room(), ktv::kArea) : 0;
  return 0;
}

int32_t KM_MpegDecoderPlayAudioPushBuf(int32_t length) {
  if (auto playing = ktv::Playing()) playing->Push(player.area.data(), std::min(length, ktv::kArea));
  return 0;
}

int32_t KM_MpegDecoderPlayAudioWaitingForPlayEnd() {
  auto playing = ktv::Playing();
  return !playing || playing->PlayedOut();
}

int32_t KM_MpegDecoderPlayAudioStop() {
  ktv::Replace(nullptr);
  return 0;
}

int32_t KM_MpegDecoderPlayAudioPause() {
  if (auto playing = ktv::Playing()) playing->Pause(true);
  return 0;
}

int32_t KM_MpegDecoderPlayAudioResume() {
  if (auto playing = ktv::Playing()) playing->Pause(false);
  return 0;
}

int32_t KM_MpegDecoderPlayAudioSetMute(int32_t on) {
  player.muted = on != 0;
  return 0;
}

int32_t KM_MpegDecoderPlayAudioSetVolume(int32_t volume) {
  player.volume = std::clamp(volume, 0, 100);
  return 0;
}

int32_t SP_QuickMixAudioPlay(int32_t number, int32_t rate, int32_t bits, int32_t channels) {
  ktv::Channel* channel = ktv::Find(number);
  if (!channel || bits != 16 || (channels != 1 && channels != 2) || rate < 1000 || rate > 384000) return -1;
  AVChannelLayout layout = {};
  av_channel_layout_default(&layout, channels);
  ktv::Resampler resampler = ktv::MakeResampler(layout, AV_SAMPLE_FMT_S16, rate);
  if (!resampler) return -1;

  std::lock_guard guard(channel->lock);
  if (channel->resampler) {  // anew; after a stop, what is left is still heard first
    channel->frames.clear();
    channel->first = 0;
  }
  channel->resampler = std::move(resampler);
  channel->frameSize = channels * 2;
  channel->rest.clear();
  ++channel->opened;
  channel->played.notify_all();
  return 0;
}

int32_t SP_QuickMixAudioSendData(int32_t number, const void* data, int32_t length) {
  ktv::Channel* channel = ktv::Find(number);
  if (!channel || !data || length < 0) return -1;
  std::unique_lock guard(channel->lock);
  int opened = channel->opened;
  auto closed = [&] { return !channel->resampler || channel->opened != opened; };
  channel->played.wait(guard, [&] { return closed() || channel->Waiting() < ktv::kWaiting; });
  if (closed()) return -1;
  channel->Take(static_cast<const uint8_t*>(data), length);
  return 0;
}

int32_t SP_QuickMixAudioSetVolume(int32_t number, int32_t volume) {
  ktv::Channel* channel = ktv::Find(number);
  if (!channel) return -1;
  channel->volume = std::clamp(volume, 0, 100);
  return 0;
}

int32_t SP_QuickMixAudioGetVolume(int32_t number, int32_t* volume) {
  ktv::Channel* channel = ktv::Find(number);
  if (!channel) return -1;
  *volume = channel->volume;
  return 0;
}

int32_t SP_QuickMixAudioStop(int32_t number) {
  ktv::Channel* channel = ktv::Find(number);
  if (!channel) return 0;
  std::lock_guard guard(channel->lock);
  channel->resampler.reset();
  channel->played.notify_all();
  return 0;
}
