// The room's queue of selected songs: those that were sung, the one that plays and those that wait, in this
// order.
//
// The main box owns it, and the venue's database hears of each edit. A client box holds a copy that the main
// box replaces. Positions count from 0: over all entries when `countAll` is set, else over those that were
// not sung; callers pass gbNeedPlayed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "device/box.h"
#include "device/lock.h"
#include "ktv/play_state.h"
#include "ktv/room/client_boxes.h"
#include "ktv/song_name.h"

namespace ktv {

struct MobileMVMsg;

enum PlayState : int32_t { CHAIN_UNPLAY = 0, CHAIN_PLAYING = 1, CHAIN_PLAYED = 2 };

// A song, film or medley of the queue or on its way into it. Texts are GBK; an empty one is none. The queue
// cuts them to the widths of SongWire.
struct SongEntry {
  uint32_t dwSongID = 0;
  std::string szMediaSerialNo;
  SongName szSongName;
  uint8_t btMediaType = 0, btMediaGroup = 0;
  std::string message;  // shown when the song starts
  int32_t nLang = 0;
  std::string RingID, ActorNm, UserNm, NickNm;
  int32_t UserID = 0;
  std::string AppID, UrNmID;
  int32_t MvFlg = SONGPLAY_SONG;
  std::string MvUrl;                // film: volume percent, "@" and address; medley: its title
  int32_t MvTmLen = 0, MvReTm = 0;  // film: its lengths; part of a medley: start and end in milliseconds
  int32_t LdPt = 0;                 // download: percent; song of the partner's box: 1 once it has started
  std::array<int32_t, 5> ClimaxPt{};

