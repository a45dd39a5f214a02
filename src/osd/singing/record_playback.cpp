// Plays recordings, works, scene sounds and voice messages beside the video.

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/file.h"
#include "device/log.h"
#include "device/url.h"
#include "device/worker.h"
#include "ktv/engine/recorder.h"
#include "ktv/guest_message.h"
#include "ktv/net/connection.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/stream.h"
#include "ktv/now_playing.h"
#include "ktv/player/fetched_sound.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/singing/record_server.h"
#include "osd/singing/recorder.h"
#include "platform/board.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "osd/record_playback";

using Question = std::function<bool()>;

// A reader may bring less than it was asked for, so it is called until the area is full. A smaller
// result means that the sound ended or failed.
int ReadAll(const SoundReader& read, uint8_t* to, int size) {
  int got = 0;
  for (int piece; got < size && (piece = read(to + got, size - got)) > 0;) got += piece;
  return got;
}

// A WAV or MP3 file, at a volume that may change meanwhile. False: it is neither, not there, or no longer
// wanted when it came.
bool Play(const SoundReader& read, const SharedInt& volume, const Question& goesOn) {
  // The first bytes tell the format, and for a WAV they are its whole head. A sound shorter than
  // that is refused, an MP3 too.
  std::array<uint8_t, sizeof(WavHead)> begin;
  if (ReadAll(read, begin.data(), begin.size()) < int{begin.size()} || !goesOn()) return false;
  WavHead head;
  memcpy(&head, begin.data(), sizeof head);
  const bool isWav = memcmp(head.riff, "RIFF", 4) == 0;
  // Any result but 0 is a refusal. An MP3 passes 0 for rate and channels.
  if (KM_MpegDecoderPlayAudioSetParams(isWav ? int(head.rate) : 0, 16, isWav ? head.channels : 0, !isWav))
    return false;
  int heard = volume;
  KM_MpegDecoderPlayAudioSetVolume(heard);
  KM_MpegDecoderPlayAudioStart();
  // Asked while the player is fed and while it plays out, so a new volume is heard soon, not just
  // at the next piece. The board is called only when the value has changed.
  const Question follow = [&] {
    if (heard != volume) KM_MpegDecoderPlayAudioSetVolume(heard = volume);
    return goesOn();
  };
  std::vector<uint8_t> piece(16 * 1024);
  // An MP3 has no such head: the bytes already read are sound and go in first. Those of a WAV are
  // dropped, or they would be heard as noise.
  bool wanted = isWav || FeedPcmPlayer(begin, follow);
  for (int got; wanted && (got = read(piece.data(), int(piece.size()))) > 0;)
    wanted = FeedPcmPlayer({piece.data(), size_t(got)}, follow);
  // Everything is handed over by now, but the board still has sound to play; stopping at once
  // would cut off the end.
  while (wanted && !KM_MpegDecoderPlayAudioWaitingForPlayEnd()) {
    SleepMs(20);
    wanted = follow();
  }
  KM_MpegDecoderPlayAudioStop();
  // True also when it was broken off midway, so a caller that must know asks goesOn again.
  return true;
}

// ---- Where sounds come from. An empty reader: it is not there.

SoundReader OpenOnVideoServer(const std::string& path) {
  std::shared_ptr<VideoStream> stream = KRVideoStreamOpenFile(ServerAddress(kDiskPath, path).c_str());
  if (!stream) return {};
  // The reader shares ownership of the stream, which stays open as long as a copy of the reader
  // exists. A failed read gives 0, which Play takes for the end.
  return [stream](uint8_t* to, int size) {
    int got = 0;
    return KRVideoStreamRead1(stream.get(), to, size, &got) ? got : 0;
  };
}

// Phones name these addresses: no path of this box is among them.
SoundReader OpenAddress(const std::string& address, const AnswerLimits& limits) {
  if (!NamesServer(address)) return {};
  // A shared_ptr calls its own deleter for a null pointer too, hence the check inside.
  std::shared_ptr<KRFile> file(KRFileOpen(address.c_str()), [](KRFile* opened) {
    if (opened) KRFileClose(opened);
  });
  if (!file) return {};
  file->patience = Patience(limits);
  return [file](uint8_t* to, int size) {
    int got = 0;
    return KRFileRead(file.get(), to, size, &got) ? got : 0;
  };
}

// The server answers the request with a length of four bytes and then as many bytes of sound. No
// length, or a length of 0, gives an empty reader.
SoundReader OpenRecording(const char* name, Worker& self) {
  auto server = std::make_shared<RecordServer>(self, QuitHostThread);
  if (!server->Ask(CommandText("PLAY NAME:%s STB_IP:%s\r\n\r\n", name, m_szMyIP))) return {};
  uint32_t length = 0;
  if (server->Read(&length, sizeof length) < int{sizeof length} || length == 0) return {};
  return [server, left = length](uint8_t* to, int size) mutable {
    // Never asks for more than is left, or Read would wait out its time limit for bytes that don't
    // come. With 1000 left and room for 16,384 it asks for 1000; the next call asks for 0 and
    // returns at once, which ends the sound.
    const int got = server->Read(to, int(std::min<uint32_t>(left, uint32_t(size))));
    left -= uint32_t(std::max(got, 0));
    return got;
  };
}

