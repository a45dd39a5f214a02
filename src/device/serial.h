// Opening and setting up a serial line. Call set_Parity first, set_speed after it.
#pragma once

namespace ktv {

int OpenDev(const char* device);                  // non-blocking; the descriptor or -1
void set_speed(int fd, int rate);                 // a rate that the line does not know changes nothing
int set_Parity(int fd, int dataBits, int stopBits, int parity);  // parity: one of N E O S; 1 or 0

// What the two above and the button panel's line have in common.
struct SerialFrame {
  int dataBits, stopBits, parity;
  int timeOut;  // tenths of a second that a blocking read waits
};
int SetSerialFrame(int fd, const SerialFrame& frame);  // 1 or 0

}  // namespace ktv
