// The community's login has no skin at the venue: it is drawn here.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv::users {

constexpr int kLoginWidth = 680, kLoginHeight = 412, kCardsAPage = 4;

// A button's id is kCommunityLoginPopUp with its class in bits 12 to 15 and its number, from 1, in the
// lowest.
enum LoginClass : uint32_t {
  kLoginTab = 0x0,
  kUserCard = 0x1,
  kOfSignIn = 0x2,
  kOfRegistration = 0x3,
  kCloseLogin = 0x4,
  kClearField = 0x5,
  kLogOutCard = 0x6,
  kTurnCards = 0xF
};
constexpr uint32_t ClassOf(uint32_t command) { return command >> 12 & 0xF; }
constexpr int NumberOf(uint32_t command) { return int(command & 0xF); }
constexpr int kAppCodeNumber = 3, kSignInNumber = 4, kRegisterNumber = 5;

// Where the fields of a form stand in the pop-up.
struct FormPlaces {
  int fields, pitch;
  KRPoint box, text, clear;  // of the first one
};
constexpr FormPlaces kSignInPlaces = {2, 71, {282, 92}, {290, 101}, {641, 92}};
constexpr FormPlaces kRegistrationPlaces = {4, 60, {185, 89}, {200, 98}, {545, 90}};

constexpr int kPhotoSide = 120, kBadgeSide = 36;
constexpr KRPoint PhotoPlace(int card) { return {40 + 160 * card, 120}; }
constexpr KRPoint BadgePlace(int card) { return {124 + 160 * card, 115}; }

void MakeLoginSkin(WindowRecord& menu);  // its buttons
// Its background with the boxes of its form, if it has one; that of `focus` stands out.
void KSongLoginBgRecreate(HDC to, const FormPlaces* form, int focus);
void DrawCross(HDC to, int x, int y, uint32_t colour);  // kBadgeSide square: logs out, or clears a field

}  // namespace ktv::users
