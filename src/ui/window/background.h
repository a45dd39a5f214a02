// What lies behind the pages and the pop-ups, and the hold on the first page's animation.
#pragma once

#include <cstdint>
#include <vector>

#include "device/box.h"
#include "ktv/template.h"
#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

struct WindowRecord;

extern SharedInt gnBGIndex;            // background of the current page among the skin's module backgrounds
extern SharedInt gnSecondViewBGIndex;  // that of the page which the first page opened, -1 none: pages further
                                       // in come back to it
extern SharedInt gnBGColorIndex;       // colour scheme, 0 or 1
extern SharedInt gnNewModuleType;      // not 0: the default backgrounds, even while a template is in use
extern SharedInt gnLabelViewFlag;      // not 0: a label's page is being opened and keeps what is there

uint32_t TextColourOnBackground();  // of the colour scheme

// The venue's pictures. Message thread and start only.
struct BackgroundSet {
  std::vector<PicturePtr> modules;  // null: could not be had
  PicturePtr mainPage;
};
extern BackgroundSet gDefaultBackgrounds, gTemplateBackgrounds;
extern HDC ghScrMemBackgroundTmpDC;         // where a background is composed
extern int32_t gnBGMaxWidth;                // its width: that of the widest first page
BackgroundSet FetchBackgrounds();           // of the look in use; nothing changes yet
int UseBackgrounds(BackgroundSet fetched);  // what it lacks stays as it was
int GetBGFile();                            // both
void MakeBackgroundContext();               // ghScrMemBackgroundTmpDC anew, black
void LayModuleBackground();  // background gnBGIndex of the look in use into ghScrMemBackgroundDC
// A page with a background of its own saves the shared one in its Create and brings it back in its Destroy.
// Each page has its own copy, so one may open over another. Null: the current page.
void SaveBackground(const WindowRecord* page = nullptr);
void RestoreBackground(const WindowRecord* page = nullptr);  // does nothing without a copy
void DropSavedBackground(const WindowRecord* page = nullptr);
void LaySavedBackground();        // the current page's copy, which it keeps
void LayBackground(HDC picture);  // in place of what is there; null: that stays
void BackgroundChanged();         // after drawing into ghScrMemBackgroundDC: the 3-D frames follow

void KR3D_UpdateBGSurface();         // lays the current page's background
void KR3D_UpdateClientBgBlut();      // the screen, blurred and darkened: what a pop-up opens over
void UpdateSecondLevelBackground();  // the same for pages that others come back to
int InitNormalPageObject();          // the 3-D objects that all list pages share
void DrawNormalPageObject();

// While a window works over the first page, its tiles stand still. Leaving the first page ends the hold.
extern SharedInt gnKaraokThread;  // 1: the hold
void PauseThreadLock();
void ResumeThreadLock();
struct FirstPageHold {
  FirstPageHold() { PauseThreadLock(); }
  ~FirstPageHold() { ResumeThreadLock(); }
  FirstPageHold(const FirstPageHold&) = delete;
  FirstPageHold& operator=(const FirstPageHold&) = delete;
};

}  // namespace ktv
