// What the venue database knows of one song, by its serial number.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "ktv/song_name.h"

namespace ktv {

struct RecordingRecord;  // ktv/records.h
struct SongEntry;        // ktv/queue/song_list.h

struct SongFacts {
  bool found = false;
  int32_t mediaId = -1;
  int kind = 0;                        // language class
  int attribute = 0;                   // the byte after it
  std::string name, singer1, singer2;  // GBK
};
SongFacts LookUpSong(std::string_view serialNo);

// Every output may be null. 0, also for a song that nobody knows: then outMediaId is -1. -1 without a serial
// number.
int GetMediaInfoBySerialNO(const char* serialNo, SongName* outName, int* outKind, int* outMediaId,
                           int* outAttribute);
int GetSongerNameBySerialNO(const char* serialNo, std::string* outSinger1, std::string* outSinger2);
// The song of the users' shows that plays from this address. Nothing: their server doesn't list it.
std::optional<SongEntry> FindUserShow(std::string_view url);
int GetCurrentSongName(SongName& outName, uint8_t& outMediaType);  // of the song that plays; 0: none plays

// Describes a recording for an upload to the internet.
struct InternetRecordInfo {
  char name[100];
  int32_t reserved1;
  char videoUrl[100], videoFormat[100], audioFormat[100];
  int32_t vocalTrack, accompanyTrack, volume, audioChannel;
  char songNumber[12];
  char defaultUser[16];
  int32_t reserved2;
  char text[256];
  char userName[32];
  int32_t userId;
  char venue[16];
  char address[32];
  int32_t reserved3[3];
};
extern InternetRecordInfo gInternetRecordInfo;
void InitInternetRecordInfo();  // from the recording just made in this room
void InitUpLoadInternetRecordInfo(std::span<const RecordingRecord> records, size_t i);  // from an older one

}  // namespace ktv
