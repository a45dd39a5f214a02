// The room's main box and its client boxes: lists copied for client boxes, and the box link on TCP 6665 and
// 6666. Client boxes steer the main box with room commands and follow its notices; the box link is never
// started.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace ktv {

// A queue entry as it travels to client boxes. The four pointer words are sent as 0 and never followed.
struct SongWire {
  uint32_t dwSongID;
  char szMediaSerialNo[10];
  char szSongName[62];
  char singers[2][16];
  uint8_t btMediaType;
  uint8_t btMediaGroup;
  uint16_t reserved;
  int32_t bIsPlayed;
  uint32_t messagePointer;
  int32_t nLang;
  char RingID[28];
  char ActorNm[16];
  char UserNm[32];
  char NickNm[32];
  int32_t UserID;
  char AppID[64];
  char UrNmID[64];
  uint32_t SScore;
  int32_t MvFlg;
  char MvUrl[256];
  int32_t MvTmLen;
  int32_t MvReTm;
  int32_t LdPt;
  int32_t ClimaxPt[5];
  uint32_t mvMessagePointer;
  uint32_t nextPointer;
  uint32_t medleyPointer;
};
static_assert(sizeof(SongWire) == 672);

// A chosen singer, likewise.
struct ActorWire {
  char name[16];
  int32_t count;
  uint32_t previousPointer;
  uint32_t nextPointer;
};
static_assert(sizeof(ActorWire) == 28);

// Main box: the queue and the singers changed. The queue copies its entries under its own lock.
void ClientGetNewList(std::vector<SongWire> songs);  // also asks connected client boxes to fetch the list
void ClientActorList(std::vector<ActorWire> singers);
void ClientTimePrompt();
void ClientCloseRoom();
void ClientRedrawCurrentWindow();
void SendSelectToClient(std::string_view text);  // to every client box that is connected over the box link

// --- Box link ---
void CreateMainBoxListenThread();  // does nothing: the link is not started
void MainBoxListenThread();        // these three start their threads
void ClientBoxConnectThread();
void ClientBoxListenThread();
void PauseMainBoxListen();
void StopBoxLink();

// What a client box does with the lists it receives over the link; filled by the song queue.
struct ReceivedLists {
  void (*songs)(const std::vector<SongWire>& songs);
  void (*singers)(const std::vector<ActorWire>& singers);
};
extern ReceivedLists gReceivedLists;

}  // namespace ktv
