// The partner's venue management: what goes over the wire, and what a reply means.
#include "ktv/cloud/partner_link.h"

#include <gtest/gtest.h>

#include "support/peer.h"

namespace ktv::tests {
namespace {

TEST(PartnerLink, AFrameHasItsLengthAndCheckByte) {
  EXPECT_EQ(TovelFrame(61, {"122"}), "000018\r\n61\r\n122\r\n\xDA");
  EXPECT_EQ(TovelFrame(116, {"0", "0", ""}).size(), 22u);
  EXPECT_EQ(uint8_t(TovelFrame(116, {"0", "0", ""}).back()), 0xD5);
  EXPECT_EQ(TovelFrame(182, {}), "000014\r\n182\r\n\x10");
  EXPECT_EQ(TovelFrame(61, {"1\r\n22"}), TovelFrame(61, {"122"}));  // a value adds no field
}

// Answers each connection with the same lines.
struct Management {
  explicit Management(std::string lines)
      : peer([body = "\r\n" + lines](Connection& client) {
          client.Read(14);
          char length[16];
          snprintf(length, sizeof length, "%06d", int(body.size()) + 6);
          client.Write(length + body);
          client.WaitForEnd();
        }) {
    SetTovelServer("127.0.0.1:" + std::to_string(peer.Port()));
  }
  ~Management() { SetTovelServer(""); }
  TcpPeer peer;
};

TEST(PartnerLink, ServicesAreReadAsFarAsTheReplyGoes) {
  const std::string entry = "7\r\nice\r\n\r\n1\r\nfree\r\n\r\n\r\n\r\n";
  Management announcesThree("116\r\n0\r\n\r\n\r\n\r\n3\r\n" + entry + entry + "x");
  std::vector<TovelService> services = TovelServices();
  ASSERT_EQ(services.size(), 2u);
  EXPECT_EQ(services[1].name, "ice");
  EXPECT_EQ(services[1].secondLine, "free");
  EXPECT_TRUE(services[1].asksQuantity);
}

TEST(PartnerLink, RefusalsAndForeignRepliesAreNoSuccess) {
  struct {
    const char* lines;
    int result;
  } cases[] = {{"61\r\n0\r\nok\r\n1\r\nx", 1},
               {"61\r\n0\r\nok\r\n1\r\n", 0},  // without its closing field
               {"61\r\n4294967296\r\nno\r\n1\r\nx", -1},
               {"0\r\n61\r\n0\r\nok\r\n1\r\nx", 1},
               {"61\r\n3\r\nno\r\n", -1},
               {"62\r\n0\r\nok\r\n", 0},
               {"61\r\n0", 0},
               {"", 0}};
  for (const auto& c : cases) {
    Management server(c.lines);
    EXPECT_EQ(GetDataBaseForTovel(61, {"122"}).result, c.result) << c.lines;
  }
  EXPECT_EQ(GetDataBaseForTovel(61, {"122"}).result, 0);  // none configured
}

TEST(PartnerLink, SomeRepliesHaveNoOrdinaryStatus) {
  struct {
    const char* lines;
    int result;
  } cases[] = {{"106\r\n3\r\nhot\r\nmild\r\ncold\r\nx", 3},
               {"106\r\n9\r\nhot\r\nx", 1},
               {"203\r\n0\r\nx", 1},
               {"205\r\n1\r\nx", -1},
               {"203\r\n7\r\nx", 7},
               {"203\r\n\r\nx", 0},
               {"205\r\nerror\r\nx", 0}};
  for (const auto& c : cases) {
    Management server(c.lines);
    EXPECT_EQ(GetDataBaseForTovel(atoi(c.lines), {"1"}).result, c.result) << c.lines;
  }
}

TEST(PartnerLink, AReplyThatEndsTooSoonIsNotPaid) {
  for (const char* reply :
       {"000099\r\n205\r\n0\r\n\r\nx", "000003\r\n205\r\n0\r\n\r\nx", "-00019\r\n205\r\n0\r\n\r\nx"}) {
    TcpPeer peer([reply](Connection& client) {
      client.Read(TovelFrame(kTovelWeChatState, {}).size());
      client.Write(reply);
    });
    SetTovelServer("127.0.0.1:" + std::to_string(peer.Port()));
    EXPECT_EQ(GetDataBaseForTovel(kTovelWeChatState, {}).result, 0) << reply;
  }
  SetTovelServer("");
}

TEST(PartnerLink, ACodeIsCutToItsField) {
  Management server("116\r\n0\r\n\r\n\r\n\r\n1\r\n" + std::string(40, '7') +
                    "\r\nice\r\n\r\n1\r\n\r\n\r\n\r\n\r\nx");
  EXPECT_EQ(TovelServices().at(0).code, std::string(15, '7'));
}

}  // namespace
}  // namespace ktv::tests
