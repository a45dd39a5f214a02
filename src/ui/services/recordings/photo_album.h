// Photos of masters and songs: those of several records come with one answer.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "device/gbk.h"
#include "ui/lists/row_page.h"
#include "ui/window/window.h"

namespace ktv {

class PhotoAlbum {
 public:
  struct Kind {
    const char* command;
    int places;  // photos in one question
    int side;    // of a photo, in pixels
  };
  PhotoAlbum(const Kind& kind, std::vector<std::string> files) : kind_(kind), files_(std::move(files)) {}

  Picture Get(int index);  // null: none, or still to come: then FetchWanted brings it
  bool FetchWanted();      // one answer's worth; false: none came. What failed is wanted with the next Get

 private:
  std::optional<int> NextWanted();
  std::vector<Picture> Fetch(int page) const;  // none: the service has failed

  const Kind kind_;
  const std::vector<std::string> files_;  // empty: none
  std::mutex lock_;
  std::map<int, std::vector<Picture>> pages_;
  std::vector<int> wanted_, order_;  // order_: of coming; the oldest go first
};
std::string PhotoFile(int user, std::string_view file);  // as the picture service names it; empty: none

template <typename Song>
std::vector<std::string> CoverFiles(std::span<const Song> songs) {
  std::vector<std::string> files;
  for (const Song& song : songs) files.push_back(PhotoFile(song.nUserID, gbk::Field(song.szSongCoverUrl)));
  return files;
}

void PaintCover(HDC to, int y, const Picture& cover);  // of a contest song; null: the usual one

// After something came for a page that is already shown: it paints its columns again.
void ShowLatecomers(ColumnBand& band);

// A cover loader's work: what is wanted of the list that is shown now.
template <typename List>
void FetchCovers(const SharedList<List>& shown, ColumnBand& band) {
  for (auto list = shown.Get(); list && list->covers.FetchWanted(); list = shown.Get()) ShowLatecomers(band);
}

}  // namespace ktv
