#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/lock.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/query.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/records.h"
#include "ktv/score_state.h"
#include "osd/singing/record_upload.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/screen.h"
#include "ui/services/recordings/pages.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/refresh.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

// Bases of the row buttons. These count from 1 while recordings count from 0, so on the first
// screen kStop + 7 belongs to recording 6.
constexpr uint32_t kDelete = 0x63002000, kListen = 0x63006000, kStop = 0x63007000, kShare = 0x63008000, kBack = 0x63011000,
                   kForward = 0x63012000, kOff = 0x63014000, kOn = 0x63016000;

// Fields that aren't given stay zero.
RecordingRecord Recording(const char* file, const char* url = "10031") {
  RecordingRecord recording = {};
  gbk::Copy(recording.szFileName, file);
  gbk::Copy(recording.szVideoURL, url);
  return recording;
}

}  // namespace

class RecordingsPage : public Panel {
 protected:
  RecordingsPage() {
    LoadPictures();
    InitNormalPageObject();
    strcpy(gszRecordSvrIP, "10.10.1.1");
    // The handlers are connected and the button file is read once; later tests get the same list
    // back.
    static const std::shared_ptr<HotspotList> buttons = [] {
      ConnectRecordings();
      MyKSongViewHstLoad();
      return gClientView[CLIENTVIEW_MYKSONG].pHotspot;
    }();
    gClientView[CLIENTVIEW_MYKSONG].pHotspot = buttons;
    EndPiece(PieceEnd::kByGuest);
    gnEffectState = 3;  // it doesn't glide in
    SwitchView(CLIENTVIEW_MYKSONG);
  }
  // Playback, server address and automatic recording are globals that would otherwise reach the
  // next test.
  ~RecordingsPage() override {
    EndPiece(PieceEnd::kByGuest);
    gszRecordSvrIP[0] = 0;
    gnIsAutoRecord = 0;
  }
  WindowRecord& Page() { return *gpCurClientView; }
  bool IsLive(uint32_t command) { return Page().Find(command)->wFlags & kLive; }
  // Counts from 0 over the whole list, whatever the page shows. The recording must exist, as the
  // place isn't checked.
  std::string FileOf(int record) {
    return std::string(gbk::Field(Page().Records<RecordingRecord>()[size_t(record)].szFileName));
  }
};

TEST_F(RecordingsPage, TurnsToItsLastTwoColumnsAndBack) {
  ASSERT_EQ(Page().lDBTotal, 13);
  // Thirteen recordings in columns of five fill three columns, and two are shown, so the page can
  // begin only at column 0 or 1. The second turn therefore stays at 1, where button 8 is recording
  // 5 + 8 = 13.
  for (int first : {1, 1}) {
    Page().HandleLBtnUp(kForward);
    EXPECT_EQ(Page().lCurData, first);
  }
  EXPECT_TRUE(IsLive(kListen + 8));   // record 13
  EXPECT_FALSE(IsLive(kListen + 9));  // none
  Page().HandleLBtnUp(kBack);
  EXPECT_EQ(Page().lCurData, 0);
  Drag(900, 300, 200, 300);
  DrawAll();
  EXPECT_EQ(Page().lCurData, 1);
}

TEST_F(RecordingsPage, TheRecordingThatPlaysCanBeStopped) {
  BeginPlayback({}, {Listening::kRecording, 6});
  Page().Draw();
  EXPECT_TRUE(IsLive(kStop + 7));
  EXPECT_FALSE(IsLive(kListen + 7));
  EXPECT_TRUE(IsLive(kListen + 6));
  // A work with the same number is another thing: kind and number must both match for the stop
  // button to show.
  BeginPlayback({}, {Listening::kWork, 6});
  Page().Draw();
  EXPECT_FALSE(IsLive(kStop + 7));
}

TEST_F(RecordingsPage, ThePlayingMarkStaysWithItsRecording) {
  const std::string playing = FileOf(6), next = FileOf(3);
  BeginPlayback({}, {Listening::kRecording, 6});
  // Button 3 deletes recording 2, ahead of the playing one, whose number must drop from 6 to 5.
  // Button 8 then deletes recording 7, behind it, and the number stays. Button 6 deletes recording
  // 5, the playing one itself, which leaves nothing playing.
  Page().HandleLBtnUp(kDelete + 3);
  EXPECT_EQ(Page().lDBTotal, 12);
  EXPECT_EQ(FileOf(2), next);
  EXPECT_EQ(FileOf(GuestsListenTo().number), playing);
  Page().HandleLBtnUp(kDelete + 8);
  EXPECT_EQ(FileOf(GuestsListenTo().number), playing);
  Page().HandleLBtnUp(kDelete + 6);
  EXPECT_EQ(GuestsListenTo(), Listening{});
  gStandInVenue.reset();  // the next test finds all recordings
}

