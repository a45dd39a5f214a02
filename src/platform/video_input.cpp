// The camera and the HDMI input: a V4L2 device as it is, a regular file as a clip that repeats.
#include "platform/video_input.h"

#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <mutex>
#include <span>
#include <thread>

#include "platform/board.h"
#include "platform/decoder_input.h"
#include "platform/decoder_sound.h"

namespace ktv {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kDevicePoll(5), kMostLate(200);
constexpr double kUsualRate = 25, kLeastRate = 10, kMostRate = 60;  // pictures a second

// FFmpeg's library of devices draws in some fifty others, so only a PC with a camera loads it. It has the
// version number of the library of formats.
const AVInputFormat* DeviceFormat() {
  static const AVInputFormat* const format = [] {
    void* library = dlopen("libavdevice.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR), RTLD_NOW);
    if (void* registerAll = library ? dlsym(library, "avdevice_register_all") : nullptr)
      reinterpret_cast<void (*)()>(registerAll)();
    return av_find_input_format("video4linux2");
  }();
  return format;
}

Input OpenDevice(const char* path) {
  if (!DeviceFormat()) return nullptr;
  AVFormatContext* context = avformat_alloc_context();
  context->flags |= AVFMT_FLAG_NONBLOCK;  // a device without a signal must not hold up a stop
  return avformat_open_input(&context, path, DeviceFormat(), nullptr) < 0 ? nullptr : Input(context);
}

class VideoInput {
 public:
  explicit VideoInput(const char* path) : path_(path) {}

  bool Open() {
    std::lock_guard guard(lock_);
    if (codec_) return true;
    std::error_code fault;
    isClip_ = std::filesystem::is_regular_file(path_, fault);
    if (isClip_) source_ = OpenAddress(path_, never_, false);
    if (std::filesystem::is_character_file(path_, fault)) source_.input = OpenDevice(path_);
    AVFormatContext* input = source_.input.get();
    const auto streams = input ? std::span(input->streams, input->nb_streams) : std::span<AVStream*>();
    const auto video = std::ranges::find(streams, AVMEDIA_TYPE_VIDEO,
                                         [](AVStream* stream) { return stream->codecpar->codec_type; });
    if (video != streams.end()) {
      stream_ = *video;
      codec_ = OpenCodec(stream_->codecpar);
    }
    if (!codec_) Release();
    return codec_ != nullptr;
  }

  bool IsOpen() {
    std::lock_guard guard(lock_);
    return codec_ != nullptr;
  }

  bool Start() {
    std::lock_guard guard(lock_);
    if (!codec_) return false;
    if (!running_.exchange(true)) thread_ = std::thread(&VideoInput::Run, this);
    return true;
  }

  void Stop() {
    std::lock_guard guard(lock_);
    Join();
  }

  void Close() {
    std::lock_guard guard(lock_);
    Join();
    Release();
  }

 private:
  void Join() {
    if (!running_.exchange(false)) return;
    thread_.join();
    SetInputPicture(nullptr);
  }

  void Release() {
    codec_.reset();
    source_.input.reset();  // before the file that it reads
    source_.file.reset();
  }

  void Run() {
    due_ = Clock::now();
    Packet packet(av_packet_alloc());
    while (running_) {
      if (av_read_frame(source_.input.get(), packet.get()) < 0) {
        if (isClip_) Rewind();
        std::this_thread::sleep_for(kDevicePoll);
      } else if (packet->stream_index == stream_->index) {
        Decode(packet.get());
      }
      av_packet_unref(packet.get());
    }
  }

  void Rewind() {
    Decode(nullptr);
    avcodec_flush_buffers(codec_.get());
    avformat_seek_file(source_.input.get(), -1, INT64_MIN, 0, INT64_MAX, 0);
  }

  void Decode(const AVPacket* packet) {
    avcodec_send_packet(codec_.get(), packet);
    for (Frame frame(av_frame_alloc()); running_ && avcodec_receive_frame(codec_.get(), frame.get()) >= 0;
         frame.reset(av_frame_alloc())) {
      // A device's picture lies in the driver's memory, which goes when it closes. The packet shares it with
      // the frame, so that this copies.
      if (!isClip_ && av_frame_make_writable(frame.get()) < 0) continue;
      SetInputPicture(PictureOf(frame.release()));
      if (isClip_) WaitForNextPicture();
    }
  }

  // A device keeps its own pace.
  void WaitForNextPicture() {
    const double rate = stream_->avg_frame_rate.num > 0 ? av_q2d(stream_->avg_frame_rate) : kUsualRate;
    const std::chrono::duration<double> lasts(1 / std::clamp(rate, kLeastRate, kMostRate));
    due_ = std::max(due_ + std::chrono::duration_cast<Clock::duration>(lasts), Clock::now() - kMostLate);
    std::this_thread::sleep_until(due_);
  }

  const char* const path_;
  const std::atomic<bool> never_{false};
  std::mutex lock_;  // of the calls; the thread has the rest to itself while it runs
  std::atomic<bool> running_{false};
  std::thread thread_;
  bool isClip_ = false;
  AddressInput source_;
  const AVStream* stream_ = nullptr;
  Codec codec_;
  Clock::time_point due_;
};

VideoInput& camera = *new VideoInput("/dev/video0");
VideoInput& hdmi = *new VideoInput("/dev/video1");

}  // namespace

void StopVideoInputs() {
  camera.Close();
  hdmi.Close();
}

}  // namespace ktv

using ktv::camera;
using ktv::hdmi;

int32_t SP_USB_Camera_Open() { return camera.Open() ? 0 : -1; }
int32_t SP_USB_Camera_Start() { return camera.Start() ? 0 : -1; }

int32_t SP_USB_Camera_Stop() {
  camera.Stop();
  return 0;
}

int32_t SP_USB_Camera_Close() {
  camera.Close();
  return 0;
}

int32_t SP_HDMI_Status = 0;

int32_t SP_HDMIRX_Open() { return hdmi.Open() ? 0 : -1; }
int32_t SP_HDMIRX_Start() { return hdmi.Start() ? 0 : -1; }
int32_t SP_HDMIRX_GetStatus() { return hdmi.IsOpen(); }

int32_t SP_HDMIRX_Stop() {
  hdmi.Stop();
  return 0;
}

int32_t SP_HDMIRX_Close() {
  hdmi.Close();
  return 0;
}
