// Serial lines of the room's devices.
#include "device/serial.h"

#include <fcntl.h>
#include <termios.h>

#include <cstdio>

namespace ktv {
namespace {

constexpr struct {
  int rate;
  speed_t speed;
} kSpeeds[] = {{115200, B115200}, {38400, B38400}, {19200, B19200}, {9600, B9600},
               {4800, B4800},     {2400, B2400},   {1200, B1200},   {300, B300}};

}  // namespace

int OpenDev(const char* device) {
  return device ? open(device, O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC) : -1;
}

void set_speed(int fd, int rate) {
  termios line;
  if (tcgetattr(fd, &line) != 0) return;
  for (const auto& row : kSpeeds) {
    if (row.rate != rate) continue;
    tcflush(fd, TCIOFLUSH);
    cfsetispeed(&line, row.speed);
    cfsetospeed(&line, row.speed);
    if (tcsetattr(fd, TCSANOW, &line) == 0) tcflush(fd, TCIOFLUSH);
    return;
  }
}

const char* SetSerialFrame(termios& line, int dataBits, int stopBits, int parity) {
  line.c_lflag &= ~(ICANON | ECHO | ECHOE | ISIG);
  line.c_oflag &= ~OPOST;
  line.c_cflag &= ~CSIZE;
  switch (dataBits) {
    case 7:
      line.c_cflag |= CS7;
      break;
    case 8:
      line.c_cflag |= CS8;
      break;
    default:
      return "Unsupported data sizen";
  }
  switch (parity) {
    case 'N':
    case 'n':
      line.c_cflag &= ~PARENB;
      line.c_iflag &= ~INPCK;
      break;
    case 'O':
    case 'o':
      line.c_cflag |= PARENB | PARODD;
      line.c_iflag |= INPCK;
      break;
    case 'E':
    case 'e':
      line.c_cflag |= PARENB;
      line.c_cflag &= ~PARODD;
      line.c_iflag |= INPCK;
      break;
    case 'S':
    case 's':
      line.c_cflag &= ~(PARENB | CSTOPB);
      break;
    default:
      return "Unsupported parityn";
  }
  switch (stopBits) {
    case 1:
      line.c_cflag &= ~CSTOPB;
      break;
    case 2:
      line.c_cflag |= CSTOPB;
      break;
    default:
      return "Unsupported stop bitsn";
  }
  return nullptr;
}

int set_Parity(int fd, int dataBits, int stopBits, int parity) {
  termios line;
  if (tcgetattr(fd, &line) != 0) return 0;
  if (const char* fault = SetSerialFrame(line, dataBits, stopBits, parity)) {
    std::fputs(fault, stderr);
    return 0;
  }
  tcflush(fd, TCIFLUSH);
  line.c_cc[VTIME] = 150;
  line.c_cc[VMIN] = 0;
  return tcsetattr(fd, TCSANOW, &line) == 0;
}

int OpenBinaryLine(const char* device, int rate) {
  const int fd = OpenDev(device);
  termios line;
  if (fd < 0 || !set_Parity(fd, 8, 1, 'N') || tcgetattr(fd, &line) != 0) return fd;
  line.c_iflag &= ~(INLCR | IGNCR | ICRNL | IXON | IXOFF | ISTRIP);
  tcsetattr(fd, TCSANOW, &line);
  set_speed(fd, rate);
  return fd;
}

}  // namespace ktv
