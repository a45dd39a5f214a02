// Whom each kind of question goes to, how often it is tried and what its result means.

#include "ktv/net/query.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/turn.h"
#include "ktv/net/query_core.h"
#include "ktv/net/servers.h"
#include "ktv/net/start_questions.h"

namespace ktv {

std::atomic<int> gnConnectInternet{0};

namespace {

constexpr char kLog[] = "ktv/songlist";
constexpr int kDatabasePort = 3233, kPicturePort = 3269, kUploadPort = 4000, kOldAdvertisementPort = 5555;
constexpr int kBusinessPort = 8899, kInternetPort = 11000, kServicePort = 11208, kCloudSongPort = 11210;
constexpr int kCloudDownloadPort = 21454;
constexpr int kBusinessSeconds = 10, kPaySeconds = 15;

// A few failures silence it for long: whom a turn has not asked again has not failed again.
void MarkCloudSong(const char* ip, int port, int valid) {
  if (!IsGivenUp(ServerName(ip, port))) UpdataQueryCloudKtvSongServer(ip, port, valid);
}

constexpr QueryRules kVenue = {.log = "", .mark = UpdataQueryServer};
constexpr QueryRules kVenueFiles = {.log = "", .mark = UpdataQueryServer, .whole = kLongFile};
constexpr QueryRules kNamed = {.log = ""};
constexpr QueryRules kRecordServer = {
    .log = "", .mark = UpdataQueryServer, .waitSeconds = 5, .marksOnlyBroken = true};
constexpr QueryRules kPictures = {.log = "GetDatabaseForMasterPicSQL "};
constexpr QueryRules kByAddress = {.log = "GetDatabaseByIP ", .mark = UpdataQueryServer};
constexpr QueryRules kUpload = {.log = "GetDatabaseSql_Upload ", .waitSeconds = 3};
constexpr QueryRules kCloudDownload = {
    .log = "GetDatabaseSql_CloudSong ", .mark = UpdataQueryCloudServer, .waitSeconds = 3};
// QueryRaw takes a result of -2 from this kind to mean that the services were not reached.
// slowResult and that comparison have to change together.
constexpr QueryRules kInternet = {.log = "",
                                  .mark = UpdataQueryKTVServiceServer,
                                  .waitSeconds = 5,
                                  .recordSeconds = 8,
                                  .slowResult = -2,
                                  .marksSlow = true,
                                  .brokenResult = 0};
constexpr QueryRules kCloudSongs = {
    .log = "GetDatabase_CloudKtvSong ", .mark = MarkCloudSong, .waitSeconds = 5};
constexpr QueryRules kService = {
    .log = "GetDatabase_KavimorService ", .mark = UpdataQueryKavimorServiceServer, .waitSeconds = 5};

// The slowResult of 0 matters to Retry, which goes on only after a negative result: a bill or
// payment that reached a slow server is not passed on to the next one.
constexpr QueryRules Business(int waitSeconds, bool sized) {
  return {.log = "new drink ",
          .mark = UpdataQueryKavimorBusinessesServer,
          .waitSeconds = waitSeconds,
          .form = sized ? ReplyForm::kSizedRecords : ReplyForm::kRecords,
          .stallMs = sized ? 3000 : -1,
          .recordSeconds = 15,
          .slowResult = 0};
}

// Works on its own copy, so a kind's text questions differ from its record questions in the reply
// form alone.
constexpr QueryRules Text(QueryRules rules) {
  rules.form = ReplyForm::kText;
  return rules;
}

// `text` is only a view: the request has to outlive every attempt made with it, as the local
// string in DatabaseAnswers does.
struct Question {
  std::string_view text;
  int recordSize;
  int most = 0;
  bool onlyReads = false;  // then it may be put again to a server that has hung up
};

using Selector = int (*)(std::string& ip);

// Asks the server that the selector of its table gives.
RawAnswer AskChosen(Selector select, const char* nobody, const QueryRules& rules, int port,
                    const Question& question, SharedAddress* remember = nullptr) {
  std::string ip;
  // An empty request yields result 0 before any server is chosen, and 0 also ends Retry.
  if (question.text.empty()) return {};
  if (!select(ip)) {
    DebugLog(kLog, __LINE__, "%s error\n", nobody);
    return {};
  }
  // Set before the question goes out, so the address is remembered even if the server then fails.
  if (remember) remember->Set(ip);
  const auto ask = [&](const QueryRules& how) {
    return AskServer(how, ip, port, question.text, question.recordSize, question.most);
  };
  const RawAnswer answer = ask(rules);
  // A second try needs a line closed without a byte and a question that changes nothing. With
  // gAwaitDatabase set it is left out here; for database questions AskDatabase then has its own
  // loop.
  if (!answer.hungUp || !question.onlyReads || gAwaitDatabase.load()) return answer;
  QueryRules onceMore = rules;  // a page would stay empty for one line that broke
  // The first attempt has already been reported to the table; without this, one hang-up could
  // count twice against the server.
  onceMore.mark = nullptr;
  const RawAnswer second = ask(onceMore);
  // If the second try fails too, the caller gets the result of the first.
  return second.answered ? second : answer;
}

RawAnswer AskVenue(const Question& question, int port, const QueryRules& rules = kVenue) {
  return AskChosen(GetConnectedQueryServer, "GetConnectedQueryServer", rules, port, question, &gKtvsvrip);
}

RawAnswer AskBusiness(const Question& question, int port, int waitSeconds, bool sized) {
  return AskChosen(
      GetConnectedQueryKavimorBusinessesServer,
      sized ? "GetConnectedQueryKavimorBusinessesServer_New" : "GetConnectedQueryKavimorBusinessesServer",
      Business(waitSeconds, sized), port, question);
}

// After a silence of all, which may be that of one payment, the table gives none for once.
int BusinessServersToTry() {
  std::string ip;
  // Called for its effect on the table, the address is dropped. It uses up the one time when
  // nobody is given; otherwise the first attempt in Retry would find nobody, return 0 and end the
  // whole round.
  GetConnectedQueryKavimorBusinessesServer(ip);
  return GetQueryKavimorBusinessesServerNum();
}

RawAnswer AskInternet(const Question& question, int port) {
  return AskChosen(GetConnectedQueryKTVServiceServer, "GetConnectedQueryKTVServiceServer", kInternet, port,
                   question);
}

RawAnswer AskGroup(const Question& question, int port, int group, int k) {
  std::string ip;
  RawAnswer answer;
  if (question.text.empty()) return answer;
  if (GetConnectedQueryServerEx_ByGroupID(ip, group, k)) {
    return AskServer(kVenue, ip, port, question.text, question.recordSize);
  }
  DebugLog(kLog, __LINE__, "GetConnectedQueryServer error\n");
  // Unlike AskChosen, which returns 0 when nobody is given, this is negative, so Retry asks the
  // group's table again instead of stopping.
  answer.result = -1;
  return answer;
}

// After its failures this server is left alone for long. The questions of the start find out when it is back.
int FindCloudSongServer(std::string& ip) {
  if (GetConnectedQueryCloudKtvSongServer(ip)) return 1;
  if (IsStartQuestion()) ip = gTransfersvrip.Get();  // the same machine
  // For other questions `ip` is as the selector left it. AskChosen hands in an empty string, which
  // is what makes this report nobody.
  return !ip.empty();
}

RawAnswer AskCloudSongs(const Question& question, QueryRules rules) {
  // The questions of the start may go to a server that its table has given up, so their failures
  // are not reported.
  if (IsStartQuestion()) rules.mark = nullptr;
  RawAnswer answer =
      AskChosen(FindCloudSongServer, "GetConnectedQueryCloudKtvSongServer", rules, kCloudSongPort, question);
  // Done for the start's questions too, although their mark was removed above: a whole answer
  // brings the server back for everybody.
  if (answer.answered) ResetCloudKtvSong();
  return answer;
}

RawAnswer AskService(const Question& question, const QueryRules& rules) {
  return AskChosen(GetConnectedQueryKavimorServiceServer, "GetConnectedQueryKavimorServiceServer", rules,
                   kServicePort, question);
}

// The address comes from gTransfersvrip and not from a table, and kPictures has no mark: after a
// failure no other server takes over.
RawAnswer AskPictures(const Question& question, int port) {
  std::string ip = gTransfersvrip.Get();
  if (ip.empty()) DebugLog(kLog, __LINE__, "GetDatabaseForMasterPicSQL QueryServerIP is wrong\n");
  return AskServer(kPictures, ip, port, question.text, question.recordSize);
}

// For usleep, so this is 0.2 ms.
constexpr int kPauseMicroseconds = 200;

// A failure took its server out of use, so the next attempt reaches the next one.
template <typename Once>
RawAnswer Retry(int attempts, Once&& once) {
  // Stands as it is when there are no attempts: result 0, not answered.
  RawAnswer answer;
  for (int i = 0; i < attempts; ++i) {
    // The earlier answer is overwritten without a free, which relies on a negative result carrying
    // no block.
    answer = once();
    // A 0 ends the round as well. With three servers, -2 from the first and 0 from the second, the
    // third is not asked.
    if (answer.result >= 0 || gDelayFire) break;
    usleep(kPauseMicroseconds);
  }
  return answer;
}

RawAnswer AskVenueServers(const Question& question, const QueryRules& rules) {
  // The number of attempts is read once, before the first; servers that drop out on the way do not
  // shorten the round.
  return Retry(GetQueryServerNum(), [&] { return AskVenue(question, kDatabasePort, rules); });
}

// The question is one that it has answered before.
bool DatabaseAnswers() {
  std::string ip;
  if (!GetConnectedQueryServer(ip)) {  // after a silence of all
    // Reports every data server as usable again, up to the first index without an address, so that
    // the question below has somebody to go to.
    for (int i = 0; GetDataServerIP(ip, i); ++i) UpdataQueryServer(ip.c_str(), 0, 1);
  }
  // Sent with record size 0: only whether a reply comes matters, not what it says.
  const std::string request = CommandText("Lookup_KTVMapping STB_IP:%s\r\n\r\n", m_szMyIP);
  if (AskVenueServers({request, 0}, kVenue).answered) return true;
  // The result is not used and this call still says no. Whatever it changes can help only a later
  // question.
  if (GetQueryServerNum() > 2) IsAllServerValid();  // it may be the third that is there
  return false;
}

// What a database that answers others leaves unanswered again and again, it does not know: older ones lack
// commands.
RawAnswer AskDatabase(const Question& question, QueryRules rules) {
  constexpr int kMostTries = 3, kRestMs = 500;
  RawAnswer answer = AskVenueServers(question, rules);
  // Read once, so that the check below and the loop use the same function even if another thread
  // changes it meanwhile.
  const auto await = gAwaitDatabase.load();
  const bool seeksDatabase = question.text.starts_with("Lookup_KTVMapping");  // perhaps at another address
  // Without a function to wait with, the first round is final. A Lookup_KTVMapping is not repeated
  // here either, since waiting for the known addresses would hold up the search for another one.
  if (answer.answered || !await || question.text.empty() || seeksDatabase) return answer;
  // Held until the function returns, so that the repeats are sent although the panel has just
  // waited for this server in vain.
  const Turn insists(Turn::kMustBeSent);
  const int64_t mostMs = rules.waitSeconds * 1000;
  // From here on the database has shown that it answers, so silence tells against the question and
  // must not take the server out of use.
  rules.mark = nullptr;
  int64_t silentMs = 0;
  // Ends after three repeats or when the silence adds up to the limit. With waitSeconds at 5 and
  // 3000 ms of silence each time, the sum is 3000, then 6000, and there is no third repeat.
  // `await` is asked last, so nobody waits for the database once the tries are used up.
  for (int tries = 0; tries < kMostTries && silentMs < mostMs && await(DatabaseAnswers); ++tries) {
    if (tries > 0) SleepMs(kRestMs);
    const int64_t asked = MonotonicMs();
    // One attempt with one server for each round, not a pass over all of them as in
    // AskVenueServers.
    answer = AskVenue(question, kDatabasePort, rules);
    if (answer.answered) break;
    // Counts only the time spent on the question itself, not the rests or the wait for the
    // database.
    silentMs += MonotonicMs() - asked;
  }
  return answer;
}

// For the start's questions, which are asked again and again: who never answers one may answer all others. It
// is only passed over while the next one is asked.
RawAnswer AskBusinessInTurn(const Question& question) {
  QueryRules rules = Business(kBusinessSeconds, false);
  // The loop does the marking itself; a mark from AskServer as well would count these failures for
  // good.
  rules.mark = nullptr;
  RawAnswer answer;
  std::vector<std::string> silent;
  std::string ip;
  for (int left = GetQueryKavimorBusinessesServerNum(); left > 0; --left) {
    if (!GetConnectedQueryKavimorBusinessesServer(ip)) break;
    answer = AskServer(rules, ip, kBusinessPort, question.text, question.recordSize);
    // A negative status is passed on to the next server just like silence. The last server leaves
    // the loop before it is marked, so this loop does not take all of them out of use.
    if ((answer.answered && answer.result >= 0) || left == 1) break;
    // Makes the selector give another server next. With A, B and C, of which A and B are silent,
    // both are out while C is asked and come back below.
    UpdataQueryKavimorBusinessesServer(ip.c_str(), 0, 0);
    silent.push_back(ip);
  }
  // Reached from every way out of the loop. A server left out here would stay out of use for all
  // other business questions.
  for (const std::string& each : silent) UpdataQueryKavimorBusinessesServer(each.c_str(), 0, 1);
  return answer;
}

RawAnswer AskAllVenueServers(const Question& question) {
  RawAnswer answer;
  std::string ip;
  // The number is read anew on each pass, as a failure reported by AskServer may change the table.
  for (int i = 0; i < GetQueryServerNum(); ++i) {
    // An index without a usable server is passed over and the answer so far is kept.
    if (!GetConnectedQueryServerByIndex(ip, i)) continue;
    // Only the last reply is handed back, so the block of the one before goes here. Of servers 0,
    // 1 and 2 with 1 out of use, the caller gets the reply of 2, even if 2 failed and 0 did not.
    free(answer.block);
    answer = AskServer(kVenue, ip, kDatabasePort, question.text, question.recordSize);
    usleep(kPauseMicroseconds);
  }
  return answer;
}

// A negative status is no answer: an answered 0 means "done" to many who ask.
RawAnswer NotNegative(const RawAnswer& answer) { return answer.result < 0 ? RawAnswer() : answer; }

// Ownership of the block ends here: it goes to the caller, or is freed when there is no place for
// it. The record count is dropped, so the caller has only the result to go by.
int Give(const RawAnswer& answer, void** out) {
  if (out)
    *out = answer.block;
  else
    free(answer.block);
  return answer.result;
}

// Without a place for them no records are read.
Question Of(std::string_view text, void** out, int recordSize, int most = 0) {
  if (out) *out = nullptr;
  return {text, out ? recordSize : 0, most};
}

int GiveText(const RawAnswer& answer, char** out) {
  // Also covers a null `out`: the callers then ask with record size 0, so that no block comes. Do
  // not pass a block together with a null `out`.
  if (!answer.block) return answer.result;
  char* converted = IConvConvert_UTF8ToGBK_Json(static_cast<char*>(answer.block));
  if (!converted) {
    *out = static_cast<char*>(answer.block);
    // The caller gets the text unconverted, in UTF-8, with the length the server announced.
    return answer.result;
  }
  free(answer.block);
  *out = converted;
  // The length is counted anew because GBK is mostly shorter: two Chinese characters of 3 bytes
  // each in UTF-8 are 6 bytes, and 4 in GBK.
  return static_cast<int>(strlen(converted));
}

}  // namespace

RawAnswer QueryRaw(Ask whom, std::string_view request, int recordSize, int most) {
  Question question{request, recordSize, most};
  // A question without records may be a command that changes something, and a payment must not be
  // made twice. Neither is put again after a hang-up.
  question.onlyReads =
      recordSize > 0 && (whom == Ask::kVenue || whom == Ask::kVenueFiles || whom == Ask::kBusiness);
  switch (whom) {
    case Ask::kVenue:
      return NotNegative(AskDatabase(question, kVenue));
    case Ask::kVenueFiles:
      return NotNegative(AskDatabase(question, kVenueFiles));
    case Ask::kAllVenueServers:
      return NotNegative(AskAllVenueServers(question));
    case Ask::kBusiness:
      // Start questions take a path that puts silent servers back into use afterwards; all others
      // report their failures to the table.
      if (IsStartQuestion()) return NotNegative(AskBusinessInTurn(question));
      return NotNegative(Retry(BusinessServersToTry(), [&] {
        return AskBusiness(question, kBusinessPort, kBusinessSeconds, false);
      }));
    case Ask::kBusinessPay:
      // No NotNegative here: the payment's own negative status has to reach the caller. It also
      // makes Retry go on to the next server.
      return Retry(BusinessServersToTry(),
                   [&] { return AskBusiness(question, kBusinessPort, kPaySeconds, false); });
    case Ask::kRecordServer:
      if (!*gszRecordSvrIP) DebugLog(kLog, __LINE__, "gszRecordSvrIP is NULL ");
      return AskServer(kRecordServer, gszRecordSvrIP, kDatabasePort, request, recordSize);
    case Ask::kPictures:
      return NotNegative(AskPictures(question, kPicturePort));
    case Ask::kInternet: {
      RawAnswer answer = AskInternet(question, kInternetPort);
      // Any other result, even a negative status, shows that the services were reached.
      gnConnectInternet = answer.result != -2;
      return answer;
    }
    case Ask::kCloudDownload:
      return NotNegative(AskChosen(GetConnectedQueryCloudServer, "GetConnectedQueryCloudServer",
                                   kCloudDownload, kCloudDownloadPort, question, &gCloudDownLoadSvrip));
    case Ask::kCloudSongs:
      return AskCloudSongs(question, kCloudSongs);
    case Ask::kService:
      return AskService(question, kService);
    case Ask::kUserDictionary:
      // One attempt at the fixed address gDBSvrip, without the selector or the waiting of
      // AskDatabase, but with the size limit for long files.
      return AskServer(kVenueFiles, gDBSvrip, kDatabasePort, request, recordSize);
  }
  return {};
}

// Differs from Retry in what ends it: not a good result but a server that has taken the
// connection, whatever came of it. So the request reaches one server at most, and the caller
// decides about a repeat.
RawAnswer AskOnce(Ask whom, std::string_view request, int recordSize, ReplyForm form) {
  if (whom == Ask::kCloudSongs) return QueryRaw(whom, request, recordSize);  // which asks one server only
  // onlyReads stays false, otherwise AskChosen could send the request a second time after a
  // hang-up.
  const Question question{request, recordSize};
  // Everything but kVenue and kCloudSongs is treated as a business question here, so other kinds
  // must not be passed in.
  const int servers = whom == Ask::kVenue ? GetQueryServerNum() : GetQueryKavimorBusinessesServerNum();
  const int seconds = whom == Ask::kBusinessPay ? kPaySeconds : kBusinessSeconds;
  RawAnswer answer;
  // After a silence of all, the business table gives none for once, and begins anew with the first.
  for (int i = 0; i < 2 * servers && !answer.reached; ++i) {
    // With two business servers out of reach, the first two passes fail, the third finds nobody
    // and the fourth begins with the first server again.
    answer = whom == Ask::kVenue
                 ? AskVenue(question, kDatabasePort)
                 : AskBusiness(question, kBusinessPort, seconds, form == ReplyForm::kSizedRecords);
  }
  return answer;
}

Status QueryStatus(Ask whom, std::string_view request) {
  // With record size 0 no records are read, so there is no block to free.
  RawAnswer answer = QueryRaw(whom, request, 0);
  return {answer.answered, answer.result, answer.isLate};
}

Status TellServer(Ask whom, std::string_view request) {
  // Must be a named object: it has to last until QueryStatus has returned.
  const Turn insists(Turn::kMustBeSent);
  return QueryStatus(whom, request);
}

TextAnswer QueryJson(Ask whom, std::string_view request, bool isOrder) {
  // With a record size of 1 the bytes of the text are the records; 0 would mean that no text is
  // read.
  const Question question{.text = request, .recordSize = 1, .onlyReads = !isOrder};
  RawAnswer answer = whom == Ask::kService ? AskService(question, Text(kService))
                                           : AskCloudSongs(question, Text(kCloudSongs));
  TextAnswer text{answer.answered, answer.result, {}};
  // Copies up to the first zero byte, so it relies on the text form giving a zero-ended block.
  // `total` keeps the announced length and may differ from the size of the copy.
  if (answer.block) text.text = static_cast<char*>(answer.block);
  free(answer.block);
  return text;
}

// The functions that are a kind of QueryRaw.
static int Named(Ask whom, std::string_view text, void** out, int recordSize, int most = 0) {
  // Of() also clears the caller's pointer, so it is null from before the first attempt.
  Question question = Of(text, out, recordSize, most);
  return Give(QueryRaw(whom, question.text, question.recordSize, question.most), out);
}

int GetDatabase(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kVenue, text, out, recordSize);
}
int GetDatabaseForNewDrink(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kBusiness, text, out, recordSize);
}
int GetDatabaseForNewDrinkPay(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kBusinessPay, text, out, recordSize);
}
int GetDatabaseRecordServer(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kRecordServer, text, out, recordSize);
}
int GetDatabaseForMasterPic(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kPictures, text, out, recordSize);
}
int GetDatabaseForVexeL(std::string_view text, void** out, int recordSize, int nIsGetTotal) {
  // Despite its name the last parameter is passed on as `most`: above 0 it limits how many records
  // are read.
  return Named(Ask::kInternet, text, out, recordSize, nIsGetTotal);
}
int GetDatabaseAllServer(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kAllVenueServers, text, out, recordSize);
}
int GetDatabase_CloudSong(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kCloudDownload, text, out, recordSize);
}
int GetDatabase_CloudKtvSong(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kCloudSongs, text, out, recordSize);
}
int GetDatabase_KavimorService(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kService, text, out, recordSize);
}
int GetDatabaseForUserDictionary(std::string_view text, void** out, int recordSize) {
  return Named(Ask::kUserDictionary, text, out, recordSize);
}

