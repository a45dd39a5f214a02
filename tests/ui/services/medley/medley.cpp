// Who stands where in the medley's strip, and in which order its songs come.
#include <gtest/gtest.h>

#include <cmath>

#include "device/gbk.h"
#include "ui/services/medley/songs.h"
#include "ui/services/medley/user_strip.h"
#include "widget/screen_device.h"

namespace ktv {
namespace {

LoginUserNode User(const std::string& id) {
  // A user needs a head to be let into the strip later, so each gets a drawing context of its own,
  // even though nothing is drawn.
  LoginUserNode user = {{}, std::make_shared<DrawingContext>()};
  gbk::Copy(user.UserLogin.UserID, id);
  gbk::Copy(user.UserLogin.UserName, "name of " + id);
  return user;
}

std::vector<LoginUserNode> Users(std::string_view ids) {
  std::vector<LoginUserNode> users;
  for (char id : ids) users.push_back(User({id}));
  return users;
}

// From left to right; "0" is the add button, "1" the mascot.
std::string Order(const UserStrip& strip) {
  // Places without an entry stay dots, and a position outside the strip throws. Just the first
  // letter of an ID is shown, so users in these tests differ in it.
  std::string places(kStripPlaces, '.');
  for (const ChuanShaoUser& entry : strip.Entries()) places.at(size_t(entry.position)) = entry.UserID[0];
  return places;
}

TEST(Strip, UsersTakeTurnsOnBothSides) {
  // The mascot has the middle of the 15 places. A goes to its right, B to its left and C to the
  // right again, each newer one closer to the mascot. Button and mascot leave 13 places, so N, the
  // fourteenth, is left out.
  EXPECT_EQ(Order(UserStrip()), "......01.......");
  EXPECT_EQ(Order(UserStrip(Users("ABC"))), ".....0B1CA.....");
  EXPECT_EQ(Order(UserStrip(Users("ABCDEFGHIJKLMN"))), "0BDFHJL1MKIGECA");
}

TEST(Strip, OthersKeepTheirOrderWhenOneComesToTheCentre) {
  UserStrip strip(Users("ABCD"));
  // 2 means A and 3 means B wherever they stand. A leaves the right end for the middle place, and
  // the mascot moves one place to the right. B then does the same from the left, and D and A close
  // up.
  strip.BringToCentre(2);
  EXPECT_EQ(Order(strip), "....0BDA1C.....");
  strip.BringToCentre(3);
  EXPECT_EQ(Order(strip), "....0DAB1C.....");
  EXPECT_EQ(strip.Owner().name, "name of B");
}

TEST(Strip, NewcomersJoinAtTheEndsOnceEachUntilItIsFull) {
  UserStrip strip(Users("A"));
  strip.BringToCentre(2);
  LoginUserNode headless = User("X");
  headless.head.reset();
  strip.ChuanShaoAddUser(headless);
  // B and C join at the left and right ends; the second B and A himself are already there, and X
  // was refused for want of a head.
  for (const LoginUserNode& user : Users("BCBA")) strip.ChuanShaoAddUser(user);
  EXPECT_EQ(Order(strip), ".....0BA1C.....");
  // From D on they take turns at the ends, until M fills the last place and N finds none.
  for (const LoginUserNode& user : Users("DEFGHIJKLMN")) strip.ChuanShaoAddUser(user);
  EXPECT_EQ(Order(strip), "0LJHFDBA1CEGIKM");
}

TEST(Strip, AnOwnerIsFoundByHisWholeId) {
  const UserStrip strip({User("15"), User("5")});
  ASSERT_TRUE(strip.Find("5"));
  EXPECT_EQ(strip.Find("5")->name, "name of 5");
  // "1" is the mascot's ID, not the beginning of "15", so it gives the mascot's name.
  EXPECT_EQ(strip.Find("1")->name, "神秘歌手");
  EXPECT_FALSE(strip.Find(""));
}

ChuanShaoSong Song(char serial) {
  ChuanShaoSong song = {};
  song.id = uint32_t(serial);
  song.serial[0] = serial;
  return song;
}

TEST(Songs, FavouritesComeFirstAndTheListNeverGrows) {
  // Capitals are favourites that the list lacks and the venue knows a climax of.
  const std::pair<std::string, std::string> cases[] = {
      {"ca", "cabd"}, {"Xc", "Xcab"}, {"zd", "dabc"}, {"VWXYZ", "VWXY"}};
  // "Xc" puts X and c in front, and d drops out to keep four songs. The z of "zd" is known to
  // neither the list nor the venue and is passed over.
  for (const auto& [liked, expected] : cases) {
    std::vector<CloudSongRecord> favourites;
    for (char serial : liked) favourites.emplace_back().szMediaSerialNo[0] = serial;
    std::string order;
    for (const ChuanShaoSong& song : WithFavouritesFirst(
             {Song('a'), Song('b'), Song('c'), Song('d')}, favourites, [](const CloudSongRecord& favourite) {
               const char serial = favourite.szMediaSerialNo[0];
               return isupper(serial) ? std::optional(Song(serial)) : std::nullopt;
             }))
      order += song.serial[0];
    EXPECT_EQ(order, expected) << liked;
  }
}

TEST(Songs, APartStandsFullFieldsAndSenselessPoints) {
  ChuanShaoSong song;
  // Fills the text fields to their last byte, with no zero to end them. The lengths 63 and 16
  // below show that the copy stops at the end of each field.
  memset(&song, 'x', sizeof song);
  // Points are seconds and become hundredths: 30.5 gives 3050. What is no number or lies below
  // zero becomes 0, and the huge one is held at 10,000,000. The first and last also become
  // milliseconds.
  const float points[] = {30.5f, NAN, -4, 1e30f, 50.25f};
  for (size_t n = 0; n < kClimaxPoints; ++n) song.climax[n] = points[n];
  const SongEntry part = AsMedleyPart(song);
  EXPECT_EQ(part.szSongName.text.size(), 63u);
  EXPECT_EQ(part.ActorNm.size(), 16u);
  EXPECT_EQ(part.MvTmLen, 30500);
  EXPECT_EQ(part.MvReTm, 50250);
  EXPECT_EQ(part.ClimaxPt, (std::array{3050, 0, 0, 10000000, 5025}));
}

}  // namespace
}  // namespace ktv
