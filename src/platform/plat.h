// What a PC needs beside the board's calls: pictures of the outputs, the 3-D planes, and hands for tests.
#pragma once

#include <cstdint>

extern "C" {

// The whole panel (0) or TV (1) as the guests see it, scaled to width x height, 0xAARRGGBB. 0: success.
int32_t Plat_CaptureOutput(int32_t output, int32_t width, int32_t height, void* pixels);

// 3-D planes: 0 main, 1 on-screen display. Display, configuration and surface are EGL's own handles.
void* Plat_EglDisplay(int32_t plane);
void* Plat_EglWindowSurface(int32_t plane, void* configuration);
int32_t Plat_EglSwap(int32_t plane);

void Plat_SetSpeed(double factor);  // sound, time stamps, pauses and refresh run that much faster
void Plat_SetPacing(int32_t on);    // 0: a 3-D swap no longer waits for the refresh
int32_t Plat_SetCaptureFile(const char* path);  // a sound file in place of the microphones

// What the speakers get: signed 16-bit stereo, 48,000 Hz. A null function ends it.
using PlatAudioTap = void (*)(void* context, const int16_t* frames, int32_t frameCount);
void Plat_TapAudio(PlatAudioTap function, void* context);

// A hand from outside on the running box, for its scripted guest; called by KM_KTV_sys_init and Plat_Shutdown.
void Plat_StartRemote();
void Plat_StopRemote();

void Plat_Shutdown();  // ends the layer's threads, so that tests can end clean

}  // extern "C"
