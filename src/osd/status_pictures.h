// The pictures of the TV's badges: small bitmap files of the box, and a few of the venue's web server.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "widget/dc.h"

namespace ktv {

constexpr char kOsdFolder[] = "/usr/local/kavimor/osd/";

// A bitmap file as the badges have it: 54 bytes of header, 32-bit pixels, last row first, no signature.
bool SaveOsdBitmap(const std::string& path, const uint32_t* pixels, int width, int height);

// Draw a picture at the size that it has in the TV's mode; with 720 lines its place is that of its left
// third. While a sound effect's badge shows, its name lies over the picture.
int ShowBMPFile(HDC hdc, int x, int y, const char* path);  // 0 drawn, -1 it can't be read, -2 an old header
int ShowBMPFileFromApache(HDC hdc, int x, int y, const char* url);  // 1 drawn, 0 not

// An uncompressed bitmap of 8 or 24 bits in memory, straight onto the TV. 1 drawn; 0 refused, also during a
// fire alarm.
int ShowMemBMP1(HDC hdc, int x, int y, std::span<const uint8_t> bitmap);  // 720 x 480 or 92 x 80
int ShowMemBMP2(HDC hdc, int x, int y, std::span<const uint8_t> bitmap,
                int flag);  // 24 bits, up to 640 x 360

// The same pictures in a context of their own, at that size. Null: not to be had.
MemoryDC StatusPicture(const char* path);
MemoryDC StatusPictureFromApache(const char* url);

}  // namespace ktv
