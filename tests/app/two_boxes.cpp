// A main box and a client box of one room, each in a network of its own. The test is the main box; it starts
// its own program once more as the client box, on whose side a guest changes the room's queue.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

#include "app/engine_reports.h"
#include "app/server_commands.h"
#include "app/settings.h"
#include "app/startup.h"
#include "app/window_proc.h"
#include "device/box.h"
#include "device/clock.h"
#include "device/lock.h"
#include "device/program.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "support/stand_in_venue.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv::tests {
namespace {

constexpr char kMainAddress[] = "10.10.1.20", kClientAddress[] = "10.10.1.21";

template <typename Condition>
bool Eventually(Condition&& condition, int milliseconds = 20'000) {
  for (int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end; SleepMs(10)) {
    if (condition()) return true;
  }
  return condition();
}

std::string Names() {
  std::string names;
  SongEntry song;
  for (int i = 0; GetSongListAndMessage(i, 1, song); ++i) names += song.szSongName.text + ";";
  return names;
}

SongEntry Song(uint32_t id, const char* name) {
  SongEntry song;
  song.dwSongID = id;
  song.szSongName.text = name;
  song.szMediaSerialNo = std::to_string(100'000 + id);
  song.btMediaGroup = 1;
  return song;
}

// A box without windows: everything else starts as it does in the program.
class RunningBox {
 public:
  RunningBox() {
    StopJobs();  // songs of earlier tests may still wait for a server, and there is one now
    KM_InitMsgQueue(&km_mg_msgs, 160);
    KM_InitMsgQueue(&km_mg_msgs_draw, 160);
    KR_VideoInit();
    gRoom.Opens();
    gnADVideoPlayStates = 3;
    GetOwnIP();
    KRKtvInitial();
    KRKtvSetCallback(KRKTVCallback, nullptr);
    KRKtvSetCommandCallback(KRKTVCommandCallback, nullptr);
    ConnectEngine();
    connected = ConnectServerS();
    InitMultiCastSender();
    gbIsRevCallBackMsg = 1;
    messages_.Start("messages", [](Worker& self) {
      while (!self.Stopping()) {
        KMMsg message;
        KM_GetMessage(&message, nullptr);
        LockGuard windows(gDCMutex);
        if (!self.Stopping()) WndProc(nullptr, message.code, message.wParam, message.lParam);
      }
    });
  }
  ~RunningBox() {
    gbIsRevCallBackMsg = 0;
    StopRoomCommands();
    messages_.AskToStop();
    KM_SendNotifyMessage(nullptr, 0, 0, 0);
    messages_.Stop();
    StopNoticeSenders();
    KR_UpdataServerClose();
    KRKtvDestroy();
    StopJobs();
    DestroySongList();
    gBoxType = kMainBox;
  }
  int connected;

 private:
  Worker messages_;
};

// Another program with a network card and settings of its own, on one cable with this world's card.
class OtherBox {
 public:
  OtherBox(const std::string& settings, const char* test) {
    const std::string filter = std::string("--gtest_filter=") + test;
    process_ = fork();
    if (process_ == 0) {
      bool apart = unshare(CLONE_NEWNET | CLONE_NEWNS) == 0 &&
                   mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                   mount(settings.c_str(), "/etc/network", nullptr, MS_BIND, nullptr) == 0;
      if (apart)
        execl("/proc/self/exe", "client box", "--gtest_also_run_disabled_tests", filter.c_str(), nullptr);
      _exit(127);
    }
    const std::string process = std::to_string(process_);
    auto network = [](const std::string& id) {
      std::error_code gone;
      return std::filesystem::read_symlink("/proc/" + id + "/ns/net", gone);
    };
    Eventually([&] { return network(process) != network("self"); });
    RunProgram({"ip", "link", "add", "room0", "type", "bridge", "mcast_snooping", "0"});
    RunProgram({"ip", "link", "set", "room0", "arp", "off", "up"});
    RunProgram({"ip", "link", "set", "venue0", "master", "room0"});
    RunProgram({"ip", "link", "add", "client0", "type", "veth", "peer", "name", "eth0", "netns", process});
    RunProgram({"ip", "link", "set", "client0", "master", "room0", "up"});
  }
  ~OtherBox() {
    if (process_ > 0) Result(0);
    RunProgram({"ip", "link", "del", "room0"});
  }
  int Result(int milliseconds) {
    int status = -1;
    if (!Eventually([&] { return waitpid(process_, &status, WNOHANG) != 0; }, milliseconds)) {
      kill(process_, SIGKILL);
      waitpid(process_, &status, 0);
    }
    process_ = -1;
    return status;
  }

 private:
  pid_t process_;
};

void SwitchOn() {
  RunProgram({"ip", "link", "set", "eth0", "up"});
  RunProgram({"ip", "route", "add", "224.0.0.0/4", "dev", "eth0"});
}

void PlugIn() {
  ASSERT_TRUE(Eventually([] { return if_nametoindex("eth0") != 0; }));
  RunProgram({"ip", "link", "set", "lo", "up"});
  RunProgram({"ip", "addr", "add", std::string(kClientAddress) + "/24", "dev", "eth0"});
  SwitchOn();
}

std::string Settings(const char* address) {
  return std::string("SERVER=10.10.1.1\nNMASK=255.255.255.0\nIP=") + address + "\n";
}

// Runs in the other network, started by the test below.
TEST(TwoBoxes, DISABLED_ClientBox) {
  PlugIn();
  RunningBox box;
  ASSERT_EQ(box.connected, 0);
  ASSERT_EQ(gBoxType, kClientBox);
  STBSendInfo(1, 0);
  EXPECT_TRUE(Eventually([] { return Names() == "first;"; })) << Names();

  {
    LockGuard guest(gDCMutex);
    AppendMedia(-1, Song(2, "慢一点的春天"));
    AppendMedia(-1, Song(3, "third"));
  }
  EXPECT_TRUE(Eventually([] { return Names() == "first;慢一点的春天;third;"; })) << Names();

  // These change the client box's copy at once: without it, only the main box's list can show them.
  {
    LockGuard guest(gDCMutex);
    InsertMedia(2, 0, gbNeedPlayed);  // to be sung next
    DeleteMedia(2, gbNeedPlayed);
    DestroySongList();
  }
  STBSendInfo(1, 0);
  EXPECT_TRUE(Eventually([] { return Names() == "first;third;"; })) << Names();

  // The main box never hears of this one: its list comes back.
  RunProgram({"ip", "link", "set", "eth0", "down"});
  {
    LockGuard guest(gDCMutex);
    DeleteMedia(1, gbNeedPlayed);
  }
  EXPECT_EQ(Names(), "first;");
  SwitchOn();
  EXPECT_TRUE(Eventually([] { return Names() == "first;third;"; })) << Names();

  STBSendInfo(15, 1);
  EXPECT_TRUE(Eventually([] { return info.YinDiao == 1; }));
}

TEST(TwoBoxes, AGuestAtTheClientBoxChangesTheRoomsQueue) {
  StandInVenue venue;
  ASSERT_TRUE(venue.IsReady());
  std::ofstream("/etc/network") << Settings(kMainAddress);
  RunningBox box;
  ASSERT_EQ(box.connected, 0);
  ASSERT_EQ(gBoxType, kMainBox);
  KRSetInBroadcast(1);  // no song starts: all of them wait
  KRSetBroadcastStatus(1);
  ASSERT_EQ(AppendMedia(-1, Song(1, "first")), 1);

  const std::string settings = "/dev/shm/client_box";
  std::ofstream(settings) << Settings(kClientAddress) << "MAINBOX=" << kMainAddress << "\n";
  {
    OtherBox client(settings, "TwoBoxes.DISABLED_ClientBox");
    EXPECT_EQ(client.Result(120'000), 0);
  }
  EXPECT_EQ(Names(), "first;third;");
  EXPECT_EQ(info.YinDiao, 1);
  info.YinDiao = 0;
  KRSetInBroadcast(0);
  KRSetBroadcastStatus(0);
  std::filesystem::remove(settings);
}

}  // namespace
}  // namespace ktv::tests
