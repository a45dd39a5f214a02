// Sends the singing, over its music, to the record server while the song plays.

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/draw_codes.h"
#include "ktv/engine/recorder.h"
#include "ktv/guest_message.h"
#include "ktv/net/query.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/singing_level.h"
#include "ktv/song_events.h"
#include "osd/singing/microphones.h"
#include "osd/singing/record_server.h"
#include "osd/singing/recorder.h"
#include "platform/plat.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "osd/record_stream";
constexpr int kRate = 48000, kPaused = 2;

std::atomic<int> gParty{0};  // counts them
std::atomic<bool> gPartyHasRecorded{false};

// Twelve characters before the song's name: clock, serial number and "_".
std::string NameRecording() {
  const Piece song = CurrentPiece();
  char name[200];
  snprintf(name, sizeof name, "%04d%7s_%s.wav", int(GetMyTickCount() % 10000),
           song.serial.substr(0, 7).c_str(), std::string(gbk::Cut(song.title.text, 99)).c_str());
  std::replace(name, name + 11, ' ', '0');
  NoteFile(name);
  return name;
}

// Voice and music come from two sides at the same pace, but not at the same moment.
class Mix {
 public:
  Mix() { Plat_TapAudio(Take, this); }
  ~Mix() { Plat_TapAudio(nullptr, this); }
  Mix(const Mix&) = delete;
  Mix& operator=(const Mix&) = delete;

  void Add(std::span<const int16_t> voice) { voice_.insert(voice_.end(), voice.begin(), voice.end()); }
  void Forget() {
    std::lock_guard held(lock_);
    music_.clear();
    voice_.clear();
  }

  std::vector<int16_t> Ready() {
    constexpr size_t kMostApart = kRate / 5 * 2;
    constexpr int kFull = 50;  // of the volumes
    std::lock_guard held(lock_);
    if (music_.size() > voice_.size() + kMostApart) voice_.resize(music_.size());
    if (voice_.size() > music_.size() + kMostApart) music_.resize(voice_.size());
    std::vector<int16_t> mixed(std::min(music_.size(), voice_.size()));
    for (size_t n = 0; n < mixed.size(); ++n)
      mixed[n] = int16_t(std::clamp((music_[n] * gRecordVol + voice_[n] * gVoiceVol) / kFull, -32768, 32767));
    music_.erase(music_.begin(), music_.begin() + ptrdiff_t(mixed.size()));
    voice_.erase(voice_.begin(), voice_.begin() + ptrdiff_t(mixed.size()));
    return mixed;
  }

 private:
  static void Take(void* self, const int16_t* frames, int32_t count) {
    Mix& mix = *static_cast<Mix*>(self);
    std::lock_guard held(mix.lock_);
    mix.music_.insert(mix.music_.end(), frames, frames + count * 2);
  }

  std::mutex lock_;
  std::vector<int16_t> music_, voice_;  // interleaved stereo
};

class Recording {
 public:
  explicit Recording(const Worker& self) : self_(self), server_(self, QuitRecordThread) {}

  // It is long enough to be kept; it is too short; the server is lost.
  enum End { kIsSung, kIsShort, kIsLost };
  End Run(SungRecording& recording) {
    Microphones microphones;
    if (!Begin()) return kIsLost;
    while (!QuitRecordThread && !self_.Stopping()) {
      const std::span<const int16_t> voice = microphones.Listen();
      HearSinging(kMicrophones, voice);
      mix_.Add(voice);
      if (GetVideoStatus() == kPaused) mix_.Forget();
      if (!Send(mix_.Ready())) return kIsLost;
    }
    if (sent_ / kRate < size_t(gnShortestRecordTime.load())) return kIsShort;
    recording = server_.Release();
    return kIsSung;
  }

 private:
  bool Begin() {
    const bool begins = server_.Ask(CommandText("RECORD NAME:%s STB_IP:%s RATE:%d BITS:16 CHANNELS:2\r\n\r\n",
                                                NameRecording().c_str(), m_szMyIP, kRate));
    if (begins) gPartyHasRecorded = true;
    return begins;
  }

  bool Send(const std::vector<int16_t>& sound) {
    if (sound.empty()) return true;
    const uint32_t size = uint32_t(sound.size() * sizeof sound[0]);
    sent_ += sound.size() / 2;
    return server_.Send(&size, sizeof size) && server_.Send(sound.data(), size);
  }

