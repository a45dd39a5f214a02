#include "ktv/net/query_core.h"

#include <errno.h>
#include <poll.h>

#include <algorithm>
#include <cstring>

#include "device/box.h"
#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/turn.h"
#include "ktv/net/connection.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/songlist";

using Block = std::unique_ptr<char, FreeBlock>;

Block Allocate(const QueryRules& rules, int64_t size) {
  Block block(size <= rules.whole.mostBytes ? static_cast<char*>(malloc(size + 1)) : nullptr);
  if (block)
    block.get()[size] = 0;  // single bytes read as a terminated text
  else
    DebugLog(kLog, __LINE__, "%sDon't malloc for DB data...", rules.log);
  return block;
}

// One of the numbers at a reply's start. kClosed: the server hung up without a byte of it.
Io ReceiveNumber(const QueryRules& rules, int fd, int64_t deadline, int32_t& number) {
  constexpr int kAlarmedMs = 1000;  // who is silent for longer must not keep the alarm from the panel
  size_t got = 0;
  number = 0;
  Io io;
  do io = WaitFor(fd, POLLIN, std::min(deadline, MonotonicMs() + kAlarmedMs));
  while (io == Io::kTimeOut && MonotonicMs() < deadline && !gDelayFire);
  if (io == Io::kDone) io = ReceiveAll(fd, &number, sizeof number, {deadline}, &got);
  if (io == Io::kClosed) return got == 0 ? Io::kClosed : Io::kFailed;
  if (io == Io::kTimeOut)
    DebugLog(kLog, __LINE__, "%s!FD_ISSET(hSocket, &readfds)", rules.log);
  else if (io != Io::kDone)
    DebugLog(kLog, __LINE__, "%srecv error", rules.log);
  return io;
}

RawAnswer Failure(int result, bool& failed, bool marks) {
  failed = marks;
  RawAnswer answer;
  answer.result = result;
  return answer;
}

}  // namespace

std::string WithoutSecrets(std::string_view request) {
  constexpr std::string_view kCardCommand = "33:";
  constexpr const char* kNumberKeys[] = {
      " sign:",   "staffno:", "staffserialno:", " serial_no:",     "membercard:",
      "card_id:", "cardid:",  "cardserialno:",  "memberserianno:", "recipedetails:"};
  constexpr std::string_view kPasswordKeys[] = {"password:", "pwd:"};
  const std::string lower = gbk::Lower(request);
  auto has = [&](const char* key) { return lower.find(key) != std::string::npos; };
  if (request.starts_with(kCardCommand) || std::ranges::any_of(kNumberKeys, has))
    return std::string(request.substr(0, request.find_first_of(" :"))) + " ***";
  size_t shown = std::string::npos;
  for (std::string_view key : kPasswordKeys) {
    if (const size_t at = lower.find(key); at != std::string::npos) shown = std::min(shown, at + key.size());
  }
  return std::string(request.substr(0, shown)) + (shown == std::string::npos ? "" : "***");
}

void LogRequest(const char* log, std::string_view request) {
  if (gDebugEnable) DebugLog(kLog, __LINE__, "%s%s", log, WithoutSecrets(request).c_str());
}

RawAnswer ReadReply(const QueryRules& rules, int fd, int64_t deadline, int recordSize, int most,
                    bool& failed) {
  failed = false;
  RawAnswer answer;
  int32_t total = 0, length = recordSize;
  Io io = ReceiveNumber(rules, fd, deadline, total);
  answer.hungUp = io == Io::kClosed;
  if (answer.hungUp) return answer;  // as good as "nothing found", but no answer
  if (io != Io::kDone) {
    answer = Failure(-2, failed, true);
    answer.isLate = io == Io::kTimeOut;
    return answer;
  }
  answer.result = total;
  if (total <= 0 || recordSize <= 0) {
    DebugLog(kLog, __LINE__, "%snTotal = %d, nSize = %d", rules.log, total, recordSize);
    answer.answered = true;
    return answer;
  }
  if (rules.form == ReplyForm::kSizedRecords) {
    if (ReceiveNumber(rules, fd, MonotonicMs() + rules.stallMs, length) != Io::kDone)
      return Failure(-2, failed, true);
    if (length < recordSize) {
      DebugLog(kLog, __LINE__, "%snLength[%d] < nSize[%d]", rules.log, length, recordSize);
      return Failure(0, failed, false);
    }
  }

  int64_t count = most > 0 ? std::min(total, most) : total;
  int64_t bytes = count * length;
  DebugLog(kLog, __LINE__, "%snTotal = %d, nCount = %lld", rules.log, total, static_cast<long long>(bytes));
  Block block = Allocate(rules, bytes);
  if (!block) return Failure(0, failed, false);

  ReceiveLimits limits{rules.recordSeconds ? MonotonicMs() + rules.recordSeconds * 1000 : -1, rules.stallMs,
                       rules.whole};
  size_t got = 0;
  io = ReceiveAll(fd, block.get(), bytes, limits, &got);
  if (io == Io::kTimeOut && limits.deadline >= 0 && MonotonicMs() >= limits.deadline) {
    DebugLog(kLog, __LINE__, "%sget data time out >>>> %d s", rules.log, rules.recordSeconds);
    return Failure(rules.slowResult, failed, rules.marksSlow);
  }
  if (io != Io::kDone) {
    DebugLog(kLog, __LINE__, "%slSengment = %zu,errno = %d\n", rules.log, got, errno);
    return Failure(rules.brokenResult, failed, true);
  }
  if (length != recordSize) {
    // Records only move towards the front, so one block does.
    for (int64_t i = 1; i < count; ++i)
      memmove(block.get() + i * recordSize, block.get() + i * length, recordSize);
    memset(block.get() + count * recordSize, 0, bytes - count * recordSize);
  }
  DebugLog(kLog, __LINE__, "%sGetData end", rules.log);
  answer.answered = true;
  answer.block = block.release();
  answer.count = count;
  return answer;
}

RawAnswer AskServer(const QueryRules& rules, std::string_view address, int port, std::string_view request,
                    int recordSize, int most) {
  RawAnswer answer;
  if (request.empty() || address.empty()) return answer;
  LogRequest(rules.log, request);
  const std::string ip(address);
  const std::string server = ServerName(address, port);
  const int64_t start = MonotonicMs();
  const int64_t deadline = start + rules.waitSeconds * 1000;

  Descriptor connection;
  bool failed = true, broken = false;
  answer.result = -2;
  const Io io = IsGivenUp(server) ? Io::kTimeOut : Connect(connection, address, port, deadline);
  if (io != Io::kDone) {
    DebugLog(kLog, __LINE__, "%s%s", rules.log, io == Io::kTimeOut ? "Connect TimeOut" : "connect error ");
  } else if (SendAll(connection.get(), request.data(), request.size(), deadline) != Io::kDone) {
    DebugLog(kLog, __LINE__, "%snRet == SOCKET_ERROR", rules.log);
  } else {
    answer = ReadReply(rules, connection.get(), deadline, recordSize, most, failed);
    broken = answer.result != -2;
  }
  connection.Close();
  answer.reached = io == Io::kDone;
  if (failed && rules.mark && (broken || !rules.marksOnlyBroken)) rules.mark(ip.c_str(), port, 0);
  if (!answer.answered) NoteFailure(server, start);
  return answer;
}

}  // namespace ktv
