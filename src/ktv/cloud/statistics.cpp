/*
 * Collects what guests do as small events and sends them from two threads of its own. The Save
 * functions copy their arguments into an event, push it on the queue of its kind and return. The
 * uploader takes one event from each queue in a round and has it build its JSON only then; the
 * poster does the same for usage points with a separate cloud address. A page visit stays in
 * pendingVisit, under visitLock, until its end is known, and becomes an event after that.
 */
#include "ktv/cloud/statistics.h"

#include <array>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/film_catalogue.h"
#include "ktv/cloud/module_list.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/room/room_state.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/statistics";
constexpr int kRetryMs = 5'000;
constexpr size_t kMostWaiting = 20'000;  // of one kind, when the server is away for long

Worker uploader, poster;

// Events of one kind in their order. The lock is held for a push or a pop only, never while something is
// sent.
template <typename Event>
class EventQueue {
 public:
  // At the limit the event at the front makes room for the new one. The wake comes after the push,
  // so that a woken thread finds the event. Both threads are woken whichever queue it was; the one
  // with nothing to do finds its queues empty and sleeps again.
  void Push(Event event, bool inFront = false) {
    {
      std::lock_guard hold(lock_);
      if (events_.size() >= kMostWaiting) events_.pop_front();
      if (inFront)
        events_.push_front(std::move(event));
      else
        events_.push_back(std::move(event));
    }
    uploader.Wake();
    poster.Wake();
  }
  std::optional<Event> Pop() {
    std::lock_guard hold(lock_);
    if (events_.empty()) return std::nullopt;
    std::optional<Event> first = std::move(events_.front());
    events_.pop_front();
    return first;
  }
  // Returns an event that could not be sent to the front, so it is the next one tried. It wakes
  // nobody: the uploader calls this just before its pause, which a wake could cut short.
  void PutBack(Event event) {
    std::lock_guard hold(lock_);
    events_.push_front(std::move(event));
  }

 private:
  std::mutex lock_;
  std::deque<Event> events_;
};

std::string Number(int64_t n) { return std::to_string(n); }
// A null text becomes an empty one. The limit counts a terminating zero, so 12 leaves at most 11
// bytes.
std::string Text(const char* text, size_t most) { return std::string(gbk::Cut(text ? text : "", most - 1)); }

// ---- The kinds of events. Upload() gives the JSON to send; a null one: nothing to tell.

struct SongChosen {
  int type, searchId, moduleId;
  std::string serial, name, appId, uniqueNo;

  Json Upload() const {
    // The module's number wins over the one that came with the event. It is looked up when the
    // event is sent, so a table set in the meantime already counts. With neither number the event
    // is dropped.
    std::string unique = moduleId > 0 ? UniqueNoOfModule(moduleId) : "";
    if (unique.empty()) unique = uniqueNo;
    if (unique.empty()) return {};
    std::string ways;
    // Bit n of searchId stands in the list as n + 1, with a comma after each number: 5, which is
    // bits 0 and 2, gives "1,3,".
    for (int bit = 0; bit < 10; ++bit) {
      if (searchId >> bit & 1) ways += Number(bit + 1) + ",";
    }
    Json event = Json::Object();
    event.Set("datatype", Number(type)).Set("song_id", serial).Set("song_name", name).Set("app_id", appId);
    event.Set("room_ip", m_szMyIP).Set("click_mode", ways).Set("uniqueno", unique);
    return event;
  }
};

struct ModuleEvent {
  int type = 0, dataType = 0, total = 0, moduleId = 0;
  int64_t start = 0, end = 0;
  std::string exitInfo, uniqueNo;
  bool isLoop = false;

  Json Upload() const {
    // Here the event's own number comes first and the module's is the fallback, the reverse of
    // SongChosen. Without either, the event goes out as datatype 7 with the module's id in place
    // of its own type, provided that it is a loop event or the module is online; otherwise it is
    // dropped.
    std::string unique = uniqueNo.empty() ? UniqueNoOfModule(moduleId) : uniqueNo;
    Json event = Json::Object();
    if (!unique.empty()) {
      event.Set("datatype", Number(type)).Set("uniqueno", unique);
    } else if (isLoop || CheckModuleIsOnline(moduleId)) {
      event.Set("datatype", "7").Set("module_id", Number(moduleId));
    } else {
      return {};
    }
    event.Set("total", Number(total)).Set("room_ip", m_szMyIP).Set("skin_type", "0");
    event.Set("data_type", Number(dataType)).Set("stay_time", Number(end - start)).Set("exit_info", exitInfo);
    return event;
  }
};

struct FilmEvent {
  int type, entryType, seconds;
  std::string entryName, movie, className, company;

