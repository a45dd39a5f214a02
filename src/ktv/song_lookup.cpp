#include "ktv/song_lookup.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/query.h"
#include "ktv/song_list.h"

namespace ktv {
namespace {

// Reply of "Lookup_MediaBySerialNo".
struct [[gnu::packed]] SongReply {
  int32_t mediaId;
  char serialNo[10];
  uint8_t kind;
  uint8_t attribute;
  char name[40];
  char singers[2][16];
  char rest[4];
};
static_assert(sizeof(SongReply) == 92);

void Put(std::string* out, const std::string& text) {
  if (out) *out = text;
}

void Put(int* out, int value) {
  if (out) *out = value;
}

}  // namespace

SongFacts LookUpSong(std::string_view serialNo) {
  SongFacts song;
  auto answer = Query<SongReply>(Ask::kVenue, CommandLine("Lookup_MediaBySerialNo").Add("SerialNo", serialNo).End());
  if (answer.empty()) return song;
  const SongReply& reply = answer[0];
  song.found = true;
  song.mediaId = reply.mediaId;
  song.kind = reply.kind;
  song.attribute = reply.attribute;
  song.name = gbk::Field(reply.name);
  song.singer1 = gbk::Field(reply.singers[0]);
  song.singer2 = gbk::Field(reply.singers[1]);
  return song;
}

int GetMediaInfoBySerialNO(const char* serialNo, std::string* outName, int* outKind, int* outMediaId,
                           int* outAttribute) {
  if (!serialNo) return -1;
  if (!*serialNo) {
    Put(outMediaId, -1);
    return -1;
  }
  SongFacts song = LookUpSong(serialNo);
  Put(outName, song.name);
  Put(outKind, song.kind);
  Put(outMediaId, song.mediaId);
  Put(outAttribute, song.attribute);
  return 0;
}

int GetSongerNameBySerialNO(const char* serialNo, std::string* outSinger1, std::string* outSinger2) {
  if (!serialNo || !*serialNo) return -1;
  SongFacts song = LookUpSong(serialNo);
  if (!song.found) return 0;
  Put(outSinger1, song.singer1);
  Put(outSinger2, song.singer2);
  return 0;
}

int GetCurrentSongName(std::string& outName, uint8_t& outMediaType) {
  uint32_t id;
  return GetPlayingMedia(id, outName, outMediaType);
}

}  // namespace ktv
