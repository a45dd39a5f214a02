/*
 * Runs the serial-line functions against a pseudo-terminal, so no real port is needed. The test
 * holds the master end and opens the other end by name with OpenDev. What it sets on the line is
 * then read back with tcgetattr and by passing bytes through. The second test leaves devices out
 * and looks only at the flags that SetSerialFrame puts into a termios.
 */
#include "device/serial.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

namespace ktv {
namespace {

TEST(Serial, SetsFrameAndSpeedOfALine) {
  int master = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_GE(master, 0);
  grantpt(master);
  unlockpt(master);
  int line = OpenDev(ptsname(master));
  ASSERT_GE(line, 0);

  EXPECT_EQ(set_Parity(line, 8, 1, 'N'), 1);
  set_speed(line, 9600);
  set_speed(line, 57600);  // none of its rates
  testing::internal::CaptureStderr();
  EXPECT_EQ(set_Parity(line, 9, 1, 'N'), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Unsupported data sizen");

  // The refused speed and the refused 9 data bits must leave the earlier settings in force, so
  // 9600 and CS8 are expected here.
  termios state;
  ASSERT_EQ(tcgetattr(line, &state), 0);
  EXPECT_EQ(cfgetospeed(&state), B9600);
  EXPECT_EQ(state.c_cflag & CSIZE, CS8);
  EXPECT_FALSE(state.c_lflag & (ICANON | ECHO));
  // VTIME counts tenths of a second, so 150 is 15 seconds.
  EXPECT_EQ(state.c_cc[VTIME], 150);
  char buffer[4];
  EXPECT_EQ(write(master, "a\x03\n", 3), 3);
  EXPECT_EQ(read(line, buffer, 4), 3);  // bytes that a terminal would act on come through
  close(line);
  close(master);
  EXPECT_EQ(OpenDev("/dev/no such line"), -1);
}

TEST(Serial, FramesByNumberAndLetter) {
  const struct {
    int dataBits, stopBits, parity;
    tcflag_t flags;
  } cases[] = {{8, 1, 'N', CS8},
               {7, 2, 'n', CS7 | CSTOPB},
               {7, 1, 'E', CS7 | PARENB},
               {8, 1, 'o', CS8 | PARENB | PARODD},
               {8, 2, 'S', CS8 | CSTOPB}};
  for (const auto& c : cases) {
    // Zeroed for each case, so that c_cflag can be compared whole and a stray flag would show.
    termios line{};
    EXPECT_FALSE(SetSerialFrame(line, c.dataBits, c.stopBits, c.parity));
    EXPECT_EQ(line.c_cflag, c.flags) << static_cast<char>(c.parity);
  }
  termios line{};
  EXPECT_TRUE(SetSerialFrame(line, 8, 3, 'N'));
  EXPECT_TRUE(SetSerialFrame(line, 8, 1, 'X'));
}

}  // namespace
}  // namespace ktv