  Json Upload() const {
    if (type < 3 || type > 5) return {};
    Json event = Json::Object();
    event.Set("datatype", type)
        .Set("entry_type", entryType)
        .Set("entry_name", entryName)
        .Set("movie_name", movie);
    event.Set("class_name", className).Set("company", company).Set("play_time", Number(seconds));
    event.Set("room_ip", m_szMyIP).Set("skin_type", 0);
    return event;
  }
};

struct PlayTime {
  std::string serial;
  int seconds;

  Json Upload() const {
    Json event = Json::Object();
    event.Set("datatype", "8").Set("song_id", serial).Set("play_time", Number(seconds)).Set("skin_type", "0");
    return event;
  }
};

struct MedleyEvent {
  int type, songs, reached;
  std::string room;

  Json Upload() const {
    Json event = Json::Object();
    event.Set("datatype", Number(type)).Set("song_count", Number(songs)).Set("cut_position", Number(reached));
    event.Set("room_ip", room).Set("skin_type", "0");
    return event;
  }
};

struct PictureShown {
  std::string md5, room;
  int roomClosed;
};

EventQueue<SongChosen> songs;
EventQueue<ModuleEvent> modules, moduleLoops;
EventQueue<FilmEvent> films;
EventQueue<PictureShown> pictures;
EventQueue<PlayTime> playTimes;
EventQueue<MedleyEvent> medleys;
EventQueue<UsagePoint> usagePoints;

std::mutex visitLock;
std::optional<ModuleEvent> pendingVisit;
int64_t visitBegan = 0;  // MonotonicMs, in seconds

std::mutex numbersLock;
std::vector<ModuleUniqueNo> uniqueNumbers;

// ---- Sending

struct Round {
  bool hasSent = false, isServerAway = false;

  // An event that was sent to a server that then breaks off counts as told: nothing is counted twice.
  template <typename Event>
  void SendNext(EventQueue<Event>& queue) {
    // Once a send has failed, the remaining queues of this round are left untouched rather than
    // tried in vain.
    std::optional<Event> event = isServerAway ? std::nullopt : queue.Pop();
    if (!event) return;
    const Json upload = event->Upload();
    // A null upload does not count as a failure: the event is gone, and hasSent makes the thread
    // go on to the next one without a pause.
    isServerAway = upload && !SendStatistics(upload);
    if (isServerAway)
      queue.PutBack(std::move(*event));
    else
      hasSent = true;
  }
};

bool SendNextPicture() {
  auto event = pictures.Pop();
  if (!event) return false;
  // The picture has left its queue and is not put back, whatever the answer.
  QueryStatus(Ask::kService,
              CommandText("STBPAPERPLAYTIME filemd5:%s roomip:%s closeroom:%d bagtype:%d\r\n\r\n",
                          event->md5.c_str(), event->room.c_str(), event->roomClosed, 0));
  return true;
}

void Upload(Worker& self) {
  while (!self.Stopping()) {
    Round round;
    round.SendNext(songs);
    round.SendNext(modules);
    round.SendNext(moduleLoops);
    round.SendNext(films);
    round.hasSent |= SendNextPicture();  // to another server
    round.SendNext(playTimes);
    round.SendNext(medleys);
    // Pauses only after a round that got rid of nothing: up to 5 s when the server is away,
    // otherwise until a push wakes it. If the statistics server is away from the start and three
    // pictures wait, three rounds run without a pause and the fourth one waits.
    if (!round.hasSent && !self.Wait(round.isServerAway ? kRetryMs : -1)) return;
  }
}

void PostUsagePoints(Worker& self) {
  while (!self.Stopping()) {
    auto point = usagePoints.Pop();
    if (!point) {
      if (!self.Wait(-1)) return;
      continue;
    }
    Json clicks = Json::Object();
    clicks.Set("ModuleID", Number(point->moduleId)).Set("ModuleName", point->moduleName);
    clicks.Set("PointID", Number(point->pointId)).Set("PointName", point->pointName);
    clicks.Set("ClickCount", Number(point->clicks));
    AskCloud(CloudAddress(Cloud::kStatistics, "/DataHandle/admin.php?c=Game&a=ClickCount"), "get",
             "json=" + clicks.PrintGbk());
  }
}

// The caller holds visitLock. Clearing pendingVisit is what lets the next visit begin; without a
// pending one nothing happens.
void EndVisit(std::string_view exitInfo) {
  if (!pendingVisit) return;
  ModuleEvent visit = std::move(*pendingVisit);
  pendingVisit.reset();
  visit.exitInfo = gbk::Cut(exitInfo, 63);
  // Only type 1 with dataType 1 gets a length; for others end stays equal to start and the stay is
  // 0. The length is measured in monotonic seconds and added to start: begun at 100 and ended at
  // 130 gives a stay_time of 30.
  if (visit.type == 1 && visit.dataType == 1) visit.end = visit.start + MonotonicMs() / 1000 - visitBegan;
  modules.Push(std::move(visit));
}

