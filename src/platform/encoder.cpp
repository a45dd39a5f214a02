// The encoder: the input's picture as H.264 in FLV, pushed to an RTMP address.
//
// Whoever knows that address can send as this room: it goes into no log.
#include <atomic>
#include <chrono>
#include <list>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <utility>

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include "platform/board.h"
#include "platform/decoder_sound.h"
#include "platform/video_input.h"

namespace ktv {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
constexpr int kRate = 25;  // pictures a second; one of them is whole
constexpr milliseconds kPicture(1000 / kRate), kPatience(5000), kBetweenAttempts(2000);
constexpr AVRational kMilliseconds = {1, 1000};

struct EncoderSetup {
  int width, height, bitRate;
  std::string address;
};

// Closes the connection before freeing the context, because avformat_free_context leaves pb open.
// After a failed opening pb is null, which avio_closep accepts.
struct CloseOutput {
  void operator()(AVFormatContext* context) const {
    avio_closep(&context->pb);
    avformat_free_context(context);
  }
};
using Output = std::unique_ptr<AVFormatContext, CloseOutput>;

Codec OpenH264(const EncoderSetup& setup) {
  const AVCodec* kind = avcodec_find_encoder(AV_CODEC_ID_H264);
  Codec codec(kind ? avcodec_alloc_context3(kind) : nullptr);
  if (!codec) return nullptr;
  codec->width = setup.width;
  codec->height = setup.height;
  codec->pix_fmt = AV_PIX_FMT_YUV420P;
  // Codec and stream both count milliseconds, so the packets need no rescaling before they are
  // written.
  codec->time_base = kMilliseconds;
  codec->framerate = {kRate, 1};
  codec->gop_size = kRate;
  codec->bit_rate = codec->rc_max_rate = codec->rc_buffer_size = setup.bitRate;
  codec->thread_count = 1;
  // FLV carries the H.264 parameter sets in a header of its own, so the encoder must put them into
  // extradata instead of into the pictures.
  codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  av_opt_set(codec->priv_data, "preset", "superfast", 0);
  av_opt_set(codec->priv_data, "tune", "zerolatency", 0);
  return avcodec_open2(codec.get(), kind, nullptr) < 0 ? nullptr : std::move(codec);
}

// One address, from its opening to its end. A server that breaks off or stalls is called again.
class Push {
 public:
  explicit Push(EncoderSetup setup) : setup_(std::move(setup)) {}
  // The thread uses codec, output and scaler, so it must have ended before they go. Stop also
  // makes GivesUp answer true, which breaks off network waits that would hold up the join.
  ~Push() {
    Stop();
    if (thread_.joinable()) thread_.join();
    output_.reset();
    sws_freeContext(scaler_);
  }

  // Builds codec and output anew, so a connection begins with a header and a whole picture. The
  // context moves into output_ after the header is written; on failure output_ stays empty, which
  // Run takes as not connected. Runs on the caller's thread before Start and on the push's own
  // thread after it.
  bool Connect() {
    output_.reset();
    codec_ = OpenH264(setup_);
    AVFormatContext* context = nullptr;
    if (!codec_ || avformat_alloc_output_context2(&context, nullptr, "flv", nullptr) < 0) return false;
    Output output(context);
    AVStream* stream = avformat_new_stream(context, nullptr);
    if (!stream || avcodec_parameters_from_context(stream->codecpar, codec_.get()) < 0) return false;
    stream->time_base = kMilliseconds;
    context->flush_packets = 1;
    context->interrupt_callback = {GivesUp, this};
    giveUpAt_ = Clock::now() + kPatience;
    AVDictionary* settings = nullptr;
    av_dict_set(&settings, "protocol_whitelist", "rtmp,rtmps,tcp,tls", 0);
    const int opened = avio_open2(&context->pb, setup_.address.c_str(), AVIO_FLAG_WRITE,
                                  &context->interrupt_callback, &settings);
    av_dict_free(&settings);
    if (opened < 0 || avformat_write_header(context, nullptr) < 0) return false;
    output_ = std::move(output);
    began_ = Clock::now();
    return true;
  }

  void Start() {
    if (thread_.joinable()) return;
    // Set before the thread exists: Replace would otherwise take a push that is just starting for
    // a finished one and wait for it under the lock.
    runs_ = true;
    thread_ = std::thread([this] {
      Run();
      runs_ = false;
    });
  }

  void Stop() { stopped_ = true; }  // the thread ends in its own time
  bool IsStopped() const { return stopped_; }
  bool Runs() const { return runs_; }

 private:
  static int GivesUp(void* self) {
    const auto& push = *static_cast<const Push*>(self);
    return push.stopped_ || Clock::now() > push.giveUpAt_;
  }

