// Reads the venue's two settings files, one key at a time; nothing is kept, so a changed file counts at once.
//
// A key matches anywhere in a line and the first line that holds it wins: "SERVER" finds "VIDEOSERVER=" too.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "device/krstring.h"

namespace ktv {

constexpr char kNetworkSettings[] = "/etc/network";
constexpr char kDecoderSettings[] = "/usr/local/kavimor/config.in";

// Nothing when there is no such file, an empty text when no line holds the key. Blanks, tabs and line ends
// are taken out of the value wherever they stand; keepBlanks leaves the blanks. Writes no log.
std::optional<std::string> ReadSetting(const char* path, const char* key, bool keepBlanks = false);

// The other reader of /etc/network: the first line that begins with the key, whatever its case and blanks.
// Copies at most `size` characters and a terminator. 1 found, else 0 and the destination keeps what it had.
int KRGetConfigInfo(const char* key, char* destination, void* ignored, int size);

// The same with a log line for a missing file. The caller destroys the string; null: no such file.
KRString* KRGetNetworkInfo(const char* key);
KRString* KRGetNetworkInfo_New(const char* key);  // keeps blanks
KRString* KRGetProxyInfo(const char* key);
int KRGetProxyInfoInt(const char* key);

// HTTP proxy of the venue.
extern int gUsingProxy;
extern KRString* gProxy;
extern uint16_t gProxyPort;

// Ask the local network. 1 found, 0 no answer, -1 the receive failed.
int KRFindDefaultUrl(char* buffer);  // 1,008 bytes
int KRFindHttpProxy();

}  // namespace ktv
