// The settings of /etc/network, read once at the start.
#pragma once

namespace ktv {

void ReadFirstSettings();    // editions, debug log, songs, the TV's lines
void ReadDeviceSettings();   // microphones, room devices, the TV's margins
void ReadVolumeSettings();   // fixes gInitVol
void ReadCardSettings();     // cards, sound, the last ones
void ReadLoadingSettings();  // call waiter, fade-in, score server
void ReadRecordVolumes();    // main box
void ReadDragSetting();

char* StrRemove(char* text, char byte);

int GetOwnIP();                  // the setting IP; 0: there is none
void GetRecordSvrIP(char* out);  // 18 bytes

}  // namespace ktv