int GetDatabase_CloudKtvSong_Json(std::string_view text, char** outText) {
  if (outText) *outText = nullptr;
  return GiveText(AskCloudSongs({text, outText ? 1 : 0}, Text(kCloudSongs)), outText);
}
int GetDatabase_KavimorService_Json(std::string_view text, char** outText) {
  if (outText) *outText = nullptr;
  return GiveText(AskService({text, outText ? 1 : 0}, Text(kService)), outText);
}

// The rest: variants of the above with a port, an address or a reply form of their own.
int GetADDatabase(std::string_view text, void** out, int recordSize) {
  Question question = Of(text, out, recordSize);
  // Goes from server to server like GetDatabase, but does not wait for a silent database as
  // AskDatabase does.
  return Give(
      NotNegative(Retry(GetQueryServerNum(), [&] { return AskVenue(question, kOldAdvertisementPort); })),
      out);
}
int GetDatabaseForDrink_New(std::string_view text, void** out, int recordSize) {
  Question question = Of(text, out, recordSize);
  return Give(
      NotNegative(Retry(GetQueryKavimorBusinessesServerNum(),
                        [&] { return AskBusiness(question, kBusinessPort, kBusinessSeconds, true); })),
      out);
}
int GetDatabaseForDrinkPay_New(std::string_view text, void** out, int recordSize) {
  Question question = Of(text, out, recordSize);
  // Without NotNegative, as for kBusinessPay: a negative status of the payment is for the caller
  // to read.
  return Give(Retry(GetQueryKavimorBusinessesServerNum(),
                    [&] { return AskBusiness(question, kBusinessPort, kPaySeconds, true); }),
              out);
}
int GetDatabase_ByGroupID(std::string_view text, void** out, int recordSize, int group) {
  Question question = Of(text, out, recordSize);
  // The -1 that AskGroup gives for nobody drives the retries and becomes 0 only here.
  return Give(
      NotNegative(Retry(GetQueryServerNum(), [&] { return AskGroup(question, kDatabasePort, group, 1); })),
      out);
}
int GetDatabase_Upload(std::string_view text, void** out, int recordSize) {
  // A single attempt. Failures turn into 0 and cannot be told from nothing found.
  return std::max(GetDatabaseSql_Upload(text, out, recordSize, kUploadPort), 0);
}

