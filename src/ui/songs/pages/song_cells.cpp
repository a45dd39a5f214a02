#include "ui/songs/pages/song_cells.h"

#include <algorithm>
#include <cstring>

#include "device/gbk.h"
#include "ktv/queue/playlist.h"
#include "ktv/score_state.h"
#include "ui/lists/song_names.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "widget/fitting.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kTextLeft = 82, kTextWidth = 260;
constexpr uint32_t kNameColour = 0xffd2d2d2, kLineColour = 0xff787878, kQueuedColour = 0xff9999ff;

enum CellPicture { kIcon, kNotQueued, kQueued, kScoreFlag = 4, kFirstKind = 5 };

void Lay(HDC to, int x, int y, const PicDcInfo& picture) {
  if (picture.hDC)
    KRBitBltEx(to, x, y, picture.nWidth, picture.nHeight, 49, picture.hDC, 0, 0, picture.nWidth,
               picture.nHeight, to, x, y, picture.nWidth, picture.nHeight, 0, 255);
}

TextStyle NameStyle(const SongCell& song, uint32_t colour = kNameColour) { return {song.font, 20, colour}; }

std::string SingersOf(const SongRecord& song) {
  auto name = [](std::string_view field) {
    return field.starts_with("==") ? std::string(field) : SingerName(field);
  };
  std::string first = name(gbk::Field(song.szSongerName1)), second = name(gbk::Field(song.szSongerName2));
  return second.empty() ? first : first + " " + second;
}

// Language and singers, behind the badge of the video's kind.
void PaintSecondLine(const SongCell& song, int x, int y, uint32_t colour, Canvas& canvas, HDC to) {
  int offset = 0;
  if (song.kind >= 0 && song.kind < 6) {
    const PicDcInfo& badge = gSongInfoPic[kFirstKind + song.kind];
    Lay(to, x, y, badge);
    offset = badge.nWidth + 10;
  }
  const TextStyle style{1, 16, colour};
  if (song.language) {
    bool known = song.language >= 2 && song.language <= 8;
    std::string_view language = gbk::Cut(UserText(known ? 29 + song.language : 37), 13);
    canvas.Write(x + offset, y, language, style, x + offset + 120);
    offset += int(language.size() + 1) * 8;
  }
  std::string singers = song.singers;
  if (int(singers.size()) * 10 + offset > kTextWidth) {
    KRStringPtr cut(KRString_Create());
    KRString_AssignPChar(cut.get(), singers.c_str());
    ModifySongLength(cut.get(), 20, 1);
    if (View(cut.get()).size() < singers.size()) singers = std::string(View(cut.get())) + "...";
  }
  canvas.Write(x + offset, y, singers, style, std::min(x + offset + 400, kSongColumnWidth));
}

void PaintCell(const SongCell& song, int y, HDC to) {
  const int queued = song.id ? GetMediaProperty(song.id) : -1;
  const bool isQueued = queued == 1 || queued == 2;
  Lay(to, 0, y, gSongInfoPic[kIcon]);
  if (queued >= 0) Lay(to, 0, y, gSongInfoPic[isQueued ? kQueued : kNotQueued]);

  Canvas canvas(to);
  const SongCellLayout layout = LayOutName(song);
  const TextStyle style = NameStyle(song, isQueued ? kQueuedColour : kNameColour);
  const int right = kTextLeft + kTextWidth;
  const bool oneLine = layout.secondLine.empty();
  canvas.Write(kTextLeft, y + (oneLine ? 19 : 6), layout.firstLine, style, right + style.size);
  if (!oneLine) canvas.Write(kTextLeft, y + 34, layout.secondLine, style, right + style.size);
  if (layout.cut) {
    const PicDcInfo& button = gSongNameDcInfo_st[3];
    PicDcInfo released{button.hDC, button.nWidth, button.nHeight / 2};
    Lay(to, WholeNameButton().left, y + WholeNameButton().top, released);
  }
  if (song.canScore && gIsScoreThread) Lay(to, right + 9, y, gSongInfoPic[kScoreFlag]);
  PaintSecondLine(song, kTextLeft, y + layout.singerLine, isQueued ? kQueuedColour : kLineColour, canvas, to);
}

}  // namespace

// ---- The records

static SongCell VenueCell(const void* record) {
  const auto& song = *static_cast<const SongRecord*>(record);  // packed: any address will do
  SongCell cell;
  cell.name = gbk::Field(song.szSongName);
  cell.singers = SingersOf(song);
  cell.font = SongFont(song.btMediaType, 2);
  cell.kind = song.btMediaType & 15;
  cell.language = song.btLanguage ? song.btLanguage : 8;
  cell.id = song.dwSongID;
  cell.singer = song.dwSongerID;
  cell.canScore = song.btFileKind == 1;
  cell.isSound = song.btFileKind >= 2 && song.btFileKind <= 4;
  return cell;
}

