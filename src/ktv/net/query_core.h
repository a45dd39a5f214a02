// One question over one connection: what all kinds of servers have in common.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/patience.h"
#include "ktv/net/query.h"

namespace ktv {

enum class ReplyForm {
  kRecords,       // count, records
  kSizedRecords,  // count, size of a record, records: each is cut to the caller's size
  kText,          // length, text
};

// How one kind of server is asked and what its failures mean.
struct QueryRules {
  const char* log;  // stands before each log text
  // Takes the server out of use; empty for those that are asked again in any case.
  void (*mark)(const char* ip, int port, int valid) = nullptr;
  int waitSeconds = 10;  // connection, request and the first bytes of the reply
  ReplyForm form = ReplyForm::kRecords;
  int stallMs = 10000;            // the longest time without a byte of the records
  AnswerLimits whole = kRecords;  // for all records
  int recordSeconds = 0;          // likewise, where these servers have a limit of their own
  int slowResult = 0;             // when they take longer
  bool marksSlow = false;
  int brokenResult = -3;  // the records broke off
  bool marksOnlyBroken = false;
};

RawAnswer AskServer(const QueryRules& rules, std::string_view address, int port, std::string_view request,
                    int recordSize, int most = 0);

// For what must not be done twice: the next server is asked only when this one could not be reached, and a
// status comes back as it is. Whom: kBusiness, kBusinessPay, kVenue or kCloudSongs.
RawAnswer AskOnce(Ask whom, std::string_view request, int recordSize, ReplyForm form = ReplyForm::kRecords);

// The reply's side of it, from a connected socket. `deadline` (MonotonicMs) is that of the first bytes;
// `failed` is set when the server is to be taken out of use.
RawAnswer ReadReply(const QueryRules& rules, int fd, int64_t deadline, int recordSize, int most,
                    bool& failed);

// What the log may know of a request: no password, and only its name where it has a staff or card number,
// which alone log in and pay.
std::string WithoutSecrets(std::string_view request);
void LogRequest(const char* log, std::string_view request);

}  // namespace ktv
