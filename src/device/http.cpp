#include "device/http.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "device/clock.h"
#include "device/http_reply.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/settings.h"
#include "device/socket.h"
#include "device/turn.h"

namespace ktv {
namespace {

constexpr char kLogName[] = "krevice/povfile";
constexpr int kMostRedirections = 20;
constexpr std::string_view kFormType = "Content-type: application/x-www-form-urlencoded\r\n";

struct KRHttpFileState : KRFileState {
  SocketPtr socket;
  std::string server;
  std::string buffer;  // the beginning of the body, which came with the head
  int status = 0;
  bool found = false;
  bool html = false;
};

KRHttpFileState& StateOf(const KRFile* file) { return static_cast<KRHttpFileState&>(*file->state); }

// The servers know these lines to the letter.
std::string RequestHead(const KRURL& url) {
  std::string head = url.hasBody ? "POST " : "GET ";
  if (gUsingProxy) head += "http://" + url.host;
  head += url.path + " HTTP/1.1\r\nHost: " + url.host;
  if (url.hasBody) head += ":" + std::to_string(url.port);
  head += "\r\nAccept: */*\r\n";
  if (!url.hasBody) {
    head +=
        "Pragma: no-cache\r\nCache-Control: no-cache\r\nUser-Agent: Lynx/2.8.3dev.20 "
        "libwww-FM/2.14FM\r\n\r\n";
  }
  return head;
}

std::string Request(const KRURL& url) {
  std::string request = RequestHead(url);
  if (!url.hasBody) return request;
  std::string_view body = url.body;
  size_t headerEnd = std::string_view::npos;
  if (BeginsIgnoringCase(body, "Content-type:")) {
    headerEnd = body.find("??");
    std::printf("end 2 = %d\n", static_cast<int>(headerEnd));
  }
  if (headerEnd == std::string_view::npos) {
    request += kFormType;
    request += "Content-length: ";
  } else {
    request += body.substr(0, headerEnd);
    request += "\r\nContent-Length: ";
    body.remove_prefix(headerEnd + 2);
  }
  request += std::to_string(body.size()) + "\r\n\r\n";
  request += body;
  return request;
}

std::string HostOf(const KRURL& url) { return ServerName(url.host, url.port); }

// Behind the path of a request with a body stands a service of its own. It may be late alone, and so may the
// host's files.
std::string ServerOf(const KRURL& url) { return HostOf(url) + (url.hasBody ? url.path : " files"); }

SocketPtr Connect(const KRURL& url) {
  if (IsGivenUp(HostOf(url)) || IsGivenUp(ServerOf(url))) return nullptr;
  const int64_t start = MonotonicMs();
  SocketPtr socket(gUsingProxy && gProxy ? KRSocketOpen(gProxy, 0, gProxyPort, kTcp)
                                         : KRSocketOpen(url.host.c_str(), 0, url.port, kTcp));
  if (!socket) NoteFailure(HostOf(url), start);
  return socket;
}

HttpReply Ask(KRSocket* socket, const std::string& request, const KRURL& url, const Patience& patience,
              bool wantsBody = true) {
  const int64_t start = MonotonicMs();
  KRSocketWriteUntilDone(socket, request.data(), request.size());  // a failure shows in the reading
  HttpReply reply = ReadHttpReply([&](void* buffer, int size) { return KRSocketRead(socket, buffer, size); },
                                  url, patience, wantsBody);
  if (!reply.usable) KRDebugFunction(kLogName, __LINE__, "socket read error");
  if (!reply.usable || (!reply.found && reply.redirection.empty())) NoteFailure(ServerOf(url), start);
  return reply;
}

KRFile* Open(std::string text, bool& reached, bool wantsBody = true) {
  const Patience patience;  // with all who send the request on
  for (int hops = 0; hops <= kMostRedirections; ++hops) {
    UrlPtr url(KRParseURL(text.c_str()));
    if (!url) {
      KRDebugFunction(kLogName, __LINE__, text.c_str());
      KRDebugFunction(kLogName, __LINE__, "url parse error");
      return nullptr;
    }
    SocketPtr socket = Connect(*url);
    if (!socket) {
      KRDebugFunction(kLogName, __LINE__, url->host.c_str());
      DebugLog(kLogName, __LINE__, "FileName = %s socket open error", text.c_str());
      return nullptr;
    }
    reached = true;
    HttpReply reply = Ask(socket.get(), Request(*url), *url, patience, wantsBody);
    if (!reply.usable) return nullptr;
    if (!reply.redirection.empty()) {
      text = reply.redirection;
      DebugLog(kLogName, __LINE__, "Location To: %s", text.c_str());
      continue;
    }
    auto state = std::make_unique<KRHttpFileState>();
    state->socket = std::move(socket);
    state->server = ServerOf(*url);
    state->buffer = std::move(reply.body);
    state->status = reply.status;
    state->found = reply.found;
    state->html = reply.html;
    return new KRFile(kHttpFile, text.c_str(), reply.length, std::move(state));
  }
  return nullptr;
}

}  // namespace

KRFile* KRHttpFileOpen(KRString* address) {
  bool reached = false;
  return address ? Open(std::string(View(address)), reached) : nullptr;
}

bool HttpDeliver(const char* url) {
  bool reached = false;
  const FileHandle reply(Open(url, reached));
  return reached;
}

std::optional<int32_t> HttpFileLength(const char* url) {
  bool reached = false;
  const FileHandle file(Open(url, reached, false));
  return file && HttpFileFound(file.get()) ? std::optional(file->length) : std::nullopt;
}

int KRHttpFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got) {
  *got = 0;
  if (!file || !file->state) return 0;
  KRHttpFileState& state = StateOf(file);
  size = std::min<uint32_t>(size, file->length - file->position);
  uint32_t done = 0;
  if (static_cast<size_t>(file->position) < state.buffer.size()) {
    done = std::min<size_t>(size, state.buffer.size() - file->position);
    std::memcpy(buffer, state.buffer.data() + file->position, done);
  }
  const int64_t start = MonotonicMs();
  while (done < size) {
    int count = KRSocketRead(state.socket.get(), static_cast<char*>(buffer) + done, size - done);
    if (count <= 0 || file->patience.IsOver(size_t{1} * file->position + done)) {
      NoteFailure(state.server, start);
      return 0;
    }
    done += count;
  }
  file->position += size;
  *got = size;
  return 1;
}

