// The start of the box, in its fixed order, and the threads that run it.
#pragma once

#include "device/box.h"
#include "ktv/net/servers.h"

namespace ktv {

int RunBox();  // main's whole work; returns when the box has no address, or after StopBox()

void StopBox();  // any thread or signal; the box itself runs until it is switched off
bool BoxIsStopping();

void FillSlots();  // what lower modules ask of higher ones: all of it, before any thread runs

void MessageHInit();  // starts the message thread and the draw thread
void StopMessageThreads();

extern SharedInt gbIsRevCallBackMsg;  // 1: the start is done, commands are taken

extern SharedAddress gInternetsvrip;  // the community's database server
int ConnectServerS();                 // 0 ready, else why the venue could not be reached
int LoadingConfig();                  // 1 ready, 0 stopped
void AskServerStates();  // whether songs come from the cloud, and pictures from the service server
void AskForRoomState();  // client box: the main box tells its queue, volumes and what plays

int64_t Update_gdwTCount();  // the guest is there

}  // namespace ktv