// The list comes when the venue has answered; nobody holds the windows until then.
TEST_F(RecordingsPage, ARecordingThatEndsLetsTheGuestGoOn) {
  const std::string next = FileOf(1);
  // The recording is deleted at the venue, past the page, which learns of it only by loading its
  // list again.
  QueryStatus(Ask::kVenue, CommandText("DeleteRecordWithSongname SongName:%s STB_IP:%s\r\n\r\n",
                                       FileOf(0).c_str(), m_szMyIP));
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_MYSONGKLIB_DRAWANDSHOW3, 0, 0);
  DrawAll();
  EXPECT_EQ(Page().lDBTotal, 13) << "the draw thread has waited for the venue";
  // The new list comes as a function to run in the message loop, whose part this loop plays. It
  // ends once the count changes, or after 30 seconds; messages of other kinds are thrown away.
  for (const int64_t end = MonotonicMs() + 30'000; Page().lDBTotal == 13 && MonotonicMs() < end; SleepMs(5)) {
    for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
      // The message carries an object on the heap. The unique_ptr takes it over and frees it after
      // the call, so it must run just once.
      if (message.code == kMsgCall)
        std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(message.wParam))->function();
    }
  }
  EXPECT_EQ(Page().lDBTotal, 12);
  EXPECT_EQ(FileOf(0), next);
  gStandInVenue.reset();  // the next test finds all recordings
}

TEST_F(RecordingsPage, APaymentStaysOpenAtARecordingCommand) {
  // Static, because the lambdas below capture nothing and still have to read it.
  static uint8_t against;
  gTopMenu[kDrinkQrPayMenu].on.Create = [](WindowRecord& menu) {
    SetUpPopUp(menu, {.place = {}, .staysAgainst = [](const WindowRecord&) { return against; }});
  };
  // A pop-up that stays against anything survives the announcement; one that stays only against a
  // tap outside is closed by it.
  for (uint8_t intruders : {kAnything, kTapOutside}) {
    against = intruders;
    OpenTopMenu(kDrinkQrPayMenu);
    Announce(kRecordingsChanged);
    EXPECT_EQ(gpCurTopMenu != nullptr, intruders == kAnything);
  }
}

// A song that begins draws the page again. Another list has other recordings in its rows.
TEST_F(RecordingsPage, ATapOutlastsADrawingButNotTheList) {
  gTopMenu[kMusicShareMenu].on.Create = [](WindowRecord& menu) { SetUpPopUp(menu, {.place = {}}); };
  const KRRect& share = Page().Find(kShare + 1)->rcHotspot;
  // The button's place is relative to its page, so the page's own corner is added; 5 pixels more
  // lie inside the button.
  const int x = Page().rcWindow.left + share.left + 5, y = Page().rcWindow.top + share.top + 5;
  for (bool isReloaded : {false, true}) {
    Press(x, y);
    if (isReloaded) Page().Initialize();
    Page().Draw();
    Release(x, y);
    EXPECT_EQ(gpCurTopMenu == nullptr, isReloaded);
    CloseTopMenu();
  }
}

TEST_F(RecordingsPage, ARecordingOnItsWayCountsAsUploaded) {
  constexpr uint32_t kMark = 0x63009001;
  const int before = giUseInternetVersion.exchange(1);
  if (!Page().Find(kMark)) AddButton(Page(), kMark, {560, 54, 580, 74});
  // The recording itself isn't marked as uploaded, so the live mark below can come only from the
  // list of uploads.
  ASSERT_NE(Page().Records<RecordingRecord>()[0].uploaded, 1);
  std::list<UploadRecord> other(1);
  other.front().fileName = FileOf(0);
  // Swapping twice gives the global list its own entries back.
  const auto exchange = [&other] {
    LockGuard held(gOperate_UpLoadSongList_Mutex);  // the columns ahead are painted meanwhile
    gUpLoadSongList.swap(other);
  };
  exchange();
  Page().Draw();
  EXPECT_TRUE(IsLive(kMark));
  exchange();
  Page().Draw();
  EXPECT_FALSE(IsLive(kMark));
  giUseInternetVersion = before;
}

TEST_F(RecordingsPage, TheSwitchFollowsTheRecording) {
  struct {
    const char* server;
    int automatic, records;
    bool on, off;
  } const cases[] = {{"10.10.1.1", 0, 0, true, false},
                     {"10.10.1.1", 0, 1, false, true},
                     {"10.10.1.1", 1, 0, false, false},
                     {"", 0, 0, true, false}};
  for (const auto& c : cases) {
    strcpy(gszRecordSvrIP, c.server);
    gnIsAutoRecord = c.automatic;
    // A row without a recording must end the one that the row before it began.
    c.records ? void(AskToRecord()) : EndPiece(PieceEnd::kRefused);
    Page().Draw();
    EXPECT_EQ(IsLive(kOn), c.on);
    EXPECT_EQ(IsLive(kOff), c.off);
  }
  // The last row has left the address empty: the button is still shown, but it can't be used.
  EXPECT_EQ(Page().Find(kOn)->wState, kDisabled) << "there is no server";
}

