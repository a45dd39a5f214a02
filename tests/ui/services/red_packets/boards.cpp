// The red-packet service's replies, and the pages of a list.
#include "ui/services/red_packets/boards.h"

#include <gtest/gtest.h>

#include "device/gbk.h"
#include "ui/services/red_packets/board_list.h"

namespace ktv {
namespace {

std::string ReplyOf(int users) {
  std::string reply = R"({"result": [)";
  for (int n = 0; n < users; ++n)
    reply += std::string(n ? "," : "") + R"({"id": "u)" + std::to_string(n) + "\"}";
  return reply + "]}";
}

TEST(Board, HasAtMost999Ranks) {
  const Board board = ReadBoard(ReplyOf(1500));
  ASSERT_EQ(board.size(), 999u);
  // Users are numbered from 0, so the 999th is u998 and the first ones are those kept.
  EXPECT_EQ(board.back().id, "u998");
  for (const char* reply : {"", "[1]", R"({"result": []})", R"({"result": 5})"})
    EXPECT_TRUE(ReadBoard(reply).empty()) << reply;
}

// A number sent as text counts as 0, a name of 17 characters is cut to 15, and a head is kept only
// as a web address, not as a path or a file. The bare 5 still takes a rank, which makes four.
TEST(Board, TakesWhatPhonesSendWithoutHarm) {
  const Board board = ReadBoard(*gbk::ToUtf8(R"({"result": [
      {"id": "a", "name": "%s%n\"\\", "input": "12", "output": 7, "head": "/etc/logo.png"},
      {"id": "b", "name": "一二三四五六七八九十一二三四五六七", "head": "file:///etc/logo.png"},
      {"id": "c", "head": "http://heads.test/c"}, 5]})"));
  ASSERT_EQ(board.size(), 4u);
  EXPECT_EQ(board[0].name, "%s%n\"\\");
  EXPECT_EQ(board[0].input, 0);
  EXPECT_EQ(board[0].output, 7);
  EXPECT_EQ(board[1].name, "一二三四五六七八九十一二三四五");
  EXPECT_EQ(board[0].head + board[1].head, "");
  EXPECT_EQ(board[2].head, "http://heads.test/c");
}

TEST(List, AStrangerGetsARowBehindTheLastOneUntilAnotherIsChosen) {
  const Board board = ReadBoard(ReplyOf(10));
  BoardList list(BoardType::kSent);
  list.Fill(board);
  RedPacketRank stranger;
  stranger.id = "stranger";
  // Choose tells the direction, not the distance. Ten ranks fill two pages of five; the stranger
  // is the eleventh and opens page 2. Ranks 7 and 5 are both on page 1, so the last choice moves
  // nothing, and from there Turn wraps round at either end.
  EXPECT_EQ(list.Choose(stranger), 1);
  EXPECT_EQ(list.Page(), 2);
  EXPECT_EQ(list.Pages(), 3);
  EXPECT_EQ(list.Choose(board[7]), -1);
  EXPECT_EQ(list.Pages(), 2);
  EXPECT_EQ(list.Choose(board[5]), 0);
  list.Turn(1);
  EXPECT_EQ(list.Page(), 0);
  list.Turn(-1);
  EXPECT_EQ(list.Page(), 1);
}

}  // namespace
}  // namespace ktv
