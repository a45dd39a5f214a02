/*
 * Puts the lottery's questions to the cloud song server as lines of text and turns the fixed-width
 * records of the answers into strings and lists. The questions wait for their answer on the
 * calling thread; Errands::Run takes such calls to a worker and brings their results to the
 * message thread. A refusal is a code other than kAccepted: AskList turns it into an empty list,
 * while AskIssue hands it on for its caller to judge. An order needs the number of an issue asked
 * for before, as in KRInterFaceCheck.
 */
#include "ui/services/lottery/service.h"

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "widget/messages.h"

namespace ktv::lottery {

namespace {

struct LotteryIssueRecord {
  char unread[4], Code[10], Issue[16], Betime[24], EndTime[26];
};
struct LotteryDrawNumberRecord {
  char Code[10], Issue[16], DrawNumbers[280];
};
struct LotteryNoticeRecord {
  char Code[10], Notice[64];
};
struct LotteryBuyReply {
  char unread[8], Msg[64], Code[10], unreadToo[80], TwoCodeUrl[258];
};
// Char arrays need no padding, so a size is the sum of its fields, as 4 + 10 + 16 + 24 + 26 = 80.
// Changing one width shifts the fields after it.
static_assert(sizeof(LotteryIssueRecord) == 80 && sizeof(LotteryDrawNumberRecord) == 306 &&
              sizeof(LotteryNoticeRecord) == 74 && sizeof(LotteryBuyReply) == 420);

template <size_t N>
std::string TextOf(const char (&field)[N]) {
  return std::string(gbk::Field(field));
}

// The first record's code speaks for all.
template <typename Record>
Answer<Record> AskList(const std::string& request) {
  Answer<Record> answer = Query<Record>(Ask::kCloudSongs, request);
  if (!answer.empty() && gbk::Field(answer[0].Code) != kAccepted) return {};
  return answer;
}

}  // namespace

// 1, 2 and 3 give 208, 302 and 301. The range is checked before the table is indexed.
int GameCode(int number) {
  constexpr int kCodes[] = {208, 302, 301};
  return number >= kTimeLottery && number <= kTwoColourBall ? kCodes[number - kTimeLottery] : 0;
}

std::optional<Issue> AskIssue(int gameCode) {
  const auto answer = Query<LotteryIssueRecord>(
      Ask::kCloudSongs, CommandText("GetLotteryCurrentIsSue roomip:%s gamecode:%d", m_szMyIP, gameCode));
  if (answer.empty()) {
    KRDebugFunction(kSource, __LINE__, "UpdateCurrentIssueThread get issue error!");
    return {};
  }
  const LotteryIssueRecord& record = answer[0];
  // TextOf copies, so the issue outlives the answer. The code is not judged here: a refused issue
  // comes back as a value too.
  const Issue issue = {TextOf(record.Code), TextOf(record.Issue), TextOf(record.Betime),
                       TextOf(record.EndTime)};
  KRDebugFunction(kSource, __LINE__, "UpdateCurrentIssueThread get issue success!");
  DebugLog(kSource, __LINE__, "Interface Issue::%s, begin:%s, entime:%s, statue:%s", issue.number.c_str(),
           issue.begin.c_str(), issue.end.c_str(), issue.code.c_str());
  return issue;
}

std::vector<PastDraw> AskPastDraws(int gameCode, int most) {
  std::vector<PastDraw> draws;
  for (const auto& record : AskList<LotteryDrawNumberRecord>(CommandText(
           "GetLotteryDrawNumberList roomip:%s gamecode:%d p:1 size:%d", m_szMyIP, gameCode, most)))
    draws.push_back({TextOf(record.Issue), NumbersOf(gbk::Field(record.DrawNumbers))});
  // No answer, a refusal and a list without draws all end here alike.
  if (draws.empty())
    KRDebugFunction(kSource, __LINE__, "get history data faile");
  else
    DebugLog(kSource, __LINE__, "Current num:%d\n", int(draws.size()));
  return draws;
}

Notices AskNotices() {
  constexpr int kMost = 10;
  Notices notices;
  for (const auto& record :
       AskList<LotteryNoticeRecord>(CommandText("QueryLotterySystemNotice roomip:%s gamecode:%d total:%d",
                                                m_szMyIP, GameCode(kQuickThree), kMost)))
    notices.push_back(TextOf(record.Notice));
  return notices;
}

std::string AskAgreement() {
  const auto answer = Query<char>(Ask::kCloudSongs, CommandText("GetLotteryjxsscPropto ip:%s", m_szMyIP));
  const std::string text(answer.begin(), answer.end());
  // Without a NUL, find gives npos and the whole text stays; an empty answer gives an empty
  // string.
  return text.substr(0, text.find('\0'));
}

// Records of the cloud song server are asked of one server, and never twice.
std::optional<std::string> OrderTicket(int gameCode, const LotteryPlayData& bets) {
  if (gameCode == 0) {
    KRDebugFunction(kSource, __LINE__, "NCURLOTTERY is not current");
    return {};
  }
  const auto answer = Query<LotteryBuyReply>(
      Ask::kCloudSongs, CommandText("CpBuyLotteryjxssc ip:%s issue:%s gamecode:%d manner:%d chipinnum:%s "
                                    "multipt:%d ticketCount:%d totalamount:%d",
                                    m_szMyIP, bets.issue.c_str(), gameCode, bets.manner,
                                    bets.chipinnum().c_str(), bets.multipt, bets.ticketCount, bets.Yuan()));
  if (answer.empty()) return {};
  // A refusal is only logged. The address field is returned either way, so a value means answered,
  // not accepted.
  if (gbk::Field(answer[0].Code) != kAccepted) {
    DebugLog(kSource, __LINE__, "ERRORCODE:%s", TextOf(answer[0].Code).c_str());
    DebugLog(kSource, __LINE__, "Msg:%s", TextOf(answer[0].Msg).c_str());
  }
  return TextOf(answer[0].TwoCodeUrl);
}

void KRInterFaceCheck() {
  constexpr int kFewDraws = 20, kOneStar = 0, kTimes = 5;
  const int game = GameCode(kTimeLottery);
  KRGetLotteryTimeOffset();
  AskPastDraws(game, kFewDraws);
  const std::optional<Issue> issue = AskIssue(game);
  if (!issue || issue->code != kAccepted) return;
  LotteryPlayData bets = {.multipt = kTimes, .issue = issue->number};
  KRAlwaysColorPlayInterface(kOneStar, {Marks{1, 2, 3, 4}}, bets, Pick::kMarked);
  OrderTicket(game, bets);
}

DayAndTime LotteryHistoryGetDataAndTime(std::string_view text) {
  // In "2026-01-31 20:05:00" the dash is at 4 and the blank at 10, which leaves "01-31" between
  // them; the second colon of "20:05:00" is at 5, which cuts it to "20:05". A missing dash is
  // npos, beyond any blank, so such text gives two empty strings.
  const size_t dash = text.find('-'), blank = text.find(' ');
  if (blank == text.npos || dash > blank) return {};
  const std::string_view time = text.substr(blank + 1);
  return {std::string(text.substr(dash + 1, blank - dash - 1)),
          std::string(time.substr(0, time.find(':', time.find(':') + 1)))};
}

std::string LotteryHistoryGetFrontIssue(std::string_view numbers, size_t blanks) {
  std::string text;
  // Text without a slash gives an empty string, not the text itself.
  if (numbers.find('/') == numbers.npos) return text;
  for (char character : numbers) character == '/' ? text.append(blanks, ' ') : text.append(1, character);
  return text;
}

// The job holds only a weak pointer to life_. Drop puts a new token in its place, so runs begun
// earlier find theirs expired while later runs go on.
void Errands::Run(std::vector<Errand> inTurn) const {
  StartJob("lottery", [errands = std::move(inTurn), life = std::weak_ptr(life_)](Worker& self) {
    for (const Errand& errand : errands) {
      // errand() runs here on the worker, as the capture is made; only what it returned goes to
      // the message thread, where life is looked at again because the window may have gone in
      // between.
      CallOnMessageThread([life, deliver = errand()] {
        if (!life.expired()) deliver();
      });
      if (life.expired() || self.Stopping()) return;
    }
  });
}

}  // namespace ktv::lottery
