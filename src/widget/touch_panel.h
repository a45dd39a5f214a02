// The serial touch panel: its controller, the four-point calibration and the way from raw to screen
// positions.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

// ---- Controller

enum TouchPanelModel : int { kOneTouch = 1, kUsbPanel = 2, kGenTouch = 3, kEloTouch = 4, kMeTouch = 5 };

int TPOpen(int model, int readOnly);  // the descriptor; -1 no device, -2 open already, -3 unknown model
void TPClose();
bool TPIsOpen();
int TPRead(int* state, int* x, int* y);  // never waits; 1 with a whole report
int TPDiscardInput();                    // drops up to 512 waiting bytes; how many there were

int TOUCHKIT_Open(const char* path);
int SendAndWait(int fd, uint8_t* command, const uint8_t** data, int* length);  // 0, or a negative code
int LoopBackOK(int fd);
int ReadFunc(int fd, void* buffer, int size);
void MilliSecDelay(int milliseconds);

// ---- Calibration: 64 words, kept in /etc/touchpanel.rom as the controller keeps them

constexpr int kCalibrationWords = 64;

void TPSetRange(int minX, int minY, int maxX, int maxY);
inline void TPSetMapping(const int*) {}  // a mapping comes from the file or the calibration screen only
void TPCorrect(int rawX, int rawY, int* x, int* y);
int TPPrepareMapping(void* unused);  // the calibration screen; 1 when a new calibration was saved

void CorrectPoint(const int* mapping, int* x, int* y);  // P0 to P3, x and y each
struct Correction25 {
  int mapping[8];        // kept, not used
  uint8_t x[25], y[25];  // by column * 5 + row
};
void Calibration25Pt(const Correction25* record, int* x, int* y);
// Its two halves, for one axis: the corrections at the corners of a cell of the grid, and what they make,
// between them, of a value that lies there (offsets 0 to 1,024).
struct CellCorrections {
  int lowerLeft, upperLeft, lowerRight, upperRight;
};
CellCorrections Update25PtCoefficient(const uint8_t* corrections, int column, int row);
void Update25PtCorrectData(const CellCorrections& cell, int16_t right, int16_t up, int* value);
void FixEEPROM(uint16_t* image);
int CheckEEPROM(const uint16_t* image);  // 0 when the checksum holds
int LoadEEPROM(const char* path, uint16_t* image);
int SaveEEPROM(const char* path, const uint16_t* image);
void LoadMappingFromEeprom(const uint16_t* image);
void LoadDefaultMapping();
int timelen(int64_t startSeconds, int64_t startMicroseconds, int64_t endSeconds,
            int64_t endMicroseconds);  // whole seconds, rounded

// ---- For a fitter: the same 64 words in the controller, its line, smoothing. 0 is success.

int _ReadEEPROM(int fd, int address, uint16_t* word);
int ReadEEPROM(int fd, uint16_t* image);
int _WriteEEPROM(int fd, const uint16_t* image, int first, int last);
int CachedReadEEPROM(const char* path, int fd,
                     uint16_t* image);  // the file's, unless the controller's differ
void CopyEEPROM(uint16_t* to, const uint16_t* from);
void Dev_SaveState(int fd);
void Dev_RestoreState(int fd);
int Dev_SetBaud(int fd, int rate);

struct Smoothing {
  int weights[4];   // of the oldest to the newest sample
  int most, least;  // the newest one's weight grows in jumps and shrinks at rest
  int jump;
  int enabled;
};
void OnZTransfer(int* x, int* y, int touching, const Smoothing* smoothing);

// ---- Serial devices that come and go

extern std::atomic<int> serialnew_fd;      // /dev/ttyACM0, -1 while it is not open
extern std::atomic<int> serialnew_two_fd;  // /dev/ttyACM1
int SoNixFdAccess(int fd);                 // 0 when the device behind this descriptor has gone

}  // namespace ktv
