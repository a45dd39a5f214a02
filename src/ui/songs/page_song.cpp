#include "ui/songs/page_song.h"

#include "device/gbk.h"
#include "ktv/records.h"

namespace ktv {

namespace {

template <typename Record>
const Record* RecordAt(const WindowRecord& view, int64_t index) {
  const auto records = view.Records<Record>();
  return index >= 0 && size_t(index) < records.size() ? &records[size_t(index)] : nullptr;
}

template <typename Record>
std::optional<PageSong> FromVenue(const Record* song) {
  if (!song) return {};
  PageSong found;
  found.id = song->dwSongID;
  found.singerId = song->dwSongerID;
  found.group = song->btMediaGroup;
  found.mediaType = song->btMediaType;
  found.serial = gbk::Field(song->szMediaSerialNo);
  found.name = gbk::Cut(gbk::Field(song->szSongName), sizeof song->szSongName);
  found.singer = gbk::Cut(gbk::Field(song->szSongerName1), sizeof song->szSongerName1);
  return found;
}

}  // namespace

std::optional<PageSong> SongAmongSongs(const WindowRecord& view, int64_t index) {
  const SongRecord* song = RecordAt<SongRecord>(view, index);
  std::optional<PageSong> found = FromVenue(song);
  if (song) found->fileKind = song->btFileKind;
  return found;
}

std::optional<PageSong> SongAmongRanked(const WindowRecord& view, int64_t index) {
  return FromVenue(RecordAt<MediaRecord92>(view, index));
}

std::optional<PageSong> SongAmongFound(const WindowRecord& view, int64_t index) {
  const SearchRecord* found = RecordAt<SearchRecord>(view, index);
  return FromVenue(found ? &found->song : nullptr);
}

std::optional<PageSong> SongAmongUserShows(const WindowRecord& view, int64_t index) {
  const ShowUserSongRecord* song = RecordAt<ShowUserSongRecord>(view, index);
  if (!song) return {};
  const SongEntry entry = ToEntry(*song);
  PageSong found;
  found.mediaType = entry.btMediaType;
  found.name = entry.szSongName.text;
  found.singer = entry.ActorNm;
  found.url = entry.MvUrl;
  for (size_t at = 0; at < found.url.size(); at += gbk::LengthAt(found.url, at))
    if (found.url[at] == '\\') found.url[at] = '/';
  return found;
}

std::optional<PageSong> SongOfPage(const WindowRecord* view, int64_t index) {
  return view && view->on.SongAt ? view->on.SongAt(*view, index) : std::nullopt;
}

}  // namespace ktv
