#include "app/room/forgetting.h"

#include "app/room/confession_commands.h"
#include "app/room/screen.h"
#include "app/window_proc.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/player/playback.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/room/room_state.h"
#include "ktv/users.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "osd/lyrics.h"
#include "osd/phones/phone_overlays.h"
#include "osd/singing/recorder.h"
#include "osd/wx_code.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/scoring_switch.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/medley/medley.h"
#include "ui/services/payments/payments.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/users/users.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/window/page_context.h"

namespace ktv {

namespace {

constexpr unsigned kPartyGoes = kRoomCloses | kRoomIsCleaned | kRoomIsCleared;

// Where the venue has a light for the opening, that one follows a party that had chosen its own.
void ForgetLight() {
  giLightEffectFlags = 0;
  if (!DefaultLight() || !gnAutoLight) isAutoLightSelected = gnAutoLight == 1;
}

// They name the room to the party's phones. A room that is always open gets its next ones at once.
void ForgetCodes() {
  KRStopWxcodeShow();
  ClearRoomCode();
  ClearRedpacketQRCode();
  if (gRoom.IsAlwaysOpen()) updateQRCodeInfo();
}

void ForgetTransliteration() {
  if (gnUseChangeLyricFlg.exchange(0)) RefreshTopPanel();
}

struct Forgetting {
  unsigned when;  // RoomEvent bits
  void (*forget)();
};

// In this order.
constexpr Forgetting kForgettings[] = {
    // Of the songs, which the venue may delete while the party stays.
    {kPartyGoes | kSongsDeleted, ForgetFilters},
    {kPartyGoes | kSongsDeleted, [] { szMyLibNO[0] = 0; }},
    {kPartyGoes | kSongsDeleted, ClearInfoBar},
    {kPartyGoes, ForgetRoomCommands},
    {kSongsDeleted, ForgetOrders},
    // Phones reach a closed room too.
    {kPartyGoes | kRoomOpens | kSongsDeleted, ClearIPhoneVoiceMsg},
    {kPartyGoes | kRoomOpens | kSongsDeleted, ChuanShaoClearSongList},
    {kPartyGoes | kRoomOpens, [] { gRejectiomFlg = 0; }},
    {kPartyGoes | kRoomOpens, ClearKUserInfoList},
    {kPartyGoes | kRoomOpens, ClearKUserSaveInfoList},
    // Not at the opening: the venue and a quick phone may have greeted the next party already.
    {kPartyGoes, ClearPhoneOverlays},
    {kPartyGoes, ClearCaptions},
    {kPartyGoes, DropWaitingConfession},
    {kPartyGoes, DeleteUserLogin},
    {kRoomOpens, ReloadLoginUsers},                // the server knows who has logged in for the new party
    {kPartyGoes | kRoomOpens, ForgetDrinksVisit},  // staff may have opened the room at its panel
    // Not at the opening either: where a room is never locked, guests choose first and are opened to
    // afterwards.
    {kPartyGoes, ClearSelectList},
    {kPartyGoes, ForgetTovelGuests},
    {kPartyGoes, ForgetPayments},
    {kPartyGoes, ForgetCodes},
    {kPartyGoes, ClearPaPaPaGameDate},
    {kPartyGoes, ResetScoring},
    {kPartyGoes, [] { gIsClickScoreSwitch = 0; }},  // the next one is invited to be scored
    {kPartyGoes, ForgetTransliteration},
    {kPartyGoes, StopMobileMics},
    {kPartyGoes, ResetMicrophones},
    {kPartyGoes, ResetOtherVolumes},  // the last song is sung to its end at its own
    {kPartyGoes, ForgetSelectedTab},
    {kPartyGoes, ForgetMessageTab},
    {kRoomOpens, ForgetRecordingsOnTheirWay},
    {kRoomOpens, ForgetPaymentMessages},        // until then they may still reach those who have paid
    {kRoomOpens, ForgetLight},                  // with the light that the opening switches on
    {kRoomOpens, [] { SwitchScreens(true); }},  // the venue may have saved energy
};

}  // namespace

void ForgetAt(RoomEvent event) {
  for (const Forgetting& row : kForgettings) {
    if (row.when & event) row.forget();
  }
}

}  // namespace ktv
