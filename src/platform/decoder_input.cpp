/*
 * Opens media through FFmpeg, from bytes that a caller supplies, from local files and from network
 * addresses. Bytes and files both go through a ByteSource wrapped in FFmpeg's own I/O context,
 * with no further protocol allowed; addresses use FFmpeg's network code with a fixed list. All
 * three meet in one function that opens the input or frees everything on failure. For addresses
 * and files the streams are then searched, and only after that may a file wait for more data. A
 * flag shared with the caller ends waits, and a time limit per thread bounds the opening of a
 * connection.
 */
#include "platform/decoder_input.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>

namespace ktv {
namespace {

using Clock = std::chrono::steady_clock;
// One allowance for connecting and for finding the streams together, counted from the start of
// OpenAddress.
constexpr std::chrono::seconds kOpeningTime(5);
constexpr double kGrowingTime = 10;  // a file that has not grown for so many seconds is whole
constexpr char kRemoteProtocols[] = "http,https,tls,rtsp,rtmp,mmsh,rtp,udp,tcp";  // https needs tls

// Content that names further sources (playlists and the like) finds no protocol that opens them.
constexpr char kNoProtocol[] = "none";

// FFmpeg knows only plain functions and a pointer; these two lead its calls back to the
// ByteSource.
int ReadSource(void* source, uint8_t* into, int size) {
  return static_cast<ByteSource*>(source)->Read(into, size);
}
int64_t SeekSource(void* source, int64_t to, int whence) {
  return static_cast<ByteSource*>(source)->Seek(to, whence);
}

class LocalFile : public ByteSource {
 public:
  // A path that is no regular file is not opened at all and leaves -1, which Good() reports.
  // `broken` is kept by reference and must outlive this object.
  LocalFile(const std::string& path, const std::atomic<bool>& broken)
      : broken_(broken), file_(IsRegular(path) ? open(path.c_str(), O_RDONLY | O_CLOEXEC) : -1) {}
  ~LocalFile() override {
    if (file_ >= 0) close(file_);
  }
  bool Good() const { return file_ >= 0; }
  void WaitForMore() { wait_ = true; }

