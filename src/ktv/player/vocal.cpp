// Voice or accompaniment: the two channels of one sound stream, or two streams.

#include "ktv/player/playback.h"
#include "platform/board.h"

namespace ktv {

namespace {

enum Channel { kVocal = 0, kAccompaniment = 1, kCycling = 2 };
enum Mode { kLeft = 0, kRight = 1, kBothSides = 2 };
constexpr int kSecondRow = 11;  // codes from here name streams too
constexpr int kPaused = 2;

struct Layout {
  int streams;  // 0 or less: not known yet
  // While the decoder reports no number of streams, gVideoType decides instead.
  bool IsOne() const { return streams == 1 || (streams <= 0 && gVideoType == 1); }
  bool AreSeveral() const { return streams > 1 || (streams <= 0 && gVideoType > 1); }
};

void SelectStream(int stream) {
  // Both sides first: a left or right choice made for a single stream would otherwise go on for
  // the one selected here.
  KM_MpegDecoderSetAudioMode(0, kBothSides);
  KM_MpegDecoderSelectAudioStream(0, stream);
}

// The decoder's track for a track code of the song; -1: the code names none.
int TrackOf(int code) { return code < 10 ? code - 1 : code >= kSecondRow ? code - kSecondRow : -1; }

// In a single stream codes 1, 2 and 3 choose left, right and both sides, and codes from 11 change
// nothing. With several streams either row names a stream: 2 and 12 both select stream 1.
void UseTrack(int code, Layout layout) {
  int track = TrackOf(code);
  if (layout.IsOne() && code < 10) {
    if (track >= kLeft && track <= kBothSides) KM_MpegDecoderSetAudioMode(0, track);
  } else if (layout.AreSeveral() && track >= 0) {
    SelectStream(track);
  }
}

void Cycle(Layout layout) {
  if (layout.IsOne()) {
    info.AudioTrack = (info.AudioTrack + 1) % 3;
    if (info.AudioTrack > 0) KM_MpegDecoderSetAudioMode(0, info.AudioTrack - 1);
  } else if (layout.streams > 1) {
    info.AudioTrack = (info.AudioTrack + 1) % layout.streams;
    SelectStream(info.AudioTrack);
  }
}

}  // namespace

void SetAudioTrackBeforePlayVideo() {
  info.AudioTrack = 0;
  // No Layout here, as the decoder has not opened the video yet: the code alone gives the track,
  // and one that names none leaves the decoder's choice alone.
  int track = info.AudioChannel == kVocal           ? TrackOf(info.VocalTrack)
              : info.AudioChannel == kAccompaniment ? TrackOf(info.AccompanyTrack)
                                                    : 0;
  if (track >= 0) KM_WhichAudioTrackYouWantToStart(track);
}

void AudioChannelPreSwitch() {
  Layout layout{KM_MpegDecoderGetAudioStreamNumber(0)};
  // With more than two streams the song's track codes are not used; it starts on stream 0,
  // whatever channel is set.
  if (layout.streams > 2) {
    info.AudioTrack = 0;
    SelectStream(0);
    PovVideoShowAudio(0);
  } else if (info.AudioChannel == kVocal) {
    UseTrack(info.VocalTrack, layout);
    PovVideoShowAudio(1);
  } else {
    if (info.AudioChannel == kAccompaniment) {
      UseTrack(info.AccompanyTrack, layout);
    } else if (layout.streams > 0) {
      Cycle(layout);
    }
    PovVideoShowAudio(0);
  }
}

bool VoiceRests() { return info.IsVideoOpen && (info.Mute || info.VideoStatus == kPaused); }

int AudioChannelSwitch() {
  if (!info.IsVideoOpen || VoiceRests()) return 1;
  Layout layout{KM_MpegDecoderGetAudioStreamNumber(0)};
  // An unknown number counts as one stream here, so the key has an effect and gVideoType is not
  // asked.
  if (layout.streams == 0) layout.streams = 1;
  // AudioChannel is what is heard now, so the other one's track is applied before the field
  // changes.
  if (info.AudioChannel == kVocal) {
    UseTrack(info.AccompanyTrack, layout);
    info.AudioChannel = kAccompaniment;
    PovVideoShowAudio(0);
  } else if (info.AudioChannel == kAccompaniment) {
    UseTrack(info.VocalTrack, layout);
    info.AudioChannel = kVocal;
    PovVideoShowAudio(1);
  } else {
    Cycle(layout);
    PovVideoShowAudio(0);
  }
  return 1;
}

}  // namespace ktv
