// The venue's activities: their list, contests of recordings and of scores, the level challenge, and the
// room's scoring switch.
#pragma once

#include <cstdint>

#include "ui/window/registry.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int CLIENTVIEW_ACTIVITYSONG = 13, kScoreActivityView = 14, kLevelView = 45, kScoreSwitchView = 58;
constexpr uint32_t kScorePage = 0x76000000;
constexpr uint32_t kScoreRulesPage = 0x76000002;
constexpr uint32_t kScoreSwitchPage = 0x95000000;
constexpr uint32_t kLevelPage = 0x7d200001;
constexpr uint32_t kLevelInPlayPage = 0x7d200002;
constexpr uint32_t kActivityPrizePopUp = 0x0f310000;
constexpr uint32_t kActivityResultPopUp = 0x0f400005;

void ViewActivityCreate(WindowRecord& view);       // the list
void ActivitySongViewCreate(WindowRecord& view);   // a contest of recordings
void ScoreViewCreate(WindowRecord& view);          // the songs that the venue scores
void ScoreActivityViewCreate(WindowRecord& view);  // a contest of scores
void ScoreSwitchViewCreate(WindowRecord& view);
void ChuangGuanViewCreate(WindowRecord& view);  // the level challenge

// With the skins of the pages
void CreateViewActivityHotSpot(WindowRecord& view);
void CreateActivitySongViewTopMenuButton(WindowRecord& view);
void ScoreActivityAddButtonToHst(WindowRecord& view);

void RefreshLevelPage(intptr_t, intptr_t);  // draw message: a song has been scored

// Pop-ups about the chosen activity. They are in no registry and have no file among the venue's skins: an
// opener brings a record with kActivityInfoPopUp or kActivityPrizePopUp, and their skin.
extern SkinFile gActivityPopUpSkin;
void TopMenuActivityInfoCreate(WindowRecord& menu);  // of both

}  // namespace ktv
