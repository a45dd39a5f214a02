// The level challenge: its rules until the room has signed up; then the level's songs with their scores, and
// what the room can do with a level that it has passed or failed. The community's server is the judge.

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/camera_state.h"
#include "ktv/cloud/business.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/score_switch.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/drawing.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/services/activities/activities.h"
#include "ui/services/activities/activity.h"
#include "ui/services/activities/contest_song.h"
#include "ui/songs/fly_to_list.h"
#include "ui/songs/order_song.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/dotted_text.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/way_back.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewChuangGuan";
constexpr char kAlreadyClaimed[] = "您已领取过奖品了，试试其他活动吧~",
               kNotDone[] = "操作失败，请联系服务生~";
// Bounds the rows drawn and the song numbers that SongOfCommand accepts.
constexpr int kMostSongs = 3, kRowPitch = 70;

enum Command : uint32_t {
  kIntroductionLabel = 0x11301000,
  kSignUp = 0x11301001,
  kChallengeLabel = 0x11302000,
  kSongRow = 0x11302100,  // and the song's number, from 1
  kSongKey = 0x11302110,  // likewise; by itself the label of a level in progress
  kPassedLabel = 0x11302201,
  kClaim = 0x11302202,
  kNextLevel = 0x11302203,
  kSharePassed = 0x11302204,
  kFailedLabel = 0x11302301,
  kRestart = 0x11302302,
  kShareFailed = 0x11302303,
  kWonLabel = 0x11302401,
  kClaimLast = 0x11302402,
};

// kUnknown is the page's own value until the server has told the status. While it holds, the play
// page offers no songs, claims or restart, just its heading beside Back and Home.
enum LevelStatus : int32_t { kUnknown = -1, kFailed = 0, kPassed = 1, kInProgress = 2 };

// A nonzero `join` means that the room has signed up, a nonzero `award` that the level's prize has
// been claimed. Levels left are total - name: on level 3 of 5, two.
struct [[gnu::packed]] RelatedDetailRecord {
  int32_t cur, name, total;  // name: the level's number, from 1
  int32_t join, award, status;
  char awardname[128];
};
static_assert(sizeof(RelatedDetailRecord) == 152);

struct [[gnu::packed]] RelatedSongRecord {
  ContestSongRecord song;
  char realScore[32], baseScore[32];  // decimal; a negative score: not sung yet
};
static_assert(sizeof(RelatedSongRecord) == 152);

// Of these, `status` steers the page; the other two are just logged.
struct [[gnu::packed]] RelateStatusRecord {
  int32_t cur, name, status;
};
static_assert(sizeof(RelateStatusRecord) == 12);

struct [[gnu::packed]] RelateAwardRecord {
  int32_t unused;
  char name[42], id[10];
};
static_assert(sizeof(RelateAwardRecord) == 56);

// `reason` is read if `result` isn't 1, and passed on in HandOut's report.
struct [[gnu::packed]] PrizeSetReply {
  int32_t result;  // 1: done
  char reason[64];
};
static_assert(sizeof(PrizeSetReply) == 68);

// What the page knows, gathered by separate requests: one may fail while the others bring news, so
// the parts can differ in age. An empty `detail` means that none has arrived since the page was
// opened.
struct Challenge {
  std::optional<RelatedDetailRecord> detail;
  std::string rules;
  std::vector<RelatedSongRecord> songs;
  int status = kUnknown;
} challenge;

template <size_t size>
std::string TextOf(const char (&field)[size]) {
  // Makes a string of its own from the fixed-size field, so that c_str() gives the log and the
  // requests a terminated text.
  return std::string(gbk::Field(field));
}

// 0x11302102 splits into kSongRow and number 2 and gives song 1. The bare kSongKey has number 0
// and so gives -1, which sorts the label out without a case of its own.
int SongOfCommand(uint32_t command) {  // from 0; -1: another command
  const int number = int(command & 15);
  const uint32_t kind = command - uint32_t(number);
  return (kind == kSongRow || kind == kSongKey) && number <= kMostSongs ? number - 1 : -1;
}

// ---- Data

// The server spells the room's key in two ways.
template <typename Record>
Answer<Record> AskOfRoom(const char* request, const char* roomKey = "Roomip") {
  return Query<Record>(Ask::kInternet, CommandText("%s ActivityID:%d %s:%s\r\n\r\n", request,
                                                   int(gnActivityID), roomKey, m_szMyIP));
}

