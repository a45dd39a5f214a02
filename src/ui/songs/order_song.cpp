#include "ui/songs/order_song.h"

#include "ktv/engine/engine.h"
#include "ktv/queue/playlist.h"
#include "ui/bars/panels.h"
#include "ui/songs/fly_to_list.h"
#include "ui/window/cover.h"

namespace ktv {

void OrderSong(WindowRecord& page, ColumnBand& band, const SongPlace& from, SongEntry song, bool singNext) {
  PaoWuYunDong3DAppendSong(band.SlotOf(from.column), 0, from.y, band.Shape().width, from.height,
                           band.Offset());
  ChosenByCurrentUser(song);
  singNext ? InsertSendSong(std::move(song)) : AppendMedia(-1, std::move(song));
  band.Repaint(from.column);
  ShowQueueChanged(page);
}

void ShowQueueChanged(WindowRecord& page) {
  page.Show(nullptr, 0);
  gBottomPanel.Initialize();
  gBottomPanel.Draw();
  gBottomPanel.Show();
}

void FollowQueue(WindowRecord& page, uint32_t changes) {
  ColumnBand* band = changes & (kQueueChanged | kSongChanged) ? BandOfPage() : nullptr;
  if (!band || !page.on.SongAt) return;
  band->RepaintAll();
  if (!PageIsCovered()) page.Show();
}

}  // namespace ktv
