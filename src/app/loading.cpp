// Loads everything that the room needs before its guests can use the box.

#include "app/loading.h"

#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <string>

#include "PY_Input/engine.h"
#include "app/action_thread.h"
#include "app/data_update.h"
#include "app/error_screens.h"
#include "app/first_screen.h"
#include "app/late_servers.h"
#include "app/service_config.h"
#include "app/settings.h"
#include "app/skin_texts.h"
#include "app/startup.h"
#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/program.h"
#include "device/settings.h"
#include "device/worker.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/cloud/close_room_hint.h"
#include "ktv/cloud/film_service.h"
#include "ktv/cloud/module_list.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"
#include "ktv/cloud/statistics.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/devices/card_reader.h"
#include "ktv/engine/engine.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "osd/osd.h"
#include "osd/phones/phone_overlays.h"
#include "osd/singing/record_upload.h"
#include "osd/wx_code.h"
#include "ui/bars/left_top_panel.h"
#include "ui/lists/navigation_bar.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/partner/partner.h"
#include "ui/services/red_packets/red_packets.h"
#include "ui/skin/fonts.h"
#include "ui/skin/progress_bar.h"
#include "ui/window/background.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "widget/decoder_windows.h"
#include "widget/font.h"
#include "widget/input.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/touch_panel.h"

