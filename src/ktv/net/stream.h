// Media from the venue's video servers: a request as text, then the file in packets on the same connection.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "device/box.h"
#include "device/socket.h"
#include "device/worker.h"

namespace ktv {

struct KRBackBuffer;

constexpr int kVideoServerPort = 98;

// One open stream, made by the opens below. Its pump reads it; other threads only look at the atomic words
// and may interrupt it.
struct VideoStream {
  std::string mStreamUrl;  // empty: opened by group and media id
  SocketPtr mStreamSocket;
  uint8_t mStreamGroup = 0;
  int32_t mStreamMediaID = 0;
  int32_t mStreamServerID = 0;  // 0: opened by URL
  std::string server;           // address of the one that plays; empty: it has failed, and no other went on
  std::string mStreamSerialNo;  // of a song, at most 9 characters
  std::string mStreamVideoFormat, mStreamAudioFormat, mStreamFileName;
  int32_t mStreamSpeed = 1;    // -8 to 8, never 0
  SharedInt mStreamOffset{0};  // kilobytes: where the last packet stood, and where a new server goes on
  int64_t mStreamLength = 0;   // bytes of the whole file
  uint8_t mStreamPackID = 0;   // packets with another mark belong to an earlier speed
  uint32_t mStreamPacketLeft = 0;
  uint8_t header[12] = {};  // of the next packet, as far as it has come
  int headerGot = 0;
  int64_t delivered = 0;  // place in the file of the next byte that a read gives
  int64_t resumeAt =
      -1;  // a new server begins with a whole packet: what lies before this was given out already
  std::atomic<bool> mStreamEnd{false};
  bool mStreamPlayModeChange = false;  // the server takes speed changes
  bool silentEndReported = false;      // an early end was given out as a failure, and no byte has come since
  bool serversWereGone = false;        // no server answered when it last had to go on at another one

  // Reads ahead when the opener asks for it.
  KRBackBuffer* mStreamBackBuffer = nullptr;
  std::mutex packetLock;  // the reader holds it for one whole packet, a speed change between two
  std::atomic<bool> mStreamBufferEnded{false};
  Worker reader;

  std::mutex socketLock;  // of the pointer mStreamSocket while another thread interrupts
  std::atomic<bool> interrupted{false};
};

void KRVideoStreamClose(VideoStream* stream);
struct StreamCloser {
  void operator()(VideoStream* stream) const { KRVideoStreamClose(stream); }
};
using StreamPtr = std::unique_ptr<VideoStream, StreamCloser>;

// Opens. With a block size and count above 0 a thread reads ahead. Offsets count kilobytes.
// noServer: 0 on success; when no usable server is left 1 for a group, 0 for group 0; else it keeps its
// value.
constexpr int kPlayNormal = 1, kPlayAdvertisement = 3;
StreamPtr KRVideoStreamOpenWithGroup(int group, int mediaId, const char* serial, int blockSize,
                                     int blockCount, int* noServer, int offset, int playKind);
// playType: a film (SONGPLAY_MOVIE) has the volume that it was sold with.
StreamPtr KRVideoStreamOpen(const char* url, int blockSize, int blockCount, int offset, int playType = 0);
// For the second decoder.
StreamPtr KRVideoStreamOpenWithGroup1(int group, int mediaId, int blockSize, int blockCount, int* noServer,
                                      int offset);
StreamPtr KRVideoStreamOpen1(const char* url, int blockSize, int blockCount, int offset);
bool VideoServerAnswers(int mediaId);  // whether any of them replies at all when asked for it

// A sound or another small file of the video servers, which changes nothing of what plays.
StreamPtr KRVideoStreamOpenFile(const char* url);

// From another thread: what the stream waits for fails at once, and it looks for no other server.
void KRVideoStreamInterrupt(VideoStream* stream);

// Up to n bytes. 0: a failure, another server may go on; 1 with got 0: the end of the file.
int KRVideoStreamRead(VideoStream* stream, void* buffer, int n, int* got);  // also keeps gnVideoCurrentLength
int KRVideoStreamRead1(VideoStream* stream, void* buffer, int n, int* got);
int KRVideoStreamReadBlock(VideoStream* stream, void* buffer, int size,
                           int* total);  // one packet with its header

int KRVideoStreamPlayCommand(VideoStream* stream, int speed);  // 1: changed
// Go on from mStreamOffset on another connection: 1, or 0 when no server has the file. markCurrent: the
// present server has failed. KRVideoStreamReconnect takes the one that fits how the stream was opened.
int KRVideoStreamReconnect(VideoStream* stream, int markCurrent);
int KRVideoStreamChangeServer(VideoStream* stream, int markCurrent);   // opened by media id
int KRVideoStreamChangeServer1(VideoStream* stream, int markCurrent);  // opened by URL
int KRVideoStreamChangeServer_LocalVideo(VideoStream* stream, int ignored);

VideoStream* KRVideoStreamSetOffset(VideoStream* stream, int offset);
int KRVideoStreamGetVideoGroupID(const VideoStream* stream);  // all of these: 0 or null without a stream
int KRVideoStreamGetVideoMediaID(const VideoStream* stream);
const char* KRVideoStreamGetVideoUrl(const VideoStream* stream);
const char* KRVideoStreamGetVideoFormat(const VideoStream* stream);
const char* KRVideoStreamGetAudioFormat(const VideoStream* stream);
const char* KRVideoStreamGetVideoFileName(const VideoStream* stream);

// The decoder's codes for the formats that servers name.
int GetVideoIDFromChar(const char* name);
int GetSoundIDFromChar(const char* name);

// Of the main decoder's stream: bytes in all, and kilobytes read.
extern SharedInt gnVideoFileLength, gnVideoCurrentLength;
extern std::atomic<int64_t> gnMovieLength,
    gPreMovieLength;  // of films, also above 2 GB; second: of a preview

// The ids of the MPEG sound streams in a piece of a program stream: their number, or -1.
int detect_audio_streams(const uint8_t* data, int length, uint8_t* ids);

}  // namespace ktv
