// What lies over the TV at the same time.
#include <gtest/gtest.h>

#include <algorithm>

#include "device/event.h"
#include "ktv/net/servers.h"
#include "ktv/player/playback.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "ktv/venue.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/phones/phone_message_card.h"
#include "osd/phones/phone_texts.h"
#include "osd/plane.h"
#include "osd/singing/score_show.h"
#include "osd/status.h"
#include "osd/wx_code.h"
#include "support/stand_in_venue.h"
#include "widget/texts.h"

namespace ktv {
namespace {

// Pixels of a picture in which something else is seen.
int Covered(const Plane& plane, int slot) {
  // Reads the picture and the plane pixel by pixel at the same offsets, so it needs a slot whose
  // picture is shown unstretched and lies inside the plane.
  const KMRect at = gOsdNode[slot].destination;
  const HDC picture = gOsdNode[slot].dc;
  int covered = 0;
  for (int y = 0; y < at.h; ++y) {
    for (int x = 0; x < at.w; ++x) {
      const uint32_t pixel = *PixelsOf(picture, x, y);
      // Only opaque pixels are compared. One that is partly transparent is blended with what lies
      // below and differs even when nothing covers it.
      covered += pixel >> 24 == 255 && plane.At(at.x + x, at.y + y) != pixel;
    }
  }
  return covered;
}

// Lays the card on an opaque sheet with rounded corners. Covered skips transparent pixels, so on
// the bare card a foreign picture seen through the gaps between the letters would go unnoticed.
MemoryDC OnPaper(HDC card) {
  MemoryDC sheet = NewOsdPicture(WidthOf(card), HeightOf(card));
  FillRoundedBox(sheet.get(), WholeOf(card), 12, 0xFFF0F0F0);
  LayPicture(sheet.get(), 0, 0, card);
  return sheet;
}

TEST(Overlaps, WhatGuestsSendIsReadAndWhatStandsKeepsItsPlace) {
  tests::StandInVenue venue;
  ASSERT_TRUE(venue.IsReady());
  // The same address is given to the query server below.
  gKtvsvrip.Set("10.10.1.1");
  QueryServerInfo server = tests::QueryServer("10.10.1.1");
  SetQueryCloudKtvSongServer(&server, 1);
  gRoom.Opens();
  for (int lines : {720, 480}) {
    SCOPED_TRACE(lines);
    Plane plane(lines);
    // The loop runs once for each plane, and the event made in the first round is used again in
    // the second.
    if (!info.OSDEvent) info.OSDEvent = CreateEvent();
    info.OSDType = 0;
    CreateOsdInfo();
    NewOsdThread();
    StartStatusThreads();
    StartCodeThreads();
    SetOsdShowWord("正在播放：Last Light", kCaptionPlaying, 1, 0);
    PovVideoShowMute(1);
    ShowRunningScore(87, 92);
    KRsetWxcodeShow(kCodePicture, 1, 60000);
    constexpr int kStanding[] = {OSDNODE_CAPTION, OSDNODE_STATUS, OSDNODE_SCORE, OSDNODE_CODEPICTURE,
                                 OSDNODE_LOGO};
    // All five have to be seen at the same time, otherwise the check for overlaps would compare
    // fewer of them.
    ASSERT_TRUE(plane.Until([&] { return std::ranges::all_of(kStanding, IsShown); },
                            ("standing" + std::to_string(lines)).c_str()));
    for (int slot : kStanding) EXPECT_EQ(Covered(plane, slot), 0) << slot;

    PhoneVoiceMsg message;
    message.nMsgType = kTextMsg;
    message.UserName = "小林";
    message.TextInfo = "我在#1#包厢等你#5#快来呀";
    ShowPhoneCard(OnPaper(DrawPhoneCard(message, nullptr).get()));
    plane.Save(("card" + std::to_string(lines)).c_str());
    // Only the card is checked here. It may lie over the standing pictures, but nothing may lie
    // over it.
    EXPECT_EQ(Covered(plane, OSDNODE_PHONEMSG), 0);
    KRStopWxcodeShow();
    HideRunningScore();
    info.OSDType = 0;
  }
}

// Phones' banners and the cloud's ranking of a singer have the same place.
TEST(Overlaps, BannersAndTheSingersRankingTakeTurns) {
  Plane plane;
  StartScoreNotes();
  // The flag alone does not hold the ranking back: with no banner up yet, the ranking must still
  // come.
  gCaiCaiIsRuning = 1;
  SetEvent(gScoreMsg.event);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }));
  StartJob("banner", [](Worker& self) { KROsdDisplayRankingMsg(self, "|小林,98分|"); });
  bool meet = false;
  // The condition also keeps watch: each look notes whether both slots were shown together. It is
  // asked only while the banner is awaited, the moment at which one takes the place from the
  // other.
  const auto bannerIsShown = [&] {
    meet |= IsShown(OSDNODE_SCORERESULT) && IsShown(OSDNODE_USERMSG);
    return IsShown(OSDNODE_USERMSG);
  };
  ASSERT_TRUE(plane.Until(bannerIsShown));
  // A second ranking is called for while the banner stands. It must wait, and the call must not be
  // lost, for it has to appear once the flag is cleared.
  SetEvent(gScoreMsg.event);
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }, nullptr, 1000));
  gCaiCaiIsRuning = 0;
  EXPECT_TRUE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }));
  EXPECT_FALSE(meet);
}

}  // namespace
}  // namespace ktv
