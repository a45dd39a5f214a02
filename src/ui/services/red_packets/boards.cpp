/*
 * Asks the red-packet service for its boards over HTTP and turns the JSON replies into ranks.
 * FetchBoards makes the requests one after another and waits for each, so it belongs on a thread
 * that may block. A failed request and an empty board look alike to the callers.
 */
#include "ui/services/red_packets/boards.h"

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/net/servers.h"
#include "widget/image.h"

namespace ktv {

namespace {

constexpr int kPort = 8764;
constexpr size_t kMostRanks = 999;

// Fields that are missing or of the wrong kind become empty text or 0, so a faulty entry still
// takes its place in the ranking. Texts are cut by bytes, with room for whole GBK characters in
// mind.
RedPacketRank RankOf(JsonValue entry) {
  auto text = [&](const char* key, size_t bytes) {
    return entry[key].IsText() ? std::string(gbk::Cut(entry[key].Text(), bytes)) : "";
  };
  auto amount = [&](const char* key) { return entry[key].IsNumber() ? entry[key].Int() : 0; };
  const std::string head = text("head", 255);  // comes from a guest's phone
  return {text("id", 63), amount("input"), amount("output"), text("name", 31),
          head.starts_with("http://") ? head : ""};
}

}  // namespace

Board ReadBoard(std::string_view reply) {
  Json all = Json::Parse(reply);
  // A second attempt reads the same bytes as GBK when the first parse fails.
  if (!all) all = Json::ParseGbk(reply);
  Board board;
  for (JsonValue entry : all["result"]) {
    if (board.size() == kMostRanks) break;
    board.push_back(RankOf(entry));
  }
  return board;
}

Board GetRedpacketListData(BoardType type) {
  std::string url =
      CommandText("http://%s:%d/wx_image_show_io?type=%d", gTransfersvrip.Get().c_str(), kPort, int(type));
  if (type == BoardType::kRoom)
    url += CommandText("&roomcode=%s&roomip=%s", gcWxCode_a.Get().c_str(), m_szMyIP);
  char* bytes = nullptr;
  int32_t length = 0;
  KRFileLoadSync(&bytes, url.c_str(), &length);
  // Owns the loaded bytes from here on, so they are freed on return; ReadBoard must therefore copy
  // what it keeps.
  const HeapBlock<char> body(bytes);
  DebugLog("ui/red_packets", __LINE__, "%s return === %d", url.c_str(), length);
  return body && length > 0 ? ReadBoard({bytes, size_t(length)}) : Board();
}

// Returning the length for an absent id lets BoardList::Choose use the result directly as the
// index of the extra row.
int GetIndexInListByUsrID(std::span<const RedPacketRank> board, std::string_view id) {
  return int(std::ranges::find(board, id, &RedPacketRank::id) - board.begin());
}

Boards FetchBoards() {
  Boards boards;
  boards.room = GetRedpacketListData(BoardType::kRoom);
  boards.received = GetRedpacketListData(BoardType::kReceived);
  boards.sent = GetRedpacketListData(BoardType::kSent);
  // One empty board is enough to take both leaders from last week. That reply must hold exactly
  // two entries, received first and sent second; otherwise the leaders stay without ids, though
  // the flag remains true.
  boards.leadersAreLastWeeks = boards.received.empty() || boards.sent.empty();
  if (!boards.leadersAreLastWeeks)
    boards.leaders = {boards.received.front(), boards.sent.front()};
  else if (const Board last = GetRedpacketListData(BoardType::kLastWeek); last.size() == 2)
    boards.leaders = {last[0], last[1]};
  return boards;
}

}  // namespace ktv
