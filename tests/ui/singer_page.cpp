/*
 * Puts a finger on a singer's card and takes the picture before it lifts. The fixture loads the
 * pictures and hot spots, fills the singer view with numbered records through the afterCreate
 * hook, and clears the page state that outlives a test.
 */
#include "device/gbk.h"
#include "ktv/records.h"
#include "ui/offsets.h"
#include "ui/page_context.h"
#include "ui/page_keyboard.h"
#include "ui/screen.h"
#include "ui/singer_view.h"
#include "ui/song_filter.h"

namespace ktv::tests {

class SingerPage : public Panel {
 protected:
  SingerPage() {
    LoadPictures();
    static const int loaded = SingerPngPicLoad();
    EXPECT_EQ(loaded, 1);
    KeyBoardAnalysis();
    PageStack = ActorPage = {};
    gnActorTypeIndex = 0;
    SkinFile skin = MadeSkin("ViewSong");
    EXPECT_EQ(ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gClientView[kSingerView], 1), 1);
    InitActorHotSpot(gClientView[kSingerView]);
  }
  ~SingerPage() override { PageStack = ActorPage = {}; }

  // A wall with that many singers, as a search hands them over.
  WindowRecord& Open(int singers) {
    // The hook captures nothing, so the number reaches it through a static that must be set before
    // SwitchView.
    static int count;
    count = singers;
    SwitchView(kSingerView, {.mode = 10, .afterCreate = [](WindowRecord& view) {
                               auto* records =
                                   static_cast<ActorRecord*>(calloc(size_t(count) + 1, sizeof(ActorRecord)));
                               for (int i = 0; i < count; ++i) {
                                 records[i].dwActorID = uint32_t(1 + i);
                                 gbk::Copy(records[i].szActorName, "歌手" + std::to_string(i));
                               }
                               view.pData.reset(records);
                               view.lDBTotal = count;
                             }});
    return *gpCurClientView;
  }
};

TEST_F(SingerPage, APressedCardIsFramed) {
  Open(60);
  Press(120, 280);
  See("singer_pressed");
  // The finger lifts far from the card it pressed.
  Release(800, 100);
}

}  // namespace ktv::tests
