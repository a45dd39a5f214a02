#include "ktv/media_paths.h"

#include "widget/image.h"

namespace ktv {

static constexpr const char* kLinuxPaths[] = {"vsp://0/:/opt/kavimor/video/",   "/opt/kavimor/video/",
                                              "vsp://0/:/data/AD/",             "vsp://0/:/data/OpenRoomToPlay/",
                                              "vsp://0/:/data/UnifiedVideo/",   "vsp://0/:"};
static constexpr const char* kWindowsPaths[] = {"vsp://0/C:\\Kavimor\\video\\", "C:\\kavimor\\video\\",
                                                "vsp://0/D:\\AD\\",             "vsp://0/D:\\OpenRoomToPlay\\",
                                                "vsp://0/D:\\UnifiedVideo\\",   "vsp://0/"};

const char* const* gServerVidePath = kWindowsPaths;

void SetServerVideoPath() { gServerVidePath = CheckIsLinuxServer() ? kLinuxPaths : kWindowsPaths; }

}  // namespace ktv
