#include "device/http_reply.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <optional>

namespace ktv {
namespace {

constexpr size_t kNone = std::string_view::npos;
constexpr size_t kLongestHead = 64 << 10;
constexpr int kPiece = 32 << 10;
constexpr int kMostBytes = kLongFile.mostBytes;  // of a body whose length nobody has said

std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && (text.front() == ' ' || text.front() == '\t')) text.remove_prefix(1);
  while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
  return text;
}

// The value of a header line, nothing when there is no such line. `name` is written "\r\nName:".
std::optional<std::string_view> Header(std::string_view head, std::string_view name) {
  size_t at = FindIgnoringCase(head, name);
  if (at == kNone) return std::nullopt;
  at += name.size();
  return Trimmed(head.substr(at, head.find("\r\n", at) - at));
}

std::string Redirection(std::string_view head, const KRURL& request) {
  std::string site = "http://" + request.host;
  if (request.port != kHttpScheme) site += ":" + std::to_string(request.port);
  if (auto value = Header(head, "\r\nReferer:"); value && !value->empty()) {
    return BeginsIgnoringCase(*value, "http://") ? std::string(*value) : site + "/" + std::string(*value);
  }
  if (auto value = Header(head, "\r\nLocation:"); value && !value->empty()) {
    return MakeAbsolute(DirectoryOf(site + request.path), std::string(*value));
  }
  return "";
}

// Chunks of a body, each behind a line with its size in hexadecimal digits. Some servers send them without
// saying so in the head; a plain body that only begins like one is broken here, and then taken as it is.
class Chunks {
 public:
  enum State { kMore, kComplete, kBroken };
  explicit Chunks(bool announced) : announced_(announced) {}

  // Looks at what has come since the last call.
  State Scan(std::string_view body) {
    while (next_ < body.size()) {
      const size_t lineEnd = body.find("\r\n", next_);
      if (lineEnd == kNone) return body.size() - next_ > kLongestLine ? kBroken : kMore;
      uint32_t size = 0;
      auto [end, error] = std::from_chars(&body[next_], &body[lineEnd], size, 16);
      if (error != std::errc() || size > uint32_t{kMostBytes}) return kBroken;
      if (size == 0) return announced_ || !joined_.empty() ? kComplete : kBroken;
      const size_t chunkEnd = lineEnd + 2 + size;
      if (chunkEnd + 2 > body.size()) return kMore;
      if (body.substr(chunkEnd, 2) != "\r\n") return kBroken;
      joined_ += body.substr(lineEnd + 2, size);
      next_ = chunkEnd + 2;
    }
    return kMore;
  }
  std::string& Joined() { return joined_; }

 private:
  static constexpr size_t kLongestLine = 1024;
  bool announced_;
  size_t next_ = 0;
  std::string joined_;
};

// Reads on until the last chunk or the end of the connection. False when that is no whole body.
bool ReadWholeBody(const ReadSome& read, bool announced, const Patience& patience, std::string& body) {
  Chunks chunks(announced);
  Chunks::State state = chunks.Scan(body);
  char piece[kPiece];
  while (state != Chunks::kComplete && !(state == Chunks::kBroken && announced)) {
    const int got = read(piece, sizeof piece);
    if (got < 0 || patience.IsOver(body.size())) return false;
    if (got == 0) return !announced;
    body.append(piece, got);
    if (body.size() > size_t{kMostBytes}) return false;
    if (state == Chunks::kMore) state = chunks.Scan(body);
  }
  if (state != Chunks::kComplete) return false;
  body.swap(chunks.Joined());
  return true;
}

}  // namespace

HttpReply ReadHttpReply(const ReadSome& read, const KRURL& request, const Patience& patience,
                        bool wantsBody) {
  constexpr std::string_view kProtocol = "HTTP/1.";
  HttpReply reply;
  std::string text;
  size_t headEnd = kNone;
  char piece[kPiece];
  while (headEnd == kNone) {
    const int got = read(piece, sizeof piece);
    if (got < 0 || text.size() > kLongestHead || patience.IsOver(0)) return reply;
    const size_t searched = std::max<size_t>(text.size(), 3) - 3;
    text.append(piece, got);
    headEnd = text.find("\r\n\r\n", searched);
    const bool isHttp = BeginsIgnoringCase(text, kProtocol.substr(0, text.size()));
    if (got == 0 || !isHttp) {
      reply.usable = true;  // something else answered, or nothing: an empty file
      return reply;
    }
  }

  const std::string head = text.substr(0, headEnd + 2);
  size_t at = head.find_first_not_of("0123456789", kProtocol.size());
  at = head.find_first_not_of(' ', at);
  auto [end, error] = std::from_chars(head.data() + at, head.data() + head.size(), reply.status);
  const std::string_view reason = Trimmed(std::string_view(end, head.data() + head.size()));
  if (reply.status == 302) {
    reply.redirection = Redirection(head, request);
    reply.usable = true;
    return reply;
  }
  reply.found = reply.status == 200 || BeginsIgnoringCase(reason, "OK");
  if (!reply.found) {
    reply.usable = true;
    return reply;
  }

  auto type = Header(head, "\r\nContent-Type:");
  reply.html = type && FindIgnoringCase(*type, "text/html") != kNone;
  reply.body = text.substr(headEnd + 4);
  if (auto value = Header(head, "\r\nContent-Length:")) {
    auto [last, fault] = std::from_chars(value->data(), value->data() + value->size(), reply.length);
    reply.usable = fault == std::errc() && reply.length >= 0;
    return reply;
  }
  if (!wantsBody) {
    reply.length = kUnknownLength;
    reply.usable = true;
    return reply;
  }
  auto coding = Header(head, "\r\nTransfer-Encoding:");
  const bool announced = coding && FindIgnoringCase(*coding, "chunked") != kNone;
  reply.usable = ReadWholeBody(read, announced, patience, reply.body);
  reply.length = reply.body.size();
  return reply;
}

}  // namespace ktv
