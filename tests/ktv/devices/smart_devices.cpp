// The effects box on its serial line, and what the smart-device service keeps for such boxes.
#include "ktv/devices/smart_devices.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/effects_box.h"
#include "ktv/room_slots.h"
#include "ktv/venue.h"
#include "support/serial_line.h"
#include "widget/input.h"

namespace ktv {
namespace {

using namespace tests;
using std::string_literals::operator""s;

// Reads in binary, so that the bytes stay as they are; a file that is missing gives an empty text.
std::string Whole(const char* path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

// Only a view: the text must outlive it. A temporary in a call's arguments lasts until that call
// is over.
std::span<const uint8_t> Bytes(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// The record's bytes as they lie in memory, which is how the service sends it. It suits plain
// records without pointers only.
template <typename Record>
std::string Raw(const Record& record) {
  return std::string(reinterpret_cast<const char*>(&record), sizeof record);
}

SmartDeviceInfo Device(const char* name, const char* model) {
  SmartDeviceInfo device = {};
  strcpy(device.name, name);
  strcpy(device.model, model);
  return device;
}

class SmartDevices : public testing::Test {
 protected:
  SmartDevices() {
    gTransfersvrip.Set("127.0.0.6");
    strcpy(gDBSvrip, "127.0.0.6");
    strcpy(m_szMyIP, "10.10.1.20");
  }
  ~SmartDevices() override {
    // The list of devices belongs to the whole program, so what a test leaves there would count in
    // the next one.
    for (const SmartDeviceInfo& device : LocalDevices()) RemoveSmartDevice(device.name, device.model);
    gRoomSlots.effectsBoxGone = nullptr;
  }
  // Hands out the requests heard so far and forgets them, so that each check sees only what came
  // after the last one.
  std::string Asked() {
    std::lock_guard held(lock_);
    return std::exchange(asked_, "");
  }
  void Reply(std::string text) {
    std::lock_guard held(lock_);
    reply_ = std::move(text);
  }

  std::string reply_ = Number(0);  // of the service
  std::mutex lock_;
  std::string asked_;

  // Declared last, since its thread uses the lock, the reply and the log above: it is made after
  // them and goes before them. It is still there while the destructor's body removes the devices.
  TcpPeer service_{[this](Connection& client) {
                     const std::string request = client.ReadUntil("\r\n\r\n");
                     std::lock_guard held(lock_);
                     asked_ += request;
                     client.Write(reply_);
                   },
                   11208, "127.0.0.6"};
};

TEST_F(SmartDevices, AnEffectsBoxIsListedWithItsParametersWhileItIsPluggedIn) {
  static std::atomic<int> left;
  left = 0;
  // The hook is a plain function pointer, so the lambda can capture nothing and the counter has to
  // be static.
  gRoomSlots.effectsBoxGone = [] { ++left; };
  Reply(Number(1) + Raw(Device(kEffectsBox, kEffectsBoxModel)));
  EffectsBoxPeer box;
  Worker port;
  // The control loop keeps its thread until the box is unplugged, so it runs beside the test.
  port.Start("port", [&](Worker& self) { KRSonixControl(box.line.Descriptor(), box.line.Path(), self); });
  ASSERT_TRUE(Eventually([] { return LocalDevices().size() == 1; }));
  EXPECT_EQ(Asked(), "INTEL_GETDEVICEINFO IP:10.10.1.20 INTELNAME:声匣 INTELMODEL:KL-H1\r\n\r\n");
  EXPECT_EQ(gIsSonixOnline, 1);

  const std::string file = Whole(kEffectsBoxFile);
  // A head of 96 bytes and 360 records of 11 bytes: 96 + 3960 = 4056.
  ASSERT_EQ(file.size(), 4056u);
  EXPECT_EQ(file.substr(0, 16),
            "\xD5\x05\x02"
            "ABC\x01\0\0\0\0\0\0\0\0\0"s);
  // Records count from 1: the first begins at byte 96 and the last at 96 + 11 * 359 = 4045.
  auto record = [&](int n) { return file.substr(size_t(96 + 11 * (n - 1)), 11); };
  EXPECT_EQ(record(1), "\x09\0*W\xB2\0\0\x01\0\0\x01"s);
  EXPECT_EQ(record(234), "\x09\0*W\xB2\x22\0\x01\x22\0\x01"s);
  EXPECT_EQ(record(317), record(234));
  EXPECT_EQ(record(359), "\x09\0*W\xB2\0\x01\x67\0\x01\x67"s);
  EXPECT_EQ(record(360), "\x09\0*W\xB2\x80\0\0\0\0\0"s);

  // Throws away what the box was sent during its dump, so that the comparison below begins with
  // the mode.
  box.Received();
  const std::string mode = "\xD5\x07\x01\0\0\0\xDD"s;
  EXPECT_EQ(SetSoNixMode(Bytes(mode)), 0);
  // Two records and the beginning of a third one
  std::vector<int> percents;
  const std::string scheme = file.substr(0, 96) + record(1) + record(359) + record(2).substr(0, 6);
  EXPECT_EQ(SmartDeviceWriteConfig(LocalDevices()[0], Bytes(scheme), [&](int n) { percents.push_back(n); }),
            0);
  // Progress is told once for each whole record; the six bytes of the third are neither counted
  // nor sent.
  EXPECT_EQ(percents, (std::vector<int>{85, 94}));
  std::string received;
  // Seven bytes of the mode and twice nine: a record goes over the line without its first two
  // bytes.
  EXPECT_TRUE(Eventually([&] { return (received += box.Received()).size() >= 25; }));
  EXPECT_EQ(received, mode + record(1).substr(2) + record(359).substr(2));

  // Once the plug is out both ways of sending must fail, the hook is called once and the device
  // leaves the list. The file with its parameters stays.
  box.line.Unplug();
  EXPECT_EQ(SetSoNixMode(Bytes(mode)), -1);
  EXPECT_EQ(SoNixWriteConfig(Bytes(scheme)), -1);
  EXPECT_TRUE(Eventually([] { return left == 1; }));
  EXPECT_EQ(gIsSonixOnline, 0);
  EXPECT_TRUE(LocalDevices().empty());
  EXPECT_EQ(Whole(kEffectsBoxFile), file);
  port.Stop();
  EXPECT_EQ(box.Received(), "");
  // Another test reads this file as the room's own scheme, so it must not stay behind.
  std::filesystem::remove(kEffectsBoxFile);
}

TEST_F(SmartDevices, ARoomHasUpToFour) {
  // The same name may stand in the list twice, and both count towards the four.
  const char* names[] = {"a", "b", "b", "c"};
  for (const char* name : names) {
    Reply(Number(1) + Raw(Device(name, "1")));
    EXPECT_EQ(AddSmartDevice(name, "1"), 0);
  }
  // A full list gives -1. Further down, with a place free again, a device that the service does
  // not know gives -2.
  EXPECT_EQ(AddSmartDevice("d", "1"), -1);
  // Name and model must both fit, so this removes nothing.
  RemoveSmartDevice("b", "2");
  RemoveSmartDevice("b", "1");  // the other one is still plugged in
  ASSERT_EQ(LocalDevices().size(), 3u);
  EXPECT_STREQ(LocalDevices()[1].name, "b");
  Reply(Number(0));
  EXPECT_EQ(AddSmartDevice("unknown", "1"), -2);
}

TEST_F(SmartDevices, ListsHoldWhatThePagesHaveRoomFor) {
  const SmartDeviceInfo box = Device(kEffectsBox, kEffectsBoxModel);
  // The service sends two records more than a page has room for, and the surplus is dropped.
  std::string schemes = Number(12);
  for (int n = 0; n < 12; ++n) schemes += Raw(LocalSchemeInfo());
  Reply(schemes);
  EXPECT_EQ(GetLocalSchemeInfo(box).size(), 10u);
  Reply(Number(0));
  // The line ends in the city's name would end the request and begin a second one. They are taken
  // out, as the log below shows.
  EXPECT_TRUE(GetSchemeInfo(box, "演示市\r\n\r\nINTEL_DELROOMPLANINFO").empty());
  // Without a record from the service, six replacements are assumed.
  EXPECT_EQ(GetRoomInfo(box).replacements, 6);
  EXPECT_EQ(Asked(),
            "INTEL_GETROOMPLANLIST IP:10.10.1.20 INTELNAME:声匣 INTELMODEL:KL-H1\r\n\r\n"
            "INTEL_GETDEVICEPUBLICPLAN IP:10.10.1.20 INTELNAME:声匣 INTELMODEL:KL-H1 "
            "CITY:演示市INTEL_DELROOMPLANINFO ROOMMODEL:\r\n\r\n"
            "INTEL_GETROOMDEBUGINFO IP:10.10.1.20 INTELNAME:声匣 INTELMODEL:KL-H1 \r\n\r\n");
}

TEST_F(SmartDevices, SchemesComeFromWebServersOnly) {
  HttpPeer web([](const HttpRequest&) { return HttpReplyText("scheme"); });
  const std::string url = web.Url("/a.conf");
  // An address comes as its length in four bytes and then its text.
  Reply(Number(int32_t(url.size())) + url);
  const auto file = SmartDeviceDownloadConfig(7, SchemeKind::kRoom);
  ASSERT_TRUE(file);
  EXPECT_EQ(std::string(file->begin(), file->end()), "scheme");
  EXPECT_EQ(Asked(), "INTEL_GETFILEURL id:7 type:2\r\n\r\n");
  // A path that is not a web address is refused, although its length is right.
  Reply(Number(12) + "/etc/network");
  EXPECT_FALSE(SmartDeviceDownloadConfig(7, SchemeKind::kRoom));
}

TEST_F(SmartDevices, AFileIsRegisteredOnceTheServerHasItWhole) {
  std::string received;
  std::atomic<bool> refuses = false;
  TcpPeer server(
      [&](Connection& client) {
        // Hangs up without reading, as a server that goes away in the middle of an upload.
        if (refuses) return;
        std::string all = client.Read(1 << 20);
        std::lock_guard held(lock_);
        received = std::move(all);
      },
      33370, "127.0.0.6");
  // Too long for two blocks of 512 bytes: it goes out as 512, 512 and 276, each with its length
  // before it, and a length of 0 ends the file.
  std::string file(1300, 'x');
  EXPECT_TRUE(SmartDeviceUploadConfig(0, "digest.conf", Bytes(file)));
  std::string name = "digest.conf";
  // On the line the name takes up 64 bytes, the rest of them zero.
  name.resize(64);
  EXPECT_TRUE(Eventually([&] {
    std::lock_guard held(lock_);
    return !received.empty();
  }));
  EXPECT_EQ(received, Number(2) + name + Number(512) + file.substr(0, 512) + Number(512) +
                          file.substr(0, 512) + Number(276) + file.substr(0, 276) + Number(0));
  EXPECT_EQ(Asked(),
            "INTEL_SAVEROOMPLANINFO IP:10.10.1.20 INTELNAME:声匣 INTELMODEL:KL-H1 "
            "FILE:SmartDeviceConfig/10.10.1.20/digest.conf PLANID:0\r\n\r\n");
  refuses = true;
  // Eight megabytes are more than the socket's buffers should swallow, so the upload has to notice
  // that nobody reads. A file that did not arrive must not be registered.
  EXPECT_FALSE(SmartDeviceUploadConfig(0, "digest.conf", Bytes(std::string(8 << 20, 'x'))));
  EXPECT_EQ(Asked(), "");
}

TEST_F(SmartDevices, AModeDoesNotWaitForTheEndOfADump) {
  EffectsBoxPeer box;
  Worker port;
  port.Start("port", [&](Worker& self) { KRSonixControl(box.line.Descriptor(), box.line.Path(), self); });
  // The dump has to be under way before a mode is sent into it.
  ASSERT_TRUE(Eventually([&] { return !box.Received().empty(); }));
  for (int n = 0; n < 5; ++n) {
    const int before = box.Reads();
    EXPECT_EQ(SetSoNixMode(Bytes("\xD5\x07\x01\0\0\0\xDD"s)), 0);
    // A whole dump covers 360 records, so fewer than ten further reads show that the mode went in
    // between them.
    EXPECT_LT(box.Reads() - before, 10);
    // Lets the dump move on, so that the next mode meets it elsewhere. The result is not checked,
    // because the dump may be over by then.
    Eventually([&] { return box.Reads() > before + 3; });
  }
  box.line.Unplug();
  port.Stop();
}

// The message thread sends lights: it must not stay with a line that takes nothing any more.
TEST(RoomLine, HoldsNobodyWhenItHasHungUp) {
  // A pair of pseudo-terminals stands for the line: the program gets one end, and closing the
  // other is the hang-up.
  const int device = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
  grantpt(device);
  unlockpt(device);
  const int line = serial_fd = OpenBinaryLine(ptsname(device), 4800);
  close(device);
  std::atomic<bool> isBack = false;
  // In a thread of its own, so that the test can limit how long the call may take.
  std::thread sender([&] {
    set_leds(34);
    isBack = true;
  });
  ASSERT_TRUE(Eventually([&] { return isBack.load(); }));
  sender.join();
  // Forgotten before it is closed, so that nobody writes to a number which the system may hand out
  // again.
  serial_fd = -1;
  close(line);
}

TEST(SchemeOfTheRoom, IsUploadedUnlessTheServiceHasIt) {
  // The first 96 bytes are the head, which does not count when two schemes are compared.
  const std::string own = std::string(96, 'h') + "parameters";
  struct Case {
    const char* name;
    int schemes;         // below 0: no answer
    std::string latest;  // empty: can't be had
    bool uploads;
  };
  const Case cases[] = {{"no scheme", 0, "", true},
                        {"no answer", -1, "", false},
                        {"the same but for its head", 1, std::string(96, 'x') + "parameters", false},
                        {"changed", 1, std::string(96, 'h') + "parameterz", true},
                        {"failed download", 1, "", false}};
  gTransfersvrip.Set("127.0.0.6");
  strcpy(gDBSvrip, "127.0.0.6");
  std::ofstream(kEffectsBoxFile, std::ios::binary) << own;
  for (const Case& c : cases) {
    std::atomic<bool> hasFile = false, isRegistered = false;
    // An empty text stands for a download that fails, with a scheme in the list but no file behind
    // it.
    HttpPeer web(
        [&](const HttpRequest&) { return c.latest.empty() ? HttpNotFound() : HttpReplyText(c.latest); });
    TcpPeer receiver(
        [&](Connection& client) { hasFile = client.Read(1 << 20).find(own) != std::string::npos; }, 33370,
        "127.0.0.6");
    TcpPeer service(
        [&](Connection& client) {
          const std::string request = client.ReadUntil("\r\n\r\n"), url = web.Url("/latest.conf");
          if (request.starts_with("INTEL_SAVEROOMPLANINFO")) isRegistered = true;
          // The web address goes to whoever asks for a file. A list is empty for 0 schemes and
          // holds one record for 1; below 0 nothing is written and the connection just ends.
          // Registering gets a 0.
          if (request.starts_with("INTEL_GETFILEURL"))
            client.Write(Number(int(url.size())) + url);
          else if (!request.starts_with("INTEL_GETROOMPLANLIST") || c.schemes == 0)
            client.Write(Number(0));
          else if (c.schemes > 0)
            client.Write(Number(1) + Raw(LocalSchemeInfo{}));
        },
        11208, "127.0.0.6");
    // The scheme is uploaded only if the service has none or has a different one. When the list or
    // the file cannot be had, nothing is known about that, and nothing is sent.
    EXPECT_EQ(SynchroniseParameters(Device(kEffectsBox, kEffectsBoxModel)), c.uploads) << c.name;
    EXPECT_EQ(isRegistered, c.uploads) << c.name;
    // Without an upload the receiver must not even see a connection. With one, its thread may
    // still be reading, hence the wait.
    EXPECT_TRUE(c.uploads ? Eventually([&] { return hasFile.load(); }) : receiver.Connections() == 0)
        << c.name;
  }
  std::filesystem::remove(kEffectsBoxFile);
}

}  // namespace
}  // namespace ktv