// False: no answer, and what is known stays.
bool AskDetail() {
  const auto answer = AskOfRoom<RelatedDetailRecord>("GetKTVRelatedActivityDetailInfo");
  if (answer.empty()) return false;
  const RelatedDetailRecord& detail = challenge.detail.emplace(answer[0]);
  DebugLog(kSource, __LINE__,
           "RelatedDitail cur:%d\n name:%d\n total:%d\n join:%d\n award:%d\n status:%d\n awardname:%s\n",
           detail.cur, detail.name, detail.total, detail.join, detail.award, detail.status,
           TextOf(detail.awardname).c_str());
  return true;
}

// Replaces the songs even if the answer is empty, unlike AskDetail, which keeps what is known. A
// caller that may still need the old ones has to save them first, as Restart does.
bool AskSongs(const char* request) {
  const auto answer = AskOfRoom<RelatedSongRecord>(request);
  challenge.songs.assign(answer.begin(), answer.end());
  for (int n = 0; const auto& [song, realScore, baseScore] : challenge.songs)
    DebugLog(kSource, __LINE__,
             "RelatedSong[%d]\n id:%d\n no:%s\n lan:%d\n name:%s\n realScore:%s\n baseScore:%s\n", n++,
             song.id, TextOf(song.serial).c_str(), song.language, TextOf(song.name).c_str(),
             TextOf(realScore).c_str(), TextOf(baseScore).c_str());
  return !answer.empty();
}

bool AskStatus() {
  const auto answer = AskOfRoom<RelateStatusRecord>("GetKtvRelatedActivityStatus");
  // Without an answer the old status stays, so a caller for whom it's out of date resets it
  // beforehand, as GoToNextLevel does.
  if (answer.empty()) return false;
  challenge.status = answer[0].status;
  DebugLog(kSource, __LINE__, "RelateStatus cur:%d\n name:%d\n status:%d\n", answer[0].cur, answer[0].name,
           answer[0].status);
  return true;
}

void ScoreFromNowOn() {
  gScoringRests = 0;
  // The exchange returns the old value, so the panel is redrawn just when scoring goes from off to
  // on, not at each reload. With gnUSBCameraEncoder set, the switch is left as it is.
  if (!gnUSBCameraEncoder && !gIsScoreThread.exchange(1)) gBottomPanel.Draw();  // it has a switch too
}

// Asks for the detail first, because `join` decides between the two pages; without it 0 is
// returned and page and data stay as they were. A room that has joined a running challenge gets
// songs and status, others the rules. dwModuleID records the choice, and IsThere and
// ChuangGuanViewDraw go by it.
int ChuangGuanViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (!AskDetail()) return 0;
  if (challenge.detail->join && gnActivityIsDoing == kActivityRunning) {
    AskSongs("GetKTVRelatedActivitySongInfo_New");
    ScoreFromNowOn();
    AskStatus();
    view.dwModuleID = kLevelInPlayPage;
  } else {
    challenge.rules = Joined(AskLevelRules());
    DebugLog(kSource, __LINE__, "Relatedescription:%s\n", challenge.rules.c_str());
    view.dwModuleID = kLevelPage;
  }
  PublishOpenWindows();
  return 1;
}

// ---- Drawing

bool IsThereInChallenge(uint32_t command) {
  const int songs = int(challenge.songs.size()), status = challenge.status;
  // Without a detail this is -1, which is neither above 0 nor equal to it, so both the buttons of
  // a passed level and those of the last one stay hidden.
  const int levelsLeft = challenge.detail ? challenge.detail->total - challenge.detail->name : -1;
  switch (command) {
    case kChallengeLabel:
      return true;
    case kSongKey:
      return status == kInProgress && songs > 0;
    case kPassedLabel:
    case kClaim:
    case kNextLevel:
      return status == kPassed && levelsLeft > 0;
    // Doesn't look at the levels left, so sharing is offered after the last level too.
    case kSharePassed:
      return status == kPassed && songs > 0;
    case kFailedLabel:
    case kRestart:
    case kShareFailed:
      return status == kFailed && songs > 0;
    case kWonLabel:
    case kClaimLast:
      return status == kPassed && levelsLeft == 0;
  }
  // The song buttons have no case above; a row or key is there if its number is within the songs
  // received: with two songs, the third is hidden.
  const int song = SongOfCommand(command);
  return status == kInProgress && song >= 0 && song < songs;
}

