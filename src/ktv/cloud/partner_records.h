// The records in the replies of a partner's venue management. Texts are GBK. What the box has no use for is
// not read.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "ktv/cloud/partner_replies.h"

namespace ktv {

// ---- Drinks

struct TovelDrinkTypeInfo {
  std::string number, name;
  static TovelDrinkTypeInfo Read(TovelFields entry);
};

struct TovelRecipeInfo {
  std::string code, name;
  float price;
  std::string unit;
  bool isGiftOnly;
  std::string tasteGroup;  // empty: it has no tastes
  static TovelRecipeInfo Read(TovelFields entry);
};

// An item of a chosen drink, and a line of the cart. The numbered values are the partner's own: they only go
// back to it with the order.
struct TovelSelectDrinkNode {
  std::string code, name;
  float price = 0;
  std::string unit;
  int quantity = 0;
  std::string taste, shortText, itemText, groupText, parentCode, lineText, orderer;
  int deliveryFlag = 0, setMealMemberFlag = 0, giftMemberFlag = 0, fifthFlag = 0;
  int secondNumber = 0, thirdNumber = 0, fourthNumber = 0, fifthNumber = 0, sixthNumber = 0, eighthNumber = 0;
  float secondAmount = 0, thirdAmount = 0;
  bool isFlowers = false;

  bool IsMember() const {
    return setMealMemberFlag || giftMemberFlag;
  }  // of the nearest other line before it
  static TovelSelectDrinkNode Read(TovelFields entry);
};

struct TovelTaoCanInfo {  // a chosen drink
  bool isSetMeal = false;
  int setMealCount = 0, setMealNumber = 0;
  std::vector<TovelSelectDrinkNode> items;

  bool HasGroups() const { return !items.empty() && (isSetMeal || items[0].deliveryFlag); }
  static TovelTaoCanInfo Read(const TovelAnswer& answer);
};

struct TovelGroupRecipeInfo {  // a recipe that can be chosen for a set meal or a delivery
  int group = 0;
  std::string groupName = {};
  int groupCount = 0;
  int choosing = 0;  // kShared, kOneRow
  bool isAlternative = false;
  std::string code = {}, name = {};
  float price = 0;
  std::string shortText = {}, itemText = {};
  int firstNumber = 0, ownCount = 0;
  // As the guest chooses
  bool isOpen = false;
  int left = 0, chosen = 0;

  static constexpr int kShared = 0, kOneRow = 1;
  static std::vector<TovelGroupRecipeInfo> Read(const TovelAnswer& answer, TovelOperation operation);
};

struct TovelBillItem {
  std::string name;
  float price;
  int quantity;
  std::string unit;
  float discount;
  std::string orderer, orderTime, remark;
  static TovelBillItem Read(TovelFields entry);
};

struct TovelBillInfo {
  std::string bookingManager, openingTime;
  float roomFee, roomFeeTotal, roomFeeIncluded, roomFeeExceeded;
  std::string foreman, checkoutTime;
  std::vector<TovelBillItem> lines;
  static TovelBillInfo Read(const TovelAnswer& answer);
};

struct TovelPayState {  // whole yuan
  int receivable, flowerFee, withdrawal, withdrawalFee, total;
  static TovelPayState Read(TovelFields reply);
};

struct TovelOtherRoomInfo {
  std::string number, state, booker, openingTime;
  bool isMarked;  // of the second list only these are offered
  static TovelOtherRoomInfo Read(TovelFields entry);
};

// ---- Hostesses

struct TovelGongGuanInfo {
  std::string stageName, onDutyTime, endTime, number;
  bool isOnDuty;
  static TovelGongGuanInfo Read(TovelFields entry);
};

struct TovelGongGuanCardInfo {
  std::string number, photoNumber;
  int state;  // 0 free, 1 on duty, 2 has not clocked in
  static TovelGongGuanCardInfo Read(TovelFields reply);
};

struct TovelTiXianItem {
  std::string key, stageName;
  int amount, shownAmount;
  static TovelTiXianItem Read(TovelFields entry);
};

struct TovelTiXianInfo {  // the withdrawals of a room
  int amount = 0, fee = 0, total = 0;
  int submitState = 0;  // 1: the cashier has them
  std::vector<TovelTiXianItem> lines = {};
  static TovelTiXianInfo Read(const TovelAnswer& answer);
};

struct TovelComplaintType {
  std::string name;
  static TovelComplaintType Read(TovelFields entry);
};

// ---- Equipment and waiters

struct TovelStaffCard {
  std::string number, photoNumber, stageName, group;
  static TovelStaffCard Read(TovelFields reply);
};

struct TovelDeviceItem {
  std::string number, name;
  int standard, counted;
  static TovelDeviceItem Read(TovelFields entry);
};

struct TovelWaiterRegistInfo {
  struct Person {
    std::string number, name;  // no number: nobody
  };
  static constexpr int kHostesses = 3, kWaiter = 3;
  int guests = 0;
  std::array<Person, kHostesses + 1> staff = {};
  static TovelWaiterRegistInfo Read(TovelFields reply);
};

}  // namespace ktv
