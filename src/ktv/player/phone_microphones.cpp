/*
 * MobileMicConnect gives a phone a slot and a port, then CreateMobileMicThread binds the port and
 * starts the slot's worker, which hands each datagram's samples to the mixer channel of the same
 * number and to the singing level. The address in the slot is what they share: it claims the slot,
 * decides whose datagrams count, and zero frees it. A worker clears it on its way out, so whoever
 * stops one to use the slot again must put the address back.
 */
#include "ktv/player/phone_microphones.h"

#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <memory>
#include <string>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/net/connection.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/room/notices.h"
#include "ktv/singing_level.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/mobilemic";
constexpr int kFirstPort = 3330, kSlots = 3;
constexpr size_t kDatagram = 1024, kHead = 10;  // the phone's address, then six bytes that nobody reads
constexpr int kSilence = 1000;
constexpr int kMostVolume = 90;

struct Slot {
  std::atomic<uint32_t> phone{0};  // network byte order, 0: free
  SharedInt silentSeconds{0};
  Worker voice;
};
std::array<Slot, kSlots> gSlots;
SharedInt gMobileMicVolume{0};

// Zero covers null and text that is no address. It is also the mark of a free slot, so callers
// must turn it away before SlotOf, which would find a free slot for it.
uint32_t Parse(const char* ip) {
  sockaddr_in address = {};
  return ip && MakeAddress(ip, 0, address) ? address.sin_addr.s_addr : 0;
}

std::string Text(uint32_t phone) {
  sockaddr_in address = {};
  address.sin_addr.s_addr = phone;
  return AddressText(address);
}

int SlotOf(uint32_t phone) {
  auto slot = std::find_if(gSlots.begin(), gSlots.end(), [phone](const Slot& s) { return s.phone == phone; });
  return slot == gSlots.end() ? -1 : static_cast<int>(slot - gSlots.begin());
}

void TellItHasNone(uint32_t phone) { STBSendUDPMsg("STBCMD:53 MobileIp:" + Text(phone) + " Port:-1"); }

// The free slot with the highest number, or the one that has been silent longest.
int ChooseSlot() {
  // Counting down keeps slot 0 for the third phone, because a song package may need that channel.
  for (int i = kSlots - 1; i >= 0; --i) {
    if (gSlots[i].phone == 0) return i;
  }
  // Ties don't go to slot 0: silences of 0, 0 and 0 give slot 1, and 4, 9 and 9 give slot 1 too,
  // as slot 2 must be strictly longer.
  int silent = gSlots[0].silentSeconds > gSlots[1].silentSeconds ? 0 : 1;
  if (gSlots[2].silentSeconds > gSlots[silent].silentSeconds) silent = 2;
  DebugLog(kLog, __LINE__, "MobiMic: Channel %d  was replaced", silent);
  TellItHasNone(gSlots[silent].phone);
  return silent;
}

// ---- The voice

void OpenChannel(int slot) {
  SP_QuickMixAudioPlay(slot, 48000, 16, 1);
  gMobileMicVolume = info.MicVolume.load();
  SP_QuickMixAudioSetVolume(slot, gMobileMicVolume);
}

// A song package plays its first track on the channel of the last phone, which is silent until it has ended.
bool ChannelIsTaken(int slot) { return slot == 0 && IsPlaySongImage(); }

void Play(int slot, const uint8_t* sound, int length) {
  // Any answer but 0 is taken to mean that the channel isn't open, so it is opened and the piece
  // sent once more. This also brings the voice back to channel 0 after a song package, when
  // ListenToPhone had not opened it.
  if (ChannelIsTaken(slot) || SP_QuickMixAudioSendData(slot, sound, length) == 0) return;
  OpenChannel(slot);
  SP_QuickMixAudioSendData(slot, sound, length);
}

void Receive(int slot, int fd) {
  // The samples begin at byte 10, an even offset, so the aligned buffer lets them be read as
  // int16_t below.
  alignas(int16_t) uint8_t data[kDatagram];
  const ssize_t got = recv(fd, data, sizeof data, 0);
  // The cast keeps the comparison signed; otherwise the -1 of a failed recv would pass as a huge
  // length.
  if (got < static_cast<ssize_t>(kHead)) {
    DebugLog(kLog, __LINE__, "Mobile Mic recvfrom:%d errno:%d, error message:%s", static_cast<int>(got),
             errno, strerror(errno));
    return;
  }
  uint32_t sender = 0;
  memcpy(&sender, data, sizeof sender);
  if (sender != gSlots[slot].phone || got == kHead) return;
  Play(slot, data + kHead, static_cast<int>(got - kHead));
  // A full datagram of 1024 bytes leaves 1014 of sound, which is 507 samples.
  HearSinging(kFirstPhone + slot, {reinterpret_cast<const int16_t*>(data + kHead), size_t(got - kHead) / 2});
}

