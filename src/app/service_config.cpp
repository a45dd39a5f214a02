/*
 * Fetches settings that hold for the whole venue and puts them into globals. LoadWebSettings asks
 * the web server for each file in kWebFiles; an answer is parsed under the engine's lock, and
 * FollowLateSettings then redoes what was built from the older values. The film server, the
 * advertisements and the room's template come from the venue's query server instead. The parsers
 * work on text alone and know nothing of where it came from.
 */
#include "app/service_config.h"

#include <cstdlib>
#include <optional>
#include <utility>

#include "app/skin_texts.h"
#include "device/command_line.h"
#include "device/file.h"
#include "device/gbk.h"
#include "device/http.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/preview.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ui/bars/labels.h"
#include "ui/bars/playback_bar.h"
#include "ui/window/canvas.h"
#include "ui/window/registry.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/service_config";
constexpr auto npos = std::string_view::npos;

void Log(int line, const char* text) { KRDebugFunction(kSource, line, text); }

// Copies the piece because atoi needs a terminator. It stops at the first character that is no
// digit, and a place behind the end gives 0. Eleven characters hold the longest 32-bit number with
// its sign.
int NumberAt(std::string_view text, size_t at, size_t most = 11) {
  return at < text.size() ? atoi(std::string(text.substr(at, most)).c_str()) : 0;
}

// Takes the text up to the separator off the front; false when nothing is left.
bool GetNextItem(std::string_view& rest, std::string_view& item, char separator) {
  if (rest.empty()) return false;
  // gbk::Find and not find: the second byte of a GBK character can have the value of '|'.
  size_t end = gbk::Find(rest, separator);
  item = rest.substr(0, end);
  // "a||b" gives "a", an empty item and "b", but "a|" gives only "a", since nothing is left behind
  // the separator.
  rest = end == npos ? std::string_view() : rest.substr(end + 1);
  return true;
}

// "key:value" fields: only what follows the colon counts.
std::string_view ValueOfNext(std::string_view& rest) {
  std::string_view field;
  if (!GetNextItem(rest, field, '|')) return {};
  // Only the first colon separates, so a value may hold more of them. A field without a colon
  // gives an empty value but is used up all the same, which keeps the later fields in their
  // places.
  size_t colon = gbk::Find(field, ':');
  return colon == npos ? std::string_view() : field.substr(colon + 1);
}

void SetName(BroadcastChannel& channel, std::string_view name) {
  // Without the terminator, so a name of exactly this many bytes still goes in whole.
  constexpr size_t kRoom = sizeof(channel.name) - 1;
  gbk::Copy(channel.name, name.size() <= kRoom ? std::string(name) : Shorten(name, kRoom - 2));
}

// The fields count by their place, and their keys are not looked at: "Hall|IP:x|Port:5000" gives
// Hall, x and 5000. What is missing at the end stays empty.
BroadcastChannel ParseBroadcastInfo(std::string_view entry) {
  BroadcastChannel channel = {};
  std::string_view name;
  GetNextItem(entry, name, '|');
  SetName(channel, name);
  gbk::Copy(channel.ip, ValueOfNext(entry));
  gbk::Copy(channel.port, ValueOfNext(entry));
  DebugLog(kSource, __LINE__, "Broadcast Name: %s IP: %s Port: %s", channel.name, channel.ip, channel.port);
  return channel;
}

BroadcastChannel ParseRtspBroadcastInfo(std::string_view entry) {
  BroadcastChannel channel = {};
  std::string_view name, url;
  GetNextItem(entry, name, '|');
  // Taken whole and not through ValueOfNext, which would cut the "rtsp" off at its colon.
  GetNextItem(entry, url, '|');
  SetName(channel, name);
  channel.url = CleanValue(url.substr(0, 255));
  DebugLog(kSource, __LINE__, "Broadcast Name: %s RTSP: %s", channel.name, channel.url.c_str());
  return channel;
}

// An address stands in the text as a whole: 10.0.0.1 is not in "10.0.0.12".
bool NamesAddress(std::string_view text, std::string_view ip) {
  auto isDigit = [&](size_t at) { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
  // The search goes on behind a partial hit, so a whole address later in the text is still found.
  // An empty address matches nothing.
  for (size_t at = text.find(ip); !ip.empty() && at != npos; at = text.find(ip, at + 1)) {
    if (!(at > 0 && isDigit(at - 1)) && !isDigit(at + ip.size())) return true;
  }
  return false;
}

}  // namespace

