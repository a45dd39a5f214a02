/*
 * Supplies the film pages with hot spots, text layout, film facts and posters. DrawFacts puts a
 * film's details together from tags, name rows and a wrapped synopsis, with PartsOf splitting the
 * slash-separated genres and names and a FactsLook giving the positions and colours. Posters go
 * through the picture store, and a label is laid only once its poster is there. The recommended
 * films' hot spots and pictures take their places from one function, so a tap lands on the film
 * drawn there.
 */
#include "ui/services/films/look.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/statistics.h"
#include "ktv/net/message_text.h"
#include "ui/lists/picture_store.h"
#include "ui/window/background.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/fitting.h"

namespace ktv::films {

void LayPageBackground(HDC picture) {
  // The whole panel is cleared first, so nothing of the former background remains where the
  // picture doesn't reach.
  ClearArea(ghScrMemBackgroundDC, {0, 0, kPanelWidth, kPanelHeight}, 0xFF000000);
  LayAt(ghScrMemBackgroundDC, 0, 0, picture);
  BackgroundChanged();
}

// ---- Buttons

Hotspot& AddArea(WindowRecord& window, uint32_t command, const KMRect& place) {
  // Places come in screen coordinates, while hot spots are kept relative to their window. In a
  // window whose left edge is 100, a place at x 150 and 40 wide becomes 50 to 90.
  const int left = place.x - window.rcWindow.left, top = place.y - window.rcWindow.top;
  Hotspot& button = window.Hotspots().emplace_front();
  button.dwID = command;
  button.byAttribute = 1;
  button.wFlags = uint16_t(kLive) | kTwoFrames;
  button.rcHotspot = {left, top, left + place.w, top + place.h};
  return button;
}

// The picture holds its frames one above the other, so a 120 high picture gives a button 60 high
// with two frames and 40 with three. Without a bitmap handle the area is still added.
Hotspot& AddButton(WindowRecord& window, uint32_t command, KRPoint at, const PicDcInfo& picture,
                   Frames frames) {
  const int height = picture.nHeight / (frames == kTwoFrames ? 2 : 3);
  Hotspot& button = AddArea(window, command, {at.x, at.y, picture.nWidth, height});
  button.wFlags |= frames;
  if (picture.hDC) button.hBitmap = BorrowedPicture(picture.hDC);
  return button;
}

void CountButton(const char* code) { SaveOperateButtonData(1, 1, 1, 0, code); }

// ---- Texts

std::vector<std::string> PartsOf(std::string_view text, size_t most) {
  // Splits at slashes and trims each part, so "A / B/" gives "A" and "B". An empty part ends the
  // list: "A//B" gives only "A".
  std::vector<std::string> parts;
  while (parts.size() < most && !(text = TrimBlanks(text)).empty() && text[0] != '/') {
    const std::string_view part = text.substr(0, gbk::Find(text, '/'));
    parts.emplace_back(TrimBlanks(part));
    // After the last part no slash follows, and the minimum keeps the cut within the text.
    text.remove_prefix(std::min(part.size() + 1, text.size()));
  }
  return parts;
}

// Removes every plain space, also those between words: " a b " becomes "ab".
std::string StrTrim_Movie(std::string_view text) {
  std::string rest(text);
  std::erase(rest, ' ');
  return rest;
}

// Whole hours, rounded down: 5400 seconds give 1, and anything under 3600 gives 0.
std::string Hours(int seconds) { return CommandText("%d小时", seconds / 3600); }

std::string MessageOr(const std::string& message, const char* otherwise) {
  constexpr int kLineBytes = 22;  // beside the mark, and left of the box's cross
  if (message.empty()) return otherwise;
  char lines[257] = {};
  KRInsertSpecialStringToSrcStr(lines, sizeof lines, message.c_str(), "\t", kLineBytes);
  return lines;
}

void TellOfMissingData(const std::string& message) {
  MessageBoxWndProcHint(MessageOr(message, "获取电影数据失败 !!"), kFailure);
}

// Each line takes as many bytes as fit and the rest moves on to the next. The last line may end at
// a different right edge and is given all the remaining text, to be shortened. The loop is bounded
// by the line count, so it ends even if nothing fits.
void WriteParagraph(Canvas& canvas, std::string_view text, const Paragraph& place, const TextStyle& style) {
  for (int line = 0; line < place.lines && !text.empty(); ++line) {
    const bool isLast = line + 1 == place.lines;
    const size_t fits = canvas.Fit(text, style, (isLast ? place.lastRight : place.right) - place.left).size();
    canvas.Write(place.left, place.top + line * place.pitch,
                 isLast ? Shorten(text, fits) : std::string(text.substr(0, fits)), style);
    text.remove_prefix(fits);
  }
}

namespace {

void DrawTags(HDC to, Canvas& canvas, const MovieDetailInfo& film, const FactsLook& look) {
  std::vector<std::string> tags = {CommandText("%d分钟", film.nMovieFileLength / 60),
                                   std::string(gbk::Cut(film.szMovieTime, 4)), film.szMovieRegion};
  for (std::string& genre : PartsOf(film.szMovieType, look.genres)) tags.push_back(genre);
  // The text is centred on the plate, but the step between tags is the pitch. With left 100, a
  // plate 60 wide and a pitch of 70, the centres are at 130 and 200. Without a plate the pitch
  // serves as the width.
  const int width = look.plate ? WidthOf(look.plate) : look.platePitch;
  const TextStyle style = Plain(14, look.tagColour);
  int x = look.left;
  for (const std::string& tag : tags) {
    LayAt(to, x, look.platesTop, look.plate);
    canvas.WriteCentred(x + width / 2, look.tagTop, canvas.Fit(tag, style, look.platePitch), style);
    x += look.platePitch;
  }
}

void WriteNames(Canvas& canvas, int y, const char* heading, std::string_view names, const FactsLook& look) {
  constexpr int kGap = 32;
  int x = canvas.Write(look.left, y, heading, Plain(look.size, look.headingColour)) + kGap;
  // A nonzero namesLeft puts the names in a fixed column whatever the heading's length; zero lets
  // them follow the heading.
  if (look.namesLeft) x = look.namesLeft;
  for (const std::string& name : PartsOf(names, look.names)) {
    if (x < look.synopsis.right)
      x = canvas.Write(x, y, name, Plain(look.size, 0xFFA1A1A1), look.synopsis.right) + kGap;
  }
}

}  // namespace

void DrawFacts(HDC to, const MovieDetailInfo& film, const FactsLook& look) {
  Canvas canvas(to);
  DrawTags(to, canvas, film, look);
  WriteNames(canvas, look.directorsTop, look.directors, film.szMovieDirectorName, look);
  WriteNames(canvas, look.actorsTop, look.actors, film.szMovieActor, look);
  WriteParagraph(canvas, film.szMovieReview, look.synopsis, Plain(look.size, look.synopsisColour));
}

// ---- Posters

bool DrawPoster(HDC to, const KMRect& box, const MovieListItem& film, uint32_t page) {
  // The result tells only whether the poster was there; the label's own state doesn't change it.
  if (DrawPicture(to, box, film.szPicUrl, {page}) != PictureState::kThere) return false;
  DrawPicture(to, box, film.szLTLabelUrl, {page}, {.fit = Fitting::kOwnSize});
  return true;
}

namespace {

// Two columns, filled row by row: n = 3 gives x 996 + 128 = 1124 and y 182 + 185 = 367.
KMRect RecommendedPlace(uint32_t n) { return {996 + 128 * int(n % 2), 182 + 185 * int(n / 2), 114, 171}; }

// The label shrinks with the poster, which is made for a list's column.
void DrawSmallPoster(HDC to, const KMRect& box, const MovieListItem& film, uint32_t page) {
  constexpr PictureSize kWhole = {241, 350};
  if (DrawPicture(to, box, film.szPicUrl, {page}) != PictureState::kThere) return;
  const Picture label = PictureAt(film.szLTLabelUrl, kWhole, {page}, {.fit = Fitting::kOwnSize}).picture;
  if (!label) return;
  // The label is scaled by the ratio of the small box to the full poster. In a box of 114 by 171,
  // a label of 80 by 70 becomes 37 by 34. Multiplying before dividing keeps the integer result
  // from dropping to zero.
  LayScaled(to,
            {box.x, box.y, WidthOf(label) * box.w / kWhole.width, HeightOf(label) * box.h / kWhole.height},
            label.get());
}

}  // namespace

// Areas are added for all places, however many films there are, and the command's distance from
// firstCommand is the film's index.
void AppendRecommendNewMovieHotSpotForClientView(WindowRecord& page, uint32_t firstCommand) {
  for (uint32_t n = 0; n < kMostRecommended; ++n) AddArea(page, firstCommand + n, RecommendedPlace(n));
}

void DrawRecommendNewMovieListViewForClientView(HDC to, const std::vector<MovieListItem>& films,
                                                uint32_t page) {
  if (films.empty()) return;
  Canvas(to).Write(996, 114, "这些电影也很好看哦", LaidOut(22, kWhite), 1236);
  for (uint32_t n = 0; n < kMostRecommended && n < films.size(); ++n)
    DrawSmallPoster(to, RecommendedPlace(n), films[n], page);
}

}  // namespace ktv::films
