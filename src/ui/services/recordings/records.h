// Masters, their works and contest songs, as the community server sends them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

struct [[gnu::packed]] MasterRecord {
  int32_t nMasterID;  // 0 or below: has no photo
  char szMasterName[28];
  char szPhotoFile[32];
};
static_assert(sizeof(MasterRecord) == 64);

struct [[gnu::packed]] KWorkRecord {
  int32_t nUserID;
  char unused1[20];
  int32_t nSongID;
  char szSongFileName[64];
  char szSerialNo[12];
  int32_t nLanguageID;
  char unused2[4];
  int32_t nListenNum, nFlowerNum;
  char unused3[32];
  int32_t SongUploadSource;  // 1 a room's box, else a phone
};
static_assert(sizeof(KWorkRecord) == 156);

struct [[gnu::packed]] SquareSongRecord {
  int32_t nUserID;
  char szUserName[20];
  int32_t nSongID;
  char szSongFileName[64];
  char szSerialNo[12];
  int32_t nLanguageID;
  char unused1[20];
  int32_t nListenNum, nFlowerNum, nShitsNum;
  char unused2[4];
  char szSongCoverUrl[32];
};
static_assert(sizeof(SquareSongRecord) == 176);

std::string TitleOfWork(std::string_view file);  // without what stands before the song, and its extension
int FontOfLanguage(int language, int sizeClass);

}  // namespace ktv
