#include "ktv/devices/card_reader.h"

#include <poll.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <string_view>

#include "device/box.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/serial.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/message_codes.h"
#include "ktv/net/connection.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ktv/card_reader", kLine[] = "/dev/ttyAMA3";
constexpr int kLookMs = 100, kLowestPriority = 19;
// A card's bytes come within milliseconds. What stays incomplete for so many looks was noise, and would shift
// every later frame.
constexpr int kQuietLooks = 4;

Worker reader;

bool IsDigit(char byte) { return byte >= '0' && byte <= '9'; }

bool CanBeCard(std::string_view number) {
  return std::ranges::none_of(number, gbk::IsLead) &&
         std::ranges::any_of(number, [](char byte) { return byte > ' '; });
}

// The log is broadcast, and a number alone logs staff in: it gets the length.
void Post(const std::string& number) {
  DebugLog(kSource, __LINE__, "ReadCard: %d characters\n", int(number.size()));
  KM_SendNotifyMessage(nullptr, WM_CARDID, reinterpret_cast<intptr_t>(strdup(number.c_str())), 0);
}

void ReadCards(Worker& self, CardForm form) {
  setpriority(PRIO_PROCESS, id_t(gettid()), kLowestPriority);
  const Descriptor line(OpenCom(kLine));
  if (!line) return KRDebugFunction(kSource, __LINE__, "Error");
  KRDebugFunction(kSource, __LINE__, "333 Create gnUseCard  VipThread");
  if (form == CardForm::kStripe) DebugLog(kSource, __LINE__, "comfd: %d", line.get());
  CardFrames frames(form);
  for (int quiet = 0; !self.Stopping() && !gnLightControllerThreadFlg;) {
    pollfd waiting = {line.get(), POLLIN, 0};
    if (poll(&waiting, 1, kLookMs) <= 0) {
      quiet = std::min(quiet + 1, kQuietLooks);
      if (quiet == kQuietLooks) frames.Drop();
      continue;
    }
    if (gnLightControllerThreadFlg) break;
    quiet = 0;
    char byte;
    if (read(line.get(), &byte, 1) != 1)
      self.Wait(kLookMs);
    else if (const auto number = frames.Take(byte))
      Post(*number);
  }
  KRDebugFunction(kSource, __LINE__, "the card reader has left its line");
}

}  // namespace

std::optional<std::string> CardFrames::Finish(size_t from, size_t length) {
  const std::string number = frame_.substr(from, length).c_str();  // a zero ends it
  frame_.clear();
  return CanBeCard(number) ? std::optional(number) : std::nullopt;
}

std::optional<std::string> CardFrames::Take(char byte) {
  constexpr char kStripeStart = 0x02;
  constexpr size_t kLong = 10, kShort = 8, kStripeHead = 2, kStripeTail = 3;
  if (form_ == CardForm::kProximityDigits && !IsDigit(byte)) return Finish(0, kLong);
  if (form_ == CardForm::kStripe && frame_.empty() && byte != kStripeStart) return {};
  frame_ += byte;
  if (form_ != CardForm::kStripe) return frame_.size() > kLong ? Finish(0, kLong) : std::nullopt;
  const bool isShort = frame_.size() > kStripeHead + kShort && frame_[kStripeHead + kShort] == '?';
  const size_t length = isShort ? kShort : kLong;
  return frame_.size() == kStripeHead + length + kStripeTail ? Finish(kStripeHead, length) : std::nullopt;
}

int OpenCom(const char* path) {
  KRDebugFunction(kSource, __LINE__, "Open Com");
  Descriptor line(OpenDev(path));
  if (!line) line = Descriptor(OpenDev(path));
  if (!line || strcmp(path, kLine) != 0) return line.release();
  termios settings;
  if (tcgetattr(line.get(), &settings) != 0) return -1;
  settings.c_cflag = B9600 | CS8 | CREAD | CLOCAL;
  settings.c_iflag = IGNBRK | IGNPAR;
  settings.c_oflag = settings.c_lflag = settings.c_line = 0;
  settings.c_cc[VMIN] = 1;
  settings.c_cc[VTIME] = 0;
  return tcsetattr(line.get(), TCSAFLUSH, &settings) == 0 ? line.release() : -1;
}

void StartCardReader() {
  constexpr int kOnSerialLine = 2;
  if (gBoxType != kMainBox || gnUseCard != kOnSerialLine) return;
  const CardForm form = gnCardType == 1  ? CardForm::kStripe
                        : gCardNumFilter ? CardForm::kProximityDigits
                                         : CardForm::kProximity;
  reader.Start("card reader", [form](Worker& self) { ReadCards(self, form); });
}

}  // namespace ktv
