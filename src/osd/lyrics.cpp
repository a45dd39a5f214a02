#include "osd/lyrics.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/song_list.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "platform/board.h"
#include "widget/image.h"
#include "widget/krdc.h"

namespace ktv {

SharedInt gnUseChangeLyricFlg{0};

namespace {

constexpr char kSource[] = "osd/lyrics";
constexpr int kTitleTime = 4000;
constexpr int kLastLineTime = 8000;
constexpr int kLastWordTime = 600;  // a line ends with it, without a time of its own
constexpr uint32_t kWhite = 0xFFFFFFFF, kSungColour = 0xFFFFD200;

// ---- The song and its texts. They are fetched beside the thread that draws, which must stop at once with
// the song.

using LyricPtr = std::shared_ptr<const Lyric>;
struct Song {
  unsigned number = 0;  // a new one for each announcement
  int entry = 0;        // of the queue, as WhatPlays() has it
  std::string serial;
  SongName name;
  std::string singers, file;
  LyricPtr lyric, transliterated;
};
std::mutex gLock;
Song gSong;

// Its text is kept when it has ended. A package that the venue's server has chosen is no entry of the queue.
bool Plays(const Song& song) {
  return song.entry == WhatPlays().song && (song.entry != 0 || IsPlaySongImage());
}

LyricPtr Parse(HeapBlock<char> bytes, int32_t size) {
  if (!bytes || size <= 0) return nullptr;
  auto lyric = std::make_shared<const Lyric>(LyricParse({bytes.get(), size_t(size)}));
  if (!lyric->lines.empty()) return lyric;
  KRDebugFunction(kSource, __LINE__, "lyric file in an unknown format");
  return nullptr;
}

LyricPtr Load(const std::string& path) {
  char* bytes = nullptr;
  int32_t size = 0;
  KRFileLoadSync(&bytes, path.c_str(), &size);
  return Parse(HeapBlock<char>(bytes), size);
}

LyricPtr LoadOfPackage() {
  char* bytes = nullptr;
  const int size = SongImageAudioGetLyric(&bytes);
  return Parse(HeapBlock<char>(bytes), size);
}

std::string VenueFile(const std::string& serial, const char* kind) {
  return CommandText("http://%s/Lyric/%s%s.lrc", gKtvsvrip.Get().c_str(), serial.c_str(), kind);
}

// A song with guests' photos has lyrics of its own too.
std::string LyricFile(const Song& song) {
  if (!song.file.empty()) return song.file;
  auto photos = CurrentMakeMVMsg();
  return photos && !photos->lyricUrl.empty() ? photos->lyricUrl : VenueFile(song.serial, "");
}

LyricPtr LoadOwn(const Song& song) { return IsPlaySongImage() ? LoadOfPackage() : Load(LyricFile(song)); }
LyricPtr LoadTransliterated(const Song& song) { return Load(VenueFile(song.serial, "_yy")); }

// Once for each song, when the guests first want the text.
class Fetcher {
 public:
  Fetcher(LyricPtr Song::*text, LyricPtr (*load)(const Song&)) : text_(text), load_(load) {}
  void Fetch(const Song& song) {
    if (song.number == fetched_) return;
    fetched_ = song.number;
    StartJob("lyrics", [song, text = text_, load = load_](Worker&) {
      LyricPtr lyric = load(song);
      std::lock_guard held(gLock);
      if (gSong.number == song.number) gSong.*text = lyric;
    });
  }

