// Texts for the guest in a box: over the page, or over the open pop-up.
#pragma once

#include <cstdint>
#include <string_view>

#include "device/box.h"
#include "ktv/guest_message.h"

namespace ktv {

struct WindowRecord;

enum MessageKind : int { kFailure = 0, kSuccess = 1, kNotice = 2, kPrompt = 3, kTitled = 4 };

// GBK text of up to 255 bytes; tabs begin new lines. The box closes by its button or a tap outside it. While
// something moves, or a guest pays, the text is dropped.
void KRMessageBox(std::string_view text, int kind);
void KRSecondaryMessageBox(std::string_view text, int kind);  // leaves the open pop-up below it

constexpr char kAppCodeText[] = "QRCODE:";  // a secondary box shows the code of the venue's phone application

// ---- The record

constexpr uint32_t kUploadConfirmed = 0x0FFFFFFF;  // command to the page
extern SharedInt gnKSongDataIndex;                 // which of the page's recordings
extern SharedInt gnKUserCommandType;               // what goes on after the community login, 0 nothing

void MsgBoxTopMenuCreate(WindowRecord& box);
int MsgBoxTopMenuDrawWindow(WindowRecord& box, int kind);
int MsgBoxTopMenuHandleLBtnUp(WindowRecord& box, uint32_t command);

}  // namespace ktv
