#include "device/file.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "device/http.h"
#include "device/krstring.h"
#include "support/peer.h"

namespace ktv {
namespace {

class File : public testing::Test {
 protected:
  std::string Write(const std::string& name, const std::string& text) {
    std::ofstream(folder_ + name) << text;
    return folder_ + name;
  }
  void SetUp() override {
    char name[] = "/tmp/file.XXXXXX";
    folder_ = std::string(mkdtemp(name)) + "/";
  }
  void TearDown() override { EXPECT_EQ(system(("rm -r " + folder_).c_str()), 0); }
  std::string folder_;
};

TEST_F(File, ReadsALocalFile) {
  FileHandle file(KRFileOpen(Write("SONG.MPG", "hello").c_str()));
  ASSERT_TRUE(file);
  EXPECT_EQ(KRFileLength(file.get()), 5);
  EXPECT_EQ(KRFileGetVideoType(file.get()), 1);
  EXPECT_EQ(KRFileGetPlayMode(file.get()), 1);
  char buffer[10];
  int got;
  EXPECT_EQ(KRFileRead(file.get(), buffer, 3, &got), 1);
  EXPECT_EQ(std::string(buffer, got), "hel");
  EXPECT_EQ(KRFileSeek(file.get(), 1, 0), 0);
  EXPECT_EQ(KRFileRead(file.get(), buffer, 10, &got), 1);
  EXPECT_EQ(std::string(buffer, got), "lo");
  EXPECT_EQ(KRFileRead(file.get(), buffer, 10, &got), 1);
  EXPECT_EQ(got, 0);
}

TEST_F(File, SaysWhetherItIsThereAndReadsItWhole) {
  const std::string full = Write("full", "text"), empty = Write("empty", "");
  EXPECT_EQ(KR_FileExit(full.c_str()), 1);
  EXPECT_EQ(KR_FileExit((folder_ + "none").c_str()), 0);
  EXPECT_EQ(KR_FileExit(nullptr), 0);
  KRStringPtr text(KRString_Create());
  KRString_AssignPChar(text.get(), "old and long");
  EXPECT_EQ(KR_ReadFileToPString(empty.c_str(), text.get()), 1);
  EXPECT_EQ(View(text.get()), "old and long");
  EXPECT_EQ(KR_ReadFileToPString(full.c_str(), text.get()), 1);
  EXPECT_EQ(View(text.get()), "text");
  EXPECT_EQ(text->mStr[4], 0);
  EXPECT_EQ(KR_ReadFileToPString((folder_ + "none").c_str(), text.get()), 0);
  EXPECT_EQ(KR_ReadFileToPString(folder_.c_str(), text.get()), 0);
}

// Phones name paths. What reads a device takes the bytes from who listens to it, and a pipe never answers.
TEST_F(File, NoPathOpensADevice) {
  const std::string pipe = folder_ + "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  for (const char* path : {pipe.c_str(), "/dev/null", "/dev/zero", folder_.c_str()})
    EXPECT_FALSE(KRFileOpen(path)) << path;
}

TEST_F(File, TakesATextWithoutASchemeForAWebAddress) {
  tests::HttpPeer web([](const tests::HttpRequest& r) {
    return r.path == "/there" ? tests::HttpReplyText("") : tests::HttpNotFound();
  });
  const std::string site = "127.0.0.1:" + std::to_string(web.Port());
  EXPECT_EQ(KRFileExist((site + "/there").c_str()), 1);
  EXPECT_EQ(KRFileExist((site + "/gone").c_str()), 0);
  EXPECT_EQ(KRFileExist(("HTTP://" + site + "/there").c_str()), 1);
}

TEST_F(File, LargerThanAnyAnswerIsRefused) {
  tests::TcpPeer peer([](tests::Connection& c) {
    c.ReadUntil("\r\n\r\n");
    c.Write("HTTP/1.1 200 OK\r\nContent-Length: 2147483647\r\n\r\n" + std::string(1000, 'a'));
  });
  KRStringPtr text(KRString_Create());
  KRString_AssignPChar(text.get(), "old");
  EXPECT_EQ(KR_ReadFileToPString(peer.Url("/").c_str(), text.get()), 0);
  EXPECT_EQ(View(text.get()), "old");
  const FileHandle file(KRFileOpen(peer.Url("/").c_str()));
  EXPECT_EQ(KRFileLength(file.get()), 2147483647);
  EXPECT_FALSE(ReadWhole(file.get()));
}

TEST(FileReference, BecomesAbsolute) {
  const struct {
    const char *base, *reference, *absolute;
  } cases[] = {
      {"http://h/a/b/", "../c.png", "http://h/a/c.png"},
      {"http://h/a/b/", "/c.png", "http://h/c.png"},
      {"http://h/a/b/", "c.png#top", "http://h/a/b/c.png"},
      {"http://h/a/b/", "http://x/y", "http://x/y"},
      {"http://h/a/b/", "x/../../..//d//e", "http://h/d/e"},
      {"http://h/", "../../other/x", "http://h/other/x"},  // never into the host
      {"vod://h", "/c", "vod://h/c"},
      {"C:\\dir\\", "a/../b", "C:\\dir\\b"},
      {"C:\\dir\\", "/b", "C:\\b"},
  };
  KRStringPtr base(KRString_Create()), reference(KRString_Create());
  for (const auto& c : cases) {
    KRString_AssignPChar(base.get(), c.base);
    KRString_AssignPChar(reference.get(), c.reference);
    EXPECT_EQ(KRFileMakeSureAbsPath(base.get(), reference.get()), 1);
    EXPECT_EQ(View(reference.get()), c.absolute);
  }
  EXPECT_EQ(KRFileMakeSureAbsPath(nullptr, reference.get()), 0);
  for (auto [path, directory] : {std::pair{"http://h", "http://h/"},
                                 {"http://h/a/b.png", "http://h/a/"},
                                 {"C:\\dir\\f.txt", "C:\\dir\\"},
                                 {"C:\\\x81\\.txt", "C:\\"},  // second byte of a character
                                 {"f.txt", "f.txt"}}) {
    KRString_AssignPChar(base.get(), path);
    EXPECT_EQ(KRFileMakePathDir(base.get()), 1);
    EXPECT_EQ(View(base.get()), directory);
  }
}

}  // namespace
}  // namespace ktv
