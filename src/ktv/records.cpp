#include "ktv/records.h"

#include <algorithm>

#include "device/gbk.h"

namespace ktv {
namespace {

// What both song records put into the queue.
template <typename Record>
SongEntry EntryFrom(const Record& record, std::string_view name) {
  SongEntry song;
  song.dwSongID = record.dwSongID;
  song.szMediaSerialNo = gbk::Field(record.szMediaSerialNo);
  song.szSongName = {name, record.btMediaType};
  song.btMediaType = record.btMediaType;
  song.btMediaGroup = record.btMediaGroup;
  song.nLang = record.btLanguage;
  song.ActorNm = gbk::Field(record.szSongerName1);
  return song;
}

}  // namespace

std::string_view SongNameOf(const MediaRecord92& song) {
  return gbk::Cut(gbk::Field(song.szSongName), sizeof song.szSongName);
}

std::string SingerName(std::string_view name) {
  size_t mark = name.find("==");
  if (mark == std::string_view::npos) return std::string(name);
  std::string first(name.substr(0, mark)), second(name.substr(mark + 2));
  return second.empty() ? first : first + "(" + second + ")";
}

std::string_view SingerTypeName(std::string_view name) {
  for (std::string_view rest = name; !rest.empty(); gbk::Next(rest)) {
    if (rest.starts_with("歌星")) return name.substr(0, name.size() - rest.size());
  }
  return name;
}

SearchRecord ToSearchRecord(const SongRecord& song) {
  SearchRecord found = {};
  MediaRecord92& to = found.song;
  to.dwSongID = song.dwSongID;
  std::copy_n(song.szMediaSerialNo, sizeof to.szMediaSerialNo, to.szMediaSerialNo);
  to.btMediaType = song.btMediaType;
  to.btMediaGroup = song.btMediaGroup;
  std::string_view name = gbk::Cut(gbk::Field(song.szSongName), sizeof to.szSongName);
  name.copy(to.szSongName, sizeof to.szSongName);
  to.btCanScore = song.btFileKind;
  std::copy_n(song.reserved1, sizeof to.unused1, to.unused1);
  to.btLanguage = song.btLanguage;
  std::copy_n(song.szSongerName1, sizeof to.szSongerName1, to.szSongerName1);
  std::copy_n(song.szSongerName2, sizeof to.szSongerName2, to.szSongerName2);
  to.dwSongerID = song.dwSongerID;
  return found;
}

SongEntry ToEntry(const SongRecord& song) { return EntryFrom(song, gbk::Field(song.szSongName)); }
SongEntry ToEntry(const MediaRecord92& song) { return EntryFrom(song, SongNameOf(song)); }

SongEntry ToEntry(const ShowUserSongRecord& song) {
  SongEntry entry;
  entry.btMediaType = song.font < 9 ? uint8_t(song.font / 3 << 4) : 0;  // each script has three faces
  entry.szSongName = {gbk::Field(song.szSongName), entry.btMediaType};
  entry.ActorNm = gbk::Field(song.szSongerName);
  entry.MvFlg = SONGPLAY_URLMOVIE;
  entry.MvUrl.append("vsp://").append(gbk::Field(song.host)).append("/").append(gbk::Field(song.path));
  return entry;
}

}  // namespace ktv