std::vector<LocalServiceConfigEntry> ParseLocalServices(std::string_view text) {
  std::vector<LocalServiceConfigEntry> entries;
  // Only what follows the last "Start:" counts; without one there are no entries.
  size_t start = text.rfind("Start:");
  if (start == npos) return entries;
  text.remove_prefix(start);
  constexpr std::string_view kType = "type_value", kUsable = "usable";
  for (size_t at = text.find(kType); at != npos; at = text.find(kType, at + 1)) {
    size_t usable = text.find(kUsable, at);
    // No later type can have a "usable" behind it either.
    if (usable == npos) break;
    // The + 1 steps over the one character between the key and its number: "type_value=3 usable=1"
    // becomes {3, 1}. At most four characters of each number are read.
    entries.push_back(
        {NumberAt(text, at + kType.size() + 1, 4), NumberAt(text, usable + kUsable.size() + 1, 4)});
  }
  return entries;
}

void UseBroadcastList(std::string_view text) {
  // Emptied first, so a text without either marker leaves no channels.
  gpBroadcast.clear();
  std::string_view marker = "|Broadcast|";
  gIsRtspBroadcast = 0;
  // One marker decides for the whole text; when both kinds occur, |Broadcast| wins.
  if (text.find(marker) == npos) {
    marker = "|RTSP|";
    if (text.find(marker) == npos) return;
    gIsRtspBroadcast = 1;
  }
  for (size_t at = text.find(marker); at != npos;) {
    size_t begin = at + marker.size();
    // An entry reaches up to the next marker, or to the end for the last one. Finding that marker
    // here also moves the loop on.
    at = text.find(marker, begin);
    std::string_view entry = text.substr(begin, at == npos ? npos : at - begin);
    while (!entry.empty() && (entry.back() == '\n' || entry.back() == '\r')) entry.remove_suffix(1);
    if (!gIsRtspBroadcast) {
      gpBroadcast.push_back(ParseBroadcastInfo(entry));
    } else if (NamesAddress(entry, m_szMyIP)) {
      // An RTSP channel is listed only when its entry names this room's address.
      gpBroadcast.push_back(ParseRtspBroadcastInfo(entry));
    }
  }
}

void GetADInfo() {
  int type = QueryStatus(Ask::kVenue, "GetVideoServerPlayType\r\n\r\n").value;
  DebugLog(kSource, __LINE__, "play type ================ %d\n", type);
  const char* request = type == 4 ? "GetADInfo\r\n\r\n" : type == 13 ? "GetUserSetMedia\r\n\r\n" : nullptr;
  // Other play types leave gpADInfo as it was.
  if (!request) return;
  auto ids = Query<uint32_t>(Ask::kVenue, request);
  gpADInfo.assign(ids.begin(), ids.end());
  DebugLog(kSource, __LINE__, "advertisements: %zu", gpADInfo.size());
}

void UseLightList(std::string_view text) {
  struct Light {
    std::string_view key;
    int code;
  };
  // The order is that of gnServiceLightControl: 0 for an open room, 1 for a closed one, 2 for a
  // call to the staff, 3 for cleaning. Other code uses these positions, so a new key belongs at
  // the end. The code given here holds when the text lacks the key; a key without a number gives
  // 0.
  static constexpr Light kLights[] = {
      {"openroom=", 106}, {"closeroom=", 110}, {"houselightsflashing=", 1}, {"clearroom=", 0}};
  for (size_t n = 0; n < std::size(kLights); ++n) {
    size_t at = text.find(kLights[n].key);
    gnServiceLightControl[n] = at == npos ? kLights[n].code : NumberAt(text, at + kLights[n].key.size());
  }
}

