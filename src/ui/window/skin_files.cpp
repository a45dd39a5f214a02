#include "ui/window/skin_files.h"

#include <cstdlib>
#include <cstring>
#include <string>

#include "device/command_line.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/start_questions.h"
#include "widget/fitting.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

std::atomic<uint32_t> gdwCurrentSkinID{0};

namespace {

constexpr char kSource[] = "test/CommFunction.c";
constexpr int kTries = 9;

// Fills an empty record from one of the sources.
bool LoadPicture(KRImage* image, const char* name, int source, bool isBitmap) {
  if (source == kFromSkin) {
    char* bytes = nullptr;
    int size = GetSkinFileFromDB(name, &bytes, 1);
    if (size <= 0) {
      DebugLog(kSource, __LINE__, "ERROR: GetSkinFileFromDB Error: %s", name);
      return false;
    }
    if (!isBitmap) return LoadPngPicFromDataBuffer(image, bytes, size);
    HeapBlock<char> owner(bytes);
    KRBitmap header = {};
    if (HstBitmapLoad(&header, bytes, size) < 0 || !header.bmBits) return false;
    KRBitmap* copy = NewPictureBitmap(header.bmWidth, header.bmHeight);
    if (!copy) return false;
    memcpy(copy->bmBits, header.bmBits, size_t(header.bmPitch) * header.bmHeight);
    image->mBitmap = copy;
    image->mWidth = int(header.bmWidth);
    image->mHeight = int(header.bmHeight);
    return true;
  }
  if (!(source == kFromPath ? KRImageLoadSync(image, name) : GetPicFromApache(image, name))) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRImageLoadSync == NULL");
    return false;
  }
  if (!image->mBitmap) KRDebugFunction(kSource, __LINE__, "ERROR: mBitmap == NULL");
  return image->mBitmap != nullptr;
}

int InitContext(const char* function, const char* name, int source, bool isBitmap, HDC* context,
                int32_t* width, int32_t* height) {
  PicturePtr image(KRImageCreate());
  if (!LoadPicture(image.get(), name, source, isBitmap)) return 0;
  if (ReplaceWithPicture(context, *image, width, height)) return 1;
  DebugLog(kSource, __LINE__, "ERROR: %s Error: no context for %d x %d", function, image->mWidth,
           image->mHeight);
  return 0;
}

bool Refused(const char* function, const char* name, HDC* context) {
  const char* why = !context ? "phdc" : !name || !*name ? "pcPicName" : nullptr;
  if (why) DebugLog(kSource, __LINE__, "ERROR: %s Error: %s is NULL", function, why);
  return why != nullptr;
}

}  // namespace

int GetSkinFileFromDB(const char* name, char** buffer, int withBackground) {
  std::string request =
      CommandText("Get_SkinPhotoFromMem%s SkinID:%ld Photo_Name:%s STB_TYPE:BroadCom\r\n\r\n",
                  withBackground ? "" : "WithoutBackground", long(gdwCurrentSkinID), name);
  for (int tries = 0; tries < kTries; ++tries) {
    auto file = Query<char>(Ask::kVenue, request);
    if (!file.answered && gAwaitDatabase.load()) break;  // the start has waited for it
    if (file.empty()) continue;
    int size = int(file.size());
    char* bytes = static_cast<char*>(realloc(file.release(), size_t(size) + 1));
    if (!bytes) return 0;
    bytes[size] = 0;
    *buffer = bytes;
    return size;
  }
  KRDebugFunction(kSource, __LINE__, "GetSkinFileFromDB ERROR !!!!");
  return 0;
}

int KRInitDcWithPngPic(const char* name, int source, HDC* context, int32_t* width, int32_t* height) {
  if (Refused("KRInitDcWithPngPic", name, context)) return 0;
  DebugLog(kSource, __LINE__, "KRInitDcWithPngPic: %s", name);
  if (source < kFromSkin || source > kFromWebServer) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRInitDcWithPngPic picture download mode error.");
    return 0;
  }
  return InitContext("KRInitDcWithPngPic", name, source, false, context, width, height);
}

MemoryDC FetchSkinPicture(const char* name) {
  HDC context = nullptr;
  int32_t width = 0, height = 0;
  KRInitDcWithPngPic(name, kFromSkin, &context, &width, &height);
  return MemoryDC(context);
}

int KRInitDcWithPic(const char* name, int source, HDC* context, int32_t* width, int32_t* height) {
  if (Refused("KRInitDcWithPic", name, context)) return 0;
  DebugLog(kSource, __LINE__, "KRInitDcWithPic: %s", name);
  size_t length = strlen(name);
  const char* ending = length < 3 ? "" : name + length - 3;
  bool isBitmap = stricmp(ending, "bmp") == 0;
  if (!isBitmap && stricmp(ending, "png") != 0) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRInitDcWithPic Error: picture type error");
    return 0;
  }
  KRDebugFunction(kSource, __LINE__, isBitmap ? "KRInitDcWithPic: A BMP PIC" : "KRInitDcWithPic: A PNG PIC");
  if (source != kFromSkin && source != kFromPath) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRInitDcWithPic picture download mode error.");
    return 0;
  }
  return InitContext("KRInitDcWithPic", name, source, isBitmap, context, width, height);
}

MemoryDC LoadPictureContext(const char* name, PictureSource source) {
  HDC context = nullptr;
  int32_t width = 0, height = 0;
  KRInitDcWithPngPic(name, source, &context, &width, &height);
  return MemoryDC(context);
}

}  // namespace ktv
