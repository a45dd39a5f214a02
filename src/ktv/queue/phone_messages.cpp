/*
 * Keeps the messages from phones in order of arrival, hands them to the player one by one and
 * sends JSON notices back. New messages are cleaned and go to the end, and the oldest gives way
 * when the list is full. A cursor marks the message shown last; removal moves it back, so that
 * playing neither skips nor repeats one. One lock guards list and cursor, and the notices are sent
 * after it is released.
 */
#include "ktv/queue/phone_messages.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <list>

#include "device/event.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/lock.h"
#include "ktv/room/notices.h"

namespace ktv {

PhoneVoiceMsg gSingleNodeForLive;
EventObject* PhoneMsgPlayEvent = CreateEvent();
SharedInt gRejectiomFlg{0};

namespace {

constexpr int kPhoneMessageNotice = 1003;
constexpr size_t kMostMessages = 200;  // phones get the whole list with each new one

using Messages = std::list<PhoneVoiceMsg>;
CriticalSection gPhoneMsgCrtSec = PTHREAD_MUTEX_INITIALIZER;
Messages gIphoneVoiceHead;
SharedInt gChanges{0};
// Relies on std::list: adding or erasing other messages leaves this iterator valid, which a vector
// would not.
Messages::iterator gpPhoneMsgCurrentNode = gIphoneVoiceHead.end();  // shown last; end(): none

// Each text and the bytes that it may have. Phones send "null" for none.
void CleanTexts(PhoneVoiceMsg& message) {
  const struct {
    std::string PhoneVoiceMsg::*text;
    size_t size;
  } kTexts[] = {
      {&PhoneVoiceMsg::MsgTime, 32},   {&PhoneVoiceMsg::Appid, 36},     {&PhoneVoiceMsg::UserId, 128},
      {&PhoneVoiceMsg::UserName, 128}, {&PhoneVoiceMsg::UserPic, 256},  {&PhoneVoiceMsg::AppPic, 256},
      {&PhoneVoiceMsg::Addr, 256},     {&PhoneVoiceMsg::TextInfo, 512}, {&PhoneVoiceMsg::Addr1, 256},
  };
  // The size leaves room for a closing zero: MsgTime with 32 keeps at most 31 bytes.
  for (const auto& [field, size] : kTexts) {
    std::string& text = message.*field;
    if (text.starts_with("null")) text.clear();
    if (text.size() >= size) text.resize(gbk::Cut(text, size - 1).size());
  }
}

// Call with the lock held. n counts down on matching messages alone, as && stops before it for the
// others: among origins 1, 2, 1, n = 1 with origin 1 finds the third. A negative n finds nothing.
Messages::iterator MessageAt(int n, int origin) {
  return std::find_if(gIphoneVoiceHead.begin(), gIphoneVoiceHead.end(),
                      [=](const PhoneVoiceMsg& message) mutable {
                        return (origin == kAllPhoneMessages || message.nOriginType == origin) && n-- == 0;
                      });
}

// The one before it becomes the current one: the player goes on with the one behind it.
void Remove(Messages::iterator message) {
  // Must precede the erase, which invalidates the iterator. With A, B, C and B current, removing B
  // makes A current and C comes next. Removing a current A leaves none, and B comes next as the
  // new first.
  if (message == gpPhoneMsgCurrentNode) {
    bool isFirst = message == gIphoneVoiceHead.begin();
    gpPhoneMsgCurrentNode = isFirst ? gIphoneVoiceHead.end() : std::prev(message);
  }
  gIphoneVoiceHead.erase(message);
  ++gChanges;
}

int TellPhones(const Json& notice) {
  std::string text = notice.PrintLinesGbk();
  puts(text.c_str());
  // The pointer travels as an integer into a string that dies when this function returns.
  return STBSendInfo(kPhoneMessageNotice, reinterpret_cast<intptr_t>(text.c_str()));
}

Json Notice(const char* type) {
  Json notice = Json::Object();
  notice.Set("Type", type);
  return notice;
}

}  // namespace

int IphoneVoiceListInsert(PhoneVoiceMsg message) {
  if (gRejectiomFlg) return 0;
  CleanTexts(message);
  LockGuard held(gPhoneMsgCrtSec);
  // Makes room before adding, so the list stays within 200. If the oldest was current, playing
  // goes on with the new first.
  if (gIphoneVoiceHead.size() >= kMostMessages) Remove(gIphoneVoiceHead.begin());
  gIphoneVoiceHead.push_back(std::move(message));
  // In a full list one insertion raises the counter twice, here and in Remove: it tells that
  // something changed, not how many messages came.
  ++gChanges;
  return 1;
}

int GetIphoneVoiceListCount(int origin) {
  LockGuard held(gPhoneMsgCrtSec);
  if (origin == kAllPhoneMessages) return static_cast<int>(gIphoneVoiceHead.size());
  return static_cast<int>(
      std::count_if(gIphoneVoiceHead.begin(), gIphoneVoiceHead.end(),
                    [=](const PhoneVoiceMsg& message) { return message.nOriginType == origin; }));
}

int PhoneMessageChanges() { return gChanges; }

std::optional<PhoneVoiceMsg> GetIphoneVoiceList(int n, int origin) {
  LockGuard held(gPhoneMsgCrtSec);
  auto at = MessageAt(n, origin);
  if (at == gIphoneVoiceHead.end()) return {};
  // A copy, so the caller can use it after the lock is gone.
  return *at;
}

int DeleteIphoneVoiceList(int n, int origin) {
  LockGuard held(gPhoneMsgCrtSec);
  // Callers count from 1 here, MessageAt from 0. An n of 0 becomes -1, finds nothing and returns
  // 0.
  auto at = MessageAt(n - 1, origin);
  if (at == gIphoneVoiceHead.end()) return 0;
  Remove(at);
  return 1;
}

void ClearIPhoneVoiceMsg() {
  LockGuard held(gPhoneMsgCrtSec);
  gIphoneVoiceHead.clear();
  ++gChanges;
  // The old iterator may point at a destroyed message, so it is reset before the lock is released.
  gpPhoneMsgCurrentNode = gIphoneVoiceHead.end();
}
void FreephoneVoiceList() { ClearIPhoneVoiceMsg(); }

int IphoneVoiceListAddrGet(std::string& address) {
  LockGuard held(gPhoneMsgCrtSec);
  if (gIphoneVoiceHead.empty()) return 0;
  address = gIphoneVoiceHead.front().Addr;
  Remove(gIphoneVoiceHead.begin());
  return 1;
}

std::optional<PhoneVoiceMsg> NextPhoneMessage() {
  LockGuard held(gPhoneMsgCrtSec);
  const auto none = gIphoneVoiceHead.end();
  auto next = gpPhoneMsgCurrentNode == none ? gIphoneVoiceHead.begin() : std::next(gpPhoneMsgCurrentNode);
  // The cursor stays on the last message, so one that arrives later is next: after A and B were
  // shown, a new C follows.
  if (next == none) return {};
  gpPhoneMsgCurrentNode = next;
  return *next;
}

void EnterPhoneMsgCrtSec() { EnterCriticalSection(&gPhoneMsgCrtSec); }
void LeavePhoneMsgCrtSec() { LeaveCriticalSection(&gPhoneMsgCrtSec); }
// Takes no lock itself; the caller holds it through EnterPhoneMsgCrtSec for as long as the pointer
// is used.
const PhoneVoiceMsg* GetIphoneVoiceFirstMsg() {
  return gIphoneVoiceHead.empty() ? nullptr : &gIphoneVoiceHead.front();
}

const char* GetRightName(const char* text) {
  const char* dot = text ? strrchr(text, '.') : nullptr;
  // "a.tar.gz" gives ".gz". A name whose only dot comes first, such as ".gz", gives null, and so
  // does null itself. The result points into the text passed in.
  return dot == text ? nullptr : dot;
}

int STBSendIphoneVoice_PLAYFAILMSG() { return TellPhones(Notice("PLAYFAILMSG")); }
int STBSendIphoneVoice_CALLALLMSG() { return TellPhones(Notice("CALLALLMSG")); }

int STBSendIphoneVoice_DELMSG(int index, int nDelType) {
  Json notice = Notice("DELMSG");
  notice.Set("Index", index).Set("nDelType", nDelType);
  return TellPhones(notice);
}

int STBSendIphoneVoice_PLAYMSG(int index, int nType) {
  return TellPhones(Notice("PLAYMSG").Set("Index", index).Set("nType", nType));
}

int STBSendIphoneVoice_RejectiomFlgMSG(int flag) {
  return TellPhones(Notice("RejectiomFlg").Set("flg", flag));
}

int STBSendIphoneVoice_ALLMSG() {
  if (gRejectiomFlg) return 0;
  Json messages = Json::Array();
  {
    // Held just while the messages are copied into JSON, so sending does not block the list.
    LockGuard held(gPhoneMsgCrtSec);
    for (const PhoneVoiceMsg& message : gIphoneVoiceHead) {
      Json item = Json::Object();
      item.Set("nMsgType", message.nMsgType)
          .Set("MsgTime", message.MsgTime)
          .Set("UserName", message.UserName);
      item.Set("nOriginType", message.nOriginType).Set("nMsgType1", message.nMsgType1);
      messages.Add(std::move(item));
    }
  }
  Json notice = Notice("ALLMSG");
  notice.Set("MSGArray", std::move(messages));
  TellPhones(notice);
  return 1;
}

}  // namespace ktv
