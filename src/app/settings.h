// The settings of /etc/network, read once at the start.
#pragma once

namespace ktv {

void ReadFirstSettings();   // editions, debug log, songs, the TV's lines
void ReadDeviceSettings();  // microphones, room devices, the TV's margins
void ReadVolumeSettings();  // fixes gInitVol
void ReadCardSettings();    // cards, sound, the last ones
void ReadLoadingSettings(); // call waiter, fade-in, score server
void ReadRecordVolumes();   // main box
void ReadDragSetting();

// The second reader of the file: the line must begin with the key, blanks do not count. 1: `out` (n + 1 bytes) is
// filled. The third argument is not used.
int KRGetConfigInfo(const char* key, char* out, void* ignored, int n);
char* StrRemove(char* text, char byte);

int GetOwnIP();                  // the setting IP; 0: there is none
void GetRecordSvrIP(char* out);  // 18 bytes

}  // namespace ktv
