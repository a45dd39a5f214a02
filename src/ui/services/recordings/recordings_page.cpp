// The recordings page: what has been sung and recorded in this room. Guests listen to a recording, share or
// delete it, and switch recording on and off. While a talent show is on, its own look takes the page's place.

#include <string>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "osd/singing/record_upload.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/bars/record_control.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/row_page.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/playing.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/errand.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewMyKSong";
constexpr int kRowHeight = 84, kTop = 110, kHintSlot = 264, kPageButtonsSlot = 155;
constexpr KRRect kHintPlace = {0, 530, 420, 610}, kPageButtonsPlace = {532, 540, 1280, 610};

enum Kind : uint32_t {
  kDelete = 0x02000,
  kListen = 0x06000,
  kStopListening = 0x07000,
  kShare = 0x08000,
  kUploaded = 0x09000,
  kPageBack = 0x11000,
  kPageForward = 0x12000,
  kBack = 0x13000,
  kRecordingOff = 0x14000,
  kRecordingOn = 0x16000,
  kHome = 0x19000,
};

using RecordingList = const std::vector<RecordingRecord>;
SharedList<RecordingList> shown;
Errand reloading;
PicturePtr showBackground;  // of the talent show

ColumnBand& Columns() {
  static ColumnBand band(
      "recordings",
      RowColumns({.rows = 5, .left = 40, .top = kTop, .width = 540, .height = 440, .pitch = 660}));
  return band;
}

bool IsMainBox() { return gBoxType == kMainBox; }
bool IsPlaying(int record) { return GuestsListenTo() == Listening{Listening::kRecording, record}; }

// ---- Buttons

ButtonLook LookOfSwitch(bool on) {
  const bool isThere = gszRecordSvrIP[0] ? on != IsRecording() : on;
  if (gnIsAutoRecord || !isThere) return kHidden;
  return {true, gszRecordSvrIP[0] && !KRGetBroadcastStatus() ? kNormal : kDisabled};
}

ButtonLook LookOf(uint32_t command, int record, int records) {
  switch (KindOf(command)) {
    case kDelete:
    case kShare:
      return kShown;
    case kListen:
      return ShownIf(!IsPlaying(record));
    case kStopListening:
      return ShownIf(IsPlaying(record));
    case kUploaded: {
      const auto list = shown.Get();
      if (!giUseInternetVersion || !list || size_t(record) >= list->size()) return kHidden;
      const RecordingRecord& recording = (*list)[size_t(record)];
      return ShownIf(recording.uploaded == 1 || WaitsForUpload(gbk::Field(recording.szFileName)));
    }
    case kPageBack:
    case kPageForward:
      return ShownIf(records > 0);
    case kBack:
    case kHome:
      return kShown;
    case kRecordingOff:
      return LookOfSwitch(false);
    case kRecordingOn:
      return LookOfSwitch(true);
  }
  return kHidden;
}

// ---- Drawing

void PaintRow(const RecordingRecord& recording, int record, HDC to, int row) {
  constexpr int kHead = 12, kExtension = 4, kLongest = 21, kRight = 288;
  const int font = (recording.btLanguage >> 4) * 3 + 2, size = font >= 3 && font <= 5 ? 23 : 20;
  std::string_view file = gbk::Field(recording.szFileName), name;
  if (file.size() > kHead + kExtension) name = file.substr(kHead, file.size() - kHead - kExtension);
  const std::string number = std::to_string(record + 1) + ".";
  const std::string padded = std::string(number.size() < 4 ? 4 - number.size() : 0, ' ') + number;
  const int y = 150 - kTop + row * kRowHeight, x = int(padded.size()) * size / 2;
  Canvas canvas(to);
  canvas.Write(0, y, padded, {0, size, 0xffd2d2d2}, kRight);
  const TextStyle style = {SongFont(recording.btLanguage, 2), size, 0xffd2d2d2};
  canvas.Write(x, y, canvas.Limited(name, style, kLongest), style, kRight + 24);
}

const char* Hint() {
  if (!gszRecordSvrIP[0]) return "请联系管理员配置录音服务器";
  if (gnIsAutoRecord || GetMusicRecordFlag() != 1) return "";
  return IsRecording() ? "亲您不想开启录音功能，可以关闭它" : "亲您还未开启录音功能，开启体验吧";
}

