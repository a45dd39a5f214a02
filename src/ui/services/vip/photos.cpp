#include "ui/services/vip/photos.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <mutex>

#include "device/command_line.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/query.h"
#include "ui/services/vip/vip_pages.h"

namespace ktv {

namespace {

constexpr size_t kInRequest = 8;

struct Request {
  std::vector<std::string> names;
  std::once_flag sent;
  std::array<PicturePtr, kInRequest> photos;
};

std::mutex expectedLock;
std::map<std::string, std::shared_ptr<Request>> expected;  // a name leaves when its photo is asked for

std::string RequestText(const std::vector<std::string>& names) {
  std::string text = "Get_VIP_Photo";
  for (size_t n = 0; n < kInRequest; ++n)
    text +=
        CommandText(" %d:%s", int(n + 1), n < names.size() && !names[n].empty() ? names[n].c_str() : "NULL");
  return text + CommandText(" STB_IP:%s STB_TYPE:QVX\r\n\r\n", m_szMyIP);
}

void AskDatabase(Request& request) {
  Answer<char> packet = Query<char>(Ask::kVenue, RequestText(request.names));
  const auto size = uint32_t(packet.size());
  if (size <= 1) return;
  static std::mutex slotLock;  // the pixels lie in the packet, which the next one frees
  std::lock_guard held(slotLock);
  KRImage* bound[kInRequest] = {};
  KRImageLoadBitmapQuean(bound, packet.release(), size, 0, nullptr);
  for (size_t n = 0; n < kInRequest; ++n) {
    const PicturePtr inPacket(bound[n]);
    const KRBitmap* pixels = inPacket ? PixelsOf(*inPacket) : nullptr;
    if (!pixels || !pixels->bmBits) continue;
    request.photos[n].reset(KRImageCreate());
    KRCopyImage(inPacket.get(), request.photos[n].get());
  }
}

std::shared_ptr<Request> RequestFor(const std::string& name) {
  std::lock_guard held(expectedLock);
  if (auto found = expected.extract(name)) return found.mapped();
  const auto alone = std::make_shared<Request>();
  alone->names = {name};
  return alone;
}

PicturePtr FetchPhoto(const std::string& name) {
  if (CheckIsLinuxServer()) {
    KRImage* photo = nullptr;
    GetVIPImageForLinuxServer(RequestText({name}).c_str(), &photo, 1, 1);
    return PicturePtr(photo);
  }
  const std::shared_ptr<Request> request = RequestFor(name);
  std::call_once(request->sent, AskDatabase, *request);
  return std::move(request->photos[size_t(std::ranges::find(request->names, name) - request->names.begin())]);
}

}  // namespace

void ExpectPhotos(const std::vector<std::string>& names, size_t onPage) {
  std::lock_guard held(expectedLock);
  expected.clear();
  std::shared_ptr<Request> request;
  for (size_t n = 0; n < names.size(); ++n) {
    if (n % std::min(onPage, kInRequest) == 0) request = std::make_shared<Request>();
    request->names.push_back(names[n]);
    expected.emplace(names[n], request);
  }
}

void DrawPhoto(HDC to, const KMRect& box, std::string_view name, const PictureWatcher& watcher,
               Rounding corners) {
  DrawPicture(to, box, name, watcher,
              {.corners = corners, .standIn = VipPicture(kDefaultPhoto), .fetch = FetchPhoto});
}

}  // namespace ktv
