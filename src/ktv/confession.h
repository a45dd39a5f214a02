// The confession that is being shown: who to whom, and with which videos.
#pragma once

#include <memory>

#include "device/box.h"

namespace ktv {

struct ConfessRecord {
  char name[128] = {};
  int32_t sex = 0;
  char addressee[128] = {}, time[128] = {}, packageName[128] = {};
  char firstVideo[128] = {}, secondVideo[128] = {};
  char firstVideoPath[256] = {}, secondVideoPath[256] = {};
  int32_t VideoFirStartTime = 0, VideoFirEndTime = 0;
};

int GetConfessNowFlag();  // 1 while one waits to begin
void SetConfessNowFlag(int flag);
int GetConfessingFlag();  // 1 while a confession is shown
void SetConfessingFlag(int flag);
int GetConfessSecVideoFlag();  // kind of the second video, 32 when it is due
void SetConfessSecVideoFlag(int kind);
extern SharedInt gnConfessChoosesVideo;  // 1: the confession page shows its videos; no phone's video then
extern SharedInt gnConfessVideoTime;     // milliseconds since the video's first picture

// The record is replaced as a whole; a reader keeps the one that it got.
std::shared_ptr<const ConfessRecord> ConfessingData();  // null: none
void SetConfessingData(std::shared_ptr<const ConfessRecord> record);

}  // namespace ktv
