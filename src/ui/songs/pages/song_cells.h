// The songs of a page, whatever kind of record they came as, and how one looks in its cell.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ktv/records.h"
#include "ui/window/window.h"

namespace ktv {

struct SongCell {
  std::string name, singers;  // GBK; the name in the code page of its font
  int font = 2;
  int kind = -1;     // of the video, 0 to 5; else: no badge
  int language = 0;  // 0: not told
  uint32_t id = 0;   // in the queue; 0: of no song of the venue
  uint32_t singer = 0;
  bool canScore = false, isSound = false;
};

// A kind of records that song pages get.
struct SongForm {
  size_t size;
  SongCell (*cell)(const void* record);
  SongEntry (*entry)(const void* record);
};
extern const SongForm kVenueSong, kUserShowSong, kPartnerSong;

// A copy of the page's records, which painters on other threads keep alive.
class SongList {
 public:
  SongList(const WindowRecord& view, const SongForm& form);

  int Size() const { return size_; }
  bool Has(int i) const { return i >= 0 && i < size_; }
  const SongRecord* Song(int i) const;  // null: not of the venue's songs
  SongCell Cell(int i) const;
  SongEntry Entry(int i) const;  // what a tap puts into the queue

 private:
  const char* At(int i) const { return &bytes_[size_t(i) * form_.size]; }

  const SongForm& form_;
  int size_;
  std::vector<char> bytes_;
};
using SongListPtr = std::shared_ptr<const SongList>;

constexpr int kSongRows = 4, kSongRowHeight = 95;
constexpr int kSongColumnWidth = 390, kSongColumnHeight = 370;

// Where a cell's text stands, relative to the cell.
struct SongCellLayout {
  std::string_view firstLine, secondLine;  // of the name
  bool cut = false;                        // the button for the whole name is there
  int singerLine = 0;                      // y
};
SongCellLayout LayOutName(const SongCell& song);
KRRect WholeNameButton();  // its place in the cell; empty without its picture

void PaintSongColumn(const SongList& songs, int first, HDC to);  // into its top left corner

}  // namespace ktv