  // Filled by the queue
  int32_t entryNo = 0;  // the main box's: by it a client box names what its guest has seen. 0: none yet
  int32_t bIsPlayed = CHAIN_UNPLAY;
  uint32_t SScore = 0;
  std::array<std::string, 2> singers;                   // SgerNm of the lists
  std::shared_ptr<const MobileMVMsg> mvMessage;         // SONGPLAY_MAKEMV
  std::shared_ptr<const std::vector<SongEntry>> parts;  // SONGPLAY_MEDLEY
  int32_t partsBegun = 0;                               // the last of them plays
};

extern CriticalSection gSongListCrtSec;
extern SharedInt
    giLastTimeAppendSongID;  // client box: the song just chosen, until the main box's list arrives
extern SharedInt gnCurrentRecordUserID;  // who chose the song that plays, 0 nobody

// ---- The whole queue
void InitSongList();   // once at the start
int CreateSongList();  // main box, at the start: 1 when the database knew waiting songs

// The songs that the venue's database has waiting for this room.
struct [[gnu::packed]] StoredSong {
  uint32_t id;
  uint8_t mediaType, group;
  char name[30];
  char serial[8];
  char singers[2][16];
};
static_assert(sizeof(StoredSong) == 76);
using StoredSongs = std::vector<StoredSong>;
StoredSongs GetStoredSongs();
bool AreOthers(const StoredSongs& songs);  // another party's: there are some, and they are not those of here
void ReCreateSongListEx(const StoredSongs& songs);  // adds those that are not here

int CountStoredSongs();  // those that wait in the database, too
void DestroySongList();
void DestroySongListForCloseRoom();                                // keeps three that were not sung
void CliendBoxUpdateSongList(const std::vector<SongWire>& songs);  // client box: the main box's queue
int ReInitSongListByRandom();                                      // the entries after the one that plays

// ---- Changes. The engine (KRAppendMedia ...) calls them with its lock held.

// The new entry goes before waiting entry number `position` after the first entry, 0: sing next. 0: there is
// none, the entry went to the end.
int InsertSongList(int position, const SongEntry& song, bool append);
int DeleteSongList(int position, int countAll);  // a waiting entry other than the first one
int AppendMediaEx(int position,
                  SongEntry& song);  // position 0 and up: that entry once more, `song` gets its values
int InsertMediaEx(int position, int target, int countAll, std::string& songName, uint8_t& mediaType);
int DeleteMediaEx(int position, int countAll, std::string& songName, uint8_t& mediaType);
int DeleteMovieNodeFromSelectedList(
    int mode);  // 0: one film or the like that has been played, 1: the film gnMovieID
// Something from outside the queue plays now.
int ReplaceCurrentPlaySong(int ignored, const char* name, const char* actor, uint8_t mediaType, uint32_t id,
                           uint8_t group, const char* serial, int playType);

// ---- The database's list of waiting songs. What changes it goes out in order, behind the caller's back.
void AwaitDatabase();             // until it has heard all, for some seconds
int MediaChainA2S(int position);  // its number of an entry, counted over all entries; -1 none
bool ReturnPlayingSong();  // what was chosen last did not begin: it is the next one again. False: there is
                           // none
void SkipNextSong();       // the first song that waits counts as sung
int AppendMediaToDatabase(uint32_t id, const char* serial);
int InsertMediaToDatabase(int sequence);
int DeleteDatabaseTopMedia(int sequence);
using DatabaseOrder = std::vector<int32_t>;  // of entries, by their numbers
DatabaseOrder OrderInDatabase();
void ArrangeDatabase(DatabaseOrder order);  // from that order to the queue's; what is not in it is the last

// ---- What comes next. The engine asks with its lock held; the entry that played is finished by the
// question.
struct NextFilm {
  uint32_t id = 0;
  std::string name, url;
  int32_t playType = SONGPLAY_SONG;  // SONGPLAY_GAME: only this field is set, the game comes from NextMediaEx
  int32_t total = 0, repeat = 0;     // lengths
};
int NextMediaIsMovieOrNot(NextFilm& film);

struct NextSong {
  uint32_t id = 0;
  std::string serial, name;
  uint8_t mediaType = 0, group = 0;
  int32_t playType = SONGPLAY_SONG;  // SONGPLAY_MEDLEY: a part of one; or SONGPLAY_GAME
};
int NextMediaEx(NextSong& song);

std::shared_ptr<const MobileMVMsg>
CurrentMakeMVMsg();  // what guests have sent with the song that plays: pictures, and perhaps its lyrics

// ---- Questions. All of them copy.

int GetSongList(int position, int countAll,
                SongEntry& song);  // 0 also for a download at 0; ActorNm: a medley's title
int GetSongListAndMessage(int position, int countAll, SongEntry& song);  // any entry
int EntryNoAt(int position, int countAll);                               // 0: there is none, or it has none
int PositionOfEntry(int entryNo, int countAll);                          // -1: it is gone
int GetSongListTotalCount(int countAll);
int GetMediaStatus(int position, int countAll);  // PlayState, -1 past the end
int GetStandByMedia(int number,
                    SongEntry& song);  // waiting, from 1, after the first entry; szSongName: a medley's title
int GetNextMedia(int number, SongEntry& song);
int GetMediaProperty(uint32_t id);  // 0 not in the queue or sung, 1 in it, 2 its last one
int GetMediaSerialNoBYMediaID(uint32_t id, std::string& serial);  // from the database
int SelectedIsHaveSong();                                         // 1: an ordinary song waits first

// The song that plays. 1, or 0 with an empty name when none does.
int GetPlayingMedia(uint32_t& id, SongName& name, uint8_t& mediaType);
int GetPlayingMediaMoreInfo(uint32_t& id, SongName& name, uint8_t& mediaType, std::string& serial,
                            std::string& actor);
std::optional<SongEntry> GetPlayingMediaNode();
int GetPlayingMediaAndMessage(SongEntry& song);  // the recorder starts anew with it
int GetPlayingMediaOsd(uint32_t& id, SongName& title, SongName& second, std::string& ringId);
int GetPlayingMediaInfoForInternet(int& serialNumber, SongEntry& song);
int GetPlayingMediaSerialNo(std::string& serial);  // its play type; no serial while there is nothing to score
uint32_t GetPalyingSongMediaID();
int GetPlayingMediaType();  // SongPlay
int GetPlayingPage(int perPage);
int CurrentSongIsChuanShao();
int GetSongListPlayingIsMovieOrNot(uint32_t id);
int GetSongListPlayingIsSMMovieOrNot(const char* address);
int GetSongListPlayingIsDownLoadOrNot();

// "0" stands for an empty text.
int InsertSongScoreAndGetID(uint32_t score, std::string& appId, std::string& urNmId);
enum SongAsked { kPlayingSong = 1, kNextSong = 2 };
int GetCurrentAndNextSongInfo(std::string& appId, std::string& urNmId, std::string& actor, std::string& name,
                              uint8_t& mediaType, int which);

// ---- Lists for phones and client boxes; `number` is the notice that carries them.
int GetUnPlaySong(int number);              // waiting songs, by UDP
int GetUnPlaySongForClientSTB(int number);  // waiting songs as JSON, by TCP
int GetUnPlayedSong(int number);            // sung songs, by UDP

}  // namespace ktv
