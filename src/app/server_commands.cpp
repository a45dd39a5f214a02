#include "app/server_commands.h"

#include <cctype>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/room/time_prompts.h"
#include "app/startup.h"
#include "app/window_proc.h"
#include "device/box.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/recordings.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/message_codes.h"
#include "ktv/net/http_services.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/venue_link.h"
#include "ktv/play_state.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "osd/info_bar.h"
#include "platform/board.h"
#include "ui/services/payments/payments.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnProcessRoom{0};
SharedInt GnmyDrawFlag{0}, StyleNum{0}, NewColorSize{0};
SharedInt gnFirstVolume{1}, gnSecondVolume{1}, gnModuleTest{0};

namespace {

constexpr char kSource[] = "app/server_commands";
constexpr int kCaptionColour = 0xD4F4D2;

void Post(int code, intptr_t wParam = 0, intptr_t lParam = 0) {
  KM_SendNotifyMessage(nullptr, code, wParam, lParam);
}
void PostText(int code, const char* text) { Post(code, reinterpret_cast<intptr_t>(strdup(text))); }

template <int code, int wParam = 0>
void PostMessage(const char*) {
  Post(code, wParam);
}

// What stands behind a key, or null.
const char* After(const char* text, const char* key) {
  const char* at = strstr(text, key);
  return at ? at + strlen(key) : nullptr;
}

// ---- Numbered commands of phones and boxes

constexpr int kRegistration = 41, kPaySuccess = 54;

// Only the message thread touches the order's number and text; they arrive just before their message.
void PostPayment(std::string_view order, const std::string& text = {}) {
  CallOnMessageThread([order = std::string(order), text] {
    gbk::Copy(gpAlipayOrderCurNo, order);
    gpAlipayOrderMsgEx = text;
  });
  Post(WM_PAYSUCCESS, 1);
}

// Phones reach the main box: "nn:fields". Takes the text over.
void MainBoxCommand(char* text, int digits) {
  int number = atoi(std::string(text, strnlen(text, digits)).c_str());
  // While time is up only calls, registrations and closing a payment pass.
  bool passes = number == 18 || number == kRegistration || number == 42 || number == 55;
  int code = RoomCommandMessage(number);
  // Nobody but the venue's server says that something is paid.
  if ((gTopMenuID == MODULE_TOPMENU_AWOKETIMEOUT && !passes) || code == 0 || number == kPaySuccess) {
    free(text);
  } else if (int(strlen(text)) <= digits || text[digits] != ':') {
    KRDebugFunction(kSource, __LINE__, "Invalid UDP package");
    free(text);
  } else {
    KRDebugFunction(kSource, __LINE__, "ok package");
    Post(code, reinterpret_cast<intptr_t>(text));
  }
}

// A client box takes the notices of its main box: "STBCMD:nn fields". Takes the text over.
void ClientBoxCommand(char* text, int digits) {
  constexpr char kPrefix[] = "STBCMD:";
  constexpr size_t kPrefixLength = sizeof kPrefix - 1;
  bool isNotice = strncmp(text, kPrefix, kPrefixLength) == 0;
  int number =
      isNotice ? atoi(std::string(text + kPrefixLength, strnlen(text + kPrefixLength, digits)).c_str()) : -1;
  if (isNotice && number == kPaySuccess && digits == 2) {
    const char* order = After(text, "No:");
    PostPayment(order ? OrderNumberIn(order) : "");
    free(text);
    return;
  }
  if (int code = RoomCommandMessage(number)) {
    Post(code, reinterpret_cast<intptr_t>(text));
  } else {
    free(text);
  }
}

void RoomCommand(const char* text, int digits) {
  char* owned = const_cast<char*>(text);  // the receiver's heap copy is ours now
  if (gBoxType == kMainBox) {
    MainBoxCommand(owned, digits);
  } else {
    ClientBoxCommand(owned, digits);
  }
}

// ---- Captions

// Finds a field; the caption's text ends where its first field begins.
const char* CutField(std::string& text, const std::string& whole, const char* key) {
  size_t at = whole.find(key);
  if (at == std::string::npos) return nullptr;
  if (at < text.size()) text.resize(at);
  return whole.c_str() + at + strlen(key);
}

int PlainColour(const char* value) {
  if (!value) return kCaptionColour;
  uint32_t c = uint32_t(atoi(value));
  int swapped = int((c & 0xFF00FF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF));
  return swapped <= 0 ? 1 : swapped;
}

// Six characters, the last one first.
int ReversedColour(const char* value) {
  if (!value || strlen(value) < 6) return kCaptionColour;
  std::string reversed(std::make_reverse_iterator(value + 6), std::make_reverse_iterator(value));
  return NewColorSize = HToi(reversed.c_str());
}

// Texts with which the venue's staff sets the box by a caption.
bool IsControlText(const char* text) {
  if (const char* first = After(text, "分子:")) {
    gnFirstVolume = atoi(first);
    const char* second = After(text, "分母:");
    gnSecondVolume = second ? atoi(second) : gnSecondVolume.load();
    if (gnFirstVolume == 0 || gnSecondVolume == 0) gnFirstVolume = gnSecondVolume = 1;
    return true;
  }
  if (const char* volume = After(text, "回放音量:")) {
    gnPhoneSongVolome = atoi(volume);
    return true;
  }
  if (strstr(text, "岚沐更新模版测试")) {
    gnModuleTest = 1;
    return true;
  }
  return false;
}

void Caption(const char* command, bool isNew) {
  const char* begin = strlen(command) <= 1024 ? After(command, "Text:") : nullptr;
  if (!begin) return;
  const std::string whole = begin;
  std::string text = whole;
  const char* time = CutField(text, whole, "Time:");
  const char* language = CutField(text, whole, "Language:");
  const char* colour = CutField(text, whole, "Color:");
  if (isNew) {
    if (const char* style = CutField(text, whole, "Music")) StyleNum = *style ? atoi(style + 1) : 0;
  }
  GnmyDrawFlag = isNew;
  if (!isNew && IsControlText(text.c_str())) return;
  int languageId = language ? atoi(language) : -1;
  if (language && (languageId < 0 || languageId > 2)) languageId = 0;
  Tell(gSongEvents.caption, text.c_str(), 1, time ? atoi(time) : 0, languageId,
       static_cast<const char*>(nullptr), 0, isNew ? ReversedColour(colour) : PlainColour(colour));
  SetInfoBarCaption(text, languageId);
}

// ---- What the venue's server asks

void TimePromptCommand(const char* text) {
  if (gnIsInCleanRoom != 0) return;
  const long value = atol(text);
  // Behind the lock picture no handler would take the pause back.
  if (value >> 16 == kTimeIsUp && !gnIsLockScreen) gnDoublePause = 1;
  Post(WM_TIMEPROMPT, value);
}

void PaySuccess(const char* text) {
  if (!*text || strcmp(text, m_szMyIP) == 0) return PostPayment("");
  const Json payment = Json::ParseGbk(text);
  const std::string order(OrderNumberIn(payment["OrderNo"].Text()));
  DebugLog(kSource, __LINE__, "PAYSUCCESS %s", order.c_str());
  PostPayment(order, payment["MsgEx"].Text());
}

void UnifiedVideo(const char* text) {
  const char* begin = After(text, "VideoName:");
  const char* end = begin ? strstr(begin, " BeginPlayTime:") : nullptr;
  if (!end) return;
  std::string name(begin, end);
  if (name.empty() || name.find(' ') != std::string::npos) return;
  int start = 0, pause = 0;
  sscanf(end, " BeginPlayTime:%d Pause:%d", &start, &pause);
  std::string address = std::string(gServerVidePath[1]) + name;
  if (pause) {
    gbk::Copy(gszCountDownVideoAddr, address);
    Post(WM_UDP_NEXTMEDIA);
  } else {
    PostText(WM_PHONEMSG, ("MsgType:1 Type:4 Addr:" + address +
                           " TextInfo: UserName: UserPic: UserId: Appid: AppPic: MsgTime: Type1:0 Addr1:")
                              .c_str());
  }
}

// The recording thread has a whole recording: the venue's database and the cloud learn of it.
void SaveRecording(const char*) {
  if (!strstr(RecordSongName, ".wav")) return;
  const RecordState& record = gRecordInfo;
  SaveToDatabase(RecordSongName, record.szVideoFormat, record.szAudioFormat, record.nDataBaseVolume,
                 record.nVocalTrack, record.nAccompanyTrack, record.nAudioChannel, uint8_t(gRecordSongLangID),
                 record.szVideoURL);

  char score[32], calorie[32];
  snprintf(score, sizeof score, "%0.2lf", ScoreInfo.current.load());
  snprintf(calorie, sizeof calorie, "%d.%d", rand() % 18 + 18, rand() % 1000);
  auto about = std::make_shared<Json>(Json::Object());
  about->Set("appid", ScoreInfo.appId).Set("userid", ScoreInfo.userId).Set("recordname", RecordSongName);
  about->Set("roomip", m_szMyIP).Set("score", score).Set("calorie", calorie);
  about->Set("medieno", record.szMediaSerialNo).Set("fileserverip", gszRecordSvrIP);

  std::optional<HttpQuery> query;
  if (const auto song = GetPlayingMediaNode()) {
    query.emplace();
    query->Add("mediano", song->szMediaSerialNo).Add("uid", song->UrNmID).Add("score", song->SScore);
    query->Add("calorie", calorie).Add("roomcode", gcWxCode_a.Get()).Add("roomip", m_szMyIP);
    query->Add("recordname", RecordSongName).Add("songname", song->szSongName).Add("singer", song->ActorNm);
  }
  // The next song waits for the recording thread, which must not wait for the transfer server.
  StartJob("recording's report", [about, query](Worker&) {
    TellTransferServer("stb/saverecordmeta", *about);
    if (query) AskCloud(CloudAddress(Cloud::kData, "/index/singscore/update", *query));
  });
}

void EnergySaving(const char* text) {
  const char* mode = After(text, "Mode:");
  if (!mode) return;
  int on = atoi(mode) == 0;
  KM_SetOutputEnable(0, on);
  KM_SetOutputEnable(1, on);
}

void AppendActor(const char* text) {
  std::string singer;
  if (KRKtvGetValueFromResponse(text, singer, "songer") && !singer.empty())
    InsertActors2Chain(singer.c_str());
}

void CleanRoomCommand(const char*) {
  gnProcessRoom = 1;
  Post(WM_CLEANROOM);
}

void ChangeRoomCommand(const char*) {
  gnProcessRoom = 2;
  Post(WM_CHANGEROOM);
}

template <int code>
void AppendSong(const char* text) {
  if (!KRGetInBroadcast()) PostText(code, text);
}

// Who acts on a command.
enum Condition : uint8_t { kAlways = 0, kMine = 1, kMainOnly = 2 };  // mine: the text is this room's address

struct Command {
  const char* name;
  uint8_t condition;
  void (*act)(const char* text);
};

constexpr Command kCommands[] = {
    {"FireAlarm", kAlways,
     [](const char* text) {
       if (strcmp(text, "TRUE") == 0) Post(WM_FIREALARM);
     }},
    {"ClientTimePrompt", kAlways, PostMessage<WM_TIMEPROMPT, 5 << 16>},
    {"ClientCloseRoom", kAlways, PostMessage<WM_CLOSEROOM>},
    {"ClearRoomInfo", kMine, PostMessage<WM_CLOSEROOM>},
    {"OpenRoom", kMine, PostMessage<WM_OPENROOM>},
    {"CanSelectSong", kAlways, PostMessage<WM_OPENROOM>},
    {"Continued", kAlways, PostMessage<WM_OPENROOM, 1>},
    {"DeleteSongList", kMine, PostMessage<WM_CLOSEROOM, 1>},
    {"REDRAWSELECTVIEW", kAlways, PostMessage<WM_REDRAWSELECTVIEW>},
    {"PAYSUCCESS", kAlways, PaySuccess},
    {"video", kAlways, PostMessage<WM_UDP_NEXTMEDIA>},
    {"APPENDMEDIA", kMainOnly, AppendSong<WM_CLIENTAPPENDMEDIA>},
    {"SERVERAPPENDMEDIA", kMainOnly, AppendSong<WM_SERVERAPPENDMEDIA>},
    {"APPENDACTOR", kAlways, AppendActor},
    {"CLIENTCALLWAITER", kMainOnly, [](const char*) { set_leds(gnServiceLightControl[2] & 0xFF); }},
    {"UDP_CMD", kAlways, [](const char* text) { RoomCommand(text, 2); }},
    {"TCP_CMD", kAlways, [](const char* text) { RoomCommand(text, 4); }},
    {"caption", kAlways, [](const char* text) { Caption(text, false); }},
    {"newcaption", kAlways, [](const char* text) { Caption(text, true); }},
    {"TimePrompt", kAlways, TimePromptCommand},
    {"CLEANROOM", kMine | kMainOnly, CleanRoomCommand},
    {"ChangeRoomInfo", kMainOnly, ChangeRoomCommand},
    {"REDRAWBROADCASTVIEW", kAlways, PostMessage<WM_REDRAWBROADCASTVIEW>},
    {"REDRAWNETSPORTLIVEVIEW", kAlways,
     [](const char* text) { Post(WM_REDRAWNETSPORTLIVEVIEW, reinterpret_cast<intptr_t>(text)); }},
    {"SaveRecord", kAlways, SaveRecording},
    {"SHUTDOWN", kMine, [](const char*) { KRDebugFunction(kSource, __LINE__, "Recv SHUTDOWN"); }},
    {"qingke", kMine | kMainOnly, PostMessage<WM_CLEANCLIENT>},
    {"quxiaoqingke", kMine | kMainOnly, PostMessage<WM_CANCLECLEANCLIENT>},
    {"Survey", kMine | kMainOnly, PostMessage<WM_SURVEY>},
    {"EnergySavingMode", kAlways, EnergySaving},
    {"UnifiedVideo", kAlways, UnifiedVideo},
};

// The texts of numbered commands belong to the callback, all others to the engine.
bool OwnsText(const char* name) { return strcmp(name, "UDP_CMD") == 0 || strcmp(name, "TCP_CMD") == 0; }

// ---- The fire alarm waits for nobody

// The start looks at nFireAlarm when it is done; it may have been done just now.
void NoteEarlyAlarm(const char* name, std::string_view text) {
  const bool isOfMainBox = OwnsText(name) && gBoxType == kClientBox && text.starts_with("STBCMD:34");
  if (strcmp(name, "FireAlarm") != 0 && !isOfMainBox)
    return KRDebugFunction(kSource, __LINE__, "gbIsRevCallBackMsg == FALSE");
  nFireAlarm = gDelayFire = 1;
  if (gbIsRevCallBackMsg) Post(WM_FIREALARM);
}

// Boxes and phones register again and again: so those hear of the alarm that were not known when it came.
void PassAlarmOn(const char* name, const char* text) {
  constexpr int kAlarmNotice = 34;
  const char* fields = strchr(text, ':');
  if (!OwnsText(name) || gBoxType != kMainBox || atoi(text) != kRegistration || !fields) return;
  AddNoticeReceiver(fields);
  STBSendInfo(kAlarmNotice, 0);
}

}  // namespace

