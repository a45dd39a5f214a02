// The films' home page: a library's first page, the films of a category or of a search, or those of a topic.
// Its dwTopID says which. It stays alive under the page of a film that it has opened.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ktv/cloud/film_catalogue.h"
#include "ui/window/window.h"

namespace ktv::films {

enum HomeCommand : uint32_t {
  kFirstTab = 0x10354000,  // and the category's place
  kMoreTabs = 0x50798000,
  kOwnLibraryButton = 0x609ab001,
  kPartnerLibraryButton = 0x609ac002,
  kSearchButton = 0x609ad001,
  kDeleteSearch = 0x609ad002,
  kMagnifier = 0x609ad003,
  kSearchField = 0x609ad004,
  kFirstRecommended = 0x608ae001,
  kBuyPackage = 0x608af001
};
constexpr bool IsTab(uint32_t command) { return (command & ~0xFFFu) == kFirstTab; }

struct Home {
  std::vector<MovieTypeInfo> categories;
  size_t tabs = 0;            // how many of them have room in the bar
  bool hasLibraries = false;  // the partner's beside the own one; he may come later

  // What the tiles show: one of the two. The painters hold them too.
  std::shared_ptr<const std::vector<MovieFirstPageModule>> modules;
  std::shared_ptr<const std::vector<MovieListItem>> films;
  int listId = 0;
  std::string topic;
  std::string background;  // address of one that is still to be laid

  bool showsSearchBox = false;
  std::string typed;
  std::string sought;  // not empty: the list is its result
  bool searchBeganOnFirstPage = false;
  std::vector<MovieListItem> recommended;  // beside an empty result

  bool IsResult() const { return !sought.empty(); }
  bool IsSearching() const { return showsSearchBox || IsResult(); }
  bool FoundNothing() const { return IsResult() && films && films->empty(); }
};
extern Home home;

// ---- home_page.cpp

void ChooseCategory(size_t n, bool asFirstPage);
void ReturnToHome();  // from the film's page, which has gone
void ReloadHome();    // if it is the current page

// ---- home_drawing.cpp

void AddMovieTypeSelectHotspotToView(WindowRecord& view);
void AddMovieTypeNaviHotspotToView(WindowRecord& view);  // in place of those that it has
// Normal, pressed and chosen, one below the other.
Picture TabPicture(const std::string& name, int width, bool isFirst = false);
int TabHeight();

void StartHomeTiles(WindowRecord& view);
void MakeHomeLayers();
void DropHomeLayers();
int ViewMovieFirstPageAndTypeDraw(WindowRecord& view, int target);
void ViewMovieFirstPageAndTypeShow(WindowRecord& view, Hotspot* button, int32_t code);
void ViewMovieFirstPageAndTypeIdlePro(WindowRecord& view, int copy);

// ---- detail_page.cpp

enum WayToDetail { kFromFirstPage = 1, kFromCategory = 2, kFromTopic = 3, kFromMainPage = 4 };
void OpenMovieDetail(const FilmKey& film, WayToDetail way);
extern std::string szSMTypeName;  // the partner's category, by which he recommends

}  // namespace ktv::films