int KRHttpFileSeek(KRFile* file, int offset, int origin) {
  int target = file ? SeekTarget(file, offset, origin) : -1;
  if (target >= 0) file->position = target;
  return target;
}

void KRHttpFileClose(KRFile* file) {
  if (file) file->state.reset();
}

int HttpFileStatus(const KRFile* file) { return StateOf(file).status; }
bool HttpFileFound(const KRFile* file) { return StateOf(file).found; }
bool HttpFileIsHtml(const KRFile* file) { return StateOf(file).html; }

KRFile* KRHttpPostStream(const char* address, const void* body, int size) {
  if (!body || size <= 0) {
    KRStringPtr text(KRString_Create());
    KRString_AssignPChar(text.get(), address);
    return KRHttpFileOpen(text.get());
  }
  UrlPtr url(KRParseURL(address));
  if (!url) return nullptr;
  url->hasBody = url->scheme == kHttpScheme;
  SocketPtr socket = Connect(*url);
  if (!socket) {
    DebugLog(kLogName, __LINE__, "Post = %s socket open error", address);
    return nullptr;
  }
  std::string request = RequestHead(*url);
  request += kFormType;
  request += "Content-length: " + std::to_string(size) + "\r\n\r\n";
  request.append(static_cast<const char*>(body), size);
  Ask(socket.get(), request, *url, Patience());
  return nullptr;
}

}  // namespace ktv
