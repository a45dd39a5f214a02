/*
 * Holds the state of the confession being shown, for any thread to read and set. The flags are
 * independent shared integers; the record is a shared pointer to constant data, exchanged under
 * recordLock.
 */
#include "ktv/confession.h"

#include <mutex>

#include "device/log.h"

namespace ktv {

static SharedInt gnConfessNow{0}, gnConfessingFlag{0}, gnConfessSecVideoFlag{0};
SharedInt gnConfessChoosesVideo{0}, gnConfessVideoTime{0};
static std::mutex recordLock;
static std::shared_ptr<const ConfessRecord> pConfessingData;

int GetConfessNowFlag() { return gnConfessNow; }
void SetConfessNowFlag(int flag) {
  gnConfessNow = flag;
  DebugLog("ktv/confession", __LINE__, "confess SetConfessNowFlag gnConfessNow == %d\n", flag);
}
int GetConfessingFlag() { return gnConfessingFlag; }
void SetConfessingFlag(int flag) {
  // Logs only a real change, so setting the same value repeatedly does not fill the log.
  if (gnConfessingFlag.exchange(flag) != flag)
    DebugLog("ktv/confession", __LINE__, "confess SetConfessingFlag gnConfessingFlag == %d\n", flag);
}
int GetConfessSecVideoFlag() { return gnConfessSecVideoFlag; }
void SetConfessSecVideoFlag(int kind) { gnConfessSecVideoFlag = kind; }

std::shared_ptr<const ConfessRecord> ConfessingData() {
  std::lock_guard guard(recordLock);
  return pConfessingData;
}

void SetConfessingData(std::shared_ptr<const ConfessRecord> record) {
  std::lock_guard guard(recordLock);
  // The swap leaves the old record in the parameter, which is released after the lock.
  pConfessingData.swap(record);
}

}  // namespace ktv
