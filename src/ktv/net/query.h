// Questions to the venue's and the cloud's servers: one connection, one request text, one reply.
//
// New code uses Query<Record>(), QueryStatus() and QueryJson(), which also say whether a server answered. The
// named functions below give the same as a number and a block that the caller frees.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "device/krstring.h"

namespace ktv {

// Whom to ask. Each kind has its own retries: see the table in query.cpp.
enum class Ask {
  kVenue,            // song database: GetDatabase
  kVenueFiles,       // its fonts and dictionaries, which may be long
  kAllVenueServers,  // every usable one in turn, for updates: GetDatabaseAllServer
  kBusiness,         // drinks and bills: GetDatabaseForNewDrink
  kBusinessPay,      // payments, a status comes back as it is: GetDatabaseForNewDrinkPay
  kRecordServer,     // GetDatabaseRecordServer
  kPictures,         // users' photos: GetDatabaseForMasterPic
  kInternet,         // accounts, recordings' community, activities: GetDatabaseForVexeL
  kCloudDownload,    // GetDatabase_CloudSong
  kCloudSongs,       // GetDatabase_CloudKtvSong
  kService,          // GetDatabase_KavimorService
  kUserDictionary,   // fonts and input indexes from the database server: GetDatabaseForUserDictionary
};

// The records of a reply, in the block they were received into.
template <typename Record>
class Answer {
 public:
  bool answered = false;  // some server sent a whole reply, whatever it says
  int total = 0;          // the count or status it sent; 0 or less when nobody answered

  const Record* begin() const { return records_.get(); }
  const Record* end() const { return records_.get() + count_; }
  size_t size() const { return count_; }
  bool empty() const { return count_ == 0; }
  const Record& operator[](size_t i) const { return records_.get()[i]; }
  std::span<const Record> records() const { return {records_.get(), count_}; }

  void Take(void* block, size_t count) {
    records_.reset(static_cast<Record*>(block));
    count_ = block ? count : 0;
  }
  Record* release() {
    count_ = 0;
    return records_.release();
  }  // the caller frees it with free()