void KRKTVCommandCallback(void*, const char* name, const char* text) {
  if (!name || !text) return;
  if (gFireStatus) PassAlarmOn(name, text);
  if (gbIsRevCallBackMsg == 0) {
    NoteEarlyAlarm(name, text);
    if (OwnsText(name)) free(const_cast<char*>(text));
    return;
  }
  KRDebugFunction(kSource, __LINE__, name);
  for (const Command& command : kCommands) {
    if (strcmp(command.name, name) != 0) continue;
    if ((command.condition & kMainOnly) && gBoxType != kMainBox) return;
    if ((command.condition & kMine) && strcmp(text, m_szMyIP) != 0) {
      KRDebugFunction(kSource, __LINE__, "page != m_szMyIP");
      return;
    }
    command.act(text);
    return;
  }
}

void KRKTVCallback(void*) { Post(MSG_KRCALLBACK); }

int HToi(const char* text) {
  if (text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) text += 2;
  uint32_t value = 0;
  for (; isalnum(uint8_t(*text)) && uint8_t(*text) < 0x80; ++text) {
    value = value * 16 + uint32_t(isdigit(uint8_t(*text)) ? *text - '0' : std::tolower(*text) - 87);
  }
  return int(value);
}

int HighTotolower(int c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; }

}  // namespace ktv
