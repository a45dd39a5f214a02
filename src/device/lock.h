// Critical sections: plain mutexes, neither recursive nor shared. A lock in a global variable is made with
// PTHREAD_MUTEX_INITIALIZER and needs no start.
#pragma once

#include <pthread.h>

namespace ktv {

using CriticalSection = pthread_mutex_t;

void InitializeCriticalSection(CriticalSection* section);
int EnterCriticalSection(CriticalSection* section);
int LeaveCriticalSection(CriticalSection* section);
int DeleteCriticalSection(CriticalSection* section);

// Holds a critical section for a scope.
class LockGuard {
 public:
  explicit LockGuard(CriticalSection& section) : section_(section) { EnterCriticalSection(&section_); }
  ~LockGuard() { LeaveCriticalSection(&section_); }
  LockGuard(const LockGuard&) = delete;
  LockGuard& operator=(const LockGuard&) = delete;

 private:
  CriticalSection& section_;
};

// Takes it only when it is free: `if (TryLockGuard held(gDCMutex); held) ...`
class TryLockGuard {
 public:
  explicit TryLockGuard(CriticalSection& section)
      : section_(pthread_mutex_trylock(&section) == 0 ? &section : nullptr) {}
  ~TryLockGuard() {
    if (section_) LeaveCriticalSection(section_);
  }
  explicit operator bool() const { return section_ != nullptr; }
  TryLockGuard(const TryLockGuard&) = delete;
  TryLockGuard& operator=(const TryLockGuard&) = delete;

 private:
  CriticalSection* section_;
};

}  // namespace ktv