void DrawAround(WindowRecord& view) {
  Canvas(ghScrWithOutBGMemDC)
      .Write(view.rcWindow.left + 40, view.rcWindow.top + 479, Hint(), {1, 15, 0xff787878});
  UploadPart(kHintSlot, kHintPlace);
  UploadPart(kPageButtonsSlot, kPageButtonsPlace);
}

void PutAround(float shift, float opacity, float depth) {
  PutObject(kHintSlot, kHintPlace.left, kHintPlace.top, opacity, depth);
  PutObject(kPageButtonsSlot, kPageButtonsPlace.left + shift, kPageButtonsPlace.top, opacity, depth);
}

void PutLight(KRPoint at) {
  constexpr int kLightSlot = 146;
  PutStretched(kLightSlot, {at.x, at.y, 640, 70});
}

constexpr RowPage kPage = {.band = Columns,
                           .placeOf = PlaceAmongKinds<kDelete, kListen, kStopListening, kShare, kUploaded>,
                           .rowHeight = kRowHeight,
                           .lightAt = {0, 120},
                           .itemsTop = kTop,
                           .keepsPlace = true,  // a bin may lie under the finger
                           .putLight = PutLight,
                           .put = PutAround,
                           .look = LookOf,
                           .draw = DrawAround,
                           .flingMessage = DRAWMSG_MyKSongMOVE};

void RefreshPanels() {
  gBottomPanel.Initialize();
  RefreshPanel(gBottomPanel);
  RefreshPanel(gRightTopPanel);
}

// ---- Commands

void Count(const char* button) { SaveOperateButtonData(1, 1, 1, 0, button); }
void TellRoom(RecordCode code) { STBSendInfo(29, code); }

const RecordingRecord* Recording(const WindowRecord& view, int record) {
  const auto recordings = view.Records<RecordingRecord>();
  return record >= 0 && size_t(record) < recordings.size() ? &recordings[size_t(record)] : nullptr;
}

void Delete(WindowRecord& view, int record) {
  const RecordingRecord* recording = Recording(view, record);
  if (!recording) return;
  const std::string file(gbk::Field(recording->szFileName));
  const Status answer = QueryStatus(
      Ask::kVenue,
      CommandText("DeleteRecordWithSongname SongName:%s STB_IP:%s\r\n\r\n", file.c_str(), m_szMyIP));
  if (!answer.answered || answer.value)
    return KRDebugFunction(kSource, __LINE__, "GM_DELETERECORDWITHSONGNAME failed");
  KRDebugFunction(kSource, __LINE__, "GM_DELETERECORDWITHSONGNAME  suc");
  if (IsPlaying(record)) {
    EndPiece(PieceEnd::kByGuest);
    if (!IsMainBox()) TellRoom(RECORD_PLAYSTOP_NEXT_REQ);
    KRKtvNext();
  } else if (const Listening now = GuestsListenTo();
             now.what == Listening::kRecording && now.number > record) {
    NoteNewPlace(now.number - 1);
    if (IsMainBox()) TellRoom(RECORD_PLAY_STARTED);  // with its new place
  }
  view.Initialize();
  ShowRowsAgain(view);
  TellRoom(RECORD_LIST_CHANGED);
}

int Listen(WindowRecord& view, int record) {
  Count("A100000015");
  const RecordingRecord* recording = Recording(view, record);
  if (!recording || OnlineAdPlays()) return 1;
  if (IsRecording()) {
    KRSecondaryMessageBox("正在录音，不能试听!", kFailure);
    return 1;
  }
  if (!gszRecordSvrIP[0]) {
    KRDebugFunction(kSource, __LINE__, "no RecordSvrIP info error !!! ");
    return 0;
  }
  if (!recording->szVideoURL[0]) {
    RefreshPanels();
    return 1;
  }
  if (!EndPlayback()) return 1;
  if (!IsMainBox()) {
    AskForPlayback(*recording, record);
    return 1;
  }
  if (!PlayRecording(*recording, record)) {
    ShowRowsAgain(view);
    return 0;
  }
  ShowRowsAgain(view);
  TellRoom(RECORD_PLAY_STARTED);
  RefreshPanels();
  return 1;
}

