#include "ui/songs/singer_photo.h"

#include <cstring>

#include "device/box.h"
#include "device/command_line.h"
#include "ktv/net/query.h"
#include "widget/fitting.h"

namespace ktv {

PicturePtr FetchSingerPhoto(const std::string& singerId) {
  constexpr size_t kHead = 4;
  auto answer = Query<char>(
      Ask::kVenue,
      CommandText("Get_H_Actor_Photo3D 1:%s 2:NULL 3:NULL 4:NULL 5:NULL 6:NULL 7:NULL 8:NULL 9:NULL "
                  "10:NULL 11:NULL 12:NULL STB_IP:%s\r\n\r\n",
                  singerId.c_str(), m_szMyIP));
  if (answer.size() <= kHead) return nullptr;
  const size_t size = answer.size() - kHead;
  const HeapBlock<char> bytes(answer.release());
  KRBitmap sent = {};
  if (HstBitmapLoad(&sent, bytes.get() + kHead, int32_t(size)) < 0) return nullptr;
  PicturePtr photo(KRImageCreate());
  KRBitmap* kept = photo ? NewPictureBitmap(sent.bmWidth, sent.bmHeight) : nullptr;
  if (!kept) return nullptr;
  memcpy(kept->bmBits, sent.bmBits, size_t(kept->bmPitch) * kept->bmHeight);
  photo->mBitmap = kept;
  photo->mType = kPictureBitmap;
  photo->mWidth = int32_t(sent.bmWidth);
  photo->mHeight = int32_t(sent.bmHeight);
  return photo;
}

}  // namespace ktv