  const Worker& self_;
  RecordServer server_;
  Mix mix_;
  size_t sent_ = 0;  // frames
};

// While a song is recorded nobody else hears the room for the scorer, also when the recording is over early.
void KeepListening(const Worker& self) {
  auto isScored = [&] { return !self.Stopping() && !QuitRecordThread && gScoreThrdStat != 0; };
  if (!isScored()) return;
  Microphones microphones;
  while (isScored()) HearSinging(kMicrophones, microphones.Listen());
}

// The panel and the other boxes list the recordings anew.
void ShowLists() {
  constexpr int kRecordNotice = 29, kRecordStopped = 0x20000001, kListChanged = 0x30000000;
  STBSendInfo(kRecordNotice, IsRecording() ? kListChanged : kRecordStopped);
  if (gCurrentViewID == kRecordingsPage)
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_MYSONGKLIB_DRAWANDSHOW3, 0, 0);
}

void TellItIsLost(bool isWished) {
  DebugLog(kSource, __LINE__, "the record server is lost");
  if (isWished) MessageBoxWndProcHint("录音服务器已断开,\t录音没有保存");
}

// Again and again until he has answered; after an hour there may be nobody. Who is only late has done it by
// the next time.
void TellUntilHeard(Worker& self, int party, const std::function<bool()>& tell) {
  constexpr int kRestMs = 10'000, kMostTimes = 360;
  for (int times = 0; party == gParty && !tell() && times < kMostTimes && self.Wait(kRestMs); ++times) {
  }
}

// The server may be long in storing it: the next song does not wait for that, but writes over what is told of
// this one.
void PublishOnceStored(SungRecording recording, bool isWished) {
  StartJob("recording's end",
           [recording = std::make_shared<SungRecording>(std::move(recording)), isWished,
            party = gParty.load(), publisher = gRoomSlots.publisherOfRecording()](Worker& self) {
             const bool isStored = FinishRecording(*recording, self);
             if (party != gParty) return;
             if (!isStored) return TellItIsLost(isWished);
             if (!publisher.toList) return;
             // The room's list shows it without waiting for the transfer server.
             StartJob("recording's report",
                      [party, tell = publisher.toCloud](Worker& self) { TellUntilHeard(self, party, tell); });
             const auto isHere = [party] { return party == gParty; };
             TellUntilHeard(self, party, [&] { return publisher.toList(isHere); });
             if (party == gParty) ShowLists();
           });
}

}  // namespace

void ForgetRecordingsOnTheirWay() {
  ++gParty;
  gPartyHasRecorded = false;
}

int DeleteRecordFile() {
  if (!gszRecordSvrIP[0]) return 0;
  const std::string request = CommandText("DeleteRecordFile STB_IP:%s\r\n\r\n", m_szMyIP);
  const Status status = TellServer(Ask::kRecordServer, request);
  if (status.answered) return status.value;
  // Who is only late is not told twice: it deletes all, what the new party has sung by then too.
  StartJob("old recordings", [request, told = status, party = gParty.load()](Worker& self) mutable {
    constexpr int kLateMs = 10'000;
    TellUntilHeard(self, party, [&] {
      if (!gPartyHasRecorded && !told.isLate) told = QueryStatus(Ask::kRecordServer, request);
      return gPartyHasRecorded || told.answered || told.isLate;
    });
    if (told.isLate) self.Wait(kLateMs);
    if (party == gParty) ShowLists();
  });
  return status.value;
}

void KRStartRecordThrd(Worker& self) {
  const bool isWished = IsRecording();
  SungRecording recording;
  const Recording::End end = Recording(self).Run(recording);
  if (end == Recording::kIsSung) PublishOnceStored(std::move(recording), isWished);
  if (end == Recording::kIsShort && isWished && HowPieceEnded() == PieceEnd::kByGuest)
    MessageBoxWndProcHint(CommandText("录音不足%d秒,\t没有保存", gnShortestRecordTime.load()));
  if (end == Recording::kIsLost) {
    EndPiece(PieceEnd::kServerLost);
    TellItIsLost(isWished);
  }
  ShowLists();
  KeepListening(self);
}

}  // namespace ktv
