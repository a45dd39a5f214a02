/*
 * Names, loads and sounds the samples of the keys and drums. Each player is a channel with a
 * thread that sleeps until its `sounding` is set. Play hands samples to the players in turn; one
 * that is busy queues the sample and is asked to cut the present one short. One lock guards the
 * queues, and one condition wakes both the threads and whoever waits in Silence.
 */
#include "ui/services/music_maker/players.h"

#include <algorithm>
#include <cstdio>

#include "device/box.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/player/song_image.h"
#include "platform/board.h"

namespace ktv::music_maker {

namespace {

constexpr char kSource[] = "ui/music_maker";
constexpr size_t kWavHead = 44, kPiece = 1024, kMostWaiting = 3;
constexpr int kCymbals = 3, kBesideSongPackage = 2;  // a package has the other channels

}  // namespace

// ---- Samples

std::string SampleName(int sample) {
  constexpr const char* kNotes[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
  constexpr int kA1 = 21;  // semitones above C0
  const int drum = sample - kFirstDrumSample;
  // Sample 0 gives 21: 21 % 12 = 9 is A and 21 / 12 = 1 its octave, so A1.wav. Sample 3 gives
  // C2.wav.
  if (drum < 0) return kNotes[(kA1 + sample) % 12] + std::to_string((kA1 + sample) / 12) + ".wav";
  return drum < kCymbals ? CommandText("cymbals%d.wav", drum + 1)
                         : CommandText("drum%d.wav", drum - kCymbals + 1);
}

void LoadMusic(Samples& samples, const std::function<void(int)>& showProgress) {
  // Goes on where an earlier load broke off, since an unanswered query ends it. An answered but
  // empty file still takes its place, so that index and sample number agree.
  for (int sample = int(samples.size()); sample < kSamples; ++sample) {
    if (const int percent = sample * 100 / kSamples; percent % 10 == 0) showProgress(percent);
    const std::string name = SampleName(sample);
    const auto file = Query<char>(
        Ask::kVenue, CommandText("GetMixAudioVoice Room_IP:%s VoiceName:%s\r\n\r\n", m_szMyIP, name.c_str()));
    if (file.empty()) std::printf("Get Piano Music Data Fail nLoop == %s\n", name.c_str());
    if (!file.answered) return;
    samples.emplace_back(file.begin(), file.end());
  }
}

float ShareBeforeCut(Instrument instrument, int sample) {
  // The second and third cymbals; the first is cut at 0.6 like the drums.
  const bool ringsLong = sample > kFirstDrumSample && sample < kFirstDrumSample + kCymbals;
  if (instrument == Instrument::kDrums) return ringsLong ? 0.8f : 0.6f;
  return instrument == Instrument::kPiano ? 0.2f : 1;
}

// ---- Players

Players::Players(const Samples& samples) : samples_(samples) {
  for (int channel = 0; channel < kPlayers; ++channel)
    players_[channel].thread.Start("music maker", [this, channel](Worker&) { MakeMusicThread(channel); });
}

Players::~Players() {
  {
    std::lock_guard guard(lock_);
    // The thread tests this before it begins a waiting sample, and isSilenced ends the present one
    // after its current piece.
    isEnding_ = true;
    for (Player& player : players_) player.isSilenced = true;
  }
  changed_.notify_all();
  for (Player& player : players_) player.thread.Stop();
}

void Players::Play(int sample) {
  std::lock_guard guard(lock_);
  if (players_[turn_].waiting.size() >= kMostWaiting) return;
  // Passes over channels where a phone's microphone is on; a full round without a free one drops
  // the sample.
  for (int skipped = 0; KRGetMobileMicOn(turn_) == 1; turn_ = (turn_ + 1) % kPlayers) {
    if (skipped++ == kPlayers) return;
  }
  Player& player = players_[IsPlaySongImage() ? kBesideSongPackage : turn_];
  turn_ = (turn_ + 1) % kPlayers;
  if (player.sounding) {
    player.waiting.push_back(sample);
    player.isAskedToCut = true;
    return;
  }
  player.sounding = sample;
  changed_.notify_all();
}

void Players::KeepNewest() {
  std::lock_guard guard(lock_);
  for (Player& player : players_) {
    while (player.waiting.size() > 1) player.waiting.pop_front();
  }
}

void Players::DropWaiting() {
  std::lock_guard guard(lock_);
  for (Player& player : players_) player.waiting.clear();
}

void Players::Silence(int channel) {
  if (channel < 0 || channel >= kPlayers) return;
  Player& player = players_[channel];
  std::unique_lock guard(lock_);
  player.waiting.clear();
  // Only a sounding player gets the flag, as its thread clears it after the sound; set on an idle
  // one, it would swallow the next sample.
  if (player.sounding) player.isSilenced = true;
  changed_.wait_for(guard, std::chrono::milliseconds(100), [&] { return !player.sounding; });
}

void Players::MakeMusicThread(int channel) {
  DebugLog(kSource, __LINE__, "Open PianoMakeMusicThread index == %d\n", channel);
  Player& player = players_[channel];
  std::unique_lock guard(lock_);
  for (;;) {
    changed_.wait(guard, [&] { return isEnding_ || player.sounding; });
    if (isEnding_) break;
    const int sample = *player.sounding;
    // Sounds without the lock, so that Play and Silence can reach the player meanwhile. `sounding`
    // stays set until the end and marks it as busy.
    guard.unlock();
    Sound(channel, sample);
    guard.lock();
    player.isAskedToCut = player.isSilenced = false;
    player.sounding.reset();
    if (!player.waiting.empty()) {
      player.sounding = player.waiting.front();
      player.waiting.pop_front();
    }
    changed_.notify_all();
  }
  DebugLog(kSource, __LINE__, "Quit PianoMakeMusicThread nMakeMusicThreadFlag=%d\n", channel);
  DebugLog(kSource, __LINE__, "Close Quick Mix Audio %d\n", channel);
}

void Players::Sound(int channel, int sample) {
  constexpr int kRate = 48000, kBits = 16, kStereo = 2, kAboveSong = 5;
  if (size_t(sample) >= samples_.size() || samples_[sample].size() <= kWavHead) return;
  const std::string_view sound = std::string_view(samples_[sample]).substr(kWavHead);
  SP_QuickMixAudioSetVolume(channel, info.CurrentVolume + kAboveSong);
  if (SP_QuickMixAudioPlay(channel, kRate, kBits, kStereo) != 0) return;
  const Player& player = players_[channel];
  // At 48000 * 4 bytes a second a piece lasts about 5 ms, so a flag is soon seen. A piano sample
  // of 102400 bytes that is asked to cut from the start stops at 20480, a fifth.
  for (size_t sent = 0; sent < sound.size() && !player.isSilenced; sent += kPiece) {
    if (player.isAskedToCut && float(sent) / float(sound.size()) >= ShareBeforeCut(instrument, sample)) break;
    SP_QuickMixAudioSendData(channel, sound.data() + sent, int(std::min(kPiece, sound.size() - sent)));
  }
  SP_QuickMixAudioStop(channel);
}

}  // namespace ktv::music_maker
