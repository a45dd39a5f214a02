#include "app/room/forgetting.h"

#include "ktv/cloud/partner_link.h"
#include "ktv/confession.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/users.h"
#include "osd/info_bar.h"
#include "ui/bars/left_top_panel.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/medley/medley.h"
#include "ui/services/payments/payments.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/users/users.h"
#include "ui/window/page_context.h"

namespace ktv {

namespace {

constexpr unsigned kPartyGoes = kRoomCloses | kSongsDeleted;

struct Forgetting {
  unsigned when;  // RoomEvent bits
  void (*forget)();
};

// In this order.
constexpr Forgetting kForgettings[] = {
    {kPartyGoes | kRoomIsCleared, ForgetFilters},
    {kPartyGoes | kRoomIsCleared, [] { szMyLibNO[0] = 0; }},
    {kPartyGoes | kRoomIsCleared, ClearInfoBar},
    {kPartyGoes | kRoomOpens, ClearIPhoneVoiceMsg},
    {kPartyGoes | kRoomOpens, ChuanShaoClearSongList},
    {kRoomCloses | kRoomIsCleaned | kRoomIsCleared, [] { SetConfessNowFlag(0); }},
    {kRoomCloses | kRoomOpens, ClearKUserInfoList},
    {kRoomCloses | kRoomOpens, ClearKUserSaveInfoList},
    {kRoomCloses, DeleteUserLogin},
    {kRoomOpens, ReloadLoginUsers},
    {kRoomCloses | kRoomOpens | kRoomIsCleaned | kRoomIsCleared, ForgetDrinksVisit},
    {kRoomCloses | kRoomIsCleaned | kRoomIsCleared, ClearSelectList},
    {kRoomCloses | kRoomIsCleaned | kRoomIsCleared, ForgetTovelGuests},
    {kRoomCloses, [] { Payments().CloseRoom(); }},
    {kRoomCloses, ClearPaPaPaGameDate},
};

}  // namespace

void ForgetAt(RoomEvent event) {
  for (const Forgetting& row : kForgettings) {
    if (row.when & event) row.forget();
  }
}

}  // namespace ktv
