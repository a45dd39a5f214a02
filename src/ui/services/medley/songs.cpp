/*
 * Gets the songs and their climaxes from the venue's server, puts the owner's favourites in front,
 * and turns a song into an entry of the queue, whole or as a part of a medley. GetChuanShaoTopData
 * asks the cloud for the favourites, and the merge looks up those that the list lacks, so one call
 * can take several round trips. The merge gets its look-up as a function and has no query of its
 * own.
 */
#include "ui/services/medley/songs.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/queue/playlist.h"
#include "ui/bars/right_top_panel.h"

namespace ktv {

namespace {

constexpr int kVersion = 2;

std::optional<ChuanShaoSong> LookUpClimax(const CloudSongRecord& favourite) {
  const std::string serial(gbk::Field(favourite.szMediaSerialNo));
  const auto reply = Query<ClimaxReply>(
      Ask::kVenue, CommandText("GetSongClimaxLocation SongID:%s STBIP:%s Version:%d\r\n\r\n", serial.c_str(),
                               m_szMyIP, kVersion));
  // Without a climax the song can't be part of a medley, so the caller leaves this favourite out.
  if (reply.empty()) return {};
  ChuanShaoSong song = {};
  song.id = favourite.dwMediaID;
  // copy adds no terminator; after a shorter serial the zeros of the initialisation follow.
  serial.copy(song.serial, sizeof song.serial);
  song.mediaType = uint8_t(favourite.mediaType);
  song.group = uint8_t(favourite.mediaGroup);
  song.language = uint8_t(favourite.language);
  gbk::Copy(song.name, gbk::Field(favourite.szSongName));
  std::ranges::copy(favourite.szSongerName, song.singer);
  std::ranges::copy(favourite.szSongerName2, song.secondSinger);
  song.singerId = favourite.singerId;
  for (size_t n = 0; n < kClimaxPoints; ++n) song.climax[n] = reply[0].fClimaxPointTime[n];
  return song;
}

// A server's float may be anything.
int32_t Scaled(float value, float by) {
  constexpr float kLargest = 100000;
  // NaN fails the comparison and becomes 0. The cap keeps the product in range: 100000 * 1000
  // still fits an int32_t.
  return value > 0 ? int32_t(std::min(value, kLargest) * by) : 0;
}

}  // namespace

MedleySongs AskMedleySongs(const PageStackRecord& filter) {
  const auto songs = Query<ChuanShaoSong>(
      Ask::kVenue,
      CommandText(
          "GetChuanshaoSearchFullNameSongs ActorID:0 IsNewSong:0 MediaTypeID:0 LanguageID:%d MediaLength:0 "
          "HeadStroke_Sequence:%s StrokeNum_Sequence:%d Media_SS:%s Length:%d Type_ID:%d STB_IP:%s "
          "Version:%d \r\n\r\n",
          filter.nLanguageID, StrokesText(filter).c_str(), filter.btStrokeNum, LettersText(filter).c_str(),
          filter.wNameLength, filter.nTypeID, m_szMyIP, kVersion));
  return {songs.begin(), songs.end()};
}

MedleySongs WithFavouritesFirst(MedleySongs songs, std::span<const CloudSongRecord> favourites,
                                const FavouriteLookUp& lookUp) {
  // The result is never longer than the list that came in. With songs A, B, C and the favourites C
  // and X, where X is found only by the look-up, it is C, X, A, and B falls off the end. Stopping
  // when it is full also saves look-ups.
  const size_t most = songs.size();
  MedleySongs merged;
  for (const CloudSongRecord& favourite : favourites) {
    if (merged.size() == most) break;
    auto isIt = [&](const ChuanShaoSong& song) {
      return gbk::Field(song.serial) == gbk::Field(favourite.szMediaSerialNo);
    };
    if (const auto listed = std::ranges::find_if(songs, isIt); listed != songs.end()) {
      merged.push_back(*listed);
      songs.erase(listed);
    } else if (const std::optional<ChuanShaoSong> song = lookUp(favourite)) {
      merged.push_back(*song);
    }
  }
  for (const ChuanShaoSong& song : songs) {
    if (song.id != 0 && merged.size() < most) merged.push_back(song);
  }
  return merged;
}

MedleySongs GetChuanShaoTopData(MedleySongs songs, const ChuanShaoUser& owner) {
  const auto favourites = Query<CloudSongRecord>(
      Ask::kCloudSongs,
      CommandText("GetLonginUserPreferSong Appid:%s UserID:%s", owner.Appid.c_str(), owner.UserID.c_str()));
  return favourites.empty() ? songs
                            : WithFavouritesFirst(std::move(songs), favourites.records(), LookUpClimax);
}

bool VideoIsMissing(const ChuanShaoSong& song) {
  const std::string question = CommandText("CheckMediaPathIsNotExist SerialNo:%s\r\n\r\n",
                                           std::string(gbk::Field(song.serial)).c_str());
  void* groups = nullptr;
  const int count = CheckMediaPathIsNotExist_ByGroupID(question, &groups, sizeof(int32_t), song.group);
  // The block that the call hands back is ours to free, though only the count is used.
  free(groups);
  return count > 0;
}

SongEntry AsWholeSong(const ChuanShaoSong& song) {
  SongEntry entry;
  entry.dwSongID = song.id;
  entry.szMediaSerialNo = gbk::Field(song.serial);
  entry.szSongName = {gbk::Field(song.name), song.mediaType};
  entry.btMediaType = song.mediaType;
  entry.btMediaGroup = song.group;
  entry.nLang = song.language;
  entry.ActorNm = gbk::Field(song.singer);
  return entry;
}

SongEntry AsMedleyPart(const ChuanShaoSong& song) {
  SongEntry part = AsWholeSong(song);
  ChosenByCurrentUser(part);
  part.MvFlg = SONGPLAY_MEDLEY;
  // The scales differ: a climax[0] of 61.5 becomes 61500 here and 6150 in ClimaxPt.
  part.MvTmLen = Scaled(song.climax[0], 1000);
  part.MvReTm = Scaled(song.climax[4], 1000);
  for (size_t n = 0; n < part.ClimaxPt.size(); ++n) part.ClimaxPt[n] = Scaled(song.climax[n], 100);
  return part;
}

}  // namespace ktv
