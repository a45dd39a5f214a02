// The room's queue of selected songs.
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace ktv {

// Play type of an entry. While the entry plays, gnCurrentVideoPlayType has most of them too.
enum SongPlay : int32_t {
  SONGPLAY_SONG = 0,
  SONGPLAY_MOVIE = 22,
  SONGPLAY_URLMOVIE = 23,
  SONGPLAY_DOWNLOAD = 24,
  SONGPLAY_MAKEMV = 25,
  SONGPLAY_DAMSONG = 26,
  SONGPLAY_MEDLEY = 27,
  SONGPLAY_GAME = 28,
  SONGPLAY_SMMOVIE = 30,
  SONGPLAY_CONFESS = 31,
  SONGPLAY_CONFESS2 = 32,
};

// A song, film or medley on its way into the queue. Texts are GBK; an empty one is none.
struct SongEntry {
  uint32_t dwSongID = 0;
  std::string szMediaSerialNo, szSongName;
  uint8_t btMediaType = 0, btMediaGroup = 0;
  std::string message;
  int32_t nLang = 0;
  std::string RingID, ActorNm, UserNm, NickNm;
  int32_t UserID = 0;
  std::string AppID, UrNmID;
  int32_t MvFlg = SONGPLAY_SONG;
  std::string MvUrl;
  int32_t MvTmLen = 0, MvReTm = 0, LdPt = 0;
  std::array<int32_t, 5> ClimaxPt{};
};

// ---- Changes. The engine (KRAppendMedia ...) calls them with its lock held.
int InsertSongList(int position, const SongEntry& song, bool append);
int AppendMediaEx(int position, SongEntry& song);  // position 0 and up: that entry once more, `song` gets its values
int InsertMediaEx(int position, int target, int countAll, std::string& songName, uint8_t& mediaType);
int DeleteMediaEx(int position, int countAll, std::string& songName, uint8_t& mediaType);
int ReCreateSongListEx(int skip);
int DeleteMovieNodeFromSelectedList(int mode);  // 0: films and the like that have been played
// Something from outside the queue plays now.
int ReplaceCurrentPlaySong(int ignored, const char* name, const char* actor, uint8_t mediaType, uint32_t id,
                           uint8_t group, const char* serial, int playType);
int AppendMediaToDatabase(uint32_t id, const char* serial);
int InsertMediaToDatabase(int sequence);

// ---- What comes next. The engine asks with its lock held; the entry that played is finished by the question.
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
};
int NextMediaEx(NextSong& song);

// ---- Questions
int GetSongListTotalCount(int countAll);
int SelectedIsHaveSong();       // 1: an ordinary song waits first
uint32_t GetPalyingSongMediaID();
int GetMediaSerialNoBYMediaID(uint32_t id, std::string& serial);  // from the database

// The song that plays. 1, or 0 with an empty name when none does.
int GetPlayingMedia(uint32_t& id, std::string& name, uint8_t& mediaType);
int GetPlayingMediaMoreInfo(uint32_t& id, std::string& name, uint8_t& mediaType, std::string& serial,
                            std::string& actor);

// Lists for phones and client boxes; `number` is the notice that carries them.
int GetUnPlaySong(int number);              // waiting songs, by UDP
int GetUnPlaySongForClientSTB(int number);  // waiting songs as JSON, by TCP
int GetUnPlayedSong(int number);            // sung songs, by UDP

}  // namespace ktv
