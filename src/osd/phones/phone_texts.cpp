/*
 * Queues the texts that phones send, takes their fields apart and passes them to the functions
 * that draw them. EnCaiCaiMsg may be called from other threads; one thread takes the messages in
 * order, and Show chooses the reader by type. The drawing functions hold that thread until their
 * text is done, which keeps the next one waiting. gCaiCaiIsRuning is raised when a message is
 * taken, and ClearPhoneTexts lowers it to end the one on the screen.
 */
#include "osd/phones/phone_texts.h"

#include <algorithm>
#include <charconv>
#include <deque>
#include <utility>

#include "device/gbk.h"
#include "device/krrect.h"
#include "device/krstring.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "osd/phones/barrage.h"
#include "osd/phones/phone_overlays.h"
#include "osd/wx_code.h"

namespace ktv {

SharedInt gCaiCaiIsRuning{0};

// ---- The queue

namespace {

constexpr char kLog[] = "osd/osd";

CriticalSection gUserLoginMsgDCMutex = PTHREAD_MUTEX_INITIALIZER;
std::deque<CaiCaiMsg> gCaiCaiMsgList;

std::optional<CaiCaiMsg> DeCaiCAiMsg() {
  LockGuard held(gUserLoginMsgDCMutex);
  if (gCaiCaiMsgList.empty()) return {};
  CaiCaiMsg message = std::move(gCaiCaiMsgList.front());
  gCaiCaiMsgList.pop_front();
  // Raised under the lock that covers the removal, so ClearPhoneTexts finds a message either in
  // the queue or marked as running, not in between.
  gCaiCaiIsRuning = 1;
  return message;
}

}  // namespace

int EnCaiCaiMsg(CaiCaiMsg message) {
  constexpr size_t kMostBytes = 1023, kMostWaiting = 100;
  if (message.text.size() > kMostBytes) return 0;
  LockGuard held(gUserLoginMsgDCMutex);
  // The limit holds for comments alone: rankings, gifts and users' texts are queued even behind a
  // hundred others.
  if (message.type == kComment && gCaiCaiMsgList.size() >= kMostWaiting) return 0;
  gCaiCaiMsgList.push_back(std::move(message));
  return 1;
}

void ClearPhoneTexts() {
  {
    LockGuard held(gUserLoginMsgDCMutex);
    gCaiCaiMsgList.clear();
    gCaiCaiIsRuning = 0;
  }
  ClearBarrage();
}

int GetCaiCaiMsgSize() {
  LockGuard held(gUserLoginMsgDCMutex);
  return int(gCaiCaiMsgList.size());
}

// ---- Their fields

namespace {

// from_chars does not skip blanks, hence the first line; min covers a text of nothing but blanks.
// What follows the digits is ignored, so " 12 x" gives 12. No digits, or a number too large for an
// int, give 0.
int Number(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// A field's value ends some bytes before the next key; nobody looks at those.
class Fields {
 public:
  explicit Fields(std::string_view text) : text_(text) {}

  // Cut to the size. With a key missing, or the next one in front of it, the whole text is no good.
  std::string Take(std::string_view key, std::string_view next, size_t size, size_t gap = 2) {
    const size_t found = text_.find(key);
    // The last field has no next key; adding the gap here cancels its subtraction below, so the
    // value runs to the end of the text.
    const size_t end = next.empty() ? text_.size() + gap : text_.find(next);
    const size_t begin = found + key.size();
    // In "Text:ab--Pic:" the value begins at 5 and the next key at 9, which leaves "ab" after the
    // gap of 2. A next key closer than the gap, as in "Text:Pic:", is refused; a value of no bytes
    // before a full gap is good.
    if (found == text_.npos || end == text_.npos || end < begin + gap) {
      // Stays false, so the readers can take their fields in a row and ask once at the end.
      areGood_ = false;
      return "";
    }
    // One byte less than the size: a size of 4 lets 3 bytes through.
    return std::string(gbk::Cut(text_.substr(begin, end - gap - begin), size - 1));
  }
  bool AreGood() const { return areGood_; }

 private:
  std::string_view text_;
  bool areGood_ = true;
};

}  // namespace

PhoneItems KROsdAnalysisStrMsg(std::string_view text) {
  constexpr size_t kLongest = 255;
  PhoneItems found;
  // Searched with gbk::Find because the second byte of a GBK character can equal '|'. The bar that
  // closes one piece opens the next; what follows the last bar is dropped.
  for (size_t begin = gbk::Find(text, '|'); begin != text.npos;) {
    const size_t end = gbk::Find(text, '|', begin + 1);
    if (end == text.npos) break;
    const std::string_view item = text.substr(begin + 1, end - begin - 1);
    found.tabs += int(std::count(item.begin(), item.end(), '\t'));
    found.items.emplace_back(gbk::Cut(item, kLongest));
    begin = end;
  }
  return found;
}

uint32_t PhoneColour(std::string_view text) {
  KRStringPtr colour(KRString_Create());
  KRString_AssignPCharN(colour.get(), text.data(), int32_t(text.size()));
  return uint32_t(KRString_ToColor(colour.get()));
}

std::optional<StyledWords> ReadStyledWords(std::string_view item) {
  constexpr size_t kLongestColour = 7;
  // Only the first two commas divide: "#ff8000,40,a,b" gives the words "a,b".
  const size_t first = item.find(','), second = item.find(',', first + 1);
  if (first == item.npos || second == item.npos) return {};
  StyledWords styled;
  styled.colourText = item.substr(0, std::min(first, kLongestColour));
  styled.colour = PhoneColour(styled.colourText);
  const std::string_view size = item.substr(first + 1, second - first - 1);
  // Number would turn a missing size into 0, the same as a written "0", so digits are looked for
  // first.
  if (size.find_first_of("0123456789") == size.npos) return {};
  styled.size = Number(size);
  const std::string_view words = item.substr(second + 1);
  styled.words = words.substr(0, words.find('\n'));
  return styled;
}

std::optional<CommentText> ReadComment(std::string_view text) {
  Fields fields(text);
  CommentText comment;
  comment.words = fields.Take("Text:", "Pic:", 1024);
  comment.picture = fields.Take("Pic:", "Point:", 256);
  comment.point = fields.Take("Point:", "Bg:", 256);
  comment.background = fields.Take("Bg:", "", 256);
  // Pid stands in front of Text, though it is read later. A value without digits also counts as 0
  // and makes a bullet comment; a missing key spoils the whole comment.
  comment.isBullet = Number(fields.Take("Pid:", "Text:", 4)) == 0;
  // Uses Fields of its own, so a missing BarId does not spoil the others; it reads as 0. Only one
  // byte lies between its value and the next key.
  comment.bar = Number(Fields(text).Take("BarId:", "Pid:", 64, 1));  // may be missing
  if (!fields.AreGood()) return {};
  return comment;
}

// "78:Text:abc" gives "abc"; a text of another form gives an empty view. The result points into
// the caller's text, which must outlive it.
std::string_view ReadRanking(std::string_view text) {
  constexpr size_t kNumber = 2;  // "78"
  constexpr std::string_view kKey = ":Text:";
  if (text.size() < kNumber || !text.substr(kNumber).starts_with(kKey)) return {};
  text.remove_prefix(kNumber + kKey.size());
  return text.substr(0, text.find('\n'));
}

// The number after "Type:" tells the two texts of kGiftOrUser apart: 2 is a user's, while another
// number or no such key means a gift.
bool IsUserText(std::string_view text) {
  constexpr std::string_view kKey = "Type:";
  const size_t at = text.find(kKey);
  return at != text.npos && Number(text.substr(at + kKey.size())) == 2;
}

std::optional<UserText> ReadUserText(std::string_view text) {
  Fields fields(text);
  UserText user;
  user.words = fields.Take("Text:", "TPoint:", 256);
  user.points = fields.Take("TPoint:", "Pics:", 256);
  user.pictures = fields.Take("Pics:", "", 1024);
  if (!fields.AreGood()) return {};
  return user;
}

std::optional<GiftText> ReadGiftText(std::string_view text) {
  Fields fields(text);
  GiftText gift;
  gift.name = fields.Take("Name:", "Text:", 256);
  gift.words = fields.Take("Text:", "Pic1:", 1024);
  gift.firstPicture = fields.Take("Pic1:", "Pic2:", 256);
  gift.secondPicture = fields.Take("Pic2:", "", 256);
  if (!fields.AreGood()) return {};
  return gift;
}

// ---- Showing them

namespace {

void ShowComment(Worker& self, std::string_view text) {
  gnSongCount = 0;
  const auto comment = ReadComment(text);
  if (!comment) return KRDebugFunction(kLog, __LINE__, "KRCaiCaiThread 2 error!");
  // A bullet comment holds the thread only until there is a place for it, so several can cross the
  // video together; the other kind holds it until it has gone.
  comment->isBullet ? KRBarrageFillMsg(self, *comment) : KROsdDisplayCommentsMsg(self, *comment);
}

void ShowGiftOrUser(Worker& self, std::string_view text) {
  gnSongCount = 0;
  if (IsUserText(text)) {
    const auto user = ReadUserText(text);
    return user ? KROsdDisplayUserMsg(self, *user)
                : KRDebugFunction(kLog, __LINE__, "KRCaiCaiThread 2 error!");
  }
  const auto gift = ReadGiftText(text);
  gift ? KROsdDisplayGiftMsg(self, *gift) : KRDebugFunction(kLog, __LINE__, "KRCaiCaiThread 4 error!");
}

void Show(Worker& self, const CaiCaiMsg& message) {
  // A message of another type falls through and is dropped without a word.
  switch (message.type) {
    case kComment:
      return ShowComment(self, message.text);
    case kRanking:
      return KROsdDisplayRankingMsg(self, ReadRanking(message.text));
    case kGiftOrUser:
      return ShowGiftOrUser(self, message.text);
  }
}

}  // namespace

void StartPhoneTexts() {
  StartJob("phones' texts", [](Worker& self) {
    while (!self.Stopping()) {
      if (const auto message = DeCaiCAiMsg())
        Show(self, *message);
      else
        self.Wait(200);
      // Lowered after each round, also when a text could not be read and nothing was shown.
      gCaiCaiIsRuning = 0;
    }
  });
}

}  // namespace ktv
