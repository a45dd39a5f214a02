// A partner's player that never begins: after twenty seconds the queue goes on.

#include "ktv/message_codes.h"
#include "ktv/player/external_player.h"
#include "ktv/song_room.h"
#include "widget/messages.h"

namespace ktv::tests {
namespace {

using SilentPartner = SongRoom;

TEST_F(SilentPartner, IsGivenTwentySeconds) {
  KM_InitMsgQueue(&km_mg_msgs, 160);
  first_.files["/C:\\Kavimor\\video\\TempRecordVideo.mpg"] = ShortSong();
  SongEntry song;
  song.dwSongID = 5;
  song.MvFlg = SONGPLAY_DAMSONG;
  song.MvUrl = "1234";
  EXPECT_EQ(KRAppendMedia(-1, song), 1);
  const int64_t begin = MonotonicMs();
  // Takes messages off the queue until the wanted one appears and drops those before it. An empty
  // queue gives false, and Eventually tries again.
  auto nextIsAsked = [] {
    for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
      if (message.code == WM_UDP_NEXTMEDIA) return true;
    }
    return false;
  };
  EXPECT_TRUE(Eventually(nextIsAsked, 30000));
  // Passes from 19000 to 22000 ms, which leaves room for the delay until the message is noticed;
  // too early fails as well.
  EXPECT_NEAR(MonotonicMs() - begin, 20500, 1500);
  EXPECT_EQ(gnDamModleFlag, kPartnerIdle);
  KM_DestroyMsgQueue(&km_mg_msgs);
}

}  // namespace
}  // namespace ktv::tests
