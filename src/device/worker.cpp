#include "device/worker.h"

#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <list>
#include <string>
#include <system_error>

#include "device/clock.h"

namespace ktv {

Worker::Worker() : wakeUp_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

Worker::~Worker() {
  Stop();
  if (wakeUp_ >= 0) close(wakeUp_);
}

bool Worker::Start(const char* name, Body body) {
  if (IsCaller()) return false;
  std::lock_guard<std::mutex> life(lifeLock_);
  AskToStop();
  if (thread_.joinable()) thread_.join();
  Drain();
  stopping_ = false;
  running_ = true;
  try {
    thread_ = std::thread([this, name = std::string(name).substr(0, 15), body = std::move(body)] {
      pthread_setname_np(pthread_self(), name.c_str());
      self_ = std::this_thread::get_id();
      body(*this);
      self_ = std::thread::id();
      running_ = false;
    });
  } catch (const std::system_error&) {
    running_ = false;
  }
  return thread_.joinable();
}

void Worker::AskToStop() {
  stopping_ = true;
  Wake();
}

void Worker::Stop() {
  if (IsCaller()) return AskToStop();
  std::lock_guard<std::mutex> life(lifeLock_);  // first: another thread may be starting a new run
  AskToStop();
  if (thread_.joinable()) thread_.join();
}

void Worker::Wake() { eventfd_write(wakeUp_, 1); }

void Worker::Drain() {
  eventfd_t count;
  eventfd_read(wakeUp_, &count);
}

bool Worker::IsCaller() const { return self_.load() == std::this_thread::get_id(); }

bool Worker::Wait(int milliseconds) {
  constexpr int kWithoutDescriptor = 100;  // none was left: look at the flags now and then
  if (wakeUp_ < 0)
    milliseconds = milliseconds < 0 ? kWithoutDescriptor : std::min(milliseconds, kWithoutDescriptor);
  int64_t end = MonotonicMs() + milliseconds;
  pollfd ready = {wakeUp_, POLLIN, 0};
  while (!stopping_) {
    int left = milliseconds < 0 ? -1 : static_cast<int>(std::max<int64_t>(end - MonotonicMs(), 0));
    int result = poll(&ready, 1, left);
    if (result < 0) continue;  // a signal came in between
    if (result > 0) Drain();
    break;
  }
  if (!stopping_) return true;
  Wake();  // stays readable for those who poll the descriptor
  return false;
}

// --- jobs -------------------------------------------------------------------------------------------------

static std::mutex gJobLock;
static std::list<Worker> gJobs;

bool StartJob(const char* name, Worker::Body body) {
  std::lock_guard<std::mutex> guard(gJobLock);
  gJobs.remove_if([](const Worker& job) { return !job.Running(); });
  return gJobs.emplace_back().Start(name, std::move(body));
}

void StopJobs() {
  for (;;) {
    std::list<Worker> jobs;
    {
      std::lock_guard<std::mutex> guard(gJobLock);
      jobs.swap(gJobs);
    }
    if (jobs.empty()) return;
    for (Worker& job : jobs) job.AskToStop();
  }
}

}  // namespace ktv
