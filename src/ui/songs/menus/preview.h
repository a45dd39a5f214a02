// A song's video in a small window of the panel while the room's own song plays on, with the song's lyrics;
// and the trailer of a film.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"
#include "ui/window/motion/page_slides.h"
#include "ui/window/window.h"

namespace ktv {

void TopMenuPreViewCreate(WindowRecord& menu);
// What any pop-up can do with the page's song llUserData: queue it, keep it in the library, read its lyrics.
bool SongMenuHandleKey(WindowRecord& menu, uint32_t command);  // false: not one of these commands

// What song pages call for the record with this index of their list; shows why when it can't be previewed.
void OpenSongPreview(intptr_t index);
// What film pages call. The name and the trailer's seconds stand beside its progress bar.
void OpenTrailer(const char* url, std::string_view name, int seconds);

// Pages that show the second video themselves; nothing on others.
void PlaceBroadcastVideo(bool isShown);
void PlaceConfessionVideo();

// ---- The video: 1 opens, 0 closes the one that was opened here
void PreviewSong(int mode);  // of the record that the current page or pop-up has chosen
void MoviePreview(int mode, const char* url);
int GetPreviewInfo(uint32_t* id, uint8_t* group);
int GetPreviewInfoMovie(uint32_t* id, uint8_t* group);
int GetPreviewInfoUserSong(char* url, size_t size);

// One frame of a text that is scrolled by -shift: the page and its neighbour.
void KM_PREVIEW_LYRIC_MOVEPAGE(const TwoPages& pages, int shift);
extern SharedInt gnPLScrollBarLength, gnPLScrollBarIndex;  // its scroll thumb

void FlingLyrics(intptr_t direction, intptr_t speed);  // draw message DRAWMSG_PREVIEWLYRICMOVE

}  // namespace ktv