 private:
  LyricPtr Song::*text_;
  LyricPtr (*load_)(const Song&);
  unsigned fetched_ = 0;
};

// ---- Lines that are too long to be read from afar become several

int LineRoom() { return KROSDWIDTH * 9 / 10; }
int LyricSize() { return ByPlane(40, 24); }
OsdTextStyle Style(uint32_t colour = kWhite) {
  return {.size = LyricSize(), .colour = colour, .outlined = true};
}

// The part of a line in [begin, end) of its text, which is sung until `over`.
LyricLine PartOf(const LyricLine& line, size_t begin, size_t end, int32_t over) {
  LyricLine part = {
      .time = line.time, .text = line.text.substr(begin, end - begin), .words = {}, .script = line.script};
  part.time += int32_t(int64_t{over - line.time} * int64_t(begin) / int64_t(line.text.size()));
  size_t wordBegin = 0;
  for (const LyricWord& word : line.words) {
    if (wordBegin >= begin && wordBegin < end)
      part.words.push_back({word.time, std::min(word.length, end) - begin});
    wordBegin = word.length;
  }
  if (begin > 0 && !part.words.empty()) part.time = part.words[0].time;
  return part;
}

std::vector<LyricLine> Folded(const std::vector<LyricLine>& lines) {
  constexpr int32_t kCharacterTime = 400;  // at most; behind the line only music may follow
  std::vector<LyricLine> folded;
  for (size_t n = 0; n < lines.size(); ++n) {
    const LyricLine& line = lines[n];
    const OsdTextStyle style = Style();
    const int width = OsdTextWidth({line.text, line.script}, style), parts = width / LineRoom() + 1;
    const int partWidth = parts == 1 ? width : std::min(width / parts + 2 * style.size, LineRoom());
    const int32_t next = n + 1 < lines.size() ? lines[n + 1].time : INT32_MAX;
    const int32_t over =
        int32_t(std::min<int64_t>(line.time + kCharacterTime * int64_t(gbk::Count(line.text)), next));
    for (size_t begin = 0; begin < line.text.size();) {
      const Words rest(std::string_view(line.text).substr(begin), line.script);
      const size_t length = FitOsdWords(rest, style, partWidth).text.size();
      if (length == 0) break;
      LyricLine part = PartOf(line, begin, begin + length, over);
      if (begin > 0) part.time = std::clamp(part.time, folded.back().time, next);
      folded.push_back(std::move(part));
      begin += length;
    }
    if (line.text.empty()) folded.push_back(line);  // a pause
  }
  return folded;
}

// ---- Lines on the TV. The one that is sung keeps its place, the next ones take the places left by the sung
// ones.

class LyricLines {
 public:
  LyricLines(int slot, int rows, int bottom) : slot_(slot), rows_(rows), bottom_(bottom) {}
  void Show(const LyricPtr& lyric, int32_t time);
  void ShowTitle(const Song& song);
  void Hide();

 private:
  // A line that is sung word by word.
  struct Row {
    MemoryDC sung;  // the line in the colour of sung words
    int x = 0;
    std::vector<int> ends;  // of the words, from x
  };
  int RowHeight() const { return size_ * 3 / 2; }
  int Write(HDC picture, int row, Words words, uint32_t colour);
  void WriteLines(int current);
  void PrepareWords(const LyricLine& line, int x);
  void Sing(const LyricLine& line, int32_t time);
  void Place(MemoryDC picture);