void StopListening(WindowRecord& view) {
  if (!IsMainBox()) return TellRoom(RECORD_PLAYSTOP_NEXT_REQ);
  Count("A100000016");
  if (KRGetRecordIsInNextMedia()) return;
  EndPiece(PieceEnd::kByGuest);
  ShowRowsAgain(view);
  KRKtvNext();
  RefreshPanels();
}

void Share(const WindowRecord& view, int record) {
  const RecordingRecord* recording = Recording(view, record);
  if (!recording) return;
  gbk::Copy(gMyKsongMusicShareName, gbk::Field(recording->szFileName));
  gMyKsongMusicNameFontID = SongFont(recording->btLanguage, 2);
  OpenTopMenu(kMusicShareMenu);
}

void SwitchOn() {
  Count("A100000013");
  if (!IsMainBox()) return TellRoom(RECORD_START_REQ);
  const char* why = nullptr;
  if (MayNotRecord(why, true)) {
    if (why) KRMessageBox(why, kFailure);
    return;
  }
  if (StartSongRecording()) RefreshPanels();
}

void SwitchOff(WindowRecord& view) {
  Count("A100000014");
  if (!IsMainBox()) return TellRoom(RECORD_STOP_REQ);
  StopSongRecording();
  RefreshPanel(gBottomPanel);
  ShowRowsAgain(view);
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "MyKSongViewHandleLBtnUp dwID = =x%x\n", command);
  const int record = RecordOf(kPage, command);
  switch (KindOf(command)) {
    case kDelete:
      Delete(view, record);
      break;
    case kListen:
      return Listen(view, record);
    case kStopListening:
      StopListening(view);
      break;
    case kShare:
      Share(view, record);
      break;
    case kPageBack:
      TurnRowPages(kPage, view, -1);
      break;
    case kPageForward:
      TurnRowPages(kPage, view, 1);
      break;
    case kBack:
      SwitchView(kMainView, {.mode = 0, .data = 1, .effect = 6});
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kRecordingOff:
      SwitchOff(view);
      break;
    case kRecordingOn:
      SwitchOn();
      break;
  }
  return 1;
}

// ---- The page's life

void Fill(WindowRecord& view, Answer<RecordingRecord> recordings) {
  view.Take(std::move(recordings));
  const auto records = view.Records<RecordingRecord>();
  auto list = std::make_shared<RecordingList>(records.begin(), records.end());
  shown.Set(list);
  StartRows<kPage>(
      view, [list](HDC to, int row, int record) { PaintRow((*list)[size_t(record)], record, to, row); });
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  KRDebugFunction(kSource, __LINE__, "MyKSongViewInitializ e\n");
  reloading.Drop();  // its list would be older
  view.pData.reset();
  Fill(view, AskRecordings());
  return 1;
}

void Destroy(WindowRecord& view) {
  KRDebugFunction(kSource, __LINE__, "MyKSongViewDestroy");
  reloading.Drop();
  EndRows<kPage>(view);
  DropPictureSlot(kHintSlot);
  RestoreBackground();
}

void LayOwnBackground() {
  SaveBackground();
  if (showBackground && GetMusicRecordFlag() == 0)
    KRFillBoxWithPng(ghScrMemBackgroundDC, 0, 0, showBackground->mWidth, showBackground->mHeight,
                     showBackground.get());
  else
    KRBitBlt(ghScrMemBackgroundDC, 0, 0, kPanelWidth, kPanelHeight, ghClientBlurDC, 0, 0);
  BackgroundChanged();
}

// ---- The look

std::string AddressOf(const std::string& path) { return "http://" + gKtvsvrip.Get() + "/" + path; }

