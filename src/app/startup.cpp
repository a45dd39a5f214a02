/*
 * Brings the box up, runs it and takes it down again. RunBox reads the settings, fills the slots
 * through which the modules call each other, opens windows and player, and talks to the venue, all
 * on the calling thread. Only then do the message and draw threads start, while the calling thread
 * goes on to read the touch panel and passes touches on as messages. StopBox writes to a
 * descriptor that ends this reading, and RunBox then stops both threads. The order matters, since
 * later steps use what earlier ones have set up.
 */
#include "app/startup.h"

#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <memory>
#include <mutex>

#include "app/action_thread.h"
#include "app/engine_reports.h"
#include "app/error_screens.h"
#include "app/idle_screen.h"
#include "app/loading.h"
#include "app/room/room_changes.h"
#include "app/server_commands.h"
#include "app/service_config.h"
#include "app/settings.h"
#include "app/skin_texts.h"
#include "app/window_proc.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/socket.h"
#include "device/turn.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"
#include "ktv/player/playback.h"
#include "ktv/room/client_boxes.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "osd/osd.h"
#include "osd/phones/phone_overlays.h"
#include "platform/board.h"
#include "platform/plat.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/services/devices/pages.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/games/games.h"
#include "ui/services/live/live.h"
#include "ui/services/medley/medley.h"
#include "ui/services/music_maker/music_maker.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/users/users.h"
#include "ui/window/draw_proc.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "ui/window/window.h"
#include "widget/cursor.h"
#include "widget/dc.h"
#include "widget/font.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/osd_plane.h"
#include "widget/screens.h"
#include "widget/touch_panel.h"
#include "widget/window.h"
#include "widget/window_ids.h"

