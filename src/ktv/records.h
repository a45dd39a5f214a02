// Records of songs and singers as the venue's database sends them, and how their texts are read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "ktv/queue/song_list.h"

namespace ktv {

// A song of the charts and of the look-up by serial number. Texts are GBK; one that fills its field has no
// end.
struct [[gnu::packed]] MediaRecord92 {
  uint32_t dwSongID;
  char szMediaSerialNo[10];
  uint8_t btMediaType;  // high four bits: script of the name, font index is 3 times it plus the size
  uint8_t btMediaGroup;
  char szSongName[32];
  uint8_t btCanScore;  // 1: it can be scored
  uint8_t unused1[2];
  uint8_t btLanguage;
  uint8_t unused2[4];
  char szSongerName1[16], szSongerName2[16];
  uint32_t dwSongerID;
};
static_assert(sizeof(MediaRecord92) == 92);

struct [[gnu::packed]] SearchRecord {
  MediaRecord92 song;
  char matchedName[32];  // the part of the name that was searched for; empty: found elsewhere
  char matchedSingers[32];
  char lyric[64];  // the place in the lyrics; "<" and ">" enclose what matched
};
static_assert(sizeof(SearchRecord) == 220);

// A song of the song lists.
struct [[gnu::packed]] SongRecord {
  uint32_t dwSongID;
  char szMediaSerialNo[10];
  uint8_t btMediaType;  // low four bits: 0 MV, 1 live, 2 other, 3 flash, 4 edited, 5 film; high: script of
                        // the name
  uint8_t btMediaGroup;
  char szSongName[60];
  uint8_t btFileKind;  // 1 can be scored; 2, 3, 4 sound only: no preview
  uint8_t reserved1[2];
  uint8_t btLanguage;  // 2 to 8
  uint8_t reserved2[4];
  char szSongerName1[16], szSongerName2[16];
  uint32_t dwSongerID;  // 0 none
};
static_assert(sizeof(SongRecord) == 120);

// A song of the user show; it plays from "vsp://HOST/PATH".
struct [[gnu::packed]] ShowUserSongRecord {
  uint32_t font;
  char szSongName[60];
  char szSongerName[16];
  char host[200];
  char path[32];
};
static_assert(sizeof(ShowUserSongRecord) == 312);

// A song of a community user's lists.
struct [[gnu::packed]] CloudSongRecord {
  uint32_t dwMediaID;
  char szMediaSerialNo[12];
  int32_t mediaType, mediaGroup;  // their low bytes
  char szSongName[32];
  int32_t language;
  char szSongerName[16], szSongerName2[16];
  int32_t singerId;
};
static_assert(sizeof(CloudSongRecord) == 96);

// A community user, as the cloud sends him.
struct [[gnu::packed]] LoginUserInfo {
  int32_t UserLv;  // 1 to 12
  int32_t SongCount, RankNo;
  char Appid[36], UserID[128], UserName[128];
  char PicAddr[512];  // may be empty
};
static_assert(sizeof(LoginUserInfo) == 816);

struct [[gnu::packed]] PartnerSongRecord {
  uint32_t font;
  char szSongName[60];
  char szSongerName[16];
  char playReference[10];
};
static_assert(sizeof(PartnerSongRecord) == 90);

struct [[gnu::packed]] ActorRecord {
  uint32_t dwActorID;
  uint8_t unused[4];
  char szActorName[136];  // "name==second form"
};
static_assert(sizeof(ActorRecord) == 144);

struct [[gnu::packed]] ActorTypeRecord {
  uint32_t dwTypeID;
  char szTypeName[108];
};
static_assert(sizeof(ActorTypeRecord) == 112);

// A theme's button, placed by the server.
struct [[gnu::packed]] MediaTypeRecord {
  uint32_t dwTypeID;
  int32_t x, y, width, height;
  char szTypeName[20];
  char szPicture[40];  // in the version's folder on the web server
};
static_assert(sizeof(MediaTypeRecord) == 80);

// A recording of the room.
struct [[gnu::packed]] RecordingRecord {
  char szFileName[200];  // time (12 characters), name and extension (4)
  char szVideoURL[96];   // media id and one digit of the group; empty: cannot be played
  uint32_t uploaded;     // 1: the community has it
  char szVideoFormat[10], szAudioFormat[10];
  int32_t DBVolume, OChannel, AChannel, AudioChannelStatus;
  uint8_t btLanguage;  // high four bits: script of the name
  uint8_t reserved[3];
};
static_assert(sizeof(RecordingRecord) == 340);

// ---- Texts

std::string_view SongNameOf(const MediaRecord92& song);  // whole characters only
std::string SingerName(std::string_view name);           // "name==second" reads "name(second)"
std::string_view SingerTypeName(std::string_view name);  // up to "歌星"

SearchRecord ToSearchRecord(const SongRecord& song);

// What a tap on the song puts into the queue.
SongEntry ToEntry(const SongRecord& song);
SongEntry ToEntry(const MediaRecord92& song);
SongEntry ToEntry(const ShowUserSongRecord& song);

}  // namespace ktv
