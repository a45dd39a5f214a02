#include "ktv/cloud/cloud_replies.h"

#include "device/gbk.h"
#include "device/md5.h"
#include "ktv/cloud/statistics.h"

namespace ktv {

JsonValue Member(JsonValue object, std::string_view name) {
  if (!object.IsObject()) return {};
  const std::string wanted = gbk::Lower(name);
  for (JsonValue member : object) {
    if (gbk::Lower(member.Key()) == wanted) return member;
  }
  return {};
}

std::string LocalPicture(JsonValue reply, std::string_view url) {
  constexpr size_t kLongest = 255;
  if (url.empty()) return {};
  char digest[33] = {};
  MD5FileData(url.data(), int(url.size()), digest);
  return std::string(gbk::Cut(Member(Member(reply, "local"), digest).Text(), kLongest));
}

WebReply AskGameData(std::string_view action, std::string_view parameter, const char* expire) {
  const HttpQuery query = HttpQuery().Add("c", "Game").Add("a", action);
  return AskCloud(CloudAddress(Cloud::kStatistics, "/DataHandle/admin.php", query), "get", parameter, expire);
}

void UsagePoints::Count(int point, int clicks) const {
  if (point >= 1 && size_t(point) <= names.size())
    InsertMaiDian({module, moduleName, point, names[size_t(point) - 1], clicks});
}

}  // namespace ktv
