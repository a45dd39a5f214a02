// A text for the guests, in a box on the panel.
#pragma once

#include <string_view>

namespace ktv {

// From any thread. `kind` is one of the panel's (ui/window/pop_ups/message_box.h), 0 a failure.
int MessageBoxWndProcHint(std::string_view text, int kind = 0);

}  // namespace ktv
