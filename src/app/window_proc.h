// The one window procedure: everything that happens arrives here as a message, on the message thread.
//
// A module handles a message by putting its function into the row of the code in window_proc.cpp.
#pragma once

#include <cstdint>

namespace ktv {

int WndProc(void* hwnd, int code, intptr_t wParam, intptr_t lParam);

// Has a message handled at once, on the caller's thread. Takes gDCMutex: never from a handler.
int SendMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);

// The message code of a room command's number; 0 for a number that is none.
int RoomCommandMessage(int number);
constexpr intptr_t kSentToMainBox = 2;  // lParam of those that phones and client boxes have sent

// Of guests, that still wait: all, or those for songs and films. Message thread.
void ForgetRoomCommands();
void ForgetOrders();

// Whether a main box takes it as the room is now.
bool TakesRoomCommand(int number);

}  // namespace ktv