bool ParseShowSkin(WindowRecord& view) {
  const auto show = TalentShow();
  if (GetMusicRecordFlag() != 0 || !show) return false;
  char* bytes = nullptr;
  int32_t size = 0;
  const std::string address = AddressOf(show->recordingsHotspots);
  const bool fetched = GetFileFromApache(&bytes, address.c_str(), &size) > 0;
  HeapBlock<char> file(bytes);
  if (!fetched) return false;
  DebugLog(kSource, __LINE__, "load %s nSize = %d\n", address.c_str(), size);
  if (!ParsePngHotspotFromHst(file.get(), size, view, 1))
    KRDebugFunction(kSource, __LINE__, "MyKSong.hst parse FAILED...CLIENTVIEW_MYKSONG");
  return true;
}

}  // namespace

void ConnectRecordings() { gRoomSlots.recordingJson = RecordingJson; }

int MyKSongViewHstLoad() {
  WindowRecord& view = gClientView[CLIENTVIEW_MYKSONG];
  if (ParseShowSkin(view)) return 1;
  SetMusicRecordFlag(1);
  if (!LoadHotspots("MyKSong.hst", view, 0))
    KRDebugFunction(kSource, __LINE__, "Download ClientView Skin Error MyKSong.hst");
  return 1;
}

int MyKSongViewBGLoad() {
  showBackground.reset();
  const auto show = TalentShow();
  if (GetMusicRecordFlag() != 0 || !show) return 1;
  const std::string address = AddressOf(show->recordingsBackground);
  showBackground.reset(KRImageCreate());
  if (GetPicFromApache(showBackground.get(), address.c_str())) return 1;
  DebugLog(kSource, __LINE__, "Get %s ERROR", address.c_str());
  showBackground.reset();
  return 0;
}

// After a recording command what lies over the page has nothing to say any more, but for a payment.
static void FollowRecording(WindowRecord& view, uint32_t changes) {
  FollowPlayback(view, changes);
  if (!(changes & (kRecordingChanged | kRecordingsChanged))) return;
  CloseSecondaryTopMenu();
  const bool keepsPopUp = ModuleOf(gpCurTopMenu) == kMessageBoxPopUp || StaysOpen(gpCurTopMenu, kMessage);
  if (!keepsPopUp) {
    gdwTCount = int(MonotonicMs() / 1000);
    CloseTopMenu();
  }
  if (changes & kRecordingsChanged) view.Initialize();
  view.Draw();
  if (!keepsPopUp && !PageIsHidden()) view.Show();
}

void MyKSongViewCreate(WindowRecord& view) {
  InstallRowPage<kPage>(view, {.Destroy = Destroy,
                               .Initialize = Initialize,
                               .HandleLBtnUp = HandleLBtnUp,
                               .Follow = FollowRecording,
                               .Counts = CountsAmong<0xff000, kPageBack, kPageForward>});
  gCurOperateKMasterID = 0;
  MakePictureSlot(kHintSlot, kHintPlace.right - kHintPlace.left, kHintPlace.bottom - kHintPlace.top);
  LayOwnBackground();
}

// ---- Draw messages

namespace {

bool IsOpen() { return gCurrentViewID == kRecordingsPage; }

}  // namespace

void ShowUploadProgress(intptr_t, intptr_t) {
  if (gpCurTopMenu || !IsOpen()) return;
  TryLockGuard windows(gDCMutex);
  if (!windows || !IsOpen()) return;
  gpCurClientView->Draw();
  if (!PageIsHidden()) gpCurClientView->Show();
}

void ShowUploadEnd(intptr_t, intptr_t result) {
  if (!IsOpen()) return;  // every song that begins sends this: nobody waits for the windows then
  BothLocks locks;
  if (!IsOpen()) return;
  gpCurClientView->Draw();
  ShowBelowPopUps(*gpCurClientView);
  if (result == -1 && !IsFullScreenVideo()) KRSecondaryMessageBox("网络繁忙或连接错误!请检查网络!", kFailure);
}

// A recording has ended. The windows stay free while the venue is asked for the list.
void ReloadRecordings(intptr_t, intptr_t) {
  const auto take = [](Answer<RecordingRecord> recordings) {
    WindowRecord& view = *gpCurClientView;
    StopDrawThread();
    Fill(view, std::move(recordings));
    view.Draw();
    ShowBelowPopUps(view);
  };
  CallOnMessageThread([take] { reloading.Start("recordings", AskRecordings, take); }, kRecordingsPage);
}

}  // namespace ktv
