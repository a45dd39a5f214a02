// Start and end of the layer, and its messages.
#include <atomic>
#include <cstdarg>
#include <cstdio>

#include "platform/board.h"
#include "platform/internal.h"
#include "platform/plat.h"
#include "platform/screens.h"
#include "platform/video_input.h"

namespace ktv {
namespace {

std::atomic<KMDebugFunction> debugFunction;

}  // namespace

void Log(const char* file, int line, const char* format, ...) {
  // A longer text is cut to 1023 bytes and still ends with a zero.
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  // Taken once into a local, so that the pointer tested is the one called, even if another thread
  // changes it in between.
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
  // The encoder stops before the inputs whose pictures it takes; the sound, first at the start,
  // ends last.
  ktv::StopEncoder();
  ktv::StopVideoInputs();
  ktv::StopWindows();
  ktv::StopSound();
}

void KM_RegsiterDEBUGCallbackFunction(KMDebugFunction function) { ktv::debugFunction = function; }

int32_t SP_System_EnablePowerKey() { return 0; }
