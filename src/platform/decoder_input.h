// Opens what FFmpeg reads: bytes that we hand over, a file that may still grow, an address from a guest.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

extern "C" {
#include <libavformat/avformat.h>
}

namespace ktv {

class ByteSource {
 public:
  virtual ~ByteSource() = default;
  virtual int Read(uint8_t* into, int size) = 0;  // count, or an AVERROR
  virtual int64_t Seek(int64_t, int) { return -1; }
  virtual bool Seekable() const { return false; }
};

struct CloseInput {
  void operator()(AVFormatContext* context) const;
};
using Input = std::unique_ptr<AVFormatContext, CloseInput>;

struct InputOptions {
  const char* format = nullptr;   // FFmpeg's name; null: find out
  const char* formats = nullptr;  // the only ones accepted; null: all
  int rate = 0, channels = 0;     // of bare samples
  int portion = 32768;            // read at a time
};

// `source` must outlive the input. Nothing else is opened, whatever the bytes ask for.
Input OpenBytes(ByteSource& source, const InputOptions& options);

// A path or an address, its streams known. `broken` set to true ends every wait. At the end of a file that
// has grown of late, reading waits for more if it `mayGrow`.
struct AddressInput {
  std::unique_ptr<ByteSource> file;  // of a local path
  Input input;
};
AddressInput OpenAddress(const std::string& address, const std::atomic<bool>& broken, bool mayGrow);

}  // namespace ktv
