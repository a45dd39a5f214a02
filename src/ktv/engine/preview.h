// Previews on the panel, play progress, and the light program that belongs to a song.
#pragma once

#include <cstdint>

#include "ktv/player/video.h"

struct KMRect;

namespace ktv {

// ---- A preview in a window of the panel, once its picture has begun. The handle, 0: it does not play.
uint32_t OpenPreview(const char* url, const KMRect& place);
uint32_t OpenPreview(int group, int mediaId, const KMRect& place);
void ClosePreview(uint32_t handle);  // only the one that is meant; 0: whatever the second decoder shows
void ShowPreview(const KMRect& place);
void HidePreview(const KMRect& place);

int KRLoginVideo(
    const char* name);   // once over the whole TV; 0: the second decoder is busy, or no such video
void EndLoginVideo();    // if it plays
int CheckSecondVideo();  // 1: the second decoder shows a preview or a broadcast
int GetCurrentVideoIndex(const VideoPtr& video);
int GetKtvPlayStatus();  // 0 stopped, 1 playing, 2 paused

// ---- The song's light and tune
int GetLightByMediaId(uint32_t mediaId);  // keeps the panel's code in ComComm_bak; 0: the song has none
int SetLightByMediaId(uint32_t mediaId);  // and sends it
void SetDefaultTune();                    // the draw thread applies the room's tune

// ---- Progress: length in bytes and position in kilobytes. 0: told, 1: nothing new.
int KRKtvGetVideoLengthOrCurLength(uint32_t* length, uint32_t* current);
int KRKtvGetVideo1LengthOrCurLength(uint32_t* length, uint32_t* current);
int KRKtvGetVideoLengthOrCurLengthForSlave(uint32_t* length, uint32_t* current);

VideoPtr KRKtvBeginVideoShow(int mode);
int KRKtvBgVideoShow(int word);
int GetBGVideoSurface(int surface);
int GetPreviewVideoSurface(int surface);
int GetTVVideoSurface(int surface);

// ---- A shared bill
struct BillShare {
  char money[16], city[64], ktvname[64], codeurl[256];
};
int ParseBillShareJsonString(char** text);  // frees the text; 1: *text is a BillShare that the caller frees

}  // namespace ktv
