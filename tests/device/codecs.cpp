#include <gtest/gtest.h>

#include <string>

#include "device/base64.h"
#include "device/krstring.h"
#include "device/md5.h"

namespace ktv {
namespace {

TEST(Md5, KnownDigestsInPiecesAndAtOnce) {
  char text[33];
  EXPECT_STREQ(MD5FileData("", 0, text), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_STREQ(MD5Digest("abc", 99, text), "900150983cd24fb0d6963f7d28e17f72");
  std::string digits;
  for (int i = 0; i < 8; ++i) digits += "1234567890";
  EXPECT_STREQ(MD5FileData(digits.data(), 80, text), "57edf4a22be3c955ac49da2e2107b67a");

  std::string data(2048, 'x');
  for (uint32_t size : {55u, 56u, 63u, 64u, 65u, 1024u, 1025u, 2048u}) {
    MD5Context context;
    uint8_t digest[16];
    MD5_Init(&context);
    for (uint32_t i = 0; i < size; ++i) MD5_Update(&context, &data[i], 1);
    MD5_Final(digest, &context);
    MD5FileData(data.data(), size, text);
    char first[3];
    snprintf(first, sizeof first, "%02x", digest[0]);
    EXPECT_EQ(std::string(text, 2), first) << size;
    EXPECT_EQ(context.count[0] | context.state[0] | context.buffer[0], 0u);
  }
}

TEST(Base64, BothWays) {
  const std::pair<std::string, const char*> cases[] = {
      {"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {std::string("\0\xff\x80z", 4), "AP+Aeg=="}};
  for (auto& [data, text] : cases) {
    HeapBlock<char> encoded(base64_encode(data.data(), static_cast<int32_t>(data.size())));
    EXPECT_STREQ(encoded.get(), text);
    int32_t size = 0;
    HeapBlock<char> decoded(base64_decode(text, KRStrLen(text), &size));
    ASSERT_GE(size, static_cast<int32_t>(data.size()));
    EXPECT_EQ(std::string(decoded.get(), data.size()), data);
    for (int32_t i = static_cast<int32_t>(data.size()); i < size; ++i) EXPECT_EQ(decoded.get()[i], 0);
  }
  int32_t size = 0;
  HeapBlock<char>(base64_decode("YWJj", 4, &size));
  EXPECT_EQ(size, 7);
  HeapBlock<char>(base64_decode("YQ==", 4, &size));
  EXPECT_EQ(size, 6);
  EXPECT_STREQ(HeapBlock<char>(base64_decode("YWJj\nZGVm", 9, nullptr)).get(), "abcdef");
}

TEST(Base64, TextsThatAreNone) {
  EXPECT_EQ(base64_decode(nullptr, 4, nullptr), nullptr);
  for (const char* text : {"", "Y", "==", "===", "====", "\xff\xfe\x01*", "YWJjZ", "\n\n\n\n\n", "YW\nJj"}) {
    int32_t size = 0;
    HeapBlock<char> decoded(base64_decode(text, KRStrLen(text), &size));
    EXPECT_TRUE(decoded) << text;
    EXPECT_GT(size, 0) << text;
  }
}

}  // namespace
}  // namespace ktv
