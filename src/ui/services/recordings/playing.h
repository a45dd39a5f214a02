// How a work of the community is played, and the mark of the one that plays.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>

#include "device/gbk.h"
#include "ui/services/recordings/growing_list.h"
#include "ui/services/recordings/records.h"
#include "ui/window/window.h"

namespace ktv {

struct Work {
  int32_t user, song;
  std::string serial, file;
  int32_t language;
  bool isFromPhone = false;
  bool isInContest = false;  // on the page of a contest, not on that of its singer
};
std::string PathOfWork(int user, int song);  // address of its sound; empty: not to be had

// Plays it in place of the song; a second time ends it. `counted` adds the listen that the server has
// counted.
void PlayWork(WindowRecord& view, const Work& work, const std::function<void()>& counted);
void StopWork(WindowRecord& view);
bool IsWorkPlaying(int song);

// The same for one of a list, which counts its listens.
template <typename Record>
bool IsPlayingIn(const GrowingList<Record>& works, int record) {
  return IsWorkPlaying(works.At(record).nSongID);
}
template <typename Record>
void PlayFrom(WindowRecord& view, GrowingList<Record>& works, int record) {
  if (record < 0 || record >= works.Size()) return;
  const Record song = works.At(record);
  Work work = {song.nUserID, song.nSongID, std::string(gbk::Field(song.szSerialNo)),
               std::string(gbk::Field(song.szSongFileName)), song.nLanguageID};
  if constexpr (std::is_same_v<Record, KWorkRecord>)
    work.isFromPhone = song.SongUploadSource != 1;
  else
    work.isInContest = true;
  PlayWork(view, work, [&] { works.Update(record, [](Record& counted) { ++counted.nListenNum; }); });
}

void PutPlayingMark(HDC to, int x, int y);  // beside what guests listen to

void ShowBelowPopUps(WindowRecord& page);                   // unless a box lies over everything
void FollowPlayback(WindowRecord& page, uint32_t changes);  // one has ended: its row shows that

}  // namespace ktv
