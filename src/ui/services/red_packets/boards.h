// What the red-packet service tells. Knows no window.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

struct RedPacketRank {
  std::string id;
  int32_t input = 0, output = 0;  // received and sent, in yuan
  std::string name;
  std::string head;  // an http address, or empty
};
using Board = std::vector<RedPacketRank>;

enum class BoardType { kReceived = 0, kSent = 1, kLastWeek = 2, kRoom = 9 };

Board ReadBoard(std::string_view reply);
Board GetRedpacketListData(BoardType type);  // waits for the service; empty without an answer
int GetIndexInListByUsrID(std::span<const RedPacketRank> board, std::string_view id);  // absent: its length

struct Boards {
  Board room, received, sent;
  std::array<RedPacketRank, 2> leaders;  // of the received and the sent board; without an id: nobody
  bool leadersAreLastWeeks = false;
};
Boards FetchBoards();

}  // namespace ktv
