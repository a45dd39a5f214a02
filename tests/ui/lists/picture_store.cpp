/*
 * Tests the picture store against a small web server within the test itself. The server chooses
 * its answer by how the path begins, and holds back those for "/slow" until a test releases them.
 * Tests ask for a picture and then act as the message thread in Until, which runs the calls
 * waiting in the queue, such as those that lead to a redraw. The page opened under kPage counts
 * its redraws in draws, which is how a test learns that a picture has been announced.
 */
#include "ui/lists/picture_store.h"

#include <fstream>
#include <semaphore>

#include "device/clock.h"
#include "support/peer.h"
#include "ui/screen.h"
#include "ui/services/users/users.h"

namespace ktv::tests {

namespace {

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kGreen = 0xFF00FF00, kPage = 0x12340000;

// Red on the left, blue on the right.
std::string Bmp(int width, int height) {
  // Two letters and thirteen words of four bytes make the 54-byte header, so an 80 by 40 picture
  // takes 54 + 12800 = 12854 bytes. The word 32 << 16 | 1 packs two 16-bit fields: one plane, then
  // 32 bits per pixel. BMP rows run from the bottom up, which does not matter here as the rows are
  // all alike.
  std::string file = "BM";
  auto add = [&](uint32_t word) { file.append(reinterpret_cast<char*>(&word), 4); };
  for (int word : {54 + 4 * width * height, 0, 54, 40, width, height, 32 << 16 | 1, 0, 0, 0, 0, 0, 0})
    add(uint32_t(word));
  for (int n = 0; n < width * height; ++n) add(n % width < width / 2 ? kRed : kBlue);
  return file;
}

MemoryDC Sheet(int width, int height, uint32_t colour = 0) {
  MemoryDC sheet(CreateCompatibleDCEx(nullptr, width, height));
  // Fills the sheet in one run, which relies on rows that follow each other without padding.
  std::fill_n(PixelsOf(sheet.get()), width * height, colour);
  return sheet;
}

int draws;

class PictureStoreThreads : public Panel {
 protected:
  PictureStoreThreads() {
    draws = 0;
    gClientView[kTaxiView].on.Create = [](WindowRecord& page) {
      page.on.Draw = [](WindowRecord&, int) { return ++draws; };
    };
    SwitchView(kTaxiView, {.module = kPage});
    // Opening the page may have drawn it, so counting starts afresh here.
    draws = 0;
  }

  // Is the message thread until then.
  bool Until(const std::function<bool()>& condition, int milliseconds = 20000) {
    // Empties the queue before it looks at the condition, so whatever a call has changed is seen
    // in the same round. Each call is freed once it has run; other messages are dropped. Gives
    // false when the time is up.
    for (const int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end; SleepMs(1)) {
      for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
        if (message.code == kMsgCall)
          std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(message.wParam))->function();
      }
      if (condition()) return true;
    }
    return false;
  }

  // Asks again in every round until the store has settled on an answer. The callable handed over
  // does nothing, so waiting here does not itself ask for a redraw.
  StoredPicture Await(const std::string& address, PictureSize size, const PictureLook& look = {}) {
    StoredPicture stored;
    EXPECT_TRUE(Until([&] {
      stored = PictureAt(address, size, {kPage, [] {}}, look);
      return stored.state != PictureState::kOnItsWay;
    }));
    return stored;
  }

  // The store outlives a test, and a port may be given out twice.
  std::string Url(const std::string& path) {
    return web.Url(path + "?" + testing::UnitTest::GetInstance()->current_test_info()->name());
  }

  // Declared before the server, whose handler waits on it, and therefore destroyed after it.
  std::counting_semaphore<> slowReplies{0};
  HttpPeer web{[this](const HttpRequest& request) {
    if (request.path.starts_with("/slow")) slowReplies.acquire();
    if (request.path.starts_with("/text")) return HttpReplyText(std::string(200, 'x'));
    // Announces 70,000,000 bytes but sends a small picture, so the announced length is what makes
    // it too big.
    if (request.path.starts_with("/huge"))
      return "HTTP/1.1 200 OK\r\nContent-Length: 70000000\r\n\r\n" + Bmp(80, 40);
    return request.path.starts_with("/none") ? HttpNotFound() : HttpReplyText(Bmp(80, 40));
  }};
};