 private:
  std::unique_ptr<Record[], FreeBlock> records_;
  size_t count_ = 0;
};

struct TextAnswer {
  bool answered = false;
  int total = 0;     // the length it announced, or a status of 0 or less
  std::string text;  // UTF-8 as it came, for Json::Parse
};

struct RawAnswer {
  bool answered = false;
  bool reached = false;   // a server has taken the connection: it may have the request
  bool hungUp = false;    // the server closed the line without a byte of an answer
  bool isLate = false;    // it has the request, and was silent for as long as anybody waits
  int result = 0;         // as the named function of this kind returns it
  void* block = nullptr;  // malloc
  size_t count = 0;       // records in the block
};
RawAnswer QueryRaw(Ask whom, std::string_view request, int recordSize, int most = 0);

// `most` above 0 limits how many records are read (kInternet only); `total` is then still the whole length.
template <typename Record>
Answer<Record> Query(Ask whom, std::string_view request, int most = 0) {
  static_assert(std::is_trivially_copyable_v<Record>, "records come raw off the wire");
  RawAnswer raw = QueryRaw(whom, request, sizeof(Record), most);
  Answer<Record> answer;
  answer.answered = raw.answered;
  answer.total = raw.result;
  answer.Take(raw.block, raw.count);
  return answer;
}

struct Status {
  bool answered = false;
  int value = 0;        // count or status; 0 or less when nobody answered
  bool isLate = false;  // a server has the request and keeps the line: it may still do it
};
Status QueryStatus(Ask whom, std::string_view request);
// For what nobody would repeat: it is sent even if the panel has just waited for that server in vain. One that
// its table gives to nobody is not asked.
Status TellServer(Ask whom, std::string_view request);

// kCloudSongs and kService. An order is not put again to a server that hangs up.
TextAnswer QueryJson(Ask whom, std::string_view request, bool isOrder = false);

// --- The named functions. `out` (may be null) receives the block of records, null unless the result is above
// 0. --- Results: above 0 the count; 0 nothing found or nobody to ask; -2 no connection or no reply; -3
// broken off among the records; other negative values are the server's own status. Functions marked (0) turn
// negative results into 0.

int GetDatabase(std::string_view text, void** out, int recordSize);    // (0) next server after a failure
int GetADDatabase(std::string_view text, void** out, int recordSize);  // (0)
int GetDatabaseForNewDrink(std::string_view text, void** out, int recordSize);  // (0)
int GetDatabaseForNewDrinkPay(std::string_view text, void** out, int recordSize);
int GetDatabaseForDrink_New(std::string_view text, void** out,
                            int recordSize);  // (0) the reply names its record size
int GetDatabaseForDrinkPay_New(std::string_view text, void** out, int recordSize);
int GetDatabaseRecordServer(std::string_view text, void** out, int recordSize);
int GetDatabaseForMasterPic(std::string_view text, void** out, int recordSize);  // (0)
int GetDatabaseForVexeL(std::string_view text, void** out, int recordSize, int nIsGetTotal = 0);
int GetDatabaseAllServer(std::string_view text, void** out,
                         int recordSize);  // (0) every usable server, last result
int GetDatabase_ByGroupID(std::string_view text, void** out, int recordSize, int group);  // (0)
int GetDatabase_CloudSong(std::string_view text, void** out, int recordSize);             // (0)
int GetDatabase_Upload(std::string_view text, void** out, int recordSize);                // (0)
int GetDatabase_CloudKtvSong(std::string_view text, void** out, int recordSize);
int GetDatabase_KavimorService(std::string_view text, void** out, int recordSize);
int GetDatabaseForUserDictionary(std::string_view text, void** out, int recordSize);
int GetDatabase_CloudKtvSong_Json(std::string_view text,
                                  char** outText);  // outText: GBK, the caller frees it
int GetDatabase_KavimorService_Json(std::string_view text, char** outText);

// One attempt each.
int GetDatabaseSql(std::string_view text, void** out, int recordSize, int port);
int GetDatabaseSQLForNewDrink(std::string_view text, void** out, int recordSize, int port, int waitSeconds);
int GetDatabaseSQLForDrink_New(std::string_view text, void** out, int recordSize, int port, int waitSeconds);
int GetInternetDatabaseSql(std::string_view text, void** out, int recordSize, int ignored, int port,
                           int nIsGetTotal);
int GetMainDatabaseSql(std::string_view text, void** out, int recordSize, std::string_view address, int port);
int GetDatabaseRecordServerSQL(std::string_view text, void** out, int recordSize, std::string_view address,
                               int port);
int GetDatabaseForMasterPicSQL(std::string_view text, void** out, int recordSize, int port);
int GetDatabaseSqlAllServer(std::string_view text, void** out, int recordSize, int port,
                            std::string_view address);
int GetDatabaseSql_ByGroupID(std::string_view text, void** out, int recordSize, int port, int group, int k);
int GetDatabaseSql_CloudSong(std::string_view text, void** out, int recordSize, int port);
int GetDatabaseSql_Upload(std::string_view text, void** out, int recordSize, int port);
int GetDatabaseByIP(std::string_view text, void** out, int recordSize, std::string_view address);

extern std::atomic<int> gnConnectInternet;  // 1: the last question to the internet services reached them

// --- Other transports ---

// Partner system: `frame` begins with its own length in decimal. The whole reply, zero-ended; the caller
// frees it.
int GetTovelDataFromServer(std::string_view frame, char** out, std::string_view address, int port);
// A song's stored volume; 0: answered (or nobody to ask), a value of 0 leaves outValue alone.
int GetVolumeDatabase(std::string_view serial, int* outValue);
int GetVolumeDatabaseSql(std::string_view serial, int* outValue);
int GetDataFromSQLWithTime(std::string_view text, void** out, int recordSize, std::string_view address,
                           int waitSeconds);
// 1: the file was fetched and stands whole at localPath.
int DownloadFileFromDatabase(std::string_view serverPath, std::string_view localPath,
                             std::string_view address, int waitSeconds);
// Above 0: the servers of the group miss the file.
int CheckMediaPathIsNotExist_ByGroupID(std::string_view text, void** out, int recordSize, int group);

}  // namespace ktv
