// What guests send from their phones, over the room's video: greetings, comments, rankings, gifts, pictures,
// messages and red packets; and the cards of medleys and confessions.
//
// Whoever takes a phone's command calls a function below. It returns at once; the threads of this folder show
// what came, one after another.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/box.h"
#include "widget/dc.h"

namespace ktv {

struct PhoneVoiceMsg;  // ktv/queue/phone_messages.h

// ---- Interaction texts: "Text:... Pic:..."

enum CaiCaiType : int32_t { kComment = 2, kRanking = 3, kGiftOrUser = 4 };
struct CaiCaiMsg {
  int32_t type = 0;
  std::string text;  // the whole command
};
int EnCaiCaiMsg(CaiCaiMsg message);  // 0: refused, for its length or because too many comments wait
int GetCaiCaiMsgSize();              // how many wait

// ---- Greetings: one or two lines, in which "[笑脸]" stands for a face. They go after five seconds.

int KROsdDispGreetingMsg(const char* greeting);  // in place of the one that is shown
void KRClearGreetingMsgOnOSD();

// ---- Gifts and red packets, as JSON

void AppendGiftNode(std::string_view json);
void AppendRedPacket(std::string_view json);

// ---- Messages: ktv/queue/phone_messages.h keeps them, PhoneMsgPlayEvent has the waiting ones shown

enum PhoneMsgStatus : int32_t {  // bits of gnPhoneMsgPlayStatus; 0: nothing plays
  kPhoneMsgBusy = 1,
  kPhoneMsgPicture = 2,
  kPhoneMsgVoice = 4,
  kPhoneMsgText = 8,
  kPhoneMsgVideo = 16,
};
void KRPhoneMsgReplay(PhoneVoiceMsg message);  // shows it once more; a failure is told on the panel
void KRPhoneMsgPlayThread();                   // starts the player
void EndPhoneMessage();                        // the one that plays, and its repetition

// ---- Confessions: the names over the two videos

void KRInitConfessOSDNode();
void KRUpDateConfessOSDNode();  // writes the names for the video that plays
void KRClearConfessOSDNode();
void KRDeleteConfessOSDNode();

// ---- The star-slap game: what it draws into its context is shown while it runs

extern HDC PaPaPaOsdUpdataDC;        // 1,280 x 720
extern SharedInt gnPaPaPaGameState;  // 0 running, 1 stopped, 2 paused; the game sets it

// ---- What the overlays ask of higher folders, which fill the table at their start

struct MedleyOwner {
  std::string name;  // empty: unknown
  MemoryDC head;     // null: no picture
};
struct OverlaySlots {
  // A file of the room's skin in a malloc block: its length, or 0.
  int (*skinFile)(const char* name, char** bytes, int withBackground);
  void (*medleyOwner)(MedleyOwner& owner);  // who made the medley that plays
};
extern OverlaySlots gOverlaySlots;

void StartPhoneOverlays();  // the threads of all this but the message player
void ClearPhoneOverlays();  // the party has gone: nothing of its phones is seen any more

}  // namespace ktv