  const int slot_, rows_, bottom_;
  const int size_ = LyricSize();
  LyricPtr lyric_;
  std::vector<LyricLine> lines_;  // of the lyric
  int shown_ = kNothing;          // the current line
  Row row_;
  int sungWidth_ = 0;
  static constexpr int kNothing = -3, kTitle = -2;
};

// Returns the line's x.
int LyricLines::Write(HDC picture, int row, Words words, uint32_t colour) {
  const OsdTextStyle style = Style(colour);
  words = FitOsdText(words, style, KROSDWIDTH);
  while (!words.text.empty() && words.text.back() == ' ') words.text.remove_suffix(1);
  const int x = (KROSDWIDTH - OsdTextWidth(words, style)) / 2;
  DrawOsdText(picture, x, row * RowHeight(), words, style);
  return x;
}

void LyricLines::Place(MemoryDC picture) {
  KROsd_ShowPicture(slot_, std::move(picture), 0, KROSDHEIGHT - bottom_ - rows_ * RowHeight());
}

void LyricLines::ShowTitle(const Song& song) {
  if (shown_ == kTitle) return;
  shown_ = kTitle;
  MemoryDC picture = NewOsdPicture(KROSDWIDTH, rows_ * RowHeight());
  if (!picture) return;
  Write(picture.get(), 0, ShortenOsdText(song.name, Style(), LineRoom()), kWhite);
  if (rows_ > 1) Write(picture.get(), 1, ShortenOsdText(song.singers, Style(), LineRoom()), kWhite);
  Place(std::move(picture));
}

void LyricLines::Hide() {
  if (shown_ != kNothing) KROsd_ReleaseOsdNode(slot_);
  shown_ = kNothing;
}

// The current line (-1: the first is still to come) and those behind it.
void LyricLines::WriteLines(int current) {
  shown_ = current;
  sungWidth_ = 0;
  row_ = {};
  MemoryDC picture = NewOsdPicture(KROSDWIDTH, rows_ * RowHeight());
  if (!picture) return;
  const int first = std::max(current, 0);
  for (int n = first; n < std::min(first + rows_, int(lines_.size())); ++n) {
    const LyricLine& line = lines_[n];
    const bool isSungWhole = n == current && line.words.empty();
    const int x =
        Write(picture.get(), n % rows_, {line.text, line.script}, isSungWhole ? kSungColour : kWhite);
    if (n == current && !isSungWhole) PrepareWords(line, x);
  }
  Place(std::move(picture));
}

void LyricLines::PrepareWords(const LyricLine& line, int x) {
  row_ = {NewOsdPicture(KROSDWIDTH, RowHeight()), x, {}};
  if (row_.sung) Write(row_.sung.get(), 0, {line.text, line.script}, kSungColour);
  for (const LyricWord& word : line.words) {
    const Words upToIt(std::string_view(line.text).substr(0, word.length), line.script);
    row_.ends.push_back(OsdTextWidth(upToIt, Style()));
  }
}

// Colours the words up to the one that is sung, and that one by its time.
void LyricLines::Sing(const LyricLine& line, int32_t time) {
  if (!row_.sung) return;
  int width = 0;
  for (size_t n = 0; n < line.words.size() && time >= line.words[n].time; ++n) {
    const int begin = n ? row_.ends[n - 1] : 0, length = row_.ends[n] - begin;
    const int32_t start = line.words[n].time;
    const int32_t lasts = n + 1 < line.words.size() ? line.words[n + 1].time - start : kLastWordTime;
    width = begin + (time - start >= lasts ? length : int(int64_t{length} * (time - start) / lasts));
  }
  if (width == sungWidth_) return;
  sungWidth_ = width;
  const bool isWhole = width == row_.ends.back();  // with the border behind the last word
  OsdDrawing drawing(slot_);
  if (!drawing) return;
  KROsdBitBlt(drawing.Context(), 0, shown_ % rows_ * RowHeight(), isWhole ? KROSDWIDTH : row_.x + width,
              RowHeight(), row_.sung.get(), 0, 0);
}

void LyricLines::Show(const LyricPtr& lyric, int32_t time) {
  if (!lyric || time < 0) return Hide();
  if (lyric != lyric_) {
    shown_ = std::min(shown_, kTitle);
    lyric_ = lyric;
    lines_ = Folded(lyric->lines);
  }
  auto next = std::upper_bound(lines_.begin(), lines_.end(), time,
                               [](int32_t now, const LyricLine& line) { return now < line.time; });
  int current = int(next - lines_.begin()) - 1;
  // Lines of one time are a line and its translation: they stand together.
  while (current > 0 && lines_[current - 1].time == lines_[current].time) --current;
  if (next == lines_.end() && time > lines_.back().time + kLastLineTime) return Hide();
  if (current != shown_) WriteLines(current);
  if (current >= 0) Sing(lines_[current], time);
}

// ---- The thread

std::atomic<bool> gAreShown{false};

int AboveInfoBar() { return ByPlane(56, 40); }

void RunLyrics(Worker& self) {
  LyricLines lines(OSDNODE_LYRIC, 2, AboveInfoBar());
  LyricLines transliterated(OSDNODE_TRANSLYRIC, 1, AboveInfoBar() + 3 * ByPlane(40, 24));
  Fetcher own(&Song::lyric, LoadOwn), translated(&Song::transliterated, LoadTransliterated);
  while (!self.Stopping()) {
    Song song;
    {
      std::lock_guard held(gLock);
      song = gSong;
    }
    const bool isSeen = Plays(song) && !gOsdNode[OSDNODE_LOOPPICTURE].shown;
    const bool isLyricWanted = isSeen && gnIsVideoStart == 1 && gnIsLyricVisible == 1;
    const bool isTransliterationWanted =
        isSeen && gnIsTransVideoStart == 1 && gnIsTransLyricVisible == 1 && gnUseChangeLyricFlg == 1;
    if (!isLyricWanted) lines.Hide();
    if (!isTransliterationWanted) transliterated.Hide();
    gAreShown = isLyricWanted || isTransliterationWanted;
    if (!gAreShown) {
      self.Wait(100);
      continue;
    }
    if (isLyricWanted) own.Fetch(song);
    if (isTransliterationWanted) translated.Fetch(song);
    const int32_t time = PlayedMs();
    const int titleEnd = song.lyric ? std::min(kTitleTime, song.lyric->lines[0].time) : kTitleTime;
    if (isLyricWanted && time < titleEnd)
      lines.ShowTitle(song);
    else if (isLyricWanted)
      lines.Show(song.lyric, time);
    if (isTransliterationWanted) transliterated.Show(song.transliterated, time);
    KROsd_WaitForPass(self);
  }
  lines.Hide();
  transliterated.Hide();
}

}  // namespace

int32_t PlayedMs() {
  if (IsPlaySongImage()) return SongImageAudioGetPts();
  if (SoundSongPlays()) return SoundPlayedMs();
  uint32_t now = 0, first = 0;
  KM_MpegDecoderGetVideoPts(0, &now);
  KM_MpegDecoderGetFirstVideoPts(0, &first);
  return int32_t(now - first);
}

void KRSetLyricForSongNum(const char* serial, const SongName& song, const char* singers, const char* file) {
  if (!serial || !singers) {
    KRDebugFunction(kSource, __LINE__, "KRSetLyricForSongNum: a name is missing");
    return;
  }
  std::lock_guard held(gLock);
  gSong = {gSong.number + 1, WhatPlays().song, serial, song, singers, file ? file : "", nullptr, nullptr};
}

void StartLyricThread() { StartJob("lyrics on the TV", RunLyrics); }
bool AreLyricsShown() { return gAreShown; }

}  // namespace ktv
