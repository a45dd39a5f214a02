// The room's code on the TV.
#include "osd/wx_code.h"

#include <gtest/gtest.h>
#include <png.h>

#include "ktv/net/servers.h"
#include "ktv/room/room_state.h"
#include "osd/plane.h"
#include "support/peer.h"

namespace ktv {
namespace {

// Serves a small red PNG from a web server inside the test and watches the plane to see when the
// room's code appears, gives way to another and ends. Requests go in through KRsetWxcodeShow, the
// code threads fetch the picture, and gnIsWxCodeRunning tells whether anything is still wanted.
// The server's address must be set before the first request, and its count of loads shows whether
// a picture was fetched again.
std::string RedPng() {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = image.height = 8;
  image.format = PNG_FORMAT_BGRA;
  const std::vector<uint32_t> pixels(64, 0xFFFF0000);
  std::string bytes(4096, 0);
  // size goes in as the room in the buffer and comes back as the length of the PNG.
  png_alloc_size_t size = bytes.size();
  png_image_write_to_memory(&image, bytes.data(), &size, 0, pixels.data(), 0, nullptr);
  return bytes.substr(0, size);
}

TEST(RoomCode, ARequestTakesThePlaceOfAnotherTypeAndAStopEndsIt) {
  Plane plane;
  std::atomic<int> loads{0};
  tests::HttpPeer web([&](const tests::HttpRequest& request) {
    ++loads;
    // Finding the name at position 0 allows something to follow it in the path. Other names get a
    // not-found reply.
    return request.path.find("/wxcode/frog_4_720.png") == 0 ||
                   request.path.find("/wxcode/frog_3_720.png") == 0
               ? tests::HttpReplyText(RedPng())
               : tests::HttpNotFound();
  });
  gKtvsvrip.Set("127.0.0.1:" + std::to_string(web.Port()));
  auto shown = [] { return IsShown(OSDNODE_CODEPICTURE); };
  StartCodeThreads();

  gRoom.Closes();
  KRsetWxcodeShow(1, 3, 60000);
  EXPECT_EQ(gnIsWxCodeRunning, 0) << "the room is closed";
  gRoom.Opens();
  KRsetWxcodeShow(1, 3, 60000);
  ASSERT_TRUE(plane.Until(shown));
  EXPECT_EQ(plane.At(60, 228), 0xFFFF0000);
  KRsetWxcodeShow(1, 3, 60000);
  EXPECT_EQ(loads, 1) << "it goes on";
  KRsetWxcodeShow(1, 4, 300);
  // The first picture may still be up, so being shown is not enough: the second load must have
  // happened too.
  EXPECT_TRUE(plane.Until([&] { return loads == 2 && shown(); }));
  EXPECT_TRUE(plane.Until([&] { return !shown() && gnIsWxCodeRunning == 0; })) << "its time is over";

  KRsetWxcodeShow(1, 4, 60000);
  // A stop must also hold for a picture that has not arrived yet, or it would appear after the
  // stop.
  KRStopWxcodeShow();  // while its picture is on its way
  EXPECT_FALSE(plane.Until(shown, nullptr, 200));
  KRsetWxcodeShow(1, 4, 60000);
  ASSERT_TRUE(plane.Until(shown));
  KRStopWxcodeShow();
  EXPECT_FALSE(shown());
  KRsetWxcodeShow(1, 9, 60000);
  EXPECT_EQ(gnIsWxCodeRunning, 0);

  // The bubble of a new user comes beside a picture, and stays when that has had its time.
  auto bubble = [&] { return plane.At(150, 140) != 0; };
  KRsetWxcodeShow(kCodePicture, 3, 60000);
  KRsetWxcodeShow(kUserBubble, 3, 0);
  EXPECT_TRUE(plane.Until([&] { return shown() && bubble(); }));
  KRsetWxcodeShow(kCodePicture, 9, 0);
  // The bubble is still up, so the end of the picture alone does not end the running state.
  EXPECT_EQ(gnIsWxCodeRunning, 1);
  KRStopWxcodeShow();
  EXPECT_TRUE(plane.Until([&] { return !bubble(); }));
}

}  // namespace
}  // namespace ktv
