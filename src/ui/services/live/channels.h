// The venue's TV channels, numbered from 1: previewed on the second decoder, relayed to the TV on the main
// one. A client box asks its main box. On the message thread.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gSelItemForBrodcastPre;  // the guest's choice, which a relay outlives. 0: none

int PreviewedChannel();  // 0: none
int RelayedChannel();    // likewise

void PreviewChannel(int channel);  // of the one that is relayed, the preview only ends
void CloseChannelPreview();
void RelayPreviewedChannel();
void StopRelay();                     // the queue goes on, and the channel is previewed again
bool StepRelayVolume(bool isLouder);  // false: refused

}  // namespace ktv
