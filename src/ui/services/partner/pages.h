// What the partner's pages have in common: how staff say who they are, and how the pages write.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ktv/cloud/partner_cart.h"
#include "ktv/cloud/partner_link.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/partner/partner.h"
#include "ui/window/pop_ups/message_box.h"

namespace ktv {

constexpr char kNoContact[] = "通讯失败";
constexpr uint32_t kPageKeys = 0x11300000;  // the upper half of the ids in the pages' skins

// A key that is named by the whole lower half of its id.
constexpr ListKey OneKey(uint32_t id, void (*run)(WindowRecord&, int),
                         KeyLook (*look)(const WindowRecord&, int) = nullptr) {
  return {.id = id, .run = run, .look = look, .mask = 0xFFFF};
}
void BackToSection(WindowRecord& view, int);
KeyLook NeverPressed(const WindowRecord&, int);
bool NoCounter(const WindowRecord&);

// ---- Staff

struct Signature {
  bool isCard;
  std::string number, password;
};

// The card that was swiped. Empty: there is none, the prompt is shown, and the page's key runs again when one
// comes.
std::string CardFor(uint32_t key, std::string_view prompt);
// By card or by a login, as the venue has it. A login stays open until `then` closes it.
void AskSignature(uint32_t key, std::string_view prompt, uint32_t purpose,
                  std::function<void(const Signature&)> then);
bool FindStaff(const Signature& by);  // into gpTovelStaff
void DrawCardLine(Canvas& canvas);

// What the partner knows of the holder of the card; asked once for each swipe.
class CardHolder {
 public:
  explicit CardHolder(TovelOperation operation) : operation_(operation) {}
  void Follow();  // before a Draw
  void Forget() { swipe_.reset(); }
  const TovelAnswer& answer() const { return answer_; }

 private:
  TovelOperation operation_;
  std::optional<unsigned> swipe_;
  TovelAnswer answer_;
};
TovelAnswer AskCardHolder(TovelOperation operation, const std::string& card);

// ---- Drawing

constexpr TextStyle kPlainStyle = {2, 18};
void WriteBetween(Canvas& canvas, int left, int right, int y, std::string_view text, const TextStyle& style);
const Hotspot* KeyOfClass(const WindowRecord& window, uint32_t id, uint32_t mask);
void LaySkinPicture(HDC to, int x, int y, int number, int width = 1280,
                    int height = 720);  // cut to that size
void DrawSlider(HDC to, const WindowRecord& window, const Hotspot* track, const Pager& pager);
// Into the photo frame of the staff's pages, above the room that the texts need.
void DrawStaffPhoto(HDC to, const WindowRecord& view, const std::string& photoNumber, int foot);

// ---- Between the pages

constexpr intptr_t kFirstTypes = 1;  // data for the menu's Initialize: not the kinds that were left open
inline TovelCart& ActiveTovelCart() { return gnIsPresent ? gTovelGiftCart : gTovelOrderCart; }
void AskTovelQuantity(const TovelRecipeInfo& recipe);  // and goes on to the cart, or to its groups
void OpenComplaint(const std::string& hostess, const std::string& roomSerial);
void PayTovelBill();

}  // namespace ktv
