// The betting page, as its games, its pop-ups and the room commands see it. Message thread.
#pragma once

#include <memory>
#include <string_view>

#include "ui/services/lottery/game.h"

namespace ktv::lottery {

void OpenPage(WindowRecord& view, std::unique_ptr<Game> game);  // in Create

inline int gISClickSwitch = 0;  // the switch's pop-up is open

// Why the bets can't be ordered now for the issue that they carry; null: they can.
const char* WhatForbidsOrder();

int OpenGameCode();  // 0: no betting page is the current one
void TakePushedIssue(const Issue& issue);

}  // namespace ktv::lottery
