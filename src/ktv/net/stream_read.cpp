// Takes the packets of an open stream apart.

#include <sys/socket.h>
#include <sys/uio.h>

#include <algorithm>
#include <cctype>
#include <iterator>
#include <utility>

#include "device/back_buffer.h"
#include "device/krstring.h"
#include "device/log.h"
#include "ktv/net/stream.h"
#include "ktv/net/stream_reader.h"
#include "ktv/net/vsp_reply.h"

namespace ktv {

SharedInt gnVideoFileLength{0}, gnVideoCurrentLength{0};
std::atomic<int64_t> gnMovieLength{0}, gPreMovieLength{0};

namespace {

constexpr char kLog[] = "ktv/videostream";
constexpr int kDiscardBuffer = 16384;
constexpr int64_t kUnit = 1024;
constexpr int64_t kEarly = 1 << 20;  // so far before its end a file does not simply end

// Bytes, 0 for silence or a closed connection, -1 for a failure.
int Receive(VideoStream& stream, void* buffer, int size) {
  if (!stream.mStreamBackBuffer) return KRSocketRead(stream.mStreamSocket.get(), buffer, size);
  uint32_t got = 0;
  KRBackBufferRead(stream.mStreamBackBuffer, buffer, size, &got);
  return static_cast<int>(got);
}

// The rest of a packet and the header behind it in one call of the system: there is one packet for each 16
// KB.
int ReceiveRest(VideoStream& stream, void* buffer, int size) {
  if (stream.mStreamBackBuffer) return Receive(stream, buffer, size);
  iovec parts[] = {{buffer, size_t(size)}, {stream.header, kPacketHeader}};
  msghdr message{};
  message.msg_iov = parts;
  message.msg_iovlen = 2;
  ssize_t got = recvmsg(stream.mStreamSocket->fd, &message, MSG_DONTWAIT);
  if (got <= 0) return Receive(stream, buffer, size);  // waits, and says what is wrong
  stream.headerGot = std::max(0, static_cast<int>(got) - size);
  return std::min(static_cast<int>(got), size);
}

bool Drop(VideoStream& stream, uint32_t bytes) {
  char buffer[kDiscardBuffer];
  while (bytes > 0) {
    int piece = KRSocketRead(stream.mStreamSocket.get(), buffer, std::min<uint32_t>(bytes, sizeof buffer));
    if (piece <= 0) {
      KRDebugFunction(kLog, __LINE__, "KRSocketReadUntilDone error");
      return false;
    }
    bytes -= piece;
  }
  return true;
}

// A new server begins with the packet that was cut off, or with all of the last one: leaves out what was
// given out of it. A server that begins somewhere else is taken as it comes.
bool SkipKnownPart(VideoStream& stream) {
  const int64_t known = stream.resumeAt - stream.delivered;
  if (known <= 0 || known > kEarly || stream.mStreamBackBuffer) {
    stream.resumeAt = -1;
    return true;
  }
  const uint32_t piece = static_cast<uint32_t>(std::min<int64_t>(known, stream.mStreamPacketLeft));
  stream.delivered += piece;
  stream.mStreamPacketLeft -= piece;
  return Drop(stream, piece);
}

enum class Next { kPacket, kNothing, kFailed };

// Reads the header of the next packet of the present speed.
Next NextPacket(VideoStream& stream) {
  for (;;) {
    while (stream.headerGot < kPacketHeader) {
      int piece = Receive(stream, stream.header + stream.headerGot, kPacketHeader - stream.headerGot);
      if (piece < 0) {
        KRDebugFunction(kLog, __LINE__, "KRBackBufferRead error");
        return Next::kFailed;
      }
      if (piece == 0) {
        KRDebugFunction(kLog, __LINE__,
                        stream.mStreamBackBuffer ? "KRSocketReadUntilDone error1" : "KRBackBufferRead == 0");
        if (stream.mStreamBackBuffer) stream.mStreamEnd = true;
        return Next::kNothing;
      }
      stream.headerGot += piece;
    }
    stream.headerGot = 0;
    PacketHeader header = ReadPacketHeader(stream.header);
    if (header.position != 0) stream.mStreamOffset = static_cast<int>(header.position);
    if (stream.mStreamBackBuffer || header.packId == stream.mStreamPackID) {
      stream.mStreamPacketLeft = header.payload;
      // A server that names no places is counted after.
      if (header.position != 0 || stream.resumeAt >= 0) stream.delivered = header.position * kUnit;
      return SkipKnownPart(stream) ? Next::kPacket : Next::kNothing;
    }
    if (Drop(stream, header.payload)) continue;
    stream.mStreamEnd = true;  // what follows would be taken for a header
    return Next::kNothing;
  }
}

int Read(VideoStream& stream, uint8_t* to, int wanted, int& got) {
  while (got < wanted && !stream.mStreamEnd) {
    if (stream.mStreamPacketLeft == 0) {
      Next next = NextPacket(stream);
      if (next == Next::kPacket) continue;
      return next == Next::kNothing;
    }
    const uint32_t left = stream.mStreamPacketLeft, room = wanted - got;
    int piece = left <= room ? ReceiveRest(stream, to + got, static_cast<int>(left))
                             : Receive(stream, to + got, static_cast<int>(room));
    if (piece <= 0) {
      KRDebugFunction(kLog, __LINE__, "KRBackBufferRead error");
      return piece == 0 && !stream.mStreamBackBuffer;
    }
    stream.mStreamPacketLeft -= piece;
    stream.delivered += piece;
    got += piece;
  }
  return 1;
}

// A server that goes in the middle of a file looks like the file's end. Said once, so that a wrong length
// costs one change of the server and no more.
bool EndsTooEarly(VideoStream& stream) {
  if (stream.mStreamSpeed != 1 || !IsCutOff(stream)) return false;
  return !std::exchange(stream.silentEndReported, true);
}

// One packet into a block. False: there will be no more.
bool ReadPacket(VideoStream& stream, uint8_t* to, int size, int& total, PacketHeader& header) {
  KRSocket* socket = stream.mStreamSocket.get();
  total = 0;
  for (;;) {
    if (size < kPacketHeader || KRSocketReadUntilDone(socket, stream.header, kPacketHeader) < 0) return false;
    header = ReadPacketHeader(stream.header);
    if (header.packId == stream.mStreamPackID) break;
    if (!Drop(stream, header.payload)) return false;
  }
  if (header.payload > uint32_t(size - kPacketHeader)) return false;
  std::copy(std::begin(stream.header), std::end(stream.header), to);
  if (header.payload && KRSocketReadUntilDone(socket, to + kPacketHeader, header.payload) < 0) return false;
  total = kPacketHeader + static_cast<int>(header.payload);
  return true;
}

void PushEnd(KRBackBuffer* buffer, KRBackBlock* block) {
  if (!block) return;
  block->filled = 0;
  KRBackBufferPushBlock(buffer, block);
}

constexpr int kRewoundRest = 400;

void VideoStreamReadBufferThread(VideoStream& stream, Worker& self) {
  KRDebugFunction(kLog, __LINE__, "read buffer begin");
  KRBackBuffer* buffer = stream.mStreamBackBuffer;
  for (bool atStart = false, goOn = true; goOn && !self.Stopping();) {
    KRBackBlock* block = KRBackBufferGetBlock(buffer, 0);
    if (!block || atStart) {
      PushEnd(buffer, block);
      self.Wait(atStart ? kRewoundRest : 1);
      std::lock_guard held(stream.packetLock);
      if (stream.mStreamSpeed > 0) atStart = false;
      continue;
    }
    WaitReadable(stream.mStreamSocket->fd, kSocketPatience);  // a speed change may come while nothing does
    std::lock_guard held(stream.packetLock);
    PacketHeader header;
    goOn = ReadPacket(stream, block->data, block->capacity, block->filled, header);
    if (!goOn) KRDebugFunction(kLog, __LINE__, "KRSocketReadUntilDone error");
    atStart = goOn && stream.mStreamSpeed < 0 && header.position == 0;
    if (atStart) KRDebugFunction(kLog, __LINE__, "rew Found  video start");
    KRBackBufferPushBlock(buffer, block);
  }
  stream.mStreamBufferEnded = true;
  KRDebugFunction(kLog, __LINE__, "buffer thread exit");
}

}  // namespace

bool IsCutOff(const VideoStream& stream) { return stream.delivered + kEarly < stream.mStreamLength; }

void StartReadingAhead(VideoStream& stream) {
  stream.reader.Stop();
  KRBackBufferClear(stream.mStreamBackBuffer);
  stream.mStreamBufferEnded = false;
  stream.reader.Start("stream", [&stream](Worker& self) { VideoStreamReadBufferThread(stream, self); });
}

void KRVideoStreamInterrupt(VideoStream* stream) {
  if (!stream) return;
  std::lock_guard held(stream->socketLock);
  stream->interrupted = true;
  if (stream->mStreamSocket) shutdown(stream->mStreamSocket->fd, SHUT_RDWR);
}

void KRVideoStreamClose(VideoStream* stream) {
  if (!stream) return;
  KRVideoStreamInterrupt(stream);
  stream->reader.Stop();
  KRBackBufferDestroy(stream->mStreamBackBuffer);
  delete stream;
}

int KRVideoStreamRead1(VideoStream* stream, void* buffer, int n, int* got) {
  *got = 0;
  if (!stream) return 0;
  int result = Read(*stream, static_cast<uint8_t*>(buffer), n, *got);
  if (*got > 0) stream->silentEndReported = false;
  if (result == 1 && *got == 0 && n > 0 && EndsTooEarly(*stream)) return 0;
  return result;
}

int KRVideoStreamRead(VideoStream* stream, void* buffer, int n, int* got) {
  int result = KRVideoStreamRead1(stream, buffer, n, got);
  if (stream && stream->mStreamOffset != 0) gnVideoCurrentLength = stream->mStreamOffset.load();
  return result;
}

int KRVideoStreamReadBlock(VideoStream* stream, void* buffer, int size, int* total) {
  PacketHeader header;
  return ReadPacket(*stream, static_cast<uint8_t*>(buffer), size, *total, header);
}

int KRVideoStreamPlayCommand(VideoStream* stream, int speed) {
  if (!stream || !stream->mStreamPlayModeChange || speed < -8 || speed > 8 || speed == 0 ||
      speed == stream->mStreamSpeed || stream->mStreamBufferEnded) {
    return 0;
  }
  std::lock_guard betweenPackets(stream->packetLock);
  if (stream->mStreamBufferEnded) return 0;
  std::string text = "PLAY * VSP/1.0\r\nspeed:" + std::to_string(speed) +
                     "\r\noffset:" + std::to_string(stream->mStreamOffset) + "\r\n\r\n";
  int size = static_cast<int>(text.size());
  if (KRSocketWrite(stream->mStreamSocket.get(), text.data(), size) != size) return 0;
  if (stream->mStreamSpeed < 0 && speed > 0)
    stream->mStreamEnd = false;  // it may have gone back to the start
  stream->mStreamSpeed = ChangeVideoPackID(speed, &stream->mStreamPackID);
  uint32_t rest = std::exchange(stream->mStreamPacketLeft, 0);
  if (stream->mStreamBackBuffer) {
    stream->headerGot = 0;
    KRBackBufferClear(stream->mStreamBackBuffer);
    stream->reader.Wake();
  } else if (!Drop(*stream, rest)) {
    stream->mStreamEnd = true;
    return 0;
  }
  DebugLog(kLog, __LINE__, "video stream speed changed to %d", speed);
  KRDebugFunction(kLog, __LINE__, "video stream play mode changed");
  return 1;
}

VideoStream* KRVideoStreamSetOffset(VideoStream* stream, int offset) {
  stream->mStreamOffset = offset;
  stream->delivered = offset * kUnit;
  return stream;
}

int KRVideoStreamGetVideoGroupID(const VideoStream* stream) { return stream ? stream->mStreamGroup : 0; }
int KRVideoStreamGetVideoMediaID(const VideoStream* stream) { return stream ? stream->mStreamMediaID : 0; }
const char* KRVideoStreamGetVideoUrl(const VideoStream* stream) {
  return stream && !stream->mStreamUrl.empty() ? stream->mStreamUrl.c_str() : nullptr;
}
const char* KRVideoStreamGetVideoFormat(const VideoStream* stream) {
  return stream ? stream->mStreamVideoFormat.c_str() : nullptr;
}
const char* KRVideoStreamGetAudioFormat(const VideoStream* stream) {
  return stream ? stream->mStreamAudioFormat.c_str() : nullptr;
}
const char* KRVideoStreamGetVideoFileName(const VideoStream* stream) {
  return stream ? stream->mStreamFileName.c_str() : nullptr;
}

namespace {

struct FormatCode {
  const char* name;
  int code;
};
constexpr FormatCode gConVideo[] = {{"MPEG1", 1}, {"DVD", 2},   {"SVCD", 7}, {"MP3", 8},
                                    {"VCD", 9},   {"MPEG2", 4}, {"MPA", 3}};
constexpr FormatCode gConSound[] = {{"AC3", 5}, {"MPEG", 6}};

template <size_t N>
int FindCode(const FormatCode (&table)[N], const char* name, int otherwise) {
  auto row = std::find_if(std::begin(table), std::end(table),
                          [name](const FormatCode& known) { return name && SameWord(known.name, name); });
  return row == std::end(table) ? otherwise : row->code;
}

}  // namespace

int GetVideoIDFromChar(const char* name) { return FindCode(gConVideo, name, 1); }
int GetSoundIDFromChar(const char* name) { return FindCode(gConSound, name, 6); }

int detect_audio_streams(const uint8_t* data, int length, uint8_t* ids) {
  if (!data || !ids) return -1;
  constexpr int kMostBad = 3;
  int found = 0, bad = 0;
  for (int at = 0; at + 4 < length; ++at) {
    if (data[at] || data[at + 1] || data[at + 2] != 1 || data[at + 3] != 0xBA) continue;
    bool isMpeg2 = data[at + 4] & 0x40;
    int pes = at + 12;
    if (isMpeg2 && at + 13 < length) pes = at + 14 + (data[at + 13] & 7);
    if (pes + 3 >= length) break;
    if (data[pes] || data[pes + 1] || data[pes + 2] != 1) {
      if (++bad == kMostBad) return -1;
      continue;
    }
    uint8_t id = data[pes + 3];
    if (id >= 0xC0 && id <= 0xDF && std::find(ids, ids + found, id) == ids + found) ids[found++] = id;
  }
  return found;
}

}  // namespace ktv