// Back and Home belong to both pages and are matched by group. Signing up also needs a detail, a
// running activity and a room that takes orders.
bool IsThere(const WindowRecord& view, uint32_t command) {
  const uint32_t group = command & 0xf000;
  if (group == (kBackCommand & 0xf000) || group == (kHomeCommand & 0xf000)) return true;
  if (view.dwModuleID == kLevelInPlayPage) return IsThereInChallenge(command);
  if (command == kIntroductionLabel) return true;
  return group == (kSignUp & 0xf000) && challenge.detail && gnActivityIsDoing == kActivityRunning &&
         gRoom.TakesOrders();
}

// These are drawn as kDisabled while they're there. Were one pressed all the same, SongOfCommand
// would give -1 and SingNext would ignore it.
bool IsLabel(uint32_t command) {
  constexpr uint32_t kLabels[] = {kIntroductionLabel, kChallengeLabel, kSongKey,
                                  kPassedLabel,       kFailedLabel,    kWonLabel};
  return std::ranges::count(kLabels, command) > 0;
}

void DrawRules(Canvas& canvas) {
  constexpr int kLines = 4, kLeft = 280, kTop = 260, kPitch = 37, kWidth = 760, kRoomOfDots = 39;
  constexpr TextStyle kStyle = {1, 18, 0xffdfdfdf};
  std::string_view rest = challenge.rules;
  // Three rows take as much as fits, at y 260, 297 and 334; what is left goes to the fourth at
  // 371, cut to 721 pixels so that the dots have room. Short rules leave the later rows empty.
  for (int n = 0; n < kLines - 1; ++n) {
    const std::string_view line = canvas.Fit(rest, kStyle, kWidth);
    canvas.Write(kLeft, kTop + n * kPitch, line, kStyle);
    rest.remove_prefix(line.size());
  }
  canvas.Write(kLeft, kTop + (kLines - 1) * kPitch,
               CutWithDots(canvas, rest, kStyle, kWidth - kRoomOfDots, "..."), kStyle);
}

void DrawLevelNumber(HDC to) {
  constexpr int kPicture = 44, kBands = 10;
  const KRImage* levels = gpApachePic[kPicture];
  if (!levels || !levels->mBitmap)
    return KRDebugFunction(kSource, __LINE__,
                           levels ? "Error: pImage->Bitmap == NULL" : "Error: pImage == NULL");
  const MemoryDC all(CreateCompatibleDCExFromImage(ghDC, levels));
  // The picture holds ten numbers one below another. Level 3 takes band 2, which starts two
  // heights down; levels outside 1 to 10 take the nearest band, and a missing detail takes the
  // first.
  const int band = challenge.detail ? std::clamp(int(challenge.detail->name), 1, kBands) - 1 : 0;
  const int width = levels->mWidth, height = levels->mHeight / kBands;
  if (all) LayPicture(to, {124, 170, width, height}, all.get(), {0, band * height, width, height});
}

void DrawPrize(Canvas& canvas) {
  constexpr size_t kLongest = 20, kKept = 14;
  std::string prize = challenge.detail ? TextOf(challenge.detail->awardname) : "--";
  // Counted in bytes: 14 kept and six dots come to 20 again, the longest name shown whole.
  if (prize.size() > kLongest) prize = std::string(gbk::Cut(prize, kKept)) + "......";
  canvas.Write(266, 189, CommandText("(本关奖品:%s)", prize.c_str()), {1, 18, 0xff30c9e6, true});
}

constexpr int kBaseScoreRight = 490, kRealScoreRight = 640;

// A negative score shows "--" and no verdict, as the song is still to be sung. Otherwise the two
// texts are compared as numbers: "85.5" against "80" passes, and so does an equal score.
void DrawSong(Canvas& canvas, int y, const RelatedSongRecord& record) {
  constexpr int kJapanese = 6, kNameWidth = 255, kResultLeft = 677;
  constexpr uint32_t kLight = 0xffd2d2d2;
  const ContestSongRecord& song = record.song;
  const TextStyle name{SongFont(song.mediaType, 1), song.language == kJapanese ? 24 : 18, kLight};
  const std::string base = TextOf(record.baseScore), real = TextOf(record.realScore);
  const double score = std::strtod(real.c_str(), nullptr);
  canvas.Write(40, y, CutWithDots(canvas, gbk::Field(song.name), name, kNameWidth, "......"), name);
  canvas.WriteRight(kBaseScoreRight, y, base, {1, 18, kLight});
  canvas.WriteRight(kRealScoreRight, y, score < 0 ? "--" : real, {1, 18, kLight});
  if (score < 0) return;
  const bool isEnough = score >= std::strtod(base.c_str(), nullptr);
  canvas.Write(kResultLeft, y, isEnough ? "合格" : "失败", {1, 18, isEnough ? 0xff30c9e8 : 0xffff0000});
}

