// The way through the drinks pages and back, and what one page asks of another.
#pragma once

#include <string>
#include <string_view>

#include "ui/services/drinks/cart.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/window.h"

namespace ktv {

// ---- Levels

struct DrinkBackInfo {
  int nViewIndex = 0;
  int lCurData = 0;  // its page, when it was left for a deeper one
  char szNavigation[64] = {};
  std::string caption = {};  // the top bar's, at the same time
  std::string letters = {};  // by which its goods were found
};
DrinkBackInfo& CurrentLevel();
size_t LevelsAbove();
const char* PathAbove();                      // the text of the level before it
std::string PathWith(std::string_view name);  // the current level's text, and this one step further

// In Initialize: the page takes the current level, and comes back where it was left.
void EnterLevel(WindowRecord& view);
void EnterFirstLevel(WindowRecord& view);
void SetPath(WindowRecord& view, std::string_view path);  // the page's line, and the navigation bar's

void GoDeeper(int view, std::string_view path = {}, Opening how = {});
void GoBack(WindowRecord& view, int = 0);
bool BeganAtChannels();  // there is no main page to go back to

// ---- The login

void LogIn(const StaffId& staff, int rights);
void LogOut();
void EndPresents();  // and the service of another room

// ---- Between the pages

extern int gnRecipeChannelsID, gnRecipeTypeID;
extern DrinkChoice gSelectTaoCanOrPeisongTmpList;

void OrderRecipe(const DrinkRecipe& recipe);  // asks how many, and goes on from there
void ChangeCartLine(size_t position);
bool TakeQuantity(int quantity);  // into the choice. False: a present that may not be given; that is told
void OpenDetails();               // of the choice: a set meal or a delivery
void FinishChoice();              // into the cart, or to the other room
void SubmitCart(const StaffId& by);
void PayForCart(int popUp, uint32_t variant);

void OpenDiscount(const std::string& room);
enum DiscountKind : int { kRoomDiscount, kDrinksDiscount };
bool ChangeDiscount(DiscountKind kind, int percent);  // in the open pop-up. False: beyond the staff's rights

// Behind a key that needs a right: at once for whoever is logged in and has it, else after a login.
void RunAsStaff(uint32_t purpose);
bool HasRightFor(uint32_t purpose);  // whoever is logged in; he is told when he has not

}  // namespace ktv
