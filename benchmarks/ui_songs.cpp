// A song page under the pen: a frame while it is dragged, and what painting the songs ahead of it takes.
#include "device/gbk.h"
#include "measure.h"
#include "panel.h"
#include "ui/songs/pages/song_band.h"
#include "ui/window/window.h"

using namespace ktv;

int main() {
  benchmarks::OpenPanel();

  constexpr int kSongs = 400;
  WindowRecord page;
  page.dwModuleID = 0x19200000;
  // calloc leaves all fields zeroed that the loop does not set. The page owns the records, and
  // `songs` is only a view of them.
  page.pData.reset(calloc(kSongs, sizeof(SongRecord)));
  page.lDBTotal = kSongs;
  auto* songs = static_cast<SongRecord*>(page.pData.get());
  for (int i = 0; i < kSongs; ++i) {
    gbk::Copy(songs[i].szSongName, "第" + std::to_string(i) + "首没有名字的歌");
    gbk::Copy(songs[i].szSongerName1, "林晚舟");
  }

  // The whole number of columns that the songs fill, times the width of a column; the division
  // drops a column that is not full.
  StartSongBand(page, kSongs / kSongRows * kColumnPitch);
  // Painted once before the clock starts, so that the timed part is the painting of columns
  // already set up.
  SongBand().Paint(0, kSongColumns);
  bool good = benchmarks::Report("a page of twelve songs is painted", 1, benchmarks::SecondsOf([] {
                                   // All columns of one page make a single measurement, hence no
                                   // division here, unlike below.
                                   for (int column = 0; column < kSongColumns; ++column)
                                     SongBand().Repaint(column);
                                 }),
                                 0.03);
  constexpr int kFrames = 100;
  good &= benchmarks::Report("a frame of a drag", 1, benchmarks::SecondsOf([] {
                                                       for (int i = 0; i < kFrames; ++i) {
                                                         // Each frame drags by 7 and so has a new position to
                                                         // show, 700 over the whole run.
                                                         SongBand().Drag(7);
                                                         ShowSongFrame(nullptr);
                                                       }
                                                     }) / kFrames,
                             1 / 60.0);
  // The band was started on `page`, so it is ended while the page still exists.
  EndSongBand();
  benchmarks::End(good);
}
