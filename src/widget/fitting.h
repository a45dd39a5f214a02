// Texts cut to the room that a window gives them, and pictures turned into contexts.
#pragma once

#include <cstdint>

#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/text.h"

namespace ktv {

// ---- Texts; no cut ever splits a two-byte character

// Cuts to n bytes (1) or, where that would split a character, to n - 1 (0); 0 too when nothing had to go.
// apply 1 cuts, dots 1 then appends "..". -1: no text or n = 0.
int KRAutoTruncateString(KRString* text, int n, int apply, int dots);

// Keeps what follows the first n bytes, with "..." in front when prefix is set.
int KRAutoTruncateStringBefor(KRString* text, int position, int apply, int prefix);

// The source in pieces of about n bytes with the separator between them. size: room in the destination with
// its end.
void KRInsertSpecialStringToSrcStr(char* destination, int32_t size, const char* source, const char* separator,
                                   int n);

// Appends the source in lines of about n bytes, each full line followed by a tab: a new line in the message
// box.
void KRSetMsgBoxStringForMultiLine(const char* source, KRString* destination, int n);

// mode 0: KRHDC_drawString_BF, 1: KRHDC_drawString_NewFont, else nothing.
int KRHDC_drawStringEx(KRHDC* context, KRRect* rectangle, const KRString* text, int mode);

// ---- Pictures

// The record takes over the bytes (malloc) of a PNG without looking at them.
int LoadPngPicFromDataBuffer(KRImage* image, void* bytes, int32_t count);

// Describes the pixels of a 32-bit BMP stored top row first; they stay where they are. -1: no header given,
// or a size that the bytes don't hold, which leaves the header empty.
int HstBitmapLoad(KRBitmap* bitmap, void* bytes, int32_t count);

// A new memory context with the picture of a local path or URL, in place of the one in *context; 0 leaves
// that one alone. Width and height may be null.
int KRInitDcWithPngPic(const char* picture, HDC* context, int32_t* width, int32_t* height);

// The last step of it, for a picture from elsewhere.
int ReplaceWithPicture(HDC* context, const KRImage& image, int32_t* width, int32_t* height);

}  // namespace ktv
