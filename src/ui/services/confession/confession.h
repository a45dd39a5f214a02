// A guest's confession of love: the pages that invite to one, and the page that stands while its videos play.
#pragma once

#include <cstdint>
#include <memory>

#include "device/json.h"
#include "ktv/confession.h"
#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kConfessionCancelMenu = 59;
constexpr uint32_t MODULE_TOPMENU_CONFESSCANCELCONFIRM = 0x0f390000;

void ViewCourtshipConfessCreate(WindowRecord& view);  // dwTopID tells the page
void TopMenuConfessCancelConfirmCreate(WindowRecord& menu);

// What a phone has sent, with the times of the first video's names. Waits for the web server.
std::shared_ptr<ConfessRecord> ReadConfession(JsonValue message);

bool ShowsPlayingConfession();
// To the first page. However the playing page goes, its confession ends and the queue goes on.
void LeaveConfession();

}  // namespace ktv
