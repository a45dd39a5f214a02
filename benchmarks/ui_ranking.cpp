// A ranking of a hundred users is dragged while their heads are still arriving.
#include <algorithm>

#include "device/gbk.h"
#include "ktv/venue.h"
#include "measure.h"
#include "panel.h"
#include "ui/services/users/users.h"
#include "ui/window/registry.h"
#include "widget/messages.h"

using namespace ktv;
using namespace tests;

namespace {

constexpr int kUsers = 100, kFrames = 200, kHeadSide = 150, kHeadMs = 30;

std::string Heard(Connection& client) {
  // Neither caller looks at what was asked. The read only holds the answer back until a request
  // has come.
  std::string request(4096, 0);
  recv(client.Descriptor(), request.data(), request.size(), 0);
  return request;
}

void SendRanking(Connection& client) {
  Heard(client);
  // The reply is the number of users and then their records as raw bytes; each record starts
  // zeroed, so fields not set here are 0.
  std::string reply = Number(kUsers);
  for (int n = 0; n < kUsers; ++n) {
    LoginUserInfo user = {};
    gbk::Copy(user.UserName, "第" + std::to_string(n) + "位没有名字的客人");
    // Every user has an address of his own, so each head has to be fetched by itself.
    gbk::Copy(user.PicAddr, "http://127.0.0.2/" + std::to_string(n) + ".bmp");
    reply.append(reinterpret_cast<const char*>(&user), sizeof user);
  }
  client.Write(reply);
}

void SendHead(Connection& client) {
  constexpr int kHeader = 54, kPixels = 4 * kHeadSide * kHeadSide;
  Heard(client);
  // Spreads the heads over the drag: a hundred of them, one after another, would take 3 seconds.
  SleepMs(kHeadMs);
  // A BMP header: sizes, side lengths, then one plane in the low half and 32 bits a pixel in the
  // high half of the last number.
  std::string file = "BM" + Number(kHeader + kPixels) + Number(0) + Number(kHeader) + Number(40) +
                     Number(kHeadSide) + Number(kHeadSide) + Number(32 << 16 | 1);
  // Fills the rest of the 54 header bytes with zeros; only the 90,000 pixel bytes after them get
  // the grey.
  file.resize(kHeader);
  file.resize(kHeader + kPixels, '\xC0');
  client.Write("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(file.size()) + "\r\n\r\n" + file);
}

}  // namespace

int main() {
  benchmarks::OpenPanel();
  KM_InitMsgQueue(&km_mg_msgs, 160);
  KM_InitMsgQueue(&km_mg_msgs_draw, 160);
  // Both servers have to be there before SwitchView opens the page that asks them.
  TcpPeer cloud(SendRanking, 11210, "127.0.0.2"), web(SendHead, 80, "127.0.0.2");
  const QueryServerInfo server = QueryServer("127.0.0.2");
  SetQueryCloudKtvSongServer(&server, 1);
  ResetWindows();
  WindowRecord& page = *SwitchView(kUserRankingView);
  page.LBtnDown(0, 300, 500);
  std::vector<double> frames;
  for (int frame = 1; frame <= kFrames; ++frame) {
    frames.push_back(benchmarks::SecondsOf([&] { page.MouseMove(0, 300, 500 - 30 * frame); }));
    // Gives heads time to arrive between the frames, outside the measured time.
    SleepMs(10);
  }
  std::sort(frames.begin(), frames.end());
  // Entry 190 of 200 sorted times, the tenth slowest. A median would hide the few frames that an
  // arriving head holds up.
  const bool good = benchmarks::Report("a slow frame of a ranking whose heads arrive", 1,
                                       frames[kFrames * 95 / 100], 0.016);
  benchmarks::End(good);
}
