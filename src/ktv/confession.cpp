#include "ktv/confession.h"

#include <mutex>

namespace ktv {

static SharedInt gnConfessingFlag{0}, gnConfessSecVideoFlag{0};
SharedInt gnConfessChoosesVideo{0}, gnConfessVideoTime{0};
static std::mutex recordLock;
static std::shared_ptr<const ConfessRecord> pConfessingData;

int GetConfessingFlag() { return gnConfessingFlag; }
void SetConfessingFlag(int flag) { gnConfessingFlag = flag; }
int GetConfessSecVideoFlag() { return gnConfessSecVideoFlag; }
void SetConfessSecVideoFlag(int kind) { gnConfessSecVideoFlag = kind; }

std::shared_ptr<const ConfessRecord> ConfessingData() {
  std::lock_guard guard(recordLock);
  return pConfessingData;
}

void SetConfessingData(std::shared_ptr<const ConfessRecord> record) {
  std::lock_guard guard(recordLock);
  pConfessingData.swap(record);
}

}  // namespace ktv