namespace ktv {

// Stays 0 until ConnectThread has loaded the configuration and the pictures.
SharedInt gbIsRevCallBackMsg{0};

namespace {

constexpr char kSource[] = "app/startup";

// ---- End of the program. A signal may ask for it, so it is a descriptor and no lock.

const int endOfProgram = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);

// 0 only asks, -1 waits without limit. Nothing reads the descriptor empty, so after StopBox each
// wait returns true at once.
bool WaitForEnd(int milliseconds) {
  pollfd wait = {endOfProgram, POLLIN, 0};
  return poll(&wait, 1, milliseconds) > 0;
}

// ---- Video input

void CheckHDMIIN() {
  StartJob("HDMI input", [](Worker& self) {
    while (gnInputType != 1) {
      if (SP_HDMIRX_GetStatus() == 1)
        gnInputType = 1;
      else if (gnLeftTopPaneUpdateFlag || !self.Wait(1000))  // the bar has been built without the input
        break;
    }
    // The receiver is closed whether a signal was found or not; only a found one has the sections
    // shown again.
    SP_HDMIRX_Stop();
    SP_HDMIRX_Close();
    if (gnInputType == 1) CallOnMessageThread(ShowSectionsAgain);
  });
}

// gnInputType is 0 for a camera, 1 for an HDMI signal and 2 while there is neither. The camera is
// opened only to see whether it is there, and it goes before HDMI.
void FindVideoInput() {
  if (SP_USB_Camera_Open() == 0) {
    SP_USB_Camera_Close();
    gnInputType = 0;
    return;
  }
  gnInputType = 2;
  if (SP_HDMIRX_Open() != 0) return;
  SP_HDMIRX_Start();
  CheckHDMIIN();
}

// ---- Drawing contexts

void MakeContexts() {
  ghWindowDC = GetDC(nullptr);
  ghDC = GetWindowDC(nullptr);
  Set2DIsDisplay();
  ghOSDDC = CreateOsdDC(nullptr);
  SetOSDScreenScalse();
  MakeMemoryContexts();
}

// The 3-D library is slow to load, and nothing draws with it before the skin comes: the venue is sought
// meanwhile.
Worker displayMaker;

void MakeDisplay(Worker&) {
  ghDisplay = GFX3D_Display_Create(kPanelWidth, kPanelHeight, kPanelWidth, kPanelHeight, 8, kPanelPlane);
}

void LoadMouseCursor() {
  CursorRecord* cursor = KM_LoadCursorFromFile("/usr/local/kavimor/Static1.cur");
  if (!cursor) puts("cursor load error");
  SetCursorPos(40, 10);
  if (cursor) SetCursorEx(cursor, 1);
  ShowCursor(0);
}

// ---- Message and draw threads

Worker messageThread, drawThread;
// True while the draw thread works through its messages; WaitForRest asks for it.
std::atomic<bool> passRuns{false};

void RunMessages(Worker& self) {
  KMMsg message;
  while (!self.Stopping()) {
    KM_GetMessage(&message, nullptr);
    // StopMessageThreads sends an empty message to end the wait above. It must not reach WndProc.
    if (self.Stopping()) break;
    // Taken only once a message is there, so waiting for one doesn't keep others from the windows.
    LockGuard windows(gDCMutex);
    const Turn turn;
    WndProc(nullptr, message.code, message.wParam, message.lParam);
  }
}

// A pass that ends with a page that is still on its way (0, 4) is followed by the draw code that completes
// it.
void FinishPass(const KMMsg& last) {
  if (last.code == 0) WndDrawProc(nullptr, 2, last.wParam, last.lParam);
  if (last.code == 4) WndDrawProc(nullptr, 6, last.wParam, last.lParam);
}

void RunDrawing(Worker& self) {
  nPauseDrawThread = 1;
  // On Linux the 0 stands for the calling thread, so only the drawing gets this highest priority.
  setpriority(PRIO_PROCESS, 0, -20);
  while (!self.Stopping()) {
    KM_GetDrawLock();
    if (self.Stopping()) break;
    nPauseDrawThread = 1;
    KMMsg last = {};
    // -1 matches neither code in FinishPass, so a pass without messages adds no draw code.
    last.code = -1;
    DrawingLock drawing;
    const Turn turn;
    // Set before the first message is taken. Otherwise WaitForRest could find an empty queue and
    // no pass while that message is still being drawn.
    passRuns = true;
    while (KM_GetDrawMessage(&last)) WndDrawProc(nullptr, last.code, last.wParam, last.lParam);
    FinishPass(last);
    nPauseDrawThread = 0;
    passRuns = false;
  }
}

// The question comes last, so all that came before it has been handled when it is answered.
int32_t WaitForRest(int32_t milliseconds) {
  // Shared with the question, which may still be waiting in the queue when the time is up and this
  // function has returned.
  const auto rests = std::make_shared<std::atomic<bool>>(false);
  for (const int64_t end = MonotonicMs() + milliseconds; !*rests && MonotonicMs() < end; SleepMs(5)) {
    if (gbKTVError != 0) return 1;
    // A count above 1 means that the queued question still holds its copy, so there is at most one
    // at a time.
    if (rests.use_count() > 1) continue;  // the last question still waits
    CallOnMessageThread([rests] { *rests = !KM_HasDrawMessage() && !passRuns; }, 0, KM_SendPatientMessage);
  }
  return *rests;
}

// ---- The venue

void ConnectThread() {
  if (ConnectServerS() != 0) return;  // the program ends
  LoadWebSettings();
  LoadWelcomPic();
  SerialPanelInit();
  if (gnRevelnst && !StartJob("effect processor", ReverbCtrlThread))
    KRDebugFunction(kSource, __LINE__, "no thread for the effect processor");
  // LoadingConfig brings the skin, which draws with ghDisplay, so its maker has to be finished
  // here.
  displayMaker.Stop();
  // An error number that the loading has set itself is kept.
  if (!LoadingConfig()) {
    // The windows are not whole: no message may reach them.
    if (gbKTVError == 0) gbKTVError = 1;
    return;
  }
  AllQuestionsAreAsked();
  GetPicData();
  ShowVGAPic();
  gbIsRevCallBackMsg = 1;
  if (nFireAlarm) KM_SendNotifyMessage(nullptr, WM_FIREALARM, 0, 0);  // it came while the skins were loaded
  if (bShowCursor == 1) ShowCursor(1);
  if (gBoxType == kMainBox) CreateMainBoxListenThread();
}

// ---- The touch panel

void ReadTouchPanel() {
  constexpr int kSettleMs = 1000;
  const int64_t start = MonotonicMs();
  bool armed = false;
  int before = 0;
  int pen = 0;  // some reports don't tell: it is as it was
  while (!BoxIsStopping()) {
    int x = 0, y = 0;
    bool read = TPRead(&pen, &x, &y) != 0;
    if (!armed) {
      // Reports of the first second are read and dropped.
      armed = MonotonicMs() - start > kSettleMs;
    } else if (read) {
      TPCorrect(x, y, &x, &y);
      // Pen values 1, 1, 0 give down, move, up. Only down and up change the remembered pen, so a
      // move never counts as a new touch.
      int code = pen == 0 ? MSG_LBUTTONUP : pen == 1 && before == 0 ? MSG_LBUTTONDOWN : MSG_MOUSEMOVE;
      if (code != MSG_MOUSEMOVE) before = pen;
      if (gnIsChangeSkin == 0) KM_SendNotifyMessage(nullptr, code, GetTickCount(), PenPosition(x, y));
    }
    // An open panel is asked again after 20 ms. One that is still closed will stay so, as the
    // loading is over, and the thread sleeps until StopBox.
    if (!read) WaitForEnd(TPIsOpen() ? 20 : -1);  // only the loading opens it
  }
}

// Two fingers that move up or down together. On the panel's own thread.
void StepVolume(int direction) {
  constexpr int kLouder = 4, kSofter = 5;  // lights
  const bool louder = direction > 0;
  // A client box changes nothing itself but sends the step on, with 1 for louder. The main box
  // steps the volume of the video or of the broadcast, whichever is on, and sends the light only
  // for the broadcast.
  if (gBoxType != kMainBox) {
    STBSendInfo(13, louder);
  } else if (KRGetCurrentPingDao() == 0) {
    louder ? KR_VideoIncreaseVolume(1) : KR_VideoDecreaseVolume(1);
  } else {
    louder ? KR_BroadcastIncreaseVolume() : KR_BroadcastDecreaseVolume();
    SendLight(louder ? kLouder : kSofter);
  }
}

TouchScene SceneOfGuest() {
  // Asked from top to bottom: a pop-up goes before the pads, and the pads before the page.
  if (gTopMenuID)
    return gTopMenuID == MODULE_TOPMENU_SELECTED ? TouchScene::kSelectedSongs : TouchScene::kOtherPopUp;
  if (MusicMakerShowsPads()) return TouchScene::kPads;
  return gCurrentViewID ? TouchScene::kPage : TouchScene::kNone;
}

void FillInputSlots() {
  gInputSlots.windowProc = [](int code, intptr_t w, intptr_t l) { WndProc(nullptr, code, w, l); };
  gInputSlots.light = set_leds;
  gInputSlots.activity = [] { Update_gdwTCount(); };
  gInputSlots.scene = SceneOfGuest;
  gInputSlots.volumeStep = StepVolume;
}

void ReadStartSettings() {
  // Has to precede the first log line, as it reads the setting of the debug log.
  ReadFirstSettings();
  KRDebugFunction(kSource, __LINE__, "start");
  SP_System_EnablePowerKey();
  ReadDeviceSettings();
}

bool StartWindows() {
  KRHDC_InitCriticalDrawString();
  if (!KM_Init()) return false;
  displayMaker.Start("3-D display", MakeDisplay);
  FindVideoInput();
  MakeContexts();
  return true;
}

void StartPlayer() {
  // Fixes gInitVol before the player is initialised.
  ReadVolumeSettings();
  KR_VideoInit();
  ReadCardSettings();
  LoadMouseCursor();
  KRSocketInit();
}

}  // namespace

