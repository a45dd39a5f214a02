// The six panels of a user's page, and what the cloud tells of him.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "ui/services/users/login_users.h"

namespace ktv::users {

struct [[gnu::packed]] LoginUserDetailRecord {
  int32_t type;  // 0 to 3 the lines, 4 red packets, 5 his rank
  int32_t value;
};
static_assert(sizeof(LoginUserDetailRecord) == 8);

struct LikeFoodRecord {
  char name[64];
};

struct LoginUserPageRecord {
  std::optional<LoginUserNode> user;
  std::vector<LoginUserDetailRecord> details;
  std::vector<CloudSongRecord> preferred, wouldLike;
  std::vector<LoginUserInfo> others;  // who sing the same songs
  std::vector<LikeFoodRecord> food;
};
LoginUserPageRecord AskAbout(const LoginUserNode& user);

// A command has its group in bits 16 to 19, its row from 1 in bits 4 to 15, and 1 for the row's icon.
enum UserCommand : uint32_t {
  kLogOut = 0x7D010001,
  kHide,
  kOpenRanking,
  kCheckOut,
  kMorePreferred,
  kMoreWouldLike,
  kOrderFood,
  kWhoFlashed = 0x7D020001,
  kPreferredRows = 0x7D030000,
  kWouldLikeRows = 0x7D040000,
  kOtherRows = 0x7D050000,
  kPosters = 0x7D060000,
  kOnIcon = 1
};
constexpr uint32_t RowCommand(uint32_t group, int row) { return group + uint32_t(row + 1) * 16; }

enum Panel : int {
  kBasicPanel,
  kDetailPanel,
  kPreferredPanel,
  kWouldLikePanel,
  kOthersPanel,
  kFoodPanel,
  kPanels
};
constexpr int kFirstPanelSlot = 352, kPanelsHeight = 352, kPanelRows = 5, kRowPitch = 46;
constexpr int WidthOfPanel(int panel) { return panel == kBasicPanel ? 328 : 392; }
constexpr int LeftOfPanel(int panel) { return panel == kBasicPanel ? 0 : 328 + 392 * (panel - 1); }

// Into its 3-D picture. `pressed`: the command of the button or icon under the finger.
void PaintPanel(int panel, const LoginUserPageRecord& page, uint32_t pressed = 0);

}  // namespace ktv::users
