// What the first minute shows and fetches: files of the skin, the progress bar, fonts and dictionaries.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>
#include <string>

#include "ktv/venue.h"
#include "support/stand_in_venue.h"
#include "ui/skin/fonts.h"
#include "ui/skin/progress_bar.h"
#include "ui/skin/ticket_pictures.h"
#include "ui/window/skin_files.h"
#include "widget/picture_files.h"
#include "widget/screen.h"

namespace ktv {
namespace {

using namespace tests;

// A database that has some files, by a part of the request.
class Start : public testing::Test, WithoutVenue {
 protected:
  Start() {
    gKtvsvrip.Set("");
    strcpy(gDBSvrip, "127.0.0.4");  // nobody is there
    UseQueryServers({"127.0.0.2"});
  }
  int Requests() {
    std::lock_guard held(lock_);
    return requests_;
  }

  // The names end in a space, as they do in the request, so a longer ending does not match. If
  // several match, the last in the map's order is sent.
  std::map<std::string, std::string> files_;

 private:
  void Serve(Connection& client) {
    std::string request = client.ReadUntil("\r\n\r\n"), found;
    std::lock_guard held(lock_);
    ++requests_;
    for (const auto& [name, bytes] : files_) {
      if (request.find(name) != std::string::npos) found = bytes;
    }
    // A file that is not in the map is answered with a length of 0 and no bytes.
    client.Write(Number(int32_t(found.size())) + found);
  }

  std::mutex lock_;
  int requests_ = 0;
  // The last member, so it is gone before the lock, the count and the files its thread uses.
  TcpPeer database_{[this](Connection& client) { Serve(client); }, 3233, "127.0.0.2"};
};

TEST_F(Start, PicturesOfTheSkinBecomeContexts) {
  files_ = {{"a.png ", PngOf(Pixels(30, 20, 0xFF112233))},
            {"b.BMP ", BmpOf(Pixels(5, 4, 0xFF445566), 32)},
            {"short.png ", "\x89PNG"},
            {"liar.bmp ", BmpOf(Pixels(5, 4, 0xFF445566), 32).substr(0, 60)}};
  HDC context = nullptr;
  int32_t width = 0, height = 0;
  ASSERT_EQ(KRInitDcWithPngPic("a.png", kFromSkin, &context, &width, nullptr), 1);
  EXPECT_EQ(width, 30);
  EXPECT_EQ(HeightOf(context), 20);
  EXPECT_EQ(PixelsOf(context, 29, 19)[0] & 0xFFFFFF, 0x112233u);
  ASSERT_EQ(KRInitDcWithPic("b.BMP", kFromSkin, &context, &width, &height), 1);
  EXPECT_EQ(height, 4);
  EXPECT_EQ(PixelsOf(context, 4, 3)[0] & 0xFFFFFF, 0x445566u);

  const HDC before = context;
  const int asked = Requests();
  EXPECT_EQ(KRInitDcWithPngPic("missing.png", kFromSkin, &context, &width, &height), 0);
  // One missing picture costs nine requests before the call gives up.
  EXPECT_EQ(Requests(), asked + 9);
  // The file is cut to 60 bytes, while 5 by 4 pixels of 32 bits need 80 for the pixels alone.
  EXPECT_EQ(KRInitDcWithPic("liar.bmp", kFromSkin, &context, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPic("c.jpg", kFromSkin, &context, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPic("b.bmp", 2, &context, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPngPic("a.png", 3, &context, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPngPic("", kFromSkin, &context, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPngPic("a.png", kFromSkin, nullptr, &width, &height), 0);
  EXPECT_EQ(KRInitDcWithPngPic("short.png", kFromSkin, &context, &width, &height), 0);
  // None of the failed calls may touch what the caller holds: the context and the width of 5 are
  // still those of b.BMP.
  EXPECT_EQ(context, before);
  EXPECT_EQ(width, 5);
  DeleteCompatibleDC(context);
}

TEST_F(Start, AMissingPictureOfTheTicketLeavesTheOthers) {
  files_ = {{"ticketScrolltop.png ", PngOf(Pixels(6, 4, 0xFF112233))}};
  KRInitTicketPicturetoDc();
  // The middle picture is not in the map and keeps an empty context, yet the top one is loaded
  // with its width of 6.
  EXPECT_FALSE(gLotteryTicketScrollBar.middle.hDC);
  EXPECT_EQ(gLotteryTicketScrollBar.top.nWidth, 6);
}

TEST_F(Start, TheBarGrowsAlongTheBottomEdge) {
  files_ = {{"Progressbar.png ",
             PngOf(Pixels(1280, 400, [](int, int y) { return 0xFF000000 | uint32_t(y) << 8; }))},
            {"ProgressbarDefaultBg.png ", PngOf(Pixels(1280, 720, 0xFF0000FF))}};
  KRProcressbarPicLoad();
  KRProcessbarShow(50);
  EXPECT_EQ(PixelsOf(ghScrMemDC, 640, 679)[0] & 0xFFFFFF, 0x0000FFu);
  // The green of the picture is its row number, so the colour tells which row was drawn. At 50 the
  // screen's rows 680 to 719 show rows 160 to 199, the fifth of ten strips that are 40 high.
  EXPECT_EQ(PixelsOf(ghScrMemDC, 640, 680)[0] & 0xFFFFFF, 160u << 8);
  EXPECT_EQ(PixelsOf(ghScrMemDC, 640, 719)[0] & 0xFFFFFF, 199u << 8);
  // Reaching 100 releases the pictures. The screen is then painted over, and the paint survives
  // the call with 90.
  KRProcessbarShow(100);
  SetBrushColor(ghScrMemDC, 0xFF123456);
  FillBox(ghScrMemDC, 0, 0, 1280, 720);
  KRProcessbarShow(90);  // the pictures have gone
  EXPECT_EQ(PixelsOf(ghScrMemDC, 640, 700)[0], 0xFF123456u);

  files_.clear();
  KRProcressbarPicLoad();
  KRProcessbarShow(20);
  EXPECT_EQ(PixelsOf(ghScrMemDC, 640, 700)[0] & 0xFFFFFF, 0u);
  // Ends the bar once more, so that it is not left half-way for a later test.
  KRProcessbarShow(100);
}

std::string Content(const char* path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(Start, ADictionaryThatCannotBeHadLeavesTheOldOne) {
  files_ = {{"pyindex.dat ", std::string("new\0one", 7)}};
  // The unnamed stream closes at the end of its statement, so the old text is on the disk before
  // the dictionaries are loaded.
  std::ofstream("/home/data/pyindex.dat") << "old";
  std::ofstream("/home/data/pyphrase.mb") << "old";
  EXPECT_EQ(LoadTrueTypeFont(1), 1);
  // The length is given because the content has a zero inside, at which a plain literal would end.
  EXPECT_EQ(Content("/home/data/pyindex.dat"), std::string("new\0one", 7));
  EXPECT_EQ(Content("/home/data/pyphrase.mb"), "old");
}

}  // namespace
}  // namespace ktv
