// What a song change, a replay and a recording have in common.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

int PlayTypeOfFile(const std::string& fileName,
                   bool isGame);  // packages and sound files have types of their own
void PrepareRecordOf(int group, uint32_t mediaId, const std::string& serial);
void ShowCaptionInLog();  // and takes it off
void AnnounceSong();  // tells the lyric display what the queue plays

}  // namespace ktv
