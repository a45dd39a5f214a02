// What the box must know of its servers for the evening. When the power comes back it is up before them, and
// silence is no answer: what was known stays, and each question is asked again until somebody has answered.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

namespace ktv {

struct KRFile;

struct StartQuestion {
  using Take = std::function<void()>;
  const char* name;  // for the log
  // Any thread. What to do with the answer, on the start's or the message thread; kTaken when that is done.
  // Empty: nobody has answered.
  std::function<Take()> ask;
  // On the message thread, after an answer that the start did not wait for: what is on the screen follows.
  void (*follow)() = nullptr;
};
extern const StartQuestion::Take kTaken;

// For a plain function that says whether somebody has answered.
template <bool (*ask)()>
StartQuestion::Take Asks() {
  return ask() ? kTaken : nullptr;
}

void AskNow(StartQuestion question);        // the start waits for the first try
void AskMeanwhile(StartQuestion question);  // the start goes on
void AllQuestionsAreAsked();                // no more will come: for the log
int64_t NextTry(int64_t since);             // both MonotonicMs: when somebody who is silent is asked again
void StopAsking();                          // forgets what is awaited

// While the box loads, silence of the venue's database is no answer either: who asks waits here until
// `answers` says that it is back. False: nobody waits any longer. Empty once the first page is there.
extern std::atomic<bool (*)(bool (*answers)())> gAwaitDatabase;

// That it lacks a file is an answer of a web server; for questions whose answers are its files.
bool WebServerAnswers(const KRFile* reply);
bool WebServerAnswers();  // the venue's

// This thread asks one of them, behind the start. Nobody waits for it, so it also tries servers that have
// been given up.
bool IsStartQuestion();
void BeStartQuestion();  // this thread has one of its own

}  // namespace ktv
