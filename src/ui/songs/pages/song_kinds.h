// What tells the song pages apart: a row for each in song_kinds.cpp, where the requests for their lists stand
// too. A new page is a new row.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/songs/page_song.h"
#include "ui/songs/pages/song_cells.h"
#include "ui/window/window.h"

namespace ktv {

struct SongKind {
  uint32_t id;  // dwModuleID

  // The request for the list; `data` is the opener's. Empty: there is nothing to ask.
  std::string (*question)(const PageStackRecord& filter, intptr_t data);
  const char* server = nullptr;  // which answers it; null: the venue's
  const SongForm* form = &kVenueSong;

  std::string (*wayHere)() = nullptr;    // begins the line below the list
  std::string (*foundLine)() = nullptr;  // the whole line of a list that a search has handed over
  int keyboards = kAllKeyboards;         // what the question has a place for; 0: the page has no keyboard

  std::optional<PageSong> (*songAt)(const WindowRecord&, int64_t index) = SongAmongSongs;
  bool showsModule = false;  // with its background and its recommendation
  bool hasPreview = true, hasHome = true;
  void (*tap)(int song) = nullptr;              // null: a tapped song is queued
  void (*leave)(WindowRecord& view) = nullptr;  // null: to the tiles from which the guest came

  // Keys and writing by hand find its songs among the venue's.
  bool IsSearched() const { return keyboards && !server; }
};

const SongKind& KindOf(const WindowRecord& view);

}  // namespace ktv