  // At the end of a file that may grow, this asks again every 20 ms. If the last write was 4
  // seconds ago it keeps waiting; from 10 seconds on it reports the end. The end must be
  // AVERROR_EOF, as FFmpeg does not take 0 for it.
  int Read(uint8_t* into, int size) override {
    while (!broken_) {
      ssize_t count = read(file_, into, size);
      if (count > 0) return int(count);
      if (count < 0) return AVERROR(errno);
      if (!wait_ || !Growing()) return AVERROR_EOF;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return AVERROR_EXIT;
  }
  int64_t Seek(int64_t to, int whence) override {
    // FFmpeg also uses this callback to ask for the length, without moving the position.
    if (whence & AVSEEK_SIZE) {
      struct stat info;
      return fstat(file_, &info) == 0 ? info.st_size : -1;
    }
    // AVSEEK_FORCE is a hint of FFmpeg's own that lseek does not know, so the bit is taken out.
    return lseek(file_, to, whence & ~AVSEEK_FORCE);
  }
  bool Seekable() const override { return true; }

 private:
  // To open a device may already start something.
  static bool IsRegular(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
  }
  bool Growing() const {
    struct stat info;
    // Wall-clock time here, not the steady clock, because the file's time stamp is wall-clock
    // time.
    return fstat(file_, &info) == 0 && std::difftime(std::time(nullptr), info.st_mtime) < kGrowingTime;
  }

  const std::atomic<bool>& broken_;
  int file_;
  bool wait_ = false;
};

// A connection keeps the callback with which it was opened, so the time limit is lifted here and not there.
thread_local Clock::time_point giveUpAt = Clock::time_point::max();

// Non-zero makes FFmpeg give up a blocking call. The limit belongs to the thread, so opening on
// one thread does not cut short reads on another.
int Interrupted(void* broken) {
  return *static_cast<const std::atomic<bool>*>(broken) || Clock::now() > giveUpAt;
}

// Takes over `context`, on failure too.
Input Open(AVFormatContext* context, const char* address, const InputOptions& options,
           const char* protocols) {
  AVDictionary* settings = nullptr;
  av_dict_set(&settings, "protocol_whitelist", protocols, 0);
  if (options.formats) av_dict_set(&settings, "format_whitelist", options.formats, 0);
  if (options.rate) {
    av_dict_set_int(&settings, "sample_rate", options.rate, 0);
    av_dict_set(&settings, "ch_layout", options.channels == 1 ? "mono" : "stereo", 0);
  }
  av_dict_set(&settings, "rtsp_flags", "prefer_tcp", 0);
  // Remembered now, because a failed open frees the context and sets it to null but leaves an I/O
  // context of our own to us. For a network address this is null.
  AVIOContext* own = context->pb;
  const AVInputFormat* format = options.format ? av_find_input_format(options.format) : nullptr;
  int result = avformat_open_input(&context, address, format, &settings);
  // FFmpeg leaves the settings that nothing used in here, so it must be freed either way.
  av_dict_free(&settings);
  if (result >= 0) return Input(context);
  if (own) {
    // The buffer is taken from the I/O context, since FFmpeg may have replaced the one first
    // given; avio_context_free does not free it.
    av_freep(&own->buffer);
    avio_context_free(&own);
  }
  return nullptr;
}

AVFormatContext* ContextOf(ByteSource& source, int portion) {
  AVFormatContext* context = avformat_alloc_context();
  // Must come from av_malloc, because FFmpeg may free or exchange it.
  auto* buffer = static_cast<unsigned char*>(av_malloc(portion));
  context->pb = avio_alloc_context(buffer, portion, 0, &source, ReadSource, nullptr,
                                   source.Seekable() ? SeekSource : nullptr);
  context->pb->seekable = source.Seekable() ? AVIO_SEEKABLE_NORMAL : 0;
  // Stamps that start anew after their 33 bits are a jump like any other.
  context->correct_ts_overflow = 0;
  return context;
}

bool IsAllowed(const std::string& address) {
  constexpr const char* kSchemes[] = {"http", "https", "rtsp", "rtmp", "mmsh", "rtp", "udp", "tcp"};
  std::string scheme = address.substr(0, address.find("://"));
  return std::find(std::begin(kSchemes), std::end(kSchemes), scheme) != std::end(kSchemes);
}

bool IsLocal(const std::string& address) {
  return address.find("://") == std::string::npos || address.compare(0, 7, "file://") == 0;
}

}  // namespace

void CloseInput::operator()(AVFormatContext* context) const {
  // Read before closing, since the context is gone afterwards. FFmpeg sets the flag when the I/O
  // context was supplied from outside and then does not free it.
  AVIOContext* own = context->flags & AVFMT_FLAG_CUSTOM_IO ? context->pb : nullptr;
  avformat_close_input(&context);
  if (!own) return;
  av_freep(&own->buffer);
  avio_context_free(&own);
}

Input OpenBytes(ByteSource& source, const InputOptions& options) {
  return Open(ContextOf(source, options.portion), "", options, kNoProtocol);
}

AddressInput OpenAddress(const std::string& address, const std::atomic<bool>& broken, bool mayGrow) {
  AddressInput result;
  giveUpAt = Clock::now() + kOpeningTime;
  LocalFile* file = nullptr;
  if (IsLocal(address)) {
    file = new LocalFile(address.compare(0, 7, "file://") == 0 ? address.substr(7) : address, broken);
    // Owned by the result before the check, so each early return frees it. In AddressInput the
    // file stands before the input and is therefore destroyed after it, while closing may still
    // use it.
    result.file.reset(file);
    if (!file->Good()) return {};
    result.input = Open(ContextOf(*file, InputOptions().portion), "", {}, kNoProtocol);
  } else if (IsAllowed(address)) {
    AVFormatContext* context = avformat_alloc_context();
    // Set before opening, as the connection copies the callback then.
    context->interrupt_callback = {Interrupted, const_cast<std::atomic<bool>*>(&broken)};
    // Looks at no more than about one second of media for the streams, so that a live source
    // starts soon.
    context->max_analyze_duration = AV_TIME_BASE;
    result.input = Open(context, address.c_str(), {}, kRemoteProtocols);
  }
  // An address with a refused scheme also ends here, its input still null.
  if (!result.input || avformat_find_stream_info(result.input.get(), nullptr) < 0) return {};
  giveUpAt = Clock::time_point::max();
  result.input->interrupt_callback = {Interrupted, const_cast<std::atomic<bool>*>(&broken)};
  // Only now, with the streams known: earlier, the search could reach the end of a short, fresh
  // file and would sit waiting for it to grow.
  if (file && mayGrow) file->WaitForMore();
  return result;
}

}  // namespace ktv
