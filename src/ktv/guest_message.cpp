#include "ktv/guest_message.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "ktv/message_codes.h"
#include "widget/messages.h"

namespace ktv {

int MessageBoxWndProcHint(std::string_view text, int kind) {
  char* copy = strndup(text.data(), text.size());  // the message thread frees it
  const int posted = KM_SendNotifyMessage(nullptr, WM_DRAW_MESSAGEBOX, intptr_t(copy), kind);
  if (posted != 0) free(copy);
  return posted;
}

}  // namespace ktv