TEST_F(PictureStoreThreads, TheStandInIsDrawnUntilThePictureHasComeWhichIsFetchedOnce) {
  const MemoryDC to = Sheet(50, 50), standIn = Sheet(8, 8, kGreen);
  auto draw = [&] {
    return DrawPicture(to.get(), {10, 10, 60, 60}, Url("/slow"), {kPage}, {.standIn = standIn.get()});
  };
  for (int n = 0; n < 3; ++n) EXPECT_EQ(draw(), PictureState::kOnItsWay);
  EXPECT_EQ(*PixelsOf(to.get(), 20, 20), kGreen);
  // Three permits where one should do: a store that fetched more than once would fail at the count
  // of requests below instead of hanging.
  slowReplies.release(3);
  ASSERT_TRUE(Until([] { return draws > 0; }));
  EXPECT_EQ(draw(), PictureState::kThere);
  EXPECT_EQ(*PixelsOf(to.get(), 5, 5), 0u);
  EXPECT_EQ(*PixelsOf(to.get(), 20, 20), kRed);
  EXPECT_EQ(*PixelsOf(to.get(), 49, 49), kBlue) << "a box that leaves the context is cut, not dropped";
  EXPECT_EQ(draws, 1);
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST_F(PictureStoreThreads, APageIsNotDrawnOverItsPopUp) {
  gTopMenu[kFlashMenu].on.Create = [](WindowRecord&) {};
  OpenTopMenu(kFlashMenu);
  // Asked with the page alone first, since Await passes a callable of its own.
  PictureAt(Url("/a"), {10, 10}, {kPage});
  Await(Url("/a"), {10, 10});
  EXPECT_FALSE(Until([] { return draws > 0; }, 200));
  CloseTopMenu();
  EXPECT_TRUE(Until([] { return draws > 0; }));
}

TEST_F(PictureStoreThreads, WhatIsNoPictureOfAServerIsMissingAndNotAskedForAtEveryDraw) {
  // A sound picture, so if it is missing, that is due to the address and not to the contents.
  std::ofstream("/dev/shm/own.bmp") << Bmp(8, 8);
  for (const std::string& address :
       {std::string(), std::string("/dev/shm/own.bmp"), std::string("file:///dev/shm/own.bmp"), Url("/none"),
        Url("/text"), Url("/huge")}) {
    for (int n = 0; n < 2; ++n) EXPECT_EQ(Await(address, {10, 10}).state, PictureState::kMissing) << address;
  }
  // Of six addresses three lead to the server. Each is awaited twice but requested once, so a
  // failure is remembered too.
  EXPECT_EQ(web.Requests().size(), 3u);
}

TEST_F(PictureStoreThreads, APictureIsKeptInTheShapeThatWasAskedFor) {
  const MemoryDC mask = Sheet(90, 90);
  // The upper half stays transparent and the lower half is opaque green; the green itself must not
  // show up in the picture.
  std::fill_n(PixelsOf(mask.get(), 0, 45), 90 * 45, kGreen);
  // The source is 80 by 40. By default it is stretched to 30 by 60; to width it becomes 30 by 30 *
  // 40 / 80 = 15; at its own size it is cut to 30 columns, all from the red half, and keeps its 40
  // rows.
  const struct {
    PictureLook look;
    int width, height;
    uint32_t topLeft, bottomRight;
  } cases[] = {{{}, 30, 60, kRed, kBlue},
               {{.fit = Fitting::kToWidth}, 30, 15, kRed, kBlue},
               {{.fit = Fitting::kOwnSize}, 30, 40, kRed, kRed},
               {{.corners = Rounding::kRound}, 30, 60, 0, 0},
               {{.mask = mask.get()}, 30, 60, 0, kBlue}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const Picture picture = Await(Url("/a"), {30, 60}, c.look).picture;
    ASSERT_TRUE(picture);
    auto at = [&](int x, int y) {
      // A fully transparent pixel counts as 0 whatever colour it still carries.
      return *PixelsOf(picture.get(), x, y) >> 24 ? *PixelsOf(picture.get(), x, y) : 0;
    };
    ASSERT_EQ(WidthOf(picture), c.width);
    ASSERT_EQ(HeightOf(picture), c.height);
    EXPECT_EQ(at(0, 0), c.topLeft);
    EXPECT_EQ(at(c.width - 1, c.height - 1), c.bottomRight);
    // For the mask this is row 40 of 60, which matches row 60 of 90 once the mask is scaled to the
    // picture. Unscaled, row 40 would still be in its transparent half.
    EXPECT_EQ(at(8, c.height * 2 / 3), kRed);
  }
}

TEST_F(PictureStoreThreads, WhatWasNotUsedForLongestGoes) {
  const PictureSize screen = {1280, 720};
  // A weak pointer does not keep the picture alive, so it expires when the store lets go.
  const std::weak_ptr<DrawingContext> unused = Await(Url("/unused"), screen).picture;
  const std::weak_ptr<DrawingContext> used = Await(Url("/used"), screen).picture;
  // A full screen takes 1280 * 720 * 4 bytes, about 3.7 MB, so twenty come to some 74 MB, more
  // than the store keeps. Asking for "/used" in every round keeps it among the recent ones.
  for (int n = 0; n < 20; ++n) {
    Await(Url("/" + std::to_string(n)), screen);
    Await(Url("/used"), screen);
  }
  EXPECT_TRUE(unused.expired());
  EXPECT_FALSE(used.expired());
}

}  // namespace

}  // namespace ktv::tests
