// The board's calls for files and addresses that the decoders read themselves.
#include "platform/board.h"
#include "platform/decoder.h"

using ktv::PlaybackTimes;
using ktv::PlayingOn;

namespace {

// Starts a file or address on a decoder, waits until it is open, and reports its times. Nothing is
// kept here: the playback belongs to the decoder and is looked up with PlayingOn at each call.
// Stop, pause, resume, flush and the question for the end go on to the KM_MpegDecoder calls.
constexpr double kOpeningTime = 5;

// `which` picks the field of PlaybackTimes. With nothing playing, the time is 0 and the result -1.
// `time` must not be null.
int32_t Time(int32_t decoder, uint32_t* time, uint32_t PlaybackTimes::*which) {
  auto playing = PlayingOn(decoder);
  *time = playing ? playing->Times().*which : 0;
  return playing ? 0 : -1;
}

}  // namespace

int32_t SP_FileStreamPlay(int32_t decoder, const char* address, int32_t) {
  if (!address || !*address) return -1;
  ktv::PlaybackSetup setup;
  setup.address = address;
  auto playing = ktv::PlayOn(decoder, std::move(setup));
  // Blocks the caller for up to kOpeningTime seconds.
  if (playing && playing->WaitUntilOpen(kOpeningTime)) return 0;
  // Only a playback that is still the decoder's own is stopped below; otherwise a late failure
  // here would end its successor.
  if (playing && PlayingOn(decoder) != playing) return -1;  // ended meanwhile, or another one has followed
  if (playing) ktv::StopPlayingOn(decoder);
  ktv::Log(__FILE__, __LINE__, "the stream for decoder %d cannot be opened\n", decoder);
  return -1;
}

int32_t SP_FileStreamStop(int32_t decoder) { return KM_MpegDecoderStop(decoder); }
int32_t SP_FileStreamPause(int32_t decoder) { return KM_MpegDecoderPause(decoder); }
int32_t SP_FileStreamResume(int32_t decoder) { return KM_MpegDecoderResume(decoder); }
int32_t SP_FileStreamFlushBuffer(int32_t decoder) { return KM_MpegDecoderFlushBuffer(decoder); }
int32_t SP_FileStreamCheckPlayEnd(int32_t decoder) { return KM_MpegDecoderWaitingForPlayEnd(decoder); }

int32_t SP_FileStreamGetTotalTime(int32_t decoder, uint32_t* time) {
  return Time(decoder, time, &PlaybackTimes::total);
}
int32_t SP_FileStreamGetVideoPTS(int32_t decoder, uint32_t* time) {
  return Time(decoder, time, &PlaybackTimes::video);
}
int32_t SP_FileStreamGetAudioPTS(int32_t decoder, uint32_t* time) {
  return Time(decoder, time, &PlaybackTimes::audio);
}
int32_t SP_FileStreamGetVideoFirstPTS(int32_t decoder, uint32_t* time) {
  return Time(decoder, time, &PlaybackTimes::firstVideo);
}
int32_t SP_FileStreamGetAudioFirstPTS(int32_t decoder, uint32_t* time) {
  return Time(decoder, time, &PlaybackTimes::firstAudio);
}