namespace {

// ---- What the venue's web server says of the room

// Its first volumes are the next party's. They are this one's too, unless it sings already.
void UseLightsAndVolumes(std::string_view text) {
  UseUserLightInfo(text);
  if (gBoxType == kMainBox && !QueuePlays()) KR_VideoSoundEffectInitFromFile();
}

struct WebFile {
  const char* name;
  void (*use)(std::string_view text);
};

constexpr WebFile kWebFiles[] = {
    {"UserSerialData.txt", [](std::string_view text) { UseSerialTable(ParseSerialTable(text)); }},
    {"HouseLight.ini", UseLightList},
    {"UserLightInfo.txt", UseLightsAndVolumes},
    {"Broadcast.ini", UseBroadcastList},
    {"LocalServiceConfig.ini", [](std::string_view text) { UseLocalServices(ParseLocalServices(text)); }},
};

// Empty when the server has no such file. Nothing while it can't say: it is off, or still starts.
std::optional<std::string> WebText(const char* name) {
  // "No answer yet" and "no such file" must stay apart: the first returns nullopt, the second an
  // empty text, which is still handed to the parser and so sets its defaults.
  const FileHandle file(KRFileOpen(CommandText("http://%s/%s", gKtvsvrip.Get().c_str(), name).c_str()));
  if (!WebServerAnswers(file.get())) return {};
  if (file->length == 0) return "";
  const HeapBlock<char> text = ReadWhole(file.get());
  return text ? std::optional(std::string(text.get(), size_t(file->length))) : std::nullopt;
}

StartQuestion::Take AskWebFile(const WebFile& file) {
  std::optional<std::string> text = WebText(file.name);
  if (!text) return nullptr;
  // Holds `file` by reference after this function has returned. That works because the entries of
  // kWebFiles live as long as the program.
  return [&file, text = std::move(*text)] {
    LockGuard engine(gKtv.mKtvLock);  // it reads them too
    file.use(text);
  };
}

void SendLightAgain() {
  constexpr int kCleaningLight = 3;  // of gnServiceLightControl
  if (gRoom.IsCleaned()) {
    // Code 0 stands for no cleaning light, and nothing is sent.
    if (const int light = gnServiceLightControl[kCleaningLight]) set_leds(light);
    return;
  }
  if (giLightEffectFlags != 0) return;  // the guests have chosen one
  // The room's state goes first, so that the light of the playing song has the last word.
  ShowRoomStateOnLights();
  const uint32_t song = gnAutoLight && isAutoLightSelected ? GetPalyingSongMediaID() : 0;
  if (song) SetLightByMediaId(song);
}

// What the start has made of the settings that it had.
void FollowLateSettings() {
  enum Notice { kVolume = 13, kMicrophones = 19 };
  // Before the two boards are made again, since they should show the completed names.
  CompleteLightAndTuneNames();
  for (const int board : {kTuneBoard, kLightBoard}) RemakeTopMenu(board);
  SendLightAgain();
  if (gBoxType == kMainBox)
    for (const Notice notice : {kVolume, kMicrophones}) STBSendInfo(notice, 0);
  RefreshPlaybackBar();
}

}  // namespace

void LoadWebSettings() {
  // Each file is a question of its own, so FollowLateSettings may run several times and has to
  // bear repeating.
  for (const WebFile& file : kWebFiles)
    AskNow({file.name, [&] { return AskWebFile(file); }, FollowLateSettings});
}

void SetRoomLEDStatus() {
  if (!gRoom.IsOpen()) {
    Log(__LINE__, "closeroom");
    // A closed room gets this one code; the codes that depend on gnJovimarNo2Speed below are for
    // an open one.
    set_leds(gnServiceLightControl[1]);
    return;
  }
  Log(__LINE__, gRoom.IsOpen() ? "OPENROOM" : "default");
  set_leds(gnServiceLightControl[0]);
  if (gRoom.IsOpen() && gnJovimarNo2Speed > 0) {
    for (int code : {1101, 1102, 9}) set_leds(code);
  }
}

void ShowRoomStateOnLights() {
  SetRoomLEDStatus();
  // SetRoomLEDStatus leaves these two out when the room is closed.
  if (gnJovimarNo2Speed > 0) {
    for (int code : {1101, 1102}) set_leds(code);
  }
  // Index 0 is the code for an open room, 1 for a closed one; a code of 0 is not sent.
  if (int code = gpOpenOrCloseRoom[!gRoom.IsOpen()]) set_leds(code);
}

