// Medleys: the climaxes of several songs as one. A guest's picks become one entry of the queue, which plays
// them part by part.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"
#include "ktv/queue/song_list.h"

namespace ktv {

struct EventObject;
class KtvVideo;

// ---- The picks
int InsertChuanShaoSongList(int position, const SongEntry& song, bool append);  // places as InsertSongList
int AppendChuanShaoMediaEx(int position, SongEntry& song);                      // with the engine lock held
int GetChuanShaoSongListTotalCount();
int DeleteSpecifiedSongInChuanShaoList(int n);      // from 0
int DestroyChuanShaoManageList();                   // every pick
int GetCurrentChuanShaoMediaProperty(uint32_t id);  // 0 not picked, 1 picked, 2 the last pick

// The picks become a medley at the end of the queue; a client box sends them to its main box. Not with the
// engine lock held.
int GenerateChuanShaoManageList();
int SendChuanShaoSongListInJson(const std::vector<SongEntry>& picks);
// The same for picks that a client box sent: 0 when there are none.
int QueueMedley(std::vector<SongEntry> parts, const std::string& title, const std::string& userId);

// ---- The medleys that were made, until the queue is emptied
void PutCopyListInChuanShaoManageList(std::shared_ptr<const std::vector<SongEntry>> parts);
int GetChuanShaoManageListCount();
void DeleteChuanShaoManageListAndSongList();
int GetManageChuanShaoMediaProperty(uint32_t id);

// ---- The part that plays. Written by NextMediaEx.
extern SharedInt gnChuanShaoStartLocation, gnChuanShaoEndLocation;  // 1/1024 seconds, 0: no medley plays
extern int32_t gnClimaxPointTime[5];                                // in ten-thousandths of the file
struct MedleyPart {
  SongName song;
  std::string actor;
};
MedleyPart CurrentMedleyPart();
extern EventObject* gChuanShaoThreadEvent;   // the next part starts: the TV shows its song
extern EventObject* gChuanShaoThreadEvent1;  // a medley starts: the TV shows who made it
extern EventObject* gChuanShaoThreadEvent2;  // one picture of the part was shown
extern SharedInt iChuanShaoOSDisReady;       // 1 while one of these cards is up

extern int32_t gnChuanShaoMemCount;  // bytes pushed since its beginning; the pump clears it
// After each push. 1: the part has ended and was seen to its end.
int KtvVideoThreadChuanShaoBreak(KtvVideo& video, float length, int count);

int ChuanShaoGetSongNum(int& parts, int& reached);  // -1: something else plays
int ChuanShaoJudgeOSDHideNext();                    // 1: further parts wait
int ChuanShaoJudgeSongNumIsLast();                  // 1: the last part plays
void ChuanShaoPushSongNum();                        // tells the statistics how far the medley got

}  // namespace ktv
