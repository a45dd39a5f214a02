// A V4L2 camera: its driver is played here, the rest is FFmpeg's and ours.
#include <gtest/gtest.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdarg>
#include <deque>
#include <filesystem>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/board.h"
#include "platform/plat.h"

namespace {

// Stands in for a video driver by replacing ioctl for the whole process. Requests of type 'V'
// reach Drive, which answers them from the queue and flags below under driverLock; other requests
// go on to the kernel. Buffer indices circle through the queue: QBUF appends one, DQBUF takes the
// oldest out as a filled frame, STREAMOFF drops them all. The test opens, starts, stops and closes
// the camera in that order and watches the captured picture. A frame is 64 * 48 * 2 = 6144 bytes
// and fits in a buffer of 8192.
constexpr uint32_t kWidth = 64, kHeight = 48, kFrame = kWidth * kHeight * 2, kBuffer = 8192, kBuffers = 8;

std::mutex driverLock;
std::deque<uint32_t> queued;
bool streams = false;
// Counts buffers queued while streams is false, that is before REQBUFS or after STREAMOFF. The
// test demands 0.
int givenBackTooLate = 0;

int Drive(unsigned long request, void* argument) {
  std::lock_guard held(driverLock);
  auto* buffer = static_cast<v4l2_buffer*>(argument);
  switch (request) {
    case VIDIOC_QUERYCAP:
      static_cast<v4l2_capability*>(argument)->capabilities = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
      return 0;
    case VIDIOC_G_FMT:
    case VIDIOC_S_FMT: {
      v4l2_pix_format& format = static_cast<v4l2_format*>(argument)->fmt.pix;
      format.width = kWidth;
      format.height = kHeight;
      format.pixelformat = V4L2_PIX_FMT_YUYV;
      format.bytesperline = kWidth * 2;
      format.sizeimage = kFrame;
      return 0;
    }
    case VIDIOC_REQBUFS:
      // Set here and not at STREAMON, because buffers are queued before the stream is switched on
      // and must not count as late.
      streams = true;
      static_cast<v4l2_requestbuffers*>(argument)->count = kBuffers;
      return 0;
    case VIDIOC_QUERYBUF:
      buffer->length = kBuffer;
      return 0;
    case VIDIOC_QBUF:
      givenBackTooLate += !streams;
      queued.push_back(buffer->index);
      return 0;
    case VIDIOC_DQBUF:
      // The comma sets errno and then yields -1, as a real non-blocking device does when no frame
      // is ready.
      if (queued.empty()) return errno = EAGAIN, -1;
      buffer->index = queued.front();
      buffer->bytesused = kFrame;
      gettimeofday(&buffer->timestamp, nullptr);
      queued.pop_front();
      return 0;
    case VIDIOC_STREAMOFF:
      streams = false;
      queued.clear();
      return 0;
    default:
      return 0;
  }
}

}  // namespace

// In place of the C library's, for FFmpeg too.
extern "C" int ioctl(int fd, unsigned long request, ...) noexcept {
  va_list arguments;
  va_start(arguments, request);
  void* argument = va_arg(arguments, void*);
  va_end(arguments);
  if (_IOC_TYPE(request) == 'V') return Drive(request, argument);
  // Calling ioctl here would come straight back into this function, so the kernel is asked through
  // syscall.
  return int(syscall(SYS_ioctl, fd, request, argument));
}

namespace {

uint32_t MiddleOfTv() {
  std::vector<uint32_t> pixels(16 * 9);
  Plat_CaptureOutput(1, 16, 9, pixels.data());
  // Row 4, column 8 of 16 x 9 is index 72, the centre. The mask drops the top byte, so black is 0
  // whatever the alpha.
  return pixels[4 * 16 + 8] & 0xffffff;
}

// Its pixels lie in the driver's memory, and that goes with the device.
TEST(Camera, MayCloseWhileItsPictureIsShown) {
  std::filesystem::create_symlink("/dev/zero", "/dev/video0");  // can be mapped like the driver's buffers
  const KMDecodeWindow whole = {0, 0, 1280, 720, 1, 0, 0, 0};
  KM_SetDecodeWindow(3, &whole);
  ASSERT_EQ(SP_USB_Camera_Open(), 0);
  ASSERT_EQ(SP_USB_Camera_Start(), 0);
  while (MiddleOfTv() == 0) std::this_thread::sleep_for(std::chrono::milliseconds(5));  // zeros are green
  SP_USB_Camera_Stop();
  SP_USB_Camera_Close();
  EXPECT_EQ(MiddleOfTv(), 0u);
  EXPECT_EQ(givenBackTooLate, 0);
  std::filesystem::remove("/dev/video0");
}

}  // namespace
