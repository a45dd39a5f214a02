// A partner's venue management, which some venues use beside their own.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "ktv/cloud/partner_replies.h"

namespace ktv {

void SetTovelServer(std::string_view setting);                            // "ADDRESS" or "ADDRESS:PORT"
int GetTovelServer(std::string* address = nullptr, int* port = nullptr);  // 1 when one is configured
void SetTovelControlServer(std::string_view setting);                     // its web server, alike
std::string TovelPhotoAddress(const std::string& photoNumber);            // of a member of staff

// ---- Questions to the partner's server. Each takes a connection of its own and at most ten seconds.

// The field that names this box's room. Until the partner has said which one that is, nothing with it is
// sent.
constexpr char kThisTovelRoom[] = "\x01";
TovelAnswer GetDataBaseForTovel(int operation, std::vector<std::string> fields);
std::string TovelFrame(int operation, const std::vector<std::string>& fields);  // as it is sent

struct TovelService {
  std::string code, name, secondLine;
  bool asksQuantity;
  static TovelService Read(TovelFields entry);
};
std::vector<TovelService> TovelServices();  // what guests can have brought; empty: nothing, or no answer
// Calls for a service and returns what the server says to the guest. Count 0: it asks for none.
std::string SelectTovelService(const std::string& code, int count);

// ---- The partner's room in which this box stands. Any thread.

struct TovelRoomInfo {
  std::string number;                                      // GBK. Empty: not bound
  int firstNumber = 0, secondNumber = 0, thirdNumber = 0;  // the partner's own, which requests send back
};
// Asked until the partner knows the box. From then on a thread follows the room's state, and tells when that
// has changed.
void BoundTovelRoom(void (*stateChanged)());
TovelRoomInfo GetTovelRoomInfo();
std::string GetTovelRoomNo();
std::string GetTovelRoomState();  // in words
TovelAnswer AskTovelRoomSerial();
inline std::string SerialIn(const TovelAnswer& answer) {
  return answer.done() ? answer.at().text(2, 32) : "";
}

// ---- Staff, who order drinks for the guests

struct TovelStaffInfo {
  std::string number, name;
  std::array<int32_t, 16> rights{};  // not 0: granted
  std::string complaintText;

  bool MayOrder() const { return rights[1] != 0; }
  bool MayGive() const { return rights[5] != 0; }
  static TovelStaffInfo Read(TovelFields reply);
};
extern std::unique_ptr<TovelStaffInfo> gpTovelStaff;  // who is at work on this box, null: nobody
inline std::string TovelStaffNumber() { return gpTovelStaff ? gpTovelStaff->number : ""; }

// Kind 0: by number and password; 1: by card, without a password.
TovelAnswer AskTovelStaff(int kind, const std::string& number, const std::string& password);
std::unique_ptr<TovelStaffInfo> GetTovelStaff(int kind, const std::string& number,
                                              const std::string& password);  // null: not found

// WM_TOVELCARDID tells the windows: wParam 1 a card has come, 0 it has gone.
void SetTovelCardIdNo(const std::string& card, int kind);  // kind 1: of the room's reader
std::string GetTovelCardIdNo();            // the card swiped last, empty: none within 20 seconds
unsigned TovelSwipes();                    // how many there have been
int GetTovelCheckType();                   // 1: staff swipe a card, else they log in
int GetTovelPointCheckType();              // 0: guests order without staff
inline int isSurportDrink() { return 1; }  // no setting takes the drinks away
void ClearTovelRecipeTypeNo();             // the chosen kind of drinks
void ForgetTovelGuests();                  // their carts, and the staff who served them
extern int gnTovelGongGuanPayType;         // how the hostesses withdraw their money, from 1; 0: not chosen
extern SharedInt gnTovelLastButtonID;      // command that waits for a card
extern SharedInt gnTovelDrinkEnterLeft;    // 1: of the bar at the top

}  // namespace ktv
