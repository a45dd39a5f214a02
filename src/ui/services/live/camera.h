// The room's camera or HDMI input on the TV, and its sharing as a live stream. On the message thread, unless
// a line says otherwise. The state is gnCameraStatus and the show type (ktv/live_camera.h).
#pragma once

namespace ktv {

bool OpenLiveBroadcastCamera(bool fromEngine);  // false: refused or failed, and the guest has been told
bool CloseLiveBroadcastCamera();                // false: it is still shared, and still on
// From any thread. 0: makes way for a phone's video, with the result of closing. 1: it comes back as it was,
// on the message thread.
bool SwitchLiveBroadcastCamera(int on);
void ForgetSuspendedCamera();

void ChooseShowType(int showType);

// The stream's server is called in the background; the page and, if `tells`, the guest hear how that ends.
void StartShareLiveBroadcastCamera(bool tells);
bool StopSharing();  // false: the encoder goes on
bool IsSharing();

}  // namespace ktv