  void Run() {
    Clock::time_point nextAttempt;
    while (!stopped_) {
      const Clock::time_point now = Clock::now();
      if (!output_ && now >= nextAttempt) {
        Connect();
        nextAttempt = Clock::now() + kBetweenAttempts;
      }
      const std::shared_ptr<const VideoFrame> picture = InputPicture();
      // A failed picture drops the connection and a later round calls Connect; without an input
      // picture the connection stays open and nothing is sent.
      if (output_ && picture && !Send(*picture)) output_.reset();
      // Measured from the start of the round: 15 ms of work leave 25 ms of sleep, and a round
      // longer than 40 ms goes straight on.
      std::this_thread::sleep_until(now + kPicture);
    }
    output_.reset();
  }

  Frame Scaled(const VideoFrame& picture) {
    Frame frame(av_frame_alloc());
    frame->width = setup_.width;
    frame->height = setup_.height;
    frame->format = codec_->pix_fmt;
    scaler_ = sws_getCachedContext(scaler_, picture.width, picture.height, AVPixelFormat(picture.format),
                                   frame->width, frame->height, codec_->pix_fmt, SWS_BILINEAR, nullptr,
                                   nullptr, nullptr);
    if (!scaler_ || av_frame_get_buffer(frame.get(), 0) < 0) return nullptr;
    sws_scale(scaler_, picture.planes, picture.pitches, 0, picture.height, frame->data, frame->linesize);
    return frame;
  }

  bool Send(const VideoFrame& picture) {
    const Frame frame = Scaled(picture);
    if (!frame) return true;
    frame->pts = std::chrono::duration_cast<milliseconds>(Clock::now() - began_).count();
    if (avcodec_send_frame(codec_.get(), frame.get()) < 0) return false;
    // The limit moves on with the pictures, so it measures a stalled write and not the length of
    // the broadcast.
    giveUpAt_ = Clock::now() + kPatience;
    const Packet packet(av_packet_alloc());
    while (avcodec_receive_packet(codec_.get(), packet.get()) >= 0) {
      if (av_write_frame(output_.get(), packet.get()) < 0) return false;
    }
    return true;
  }

  const EncoderSetup setup_;
  std::atomic<bool> stopped_{false}, runs_{false};
  std::thread thread_;
  Codec codec_;
  Output output_;
  SwsContext* scaler_ = nullptr;
  Clock::time_point began_, giveUpAt_;
};

struct State {
  std::mutex lock;
  std::unique_ptr<Push> open;
  std::list<std::unique_ptr<Push>> ending;  // a name that is being looked up holds up nobody
};
// Never destroyed, so leaving the program does not join threads that may still wait for the
// network.
State& state = *new State;

// Stops the open push and parks it in ending until its thread is through. Pushes whose thread has
// ended, or never started, are destroyed here; no running thread is waited for, so the lock is
// held briefly.
void Replace(std::unique_ptr<Push> push) {
  std::lock_guard guard(state.lock);
  if (state.open) {
    state.open->Stop();
    state.ending.push_back(std::move(state.open));
  }
  state.ending.remove_if([](const auto& old) { return !old->Runs(); });
  state.open = std::move(push);
}

}  // namespace

// Clearing the list joins the threads, so this waits for them, unlike SP_Encoder_Close. Replace
// takes the same lock and must be done before the guard.
void StopEncoder() {
  Replace(nullptr);
  std::lock_guard guard(state.lock);
  state.ending.clear();
}

}  // namespace ktv

using ktv::state;

// Connects before it touches the shared state: a slow server holds up no other call, and the push
// open so far goes on if the new address fails.
int32_t SP_Encoder_Open(int32_t width, int32_t height, int32_t bitRate, const char* address, int32_t) {
  const std::string_view name = address ? address : "";
  if (!name.starts_with("rtmp://") && !name.starts_with("rtmps://")) return -1;
  auto push = std::make_unique<ktv::Push>(ktv::EncoderSetup{width, height, bitRate, address});
  if (!push->Connect()) return -1;
  ktv::Replace(std::move(push));
  return 0;
}

// A stopped push cannot start again; after SP_Encoder_Stop a new SP_Encoder_Open is needed.
int32_t SP_Encoder_Start() {
  std::lock_guard guard(state.lock);
  if (!state.open || state.open->IsStopped()) return -1;
  state.open->Start();
  return 0;
}

int32_t SP_Encoder_Stop() {
  std::lock_guard guard(state.lock);
  if (state.open) state.open->Stop();
  return 0;
}

int32_t SP_Encoder_Close() {
  ktv::Replace(nullptr);
  return 0;
}
