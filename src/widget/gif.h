// GIF pictures, one frame at a time into a picture record.
//
// Running pictures come from the board's decoder (KRImageLoadSync, then GifLibGetNextImage for each frame).
// Beside it stand a small decoder of the toolkit for GIFs in memory, and giflib for composed frames.
#pragma once

#include <cstdint>
#include <vector>

#include "widget/image.h"

namespace ktv {

void CloseGif(KRImage* image);  // whatever decoders the record holds

// ---- The board's decoder

// Opens a path or URL and reads the first frame. 0: it did not open.
int OpenAnimation(KRImage* image, const char* path);

// The next frame into the record's bitmap, nFrameDelay in milliseconds. After the last one nMaxFrameCnt is
// set and the bitmap stays as it was; the call after that gives the first frame again. 0: no decoder.
int GifLibGetNextImage(KRImage* image);

// ---- giflib over mGifData

int GifLibGetImage(KRImage* image);
int DumpScreen2RGBA(void* gif, KRImage* image);  // the next frame laid over the ones before it
int DumpScreenAfterAction();                     // the last disposal method seen

// ---- The toolkit's own decoder: every frame replaces the picture, transparency is recorded and not applied

struct Gif89aDecoder {
  int32_t mScreenWidth = 0, mScreenHeight = 0;
  std::vector<uint8_t> mGlobalColorTable;  // red, green, blue
  std::vector<uint8_t> mFileData;          // what follows that table
  int32_t mReadPos = 0;

  // From the last graphic control extension
  int32_t mDisposal = 0, mTransFlag = 0, mTransIndex = 0;
  int32_t mDelay = 0;  // hundredths of a second; 0 for a GIF of one frame
};

// GIFs in memory stand behind a u32 with their length; size is the number of bytes the caller holds.
void NewGif89a_Init(Gif89aDecoder* decoder);
int NewGif89a_Load(Gif89aDecoder* decoder, const char* path);
int NewGif89a_Load2(Gif89aDecoder* decoder, const void* block, uint32_t size);
int NewGif89a_FirstImage(Gif89aDecoder* decoder, KRImage* image);
int NewGif89a_NextImage(Gif89aDecoder* decoder, KRImage* image);  // after the last frame the first one again
int NewGif89a_Stop(Gif89aDecoder* decoder);
void NewGif89a_Destroy(Gif89aDecoder* decoder);  // its buffers, not the record

int KRImageLoad2(KRImage* image, const void* block, uint32_t size);   // the first frame only
int KRImageLoad16(KRImage* image, const void* block, uint32_t size);  // keeps the decoder for further frames
KRImage* KRLoadImage2(const void* block, uint32_t size, int pixelFormat);
int KRImageGetNext(KRImage* image);

}  // namespace ktv
