/*
 * Steers the partner's karaoke player with short text commands over UDP and follows its reports.
 * gnDamModleFlag holds the step reached, and a SongStart or SongStop from the player moves it on
 * and may start the next song. gDamMutex covers a tested change of the mode, gLinkLock the sending
 * and the mute state. InitDamSocket has to come before RecvDamCmdThread, which does nothing
 * without a socket.
 */
#include "ktv/player/external_player.h"

#include <poll.h>
#include <sys/socket.h>

#include <mutex>

#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/connection.h"
#include "ktv/now_playing.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "widget/messages.h"

namespace ktv {

SharedInt gnDamModleFlag{kPartnerIdle};
std::atomic<uint32_t> gdwDamPauseStart{0}, gdwDamPauseTime{0};

namespace {

constexpr char kLog[] = "ktv/damsocket";

std::mutex gDamMutex;  // of a look at the mode and its change
std::mutex gLinkLock;
Descriptor hDamCmdSocket;
sockaddr_in AddrDamCmd = {};
bool isMuted = false;  // the player, which is told only to change that
Worker gReports;

void PlayNextSong() { KM_SendNotifyMessage(nullptr, WM_UDP_NEXTMEDIA, 0, 0); }

// The player has ended its song by itself.
bool EndPartnerSong() {
  // The bits 1, 2 and 4, so a player reported as too late to start can still end its song.
  constexpr int kPlaying = DAM_STATE_STARTPLAY | kPartnerStartTimeout | kPartnerPlays;
  if (!(gnDamModleFlag & kPlaying)) return false;
  LockGuard engine(gKtv.mKtvLock);
  // Tested again under the engine's lock, because the mode may have changed while waiting for it.
  // The lock order is the engine's first, then gDamMutex inside SetDamModleInModle.
  if (!SetDamModleInModle(kPlaying, kPartnerStopped)) return false;  // the box has stopped it meanwhile
  CloseMainVideo(ClosingFor::kSong);
  SetDamModle(kPartnerIdle);
  return true;
}

// The player confirms that it has stopped. True: so late that a song has been waiting for it.
bool ConfirmStop() {
  std::lock_guard held(gDamMutex);
  // Modes below 8 are not waiting for a stop. From 8 on the mode becomes idle, and the answer is
  // true only if it was 16.
  if (gnDamModleFlag < DAM_STATE_STARTSTOP) return false;
  return gnDamModleFlag.exchange(kPartnerIdle) == kPartnerStopTimeout;
}

}  // namespace

void SetDamModle(int mode) {
  // The exchange inside the log call is the change itself; taking out the log line would leave the
  // mode as it was.
  DebugLog(kLog, __LINE__, "gnDamModleFlag %d -> %d", gnDamModleFlag.exchange(mode), mode);
}

bool SetDamModleInModle(int bits, int mode) {
  std::lock_guard held(gDamMutex);
  // Idle is 0 and has no bits, so it never matches. gDamMutex is not recursive: a caller must not
  // hold it.
  if (!(gnDamModleFlag & bits)) return false;
  SetDamModle(mode);
  return true;
}

// With gLinkLock held.
static int Send(int command, const char* text) {
  // In the order of PartnerCommand, which is the index. The first entry is a pattern that
  // CommandText fills with the song's number.
  static constexpr const char* kTexts[] = {"PlaySongNo%sm", "SongStop", "SongPause",
                                           "ChangeChannel", "VolumeUp", "VolumeDown",
                                           "Mute",          "ToneUp",   "ToneDown"};
  if (!hDamCmdSocket) {
    KRDebugFunction(kLog, __LINE__, "hDamCmdSocket == INVALID_SOCKET");
    return 0;
  }
  if (command < 0 || command >= static_cast<int>(std::size(kTexts))) {
    DebugLog(kLog, __LINE__, "Error: DamCmdType == %d", command);
    return 0;
  }
  std::string line =
      command == kPartnerPlay ? CommandText("PlaySongNo%sm", text ? text : "") : kTexts[command];
  KRDebugFunction(kLog, __LINE__, line.c_str());
  if (SendTo(hDamCmdSocket.get(), AddrDamCmd, line.data(), line.size())) {
    // The same command mutes and unmutes, so the state flips only when it was really sent, whoever
    // asked for it.
    if (command == kPartnerMute) isMuted = !isMuted;
    return static_cast<int>(line.size());
  }
  KRDebugFunction(kLog, __LINE__, "<SendDamCmd> -- Send service's data error...\n");
  return -1;
}

int SendDamCmd(int command, const char* text) {
  std::lock_guard held(gLinkLock);
  return Send(command, text);
}

void MutePartnerAsRoom() {
  std::lock_guard held(gLinkLock);  // first: whoever comes last sees the latest state
  // If the room is muted while the partner plays, one command goes out. Once he no longer plays,
  // the wanted state is false, and the next call sends the command that undoes it.
  const bool muted = gnDamModleFlag == kPartnerPlays && info.Mute;
  if (muted != isMuted) Send(kPartnerMute, nullptr);
}

void DamUdpCmdHandle(const char* report) {
  const std::string_view text = report;
  if (text.starts_with("SongStart")) {
    if (SetDamModleInModle(DAM_STATE_STARTPLAY, kPartnerPlays)) MutePartnerAsRoom();
  } else if (text.starts_with("SongStop")) {
    if (EndPartnerSong()) {
      // ConfirmStop stands first because it also sets the mode to idle, which must happen whatever
      // plays. A late stop starts a song only if nothing but a venue's video is on and the queue
      // has one.
      PlayNextSong();
    } else if (ConfirmStop() && (WhatPlays().place == PLAYING_NONE || VenuesVideoPlays()) &&
               SelectedIsHaveSong()) {
      PlayNextSong();
    }
  }
}

void InitDamSocket(const char* playerIp, int playerPort, const char* ownIp, int ownPort) {
  std::lock_guard held(gLinkLock);
  Descriptor socket = UdpSocket();
  sockaddr_in own = {};
  if (!socket) {
    KRDebugFunction(kLog, __LINE__, "Create socket error...\n");
  } else if (!MakeAddress(playerIp, playerPort, AddrDamCmd) || !MakeAddress(ownIp, ownPort, own) ||
             bind(socket.get(), reinterpret_cast<sockaddr*>(&own), sizeof own) != 0) {
    KRDebugFunction(kLog, __LINE__, "DamSocket bind failed");
  } else {
    // Kept only after the bind has worked; otherwise hDamCmdSocket stays as it was.
    hDamCmdSocket = std::move(socket);
  }
}

void RecvDamCmdThread() {
  const int fd = hDamCmdSocket.get();
  if (fd < 0) return;
  gReports.Start("partner player", [fd](Worker& self) {
    while (WaitFor(fd, POLLIN, -1, &self) == Io::kDone) {
      char text[1025] = {};
      sockaddr_in from = {};
      socklen_t size = sizeof from;
      // One byte less than the buffer, which is zeroed, so the text always has its closing zero.
      const ssize_t got = recvfrom(fd, text, sizeof text - 1, 0, reinterpret_cast<sockaddr*>(&from), &size);
      if (got <= 0 || from.sin_addr.s_addr != AddrDamCmd.sin_addr.s_addr) continue;
      DebugLog(kLog, __LINE__, "[%d] %s\n", static_cast<int>(got), text);
      DamUdpCmdHandle(text);
    }
  });
}

void StopDamLink() {
  // The receiver is stopped before the lock is taken, since it may itself be waiting for gLinkLock
  // to mute the player. It also uses the socket by number, so the socket may close only after it.
  gReports.Stop();
  std::lock_guard held(gLinkLock);
  hDamCmdSocket.Close();
}

}  // namespace ktv
