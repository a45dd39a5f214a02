// What the files of this folder share: the layer's clock, its log, and the way from a decoder to the screens.
#pragma once

#include <cstdint>
#include <memory>

struct AVFrame;

namespace ktv {

// One picture of a decoder, as FFmpeg lays it out. The planes stay valid as long as `owner` lives.
struct VideoFrame {
  int width = 0, height = 0;
  int format = -1;  // AVPixelFormat: YUV or BGRA, whatever libswscale reads
  const uint8_t* planes[4] = {};
  int pitches[4] = {};
  int colourSpace = 2;     // AVColorSpace; 2: unspecified
  bool fullRange = false;  // black 0 and white 255 instead of 16 and 235
  std::shared_ptr<const void> owner;
};

std::shared_ptr<const VideoFrame> PictureOf(AVFrame* frame);  // takes the frame over

// What decoder 0 or 1 shows from now on in its windows; null: no picture. Cheap, from any thread.
void SetDecoderPicture(int decoder, std::shared_ptr<const VideoFrame> picture);

// The layer's clock: seconds since the start, running at the factor of Plat_SetSpeed.
double PlatSeconds();
double PlatSpeed();

// Returns at the next refresh of the screens (60 a second of the layer's clock).
void WaitRefresh();

// To the function that KM_RegsiterDEBUGCallbackFunction named, else to stderr. Never call it under a lock.
void Log(const char* file, int line, const char* format, ...) __attribute__((format(printf, 3, 4)));

// Sound device, decoders, mixer and capture; called by KM_KTV_sys_init and Plat_Shutdown. Both may come
// twice.
void StartSound();
void StopSound();

}  // namespace ktv
