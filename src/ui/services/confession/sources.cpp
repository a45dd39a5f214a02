/*
 * Gathers what the confession pages need from three places: the venue's task list gives the paths
 * of the confession videos, data.json on the web server names pictures and videos, and the cloud
 * gives past confessions and the address for the QR code. LoadConfessSources asks for the tasks
 * first and then uses them to turn the video names of data.json into paths. HasAllVideos later
 * checks those paths against the video servers. Nothing is kept between calls, so the callers hold
 * the results.
 */
#include "ui/services/confession/sources.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewCourtshipConfess";
constexpr char szDatajsonpath[] = "C:/Kavimor/Apache/htdocs/starprofess",
               szDatajsonlastpath[] = "starprofess", szDatajsonName[] = "data.json";
constexpr size_t kMostFiles = 50, kMostPreviews = 5, kMostRecords = 200;

Json FetchDescription() {
  const std::string url =
      CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), szDatajsonlastpath, szDatajsonName);
  char* bytes = nullptr;
  int32_t length = 0;
  const bool fetched = GetFileFromApache(&bytes, url.c_str(), &length) > 0;
  // Takes the buffer before the result is looked at, so that it is released on failure too.
  const HeapBlock<char> file(bytes);
  if (!fetched) {
    KRDebugFunction(kSource, __LINE__, "confess GetFileFromApache data.json error !!\n");
    return {};
  }
  Json description = Json::ParseGbk({bytes, size_t(length)});
  if (!description) KRDebugFunction(kSource, __LINE__, "confess ERROR: cJSON_Parse json == NULL\n");
  return description;
}

JsonValue ListIn(JsonValue object, const char* key) {
  const JsonValue list = object[key];
  if (!list)
    KRDebugFunction(kSource, __LINE__, "confess ERROR: cJSON_GetObjectItem pArray == NULL\n");
  else if (list.Size() < 1)
    DebugLog(kSource, __LINE__, "confess ERROR: cJSON_GetArraySize nTotal == %d\n", list.Size());
  return list;
}

// A value that is no text gives an empty path, not the path of the bare folder.
std::string InFolder(JsonValue file) { return file.IsText() ? szDatajsonpath + ("/" + file.Text()) : ""; }

}  // namespace

// ---- The venue

Answer<CloudTaskRecord> KRGetCourtshipConfessResourcespath() {
  constexpr int kConfessionVideos = 2;
  return Query<CloudTaskRecord>(Ask::kVenue, CommandText("GetCloud_TasklistInfo tasktype:%d STBIP:%s\r\n\r\n",
                                                         kConfessionVideos, m_szMyIP));
}

// The loop runs on after a match, so of two tasks with the same name the later one gives the path.
std::string CourtshipConfessGetVideoPathByTaskname(std::string_view name, CloudTasks tasks) {
  std::string path;
  for (const CloudTaskRecord& task : tasks) {
    if (gbk::Field(task.name) != name) continue;
    path = gbk::Field(task.path);
    DebugLog(kSource, __LINE__, "taskname == %s videopath == %s\n", std::string(name).c_str(), path.c_str());
  }
  return path;
}

// The first entry with the name decides. The caller's own values serve as fallbacks for the two
// times, and without a match both stay as they were.
bool CourtshipConfessShowNameTimeDatajson(std::string_view name, int32_t& start, int32_t& end) {
  const Json description = FetchDescription();
  for (JsonValue video : ListIn(description, "propose_video")) {
    if (!video["name"].IsText() || video["name"].Text() != name) continue;
    start = video["time1"].Int(start);
    end = video["time2"].Int(end);
    return true;
  }
  return false;
}

std::optional<ConfessSourceData> CourtshipConfessParseJsonString(JsonValue description, CloudTasks tasks) {
  if (!description) return {};
  ConfessSourceData sources;
  sources.BgPic1 = InFolder(description["bg1"]);
  sources.BgPic2 = InFolder(description["bg2"]);
  // The order of the reads below therefore counts. An empty star_list before a filled
  // propose_video does no harm, but an other_video that is there and empty makes the whole result
  // empty, whatever the others hold.
  bool isUsable = true;  // the last list that is there decides
  auto read = [&](const char* key, std::vector<std::string>& paths, size_t most, auto pathOf) {
    const JsonValue list = ListIn(description, key);
    if (list) isUsable = list.Size() > 0;
    for (JsonValue entry : list) {
      if (paths.size() < most) paths.push_back(pathOf(entry));
    }
  };
  // A name that the venue does not know becomes an empty path, which stays in the list, so
  // HasAllVideos asks for it as well.
  auto video = [&](JsonValue name) {
    return name.IsText() ? CourtshipConfessGetVideoPathByTaskname(name.Text(), tasks) : "";
  };
  read("star_list", sources.StarPicNmList, kMostFiles, InFolder);
  read("pre_video", sources.PreVideoNmList, kMostPreviews, video);
  read("propose_video", sources.ConVideoNmList, kMostFiles,
       [&](JsonValue entry) { return video(entry["name"]); });
  read("other_video", sources.ConVideosecNmList, kMostFiles, video);
  if (!isUsable) return {};
  return sources;
}

