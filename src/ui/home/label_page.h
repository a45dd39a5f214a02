// A section's page: its modules as a row of tall tiles, which guests drag, fling and tap. Initialize takes
// the section's place in the top bar, from 0. With gnIsMovieLabelFlag the row holds the posters of a film
// class.
#pragma once

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

void LabelViewCreate(WindowRecord& view);
void InitViewLabelHotspot(WindowRecord& view);  // once, after the song pages have their skin

extern SharedInt gnMovieClassValue;       // whose films are shown
extern SharedInt gnMovieWayToMovListlFg;  // 1: the page of film classes opened them

enum WayToFilm : int { kFilmFromClasses = 1, kFilmFromList = 2 };
extern SharedInt gnMovieWayToMovDetailFg;  // WayToFilm; the film's id is its page's llUserData

}  // namespace ktv