// Runs before any message or draw thread exists, so the slots can be filled without a lock.
void FillSlots() {
  FillInputSlots();
  SetUpFrames();
  ConnectOsdToPlayer();
  ConnectEngine();
  gOverlaySlots.skinFile = GetSkinFileFromDB;
  ConnectCamera();
  ConnectDevicePages();
  ConnectDrinks();
  ConnectLevelGame();
  ConnectMusicMaker();
  ConnectStarSlap();
  ConnectUsers();
  ConnectMedley();
  ConnectRecordings();
}

// May be called from a signal handler, since write is allowed there. The result can be ignored:
// the write fails only when the counter is full, and then the descriptor is readable anyway.
void StopBox() {
  uint64_t one = 1;
  (void)!write(endOfProgram, &one, sizeof one);
}
bool BoxIsStopping() { return WaitForEnd(0); }

int64_t Update_gdwTCount() {
  gdwTCount = int(MonotonicMs() / 1000);
  return gdwTCount;
}

void MessageHInit() {
  messageThread.Start("messages", RunMessages);
  drawThread.Start("drawing", RunDrawing);
  Plat_SetWaitForRest(WaitForRest);
  // Moves the last activity back: 500 less 30 seconds is 470, as if nobody had touched the box for
  // 30 seconds longer.
  Plat_SetPass([](int32_t seconds) { gdwTCount -= seconds; });
}

void StopMessageThreads() {
  Plat_SetWaitForRest(nullptr);
  Plat_SetPass(nullptr);
  // Both are asked before the two empty messages wake them. A thread woken earlier could miss the
  // request and wait again.
  messageThread.AskToStop();
  drawThread.AskToStop();
  KM_SendNotifyMessage(nullptr, 0, 0, 0);
  KM_SendDrawNotifyMessage(nullptr, -1, 0, 0);
  messageThread.Stop();
  drawThread.Stop();
}

int RunBox() {
  // Writing to a connection that the other side has closed then returns an error instead of ending
  // the program.
  signal(SIGPIPE, SIG_IGN);
  ReadStartSettings();
  FillSlots();
  if (!StartWindows()) return 1;
  StartPlayer();
  // Without an own IP the program ends with 0, and with 1 when the windows fail.
  if (!GetOwnIP()) return 0;

  KRKtvInitial();
  KRKtvSetCallback(KRKTVCallback, nullptr);
  KRKtvSetCommandCallback(KRKTVCommandCallback, nullptr);
  gAwaitDatabase = AwaitDatabaseAtStart;
  // Runs on this thread in spite of its name. Messages sent meanwhile wait until MessageHInit
  // starts their reader.
  ConnectThread();
  gAwaitDatabase = nullptr;
  KM_MpegDecoderSetAudioOutput(0);

  MessageHInit();
  gBoxType == kClientBox ? AskForRoomState() : TellFirstState();
  CheckRoomStateChanged();
  // Returns only after StopBox.
  ReadTouchPanel();
  StopMessageThreads();
  return 0;
}

}  // namespace ktv