int GetDatabaseSql(std::string_view text, void** out, int recordSize, int port) {
  // Negative results come through, as in the other single attempts below. A failure is still
  // reported to the table, so a later call may reach another server.
  return Give(AskVenue(Of(text, out, recordSize), port), out);
}
int GetDatabaseSQLForNewDrink(std::string_view text, void** out, int recordSize, int port, int waitSeconds) {
  return Give(AskBusiness(Of(text, out, recordSize), port, waitSeconds, false), out);
}
int GetDatabaseSQLForDrink_New(std::string_view text, void** out, int recordSize, int port, int waitSeconds) {
  return Give(AskBusiness(Of(text, out, recordSize), port, waitSeconds, true), out);
}
int GetInternetDatabaseSql(std::string_view text, void** out, int recordSize, int, int port,
                           int nIsGetTotal) {
  // The unnamed parameter has no effect. Unlike QueryRaw with kInternet, this leaves
  // gnConnectInternet as it was.
  return Give(AskInternet(Of(text, out, recordSize, nIsGetTotal), port), out);
}
int GetMainDatabaseSql(std::string_view text, void** out, int recordSize, std::string_view address,
                       int port) {
  Question question = Of(text, out, recordSize);
  // kNamed has no mark, so a failure at an address the caller picked does not touch the server
  // tables.
  return Give(AskServer(kNamed, address, port, question.text, question.recordSize), out);
}
int GetDatabaseRecordServerSQL(std::string_view text, void** out, int recordSize, std::string_view address,
                               int port) {
  Question question = Of(text, out, recordSize);
  // Unlike GetMainDatabaseSql, these rules do report to the venue's table, even for an address the
  // caller picked.
  return Give(AskServer(kRecordServer, address, port, question.text, question.recordSize), out);
}
int GetDatabaseForMasterPicSQL(std::string_view text, void** out, int recordSize, int port) {
  return Give(AskPictures(Of(text, out, recordSize), port), out);
}
int GetDatabaseSqlAllServer(std::string_view text, void** out, int recordSize, int port,
                            std::string_view address) {
  Question question = Of(text, out, recordSize);
  return Give(AskServer(kVenue, address, port, question.text, question.recordSize), out);
}
int GetDatabaseSql_ByGroupID(std::string_view text, void** out, int recordSize, int port, int group, int k) {
  // When the group has nobody to ask, the caller sees -1 here, where GetDatabase_ByGroupID gives
  // 0.
  return Give(AskGroup(Of(text, out, recordSize), port, group, k), out);
}
int GetDatabaseSql_CloudSong(std::string_view text, void** out, int recordSize, int port) {
  // Also replaces the address kept in gCloudDownLoadSvrip, just as QueryRaw does for this kind.
  return Give(AskChosen(GetConnectedQueryCloudServer, "GetConnectedQueryCloudServer", kCloudDownload, port,
                        Of(text, out, recordSize), &gCloudDownLoadSvrip),
              out);
}
int GetDatabaseSql_Upload(std::string_view text, void** out, int recordSize, int port) {
  // Does not go through AskVenue: gKtvsvrip stays as it is, and as kUpload has no mark, a failed
  // upload does not take a database server out of use.
  return Give(
      AskChosen(GetConnectedQueryServer, "GetConnectedQueryServer", kUpload, port, Of(text, out, recordSize)),
      out);
}
int GetDatabaseByIP(std::string_view text, void** out, int recordSize, std::string_view address) {
  Question question = Of(text, out, recordSize);
  return Give(AskServer(kByAddress, address, kDatabasePort, question.text, question.recordSize), out);
}

}  // namespace ktv