std::optional<ConfessSourceData> LoadConfessSources() {
  // The parser gets a view of these records, so the answer must live until it returns. Without
  // tasks data.json is not fetched at all.
  const auto tasks = KRGetCourtshipConfessResourcespath();
  if (!tasks.empty()) return CourtshipConfessParseJsonString(FetchDescription(), tasks.records());
  KRDebugFunction(kSource, __LINE__, "confess KRGetCourtshipConfessResourcespath error !!\n");
  return {};
}

// Null if there is no image object, no bytes, or bytes that do not load as a picture.
PicturePtr CourtshipConfessLoadImageFormDC(const std::string& path) {
  PicturePtr image(KRImageCreate());
  char* bytes = nullptr;
  const int length = image ? GetFileWithPath(path.c_str(), &bytes) : 0;
  if (length > 0) return KRImageLoadPicFromBuff(image.get(), bytes, length) ? std::move(image) : nullptr;
  KRDebugFunction(kSource, __LINE__, "GetFileWithPath  === ERROR !!\n");
  return nullptr;
}

// ---- The video servers

bool CheckVideoFileExistInAllMainVideoServer(const std::string& path, std::string& lackingServer) {
  constexpr int kNotUsable = 1, kUsable = 2, kNoMore = 3, kQueryPort = 3233;
  const std::string question = CommandText("CheckFileExistWithPath FilePath:%s\r\n\r\n", path.c_str());
  for (int n = 0;; ++n) {
    std::string server;
    int id = 0;
    const int state = GetConnectedMainServerByNum(server, id, n);
    DebugLog(kSource, __LINE__, "nReCode == %d szIP == %s \n", state, server.c_str());
    if (state == kNotUsable) continue;
    if (state != kUsable) return state == kNoMore;
    if (GetMainDatabaseSql(question, nullptr, 0, server, kQueryPort) > 0) continue;
    lackingServer = server;
    return false;
  }
}

// Stops at the first path that fails. The parser's limits allow 5 + 50 + 50 = 105 paths, and the
// servers are asked for one after the other, so this can take long.
bool HasAllVideos(const ConfessSourceData& sources) {
  const std::pair<const char*, const std::vector<std::string>&> lists[] = {
      {"Pre", sources.PreVideoNmList}, {"Fir", sources.ConVideoNmList}, {"Sec", sources.ConVideosecNmList}};
  for (const auto& [kind, paths] : lists) {
    for (size_t n = 0; n < paths.size(); ++n) {
      DebugLog(kSource, __LINE__, "%s confess video szVideoPath %zu == %s\n", kind, n, paths[n].c_str());
      std::string server;
      if (CheckVideoFileExistInAllMainVideoServer(paths[n], server)) continue;
      DebugLog(kSource, __LINE__, "%s confess video szVideoPath == %s  not exist  in video server == %s \n",
               kind, paths[n].c_str(), server.c_str());
      return false;
    }
  }
  return true;
}

// ---- The cloud

std::optional<PastConfessions> CourtshipConfessRecordListParseJsonString(JsonValue reply) {
  constexpr size_t kLongestAddress = 511, kLongestShown = 50;
  const JsonValue entries = ListIn(reply, "data");
  if (entries.Size() < 1) return {};
  PastConfessions past;
  // A later entry overrides an earlier one: its qr_url replaces the address, and its
  // propose_record replaces the whole list instead of adding to it.
  for (JsonValue entry : entries) {
    if (entry["qr_url"].IsText()) past.QrUrl = gbk::Cut(entry["qr_url"].Text(), kLongestAddress);
    if (!entry["propose_record"].IsArray()) continue;
    past.ConfessRecordList.clear();
    for (JsonValue text : entry["propose_record"]) {
      if (past.ConfessRecordList.size() == kMostRecords) break;
      past.ConfessRecordList.emplace_back(gbk::Cut(text.Text(), kLongestShown));
    }
  }
  return past;
}

std::optional<PastConfessions> AskPastConfessions() {
  constexpr int kUnknownVenue = 444;
  // Without venue details the question still goes out, with kUnknownVenue as its ktvid.
  const auto venue = VenueInfo();
  // This service has "&" where others have "?".
  const WebReply reply =
      AskCloud(CloudAddress(Cloud::kData, CommandText("/propose/index&ktvid=%d&roomip=%s",
                                                      venue ? venue->ktvid : kUnknownVenue, m_szMyIP)));
  if (reply.answered) return CourtshipConfessRecordListParseJsonString(reply.Parse());
  KRDebugFunction(kSource, __LINE__, "confess RecordListParseJsonString GetMsgInfoByHttp ERROR !!\n");
  return {};
}

}  // namespace ktv
