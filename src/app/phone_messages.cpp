#include "app/phone_messages.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <utility>

#include "app/song_commands.h"
#include "device/box.h"
#include "device/command_line.h"
#include "device/event.h"
#include "device/gbk.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "ui/home/status_icons.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

// ---- Microphones

void ConnectPhoneMicrophone(intptr_t text, intptr_t) {
  enum { kConnect = 0, kClose = 1 };
  int type = -1;
  const char* fields = CommandFields(text);
  if (!ReadField(fields, " Type:", type)) return;
  std::string phone = fields;
  const size_t begin = phone.find("MobIp:");
  if (begin == std::string::npos) return;
  phone = phone.substr(begin + 6);
  phone.resize(std::min(phone.find(' '), phone.size()));
  if (type == kClose) MobileMicClose(phone.c_str());
  if (type != kConnect) return;
  int port = MobileMicConnect(phone.c_str());
  if (port > 0 && CreateMobileMicThread(port) < 0) port = kNoMicrophone;
  STBSendUDPMsg(CommandText("STBCMD:53 MobileIp:%s Port:%d", phone.c_str(), port));
}

// ---- Messages

PhoneVoiceMsg ParsePhoneMsg(std::string_view text) {
  PhoneVoiceMsg message;
  int showTime = 0;
  const struct {
    std::string_view key;
    int* number;
    std::string* text;
    size_t most;
  } fields[] = {
      {"MsgType:", &message.nOriginType, nullptr, 0},  {" Type:", &message.nMsgType, nullptr, 0},
      {" ShowTime:", &showTime, nullptr, 0},           {" Addr:", nullptr, &message.Addr, 255},
      {" TextInfo:", nullptr, &message.TextInfo, 511}, {" UserName:", nullptr, &message.UserName, 127},
      {" UserPic:", nullptr, &message.UserPic, 255},   {" UserId:", nullptr, &message.UserId, 127},
      {" Appid:", nullptr, &message.Appid, 35},        {" AppPic:", nullptr, &message.AppPic, 255},
      {" MsgTime:", nullptr, &message.MsgTime, 31},    {" Type1:", &message.nMsgType1, nullptr, 0},
      {" Addr1:", nullptr, &message.Addr1, 255},       {"", nullptr, nullptr, 0}};
  message.nMsgType = kNoPhoneMessage;
  for (const auto* field = fields; !field->key.empty(); ++field) {
    const size_t at = text.find(field->key);
    if (at == std::string_view::npos) continue;
    std::string_view value = text.substr(at + field->key.size());
    if (!field[1].key.empty()) value = value.substr(0, value.find(field[1].key));
    if (value.empty()) break;
    if (field->number) *field->number = atoi(std::string(value).c_str());
    if (field->text) *field->text = gbk::Cut(value, field->most);
  }
  message.ShowTime = static_cast<uint32_t>(showTime);
  return message;
}

namespace {

enum PhoneMessageType { kLiveEnds = -1, kLiveBegins = 0, kFirstMessage = 1, kLastMessage = 4 };

void ShowOnDisplay(const PhoneVoiceMsg& m) {
  if (!gszViZaDestIp[0]) return;
  CommUDPSendDataFun(
      CommandText("%d:Type:%d ShowTime:%d Addr:%s TextInfo:%s UserName:%s UserPic:%s MsgTime:%s", 1,
                  m.nMsgType, static_cast<int>(m.ShowTime), m.Addr.c_str(), m.TextInfo.c_str(),
                  m.UserName.c_str(), m.UserPic.c_str(), m.MsgTime.c_str())
          .c_str(),
      gszViZaDestIp);
}

void BeginLive(PhoneVoiceMsg message) {
  MobilePicMsg picture;
  picture.files = message.Addr;
  gSingleNodeForLive = std::move(message);
  if (gKtvNetVideo.nType == kPhoneVideos) KRKtvNext();
  if (gKtvNetVideo.nType != kRedPacketVideo) ShowNetVideo(kPhoneLive, std::move(picture));
}

// The whole list is drawn and sent each time: once for all messages that have come together.
void TellOfMessages() {
  static std::weak_ptr<char> due;
  if (!due.expired()) return;
  const auto waits = std::make_shared<char>();
  due = waits;
  const auto tell = [waits] {
    UpdateMessageCount();
    if (gBoxType == kMainBox) STBSendIphoneVoice_ALLMSG();
  };
  CallOnMessageThread(tell, 0, KM_SendPatientMessage);
}

void Keep(PhoneVoiceMsg message) {
  IphoneVoiceListInsert(std::move(message));
  if (gnPhoneMsgPlayStatus == 0) SetEvent(PhoneMsgPlayEvent);
  TellOfMessages();
}

}  // namespace

void TakePhoneMessage(intptr_t text, intptr_t) {
  if (gFireStatus || !text) return;
  PhoneVoiceMsg message = ParsePhoneMsg(reinterpret_cast<const char*>(text));
  if (message.nMsgType == kNoPhoneMessage) return;
  ShowOnDisplay(message);
  const int type = message.nMsgType;
  if (type == kLiveBegins) BeginLive(std::move(message));
  if (type == kLiveEnds) EndPhoneLive();
  // The live row moves the others: a tap must mean the message that the guest sees.
  if ((type == kLiveBegins || type == kLiveEnds) && IsWindowOpen(kMessageCentrePopUp)) UpdateMessageCount();
  if (type >= kFirstMessage && type <= kLastMessage) Keep(std::move(message));
}

}  // namespace ktv
