// Texts for the guest in a box: over the page, or over the open pop-up.
#pragma once

#include <string_view>

namespace ktv {

struct WindowRecord;

enum MessageKind : int { kFailure = 0, kSuccess = 1, kNotice = 2, kPrompt = 3, kTitled = 4 };

// GBK text; tabs begin new lines. The box closes by its button or a tap outside it.
void KRMessageBox(std::string_view text, int kind);
void KRSecondaryMessageBox(std::string_view text, int kind);
int MessageBoxWndProcHint(std::string_view text, int kind);  // from any thread

void MsgBoxTopMenuCreate(WindowRecord& box);

}  // namespace ktv
