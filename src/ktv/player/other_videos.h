// Videos that come from guests' phones, and those of a confession.
#pragma once

#include <string>

#include "ktv/player/video.h"

namespace ktv {

struct EventObject;
struct MobilePicMsg;

enum NetVideoType {
  kNoNetVideo = 0,
  kPhoneVideos = 1,     // a list of files, in place of the song
  kPhoneLive = 2,       // a phone's live picture; it and the following beside the song
  kSmallVideo = 3,      // at half the volume
  kRedPacketVideo = 4,  // in the corner, without sound
};
struct NetVideo {
  SharedInt nType{kNoNetVideo};  // what plays, or what KRKtvNextNet is to show
  VideoPlace video;
};
extern NetVideo gKtvNetVideo;

constexpr int kPhoneVideoBit = 0x10;   // of gnPhoneMsgPlayStatus: a small video is shown
extern EventObject* gpRedPacketEvent;  // a red packet waits, or its video has ended

// Shows the files, whatever plays, unless that may not be interrupted.
void ShowNetVideo(NetVideoType type, MobilePicMsg files);
void KRKtvNextNet();  // shows what gKtvNetVideo.nType and gMobileMovieMsg name
// If one is shown. The room's camera comes back.
void EndPhoneLive();
void EndVideoBesideSong();  // live or not
// A phone's video ends itself. False: another one has taken its place, or none is there.
bool TakeEndedNetVideo(VideoId video);

bool PhonesVideoPlays();        // in place of the song
bool PhoneVideoIsBesideSong();  // the second decoder is taken

// In place of the song; `name` stands in the queue. 1: it plays.
int KRKTVPlayConfessVideo(const char* url, const char* name, int playType);

// A song of the cloud's music service.
struct Mp3Info {
  std::string name, singer, url, lyricUrl, serial;
  int32_t vocalTrack = 0;
};
extern Mp3Info gMp3Info;
int KRGetMp3Info(const char* serial);  // 1: the service has answered, even if it knows no such song

}  // namespace ktv
