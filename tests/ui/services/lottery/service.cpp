/*
 * Runs the lottery's interface check against a small TCP server on a loopback address and compares
 * the requests it hears. HeardOfCheck sets up the server, points the global server list and the
 * box's own address at it, and starts the check. The code of the issue decides whether an order
 * follows the three questions.
 */
#include "ui/services/lottery/service.h"

#include <gtest/gtest.h>

#include <cstring>
#include <mutex>

#include "ktv/venue.h"

namespace ktv::lottery {
namespace {

// Knows the current issue and nothing else; every other request gets no record.
std::vector<std::string> HeardOfCheck(const char* issueCode) {
  std::mutex lock;
  std::vector<std::string> heard;
  tests::TcpPeer service(
      [&](tests::Connection& client) {
        const std::string name = client.ReadUntil(" ");
        // An order is read on to its total, since its fields are compared too; of other requests
        // the name is enough.
        const std::string rest = name.starts_with("CpBuy") ? client.ReadUntil("totalamount:40") : "";
        std::lock_guard one(lock);
        heard.push_back(name + rest);
        if (!name.starts_with("GetLotteryCurrentIsSue")) return void(client.Write(tests::Number(0)));
        std::string record(80, '\0');
        // Each text has the length of what it replaces, so the record stays 80 bytes. An issue
        // code of another length would shift the fields behind it.
        record.replace(4, 4, issueCode).replace(14, 16, "1234567890123456").replace(30, 4, "2026");
        client.Write(tests::Number(1) + record);
      },
      11210, "127.0.0.3");
  const QueryServerInfo server = tests::QueryServer("127.0.0.3");
  SetQueryCloudKtvSongServer(&server, 1);
  strcpy(m_szMyIP, "10.10.1.20");
  KRInterFaceCheck();
  std::lock_guard one(lock);
  return heard;
}

TEST(InterfaceCheck, OrdersOnlyForAnIssueOnSale) {
  std::vector<std::string> expected = {"GetLotterySystime ", "GetLotteryDrawNumberList ",
                                       "GetLotteryCurrentIsSue "};
  EXPECT_EQ(HeardOfCheck("3308"), expected);
  expected.push_back(
      "CpBuyLotteryjxssc ip:10.10.1.20 issue:1234567890123456 gamecode:208 manner:15 chipinnum:1,2,3,4 "
      "multipt:5 ticketCount:4 totalamount:40");
  EXPECT_EQ(HeardOfCheck("0000"), expected);
}

}  // namespace
}  // namespace ktv::lottery
