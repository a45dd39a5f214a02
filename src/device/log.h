// The debug log: UDP broadcasts to port 6001 of the venue's network while the setting "debugenable" is on.
#pragma once

#include <string>
#include <string_view>

namespace ktv {

// `subject` is the line's, such as "ui/handwriting", not the caller's file. `text` is sent as it stands.
void KRDebugFunction(const char* subject, int line, const char* text);

// The same with a text formatted here (up to 2,046 bytes), and only while the log is on.
void DebugLog(const char* subject, int line, const char* format, ...) __attribute__((format(printf, 3, 4)));

// Where the log goes: the broadcast address of the class A, B or C network of the setting "SERVER".
std::string BroadcastAddress(std::string_view server);

int gettid();  // kernel thread id of the caller; hides the C library's inside this name space

void KRDeviceSetCursor(void* cursor, int n);
void* KRDeviceGetCursor(int n);
void KRDeviceSetCurrentCursor(int n);
void* KRDeviceGetCurrentCursor();

}  // namespace ktv