// The sound is over, or there is none: its video ends too. Whoever ended it goes on himself.
void EndVideo() { gnIsMp3End = 1; }

void TellItIsMissing(const Piece& piece) {
  DebugLog(kSource, __LINE__, "%s can't be played", piece.file.c_str());
  MessageBoxWndProcHint("这段录音无法播放!");
}

}  // namespace

void KRRecvFromServerThrd(Worker& self) {
  const Question goesOn = [&self] { return !QuitHostThread && !self.Stopping(); };
  const Piece piece = CurrentPiece();
  KR_AudioMute(1);
  KM_MpegDecoderSetMute(0, 1);  // the recording holds the music too
  const SoundReader read = OpenRecording(piece.file.c_str(), self);
  // An empty reader must not be called, so it is tested first.
  const bool isPlayed = read && Play(read, gRecordPlayVol, goesOn);
  // If it was stopped from outside, neither the hint nor the end of the video may follow: they
  // would hit whatever plays next.
  if (!goesOn()) return;
  if (!isPlayed) TellItIsMissing(piece);
  EndVideo();
}

void PlaySceneSound(Worker& self, const std::string& address) {
  // The sound stops as soon as the scene sound is switched off, another kind of sound has the
  // player or the worker is to end.
  const Question goesOn = [&self] {
    return IsSceneSoundOn() && PcmSound(KRGetCurrentAudioPlayType()) == PcmSound::kScene && !self.Stopping();
  };
  if (!Play(FetchSound([address] { return OpenOnVideoServer(address); }, goesOn), gRecordPlayVol, goesOn))
    DebugLog(kSource, __LINE__, "%s can't be played", address.c_str());
  // Taken before EndSound, so that it tells how things stood when the playing ended.
  const bool songWaits = IsSceneSoundOn();  // whoever ends it for the song's sake says so there
  EndSound(Recorder::kSceneSound);
  LeavePcmPlayer(PcmSound::kScene);
  // Comes last, when the player has already been left and the song can have it.
  if (songWaits) KM_SendNotifyMessage(nullptr, kMsgSceneSoundEnded, 1, 0);
}

void KRRecvFromInternetServerThrd(Worker& self) {
  const Piece piece = CurrentPiece();
  const Question goesOn = [&self] { return !QuitHostThread && !self.Stopping(); };
  // The whole file is fetched before a note is heard, so a slow server delays the start but can't
  // interrupt the sound.
  std::vector<uint8_t> whole =
      FetchWholeSound([address = piece.file] { return OpenAddress(address, kLongFile); }, goesOn);
  // Tells whether the sound has come, before the playing begins.
  giCanStartPlayMP3 = !whole.empty();
  // With a song's video it is announced as every song.
  if (!whole.empty() && goesOn() && !SongPlays())
    SetOsdShowWord(piece.title.text.c_str(), kCaptionPlaying, 1, int(piece.title.script));
  // Which volume counts is settled here, but Play holds a reference and follows its changes.
  const bool isPlayed =
      Play(ReaderOf(std::move(whole)), piece.isFromPhone ? gnPhoneSongVolome : gRecordPlayVol, goesOn);
  if (!goesOn()) return;
  if (!isPlayed) TellItIsMissing(piece);
  EndVideo();
}

// ---- Voice messages

namespace {

constexpr int kVoice = 4;  // bit of gnPhoneMsgPlayStatus

// One worker for all voice messages, so two never sound at once.
Worker gVoiceMessage;

}  // namespace

void PlayIphoneVoicChat(const std::string& address, const std::string& second) {
  // Set before the start: a worker that was done at once would otherwise clear the bit first, and
  // it would then stay set.
  gnPhoneMsgPlayStatus |= kVoice;
  const bool started = gVoiceMessage.Start("voice message", [address, second](Worker& self) {
    // If the player is not granted, nothing is heard, but the bit is still cleared below.
    if (AskForPcmPlayer(PcmSound::kVoiceMessage)) {
      const Question goesOn = [&self] { return !self.Stopping(); };
      for (const std::string& sound : {address, second}) {
        // Either address may be empty. A stop during the first sound skips the second as well,
        // whereas a first sound that fails does not.
        if (sound.empty() || self.Stopping()) continue;
        if (!Play(FetchSound([sound] { return OpenAddress(sound, kAnswer); }, goesOn), gRecordPlayVol,
                  goesOn))
          DebugLog(kSource, __LINE__, "%s can't be played", sound.c_str());
      }
      LeavePcmPlayer(PcmSound::kVoiceMessage);
    }
    gnPhoneMsgPlayStatus &= ~kVoice;  // the next message may begin
  });
  if (!started) gnPhoneMsgPlayStatus &= ~kVoice;
}

// Merely asks: the worker's goesOn turns false and Play then leaves its loops.
void KRSetPlayIphoneVoicChatThrdStop(int) { gVoiceMessage.AskToStop(); }

void StopVoiceMessage() { gVoiceMessage.Stop(); }

}  // namespace ktv
