#include "ktv/net/start_questions.h"

#include <algorithm>
#include <list>
#include <mutex>
#include <utility>

#include "device/clock.h"
#include "device/file.h"
#include "device/http.h"
#include "device/log.h"
#include "device/turn.h"
#include "device/worker.h"
#include "ktv/net/servers.h"
#include "widget/messages.h"

namespace ktv {

const StartQuestion::Take kTaken = [] {};
std::atomic<bool (*)(bool (*answers)())> gAwaitDatabase{nullptr};

namespace {

constexpr char kLog[] = "ktv/start_questions";

struct Awaited {
  StartQuestion question;
  int64_t since, due;  // MonotonicMs
};

std::mutex lock;
std::list<Awaited> awaited;  // anybody adds at its end; only the worker moves them and takes them away
bool noMoreCome = false;
Worker asker;
thread_local bool isAsker = false;

void Answer(const StartQuestion& question, const StartQuestion::Take& take) {
  CallOnMessageThread([take, follow = question.follow] {
    take();
    if (follow) follow();
  });
}

// In one turn: who lets the first question wait in vain is not waited for with the next ones. That one may be
// all that it does not answer, so next time it comes last.
void AskWhatIsDue(const Worker& self) {
  constexpr int64_t kLongMs = 1000;
  const Turn round;
  const int64_t roundBegan = MonotonicMs();  // what falls due meanwhile is for the next one
  std::unique_lock held(lock);
  for (auto next = awaited.begin(); next != awaited.end() && !self.Stopping();) {
    const auto entry = next++;
    if (entry->due > roundBegan) continue;
    held.unlock();
    const int64_t begin = MonotonicMs();
    const StartQuestion::Take take = entry->question.ask();
    if (take) Answer(entry->question, take);
    held.lock();
    entry->due = NextTry(entry->since);
    if (take)
      awaited.erase(entry);
    else if (MonotonicMs() - begin > kLongMs)
      awaited.splice(awaited.end(), awaited, entry);
  }
}

// -1: when there is something new to ask.
int MsToNextTry() {
  std::lock_guard held(lock);
  if (awaited.empty() && std::exchange(noMoreCome, false)) DebugLog(kLog, __LINE__, "all questions answered");
  if (awaited.empty()) return -1;
  const int64_t due = std::ranges::min_element(awaited, {}, &Awaited::due)->due;
  return int(std::max<int64_t>(due - MonotonicMs(), 0));
}

void Await(StartQuestion question, int64_t since, int64_t due) {
  std::lock_guard held(lock);
  awaited.push_back({std::move(question), since, due});
  if (asker.Running()) return asker.Wake();
  asker.Start("start questions", [](Worker& self) {
    isAsker = true;
    do AskWhatIsDue(self);
    while (self.Wait(MsToNextTry()));
  });
}

}  // namespace

// Every few seconds at first. Who has been silent for long may not exist.
int64_t NextTry(int64_t since) {
  constexpr int64_t kLeastRestMs = 3000, kMostRestMs = 30'000;
  const int64_t now = MonotonicMs();
  return now + std::clamp((now - since) / 6, kLeastRestMs, kMostRestMs);
}

void AskNow(StartQuestion question) {
  const int64_t since = MonotonicMs();
  if (const StartQuestion::Take take = question.ask()) return take();
  DebugLog(kLog, __LINE__, "%s: no answer yet", question.name);
  Await(std::move(question), since, NextTry(since));
}

void AskMeanwhile(StartQuestion question) {
  const int64_t now = MonotonicMs();
  Await(std::move(question), now, now);
}

void AllQuestionsAreAsked() {
  {
    std::lock_guard held(lock);
    noMoreCome = true;
  }
  asker.Wake();
}

void StopAsking() {
  asker.Stop();
  std::lock_guard held(lock);
  awaited.clear();
}

bool WebServerAnswers(const KRFile* reply) {
  constexpr int kServersFault = 500;
  const int status = reply ? HttpFileStatus(reply) : 0;
  return status > 0 && status < kServersFault;
}

bool WebServerAnswers() {
  const FileHandle file(KRFileOpen(("http://" + gKtvsvrip.Get() + "/AllServerValid.txt").c_str()));
  return WebServerAnswers(file.get());
}

bool IsStartQuestion() { return isAsker; }
void BeStartQuestion() { isAsker = true; }

}  // namespace ktv