void KRGetSMServerIP() {
  Log(__LINE__, "SM KRGetSMServerIP \n");
  // The record of the answer: 200 bytes of head, then 1000 of value. The sizes belong to the
  // exchange with the server and can't be changed here alone.
  struct SettingRecord {
    char head[200];
    char value[1000];
  };
  auto setting = [](const char* name) {
    std::string request =
        CommandText("GetSystemSettingInfoValuebyName settinginfo_name:%s STBIP:%s\r\n\r\n", name, m_szMyIP);
    DebugLog(kSource, __LINE__, "SM KRGetSMServerIP szSet === %s\n", request.c_str());
    auto answer = Query<SettingRecord>(Ask::kVenue, request);
    return answer.empty() ? std::string() : std::string(gbk::Field(answer[0].value));
  };
  // Cleared first, so that every early return leaves no film server set.
  gzMovieAppSvrIp.clear();
  std::string address = setting("movieserver");
  if (address.empty() || address.starts_with("0.0.0.0") || address.starts_with("127.0.0.1")) return;
  std::string port = setting("movieport");
  // A server "films" without a port becomes "films:80".
  gzMovieAppSvrIp = address + ":" + (port.empty() ? "80" : port);
  DebugLog(kSource, __LINE__, "SM KRGetSMServerIP gzMovieAppSvrIp ============ %s\n",
           gzMovieAppSvrIp.c_str());
}

// The template that the venue chose for this room; false when there is none.
static bool FindSpecialTemplate() {
  auto chosen =
      Query<int32_t>(Ask::kVenue, CommandText("GetCurrentStbSpecialModule STB_IP:%s \r\n\r\n", m_szMyIP));
  // A number of 0 or less means that no template was chosen, which is no error; only a missing
  // answer is logged.
  if (chosen.empty() || chosen[0] <= 0) {
    if (!chosen.answered) Log(__LINE__, "GetCurrentStbSpecialModule error !");
    return false;
  }
  auto templates = Query<TemplateRecord>(Ask::kVenue, "GetTemplateInfo Ver:1 \r\n\r\n");
  if (templates.empty()) {
    Log(__LINE__, "GetTemplateInfo error ! ");
    return false;
  }
  for (const TemplateRecord& record : templates) {
    if (record.id != uint32_t(chosen[0])) continue;
    // The globals change only on a match, so an unknown number leaves them alone.
    gpCurSpecialModuleInfo = record;
    gpSelectedTemplateVersionPath.Set(gbk::Field(record.folder));
    gnMainPageMoveStat = int(record.mainPageMoveState);
    gnMainPageMoveStep = int(record.mainPageMoveStep);
    Log(__LINE__, "get cur theme path");
    return true;
  }
  Log(__LINE__, "not get cur threme current path");
  return false;
}

void SetCurrentStbModule() {
  // The search has to come first, because it sets the path that is tested next. A template without
  // a folder counts as not found.
  bool found = FindSpecialTemplate() && !gpSelectedTemplateVersionPath.IsEmpty();
  gIsStartSpecialModule = found;
  if (!found) return;
  DebugLog(kSource, __LINE__, "CurPath:%s", gpSelectedTemplateVersionPath.Get().c_str());
  gnThemeSelectID = int(gpCurSpecialModuleInfo.id);
  gIsSetTempletModule = int(gpCurSpecialModuleInfo.id);
}

BackgroundVideo ParseMediaInfo(std::string_view entry) {
  BackgroundVideo video;
  std::string_view name;
  GetNextItem(entry, name, '|');
  video.group = name;
  // The order of these pointers is the order of the fields in the entry.
  for (std::string* page : {&video.homePage, &video.songTypePage, &video.chartPage, &video.singerPage,
                            &video.albumPage, &video.songPage}) {
    *page = ValueOfNext(entry);
  }
  std::string_view home = video.homePage;
  // The picture is named after the home page's video up to its first dot: "spring.ts" gives
  // spring.bmp. A name without a dot is used whole.
  video.picture = CommandText("http://%s/BGVideoImg/%s.bmp", gKtvsvrip.Get().c_str(),
                              std::string(home.substr(0, home.find('.'))).c_str());
  return video;
}

}  // namespace ktv
