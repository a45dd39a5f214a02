// The venue's and the community's lists of what rooms recorded.
#pragma once

#include <cstdint>
#include <string>

#include "ktv/net/query.h"

namespace ktv {

struct RecordingPublisher;  // ktv/room_slots.h
struct RecordingRecord;     // ktv/records.h

// Names the venue in questions to the community server: VenueId() of ktv/cloud/service_info.h.
constexpr char kVenueKey[] = "VenueID";

Answer<RecordingRecord> AskRecordings();  // of the room

// 1: the server has it; 0: it refused, or none answered.
int SaveToDatabase(const char* name, const char* videoType, const char* audioType, int volume, int original,
                   int accompany, int audioStatus, uint8_t type, const char* videoUrl,
                   bool* isAnswered = nullptr);

// Tells the venue's database and the cloud of the current piece, once the record server has it.
RecordingPublisher PublisherOfRecording();

// A recording that is being uploaded to the community.
struct UploadRecord {
  std::string name, fileName, videoUrl, accompanyId;
  int32_t userId = 0;
  std::string venueId;  // 16 characters
  std::string boxAddress;
  int32_t deviceType = 0;
  int32_t songLanguageId = 0;
};
int UpLoadSongToInternetDatabase(const UploadRecord& record);
int UpdateDatabase_LocatRecordSong(const UploadRecord& record);  // marks the room's own entry as uploaded

// A second way to register a recording, and the end of all the room's recordings.
struct InternetRecording {
  std::string songName;
  int32_t songLanguageId = 0;
  std::string boxAddress, videoType, audioType;
  int32_t volume = 0, original = 0, accompany = 0, audioStatus = 0;
  std::string videoUrl, serial, actorName;
  int32_t actorLanguageId = 0;
  std::string userName;
  int32_t userId = 0;
  std::string venueId;
  int32_t deviceType = 0, contest = 0, contestId = 0;
};
int SaveToInternetDatabase(const InternetRecording& recording);
int DeleteRecordInfo();

}  // namespace ktv