ModuleEvent NewModuleEvent(int type, int dataType, int total, int moduleId, const char* uniqueNo) {
  ModuleEvent event;
  event.type = type;
  event.dataType = dataType;
  event.total = total;
  event.moduleId = moduleId;
  event.start = event.end = GetMyTickCount();
  event.uniqueNo = Text(uniqueNo, 16);
  return event;
}

}  // namespace

void KRSaveUpdateThread() { uploader.Start("statistics", Upload); }
void PostMaiDianThread() { poster.Start("usage points", PostUsagePoints); }
void StopStatistics() {
  uploader.Stop();
  poster.Stop();
}

void SaveSelectMediaData(int type, int, const char* serial, const char* name, const char* appId, int moduleId,
                         int searchId, const char* uniqueNo) {
  songs.Push(
      {type, searchId, moduleId, Text(serial, 12), Text(name, 64), Text(appId, 64), Text(uniqueNo, 16)});
}

void SaveSongPlayTime(const char* serial, int milliseconds) {
  // Whole seconds, rounded down: 59,999 ms count as 59.
  playTimes.Push({Text(serial, 12), milliseconds / 1000});
}

void SaveChuanShaoMediaData(int type, int count, int reached, const char* roomAddress) {
  medleys.Push({type, count, reached, Text(roomAddress, 20)});
}

void SaveMovieMaiDianData(int type, int entryType, const char* entryName, const char* movie,
                          const char* className, const char* company, int seconds) {
  films.Push({type, entryType, seconds, Text(entryName, 256), Text(movie, 128), Text(className, 32),
              Text(company, 64)});
}

int SaveShowPicData(int count, const char* md5) {
  DebugLog(kSource, __LINE__, "picture shown %d times", count);
  // Goes to the front, so the latest picture is sent first. Address and room state are those of
  // this moment, not of the time of sending.
  pictures.Push({Text(md5, 128), m_szMyIP, !gRoom.TakesOrders()}, true);
  return 0;
}

void SaveModuleData(int type, int dataType, int total, int moduleId, const char* uniqueNo) {
  std::lock_guard hold(visitLock);
  // The new page is not recorded here: if A is pending when B begins, A is pushed and B is lost,
  // and the next begin starts afresh.
  if (pendingVisit) {
    KRDebugFunction(kSource, __LINE__, "SaveModuleData pModuleSaveNode_Tmp is not null");
    EndVisit({});
    return;
  }
  pendingVisit = NewModuleEvent(type, dataType, total, moduleId, uniqueNo);
  visitBegan = MonotonicMs() / 1000;
  if (dataType == 2) EndVisit({});
}

void AddModuleDataToChain(std::string_view exitInfo) {
  // Called at each end of a visit, even when exitInfo is given, and before the lock is taken. The
  // string must outlive EndVisit, which gets a view of it.
  const std::string amongFilms = TakeMovieLastLocation();
  std::lock_guard hold(visitLock);
  EndVisit(exitInfo.empty() ? amongFilms : exitInfo);
}

void SaveModuleLoopData(int type, int dataType, int total, int moduleId, const char* uniqueNo) {
  ModuleEvent event = NewModuleEvent(type, dataType, total, moduleId, uniqueNo);
  event.isLoop = true;
  moduleLoops.Push(std::move(event));
}

void SaveOperateButtonData(int type, int dataType, int total, int moduleId, const char* buttonCode) {
  modules.Push(NewModuleEvent(type, dataType, total, moduleId, buttonCode));
}

const char* StaticUnique(int n) {
  static const auto kCodes = [] {
    std::array<char[16], kButtonCodes> codes;
    // The numbers go from 1 to 73; there is no 31.
    for (int i = 0; i < kButtonCodes; ++i)
      snprintf(codes[i], sizeof codes[i], "A1000000%02d", uint8_t(i < 30 ? i + 1 : i + 2));
    return codes;
  }();
  return n >= 0 && n < kButtonCodes ? kCodes[n] : "";
}

void SetModuleUniqueNumbers(std::span<const ModuleUniqueNo> numbers) {
  std::lock_guard hold(numbersLock);
  uniqueNumbers.assign(numbers.begin(), numbers.end());
}

std::string UniqueNoOfModule(int moduleId) {
  std::lock_guard hold(numbersLock);
  for (const ModuleUniqueNo& entry : uniqueNumbers) {
    // The first entry wins if a module is listed twice. The caller gets a copy, which a later
    // SetModuleUniqueNumbers cannot change.
    if (entry.moduleId == uint32_t(moduleId)) return std::string(gbk::Field(entry.number));
  }
  return {};
}

void InsertMaiDian(UsagePoint point) { usagePoints.Push(std::move(point)); }

}  // namespace ktv
