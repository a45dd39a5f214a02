/*
 * Turns a JSON notice from another box into an action on the phones' messages.
 * ExchangePhoneMessages looks its type up in a table whose rows also say which kind of box acts. A
 * main box deletes and plays messages and sends its list or a refusal back; a client box rebuilds
 * its own list from what it is sent and reports the refusal. ReplayPhoneMessage decides whether a
 * message may start now.
 */
#include "ui/services/users/message_exchange.h"

#include <utility>

#include "device/json.h"
#include "device/log.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/pcm_player.h"
#include "ktv/score_state.h"
#include "osd/phones/phone_overlays.h"
#include "ui/home/status_icons.h"
#include "ui/services/users/users.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"

namespace ktv {

using namespace users;

namespace {

void IphoneVoice_UpDataALLMSG(const Json& notice) {
  // The notice carries the whole list, so the old one goes first; a notice without an array leaves
  // the list empty.
  FreephoneVoiceList();
  const JsonValue list = notice["MSGArray"];
  for (JsonValue item : list.IsArray() ? list : JsonValue()) {
    if (!item.IsObject()) continue;
    PhoneVoiceMsg message;
    message.nMsgType = item["nMsgType"].Int();
    message.MsgTime = item["MsgTime"].Text();
    message.UserName = item["UserName"].Text();
    message.nOriginType = item["nOriginType"].Int();
    message.nMsgType1 = item["nMsgType1"].Int();
    IphoneVoiceListInsert(std::move(message));
  }
  UpdateMessageCount();
}

void IphoneVoice_DelMSG(const Json& notice) {
  if (const int index = notice["Index"].Int(); index >= 1)
    DeleteIphoneVoiceList(index, notice["nDelType"].Int());
  // Sent even when the index was below 1 and nothing was deleted, so the asking side gets the list
  // as it stands here.
  STBSendIphoneVoice_ALLMSG();
  UpdateMessageCount();
}

void IphoneVoice_PLAYMSG(const Json& notice) {
  const int index = notice["Index"].Int();
  auto message = index >= 0 ? GetIphoneVoiceList(index, notice["nType"].Int()) : std::nullopt;
  // Only a refused replay is reported; an index that yields no message ends quietly.
  if (message && ReplayPhoneMessage(std::move(*message)) != Replay::kBegun) STBSendIphoneVoice_PLAYFAILMSG();
}

void IphoneVoice_SetRejectiomFlgMSG(const Json& notice) {
  const int refuses = notice["flg"].Int();
  // The exchange gives the old value, so a repeated notice does not redraw the menu.
  if (gRejectiomFlg.exchange(refuses) != refuses) RefreshPopUp(gTopMenu[kMessageCentreMenu]);
}

constexpr int kEveryBox = 0;
constexpr struct {
  std::string_view type;
  int box;
  void (*act)(const Json&);
} kNotices[] = {
    {"ALLMSG", kClientBox, IphoneVoice_UpDataALLMSG},
    {"CALLALLMSG", kMainBox, [](const Json&) { STBSendIphoneVoice_ALLMSG(); }},
    {"DELMSG", kMainBox, IphoneVoice_DelMSG},
    {"PLAYMSG", kMainBox, IphoneVoice_PLAYMSG},
    {"PLAYFAILMSG", kClientBox, [](const Json&) { KRSecondaryMessageBox(kAnotherMessagePlays, kFailure); }},
    {"RejectiomFlg", kEveryBox, IphoneVoice_SetRejectiomFlgMSG},
};

}  // namespace

Replay users::ReplayPhoneMessage(PhoneVoiceMsg message) {
  constexpr int kVoiceClip = 2;
  const int camera = gnCameraStatus, video = gKtvNetVideo.nType, playing = gnPhoneMsgPlayStatus;
  if (LivePictureIsOn() || gKtvNetVideo.video || video != kNoNetVideo || playing) {
    DebugLog("ui/message_exchange", __LINE__, "camera %d, video %d, message %d\n", camera, video, playing);
    return Replay::kScreenIsTaken;
  }
  if (KRGetCurrentAudioPlayType() != 0 && message.nMsgType == kVoiceClip) return Replay::kSoundIsTaken;
  // Set before the replay starts: a second request is then turned away by the check of
  // gnPhoneMsgPlayStatus above.
  gnPhoneMsgPlayStatus |= kPhoneMsgBusy;
  KRPhoneMsgReplay(std::move(message));
  return Replay::kBegun;
}

void ExchangePhoneMessages(std::string_view json) {
  const Json notice = Json::ParseGbk(json);
  const std::string type = notice["Type"].Text();
  for (const auto& row : kNotices) {
    if (row.type == type && (row.box == kEveryBox || row.box == gBoxType)) row.act(notice);
  }
}

}  // namespace ktv
