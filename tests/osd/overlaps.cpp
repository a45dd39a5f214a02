// What lies over the TV at the same time.
#include <gtest/gtest.h>

#include "device/event.h"
#include "ktv/player/playback.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "osd/phones/phone_message_card.h"
#include "osd/phones/phone_texts.h"
#include "osd/plane.h"
#include "osd/singing/score_show.h"
#include "osd/status.h"
#include "widget/texts.h"

namespace ktv {
namespace {

bool Meet(int slot, int other) {
  const KMRect a = gOsdNode[slot].destination, b = gOsdNode[other].destination;
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}

MemoryDC Box(int width, int height, uint32_t colour) {
  MemoryDC box = NewOsdPicture(width, height);
  FillRoundedBox(box.get(), {0, 0, width, height}, 12, colour);
  return box;
}

TEST(Overlaps, WhatGuestsSendIsReadAndWhatStandsKeepsItsPlace) {
  for (int lines : {720, 480}) {
    Plane plane(lines);
    if (!info.OSDEvent) info.OSDEvent = CreateEvent();
    info.OSDType = 0;
    CreateOsdInfo();
    NewOsdThread();
    StartStatusThreads();
    SetOsdShowWord("正在播放：Last Light", kCaptionPlaying, 1, 0);
    PovVideoShowMute(1);
    ShowRunningScore(87, 92);
    const int codeTop = lines == 720 ? 340 : 210;  // below what its picture leaves free
    KROsd_ShowPicture(OSDNODE_CODEPICTURE, Box(lines == 720 ? 300 : 200, 120, 0xFF2A7A4E), 60, codeTop);
    ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_CAPTION) && IsShown(OSDNODE_STATUS); },
                            ("standing" + std::to_string(lines)).c_str()));
    constexpr int kStanding[] = {OSDNODE_CAPTION, OSDNODE_STATUS, OSDNODE_SCORE, OSDNODE_CODEPICTURE,
                                 OSDNODE_LOGO};
    for (int slot : kStanding) {
      for (int other : kStanding)
        EXPECT_FALSE(slot < other && Meet(slot, other)) << lines << ": " << slot << ", " << other;
    }

    PhoneVoiceMsg message;
    message.nMsgType = kTextMsg;
    message.UserName = "小林";
    message.TextInfo = "我在#1#包厢等你#5#快来呀";
    MemoryDC card = DrawPhoneCard(message, nullptr);
    const int width = WidthOf(card), height = HeightOf(card);
    MemoryDC sheet = Box(width, height, 0xFFF0F0F0);
    LayPicture(sheet.get(), 0, 0, card.get());
    std::vector<uint32_t> sent(size_t(width) * height);
    for (int y = 0; y < height; ++y)
      std::copy_n(PixelsOf(sheet.get(), 0, y), width, &sent[size_t(y) * width]);
    ShowPhoneCard(std::move(sheet));
    plane.Save(("card" + std::to_string(lines)).c_str());
    const KMRect at = gOsdNode[OSDNODE_PHONEMSG].destination;
    int covered = 0;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const uint32_t pixel = sent[size_t(y) * width + x];
        covered += pixel >> 24 == 255 && plane.At(at.x + x, at.y + y) != pixel;
      }
    }
    EXPECT_EQ(covered, 0) << lines;
    HideRunningScore();
    info.OSDType = 0;
  }
}

// Phones' banners and the cloud's ranking of a singer have the same place.
TEST(Overlaps, BannersAndTheSingersRankingTakeTurns) {
  Plane plane;
  StartScoreNotes();
  gCaiCaiIsRuning = 1;
  SetEvent(gScoreMsg.event);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }));
  StartJob("banner", [](Worker& self) { KROsdDisplayRankingMsg(self, "|小林,98分|"); });
  bool meet = false;
  const auto bannerIsShown = [&] {
    meet |= IsShown(OSDNODE_SCORERESULT) && IsShown(OSDNODE_USERMSG);
    return IsShown(OSDNODE_USERMSG);
  };
  ASSERT_TRUE(plane.Until(bannerIsShown));
  SetEvent(gScoreMsg.event);
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }, nullptr, 1000));
  gCaiCaiIsRuning = 0;
  EXPECT_TRUE(plane.Until([] { return IsShown(OSDNODE_SCORERESULT); }));
  EXPECT_FALSE(meet);
}

}  // namespace
}  // namespace ktv
