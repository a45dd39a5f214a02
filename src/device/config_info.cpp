/*
 * Looks up one value in the network settings file: the first line that begins with the key, in
 * upper or lower case, decides, and its text after '=' is copied out.
 */
#include <strings.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <string>

#include "device/log.h"
#include "device/settings.h"

namespace ktv {

int KRGetConfigInfo(const char* key, char* destination, void*, int size) {
  std::ifstream file(kNetworkSettings);
  if (!file) {
    DebugLog("device/settings", __LINE__, "/etc/network open error\n");
    return 0;
  }
  std::string line;
  while (std::getline(file, line)) {
    // Lets "KEY = 1" match like "KEY=1"; spaces inside the value go too.
    std::erase(line, ' ');
    if (strncasecmp(line.c_str(), key, strlen(key)) != 0) continue;
    size_t equals = line.find('=');
    if (equals == std::string::npos) return 0;
    std::string value = line.substr(equals + 1, size);
    std::erase(value, '\r');
    // The destination needs size + 1 bytes: up to `size` of value and a zero.
    memset(destination, 0, size + 1);
    memcpy(destination, value.data(), value.size());
    return 1;
  }
  return 0;
}

}  // namespace ktv
