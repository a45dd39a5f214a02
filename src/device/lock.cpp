#include "device/lock.h"

#include <cassert>

namespace ktv {

void InitializeCriticalSection(CriticalSection* section) {
  if (!section) return;
#ifdef NDEBUG
  pthread_mutex_init(section, nullptr);
#else
  // Finds the thread that enters twice or leaves what it does not hold.
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_ERRORCHECK);
  pthread_mutex_init(section, &attributes);
  pthread_mutexattr_destroy(&attributes);
#endif
}

static int Report([[maybe_unused]] int result) {
  assert(result == 0);
  return 1;
}

int EnterCriticalSection(CriticalSection* section) {
  return section ? Report(pthread_mutex_lock(section)) : 0;
}
int LeaveCriticalSection(CriticalSection* section) {
  return section ? Report(pthread_mutex_unlock(section)) : 0;
}
int DeleteCriticalSection(CriticalSection* section) {
  if (!section) return 0;
  pthread_mutex_destroy(section);
  return 1;
}

}  // namespace ktv
