// Codes for the guests' phones: the phone page, the applications to download, an activity to share, and the
// red packets with who leads in them.
#pragma once

namespace ktv {

struct WindowRecord;

void PhoneViewCreate(WindowRecord& view);  // llUserData: the command of the application that it begins with
void ShowNewRoomCodes();                   // on the phone page, when it is open; message thread

void TopMenuSoftwareDownloadCreate(WindowRecord& menu);
void TopMenuRelateShardCreate(WindowRecord& menu);  // of activity gnActivityID
void PhoneAppendMediaTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
