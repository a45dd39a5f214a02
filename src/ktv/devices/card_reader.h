// The card reader on the serial line. Each card becomes a WM_CARDID with its number.
#pragma once

#include <optional>
#include <string>

namespace ktv {

enum class CardForm {
  kProximity,        // ten characters and one byte more
  kProximityDigits,  // the same, or fewer digits and any other byte
  kStripe,           // 0x02, a byte, eight characters and '?' or ten, and the rest of 13 or 15 bytes
};

// Gathers a reader's bytes into card numbers.
class CardFrames {
 public:
  explicit CardFrames(CardForm form) : form_(form) {}
  std::optional<std::string> Take(char byte);  // the number that this byte completes
  void Drop() { frame_.clear(); }

 private:
  std::optional<std::string> Finish(size_t from, size_t length);

  CardForm form_;
  std::string frame_;
};

int OpenCom(const char* path);  // the descriptor or -1

// On a main box with a serial reader, in place of the one that runs. It ends by itself when the light
// controller's page takes the line.
void StartCardReader();

}  // namespace ktv
