#include "app/room/forgetting.h"

#include "ktv/cloud/partner_link.h"
#include "ktv/confession.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/users.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "osd/phones/phone_overlays.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/scoring_switch.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/medley/medley.h"
#include "ui/services/payments/payments.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/users/users.h"
#include "ui/window/page_context.h"

namespace ktv {

namespace {

constexpr unsigned kPartyGoes = kRoomCloses | kRoomIsCleaned | kRoomIsCleared;

// Where the venue has a light for the opening, that one follows a party that had chosen its own.
void ForgetLight() {
  giLightEffectFlags = 0;
  if (!gnUserDefaultLight || !gnAutoLight) isAutoLightSelected = gnAutoLight == 1;
}

struct Forgetting {
  unsigned when;  // RoomEvent bits
  void (*forget)();
};

// In this order.
constexpr Forgetting kForgettings[] = {
    {kPartyGoes | kSongsDeleted, ForgetFilters},
    {kPartyGoes | kSongsDeleted, [] { szMyLibNO[0] = 0; }},
    {kPartyGoes | kSongsDeleted, ClearInfoBar},
    {kPartyGoes | kSongsDeleted | kRoomOpens, ClearIPhoneVoiceMsg},
    {kPartyGoes, [] { gRejectiomFlg = 0; }},
    {kPartyGoes, ClearPhoneOverlays},
    {kPartyGoes, ClearCaptions},
    {kPartyGoes | kSongsDeleted | kRoomOpens, ChuanShaoClearSongList},
    {kPartyGoes, [] { SetConfessNowFlag(0); }},
    {kPartyGoes | kRoomOpens, ClearKUserInfoList},
    {kPartyGoes | kRoomOpens, ClearKUserSaveInfoList},
    {kPartyGoes, DeleteUserLogin},
    {kRoomOpens, ReloadLoginUsers},
    {kPartyGoes | kRoomOpens, ForgetDrinksVisit},
    {kPartyGoes, ClearSelectList},
    {kPartyGoes, ForgetTovelGuests},
    {kRoomCloses, [] { Payments().CloseRoom(); }},
    {kPartyGoes, ClearPaPaPaGameDate},
    {kPartyGoes, ResetScoring},
    {kRoomOpens, ForgetLight},
};

}  // namespace

void ForgetAt(RoomEvent event) {
  for (const Forgetting& row : kForgettings) {
    if (row.when & event) row.forget();
  }
}

}  // namespace ktv
