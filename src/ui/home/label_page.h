// A section's page: its modules as a row of tall tiles, which guests drag, fling and tap. Initialize takes
// the section's place in the top bar, from 0. With gnIsMovieLabelFlag the row holds the posters of a film
// class.
#pragma once

#include "device/box.h"
#include "ui/lists/picture_store.h"
#include "ui/window/window.h"

namespace ktv {

void LabelViewCreate(WindowRecord& view);
void InitViewLabelHotspot(WindowRecord& view);  // once, after the song pages have their skin

// A poster with round corners and its badge, "free" or else "selected". False: the poster is missing.
bool DrawFilmTile(HDC to, const KMRect& box, std::string_view poster, const PictureWatcher& watcher,
                  int charge, int selected);

extern SharedInt gnMovieClassValue;       // whose films are shown
extern SharedInt gnMovieWayToMovListlFg;  // 1: the page of film classes opened them

enum WayToFilm : int { kFilmFromClasses = 1, kFilmFromList = 2 };
extern SharedInt gnMovieWayToMovDetailFg;  // WayToFilm; the film's id is its page's llUserData

}  // namespace ktv