// ---- What phones and client boxes ask

TEST(Recordings, AreCalledByTheirSongs) {
  struct {
    const char *file, *song;
  } const cases[] = {{"12262000431_夜航的灯.wav", "夜航的灯"},
                     {"1226夜航的灯.wav", "夜航的灯"},
                     {"1226.wav", ""},
                     {"12", ""},
                     {"", ""}};
  // The title begins after the underscore, or after the leading digits if there is none, and ends
  // before the extension. The piece keeps the whole file name, by which the recording is found.
  for (const auto& c : cases) {
    const Piece piece = PieceOf(Recording(c.file));
    EXPECT_EQ(piece.title.text, c.song);
    EXPECT_EQ(piece.file, c.file);
  }
}

TEST(Recordings, ARequestNamesTheRecording) {
  RecordingRecord recording = Recording("12262000431_夜航的灯.wav");
  recording.DBVolume = 40;
  recording.btLanguage = 16;
  AskForPlayback(recording, 4);
  // The text is on the heap and belongs to the caller; HeapBlock frees it. A stopped recording has
  // no such text, as the last check shows.
  HeapBlock<char> text(RecordingJson(RECORD_PLAY_REQ));
  const Json json = Json::ParseGbk(text.get());
  EXPECT_EQ(json["RecordSongName"].Text(), "12262000431_夜航的灯.wav");
  EXPECT_EQ(json["szVideoURL"].Text(), "10031");
  EXPECT_EQ(json["iSelItemTemp"].Int(), 4);
  EXPECT_EQ(json["DBVolume"].Int(), 40);
  EXPECT_EQ(json["gRecordSongLangID"].Int(), 16);
  EXPECT_FALSE(RecordingJson(RECORD_STOPPED));
}

TEST(Recordings, BadRequestsPlayNothing) {
  // In turn: no text, no body, broken JSON, a negative place, a place without a file, and a number
  // of 23 digits that fits no integer.
  for (const char* text :
       {"", "Json:", "Json:{", "Json:{\"iSelItemTemp\":-1}", "Json:{\"iSelItemTemp\":3}",
        "Json:{\"iSelItemTemp\":3,\"RecordSongName\":\"x\",\"szVideoURL\":\"99999999999999999999999\"}"}) {
    EXPECT_EQ(MyKSongPlayBackPlay(text), 0) << text;
    EXPECT_EQ(GuestsListenTo(), Listening{});
  }
  EXPECT_EQ(MyKSongPlayBackPlay(nullptr), 0);
  const Listening third = {Listening::kRecording, 3};
  BeginPlayback({"what plays", 0}, third);
  // The place alone is enough here, since number 3 is what plays already. The next request names
  // another recording and is refused, and the title shows that the running piece was left alone.
  EXPECT_EQ(MyKSongPlayBackPlay("Json:{\"iSelItemTemp\":3}"), 1) << "it plays already";
  EXPECT_EQ(MyKSongPlayBackPlay(R"(Json:{"iSelItemTemp":4,"RecordSongName":"1226another.wav"})"), 0);
  EXPECT_EQ(GuestsListenTo(), third) << "a refusal changes nothing";
  EXPECT_EQ(CurrentPiece().title.text, "what plays");
  EndPiece(PieceEnd::kByGuest);
  EXPECT_EQ(MyKSongPlayBackStop(1), 1) << "nothing plays";
}

TEST(Recordings, AreNotMadeBesideOtherThings) {
  const char* why = nullptr;
  SayWhatOpens(SONGPLAY_MOVIE);
  EXPECT_TRUE(MayNotRecord(why, true));
  EXPECT_STREQ(why, "正在播放电影,不可以\t使用录音");
  EXPECT_EQ(MyKSongStart(), 0);
  SayWhatOpens(VIDEO_NONE);
  BeginPlayback({}, {});
  EXPECT_TRUE(MayNotRecord(why, false));
  EXPECT_STREQ(why, "回放时不能录音!");
  EndPiece(PieceEnd::kByGuest);
  AskToRecord();
  // Asking for what is already so counts as success: starting while a recording runs, and stopping
  // when there is none.
  EXPECT_EQ(MyKSongStart(), 1) << "one runs";
  EndPiece(PieceEnd::kRefused);
  EXPECT_EQ(MyKSongStop(), 1) << "none runs";
}

}  // namespace ktv::tests