void DrawChallenge(const WindowRecord& view, HDC to, Canvas& canvas) {
  constexpr int kHeadings = 287, kFirstRow = 350;
  constexpr TextStyle kHeading = {1, 22, 0xffffffff, true};
  DrawLevelNumber(to);
  DrawPrize(canvas);
  canvas.Write(40, kHeadings, "演唱曲目", kHeading);
  canvas.WriteRight(kBaseScoreRight, kHeadings, "合格分数", kHeading);
  canvas.WriteRight(kRealScoreRight, kHeadings, "获得分数", kHeading);
  // The server may send more songs than there are rows; three fill y 350, 420 and 490.
  for (int n = 0; n < std::min(int(challenge.songs.size()), kMostSongs); ++n)
    DrawSong(canvas, kFirstRow + n * kRowPitch, challenge.songs[size_t(n)]);
  ClearArea(to, {792, view.rcWindow.top + 216, 793, view.rcWindow.top + 426}, 0x19ffffff);
}

// Sets the buttons from the current data before anything is drawn. With kButtonsOnly it ends there
// and leaves the page's picture alone.
int ChuangGuanViewDraw(WindowRecord& view, int mode) {
  for (Hotspot& button : view.Hotspots())
    SetLiveIf(button, IsThere(view, button.dwID), IsLabel(button.dwID) ? kDisabled : kNormal);
  if (mode == kButtonsOnly) return 0;
  const HDC to = BeginFlatPage(view);
  Canvas canvas(to);
  view.dwModuleID == kLevelInPlayPage ? DrawChallenge(view, to, canvas) : DrawRules(canvas);
  return 1;
}

// ---- Commands

bool Reload(WindowRecord& view) {
  const bool isAnswered = view.Initialize();
  RefreshFlatPage(view);
  return isAnswered;
}

void SignUp(WindowRecord& view) {
  if (!gRoom.TakesOrders()) return KRMessageBox("报名失败，请联系服务生开台~", kFailure);
  // Both positive replies count: 1, the room has just joined, and 2, it had joined before.
  const bool isTaken = SubmitActivitySignUp().value > 0;
  if (isTaken) ScoreFromNowOn();
  Reload(view);
  // Checked after the reload: if the page now shows the level, the room is taking part whatever
  // the sign-up's reply was, and no failure is reported.
  if (!isTaken && view.dwModuleID != kLevelInPlayPage) KRMessageBox("报名失败", kFailure);
}

void SingNext(WindowRecord& view, int song) {
  constexpr int kLayerSlot = 301;
  // Also catches the -1 that SongOfCommand gives for commands other than songs.
  if (song < 0 || song >= int(challenge.songs.size())) return;
  view.IdlePro(0);  // the row flies out of the layer's 3-D picture
  // The rows start 70 apart, so songs 0, 1 and 2 fly from y 260, 330 and 400 of the layer.
  PaoWuYunDong3DWithSurfaceWH(kLayerSlot, 30, 260 + song * kRowPitch, 700, 38, view.Width(), view.Height());
  InsertSendSong(EntryOf(challenge.songs[size_t(song)].song));
  if (gIsScoreThread) SetOsdShowWord("亲，下一首即为闯关歌曲哦，请准备~", kCaptionPlaying, 1, 0);
  view.Draw();
  ShowQueueChanged(view);
}

void GoToNextLevel(WindowRecord& view) {
  const auto moved = AskOfRoom<int32_t>("AccessKTVRelatedActivityNext", "RoomIp");
  if (moved.empty() || moved[0] < 1) return KRMessageBox(kNotDone, kFailure);
  // Forgotten before the reload: if the new status can't be had, the old "passed" would otherwise
  // offer the next level again.
  challenge.status = kUnknown;
  // A successful reload means that the detail has been received, so it can be read here.
  if (Reload(view) && challenge.detail->award >= 1) KRMessageBox(kAlreadyClaimed, kNotice);
}

void Restart(WindowRecord& view) {
  // Saved because AskSongs overwrites the list even when the request fails.
  auto before = challenge.songs;
  bool isDone = AskSongs("RestartChallengeKTVRelatedActivity");
  if (isDone) {
    AskDetail();
    // The restart counts as done if the status arrives too; a missing detail alone isn't reported.
    isDone = AskStatus();
    view.Take(int32_t(challenge.songs.size()));
  } else {
    // Initialize gives up at its first request if the server is away, before it asks for songs, so
    // the restored ones survive it.
    challenge.songs = std::move(before);  // with the server away the button stays
    view.Initialize();
  }
  RefreshFlatPage(view);
  if (!isDone) KRMessageBox(kNotDone, kFailure);
}

