// What the film windows have in common: the skin's pictures, buttons made of them, and texts.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ktv/cloud/film_catalogue.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/window.h"

namespace ktv::films {

enum HomePicture {  // of gNewMovie_Pic
  kNameBandPicture = 0,
  kMorePicture = 2,
  kYuanPicture = 5,
  kOwnLibraryPicture = 6,
  kPartnerLibraryPicture = 7,
  kSearchPicture = 8,
  kPackagePicture = 9,
  kMagnifierPicture = 10,
  kDeletePicture = 11,
  kFieldPicture = 12
};

constexpr uint32_t kOrange = 0xFFF66507, kWhite = 0xFFFFFFFF;

inline TextStyle Plain(int size, uint32_t colour) { return {LanguageFont(1), size, colour}; }
inline TextStyle LaidOut(int size, uint32_t colour) { return {LanguageFont(1), size, colour, true}; }

void LayPageBackground(HDC picture);  // black without one

// ---- Buttons

constexpr uint32_t GroupOf(uint32_t command) { return command >> 12 & 0xF; }
enum SkinGroup : uint32_t { kPreviousGroup = 1, kNextGroup = 2, kBackGroup = 3, kHomeGroup = 9 };

// The frames of a picture, from the top.
enum Frames : uint16_t {
  kTwoFrames = kStateFrame | kPressedFrame,
  kWithHeldFrame = kTwoFrames | kStateFrame >> kHeld,
  kWithDisabledFrame = kTwoFrames | kStateFrame >> kDisabled
};

// In front of the others. Places are the screen's.
Hotspot& AddArea(WindowRecord& window, uint32_t command, const KMRect& place);
Hotspot& AddButton(WindowRecord& window, uint32_t command, KRPoint at, const PicDcInfo& picture,
                   Frames frames = kTwoFrames);

void CountButton(const char* code);

// ---- Texts

std::vector<std::string> PartsOf(std::string_view text, size_t most);  // between "/", up to an empty one
std::string StrTrim_Movie(std::string_view text);                      // without any blank
std::string Hours(int seconds);
// A server's message in lines for the message box.
std::string MessageOr(const std::string& message, const char* otherwise);
void TellOfMissingData(const std::string& message);  // once the page has opened

struct Paragraph {
  int left, top, pitch, lines;
  int right, lastRight;  // the last line ends with ".." when text remains
};
void WriteParagraph(Canvas& canvas, std::string_view text, const Paragraph& place, const TextStyle& style);

// Tags, directors, actors and synopsis of a film.
struct FactsLook {
  HDC plate;
  int left, platesTop, platePitch, tagTop;
  size_t genres;
  uint32_t tagColour;
  const char *directors, *actors;
  int directorsTop, actorsTop;
  int namesLeft;  // 0: a gap behind the heading
  size_t names;
  int size;
  uint32_t headingColour, synopsisColour;
  Paragraph synopsis;
};
void DrawFacts(HDC to, const MovieDetailInfo& film, const FactsLook& look);

// ---- Posters

// With its corner label. False: the poster is not there, or not yet.
bool DrawPoster(HDC to, const KMRect& box, const MovieListItem& film, uint32_t page);

constexpr uint32_t kMostRecommended = 4;
void AppendRecommendNewMovieHotSpotForClientView(WindowRecord& page, uint32_t firstCommand);
void DrawRecommendNewMovieListViewForClientView(HDC to, const std::vector<MovieListItem>& films,
                                                uint32_t page);

}  // namespace ktv::films
