// A thread that is told to stop and joined when it goes.
//
//   worker.Start("songs", [this](Worker& self) {
//     while (self.Wait(500)) LookForNewSongs();  // every half second, or at once after worker.Wake()
//   });
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

namespace ktv {

class Worker {
 public:
  using Body = std::function<void(Worker& self)>;

  Worker();
  ~Worker();  // Stop()
  Worker(const Worker&) = delete;
  Worker& operator=(const Worker&) = delete;

  // For its owner. Start ends an earlier run first. False when no thread could be made.
  bool Start(const char* name, Body body);
  void AskToStop();                          // returns at once
  void Stop();                               // asks and joins; called on the worker's own thread it only asks
  void Wake();                               // ends the Wait that runs, or the next one
  bool Running() const { return running_; }  // until its body has returned

  // For its body.
  bool Stopping() const { return stopping_; }
  bool Wait(int milliseconds);                // -1 for ever; false when it is to stop
  int Descriptor() const { return wakeUp_; }  // readable when woken or to stop: to poll() beside a socket

 private:
  bool IsCaller() const;
  void Drain();

  std::thread thread_;
  std::atomic<std::thread::id> self_ = std::thread::id();
  std::mutex lifeLock_;  // Start and Stop from several threads
  std::atomic<bool> running_ = false, stopping_ = false;
  int wakeUp_;
};

// One piece of work on a thread of its own that nobody waits for. A long one looks at self.Stopping(). False:
// no thread.
bool StartJob(const char* name, Worker::Body body);
void StopJobs();  // at the end of the program and of tests: asks all and joins them

}  // namespace ktv
