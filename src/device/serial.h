// Opening and setting up a serial line. Call set_Parity first, set_speed after it.
#pragma once

#include <termios.h>

namespace ktv {

int OpenDev(const char* device);   // non-blocking; the descriptor or -1
void set_speed(int fd, int rate);  // a rate that the line does not know changes nothing
int set_Parity(int fd, int dataBits, int stopBits, int parity);  // parity: one of N E O S; 1 or 0

// A line with 8N1 that carries any byte as it is: neither ends of lines nor flow control are seen in them.
int OpenBinaryLine(const char* device, int rate);

// Raw mode with that frame, written into the line's attributes; the caller applies them. Null, or what is
// wrong.
const char* SetSerialFrame(termios& line, int dataBits, int stopBits, int parity);

}  // namespace ktv
