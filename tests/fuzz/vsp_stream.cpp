// sources: src/ktv/net/stream_read.cpp src/ktv/net/vsp_reply.cpp src/ktv/net/message_text.cpp
// src/device/*.cpp What a video server sends: its reply, and then the packets of the media.
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "device/krstring.h"
#include "ktv/net/stream.h"
#include "ktv/net/vsp_reply.h"

// Gives the same bytes to the reply parser, the request builder and the audio detection, and then
// sends them through a socket pair to the stream reader. The length from the parsed reply becomes
// the stream's length, so the input steers the reading loop twice.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace ktv;
  std::string_view text(reinterpret_cast<const char*>(data), size);
  VspReply reply = ReadVspReply(text);
  if (auto request = MakeUrlRequest(text, 0)) {
    // The find returns the first blank line, so one that stands before the final four characters
    // gives a smaller position and traps.
    if (request->text.find("\r\n\r\n") != request->text.size() - 4)
      __builtin_trap();  // one request, whatever the URL
  }
  uint8_t ids[32];
  detect_audio_streams(data, static_cast<int>(size), ids);

  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return 0;
  StreamPtr stream(new VideoStream);
  stream->mStreamSocket.reset(new KRSocket{});
  stream->mStreamSocket->fd = ends[0];
  stream->mStreamSocket->host = KRString_Create();
  stream->mStreamLength = reply.length;
  stream->mStreamPackID = size ? data[0] : 0;
  stream->resumeAt = 3000;
  if (send(ends[1], data, std::min<size_t>(size, 100000), MSG_DONTWAIT) < 0) size = 0;
  // With the sending side shut, the loop below meets the end of the stream instead of waiting for
  // more bytes.
  shutdown(ends[1], SHUT_WR);
  std::vector<char> buffer(5000);
  for (int got = 1; got > 0;)
    KRVideoStreamRead(stream.get(), buffer.data(), static_cast<int>(buffer.size()), &got);
  stream.reset();
  // ends[0] was handed to the stream's socket; this end still belongs to the test.
  close(ends[1]);
  return 0;
}