// A name without its video's facts, as users and the partner's box send it.
template <typename Record>
static SongCell PlainCell(const void* record) {
  const auto& song = *static_cast<const Record*>(record);
  SongCell cell;
  cell.name = gbk::Field(song.szSongName);
  cell.singers = gbk::Field(song.szSongerName);
  cell.font = song.font < kFontIndexCount ? int(song.font) : 2;
  return cell;
}

template <typename Record>
static SongEntry EntryOf(const void* record) {
  return ToEntry(*static_cast<const Record*>(record));
}

static SongEntry PartnerEntry(const void* record) {
  const SongCell cell = PlainCell<PartnerSongRecord>(record);
  const Script script = Script(cell.font / 3);
  SongEntry entry;
  entry.btMediaType = uint8_t(int(script) << 4);
  entry.szSongName = {"[精]" + Mixed({cell.name, script}), Script::kMixed};
  entry.ActorNm = cell.singers;
  entry.MvFlg = SONGPLAY_DAMSONG;
  entry.MvUrl = gbk::Field(static_cast<const PartnerSongRecord*>(record)->playReference);
  return entry;
}

const SongForm kVenueSong = {sizeof(SongRecord), VenueCell, EntryOf<SongRecord>};
const SongForm kUserShowSong = {sizeof(ShowUserSongRecord), PlainCell<ShowUserSongRecord>,
                                EntryOf<ShowUserSongRecord>};
const SongForm kPartnerSong = {sizeof(PartnerSongRecord), PlainCell<PartnerSongRecord>, PartnerEntry};

SongList::SongList(const WindowRecord& view, const SongForm& form)
    : form_(form), size_(view.pData ? std::max(view.lDBTotal, 0) : 0) {
  const char* from = static_cast<const char*>(view.pData.get());
  bytes_.assign(from, from + size_t(size_) * form_.size);
}

const SongRecord* SongList::Song(int i) const {
  return Has(i) && &form_ == &kVenueSong ? reinterpret_cast<const SongRecord*>(At(i)) : nullptr;
}

SongCell SongList::Cell(int i) const { return form_.cell(At(i)); }

SongEntry SongList::Entry(int i) const {
  SongEntry entry = form_.entry(At(i));
  ChosenByCurrentUser(entry);
  return entry;
}

// ---- Names

KRRect WholeNameButton() {
  const PicDcInfo& picture = gSongNameDcInfo_st[3];
  const int left = kTextLeft + kTextWidth - 36, top = 20 * 3 / 2 + 1;
  return {left, top, left + picture.nWidth, top + picture.nHeight / 2};
}

SongCellLayout LayOutName(const SongCell& song) {
  Canvas canvas(ghScrWithOutBGMemDC);  // only measures
  const TextStyle style = NameStyle(song);
  SongCellLayout layout;
  layout.firstLine = WholeWords(canvas.Fit(song.name, style, kTextWidth), song.name);
  std::string_view rest = std::string_view(song.name).substr(layout.firstLine.size());
  layout.singerLine = rest.empty() ? 52 : 62;
  if (rest.empty()) return layout;
  layout.secondLine = canvas.Fit(rest, style, kTextWidth);
  layout.cut = layout.secondLine.size() < rest.size();
  if (layout.cut) layout.secondLine = canvas.Fit(rest, style, kTextWidth - 36);
  return layout;
}

void ModifySongLength(KRString* name, int bytes, int fontIndex) {
  if (!name || bytes < 0 || name->mLength <= bytes) return;
  size_t kept = gbk::Cut(View(name), bytes).size();
  const bool withBorder = fontIndex != 0 && fontIndex != 2;
  if (withBorder && kept < size_t(bytes)) kept += gbk::LengthAt(View(name), kept);
  KRString_Truncate(name, int(kept));
}

int GetSongNameLongStatus(std::span<const SongRecord> songs, int index) {
  if (index < 0 || size_t(index) >= songs.size()) return 0;
  Canvas canvas(ghScrWithOutBGMemDC);
  const SongRecord& song = songs[index];
  return canvas.Width(gbk::Field(song.szSongName), {SongFont(song.btMediaType, 2), 20}) > 224;
}

// ---- A column

void PaintSongColumn(const SongList& songs, int first, HDC to) {
  for (int row = 0; row < kSongRows; ++row)
    if (songs.Has(first + row)) PaintCell(songs.Cell(first + row), row * kSongRowHeight, to);
}

}  // namespace ktv
