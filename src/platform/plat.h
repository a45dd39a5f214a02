// What a PC needs beside the board's calls: pictures of the outputs, the 3-D planes, and hands for tests.
#pragma once

#include <cstdint>

#include "platform/board.h"

extern "C" {

// The whole panel (0) or TV (1) as the guests see it, scaled to width x height, 0xAARRGGBB. 0: success.
int32_t Plat_CaptureOutput(int32_t output, int32_t width, int32_t height, void* pixels);

// 3-D planes: 0 main (1280 x 720), 1 on-screen display (the TV's picture size).
//
// Each thread that touches GL has a context of its own, until it lets go of it with Plat_EglRelease. All
// share their textures, buffers and programs, and all draw into the plane's one picture, through a frame
// buffer object that is bound with the context. A context stays bound to its thread, which costs nothing;
// switching around every object would double a frame's time. Draw with colours weighted by alpha in the
// picture: glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA).
void* Plat_EglDisplay(int32_t plane);  // EGL's own handle, for those who want to ask it something
// Binds the calling thread's context, before any GL call. 1: it is new, with GL's start state and the
// viewport of the whole plane, so the caller sets its own state; 0: it was there already, perhaps from
// another thread, with the state in which it was left; -1: no GL here.
int32_t Plat_EglBind(int32_t plane);
// The same, and the thread's next frame begins: KM_G3DGetDispSurface gives it from now on, until the swap.
int32_t Plat_EglBegin(int32_t plane);
// Finishes the calling thread's GL work, so that others see it, and lets go of its context, which another
// thread may take then, unless a frame has begun. None bound: nothing.
void Plat_EglRelease();
int32_t Plat_EglSwap(int32_t plane);     // shows the picture and waits for the next refresh
int32_t Plat_EglPresent(int32_t plane);  // the first half of it, to be done under a lock
void Plat_EglPace();                     // and the second, to be done without
// An area of a surface goes into the bound texture at x, y. Both must hold it.
void Plat_TexSubImage(int32_t surface, const KMRect* area, int32_t x, int32_t y);

void Plat_SetSpeed(double factor);              // sound, time stamps, pauses and refresh run that much faster
void Plat_SetPacing(int32_t on);                // 0: a 3-D swap no longer waits for the refresh
int32_t Plat_SetCaptureFile(const char* path);  // a sound file in place of the microphones

// What the speakers get: signed 16-bit stereo, 48,000 Hz. One tap for each context; a null
// function ends that context's.
using PlatAudioTap = void (*)(void* context, const int16_t* frames, int32_t frameCount);
void Plat_TapAudio(PlatAudioTap function, void* context);

// A hand from outside on the running box, for its scripted guest; called by KM_KTV_sys_init and
// Plat_Shutdown.
void Plat_StartRemote();
void Plat_StopRemote();
// How that guest waits, for so many milliseconds at most, until the program has nothing left to do. 1: it
// rests.
void Plat_SetWaitForRest(int32_t (*wait)(int32_t milliseconds));
// And how he lets so many seconds pass at once in which nobody touches anything.
void Plat_SetPass(void (*pass)(int32_t seconds));

void Plat_Shutdown();  // ends the layer's threads, so that tests can end clean

}  // extern "C"
