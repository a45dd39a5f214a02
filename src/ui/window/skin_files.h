// Files of the room's skin, and pictures from anywhere as drawing contexts.
#pragma once

#include <atomic>
#include <cstdint>

#include "widget/dc.h"

namespace ktv {

extern std::atomic<uint32_t> gdwCurrentSkinID;

// A file of the skin in a new block (malloc) with a zero byte behind it; hotspot files come with or without
// their background. Its size, or 0 after nine tries.
int GetSkinFileFromDB(const char* name, char** buffer, int withBackground);

enum PictureSource : int { kFromSkin = 0, kFromPath = 1, kFromWebServer = 2 };

// A new context with the picture, in place of the one in *context; 0 leaves that one alone.
int KRInitDcWithPngPic(const char* name, int source, HDC* context, int32_t* width, int32_t* height);
int KRInitDcWithPic(const char* name, int source, HDC* context, int32_t* width,
                    int32_t* height);         // PNG or BMP
MemoryDC FetchSkinPicture(const char* name);  // a PNG; null: it can't be had

// The same as a context that is owned; null when the picture can't be had.
MemoryDC LoadPictureContext(const char* name, PictureSource source);

}  // namespace ktv
