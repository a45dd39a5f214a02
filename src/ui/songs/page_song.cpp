#include "ui/songs/page_song.h"

#include <algorithm>
#include <iterator>

#include "device/command_line.h"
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

std::optional<PageSong> OfSongPage(const WindowRecord& view, int64_t index) {
  const SongRecord* song = RecordAt<SongRecord>(view, index);
  std::optional<PageSong> found = FromVenue(song);
  if (song) found->fileKind = song->btFileKind;
  return found;
}

std::optional<PageSong> OfChart(const WindowRecord& view, int64_t index) {
  return FromVenue(RecordAt<MediaRecord92>(view, index));
}

std::optional<PageSong> OfSearch(const WindowRecord& view, int64_t index) {
  const SearchRecord* found = RecordAt<SearchRecord>(view, index);
  return FromVenue(found ? &found->song : nullptr);
}

std::optional<PageSong> OfUserShow(const WindowRecord& view, int64_t index) {
  const ShowUserSongRecord* song = RecordAt<ShowUserSongRecord>(view, index);
  if (!song) return {};
  PageSong found;
  found.mediaType = uint8_t(song->font << 4);
  found.name = gbk::Field(song->szSongName);
  found.singer = gbk::Field(song->szSongerName);
  const std::string path(gbk::Field(song->path));
  found.url = CommandText("vsp://%s/%s", std::string(gbk::Field(song->host)).c_str(), path.c_str());
  for (size_t at = 0; at < found.url.size(); at += gbk::LengthAt(found.url, at))
    if (found.url[at] == '\\') found.url[at] = '/';
  return found;
}

struct PageRow {
  uint32_t module;
  std::optional<PageSong> (*read)(const WindowRecord& view, int64_t index);
};
constexpr PageRow kPages[] = {
    {0x11200000, OfSongPage}, {0x11600000, OfSongPage}, {0x11800000, OfSongPage}, {0x19200000, OfSongPage},
    {0x10200000, OfSongPage}, {0x51000000, OfSongPage}, {0x67000000, OfSongPage}, {0x76000000, OfSongPage},
    {0x76000001, OfSongPage}, {0x9f000000, OfSongPage}, {0x50000000, OfChart},    {0x20100000, OfSongPage},
    {0x10500000, OfSearch},   {0x7e000000, OfUserShow},
};

}  // namespace

std::optional<PageSong> SongOfPage(const WindowRecord* view, int64_t index) {
  const auto row = std::find_if(std::begin(kPages), std::end(kPages),
                                [view](const PageRow& page) { return page.module == ModuleOf(view); });
  return view && row != std::end(kPages) ? row->read(*view, index) : std::nullopt;
}

}  // namespace ktv
