// Room notices: what phones and the room's other boxes are told, and how a client box asks its main box to
// act.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

class Descriptor;
struct EventObject;
struct Registration;

// Tells the room (main box) or asks the main box (client box). `number` is the room command's number; for 30,
// 94 and 1003 `value` is a pointer to a GBK text. A number without a text for this box's role sends nothing.
int STBSendInfo(int number, intptr_t value);
// The main box, of what a phone or client box at that address has told it.
void TellOthers(int number, const std::string& teller);
// The main box, to one client box: how the things are of which it has missed the last notice.
void TellAgain(const Registration& box);

void InitMultiCastSender();  // both start their threads
void InitCommUDPSender();
void StopNoticeSenders();  // ends them

// To every receiver of notices (main box) or to the main box (client box). UDP texts of a client box are cut
// to the 8,191 bytes that a datagram holds. TCP texts are sent in order by a thread of their own. Always 1.
int STBSendUDPMsg(std::string_view text);
int STBSendTCPMsg(std::string_view text);
int STBSendUDPListMsg(std::string_view text);
int STBSendTCPListMsg(std::string_view text);

// The venue's display (port 4322).
void STBCreateCommUDPSocketList(int ignored, const char* ip, int port);
void CommUDPSendDataFun(const char* text, const char* ip);
extern EventObject* CheckCommUDPSendEvent;  // set after each song change: the display is told

// One datagram to the database server: not negative on success, -1 no server, -2 failure.
int STBSendUDPRecordMsg(std::string_view text);
// The current song's volume, for the database server.
struct SongVolumeRecord {
  std::string box, song, previousSong;
  int initialVolume = 0, currentVolume = 0, currentSongVolume = 0, previousVolume = 0, previousSongVolume = 0;
};
extern SongVolumeRecord pInfoToDB;
void STBSendRecordnfo(int flag);  // 1: sends it
int CallWaiter(int kind);         // 1: the waiter server has the call

// A phone or box that gets the notices.
struct NoticeReceiver {
  uint16_t refreshes = 0;  // registrations since the last look, 0: gone at the next one
  std::string device;      // its address
  std::string sender;  // where its registration came from; another one when a client box relays for a phone
  int port = 0;
  bool relayed = false;
  bool isBox = false;  // a client box: it stays, though its cable may be out for long
  int64_t began = 0;   // when it had heard nothing yet: MonotonicMs()
  // Its own, which never waits: what a device that is gone does not fetch fills its socket for seconds.
  std::shared_ptr<const Descriptor> udp;
};
std::vector<NoticeReceiver> NoticeReceivers();  // a copy, the newest first
void PruneNoticeReceivers();                    // each 30 seconds

}  // namespace ktv
