#include "device/command_line.h"

#include <gtest/gtest.h>

namespace ktv {
namespace {

TEST(CommandLine, ValuesCannotBeginASecondCommand) {
  const char* typed = "x\r\n\r\nDel_Record STB_IP:1\x7f\t电影";
  const char* clean = "Search Text:xDel_Record STB_IP:1电影 Count:3\r\n\r\n";
  EXPECT_EQ(CommandText("Search Text:%s Count:%d\r\n\r\n", typed, 3), clean);
  EXPECT_EQ(CommandLine("Search").Add("Text", typed).Add("Count", 3).End(), clean);
  EXPECT_EQ(CommandLine("GetADVideoList").Add("RoomType", 1).Open(), "GetADVideoList RoomType:1");
}

TEST(CommandLine, FormatsAsPrintf) {
  char expected[200];
  const char* volatile none = nullptr;  // as a caller's: the compiler must not know
  size_t size = 7;
  auto format = "%d|%-4d|%04d|%+i|%u|%x|%#X|%ld|%lld|%zu|%.2f|%6.1f|%c|%5s|%-5s|%%|%*d";
  snprintf(expected, sizeof expected, format, -1, 2, 3, 4, 5u, 0xabcu, 0xabcu, -6L, 1LL << 40, size, 1.005,
           2.25, 'c', "ab", "cd", 4, 9);
  EXPECT_EQ(CommandText(format, -1, 2, 3, 4, 5u, 0xabcu, 0xabcu, -6L, 1LL << 40, size, 1.005, 2.25, 'c', "ab",
                        "cd", 4, 9),
            expected);
  EXPECT_EQ(CommandText("%.3s|%.*s|%s|", "电影", 2, "电影", none), "电|电||");
  EXPECT_EQ(CommandText("%s", std::string(100000, 'x').c_str()).size(), 100000u);
}

}  // namespace
}  // namespace ktv
