/*
 * Checks the song queue of a room: inserting, moving and deleting entries, the step to the next
 * song, medleys, downloads, reloading from the database and the forms sent to client boxes. Most
 * tests write a queue as a short line, make one call, and compare the new line and the commands
 * that the database heard. The global queue and its flags are shared by all tests, so the fixture
 * resets them before each one. A busy engine keeps songs from starting, and the tests ask for the
 * next song themselves, through Change where its outcome matters.
 */
#include <gtest/gtest.h>

#include <set>

#include "device/gbk.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue.h"
#include "ktv/queue/downloads.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_forms.h"
#include "ktv/room/room_state.h"

namespace ktv {
namespace {

using namespace tests;

// Makes a main box in which nothing plays and no flag is left over. A test that needs a client box
// changes gBoxType itself.
class SongQueueTest : public testing::Test {
 protected:
  void SetUp() override {
    InitVideoServer();
    InitQueryServer();
    UseQueryServers({"127.0.0.2"});
    strcpy(m_szMyIP, "10.10.1.20");
    gBoxType = kMainBox;
    gbNeedPlayed = 0;
    gnISAutoNextSong = gnReplayFlag = 0;
    SayIntervalAdIsOver();
    SayNothingPlays();
    giLastTimeAppendSongID = 0;
    DestroySongList();  // no song of another test waits for a database
    SetQueue("");
  }
  void TearDown() override {
    SetQueue("");
    gBoxType = kMainBox;
  }
  BusyEngine engine_;
};

// ---- Places

TEST_F(SongQueueTest, PutsASongWhereItWasAsked) {
  // Stands for a call with the append flag; the number as a position means nothing.
  constexpr int kAppend = 100;
  const struct {
    const char* before;
    int position;
    const char* after;
    int result;
  } kCases[] = {
      {"", 7, "N0", 1},
      {"A2 B1 C0", 0, "A2 B1 N0 C0", 1},
      {"C0 D0", 0, "C0 N0 D0", 1},  // the first one is about to be played
      {"A2 B1", 0, "A2 B1 N0", 1},
      {"D1/24%40 C0", 0, "N0 D0/24%40 C0", 1},
      {"A2 D1/24%40 C0", 0, "A2 N0 D0/24%40 C0", 1},
      {"B1 C0 D0", 1, "B1 N0 C0 D0", 1},
      {"B1 C0 D0", 2, "B1 C0 N0 D0", 1},
      {"B1 C0", 2, "B1 C0 N0", 0},
      {"B1 C0", -1, "B1 C0 N0", 0},
      {"A2 C0 D0", 1, "A2 C0 N0 D0", 1},  // an advertisement plays: C is the first of the list
      {"B1 C0", kAppend, "B1 C0 N0", 1},
  };
  for (const auto& test : kCases) {
    SetQueue(test.before);
    // Position 0 puts the song right behind the one that plays, and position 2 in "B1 C0 D0" puts
    // it behind C. A position beyond the waiting songs still appends the song but returns 0. A
    // download at the front does not count as playing: it yields its place and goes back to
    // waiting.
    EXPECT_EQ(InsertSongList(test.position, Song('N'), test.position == kAppend), test.result) << test.before;
    EXPECT_EQ(Queue(), test.after) << test.before << ", " << test.position;
  }
}

// The list shown begins with the playing song, while the database numbers just the waiting ones
// from 1 and knows no medleys. In "B1 M0/27 C0 D0", D is 3 for the guest and 2 for the database.
// As its command can only bring a song to the front, other moves take several: for C D E F, taking
// 4, 3 and 3 ahead gives F C D E, then D F C E, then C D F E.
TEST_F(SongQueueTest, MovesAndDeletesWhatTheListShowsAndTellsTheDatabase) {
  DatabasePeer database;
  enum Edit { kMove, kDelete };
  const struct {
    Edit edit;
    const char* before;
    int position, target, countAll;
    const char* after;
    const char* heard;
  } kCases[] = {
      {kDelete, "B1 C0 D0", 1, 0, 0, "B1 D0", "Remove_Media List_Sequence:1"},
      {kDelete, "A2 B1 C0 D0", 2, 0, 0, "A2 B1 C0", "Remove_Media List_Sequence:2"},
      {kDelete, "A2 B1 C0 D0", 3, 0, 1, "A2 B1 C0", "Remove_Media List_Sequence:1"},  // counts all, from 0
      {kDelete, "A2 B1", 1, 0, 1, "A2 B1", ""},                                       // it plays
      {kDelete, "C0 D0", 0, 0, 0, "C0 D0", ""},
      {kDelete, "B1 C0", 2, 0, 0, "B1 C0", ""},
      {kDelete, "A2 C0 D0", 1, 0, 0, "A2 C0",
       "Remove_Media List_Sequence:2"},  // while an advertisement plays
      {kDelete, "C0 D0 E0", 2, 0, 0, "C0 D0", "Remove_Media List_Sequence:3"},  // and nothing was sung
      {kDelete, "D1/24%40 E0/24%10", 1, 0, 0, "D1/24%40", "Remove_Media List_Sequence:2"},  // D only waits
      {kDelete, "B1 M0/27 C0 D0", 3, 0, 0, "B1 M0/27 C0", "Remove_Media List_Sequence:2"},
      {kMove, "B1 C0 D0 E0", 3, 0, 0, "B1 E0 C0 D0", "Move_Media2Ahead List_Sequence:3"},
      {kMove, "B1 C0 D0 E0", 1, 2, 0, "B1 D0 C0 E0", "Move_Media2Ahead List_Sequence:2"},
      {kMove, "B1 C0 D0 E0 F0", 4, 3, 0, "B1 C0 D0 F0 E0",
       "Move_Media2Ahead List_Sequence:4; Move_Media2Ahead List_Sequence:3; Move_Media2Ahead "
       "List_Sequence:3"},
      {kMove, "C0 D0 E0", 2, 0, 0, "C0 E0 D0",  // nothing was sung: C stays the first
       "Move_Media2Ahead List_Sequence:3; Move_Media2Ahead List_Sequence:2"},
      {kMove, "B1 C0 D0 E0", 1, 9, 0, "B1 D0 E0 C0",
       "Move_Media2Ahead List_Sequence:3; Move_Media2Ahead List_Sequence:3"},
      {kMove, "A2 C0 D0 E0", 2, 0, 0, "A2 E0 C0 D0", "Move_Media2Ahead List_Sequence:3"},
      {kMove, "B1 C0", 0, 1, 0, "B1 C0", ""},
      {kMove, "B1 C0", 5, 0, 0, "B1 C0", ""},
  };
  for (const auto& test : kCases) {
    SetQueue(test.before);
    std::string name;
    uint8_t type = 0;
    int result = test.edit == kMove ? InsertMediaEx(test.position, test.target, test.countAll, name, type)
                                    : DeleteMediaEx(test.position, test.countAll, name, type);
    // In these cases a call succeeds exactly when the database is told something, so the expected
    // text serves for both checks.
    EXPECT_EQ(result, *test.heard != 0) << test.before << ", " << test.position;
    EXPECT_EQ(Queue(), test.after) << test.before << ", " << test.position;
    EXPECT_EQ(database.Heard(), test.heard) << test.before << ", " << test.position;
  }
}

// Nobody listens, then the answer alone is lost, then it is refused.
TEST_F(SongQueueTest, ANewSongWaitsForADatabaseThatIsAwayAndIsStoredOnce) {
  static constexpr char kAppend[] = "Append_Medias Media_ID:67 Media_NO:7", kWaiting[] = "GetStandby_Medias";
  SetQueue("B1 C0");
  AppendMediaToDatabase('C', "7");
  AwaitDatabase();
  // Queued while the song itself is not stored yet. The removal must reach the database after the
  // append, or it would take away another song or none.
  DeleteDatabaseTopMedia(1);  // C begins
  // Read on the thread of the peer and written by the test.
  std::atomic<bool> isStored = false;
  const auto answer = [&isStored](const std::string& question) {
    // An empty answer is an answer that got lost: the sender cannot know whether the song was
    // stored. It therefore asks for the waiting songs first, and appends again only if C is not
    // among them.
    if (question == kAppend) return std::string();
    if (question != kWaiting || !isStored) return Number(0);
    StoredSong song = {};
    song.id = 'C';
    return Number(1) + std::string(reinterpret_cast<const char*>(&song), sizeof song);
  };
  DatabasePeer database(answer);
  std::string heard;
  const auto hears = [&](const std::string& expected) {
    // Repeated attempts come in their own time, and Heard forgets what it returns. The pieces are
    // collected until they are long enough and then compared as a whole, so a wrong or doubled
    // command shows up.
    EXPECT_TRUE(Eventually([&] {
      const std::string more = database.Heard();
      heard += more.empty() ? "" : more + "; ";
      return heard.size() >= expected.size();
    }));
    EXPECT_EQ(std::exchange(heard, ""), expected);
  };
  const std::string append = std::string(kAppend) + "; ", waiting = std::string(kWaiting) + "; ";
  UseQueryServers({"127.0.0.2"});  // it announces itself
  // Number(0) says that nothing waits, so the append is repeated and the removal follows it. In
  // the next round the list has C, and no second append may come.
  hears(append + waiting + append + "Remove_Media List_Sequence:1; ");
  isStored = true;
  AppendMediaToDatabase('C', "7");
  hears(append + waiting);
  AppendMediaToDatabase('C', "7");
  AwaitDatabase();
  DestroySongList();  // the party leaves
  EXPECT_TRUE(database.Heard().starts_with(kAppend));
  // Long enough for a further attempt to show itself: the song of a party that has left must not
  // be stored for the next one.
  SleepMs(3500);
  EXPECT_EQ(database.Heard(), "");
}

// Its number is that of its first song, which another guest has chosen too.
TEST_F(SongQueueTest, AMedleyIsMovedWithoutTheDatabase) {
  DatabasePeer database;
  SetQueue("B1 C0 D0 D0/27");
  std::string name;
  uint8_t type = 0;
  // The medley carries the number of D, which also waits as a song of its own. If the move were
  // passed on, the database would move that D.
  EXPECT_EQ(InsertMediaEx(3, 0, 0, name, type), 1);
  EXPECT_EQ(Queue(), "B1 D0/27 C0 D0");
  EXPECT_EQ(database.Heard(), "");
}

TEST_F(SongQueueTest, AClientBoxLeavesTheDatabaseToItsMainBox) {
  DatabasePeer database;
  gBoxType = kClientBox;
  SetQueue("B1 C0 D0");
  std::string name;
  uint8_t type;
  EXPECT_EQ(DeleteMediaEx(1, 0, name, type), 1);
  EXPECT_EQ(Queue(), "B1 D0");
  EXPECT_EQ(database.Heard(), "");
}

TEST_F(SongQueueTest, MovesAnEntryWithAllThatItOwns) {
  DatabasePeer database;
  SetQueue("B1 C0");
  gMobileMVMsg.serial = "1234567";
  gMobileMVMsg.pictures.files = "a.jpg|b.jpg|";
  SongEntry video = Song('V', SONGPLAY_MAKEMV);
  video.message = "生日快乐";
  InsertSongList(0, video, true);
  // Inserting takes the message out of the global and gives it to the entry. Later changes of the
  // global, like the one below, must not reach the queued video.
  EXPECT_TRUE(gMobileMVMsg.pictures.files.empty());
  gMobileMVMsg.serial = "of the next one";

  std::string name;
  uint8_t type;
  ASSERT_EQ(InsertMediaEx(2, 0, 0, name, type), 1);
  EXPECT_EQ(name, "V");
  SongEntry moved;
  // Position 1 is right behind B, where the video was moved. The text, the pictures and the serial
  // have to come along with it.
  ASSERT_EQ(GetSongListAndMessage(1, 0, moved), 1);
  EXPECT_EQ(moved.message, "生日快乐");
  ASSERT_TRUE(moved.mvMessage);
  EXPECT_EQ(moved.mvMessage->pictures.files, "a.jpg|b.jpg|");
  EXPECT_EQ(gMobileMVMsg.serial, "of the next one");
}

TEST_F(SongQueueTest, SingsAnEntryOnceMore) {
  SetQueue("A2 B1 C0");
  SongEntry again;
  again.AppID = "app";
  // Position 1 is C, counted from the playing B. The call fills in the rest of the entry from C
  // and appends it as a new one; with no song at position 9 it returns 0.
  EXPECT_EQ(AppendMediaEx(1, again), 1);
  EXPECT_EQ(again.dwSongID, uint32_t('C'));
  EXPECT_EQ(again.ActorNm, "singer of C");
  EXPECT_EQ(Queue(), "A2 B1 C0 C0");
  EXPECT_EQ(AppendMediaEx(9, again), 0);
}

TEST_F(SongQueueTest, ClosesAndShuffles) {
  SetQueue("A2 B1 C0 D0 E0");
  // Of five entries the playing one and the next two are left; the sung A and the last one go.
  DestroySongListForCloseRoom();
  EXPECT_EQ(Queue(), "B1 C0 D0");

  SetQueue("A2 C0 D0 E0");
  ReInitSongListByRandom();
  EXPECT_EQ(Queue(), "A2 C0 D0 E0") << "nothing plays";

  SetQueue("A2 B1 a0 b0 c0 d0 e0 f0 g0 h0 i0");
  ReInitSongListByRandom();
  std::string shuffled = Queue();
  EXPECT_EQ(shuffled.substr(0, 5), "A2 B1");
  // The letters of each pair stand four places apart. However the songs are mixed, these pairs
  // must keep their order, so no guest's song is pushed back without limit.
  for (const char* pair : {"ae", "bf", "cg", "dh", "ei"})
    EXPECT_LT(shuffled.find(pair[0]), shuffled.find(pair[1]));
  // A lost song would not fail the checks above when it is the second of a pair, because npos is
  // greater than any place. The count finds it.
  EXPECT_EQ(gSongs.size(), 11u);
}

TEST_F(SongQueueTest, ShowsWhatPlaysFromOutside) {
  const struct {
    const char* before;
    int advertisement;
    const char* after;
  } kCases[] = {
      {"", 0, "R1/31"},
      {"A2 B1 C0", 0, "A2 B2 R1/31 C0"},
      {"A2", 0, "A2 R1/31"},
      {"A2 C0", 0, "A2 C0"},
      {"D1/24%10 C0", 0, "R1/31 D0/24%10 C0"},  // nobody has sung the download yet
      {"A1 C0", 1, "A2 R1/31 C0"},
      {"C0 D0", 1, "R1/31 C0 D0"},
  };
  for (const auto& test : kCases) {
    SetQueue(test.before);
    // The state is not taken back inside the loop, so the cases with an advertisement have to
    // stand last.
    if (test.advertisement) SayIntervalAdPlays();
    // The song from outside enters as playing and the one before it becomes sung. When nothing
    // plays but C waits, as in "A2 C0", the queue stays as it is although the result is 1.
    EXPECT_EQ(ReplaceCurrentPlaySong(0, "R", "", 0, 'R', 1, "", SONGPLAY_CONFESS), 1);
    EXPECT_EQ(Queue(), test.after) << test.before;
  }
}

TEST_F(SongQueueTest, DropsFilmsThatWereShown) {
  SetQueue("A2 M2/22 N2/30 B1");
  // With 0 the films already shown go, while N of type 30 stays. With 1 it is the film whose
  // number is in gnMovieID, played or not; the ordinary song M with the same number stays.
  DeleteMovieNodeFromSelectedList(0);
  EXPECT_EQ(Queue(), "A2 N2/30 B1");
  SetQueue("M1/22 M0/22 N0/22 M0");
  gnMovieID = 'M';
  DeleteMovieNodeFromSelectedList(1);
  EXPECT_EQ(Queue(), "N0/22 M0");
}

// ---- Song changes

// The engine's two questions in turn, as at each song change.
std::string Change() {
  // The film question comes first and changes the queue when it finds one, so the song question is
  // asked only otherwise. A game is reported there too but counts as a song, which is why it falls
  // through.
  NextFilm film;
  if (NextMediaIsMovieOrNot(film) && film.playType != SONGPLAY_GAME) return "film " + film.name;
  NextSong song;
  if (!NextMediaEx(song)) return "nothing";
  return (song.playType == SONGPLAY_MEDLEY ? "part " : "song ") + song.name;
}

TEST_F(SongQueueTest, FindsWhatComesNext) {
  DatabasePeer database;
  const std::string kRemove = "Remove_Media List_Sequence:1";
  const struct {
    const char* before;
    const char* next;
    const char* after;
    int removals;
    int overtakes = 0;  // from this number in the database
  } kCases[] = {
      {"", "nothing", "", 0},
      {"A1 B0", "song B", "A2 B1", 1},
      {"A0 B0", "song A", "A1 B0", 1},
      {"A2 C0 D0", "song C", "A2 C1 D0", 1},
      {"A1", "nothing", "A2", 2},
      {"A1 M0/22 B0", "film M", "A2 M1/22 B0", 1},
      {"A1 P0/26 B0", "film P", "A2 P1/26%1 B0", 1},
      {"P1/26 B0", "film P", "P1/26%1 B0", 1},  // it had not started
      {"P1/26%1 B0", "song B", "P2/26%1 B1", 1},
      {"A1 G0/28 B0", "song G", "A2 G1/28 B0", 1},
      {"G0/28 B0", "song G", "G1/28 B0", 1},
      // Downloads keep the place, and are overtaken
      {"A1 D0/24%40 B0", "song B", "A2 B1 D0/24%40", 1, 2},
      {"D0/24%40", "nothing", "D1/24%40", 0},
      {"D1/24%40", "nothing", "D1/24%40", 0},
      {"D1/24%40 B0", "song B", "B1 D0/24%40", 1, 2},
      {"D1/24%40 M0/22 B0", "film M", "M1/22 D0/24%40 B0", 1, 2},
      {"A1 D0/24%40 E0/24%10 M0/22", "film M", "A2 M1/22 D0/24%40 E0/24%10", 1, 3},
      {"A1 D0/24%40 B0 M0/22", "song B", "A2 B1 D0/24%40 M0/22", 1, 2},
      {"D1/24%100 B0", "song D", "D1 B0", 1},  // complete: its own turn
      {"V1/25 B0", "song B", "V2 B1", 1},
  };
  for (const auto& test : kCases) {
    SetQueue(test.before);
    // A value that is neither 0 nor 1, so the check below shows that the change really set the
    // flag.
    gnSelectedIsHaveSong = 7;
    EXPECT_EQ(Change(), test.next) << test.before;
    EXPECT_EQ(Queue(), test.after) << test.before;
    EXPECT_EQ(gnSelectedIsHaveSong, strcmp(test.next, "nothing") != 0) << test.before;
    std::string removals;
    // A download that is not complete is overtaken. In "A1 D0/24%40 E0/24%10 M0/22" the film M is
    // number 3 in the database; it is first brought to the front and then removed as number 1, so
    // D and E stay stored.
    if (test.overtakes) removals = "Move_Media2Ahead List_Sequence:" + std::to_string(test.overtakes) + "; ";
    for (int i = 0; i < test.removals; ++i) removals += (i ? "; " : "") + kRemove;
    EXPECT_EQ(database.Heard(), removals) << test.before;
  }
}

TEST_F(SongQueueTest, TellsTheEngineAboutAFilm) {
  DatabasePeer database;
  SongEntry entry = Song('M', SONGPLAY_MOVIE);
  entry.MvUrl = "80@vsp://host/film.ts";
  entry.MvTmLen = 5400;
  entry.MvReTm = 90;
  InsertSongList(0, entry, true);
  NextFilm film;
  ASSERT_EQ(NextMediaIsMovieOrNot(film), 1);
  // Empties the queue before the film is read, so a reference into the entry would be found out.
  SetQueue("");  // what the engine was told does not depend on the entry
  EXPECT_EQ(film.url, "80@vsp://host/film.ts");
  EXPECT_EQ(film.playType, SONGPLAY_MOVIE);
  EXPECT_EQ(film.total, 5400);
  EXPECT_EQ(film.repeat, 90);
}

// ---- Medleys

SongEntry Pick(char letter, int start, int end) {
  SongEntry pick = Song(letter, SONGPLAY_MEDLEY);
  pick.szSongName.text += "(HD)";
  pick.MvTmLen = start;
  pick.MvReTm = end;
  pick.ClimaxPt = {letter, INT32_MIN, 3, 4, INT32_MAX};
  return pick;
}

TEST_F(SongQueueTest, PlaysAMedleyPartByPart) {
  DatabasePeer database;
  SetQueue("A1");
  for (char letter : {'x', 'y', 'z'}) {
    SongEntry pick = Pick(letter, 1000, 2500);
    EXPECT_EQ(AppendChuanShaoMediaEx(-1, pick), 1);
    // Position 3 is refused and leaves the picks as they were, so the list has three entries at
    // the end and not six.
    EXPECT_EQ(AppendChuanShaoMediaEx(3, pick), 0);
  }
  // The last pick gives 2, an earlier one 1 and an unknown one 0.
  EXPECT_EQ(GetCurrentChuanShaoMediaProperty('z'), 2);
  EXPECT_EQ(GetCurrentChuanShaoMediaProperty('x'), 1);
  EXPECT_EQ(GetCurrentChuanShaoMediaProperty('q'), 0);
  ASSERT_EQ(GenerateChuanShaoManageList(), 1);
  EXPECT_EQ(GenerateChuanShaoManageList(), 0) << "no picks are left";
  InsertSongList(0, Song('B'), true);
  // The name joins the parts without "(HD)" and ends with a blank. The medley is one entry of type
  // 27, so the three picks take one place in the queue.
  EXPECT_EQ(Queue(), "A1 x+y+z 0/27 B0");
  EXPECT_EQ(GetMediaProperty('y'), 1);

  // While this flag is set, a change goes to the next part and the entry stays the playing one.
  gnISAutoNextSong = 1;
  EXPECT_EQ(Change(), "part x+y+z ");
  // Times are stretched by 1.024: 1000 becomes 1024 and 2500 becomes 2560.
  EXPECT_EQ(gnChuanShaoStartLocation, 1024);
  EXPECT_EQ(gnChuanShaoEndLocation, 2560);
  EXPECT_EQ(gnClimaxPointTime[0], 'x');
  EXPECT_EQ(gnClimaxPointTime[1], 0) << "phones name any number";
  // INT32_MAX is cut to 10000, and INT32_MIN above to 0; ordinary values such as the 120 of 'x'
  // stay.
  EXPECT_EQ(gnClimaxPointTime[4], 10000);
  EXPECT_EQ(ChuanShaoJudgeOSDHideNext(), 1);
  EXPECT_EQ(Change(), "part y(HD)");
  EXPECT_EQ(CurrentMedleyPart().song.text, "y(HD)");
  EXPECT_EQ(ChuanShaoJudgeSongNumIsLast(), 0);
  EXPECT_EQ(Change(), "part z(HD)");
  EXPECT_EQ(ChuanShaoJudgeSongNumIsLast(), 1);
  gnISAutoNextSong = 0;
  // The replay flag begins the medley again at its first part and is used up by that one change.
  gnReplayFlag = 1;
  EXPECT_EQ(Change(), "part x(HD)");
  EXPECT_EQ(gnReplayFlag, 0);
  // Forgets what was heard so far, so that the next check shows the skip alone.
  database.Heard();
  EXPECT_EQ(Change(), "song B") << "a guest skips the whole medley";
  EXPECT_EQ(Queue(), "A2 x+y+z 2/27 B1");
  EXPECT_EQ(database.Heard(), "Remove_Media List_Sequence:1");
  // The limits of the last part must not cut the ordinary song that follows.
  EXPECT_EQ(gnChuanShaoEndLocation, 0);

  DestroySongList();
  EXPECT_EQ(GetChuanShaoManageListCount(), 0);
}

TEST_F(SongQueueTest, EndsAMedleyForAFilmBehindIt) {
  DatabasePeer database;
  for (bool bySkip : {true, false}) {
    SetQueue("");
    ASSERT_EQ(QueueMedley({Pick('x', 0, 1), Pick('y', 0, 1)}, "title", "user"), 1);
    InsertSongList(0, Song('M', SONGPLAY_MOVIE), true);
    EXPECT_EQ(Change(), "part x+y ");
    // After a skip the film comes at once. If the song changes by itself, part y has its turn
    // first.
    gnISAutoNextSong = !bySkip;
    if (!bySkip) {
      EXPECT_EQ(Change(), "part y(HD)");
    }
    EXPECT_EQ(Change(), "film M");
  }
}

TEST_F(SongQueueTest, CutsALongMedleyNameBetweenCharacters) {
  SongEntry first = Pick('x', 0, 1), second = first;
  first.szSongName.text = "没有名字的河没有名字的河没有名字";
  second.szSongName.text = "没有名字的河没有名字的河a没有名字";
  ASSERT_EQ(QueueMedley({first, second}, "", ""), 1);
  SongEntry medley;
  ASSERT_EQ(GetSongList(0, 0, medley), 1);
  // The first name stays whole and the second is cut behind the "a", with two dots for the rest.
  // That single letter shifts the characters behind it, so a cut at a fixed byte could split one.
  // At two bytes a character the result has 32 + 1 + 25 + 2 = 60 bytes.
  EXPECT_EQ(medley.szSongName.text, "没有名字的河没有名字的河没有名字+没有名字的河没有名字的河a..");
}

TEST_F(SongQueueTest, NamesTheSongsOfAMedleyEachInItsScript) {
  const std::string minato = "\x82\xDD\x82\xC8\x82\xC6", bada = "\xB9\xD9\xB4\xD9";
  std::vector<SongEntry> parts = {Pick('x', 0, 1), Pick('x', 0, 1), Pick('x', 0, 1)};
  // The media type of a part tells the script of its name, and the joined name gets a font switch
  // for it: #4# for Japanese, #7# for Korean, and #1# to go back.
  parts[0].szSongName.text = minato, parts[0].btMediaType = 0x10;
  parts[1].szSongName.text = bada, parts[1].btMediaType = 0x20;
  parts[2].szSongName.text = "Last Night";
  const SongName names("#4#" + minato + "#1#+#7#" + bada + "#1#+Last Night ", Script::kMixed);
  ASSERT_EQ(QueueMedley(parts, "我的串烧", ""), 1);
  SongEntry medley;
  ASSERT_EQ(GetSongList(0, 0, medley), 1);
  EXPECT_EQ(medley.szSongName, names);
  EXPECT_EQ(FromWire(ToWire(medley)).szSongName, names) << "as a client box has it";
  EXPECT_EQ((*medley.parts)[0].szSongName, SongName(minato, Script::kJapanese));
  // The switch and the six bytes of the name make nine. The tenth byte would be the first of
  // "#1#", so the cut falls before it.
  EXPECT_EQ(CutName(names, 10), "#4#" + minato) << "no half of a font switch";
  const std::string minatoInKorean = "\xAA\xDF\xAA\xCA\xAA\xC8";
  // The Korean name cannot be written in the Japanese script and drops out, which leaves the two
  // plus signs next to each other. The other way round works, because the Korean character set has
  // the Japanese letters.
  EXPECT_EQ(InScript(names, Script::kJapanese), minato + "++Last Night ") << "as phones read it";
  EXPECT_EQ(InScript(names, Script::kKorean), minatoInKorean + "+" + bada + "+Last Night ");
  gnISAutoNextSong = 1;
  Change();
  uint32_t id;
  SongName title, second;
  std::string ring;
  // While a medley plays, the title is the one that the guest gave and the second line names its
  // songs.
  ASSERT_EQ(GetPlayingMediaOsd(id, title, second, ring), 1);
  EXPECT_EQ(title, SongName("我的串烧", Script::kChinese));
  EXPECT_EQ(second, names);
  EXPECT_EQ(CurrentMedleyPart().song, SongName(minato, Script::kJapanese));
  gnISAutoNextSong = 0;
}

TEST_F(SongQueueTest, KeepsSingersThatFillTheirField) {
  for (auto [singer, kept] : {std::pair("소녀시대", "소녀시대"),
                              {"纸飞机少年合唱团", "纸飞机少年合唱团"},
                              {"a소녀시대", "a소녀시"}}) {
    SongEntry song;
    song.ActorNm = singer;
    CutToFields(song);
    // ActorNm is 16 bytes wide on the wire. The first two names are kept whole; the third has one
    // letter more in front and loses a whole character, not a single byte.
    EXPECT_EQ(song.ActorNm, kept);
    EXPECT_EQ(SongFromJson(SongToJson(song)).ActorNm, kept) << "as client boxes get it";
    // The form read back from the wire stays below the field's width, which leaves a byte for the
    // closing null.
    EXPECT_LT(FromWire(ToWire(song)).ActorNm.size(), sizeof SongWire::ActorNm);
  }
}

TEST_F(SongQueueTest, CutsThePartnersNamesBetweenFontSwitches) {
  for (size_t letters = 50; letters < 56; ++letters) {  // the switch at the end is cut at each of its bytes
    SongEntry song;
    song.MvFlg = SONGPLAY_DAMSONG;
    const std::string name(letters, 'x');
    song.szSongName = {"[精]" + Mixed({name, Script::kKorean}), Script::kMixed};
    CutToFields(song);
    // Of 55 letters 54 are left; with fewer letters at most the closing switch is lost. A half
    // switch left at the end would show up here as extra characters.
    EXPECT_EQ(InScript(song.szSongName, Script::kChinese), "[精]" + name.substr(0, 54));
    EXPECT_EQ(FromWire(ToWire(song)).szSongName, song.szSongName);
  }
}

// ---- Downloads

std::string CloudState(int percent, const char* path, int group, int id) {
  std::string record = Number(1) + Number(percent) + path;
  record.resize(108);
  return Number(1) + record + Number(group) + Number(id);
}

TEST_F(SongQueueTest, TurnsADownloadIntoASongWhenItIsComplete) {
  QueryServerInfo cloudServer = QueryServer("127.0.0.4");
  SetQueryCloudServer(&cloudServer, 1);
  std::atomic<int> percent{100};
  DatabasePeer database;
  DatabasePeer cloud([&](auto&) { return CloudState(percent, "/group7/x.mpg", 7, 4711); }, "127.0.0.4",
                     21454);
  const int64_t now = MonotonicMs() / 1000;
  // At 100 percent the downloads that other tests registered are completed and can be taken off
  // the list. The percentage is lowered only after that.
  GetDownLoadingPrecent(now + 6);  // what other tests left
  DelDownLoadListNode();
  cloud.Heard();
  percent = 40;

  SetQueue("A1 D0/24");
  InsertDownLoadingSongList('D', "100068");
  // The second registration must not add a second entry: the check below hears one question for D.
  InsertDownLoadingSongList('D', "100068");
  EXPECT_EQ(GetDownLoadingPrecent(), 0) << "it was registered just now";
  EXPECT_EQ(cloud.Heard(), "");
  // The time is passed in, so the test moves the clock forward without waiting. Directly after the
  // registration nothing is asked; a few seconds later the cloud is.
  EXPECT_EQ(GetDownLoadingPrecent(now + 7), 1);
  EXPECT_EQ(cloud.Heard(), "GetMediaDownLoadInfo SerialNo:100068 ");
  SongEntry song;
  int downloading = 0, shown = 0;
  ASSERT_EQ(GetSongList_DownLoadInfo(1, 0, song, downloading, shown), 1);
  EXPECT_EQ(downloading, 1);
  EXPECT_EQ(shown, 40);
  EXPECT_EQ(Change(), "nothing");

  percent = 100;
  database.Heard();
  // On completion the room's own database is told the path and the group. The entry loses its
  // download type and takes over the number 4711 and group 7 from the cloud.
  EXPECT_EQ(GetDownLoadingPrecent(now + 14), 1);
  EXPECT_EQ(database.Heard(), "UpdateMediaPathGroupID SerialNo:100068 GroupID:7 Path:/group7/x.mpg ");
  NextSong next;
  NextFilm film;
  EXPECT_EQ(NextMediaIsMovieOrNot(film), 0);
  ASSERT_EQ(NextMediaEx(next), 1);
  EXPECT_EQ(next.id, 4711u);
  EXPECT_EQ(next.group, 7);
  EXPECT_EQ(Queue(), "A2 D1");

  percent = 40;
  InsertDownLoadingSongList('E', "100069");
  GetDownLoadingPrecent(now + 30);
  cloud.Heard();
  SetQueue("E0/24%40");
  // 90000 seconds are more than a day, and the percentage has not moved since. The download is
  // still followed while the queue has E, and given up once the queue is empty.
  GetDownLoadingPrecent(now + 90000);
  EXPECT_EQ(cloud.Heard(), "GetMediaDownLoadInfo SerialNo:100069 ") << "somebody waits for it";
  SetQueue("");
  GetDownLoadingPrecent(now + 90010);
  EXPECT_EQ(cloud.Heard(), "") << "it does not get further, and its party has gone";

  SetQueue("E0/24%10");  // nobody knows this download any more
  // Just asking about a download that is not registered shows 100 percent and turns the entry into
  // an ordinary song, so it cannot block its place forever.
  ASSERT_EQ(GetSongList_DownLoadInfo(0, 0, song, downloading, shown), 1);
  EXPECT_EQ(shown, 100);
  EXPECT_EQ(Queue(), "E0");
}

// ---- Start

std::string RecordsOf(std::string_view letters) {
  std::string reply = Number(int(letters.size()));
  for (const char letter : letters) {
    std::string record = Number(letter) + '\x21' + '\x03' + letter;
    record.resize(36);
    record += Song(letter).szMediaSerialNo;
    record.resize(44);
    record += "沈青禾";
    record.resize(76);
    reply += record;
  }
  return reply;
}

TEST_F(SongQueueTest, LoadsWhatTheRoomHadBefore) {
  DatabasePeer database(
      [](const std::string& question) { return RecordsOf(question == "GetPlaying_Medias" ? "PQ" : "ABC"); });
  gRoom.Opens();
  EXPECT_EQ(CreateSongList(), 1);
  // Only the first of the two playing songs is taken over, and it waits like the others until the
  // engine asks for it.
  EXPECT_EQ(Queue(), "P0 A0 B0 C0");
  SongEntry song;
  ASSERT_EQ(GetSongList(1, 0, song), 1);
  EXPECT_EQ(song.szMediaSerialNo, "100065");
  EXPECT_EQ(song.ActorNm, "沈青禾");
  EXPECT_EQ(song.btMediaType, 0x21);
  EXPECT_EQ(song.btMediaGroup, 3);
  EXPECT_FALSE(AreOthers(GetStoredSongs()));
  // Merging the same songs again must not double them.
  ReCreateSongListEx(GetStoredSongs());
  EXPECT_EQ(Queue(), "P0 A0 B0 C0");
  database.Heard();
  EXPECT_EQ(Change(), "song P");
  // Puts P back among the waiting songs, so the next change starts it a second time. As P came
  // from the playing list, no removal is sent until A begins; otherwise A would vanish from the
  // database too early.
  EXPECT_TRUE(ReturnPlayingSong()) << "no video server answers";
  EXPECT_EQ(Change(), "song P");
  EXPECT_EQ(database.Heard(), "") << "it has gone from the waiting ones long ago";
  EXPECT_EQ(Change(), "song A");
  EXPECT_EQ(database.Heard(), "Remove_Media List_Sequence:1");
}

TEST_F(SongQueueTest, KnowsTheNextPartyByItsSongs) {
  constexpr uint32_t kNumberOfFinishedDownload = 4711;
  const struct {
    const char* before;
    const char* stored;
    bool areOthers;
    const char* after;
  } kCases[] = {
      {"A2 B1 C0", "CDE", false, "A2 B1 C0 D0 E0"},
      {"B1 X0", "X", false, "B1 X0"},
      {"B1 D0/24%40", "D", false, "B1 D0/24%40"},
      {"A2 B1 C0", "", false, "A2 B1 C0"},
      {"A2 B1", "B", false, "A2 B1"},  // the database has missed that it began
      {"A2 B2", "AB", false, "A2 B2 A0"},
      {"A2 B2", "BD", true, "A2 B2 D0"},  // others sing it, too
      {"A2 B1 C0", "DE", true, "A2 B1 C0 D0 E0"},
      {"A2 B1 C0", "AE", true, "A2 B1 C0 A0 E0"},  // others like it, too
      {"A2 B1", "D", true, "A2 B1 D0"},
      {"B1 M0/27", "M", true, "B1 M0/27 M0"},  // the database knows no medleys
      {"", "D", true, "D0"},
  };
  std::string stored;
  DatabasePeer database([&stored](const std::string&) { return RecordsOf(stored); });
  for (const auto& test : kCases) {
    SetQueue(test.before);
    for (SongEntry& song : gSongs) {
      // Gives the entry another number than the stored 'X', as after a finished download. The
      // serial is still the same, and the song must be recognised and not added twice.
      if (song.szSongName.text == "X") song.dwSongID = kNumberOfFinishedDownload;
    }
    stored = test.stored;
    const auto songs = GetStoredSongs();
    // Has to be asked before the merge, which changes the queue that it compares. C waits here and
    // is stored in "CDE", so it is the same party; "DE" lacks C, so other guests have come. An
    // empty store proves nothing and counts as the same party.
    EXPECT_EQ(AreOthers(songs), test.areOthers) << test.before << ", " << test.stored;
    ReCreateSongListEx(songs);
    EXPECT_EQ(Queue(), test.after) << test.before << ", " << test.stored;
  }
}

// ---- Wire forms

TEST_F(SongQueueTest, EachFieldHasItsPlaceOnTheWire) {
  const struct {
    const char* name;
    size_t offset, expected;
  } kFields[] = {
#define FIELD(name, offset) {#name, offsetof(SongWire, name), offset}
      FIELD(dwSongID, 0),      FIELD(szMediaSerialNo, 4), FIELD(szSongName, 14), FIELD(singers, 76),
      FIELD(btMediaType, 108), FIELD(btMediaGroup, 109),  FIELD(bIsPlayed, 112), FIELD(messagePointer, 116),
      FIELD(nLang, 120),       FIELD(RingID, 124),        FIELD(ActorNm, 152),   FIELD(UserNm, 168),
      FIELD(NickNm, 200),      FIELD(UserID, 232),        FIELD(AppID, 236),     FIELD(UrNmID, 300),
      FIELD(SScore, 364),      FIELD(MvFlg, 368),         FIELD(MvUrl, 372),     FIELD(MvTmLen, 628),
      FIELD(MvReTm, 632),      FIELD(LdPt, 636),          FIELD(ClimaxPt, 640),  FIELD(mvMessagePointer, 660),
      FIELD(nextPointer, 664), FIELD(medleyPointer, 668),
#undef FIELD
  };
  // Boxes exchange this structure as raw bytes, so a moved field would be misread by the other
  // side. The pointer fields take four bytes, as the step from 116 to 120 shows.
  for (const auto& field : kFields) EXPECT_EQ(field.offset, field.expected) << field.name;
  EXPECT_EQ(offsetof(ActorWire, count), 16u);

  SongEntry song = Song('W', SONGPLAY_MOVIE);
  // The name field reaches from byte 14 to 76, which is 62 bytes with the null. The last character
  // no longer fits behind 60 letters, so the wire form keeps exactly 60.
  song.szSongName.text = std::string(60, 'x') + "河";  // no half character at the end
  song.singers = {"one", "two"};
  song.SScore = 87;
  song.ClimaxPt = {1, 2, 3, 4, 5};
  for (const SongEntry& back : {FromWire(ToWire(song)), SongFromJson(SongToJson(song))}) {
    EXPECT_EQ(back.dwSongID, song.dwSongID);
    // Compares only the 60 letters, because the two forms may differ in what follows them.
    EXPECT_EQ(back.szSongName.text.substr(0, 60), std::string(60, 'x'));
    EXPECT_EQ(back.singers, song.singers);
    EXPECT_EQ(back.SScore, 87u);
    EXPECT_EQ(back.MvFlg, SONGPLAY_MOVIE);
    EXPECT_EQ(back.ClimaxPt, song.ClimaxPt);
  }
  EXPECT_EQ(FromWire(ToWire(song)).szSongName.text.size(), 60u);
  // A client box takes the list as a whole: what is not in it disappears, and an empty one clears
  // the queue.
  CliendBoxUpdateSongList({ToWire(song)});
  EXPECT_EQ(gSongs.size(), 1u);
  CliendBoxUpdateSongList({});
  EXPECT_EQ(Queue(), "");
}

// ---- Questions

TEST_F(SongQueueTest, AnswersByPosition) {
  SetQueue("D1/24%10 B0 C0");
  SongEntry song;
  // The download in front does not play, so position 0 has no song, while the waiting songs still
  // begin at 1.
  EXPECT_EQ(GetSongList(0, 0, song), 0);
  EXPECT_EQ(GetSongList(1, 0, song), 1);
  SetQueue("A2 B1 C0 D0");
  // Without the sung A there are three entries, with it four. The second argument of
  // GetMediaStatus makes the same difference: position 0 is B in one count and A in the other.
  EXPECT_EQ(GetSongListTotalCount(0), 3);
  EXPECT_EQ(GetSongListTotalCount(1), 4);
  EXPECT_EQ(GetMediaStatus(0, 0), CHAIN_PLAYING);
  EXPECT_EQ(GetMediaStatus(0, 1), CHAIN_PLAYED);
  EXPECT_EQ(GetMediaStatus(3, 0), -1);
  // Turns a position among all entries into one among the waiting songs, both from 0: D is 3 and
  // becomes 1. The sung A has no such place.
  EXPECT_EQ(MediaChainA2S(3), 1);
  EXPECT_EQ(MediaChainA2S(0), -1);
  const struct {
    int number;
    const char* name;
  } kWaiting[] = {{0, "C"}, {1, "C"}, {2, "D"}, {3, ""}};
  for (const auto& test : kWaiting) {
    // The numbers 0 and 1 both mean the first waiting song. Past the last one the call returns 0.
    EXPECT_EQ(GetStandByMedia(test.number, song), *test.name != 0) << test.number;
    if (*test.name) {
      EXPECT_EQ(song.szSongName.text, test.name);
    }
  }
  // The last song chosen gives 2 and another one in the queue 1. On a client box the last chosen
  // is the one that it remembers, even before it is in the list, so D falls back to 1.
  EXPECT_EQ(GetMediaProperty('D'), 2);
  EXPECT_EQ(GetMediaProperty('C'), 1);
  EXPECT_EQ(GetMediaProperty('X'), 0);
  EXPECT_EQ(GetMediaProperty('A'), 0) << "it was sung";
  gBoxType = kClientBox;
  giLastTimeAppendSongID = 'X';
  EXPECT_EQ(GetMediaProperty('X'), 2) << "just chosen here";
  EXPECT_EQ(GetMediaProperty('D'), 1);
}

TEST_F(SongQueueTest, ScoresTheSongThatPlays) {
  std::string appId, urNmId, actor, name;
  uint8_t type;
  // With no song playing there is no entry to take the score, so the call returns 0.
  EXPECT_EQ(InsertSongScoreAndGetID(90, appId, urNmId), 0);
  SetQueue("A2 B1 C0");
  EXPECT_EQ(InsertSongScoreAndGetID(90, appId, urNmId), 1);
  EXPECT_EQ(appId, "0");
  // The score is kept in the playing entry itself, and the ids returned belong to the same entry.
  EXPECT_EQ(GetPlayingMediaNode()->SScore, 90u);
  EXPECT_EQ(GetCurrentAndNextSongInfo(appId, urNmId, actor, name, type, kNextSong), 1);
  EXPECT_EQ(name, "C");
  SetQueue("A2 B1");
  // B is the last song here. The texts still hold what the call before wrote, so the result is
  // what counts.
  EXPECT_EQ(GetCurrentAndNextSongInfo(appId, urNmId, actor, name, type, kNextSong), 0);
}

}  // namespace
}  // namespace ktv
