// The picture thread: decodes a few pictures ahead and shows each at its time.
#include <algorithm>
#include <chrono>
#include <cstring>

#include "platform/decoder_playback.h"

namespace ktv {

constexpr size_t kPicturesAhead = 8;
constexpr double kLongestRest = 0.05;  // seconds; more than lies between two pictures

std::shared_ptr<const VideoFrame> PictureOf(AVFrame* frame) {
  std::shared_ptr<AVFrame> owner(frame, [](AVFrame* old) { av_frame_free(&old); });
  auto picture = std::make_shared<VideoFrame>();
  picture->width = frame->width;
  picture->height = frame->height;
  picture->format = frame->format;
  for (int i = 0; i < 4; ++i) {
    picture->planes[i] = frame->data[i];
    picture->pitches[i] = frame->linesize[i];
  }
  // As a number: the decoder passes on whatever the stream says, also what the enumeration lacks.
  std::memcpy(&picture->colourSpace, &frame->colorspace, sizeof picture->colourSpace);
  picture->fullRange = frame->color_range == AVCOL_RANGE_JPEG;
  picture->owner = std::move(owner);
  return picture;
}

void Playback::RunPictures() {
  std::unique_lock guard(lock_);
  while (!stopped_) {
    if (painterGeneration_ != generation_) {
      painterGeneration_ = generation_;
      if (video_) avcodec_flush_buffers(video_.get());
    }
    if (ShowDuePicture()) continue;
    if (pictures_.size() < kPicturesAhead && !packets_.empty()) {
      VideoPacket next = std::move(packets_.front());
      packets_.pop_front();
      double late = 0;
      if (placed_ && next.packet && next.packet->dts != AV_NOPTS_VALUE) {
        late = double(Clock() - next.packet->dts) / kSecond / std::max(PlatSpeed(), 1.0);
      }
      decoding_ = true;
      guard.unlock();
      DecodePictures(next, late);
      guard.lock();
      decoding_ = false;
      continue;
    }
    double wait = kLongestRest;
    if (moving_ && !pictures_.empty()) {
      wait = std::min(wait, double(pictures_.front().time - Clock()) / kSecond / PlatSpeed());
    }
    changed_.wait_for(guard, std::chrono::duration<double>(std::max(wait, 0.0005)));
  }
  video_.reset();
}

bool Playback::ShowDuePicture() {
  // A picture that was due before a pause, and comes late, waits too: the caller has been told that all
  // stands.
  if (!placed_ || paused_ || pictures_.empty()) return false;
  int64_t now = Clock();
  if (pictures_.front().time > now) return false;
  while (pictures_.size() > 1 && pictures_[1].time <= now) pictures_.pop_front();
  Picture picture = std::move(pictures_.front());
  pictures_.pop_front();
  shown_ = Milliseconds(picture.time);
  if (!firstShown_) firstShown_ = shown_;
  SetDecoderPicture(setup_.screen, picture.frame);
  return true;
}

void Playback::DecodePictures(const VideoPacket& next, double late) {
  if (next.codec && (!video_ || video_->codec_id != next.codec->codec_id))
    video_ = OpenCodec(next.codec.get());
  if (!video_) return;
  // A machine that does not keep up leaves out what no other picture needs, then all but whole pictures.
  video_->skip_frame = late > 0.2 ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
  if (late > 2 && next.packet && !(next.packet->flags & AV_PKT_FLAG_KEY)) return;
  avcodec_send_packet(video_.get(), next.packet.get());
  Frame frame(av_frame_alloc());
  while (avcodec_receive_frame(video_.get(), frame.get()) >= 0) {
    TakePicture(frame.release());
    frame.reset(av_frame_alloc());
  }
  if (!next.packet) avcodec_flush_buffers(video_.get());
}

void Playback::TakePicture(AVFrame* frame) {
  std::shared_ptr<const VideoFrame> picture = PictureOf(frame);
  std::lock_guard guard(lock_);
  if (stopped_ || generation_ != painterGeneration_) return;
  int64_t duration = frame->pkt_duration > 0 ? frame->pkt_duration : kPicture;
  int64_t time = frame->best_effort_timestamp;
  if (time == AV_NOPTS_VALUE) time = pictureEnd_;
  pictureEnd_ = std::max(pictureEnd_, time + duration);
  pictures_.push_back({time, duration, std::move(picture)});
}

}  // namespace ktv
