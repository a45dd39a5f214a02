// The singer page: a wall of cards with the venue's singers, a tab for each kind of them, and the keyboard
// that narrows the wall by first letters. A card leads to the singer's songs.
//
// Initialize takes mode 10 with the results of a handwriting search in pData and lDBTotal, data 1 to keep
// what is there. Draw(4) shows it as it was left.
#pragma once

#include <string>
#include <string_view>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

void ActorSelViewCreate(WindowRecord& view);
void InitActorHotSpot(
    WindowRecord& view);  // with the skin: the kinds of singers, buttons for them and the cards

bool SingersAreKept();  // the wall waits behind the songs of the singer that was chosen on it

// A name in the middle of a card: on one line, or on two when it has a blank or a second form.
void DrawActorName(std::string_view name, HDC to, int x, int y, int width, int height);
// The same, but broken at its first blank and not near its middle.
void DrawActorName_pre(std::string_view name, HDC to, int x, int y, int width, int height);
void ChangeStringQuanJiao2BanJiao(std::string& text);  // full-width letters, digits and :?.+_ become ASCII

}  // namespace ktv
