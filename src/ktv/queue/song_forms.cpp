/*
 * Converts a SongEntry to and from two forms for transport, the fixed-width SongWire and a JSON
 * object, and cuts its texts to the widths of the former. Two templates pair the members of an
 * entry with the fields of the record, and the function passed in decides which side is written.
 * The JSON keys are spelled out once for writing and once for reading, and the two must agree.
 * Neither form carries the script of the song name, which is worked out again after reading, nor
 * the parts of a medley.
 */
#include "ktv/queue/song_forms.h"

#include <algorithm>

#include "device/gbk.h"

namespace ktv {
namespace {

// Each text of an entry and its field.
template <typename Song, typename Wire, typename Function>
void ForEachText(Song& song, Wire& wire, Function function) {
  // A text added here is copied in both directions and also cut by CutToFields; the JSON functions
  // need it separately. Song and Wire are deduced with their const, so one list serves reading and
  // writing.
  function(song.szMediaSerialNo, wire.szMediaSerialNo);
  function(song.szSongName.text, wire.szSongName);
  function(song.singers[0], wire.singers[0]);
  function(song.singers[1], wire.singers[1]);
  function(song.RingID, wire.RingID);
  function(song.ActorNm, wire.ActorNm);
  function(song.UserNm, wire.UserNm);
  function(song.NickNm, wire.NickNm);
  function(song.AppID, wire.AppID);
  function(song.UrNmID, wire.UrNmID);
  function(song.MvUrl, wire.MvUrl);
}

// Each number that both forms have.
template <typename Song, typename Wire, typename Function>
void ForEachNumber(Song& song, Wire& wire, Function function) {
  function(song.dwSongID, wire.dwSongID);
  function(song.btMediaType, wire.btMediaType);
  function(song.btMediaGroup, wire.btMediaGroup);
  function(song.bIsPlayed, wire.bIsPlayed);
  function(song.nLang, wire.nLang);
  function(song.UserID, wire.UserID);
  function(song.SScore, wire.SScore);
  function(song.MvFlg, wire.MvFlg);
  function(song.MvTmLen, wire.MvTmLen);
  function(song.MvReTm, wire.MvReTm);
  function(song.LdPt, wire.LdPt);
}

// A medley has the names of its songs, and one of the partner's box a Chinese mark in front.
Script ScriptOfName(const SongEntry& song) {
  // Depends on MvFlg and btMediaType, so both must be filled in before the call.
  const bool isMixed = song.MvFlg == SONGPLAY_MEDLEY || song.MvFlg == SONGPLAY_DAMSONG;
  return isMixed ? Script::kMixed : ScriptOf(song.btMediaType);
}

}  // namespace

SongWire ToWire(const SongEntry& song) {
  // Zeroed first, so nothing undefined is left in fields that are not written below.
  SongWire wire = {};
  ForEachText(song, wire, [](const std::string& text, auto& field) { gbk::Copy(field, text); });
  ForEachNumber(song, wire, [](auto value, auto&& field) { field = value; });
  std::copy(song.ClimaxPt.begin(), song.ClimaxPt.end(), wire.ClimaxPt);
  return wire;
}

SongEntry FromWire(const SongWire& wire) {
  SongEntry song;
  ForEachText(song, wire, [](std::string& text, const auto& field) { text = gbk::Field(field); });
  ForEachNumber(song, wire, [](auto& value, auto field) { value = field; });
  // Only after ForEachNumber, which sets the type and flag that decide the script.
  song.szSongName.script = ScriptOfName(song);
  std::copy(std::begin(wire.ClimaxPt), std::end(wire.ClimaxPt), song.ClimaxPt.begin());
  return song;
}

void CutToFields(SongEntry& song) {
  // Never filled in: only the sizes of its fields are used.
  SongWire widths;
  // The name goes first because its cut takes the script into account. It is then shorter than its
  // field, and the loop below leaves it alone.
  song.szSongName.text = std::string(CutName(song.szSongName, sizeof widths.szSongName - 1));
  // Taken before the loop, which would shorten ActorNm by one byte more, and put back after it.
  const std::string singer(gbk::Cut(song.ActorNm, sizeof widths.ActorNm));  // fills its field, as in a record
  ForEachText(song, widths, [](std::string& text, const auto& field) {
    // Leaves at least one byte of the field free: with a field of 32 bytes, a text of 31 stays
    // whole and one of 32 is cut to 31 or less.
    if (text.size() >= sizeof field) text.resize(gbk::Cut(text, sizeof field - 1).size());
  });
  song.ActorNm = singer;
}

void AddSongTo(Json& object, const SongEntry& song) {
  // Both arrays keep the order of the entry, because SongFromJson reads them back by index: two
  // singers and five climax points.
  Json singers = Json::Array(), climax = Json::Array();
  for (const std::string& singer : song.singers) singers.Add(singer);
  for (int32_t point : song.ClimaxPt) climax.Add(point);
  object.Set("SID", song.dwSongID).Set("SerNo", song.szMediaSerialNo).Set("SgNm", song.szSongName.text);
  object.Set("SgerNm", std::move(singers)).Set("MediaTp", song.btMediaType).Set("MediaGp", song.btMediaGroup);
  object.Set("IsPlyed", song.bIsPlayed).Set("nLang", song.nLang).Set("RingID", song.RingID);
  object.Set("ActorNm", song.ActorNm).Set("UserNm", song.UserNm).Set("NickNm", song.NickNm);
  object.Set("UserID", song.UserID).Set("AppID", song.AppID).Set("UrNmID", song.UrNmID);
  object.Set("SScore", song.SScore).Set("MvFlg", song.MvFlg).Set("MvUrl", song.MvUrl);
  object.Set("MvTmLen", song.MvTmLen).Set("MvReTm", song.MvReTm).Set("LdPt", song.LdPt);
  object.Set("ClimaxPt", std::move(climax));
}

Json SongToJson(const SongEntry& song) {
  // AddSongTo fills an object it is given, so a caller with keys of its own can use that directly;
  // this is the plain case.
  Json object = Json::Object();
  AddSongTo(object, song);
  return object;
}

SongEntry SongFromJson(JsonValue object) {
  SongEntry song;
  // Read as 64 bits because the number is unsigned: 3000000000 fits in uint32_t but not in a
  // 32-bit int. SScore is read the same way.
  song.dwSongID = static_cast<uint32_t>(object["SID"].Int64());
  song.szMediaSerialNo = object["SerNo"].Text();
  song.szSongName.text = object["SgNm"].Text();
  for (int i = 0; i < 2; ++i) song.singers[i] = object["SgerNm"][i].Text();
  song.btMediaType = static_cast<uint8_t>(object["MediaTp"].Int());
  song.btMediaGroup = static_cast<uint8_t>(object["MediaGp"].Int());
  song.bIsPlayed = object["IsPlyed"].Int();
  // Read here although AddSongTo does not write it, so an object made by SongToJson has no such
  // key.
  song.entryNo = object["EntryNo"].Int();
  song.nLang = object["nLang"].Int();
  song.RingID = object["RingID"].Text();
  song.ActorNm = object["ActorNm"].Text();
  song.UserNm = object["UserNm"].Text();
  song.NickNm = object["NickNm"].Text();
  song.UserID = object["UserID"].Int();
  song.AppID = object["AppID"].Text();
  song.UrNmID = object["UrNmID"].Text();
  song.SScore = static_cast<uint32_t>(object["SScore"].Int64());
  song.MvFlg = object["MvFlg"].Int();
  song.MvUrl = object["MvUrl"].Text();
  song.MvTmLen = object["MvTmLen"].Int();
  song.MvReTm = object["MvReTm"].Int();
  song.LdPt = object["LdPt"].Int();
  // Has to follow MediaTp and MvFlg above: a medley gets the mixed script whatever its media type
  // says.
  song.szSongName.script = ScriptOfName(song);
  for (int i = 0; i < 5; ++i) song.ClimaxPt[i] = object["ClimaxPt"][i].Int();
  return song;
}

}  // namespace ktv
