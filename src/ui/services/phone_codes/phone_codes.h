// Codes for the guests' phones: the phone page, the applications to download, an activity to share, and the
// red packets with who leads in them.
#pragma once

#include <cstdint>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kSoftwareDownloadMenu = 34;
constexpr uint32_t kRelatedSharePopUp = 0x0f120001;
constexpr uint32_t kSoftwareDownloadPopUp = 0x0f120002;

struct WindowRecord;

void PhoneViewCreate(WindowRecord& view);  // llUserData: the command of the application that it begins with
void ShowNewRoomCodes();                   // on the page that is open, if it has them; message thread

void TopMenuSoftwareDownloadCreate(WindowRecord& menu);
void TopMenuRelateShardCreate(WindowRecord& menu);  // of activity gnActivityID
void PhoneAppendMediaTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
