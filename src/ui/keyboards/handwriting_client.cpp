/*
 * Asks the recogniser over a socket and puts what it finds into the current page. The calls belong
 * in this order: AddPageFilter notes the page and its filter in the question, GetTabletData sends
 * the question and collects block and records, and ListTabletRecords turns the records into the
 * page's list. The first and the last work on gpCurClientView; the one between takes its page data
 * from the question alone, so the page may change while it waits.
 */
#include "ui/keyboards/handwriting_client.h"

#include <algorithm>
#include <cstring>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/connection.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/records.h"
#include "ui/keyboards/song_filter.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "test/ViewTablet";
constexpr int kPort = 392, kPatience = 10'000, kRecordsPatience = 5'000;

// ForSingers looks at question.page, so AddPageFilter must have run for a list question. A new
// character gives 2 on a singers' page and 3 elsewhere; without forList it is 1 whatever the task.
int SearchType(const TabletQuestion& question) {
  if (!question.forList) return 1;
  const bool singers = question.ForSingers();
  switch (question.task) {
    case TabletTask::kNewCharacter:
      return singers ? 2 : 3;
    case TabletTask::kCandidates:
      return singers ? 5 : 4;
    case TabletTask::kSearchAgain:
      return singers ? 7 : 6;
  }
  return 1;
}

// The items go out as they lie in memory, so their layout is the format of the request.
template <typename Item>
void Append(std::string& bytes, const std::vector<Item>& items) {
  bytes.append(reinterpret_cast<const char*>(items.data()), items.size() * sizeof(Item));
}

// Fields that aren't set here stay zero.
SongRecord ToSongRecord(const MediaRecord92& from) {
  SongRecord song = {};
  song.dwSongID = from.dwSongID;
  gbk::Copy(song.szMediaSerialNo, gbk::Field(from.szMediaSerialNo));
  song.btMediaType = from.btMediaType;
  song.btMediaGroup = from.btMediaGroup;
  gbk::Copy(song.szSongName, gbk::Field(from.szSongName));
  song.btFileKind = from.btCanScore;
  song.btLanguage = from.btLanguage;
  gbk::Copy(song.szSongerName1, gbk::Field(from.szSongerName1));
  gbk::Copy(song.szSongerName2, gbk::Field(from.szSongerName2));
  song.dwSongerID = from.dwSongerID;
  return song;
}

// As many whole records as there are, through `convert`, in a block for the page.
template <typename From, typename To, typename Convert>
int Hand(WindowRecord& view, const std::vector<char>& bytes, Convert convert) {
  // The division drops a broken record at the end: 250 bytes of records of 100 give 2.
  const size_t count = bytes.size() / sizeof(From);
  auto* list = count ? static_cast<To*>(calloc(count, sizeof(To))) : nullptr;
  // Without a whole record, or without memory, the page keeps the list and count it had.
  if (!list) return 0;
  for (size_t i = 0; i < count; ++i) {
    From record;
    memcpy(&record, bytes.data() + i * sizeof(From), sizeof record);
    list[i] = convert(record);
  }
  view.pData.reset(list);
  view.lDBTotal = int32_t(count);
  return view.lDBTotal;
}

}  // namespace

void AddPageFilter(TabletQuestion& question) {
  question.page = ModuleOf(gpCurClientView);
  const PageStackRecord& filter = FilterOf(gpCurClientView);
  switch (question.page & 0xfff00000) {
    case kSingerSongsPage:
      question.singer = filter.nSelectID;
      break;
    case kThemeSongsPage:
      question.type = filter.nSelectID;
      break;
    case kNewSongsPage:
      question.isNewSong = 1;
      break;
    case kAllSongsPage:
    case kMedleyPage:
      break;
    // Other pages send no filter, but question.page is already set, and ListTabletRecords compares
    // it.
    default:
      return;
  }
  question.length = filter.wNameLength;
}

std::string TabletRequestBytes(const TabletQuestion& question) {
  TabletRequest head = {};
  gbk::Copy(head.szInput, question.text);
  head.bMark = 1;
  head.nSearchType = SearchType(question);
  head.nNotSearch = !question.search;
  head.nEditIndex = question.corrects;
  head.nIsNewSong = question.isNewSong;
  head.nLength = question.length;
  head.nTypeID = question.type;
  head.nActorID = question.singer;

  const bool isNew = question.task == TabletTask::kNewCharacter;
  std::vector<HandWritePoint> points;
  if (isNew) {
    points = question.points;
    // One place is kept for the end mark, so at most 5119 drawn points go out. Three points become
    // four, and nCount is 16.
    points.resize(std::min(points.size(), kMostPoints - 1));
    points.push_back({-1, -1});
  }
  head.nCount = int32_t(points.size() * sizeof(HandWritePoint));
  std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
  // These lie between block and points, and nCount leaves them out.
  if (isNew && question.forList) Append(bytes, question.characters);
  Append(bytes, points);
  return bytes;
}

std::optional<TabletAnswer> GetTabletData(const TabletQuestion& question, const Worker& worker) {
  // Connecting, sending and receiving the block share this one deadline; the records get their
  // own.
  const int64_t deadline = MonotonicMs() + kPatience;
  const std::string request = TabletRequestBytes(question);
  TabletRequest head;
  Descriptor server;
  Io state = Connect(server, gKtvsvrip.Get(), kPort, deadline, &worker);
  if (state == Io::kDone) state = SendAll(server.get(), request.data(), request.size(), deadline, &worker);
  if (state == Io::kDone)
    state = ReceiveAll(server.get(), &head, sizeof head, {.deadline = deadline}, nullptr, &worker);
  if (state != Io::kDone) {
    DebugLog(kLog, __LINE__, "the recogniser doesn't answer: %d", int(state));
    return {};
  }

  TabletAnswer answer;
  constexpr size_t kLongestText = 18, kLongestCandidates = 20;
  answer.text = gbk::Cut(gbk::Field(head.szInput), kLongestText);
  answer.candidates = gbk::Cut(gbk::Field(head.szCandidate), kLongestCandidates);
  DebugLog(kLog, __LINE__, "nCount = %d", head.nCount);

  // What was announced is not believed before it has come.
  const int64_t end = MonotonicMs() + kRecordsPatience;
  // A negative count is taken as 0, and the answer then has text but no records. 40000 bytes come
  // as 16384, 16384 and 7232, and memory grows only with what has arrived.
  for (size_t left = size_t(std::max(head.nCount, 0)); left > 0;) {
    char block[16384];
    const size_t size = std::min(left, sizeof block);
    if (ReceiveAll(server.get(), block, size, {.deadline = end}, nullptr, &worker) != Io::kDone) {
      KRDebugFunction(kLog, __LINE__, "the recogniser's records broke off");
      return {};
    }
    answer.records.insert(answer.records.end(), block, block + size);
    left -= size;
  }
  return answer;
}

bool ListTabletRecords(const TabletQuestion& question, const TabletAnswer& answer) {
  WindowRecord* view = gpCurClientView;
  // The guest may have gone to another page since the question; its list must not be replaced.
  if (!view || view->dwModuleID != question.page) return false;
  if (question.ForSingers())
    return Hand<ActorRecord, ActorRecord>(*view, answer.records, [](const ActorRecord& r) { return r; }) > 0;
  if (Hand<MediaRecord92, SongRecord>(*view, answer.records, ToSongRecord) == 0) return false;
  gnSearchID = question.page == kSingerSongsPage ? 0x44 : 4;
  return true;
}

}  // namespace ktv