void ListenToPhone(int slot, int fd, Worker& self) {
  if (!ChannelIsTaken(slot)) OpenChannel(slot);
  for (;;) {
    // The deadline is set anew each round, so the count grows by one for each second without a
    // datagram. A stop or an error ends the loop.
    const Io ready = WaitFor(fd, POLLIN, MonotonicMs() + kSilence, &self);
    if (ready == Io::kDone) {
      gSlots[slot].silentSeconds = 0;
      Receive(slot, fd);
    } else if (ready == Io::kTimeOut) {
      DebugLog(kLog, __LINE__, "pselect timeout:%d", ++gSlots[slot].silentSeconds);
    } else {
      break;
    }
  }
  // While a song package plays on channel 0, stopping it here would cut off the package's track.
  if (!ChannelIsTaken(slot)) SP_QuickMixAudioStop(slot);
  gSlots[slot].phone = 0;
  gSlots[slot].silentSeconds = 0;
  DebugLog(kLog, __LINE__, "MobileMicPlayThread ended, port %d", kFirstPort + slot);
}

Descriptor OpenPort(int port) {
  Descriptor socket = UdpSocket();
  sockaddr_in any = {};
  any.sin_family = AF_INET;
  any.sin_port = htons(static_cast<uint16_t>(port));
  if (socket && bind(socket.get(), reinterpret_cast<sockaddr*>(&any), sizeof any) == 0) return socket;
  KRDebugFunction(kLog, __LINE__, "mobi-mic-recv: bind is error");
  return Descriptor();
}

int StepVolume(int direction) {
  // At 90 a step up is clamped back to 90, and the mixer is left alone.
  const int before = gMobileMicVolume, volume = std::clamp(before + direction, 0, kMostVolume);
  if (volume == before) return before;
  gMobileMicVolume = volume;
  for (int i = 0; i < kSlots; ++i) {
    int32_t heard = volume;
    if (gSlots[i].phone == 0) continue;
    SP_QuickMixAudioSetVolume(i, volume);
    // The mixer's own answer replaces the wish, so the next step starts from what it really set.
    if (SP_QuickMixAudioGetVolume(i, &heard) == 0) gMobileMicVolume = heard;
  }
  return gMobileMicVolume;
}

}  // namespace

int MobileMicConnect(const char* ip) {
  const uint32_t phone = Parse(ip);
  if (phone == 0) {
    KRDebugFunction(kLog, __LINE__, "MobileMicConnect error:invalid ip address");
    return kNoMicrophone;
  }
  int slot = SlotOf(phone);
  if (slot < 0) {
    slot = ChooseSlot();
    // If the replaced phone's worker still runs, it simply goes on with this address: Receive
    // compares senders with it, and CreateMobileMicThread answers 1.
    gSlots[slot].phone = phone;
    gSlots[slot].silentSeconds = 0;
  }
  return kFirstPort + slot;
}

int CreateMobileMicThread(int port) {
  // Port 3332 gives slot 2 and 3335 gives 5, which is refused. A negative port leaves a negative
  // remainder, hence the lower check.
  const int slot = port % 10;
  if (slot < 0 || slot >= kSlots) return kNoMicrophone;
  Worker& voice = gSlots[slot].voice;
  if (voice.Running() && !voice.Stopping()) return 1;
  // Must be read before Stop, since the ending worker sets it to zero; it is put back below.
  const uint32_t phone = gSlots[slot].phone;
  voice.Stop();  // one that is ending frees the slot
  // Shared with the worker's function, so the socket stays open after this call returns.
  auto socket = std::make_shared<Descriptor>(OpenPort(port));
  gSlots[slot].phone = phone;
  if (*socket &&
      voice.Start("phone voice", [slot, socket](Worker& self) { ListenToPhone(slot, socket->get(), self); }))
    return 0;
  gSlots[slot].phone = 0;
  return kNoMicrophone;
}

int MobileMicClose(const char* ip) {
  DebugLog(kLog, __LINE__, "MobileMicClose start ip = %s\n", ip ? ip : "");
  const uint32_t phone = Parse(ip);
  if (phone == 0) {
    KRDebugFunction(kLog, __LINE__, "MobileMicClose error:invalid ip address");
    return -1;
  }
  const int slot = SlotOf(phone);
  if (slot < 0) {
    KRDebugFunction(kLog, __LINE__, "MobileMicClose end\n");
    return -1;
  }
  DebugLog(kLog, __LINE__, "Cancel MobiMic:%d MobiIp:%s, Port:%d", slot, ip, kFirstPort + slot);
  gSlots[slot].voice.Stop();
  // A phone that connected but never got a worker has nobody else to clear its address.
  gSlots[slot].phone = 0;
  return 0;
}

void StopMobileMicByIndex(int slot) {
  if (slot == 1 || slot == 2) gSlots[slot].voice.Stop();
}

void StopMobileMics() {
  for (Slot& slot : gSlots) {
    // The address must be read before Stop, because the worker clears it as it ends.
    if (const uint32_t phone = slot.phone) TellItHasNone(phone);
    slot.voice.Stop();
  }
}

int KRGetMobileMicOn(int slot) {
  return slot >= 0 && slot < kSlots && gSlots[slot].voice.Running() && !gSlots[slot].voice.Stopping();
}
int KRGetMobileMicVolume() { return gMobileMicVolume; }
int KRIncreaseMobileMicVolume() { return StepVolume(1); }
int KRDecreaseMobileMicVolume() { return StepVolume(-1); }
// Counts claimed slots, so a phone that has connected but doesn't send yet is included.
int get_active_mobile_mic_count() {
  return static_cast<int>(
      std::count_if(gSlots.begin(), gSlots.end(), [](const Slot& s) { return s.phone != 0; }));
}

}  // namespace ktv
