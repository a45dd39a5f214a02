// Videos that the board reads by itself: files from guests' phones, which may still grow, phones' live
// pictures, and broadcasts and sport relays that are addresses. The box only watches how far they are.
#pragma once

#include <string>

#include "ktv/player/video.h"

namespace ktv {

// The video that gKtvNetVideo.nType and gMobileMovieMsg name. Null: no file is left.
VideoPtr KRKtvNetVideoCreate();
bool PhoneNamesVideo(int type);  // gMobileMovieMsg's next one may be opened. With the engine lock held.
void KRKtvNetVideoDestroy(VideoPtr video);  // one that was taken out of its place; null: nothing

VideoPtr KRKtvRtspVideoCreate(int decoder, const std::string& address);  // a hall broadcast
void KRKtvRtspVideoDestroy(VideoPtr video);                              // with the decoder's channel
VideoPtr KRKtvNetSportLiveVideoCreate(const std::string& address);
void KRKtvNetSportLiveVideoDestroy(VideoPtr video);

// What a guest's phone names as its video, as the board may open it: an address on the network, or a file in
// the folder of downloads. Empty: anything else.
std::string PhoneVideoAddress(const std::string& name);
extern const char* const kDownloadFolder;

}  // namespace ktv
