// A relay whose picture stands still is given up after half a minute, and the queue goes on.

#include "ktv/engine/broadcast.h"
#include "ktv/room_slots.h"
#include "ktv/song_room.h"

namespace ktv::tests {
namespace {

std::string gTold;  // by the engine, with its lock held

TEST_F(SongRoom, ARelayThatStandsStillGivesTheQueueBack) {
  SongMaker maker;
  maker.format = "mpegts";
  maker.seconds = 5;
  const Bytes clip = maker.Make();
  TcpPeer relay([&](Connection& player) {
    player.ReadUntil("\r\n\r\n");
    player.Write("HTTP/1.1 200 OK\r\n\r\n");
    player.Write({reinterpret_cast<const char*>(clip.data()), clip.size()});
    player.WaitForEnd();
  });
  for (int id : {1, 2}) {
    Offer(id, LongSong());
    Queue(id);
  }
  ASSERT_TRUE(Plays(1));
  gRoomSlots.relayHasEnded = [](std::string why) { gTold = why; };
  ASSERT_EQ(KRKTVNetSportEventLiveTV(relay.Url("/match.ts").c_str()), 1);
  KRSetNetSportEventInLive(1);
  EXPECT_TRUE(WaitFor(5, [] { return VideoTime() != 0; }));
  const VideoId match = hKtvVideo.Id();
  EXPECT_FALSE(WaitFor(30, [&] { return hKtvVideo.Id() != match; }));
  EXPECT_TRUE(Plays(2));
  EXPECT_EQ(gTold, "超时，赛事转播失败!!");
  gRoomSlots.relayHasEnded = nullptr;
}

}  // namespace
}  // namespace ktv::tests
