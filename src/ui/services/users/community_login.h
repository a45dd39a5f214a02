// Guests tell who of the recording community they are.
#pragma once

namespace ktv {

// What goes on afterwards: the page's HandleLBtnUp gets kFlowerChosen once somebody has been chosen.
constexpr int kFlowerCommand = 3, kFlowerChosen = 6;

// Offers those who are logged in on this box, or the login. Sets gnKUserCommandType
// (ui/window/message_box.h).
void OpenCommunityLogin(int command);

}  // namespace ktv
