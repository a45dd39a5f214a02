/*
 * Keeps the strip of users who may own a medley, and tells who owns the present medley and the one
 * now playing. A strip starts with two fixed entries, the add button and the mascot, and the users
 * follow; whoever stands at kStripCentre is the owner. The room's strip lies behind a lock and is
 * handed out and replaced whole, so a change means altering a copy and setting it.
 */
#include "ui/services/medley/user_strip.h"

#include <algorithm>
#include <mutex>

#include "device/gbk.h"
#include "ktv/net/http_services.h"
#include "ktv/queue/song_list.h"
#include "ktv/room_slots.h"
#include "osd/drawing.h"
#include "osd/phones/phone_overlays.h"
#include "ui/services/medley/medley.h"
#include "ui/window/errand.h"
#include "ui/window/skin_files.h"

namespace ktv {

namespace {

// Outside the ranges that the constructor shifts, so a newly appended entry stays put until it
// gets its place.
constexpr int kNowhere = -1;

std::mutex stripLock;
UserStrip UserList;

int ChuanShaoGetCurUserGender(const ChuanShaoUser& user) {
  const std::string address =
      CloudAddress(Cloud::kUsers, "/interface/room/getusers.php", HttpQuery().Add("uid", user.UserID));
  return AskCloud(address).Parse()["data"]["gender"].Int();
}

void TellOwner(MedleyUser& out) {
  const ChuanShaoUser owner = CurrentStrip().Owner();
  gbk::Copy(out.name, owner.name);
  gbk::Copy(out.id, owner.UserID);
  Errand errand;  // a late answer is of no use: the medley has its plain title by then
  // Captures the owner by value, so the request does not lean on this call's locals.
  auto ask = [owner] { return ChuanShaoGetCurUserGender(owner); };
  out.gender = AwaitBriefly(errand, "medley gender", ask, [](int) {}).value_or(0);
}

// Another box's medley may be of a user who is not in this one's strip. Whom nobody knows gets the mascot's
// picture.
void TellPlayingOwner(MedleyOwner& out) {
  // Both strips must live to the end, since `user` and `head` point into them.
  const UserStrip strip = CurrentStrip(), room(LoginUsers());
  const std::optional<SongEntry> playing = GetPlayingMediaNode();
  const ChuanShaoUser* user = nullptr;
  if (playing && playing->bIsPlayed == CHAIN_PLAYING) {
    user = strip.Find(playing->UrNmID);
    if (!user) user = room.Find(playing->UrNmID);
  }
  if (user) out.name = user->name;
  const HDC head = (user ? *user : strip.Entries()[kMascotEntry]).head.get();
  if (head) out.head = NewOsdPicture(WidthOf(head), HeightOf(head));
  if (out.head) LayPicture(out.head.get(), 0, 0, head);
}

}  // namespace

// Users take turns to the right and to the left, and push the earlier ones outwards.
UserStrip::UserStrip(const std::vector<LoginUserNode>& users, Head addButton, Head mascot)
    : entries_{{"0", "登录按钮", "", std::move(addButton), kStripCentre - 1},
               {"1", "神秘歌手", "", std::move(mascot), kStripCentre}} {
  for (const LoginUserNode& user : users) {
    // Taken before Append lengthens the list. The first user finds two entries and goes right, to
    // 8; the second finds three, pushes the add button from 6 to 5 and stands at 6.
    const bool goesLeft = entries_.size() % 2 == 1;
    if (!Append(user)) continue;
    goesLeft ? Shift(0, kStripCentre - 1, -1) : Shift(kStripCentre + 1, kStripPlaces, 1);
    entries_.back().position = goesLeft ? kStripCentre - 1 : kStripCentre + 1;
  }
}

bool UserStrip::Append(const LoginUserNode& user) {
  if (IsFull() || !user.head) return false;
  const UserKey key = KeyOf(user.UserLogin);
  entries_.push_back(
      {key.userId, std::string(gbk::Field(user.UserLogin.UserName)), key.appId, user.head, kNowhere});
  return true;
}

void UserStrip::Shift(int from, int to, int by) {
  for (ChuanShaoUser& entry : entries_) {
    if (entry.position >= from && entry.position <= to) entry.position += by;
  }
}

void UserStrip::ChuanShaoAddUser(const LoginUserNode& user) {
  const int entry = int(entries_.size());
  const bool isThere = std::any_of(
      entries_.begin() + kMascotEntry + 1, entries_.end(),
      [&](const ChuanShaoUser& other) { return other.UserID == gbk::Field(user.UserLogin.UserID); });
  if (isThere || !Append(user)) return;
  // At an odd count the newcomer takes the add button's place, and the button steps left. At an
  // even one he joins the right end: four entries give 7 + 4 / 2 = 9.
  entries_.back().position = entry % 2 == 1 ? entries_[kAddUserEntry].position-- : kStripCentre + entry / 2;
}

// Those between the old place and the centre move one step to close the gap: from 9, those at 7
// and 8 go to 8 and 9.
void UserStrip::BringToCentre(int entry) {
  const int from = entries_[size_t(entry)].position;
  from > kStripCentre ? Shift(kStripCentre, from - 1, 1) : Shift(from + 1, kStripCentre, -1);
  entries_[size_t(entry)].position = kStripCentre;
}

int UserStrip::CentreEntry() const {
  return int(std::ranges::find(entries_, kStripCentre, &ChuanShaoUser::position) - entries_.begin());
}

// The pointer holds only while this strip lives and gets no new entry.
const ChuanShaoUser* UserStrip::Find(std::string_view userId) const {
  const auto found = std::find_if(entries_.begin() + kMascotEntry, entries_.end(),
                                  [&](const ChuanShaoUser& entry) { return entry.UserID == userId; });
  return found == entries_.end() ? nullptr : &*found;
}

UserStrip CurrentStrip() {
  std::lock_guard held(stripLock);
  return UserList;
}

void SetCurrentStrip(UserStrip strip) {
  std::lock_guard held(stripLock);
  // The former strip leaves with the parameter, which is destroyed after the lock is released.
  std::swap(UserList, strip);
}

void InitChuanShaoUserList() {
  SetCurrentStrip(UserStrip(LoginUsers(), FetchSkinPicture("ChuanShaoAddUser.png"),
                            FetchSkinPicture("ChuanShaoBoBoYaYa.png")));
}

void ConnectMedley() {
  gRoomSlots.medleyUser = TellOwner;
  gOverlaySlots.medleyOwner = TellPlayingOwner;
}

}  // namespace ktv
