// The tabs over the pages of the community, and how these pages lead to one another.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- Four tabs: hottest and newest songs, masters of this venue and of all

constexpr uint32_t kTabKind = 0x21000;
void AddTabs(HotspotList& buttons);
void InitSquareSongHotSpot(WindowRecord& view);  // tabs side by side, with those of an activity
void DrawTabs();                                 // from ghScrWithOutBGMemDC, for the frame
void PutTabs(float shift, float opacity, float depth);
bool IsChosenTab(uint32_t command);
// The tabs, the lower edge and the line that tells where the guest is: all of it, and one button.
void DrawAroundCommunity(WindowRecord& view);
void DrawCommunityButton(const WindowRecord& view, const Hotspot& button, int state);
void OpenTab(int tab);                      // 1 to 4, another than the one that is open
void OpenCommunitySearch();                 // among the masters on their page, else among the contest songs
void PlaceSearchCross(WindowRecord& view);  // behind the word
void ListAgain(WindowRecord& view);         // by tab and search word

// ---- From page to page. The masters wait behind the other pages of the community, as they were left.
struct StayInCommunity {  // while one of its pages makes room for another
  StayInCommunity();
  ~StayInCommunity();
  StayInCommunity(const StayInCommunity&) = delete;
  StayInCommunity& operator=(const StayInCommunity&) = delete;
};
void LeaveCommunity();  // in the Destroy of those pages
bool MastersAreKept();
void ReturnToMasters();  // opens them when they are gone
void ForgetContestSongs();

}  // namespace ktv
