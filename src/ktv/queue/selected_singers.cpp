/*
 * Keeps a ranking of singers by how often they were chosen, in one vector that a lock guards. An
 * edit changes the vector and copies it to its wire form under that lock; the main box then sends
 * the copy to the client boxes. A client box passes a new choice on to the main box instead of
 * counting it, and replaces its whole vector when a list arrives.
 */
#include "ktv/queue/selected_singers.h"

#include <algorithm>
#include <iterator>

#include "device/box.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/engine/engine.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/selected_singers";
constexpr size_t kNameSize = sizeof(ActorWire::name);

struct Singer {
  std::string name;
  int count;
};
using Singers = std::vector<Singer>;

CriticalSection gActorsChainCrtSec = PTHREAD_MUTEX_INITIALIZER;
Singers gSingers;  // most chosen first; among equals, who got there first

// Names are cut to the wire field's width before they are stored or looked up, so a long name
// finds its own entry again. Null becomes an empty name.
std::string Fitting(const char* name) { return std::string(gbk::Cut(name ? name : "", kNameSize)); }

Singers::iterator Find(const std::string& name) {
  return std::find_if(gSingers.begin(), gSingers.end(),
                      [&](const Singer& singer) { return singer.name == name; });
}

// Reads gSingers, so the caller must hold gActorsChainCrtSec.
std::vector<ActorWire> Copies() {
  std::vector<ActorWire> copies(gSingers.size());
  for (size_t i = 0; i < copies.size(); ++i) {
    gbk::Copy(copies[i].name, gSingers[i].name);
    copies[i].count = gSingers[i].count;
  }
  return copies;
}

// Changes the list under its lock and hands the new one to the client boxes.
template <typename Function>
int Change(Function function) {
  int result;
  std::vector<ActorWire> copies;
  {
    LockGuard held(gActorsChainCrtSec);
    result = function();
    copies = Copies();
  }
  // Outside the lock, so readers of the list need not wait for the sending.
  if (gBoxType == kMainBox) ClientActorList(std::move(copies));
  return result;
}

}  // namespace

int InsertActors2Chain(const char* name) {
  KRDebugFunction(kLog, __LINE__, "Insert a actor to actors chain ...");
  if (!name || !*name) return 0;
  if (gBoxType == kClientBox) {
    KRKtvAppendActor(name);
    return 1;
  }
  std::string fitting = Fitting(name);
  return Change([&] {
    auto at = Find(fitting);
    // A new singer starts with 0 at the end, because the next line counts this choice for old and
    // new alike.
    if (at == gSingers.end()) at = gSingers.insert(at, {fitting, 0});
    const int count = ++at->count;
    // Looks towards the front for the nearest singer with at least the new count and moves this
    // one right behind it. With 5, 3, 3, 2, choosing the second 3 gives 5, 4, 3, 2.
    auto higher = std::find_if(std::make_reverse_iterator(at), gSingers.rend(),
                               [count](const Singer& before) { return before.count >= count; });
    std::rotate(higher.base(), at, std::next(at));
    return 1;
  });
}

int DecActorFromChain(const char* name) {
  KRDebugFunction(kLog, __LINE__, "Decrease actor times to actors chain ...");
  std::string fitting = Fitting(name);
  return Change([&] {
    auto at = Find(fitting);
    // An unknown name still returns 1 here, whereas RemoveActorFromChain returns 0.
    if (at == gSingers.end()) return 1;
    const int count = --at->count;
    if (count <= 0) return gSingers.erase(at), 1;
    // Moves back past higher counts only, so it lands ahead of its equals: 4, 4, 3 becomes 4, 3, 3
    // with this singer in the middle.
    auto lower = std::find_if(std::next(at), gSingers.end(),
                              [count](const Singer& after) { return after.count <= count; });
    std::rotate(at, std::next(at), lower);
    return 1;
  });
}

int RemoveActorFromChain(const char* name) {
  std::string fitting = Fitting(name);
  return Change([&] {
    auto at = Find(fitting);
    if (at == gSingers.end()) return 0;
    gSingers.erase(at);
    return 1;
  });
}

void DestroyActorsChain() {
  Change([] { return gSingers.clear(), 1; });
}

void ClientBoxUpdateActorsList(const std::vector<ActorWire>& singers) {
  // Built before the lock is taken. The old list ends up in here and is freed after the lock,
  // which was declared later.
  Singers received;
  for (const ActorWire& singer : singers)
    received.push_back({std::string(gbk::Field(singer.name)), singer.count});
  LockGuard held(gActorsChainCrtSec);
  gSingers.swap(received);
}

int GetActotsCount() {
  LockGuard held(gActorsChainCrtSec);
  return static_cast<int>(gSingers.size());
}

int GetActorName(int n, std::string& name, int& count) {
  LockGuard held(gActorsChainCrtSec);
  // Checked under the lock that covers the read, since the list may have shrunk after
  // GetActotsCount. Out of range, name and count stay as they were.
  if (n < 0 || n >= static_cast<int>(gSingers.size())) return 0;
  name = gSingers[n].name;
  count = gSingers[n].count;
  return 1;
}

}  // namespace ktv
