// Start and end of the layer, its messages, and the inputs that a PC lacks.
#include <atomic>
#include <cstdarg>
#include <cstdio>

#include "platform/board.h"
#include "platform/internal.h"
#include "platform/plat.h"
#include "platform/screens.h"

namespace ktv {
namespace {

std::atomic<KMDebugFunction> debugFunction;

}  // namespace

void Log(const char* file, int line, const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  if (KMDebugFunction function = debugFunction)
    function(file, line, text);
  else
    fprintf(stderr, "%s:%d: %s", file, line, text);
}

}  // namespace ktv

int32_t KM_KTV_sys_init() {
  ktv::StartSound();
  ktv::StartWindows();
  Plat_StartRemote();
  return 0;
}

void Plat_Shutdown() {
  Plat_StopRemote();
  ktv::StopWindows();
  ktv::StopSound();
}

void KM_RegsiterDEBUGCallbackFunction(KMDebugFunction function) { ktv::debugFunction = function; }

int32_t SP_System_EnablePowerKey() { return 0; }

// ---- No camera, no HDMI input, and so nothing to encode

int32_t SP_HDMI_Status = 0;

int32_t SP_USB_Camera_Open() { return -1; }
int32_t SP_USB_Camera_Close() { return 0; }
int32_t SP_USB_Camera_Start() { return -1; }
int32_t SP_USB_Camera_Stop() { return 0; }
int32_t SP_HDMIRX_Open() { return -1; }
int32_t SP_HDMIRX_Start() { return -1; }
int32_t SP_HDMIRX_Stop() { return 0; }
int32_t SP_HDMIRX_Close() { return 0; }
int32_t SP_HDMIRX_GetStatus() { return 0; }
int32_t SP_Encoder_Open(int32_t, int32_t, int32_t, const char*, int32_t) { return -1; }
int32_t SP_Encoder_Start() { return -1; }
int32_t SP_Encoder_Stop() { return 0; }
int32_t SP_Encoder_Close() { return 0; }
