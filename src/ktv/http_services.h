// Pictures and files of the venue's web server.
#pragma once

#include "widget/image.h"

namespace ktv {

// Load a URL of the venue's web server; when it does not answer, the same path from the other query servers.
int GetPicFromApache(KRImage* image, const char* url);  // fills an empty record; 0 on failure

}  // namespace ktv
