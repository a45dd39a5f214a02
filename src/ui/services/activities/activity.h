// What the pages of the activities share: the one that the guest has chosen, its texts and its card.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/lists/picture_store.h"
#include "ui/window/page_context.h"
#include "ui/window/window.h"

namespace ktv {

enum ActivityState : int32_t { kActivityComing = 0, kActivityRunning = 1, kActivityEnded = 2 };
enum ActivityType : int32_t { kRecordingContest = 0, kScoreContest = 1, kLevelChallenge = 2 };

struct [[gnu::packed]] ActivityRecord {
  int32_t id, state, type;
  char name[96];
  char picture[64];  // a file in the web server's folder "Activity"
};
static_assert(sizeof(ActivityRecord) == 172);

// Of activity gnActivityID; the list sets them.
extern SharedInt gnActivityIsDoing, gnActivityType;
extern char gszActivityViewNavigation[128];  // its name
void ChooseActivity(const ActivityRecord& activity);
void BackToActivities();

// ---- Its texts, line by line; none when the server has none, or is away

using ActivityLines = std::vector<std::string>;
ActivityLines AskActivityInfo();  // the last line tells its time
ActivityLines AskScoreRules();    // likewise
ActivityLines AskLevelRules();
ActivityLines AskPrizeWinners();
std::string Joined(std::span<const std::string> lines);

Status SubmitActivitySignUp();  // 1: the room takes part now; 2: it did before

// ---- Drawing

constexpr int kCardWidth = 240, kCardHeight = 350;
std::string ActivityPictureAddress(std::string_view server, std::string_view file);  // empty: there is none
void DrawActivityCard(HDC to, KRPoint at, const ActivityRecord& activity,
                      uint32_t page);  // grey without its picture

// The chosen one into the pages' layer: card, name, state, description and time.
void DrawActivityDetails(const WindowRecord& view, const ActivityLines& lines);

// For a tab that shows texts in place of its page's list: the whole layer as one 3-D picture.
void UploadLayer();
void PutLayer(float shift, float opacity, float depth);

}  // namespace ktv