// The service desk hears what to hand out, and the community whether the desk has taken it.
bool HandOut(const RelateAwardRecord& prize, int level) {
  // Taken once, since the same id goes to the service desk and into the report to the community,
  // which ties the two together.
  const std::string id = TextOf(prize.id);
  const auto reply = QueryOnce<PrizeSetReply>(
      Ask::kBusiness, CommandText("Score_Prizes_Set MachineIpAddress:%s RoomIpAddress:%s Prizes:%s "
                                  "Activity:闯关活动[%d]关 PrizesNum:%d AwardId:%s\r\n\r\n",
                                  m_szMyIP, m_szMyIP, TextOf(prize.name).c_str(), level, 1, id.c_str()));
  // Success needs exactly one reply with result 1. The report's reason is then empty; otherwise
  // it's the desk's own text, or a fixed one if no reply came.
  const bool hasReply = reply.size() == 1, isDone = hasReply && reply[0].result == 1;
  const std::string reason = isDone ? "" : hasReply ? TextOf(reply[0].reason) : "服务器异常";
  isDone ? KRMessageBox("您已选择领奖，闯关结束，已经通知服务台~", kNotice)
         : KRMessageBox("领奖失败，请联系服务生!", kFailure);
  const std::string report = CommandText("GotArardResult IP:%s cgotid:%s state:%d reason:%s", m_szMyIP,
                                         id.c_str(), isDone, reason.c_str());
  // The report goes out after success and failure alike. If it fails, that is logged and doesn't
  // change the result, which is the desk's answer.
  if (QueryStatus(Ask::kInternet, report).value != 0)
    KRDebugFunction(kSource, __LINE__, "GotArardResult error");
  return isDone;
}

// Claims in three steps: asks the community for the prize, reloads to see the claim recorded in
// `award`, and just then tells the service desk. A prize already claimed ends it before any
// request.
void ClaimPrize(WindowRecord& view) {
  if (!challenge.detail) return;
  if (challenge.detail->award) return KRMessageBox(kAlreadyClaimed, kNotice);
  const auto prize = AskOfRoom<RelateAwardRecord>("GetKTVRelatedActivityPrize", "RoomIp");
  // Reload stands first in the condition, so the page is brought up to date even if no prize came.
  if (!Reload(view) || prize.empty() || challenge.detail->award < 1)
    return KRMessageBox("领奖失败，请联系服务生~", kFailure);
  if (!HandOut(prize[0], challenge.detail->name)) AskDetail();  // the prize may be free again
}

int ChuangGuanViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  switch (command) {
    case kSignUp:
      SignUp(view);
      break;
    case kNextLevel:
      GoToNextLevel(view);
      break;
    case kClaim:
    case kClaimLast:
      ClaimPrize(view);
      break;
    case kRestart:
      Restart(view);
      break;
    case kSharePassed:
    case kShareFailed:
      OpenTopMenu(kRelatedShareMenu, {.show = kShowAgain});
      break;
    case kBackCommand:
      BackToActivities();
      break;
    case kHomeCommand:
      LeaveForFirstPage();
      break;
    default:
      // Whatever has no case above is taken for a song; SingNext checks the number.
      SingNext(view, SongOfCommand(command));
  }
  return 1;
}

}  // namespace

void ChuangGuanViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {},
                {.Destroy = [](WindowRecord&) { challenge = {}; },
                 .Initialize = ChuangGuanViewInitialize,
                 .HandleLBtnUp = ChuangGuanViewHandleLBtnUp,
                 .Draw = ChuangGuanViewDraw});
}

// The server is asked on the message thread: the draw thread waits for nobody.
void RefreshLevelPage(intptr_t, intptr_t) {
  CallOnMessageThread([] {
    // Tested inside the call, because the guest may have left the page before the message thread
    // gets to it. The rules page isn't refreshed, as it shows no scores.
    if (ModuleOf(gpCurClientView) != kLevelInPlayPage) return;
    KRDebugFunction(kSource, __LINE__, "---------Reflush Start------------");
    // The result isn't needed: without an answer the data known so far is drawn again.
    gpCurClientView->Initialize();
    gpCurClientView->Draw();
    // A covered page is drawn but not shown, so it doesn't come up over what covers it.
    if (!PageIsCovered()) gpCurClientView->Show();
    KRDebugFunction(kSource, __LINE__, "---------Reflush End--------------");
  });
}

}  // namespace ktv
