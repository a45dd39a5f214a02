// Paints what a page is about to show on a thread of its own, so that a drag never waits for pictures.
//
//   static PageLoader forward("songs ahead", gnSendEventViewSongState1, [] { PaintColumns(6, 9); });
//   forward.Request();        // from any thread, returns at once
//   forward.WaitUntilIdle();  // before the page frees what a pass works on
//
// A request that comes while a pass runs is served by another pass after it, so a pass paints all that is
// missing at its time. Passes that draw take the two drawing locks by try-lock only.
#pragma once

#include <functional>
#include <mutex>

#include "device/box.h"
#include "device/worker.h"

namespace ktv {

class PageLoader {
 public:
  PageLoader(const char* name, SharedInt& busy, std::function<void()> pass)
      : name_(name), busy_(busy), pass_(std::move(pass)) {}

  void Request();
  bool WaitUntilIdle(int milliseconds = 5000);
  void Stop() { worker_.Stop(); }  // at the end of the program and of tests

 private:
  void Run(Worker& self);
  bool Next();

  const char* name_;
  SharedInt& busy_;  // 1 from the request until nothing is left to do
  std::function<void()> pass_;
  std::mutex lock_;  // guards asked_, busy_ with it, and the start
  bool asked_ = false;
  Worker worker_;
};

}  // namespace ktv
