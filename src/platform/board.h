// The board's library, as its callers see it: surfaces, the two screens, decoders, sound, pictures.
//
// On the board its own library is linked; on a PC this folder takes its place. Nothing of a PC stands here.
// Rectangles travel by pointer, a null pointer means "no rectangle". Results that nobody reads are 0.
#pragma once

#include <cstdint>

extern "C" {

struct KMRect {
  int32_t x, y, w, h;
};
struct KMSurfaceMemory {
  void* address;
  int32_t pitch;
};
struct KMSurfaceInfo {
  int32_t width, height;
};
struct KMDecodeWindow {
  int32_t x, y, w, h;
  int32_t s1, s2, s3, s4;  // s1: 1 shown, 0 hidden; the others are kept and not used
};
struct KMScreenOffset {
  uint32_t left, top, right, bottom;
};
using KMDebugFunction = void (*)(const char* file, int line, const char* text);

// ---- Start
int32_t KM_KTV_sys_init();
void KM_RegsiterDEBUGCallbackFunction(KMDebugFunction function);
int32_t SP_System_EnablePowerKey();

// ---- Surfaces: 32-bit 0xAARRGGBB, rows top-down, pitch width x 4, straight alpha. Failure is handle 0.
int32_t KM_CreateSurface(int32_t width, int32_t height);
int32_t KM_DestorySurface(int32_t surface);
int32_t KM_GetSurfaceMemory(int32_t surface, KMSurfaceMemory* memory);
int32_t KM_GetSurfaceInfo(int32_t surface, KMSurfaceInfo* info);
int32_t KM_SurfaceFill(int32_t surface, const KMRect* area, uint32_t colour);
int32_t KM_SurfaceCopy(int32_t destination, const KMRect* to, int32_t source, const KMRect* from);

// Source 1 is laid over source 2, both scaled to the destination's rectangle.
// Modes: 1 copy of source 1 with opacity blend2 (0 clears); 17, 48, 49, 50 over; 32, 33 over inside the shape
// of source 2; 65, 81 over with opacity blend2, where 0 is invisible. For all but 1, 65 and 81 a blend2 of 0
// means full. blend1 never matters.
int32_t KM_SurfaceBlit(int32_t destination, const KMRect* to, int32_t mode, int32_t source1,
                       const KMRect* from1, int32_t source2, const KMRect* from2, int32_t blend1,
                       int32_t blend2);

// ---- The two outputs: 0 is the touch panel, 1 the room's TV
int32_t KM_SetHDMIOutPutMode(int32_t mode);  // 0 none (TV plane 720 x 480), 1 720p, 2 1080p, 3 1080i
int32_t KM_GetGraphicsFramebufferSurface(int32_t layer, int32_t buffer);
int32_t KM_SetGraphicsFramebuffer(int32_t layer, int32_t buffer, int32_t surface);
int32_t KM_SetOutputEnable(int32_t output, int32_t on);
int32_t HI_UNF_DISP_SetScreenOffset(int32_t display, const KMScreenOffset* offset);
int32_t SP_Graphics_WaitVblank();
int32_t KM_MpegDecoderNtscPalSwitch(int32_t mode);
int32_t SP_VideoWindow_Drop(int32_t on);

// ---- Decoder windows: 0 and 1 on the panel, 2 and 3 on the TV
int32_t KM_GetDecodeWindow(int32_t window, KMDecodeWindow* place);
int32_t KM_SetDecodeWindow(int32_t window, const KMDecodeWindow* place);
int32_t KM_SetDecoderWindowZoder(int32_t window, int32_t order);

// ---- Decoders: 0 main, 1 second; times in milliseconds
int32_t KM_WhichAudioTrackYouWantToStart(int32_t track);
int32_t KM_MpegDecoderPlay(int32_t decoder, int32_t background);
int32_t KM_MpegDecoderStop(int32_t decoder);
int32_t KM_MpegDecoderPause(int32_t decoder);
int32_t KM_MpegDecoderResume(int32_t decoder);
int32_t KM_MpegDecoderGetBuffer(int32_t decoder, void** area, int32_t* size);  // size 0: try again later
int32_t KM_MpegDecoderPushBuffer(int32_t decoder, void* area, int32_t length);
int32_t KM_MpegDecoderFlushBuffer(int32_t decoder);
int32_t KM_MpegDecoderWaitingForPlayEnd(int32_t decoder);  // non-zero: all has been shown and heard
int32_t KM_MpegDecoderGetVideoPts(int32_t decoder, uint32_t* time);
int32_t KM_MpegDecoderGetFirstVideoPts(int32_t decoder, uint32_t* time);
int32_t KM_MpegDecoderSetVolume(int32_t output, int32_t volume);
int32_t KM_MpegDecoderSetMute(int32_t output, int32_t on);
int32_t KM_MpegDecoderGetAudioStreamNumber(int32_t output);
int32_t KM_MpegDecoderSelectAudioStream(int32_t output, int32_t index);
int32_t KM_MpegDecoderSetAudioMode(int32_t output, int32_t mode);  // 0 left, 1 right, 2 as recorded
int32_t KM_MpegDecoderSetAudioOutput(int32_t output);
int32_t KM_AudioSetPassThrough(int32_t on);
int32_t SP_StreamSetAudioKey(int32_t decoder, int32_t semitones);  // -7 to 7

// ---- Streams that the library reads itself
int32_t SP_FileStreamPlay(int32_t decoder, const char* address, int32_t flag);
int32_t SP_FileStreamStop(int32_t decoder);
int32_t SP_FileStreamPause(int32_t decoder);
int32_t SP_FileStreamResume(int32_t decoder);
int32_t SP_FileStreamFlushBuffer(int32_t decoder);
int32_t SP_FileStreamCheckPlayEnd(int32_t decoder);
int32_t SP_FileStreamGetTotalTime(int32_t decoder, uint32_t* time);
int32_t SP_FileStreamGetVideoPTS(int32_t decoder, uint32_t* time);
int32_t SP_FileStreamGetAudioPTS(int32_t decoder, uint32_t* time);
int32_t SP_FileStreamGetVideoFirstPTS(int32_t decoder, uint32_t* time);
int32_t SP_FileStreamGetAudioFirstPTS(int32_t decoder, uint32_t* time);

// ---- The PCM player beside decoder 0
int32_t KM_MpegDecoderPlayAudioSetParams(int32_t rate, int32_t bits, int32_t channels, int32_t mp3);
int32_t KM_MpegDecoderPlayAudioStart();
int32_t KM_MpegDecoderPlayAudioGetBuf(void** area, int32_t* size);
int32_t KM_MpegDecoderPlayAudioPushBuf(int32_t length);
int32_t KM_MpegDecoderPlayAudioWaitingForPlayEnd();
int32_t KM_MpegDecoderPlayAudioStop();
int32_t KM_MpegDecoderPlayAudioPause();
int32_t KM_MpegDecoderPlayAudioResume();
int32_t KM_MpegDecoderPlayAudioSetMute(int32_t on);
int32_t KM_MpegDecoderPlayAudioSetVolume(int32_t volume);

// ---- The quick mixer, channels 0 to 2
int32_t SP_QuickMixAudioPlay(int32_t channel, int32_t rate, int32_t bits, int32_t channels);
int32_t SP_QuickMixAudioSendData(int32_t channel, const void* data, int32_t length);
int32_t SP_QuickMixAudioSetVolume(int32_t channel, int32_t volume);
int32_t SP_QuickMixAudioGetVolume(int32_t channel, int32_t* volume);
int32_t SP_QuickMixAudioStop(int32_t channel);

// ---- Capture of the microphones: signed 16-bit, 48,000 Hz, 2 channels
int32_t KM_DecoderAnalogAudioStart();
int32_t KM_GetRecordBuf(void** area, int32_t* size);
int32_t KM_PCMRecordReadComplete(int32_t size);

// ---- Pictures
int32_t SP_Surface_CreateFromPicture(int32_t type, const void* bytes, int32_t count);  // 1 PNG, 0 JPEG
int32_t KM_GIF_DecoderOpen(const char* address, int32_t* width, int32_t* height);
int32_t KM_GIF_DecoderReadFrame(int32_t decoder, void** pixels, int32_t* delay);
int32_t KM_GIF_DecoderClose(int32_t decoder);

// ---- Camera, HDMI input and encoder. Opening the encoder waits for its server, for five seconds at most.
extern int32_t SP_HDMI_Status;
int32_t SP_USB_Camera_Open();
int32_t SP_USB_Camera_Close();
int32_t SP_USB_Camera_Start();
int32_t SP_USB_Camera_Stop();
int32_t SP_HDMIRX_Open();
int32_t SP_HDMIRX_Start();
int32_t SP_HDMIRX_Stop();
int32_t SP_HDMIRX_Close();
int32_t SP_HDMIRX_GetStatus();
int32_t SP_Encoder_Open(int32_t width, int32_t height, int32_t bitRate, const char* address, int32_t flag);
int32_t SP_Encoder_Start();
int32_t SP_Encoder_Stop();
int32_t SP_Encoder_Close();

// ---- 3-D planes: 0 main, 1 on-screen display
void* KM_CreateNativeWindow(int32_t plane);
int32_t KM_G3DGetDispSurface(int32_t plane);
void private_glTexImage2D(uint32_t target, int32_t level, int32_t internalFormat, int32_t width,
                          int32_t height, int32_t border, uint32_t format, uint32_t type, int32_t surface,
                          void* glTexImage2D);
void private_glReadPixels(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t format, uint32_t type,
                          void* pixels);
void glLoadIdentity();

}  // extern "C"