namespace ktv {

// Twelve hexadecimal digits and the closing zero. It stays empty if the address can't be read, and
// the touch panel's calibration is then neither fetched nor saved, since its file is named after
// it.
char MACAddr[13] = {};
SharedInt bShowCursor{0};
SharedInt gnIsShiShiCaiHaveRight{0}, gUseADEnable{0};
std::vector<int32_t> pMikeChannelInfo;

namespace {

constexpr char kSource[] = "app/loading";
constexpr char kCalibrationFile[] = "/etc/touchpanel.rom";
constexpr int kStop = -1;  // the loading ends here, nothing more is shown

// Laid over the bytes of the server's answer, so neither order nor sizes may change: 4 + 124 + 64
// + 32 = 224.
struct [[gnu::packed]] RoomSkinRecord {
  int32_t skin;
  char unused1[124];
  char font[64];
  uint32_t colours[8];
};
static_assert(sizeof(RoomSkinRecord) == 224);
// Filled by the step "skin record". The steps for fonts and room texts read it and must come
// later.
RoomSkinRecord roomSkin;

// The format must hold exactly one %s, which receives the box's address.
std::string AboutRoom(const char* format) { return CommandText(format, m_szMyIP); }
int VenueCount(const char* format) { return QueryStatus(Ask::kVenue, AboutRoom(format)).value; }

// ---- The room

int ClearScreen() {
  SetBrushColor(ghDC, 0);
  FillBox(ghDC, 0, 0, 1280, 720);
  return 0;
}

int AskBusinessSettings() {
  // The settings may arrive after the first page is built; the function passed along is there to
  // show the sections that depend on them.
  GetNewDrinkSettingInfo(ShowLateSections);
  return 0;
}

int StartSenders() {
  InitMultiCastSender();
  InitCommUDPSender();
  STBCreateCommUDPSocketList(1, gszViZaDestIp, 4322);
  return 0;
}

int AskVersionPath() {
  struct Path {
    char text[128];
  };
  auto answer = Query<Path>(Ask::kVenue, "GetNewVersionPath\r\n\r\n");
  // Without an answer the former path stays.
  if (!answer.empty()) gpVersionPath.Set(gbk::Field(answer[0].text));
  VenueCount("Get_StartModel STB_IP:%s\r\n\r\n");
  return 0;
}

int AskPasswords() {
  gbNeedPlayed = 0;
  int mode = VenueCount("Get_PassWordModel STB_IP:%s\r\n\r\n");
  // Modes outside 0 to 3 count as 0, so a failed question with a negative result asks for no
  // password mode.
  giShowPassWord = mode < 0 || mode > 3 ? 0 : mode;
  bDiscoPassWord = VenueCount("Get_DiscoShouldPassWord STB_IP:%s\r\n\r\n");
  return 0;
}

int AskRoomState() {
  AskWhetherRoomIsAlwaysOpen();
  const RoomAnswer room = AskWhetherRoomIsOpen(RoomAnswer::kOpen);
  // Silence is kept apart from an answer: the room is marked as unknown instead of being opened or
  // closed on a guess.
  room == RoomAnswer::kSilent ? gRoom.NobodyKnows() : gRoom.Follow(room);
  return 0;
}

int AskVipMode() {
  struct Mode {
    int32_t mode, password;
  };
  auto answer = Query<Mode>(Ask::kVenue, AboutRoom("Get_VIPMode STB_IP:%s\r\n\r\n"));
  // No answer is no error; mode and password keep their values.
  if (answer.empty()) return 0;
  gnVIPMode = answer[0].mode;
  gnVIPPassword = answer[0].password;
  return 0;
}

// ---- The skin

Answer<RoomSkinRecord> AskRoomSkin() {
  constexpr char kRequest[] = "Get_RoomSkinInfo STB_IP:%s\r\n\r\n";
  auto answer = Query<RoomSkinRecord>(Ask::kVenue, CommandText(kRequest, m_szRealIP));
  // A client box may be registered under either address, so the second is tried when the first has
  // no record. Other boxes ask once.
  if (answer.empty() && gBoxType == kClientBox) {
    answer = Query<RoomSkinRecord>(Ask::kVenue, CommandText(kRequest, m_szMyIP));
  }
  return answer;
}

int VerifySkinInfo(const RoomSkinRecord&) { return 0; }  // every skin will do

int ReadRoomSkin() {
  auto answer = AskRoomSkin();
  // A result above 0 makes LoadingConfig show the error picture and run this step again until a
  // record comes.
  if (answer.empty()) return kNoSkinRecord;
  roomSkin = answer[0];
  return 0;
}

int LoadFontsAndTexts() {
  char font[sizeof roomSkin.font];
  // The copy has the size of the record's field, which need not end in a zero.
  gbk::Copy(font, gbk::Field(roomSkin.font));
  const uint32_t(&c)[8] = roomSkin.colours;
  InitTrueTypeFont(nullptr, font, c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7]);
  // Both loads depend on the skin's number, and the second is skipped if the first fails. Either
  // failure gives the error picture for missing texts.
  return LoadTrueTypeFont(roomSkin.skin) && LoadWordInformation(roomSkin.skin) ? 0 : int(kNoTexts);
}

int AskMicrophoneChannels() {
  auto answer = Query<int32_t>(Ask::kVenue, AboutRoom("GetRoomMikeChannel RoomIp:%s\r\n\r\n"));
  if (answer.empty()) KRDebugFunction(kSource, __LINE__, "GetRoomMikeChannel  error!");
  // Without an answer this empties the list, so channels from an earlier answer do not linger.
  pMikeChannelInfo.assign(answer.begin(), answer.end());
  return 0;
}

// ---- The touch panel

struct TouchSettings {
  int model = 0;  // 0: none
  bool readOnly = false;
};

// Turns the configured name into a number, one more than its place in the list: "gentouch" is
// third and gives 3. A missing or unknown name leaves 0, no panel.
TouchSettings ReadTouchSettings() {
  static constexpr const char* kModels[] = {"onetouch", "yes", "gentouch", "ELOTouch", "METouch"};
  TouchSettings settings;
  char value[16] = {};
  if (KRGetConfigInfo("use_tpanel", value, nullptr, 15)) {
    for (int n = 0; n < 5; ++n) {
      if (stricmp(value, kModels[n]) == 0) settings.model = n + 1;
    }
  }
  // Models from kGenTouch on are read-only whatever the configuration says; the others only if it
  // says "yes".
  settings.readOnly = settings.model >= kGenTouch ||
                      (KRGetConfigInfo("tpanel_rdonly", value, nullptr, 7) && stricmp(value, "yes") == 0);
  return settings;
}

// Takes the first address found in the start parameters, and the configured server if there is
// none.
std::string BootServer() {
  for (const char* path : {"/proc/cmdline", "tmp/new_cmdline"}) {
    std::string address;
    if (GetDhcpServerIP(path, address) == 1 && !address.empty()) return address;
  }
  return gKtvsvrip.Get();
}

// "mytftp SERVER 69 R|S LOCAL REMOTE": R fetches, S sends.
void Tftp(const std::string& server, const char* direction) {
  RunProgram(
      {"mytftp", server, "69", direction, kCalibrationFile, std::string("TouchScreens/") + MACAddr + ".rom"});
}

void FetchCalibration() {
  std::string server = BootServer();
  std::string remote = std::string("c:/kavimor/tcm/upgrade/TouchScreens/") + MACAddr + ".rom";
  // The database is tried first, and tftp only when that fails.
  if (!DownloadFileFromDatabase(remote, kCalibrationFile, server, 3)) Tftp(server, "R");
}

// Sending to several servers takes a while, so a worker does it and the loading goes on.
void KRSaveMappingThread() {
  StartJob("calibration", [](Worker& self) {
    std::string first = gInternetsvrip.Get(), server;
    Tftp(first, "S");
    // Ends at the first number without a server or when the program stops. The server that was
    // served before the loop is skipped.
    for (int n = 0; !self.Stopping() && GetDataServerIP(server, n); ++n) {
      if (stricmp(server.c_str(), first.c_str()) != 0) Tftp(server, "S");
    }
    KRDebugFunction(kSource, __LINE__, "QUIT save MappingThread\n");
  });
}

// Returns 0 on every path: a box without a working panel is loaded all the same.
int OpenTouchPanel() {
  char value[8] = {};
  // Any text but "0" shows the cursor; without the setting it stays as it was.
  if (KRGetConfigInfo("showcursor", value, nullptr, 7) && value[0]) bShowCursor = strcmp(value, "0") != 0;
  TouchSettings panel = ReadTouchSettings();
  if (panel.model == 0 || TPOpen(panel.model, panel.readOnly) < 0) {
    KRDebugFunction(kSource, __LINE__, "bHasTouchPanel = false or TPOpen false");
    return 0;
  }
  // A multi-touch panel needs none of the mapping below.
  if (gMultiTouchUse != 0) return 0;
  TPSetRange(0, 0, 1280, 720);
  if (MACAddr[0]) FetchCalibration();
  WaitForFonts();  // a new panel tells the guest in words where to press
  // The file is sent only when a mapping was made and the hardware address gives it a name.
  if (TPPrepareMapping(nullptr) && MACAddr[0]) KRSaveMappingThread();
  return 0;
}

int StartInputMethod() {
  // Runs on a worker of its own, since the loading would otherwise wait until main_PY returns.
  StartJob("input method", [](Worker&) { main_PY(); });
  return 0;
}

// Called as a step, and again by LoadingConfig after an error or a lost database, because an alarm
// may have ended that wait.
int StopForFireAlarm() {
  if (nFireAlarm == 0) return 0;
  FireAlarm(1);
  gFireStatus = 1;
  return kStop;
}

// ---- Recording, texts and services

int AskRecordServer() {
  ReadLoadingSettings();
  ClearScreen();
  // The address must be there before the next call, which asks nothing while it is empty.
  GetRecordSvrIP(gszRecordSvrIP);
  AskWhetherAllIsRecorded();
  return 0;
}

int ReadRoomTexts() {
  gbNeedPlayed = 0;
  ReadDragSetting();
  struct Text {
    char text[256];
  };
  auto welcome = Query<Text>(Ask::kVenue, "Get_Salutatory \r\n\r\n");
  // Without an answer the bar greets with the box's own text, number 91.
  SetInfoBarWelcome(welcome.empty() ? UserText(91) : gbk::Field(welcome[0].text));

  gUseADEnable = 0;
  gdwCurrentSkinID = uint32_t(roomSkin.skin);
  return 0;
}

// ---- The on-screen display

int StartTvAdvertisements() {
  KRShowTVADWordInfoThread();
  KRShowTVADThread();
  return 0;
}

int StartInfoBar() {
  // The pause comes before the thread's start, so that no text slips out in between. The step
  // "information bar's texts" lifts it.
  PauseADBarThreads();  // until the first page is there
  ADBarThread();
  return 0;
}

int LoadModuleList() {
  AskNow({"on-line modules", Asks<GetNewModuleListInfo>, TakeNewModules});
  return 0;
}

int ResumeInfoBar() {
  ResumeADBarThreads();
  return 0;
}

int StartCaptionBar() {
  CreateOsdInfo();
  NewOsdThread();
  return 0;
}

int StartFadeIn() {
  // Without this setting neither thread is needed, which is no error.
  if (!bDanRuAudio) return 0;
  DanRuThread();
  DanRu2Thread();
  return 0;
}

int InviteWithRoomCode() {
  KRsetWxcodeShow(kCodePicture, 1, 90'000);
  return 0;
}

void ResetVolumes() { KR_VideoSoundEffectInitFromFile(); }
void LoadBackgroundVideos() { KRGetCloudMusicShadowTableData(); }

int PlaceMainVideo() {
  SetMasterWindow(0, 0, 1280, 720, 0, 1);
  return 0;
}

int LoadSongLists() {
  InitSongList();
  CreateSongList();
  return 0;
}

int StartStatistics() {
  KRSaveUpdateThread();
  PostMaiDianThread();
  return 0;
}

int LinkExternalPlayer() {
  constexpr int kPlayerPort = 902, kOwnPort = 904;
  // The shortest dotted address has seven characters, so six or fewer mean that no player is set
  // up.
  if (strlen(gDamSongSrvIp) <= 6) return 0;
  InitDamSocket(gDamSongSrvIp, kPlayerPort, m_szRealIP, kOwnPort);
  RecvDamCmdThread();
  return 0;
}

// Fits a function without a result into the table of steps: it counts as a success.
template <void (*function)()>
int Do() {
  function();
  return 0;
}

// What the venue lacks is simply not shown.
template <int (*function)()>
int Load() {
  function();
  return 0;
}

// The board captures the microphones from its own start on.
void SetUpRecordingDevice() { gRecordDevInited = 1; }

// ---- The steps. A result above 0 is the code of an error picture.

enum Where : uint8_t { kAnyBox, kOnMainBox };

// A step returns 0 to go on, a code above 0 for an error picture, or kStop to end the loading. A
// progress of 0 leaves the bar as it is.
struct LoadingStep {
  const char* name;
  int (&run)();
  Where where = kAnyBox;
  int progress = 0;  // shown after the step
};

// The order matters: the hardware address comes before the touch panel, the skin record before
// fonts and room texts, the bar's pictures before the first progress, and the first page before
// the information bar resumes.
constexpr LoadingStep kSteps[] = {
    {"venue record", Do<GetKtvMsgInfo>},
    {"talent show", Do<PrepareTalentShow>},
    {"red packets", Do<UpdateRedpackDataThread>},
    {"drinks settings", AskBusinessSettings},
    {"TV advertisements", StartTvAdvertisements, kOnMainBox},
    {"screen", ClearScreen},
    {"query servers", Do<AskWhichQueryServers>},
    {"partner link", Do<ConnectTovelRoom>},
    {"notice senders", StartSenders},
    {"media paths", Do<SetServerVideoPath>},
    {"version path", AskVersionPath},
    {"passwords", AskPasswords},
    {"room state", AskRoomState},
    {"room lights", Do<ShowRoomStateOnLights>},
    {"VIP mode", AskVipMode},
    {"room skin", GetDefRoomSkinID},
    {"skin record", ReadRoomSkin},
    {"fonts and texts", LoadFontsAndTexts},
    {"volumes", Do<ResetVolumes>},
    {"hardware address", Do<GetMacAddr>},
    {"microphone channels", AskMicrophoneChannels},
    {"input method", StartInputMethod},
    {"touch panel", OpenTouchPanel},
    {"fire alarm", StopForFireAlarm},
    {"record server", AskRecordServer},
    {"recording device", Do<SetUpRecordingDevice>, kOnMainBox},
    {"recording volumes", Do<ReadRecordVolumes>, kOnMainBox},
    {"recordings' upload", Do<UpLoadRecordSongThread>, kOnMainBox},
    {"room texts", ReadRoomTexts},
    {"late servers", Do<AskWhatCanWait>},
    {"OSD pictures", Do<SaveTvPictures>},
    {"hotel pictures", Load<KRInitBookingRoomsPicturetoDc>},
    {"song lists", LoadSongLists},
    {"progress bar", Do<KRProcressbarPicLoad>, kAnyBox, 20},
    {"skin pictures", Load<PngPicLoad>},
    {"web pictures", Load<PngPicLoadFromApache>},
    {"song cells", Load<SongPngPicLoad>},
    {"singer cards", Load<SingerPngPicLoad>},
    {"room code's frame", Load<WxIfoPngPicLoad>},
    {"greetings", Load<GreetingMsgPngPicLoad>},
    {"score digits", Load<ScoreMsgPngPicLoad>},
    {"score animations", Load<ScoreMsgBmpPicLoad>},
    {"weather pictures", Load<WeatherPngPicLoad>, kAnyBox, 30},
    {"fonts", Do<WaitForFonts>},
    {"microphone pictures", Load<MikeMsgPngPicLoad>},
    {"views", Load<ClientViewInit>, kAnyBox, 40},
    {"red-packet boards", Do<LoadRedpacketImg>},
    {"list pages", Load<InitNormalPageObject>, kAnyBox, 50},
    {"navigation bar", Load<NavigationViewLoadNew>},
    {"pop-ups", Load<TopMenuLoadNew>, kAnyBox, 60},
    {"main video window", PlaceMainVideo},
    {"advertisements", Do<GetADInfo>},
    {"custom videos", Do<GetCustomVideo>, kAnyBox, 70},
    {"background videos", Do<LoadBackgroundVideos>},
    {"film server", Do<KRGetSMServerIP>},
    {"film service", Do<StartFilmService>},
    {"first song", Do<PlayFirstVideo>},
    {"advertisement reports", Do<KRSaveADUpdateThread>, kOnMainBox},
    {"on-screen display", Do<KM_CleanOSDStart>, kAnyBox, 80},
    {"information bar", StartInfoBar},
    {"action thread", Do<KRActionThread>, kAnyBox, 90},
    {"room code", Do<KRInitRoombindQRCodeImageToDC>},
    {"backgrounds", Load<GetBGFile>},
    {"default pictures", LoadDefaultPictures, kAnyBox, 100},
    {"on-line modules", LoadModuleList},
    {"room's template", LoadRoomTemplate},
    {"first page", BuildScreen},
    {"touches before it", Do<KM_DropInput>},
    {"lock picture", LockClosedRoom},
    {"information bar's texts", ResumeInfoBar},
    {"caption bar", StartCaptionBar, kOnMainBox},
    {"card reader", Do<StartCardReader>, kOnMainBox},
    {"fade-in", StartFadeIn},
    {"phone messages", Do<KRPhoneMsgPlayThread>},
    {"external player", LinkExternalPlayer, kOnMainBox},
    {"room state thread", Do<CheckRoomStatThead>},
    {"advertisements within songs", Do<GetOnlieMidAdVideoThead>, kOnMainBox},
    {"data update", Do<KRCheckUpdateThread>},
    {"statistics", StartStatistics},
    {"room code on the TV", InviteWithRoomCode},
};

// The alarm or the end of the program came while the database was away.
std::atomic<bool> databaseIsGivenUp{false};

// The windows' threads run already while the later steps call the windows.
int Run(const LoadingStep& step) {
  // Held for one step at a time. An error picture waits outside the lock, and each new try of the
  // step takes it again.
  LockGuard windows(gDCMutex);
  return step.run();
}

}  // namespace

// Blocks until the database answers and returns true, or returns false once the wait was given up
// for a fire alarm or the program's end. After that, later calls return false as well.
bool AwaitDatabaseAtStart(bool (*answers)()) {
  constexpr int kRestMs = 500, kUnseenMs = 10'000;  // a service that is started again takes a few seconds
  // On Linux only the first thread has the process's number as its own.
  const bool isStart = gettid() == getpid();        // its workers wait unseen
  const int64_t since = MonotonicMs();
  const auto isOver = [answers] {
    // The assignment inside the condition remembers the giving up, so other threads and later
    // questions stop waiting too. The database is asked only if there is no such reason.
    return databaseIsGivenUp || (databaseIsGivenUp = nFireAlarm || BoxIsStopping()) || answers();
  };
  while (gAwaitDatabase.load() && !isOver()) {
    const bool isLong = MonotonicMs() - since > kUnseenMs;
    // The picture appears after ten seconds, about twenty tries, and only if no other error is on
    // show. If it reports success the wait is over; otherwise the loop checks again.
    if (isStart && isLong && gbKTVError == 0 && TryBehindError(kNoVenue, isOver)) break;
    SleepMs(kRestMs);
  }
  return !databaseIsGivenUp;
}

int GetDefRoomSkinID() {
  auto answer = AskRoomSkin();
  // This step only makes sure that a record exists; ReadRoomSkin asks again and keeps it.
  return answer.empty() ? int(kNoSkin) : VerifySkinInfo(answer[0]);
}

void GetMacAddr() {
  int fd = socket(AF_INET, SOCK_DGRAM, 0);
  ifreq request = {};
  strcpy(request.ifr_name, "eth0");
  if (ioctl(fd, SIOCGIFHWADDR, &request) == 0) {
    // Read as unsigned bytes: a negative char would be widened and print more than two digits.
    const auto* b = reinterpret_cast<const uint8_t*>(request.ifr_hwaddr.sa_data);
    snprintf(MACAddr, sizeof MACAddr, "%02X%02X%02X%02X%02X%02X", b[0], b[1], b[2], b[3], b[4], b[5]);
  } else {
    KRDebugFunction(kSource, __LINE__, "GetMacAddr: ioctl error!!\n");
  }
  close(fd);
}

// Finds the server behind the first "::" of a start line that contains "ip=". Returns -1 if the
// file or either mark is missing. A result of 1 may still come with an empty address, which the
// caller has to check.
int GetDhcpServerIP(const char* path, std::string& address) {
  // One byte more than is read, so the text ends in a zero. Anything beyond 1000 characters is
  // ignored.
  char text[1001] = {};
  FILE* file = fopen(path, "r");
  if (!file) return -1;
  size_t length = fread(text, 1, sizeof text - 1, file);
  fclose(file);
  std::string line = gbk::Lower({text, length});
  size_t at = line.find("::");
  if (line.find("ip=") == std::string::npos || at == std::string::npos) return -1;
  // The address ends at the first character that is neither digit nor dot. With the colons at 12
  // and that character at 22, 22 - 12 - 2 = 8 characters are taken; without such a character, the
  // rest of the line.
  size_t end = line.find_first_not_of("0123456789.", at + 2);
  address = line.substr(at + 2, end == std::string::npos ? end : end - at - 2);
  return 1;
}

// Runs the steps in their order. Returns 1 when the table is done, and 0 when the program stops,
// an error can't be overcome or the fire alarm ends the loading.
int LoadingConfig() {
  for (const LoadingStep& step : kSteps) {
    if (BoxIsStopping()) return 0;
    if (step.where == kOnMainBox && gBoxType != kMainBox) continue;
    DebugLog(kSource, __LINE__, "loading: %s", step.name);
    int result = Run(step);
    // Each try behind the error picture runs the whole step again, so a step must bear repetition.
    // An alarm ends the tries without another run and leaves the old code in result.
    const auto canGoOn = [&] { return nFireAlarm || (result = Run(step)) <= 0; };
    if (result > 0 && !TryBehindError(result, canGoOn)) return 0;
    // After such a wait the old result no longer counts; what matters is whether an alarm ended
    // it. Then this gives kStop, otherwise 0, and the next step follows.
    if (result > 0 || databaseIsGivenUp) result = StopForFireAlarm();
    if (result == kStop) return 0;
    if (step.progress) KRProcessbarShow(step.progress);
  }
  return 1;
}

}  // namespace ktv
