// A partner's venue management, which some venues use beside their own.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"

namespace ktv {

void SetTovelServer(std::string_view setting);                            // "ADDRESS" or "ADDRESS:PORT"
int GetTovelServer(std::string* address = nullptr, int* port = nullptr);  // 1 when one is configured

// ---- Questions to the partner's server. Each takes a connection of its own and at most ten seconds.

struct TovelAnswer {
  // 1 done; 0 no answer; -1 refused. Tastes (106): how many. An order's state (203, 205): 1 paid, -1 not yet,
  // else the server's own number.
  int result = 0;
  std::vector<std::string> fields;  // GBK: the status, the server's message, the data

  const std::string& text(size_t field) const;         // a missing field is empty
  std::string text(size_t field, size_t width) const;  // what a record's field of that size holds of it
  int number(size_t field) const;
};
TovelAnswer GetDataBaseForTovel(int operation, const std::vector<std::string>& fields);
std::string TovelFrame(int operation, const std::vector<std::string>& fields);  // as it is sent

struct TovelService {
  std::string code, name, secondLine;
  bool asksQuantity;
};
std::vector<TovelService> TovelServices();  // what guests can have brought; empty: nothing, or no answer
// Calls for a service and returns what the server says to the guest. Count 0: it asks for none.
std::string SelectTovelService(const std::string& code, int count);

// The partner's room in which this box stands, GBK. Empty: not known yet.
std::string GetTovelRoomNo();
std::string GetTovelRoomState();  // in words
// ---- Staff, who order drinks for the guests

struct TovelStaffInfo {
  std::string number, name;
  std::array<int32_t, 16> rights{};  // not 0: granted
  std::array<float, 16> amounts{};
  std::string complaintText;

  bool MayOrder() const { return rights[1] != 0; }
  bool MayGive() const { return rights[5] != 0; }
};
extern std::unique_ptr<TovelStaffInfo> gpTovelStaff;  // who is at work on this box, null: nobody
// Kind 0: by number and password; 1: by card, without a password. Null: not found.
std::unique_ptr<TovelStaffInfo> GetTovelStaff(int kind, const std::string& number,
                                              const std::string& password);
void SetTovelCardIdNo(const std::string& card, int notify);  // 1: WM_TOVELCARDID tells the windows
std::string GetTovelCardIdNo();          // the card swiped last, empty: none within 20 seconds
int GetTovelCheckType();                 // 1: staff swipe a card, else they log in
int GetTovelPointCheckType();            // 0: guests order without staff
int isSurportDrink();                    // 0: the partner offers no drinks
void ClearTovelRecipeTypeNo();           // the chosen kind of drinks
extern SharedInt gnTovelLastButtonID;    // command that waits for a card
extern SharedInt gnTovelDrinkEnterLeft;  // 1: of the bar at the top

}  // namespace ktv
