// What phones put over the video: how their texts are read, and that each of them is seen and goes again.
#include "osd/phones/phone_overlays.h"

#include <gtest/gtest.h>

#include "device/event.h"
#include "ktv/confession.h"
#include "ktv/engine/score_switch.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/player/other_videos.h"
#include "ktv/queue.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/score_state.h"
#include "osd/drawing.h"
#include "osd/phones/barrage.h"
#include "osd/phones/gifts.h"
#include "osd/phones/greeting.h"
#include "osd/phones/phone_cards.h"
#include "osd/phones/phone_message_card.h"
#include "osd/phones/phone_pictures.h"
#include "osd/phones/phone_texts.h"
#include "osd/plane.h"
#include "widget/messages.h"
#include "widget/picture_files.h"

namespace ktv {
namespace {

using Texts = std::vector<std::string>;

// ---- Texts

TEST(PhoneTexts, AreTakenApart) {
  // Items stand between bars. What comes before the first bar and after the last is dropped: of
  // x|a|tab|b|rest remain a, the tab and b. A tab counts as an item and is counted once more in
  // tabs. With a single bar there is no item.
  const struct {
    const char* text;
    Texts items;
    int tabs;
  } lists[] = {{"|a||b|", {"a", "", "b"}, 0},
               {"x|a|\t|b|rest", {"a", "\t", "b"}, 1},
               {"a|b", {}, 0},
               {"|\x81|x|", {"\x81|x"}, 0}};  // the second byte of a character looks like a bar
  for (const auto& list : lists) {
    const PhoneItems found = KROsdAnalysisStrMsg(list.text);
    EXPECT_EQ(found.items, list.items) << list.text;
    EXPECT_EQ(found.tabs, list.tabs) << list.text;
  }

  const auto bullet = ReadComment("77:BarId:12 Pid:0  Text:|#ff0000,40,a,b|  Pic:p.png  Point:1,2  Bg:b.png");
  ASSERT_TRUE(bullet);
  EXPECT_TRUE(bullet->isBullet);
  EXPECT_EQ(bullet->bar, 12);
  // The four fields are joined so that one comparison covers them all: words with their bars,
  // picture, point and background.
  EXPECT_EQ(bullet->words + bullet->picture + bullet->point + bullet->background,
            "|#ff0000,40,a,b|p.png1,2b.png");
  // Pid 1 is a banner and Pid 0 a bullet comment. Without BarId the bar is 0, and an empty
  // background is allowed.
  const auto banner = ReadComment("77:Pid:1  Text:x  Pic:y  Point:1,2  Bg:");
  EXPECT_TRUE(banner && !banner->isBullet && banner->bar == 0);
  EXPECT_FALSE(ReadComment("77:Text:x  Pid:0  Pic:y  Point:1,2  Bg:")) << "another order";
  EXPECT_FALSE(ReadComment("77:Pid:0  Text:x  Pic:y  Bg:")) << "no place";

  // Only the first two commas separate; those after them belong to the words.
  const auto words = ReadStyledWords("#f80,40,one,two");
  ASSERT_TRUE(words) << "a short colour";
  EXPECT_EQ(words->size, 40);
  EXPECT_EQ(words->words, "one,two");
  // An empty size is refused, while a written 0 is taken.
  EXPECT_FALSE(ReadStyledWords("#ff8000,,x"));
  EXPECT_TRUE(ReadStyledWords("#ff8000,0,x")) << "a bullet comment has a least size";

  // Reading stops at the end of the line, and the prefix needs its colon.
  EXPECT_EQ(ReadRanking("78:Text:|a,1|\nmore"), "|a,1|");
  EXPECT_EQ(ReadRanking("78 Text:|a,1|"), "");
  // Number 79 is shared by user texts and gift texts. The Type field makes it a user text.
  EXPECT_TRUE(IsUserText("79:Type:2  Text:x"));
  EXPECT_FALSE(IsUserText("79:Name:x"));
  EXPECT_FALSE(ReadUserText("79:Type:2  Text:x  TPoint:1"));
  EXPECT_EQ(ReadGiftText("79:Name:n  Text:t  Pic1:a  Pic2:b")->secondPicture, "b");
}

// The numbers say how much each line may hold. For nine, eight Chinese characters pass whole,
// while nine are cut to seven and three dots. Where there are two lines, what does not fit into
// the first goes on in the second, and only the last line gets dots.
TEST(PhoneTexts, OfAUserAreCutBetweenCharacters) {
  const struct {
    const char* words;
    std::vector<int> characters;
    Texts lines;
  } cases[] = {{"一二三四五六七八", {9}, {"一二三四五六七八"}},
               {"一二三四五六七八九", {9}, {"一二三四五六七..."}},
               {"a一二三四五六七八", {9}, {"a一二三四五六七..."}},
               {"a一二", {1, 1}, {"a一", "二"}},
               {"안녕 Björk님", {9}, {"안녕 Björk님"}},
               {"서울에서온친구입니다", {9}, {"서울에서온친구..."}},
               {"一二三四五六七八九十", {3, 3}, {"一二三", "四五六七..."}},
               {"一二三四五六七八九十", {50, 50}, {"一二三四五六七八九十", "..."}}};
  for (const auto& c : cases) EXPECT_EQ(SplitUserWords(c.words, c.characters), c.lines) << c.words;
}

TEST(PhoneTexts, TooManyCommentsAreRefusedAndNothingElse) {
  // Refused for its length. The limit of 100 tested below concerns comments and lets a ranking
  // through even then.
  EXPECT_EQ(EnCaiCaiMsg({kRanking, std::string(1024, 'x')}), 0);
  while (GetCaiCaiMsgSize() < 100) ASSERT_EQ(EnCaiCaiMsg({kComment, "77:"}), 1);
  EXPECT_EQ(EnCaiCaiMsg({kComment, "77:"}), 0);
  EXPECT_EQ(EnCaiCaiMsg({kRanking, "78:"}), 1);
  Plane plane;
  StartPhoneTexts();
  // The queued comments have nothing after their number and cannot be shown. They must be dropped
  // at once instead of each taking up the time of a banner.
  EXPECT_TRUE(plane.Until([] { return GetCaiCaiMsgSize() == 0; })) << "none of them holds up the others";
}

// The peer stands in for a phone and serves two plain pictures of 200 x 100. Their colour bytes
// run blue, green, red, so 00 00 FF is red. Other paths are not found, which the tests use for
// missing files. The addresses are built from the peer, so it has to be declared before them.
class PhoneOverlays : public testing::Test {
 protected:
  Plane plane;
  tests::HttpPeer phone{[](const tests::HttpRequest& request) {
    if (request.path == "/red.bmp") return tests::HttpReplyText(Bitmap(200, 100, "\0\0\xFF"));
    if (request.path == "/blue.bmp") return tests::HttpReplyText(Bitmap(200, 100, "\xFF\0\0"));
    return tests::HttpNotFound();
  }};
  const std::string red = phone.Url("/red.bmp"), blue = phone.Url("/blue.bmp");
  static constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

  bool Shows(int x, int y, uint32_t colour, const char* picture = nullptr) {
    return plane.Until([=, this] { return plane.At(x, y) == colour; }, picture);
  }
  // Also true for a slot that was not shown at all, so a test has to see the picture first for
  // this to mean anything.
  bool Goes(int slot) {
    return plane.Until([=] { return !IsShown(slot); });
  }
};

// The plane has two thirds of the design's scale, so the sender at (60, 448) begins near (40, 300)
// and the point (60, 330) lies inside its picture.
TEST_F(PhoneOverlays, ACommentSlidesInWithItsBubble) {
  StartPhoneTexts();
  EnCaiCaiMsg({kComment, "77:Pid:1  Text:|#ffffff,40,好听|  Pic:" + red + "  Point:60,448  Bg:" + blue});
  // At the TV's scale: the sender from (60, 448), the bubble behind from (120, 448).
  EXPECT_TRUE(Shows(60, 330, kRed, "comment"));
  EXPECT_TRUE(Shows(200, 330, kBlue));
  // Zero in the place makes the comment invalid. The first banner has to go, the queue has to
  // become empty, and still nothing new may be shown.
  EnCaiCaiMsg({kComment, "77:Pid:1  Text:|#ffffff,40,好听|  Pic:" + red + "  Point:0,300  Bg:" + blue});
  EXPECT_TRUE(Goes(OSDNODE_USERMSG));
  EXPECT_TRUE(plane.Until([] { return GetCaiCaiMsgSize() == 0; }));
  EXPECT_FALSE(IsShown(OSDNODE_USERMSG)) << "without a place it is refused";
}

TEST_F(PhoneOverlays, GoWithTheParty) {
  StartPhoneTexts();
  StartPhonePictures();
  // More than a minute of comments, and pictures without end.
  for (int n = 0; n < 12; ++n)
    EnCaiCaiMsg({kComment, "77:Pid:1  Text:|#ffffff,40,好听|  Pic:" + red + "  Point:60,448  Bg:" + blue});
  MobilePicMsg pictures;
  for (int n = 0; n < 20; ++n) pictures.files += red + "|";
  ShowPhonePictures(pictures);
  KROsdDispGreetingMsg("你好");
  // All three slots must agree, so one that lingers or has not come yet keeps the wait going.
  const auto areShown = [](bool shown) {
    return IsShown(OSDNODE_USERMSG) == shown && IsShown(OSDNODE_MOBILEPIC) == shown &&
           IsShown(OSDNODE_GREETING) == shown;
  };
  EXPECT_TRUE(plane.Until([&] { return areShown(true); }));
  ClearPhoneOverlays();
  // The comments that still wait have to go as well, or the next of them would be shown to the
  // next party.
  EXPECT_TRUE(plane.Until([&] { return areShown(false) && GetCaiCaiMsgSize() == 0; }));
}

// ---- Bullet comments

TEST_F(PhoneOverlays, ABulletCommentRunsThroughWithoutCatchingUp) {
  BarrageComment last;
  // The one ahead must have travelled more than its width and 20 pixels: 300 + 20 = 320 is not yet
  // enough, 321 is. A follower that is quicker is refused even then, and one of equal speed is
  // allowed.
  last.width = 300;
  last.travelled = 320;
  EXPECT_FALSE(MayFollow(last, 1)) << "it leaves no room yet";
  last.travelled = 321;
  EXPECT_TRUE(MayFollow(last, 1));
  EXPECT_FALSE(MayFollow(last, 3)) << "the quicker one would catch up";
  last.speed = 3;
  EXPECT_TRUE(MayFollow(last, 3));

  tests::DatabasePeer venue;  // has no styles
  tests::UseQueryServers({"127.0.0.2"});
  StartPhoneTexts();
  KRBarrageThread();
  EnCaiCaiMsg({kComment, "77:Pid:0  Text:|#ff0000,20,a|  Pic:" + red + "  Point:0,0  Bg:"});
  // The comment is awaited first in the count and then on the screen. Only then does an empty slot
  // with a count of 0 mean that it has run through.
  EXPECT_TRUE(plane.Until([] { return BarrageCount() == 1; }));
  EXPECT_TRUE(plane.Until([] { return IsShown(OSDNODE_BARRAGE); }));
  EXPECT_TRUE(Goes(OSDNODE_BARRAGE));
  EXPECT_EQ(BarrageCount(), 0);
}

// ---- Greetings

TEST_F(PhoneOverlays, AGreetingHasFacesAndTwoLines) {
  // Known names in brackets become faces, and unknown ones such as [abc] stay as words. The text
  // is too long for one line, so the last face has to end up in the second, and neither line may
  // be wider than 947.
  const auto lines = KROsdAnalysisGreetingMsg("[笑脸][abc]一二三四五六七八九十一二三四五六七八[白眼]");
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0].pieces[0].face, 0);
  EXPECT_EQ(lines[0].pieces[1].words.substr(0, 5), "[abc]");
  EXPECT_EQ(lines[1].pieces.back().face, 35);
  for (const GreetingLine& line : lines) EXPECT_LE(line.width, 947);
  EXPECT_EQ(KROsdGetFaceImgIndex("[笑话]"), -1);
  // Words are broken at spaces. In the second greeting a face stands between the words instead,
  // and the name must still move down whole.
  for (const char* greeting : {"Happy birthday, dear Bartholomew Featherstonehaugh",
                               "Happy birthday, dear[笑脸]Bartholomew Featherstonehaugh"}) {
    const auto words = KROsdAnalysisGreetingMsg(greeting);
    ASSERT_EQ(words.size(), 2u) << greeting;
    EXPECT_TRUE(words[1].pieces[0].words.starts_with("Bartholomew")) << greeting;
  }
  for (const char* greeting : {"Freund Schröéяčder", "서울에서 온친구입니다"}) {
    // Points at the last word, behind the only space. The string built from greeting up to this
    // place is the part that has to remain.
    const std::string_view word = strchr(greeting, ' ') + 1;
    const OsdTextStyle style = {.size = 40};
    const int first = OsdTextWidth(std::string(greeting, word.data()), style);
    // Tries the widths from the first part alone up to just below the whole text, in steps of 5.
    // At each of them the last word must be left out whole, although its letters come from several
    // scripts and could be measured in separate runs.
    for (int width = first; width < OsdTextWidth(greeting, style); width += 5)
      ASSERT_EQ(FitOsdWords(greeting, style, width).text, std::string(greeting, word.data())) << width;
  }

  StartGreetings();
  // A null greeting is refused with 0 and must not reach the text routines.
  EXPECT_EQ(KROsdDispGreetingMsg(nullptr), 0);
  KROsdDispGreetingMsg("生日快乐");
  plane.Save("greeting");
  // Not waited for: the greeting has to be in its slot by now.
  EXPECT_TRUE(IsShown(OSDNODE_GREETING));
  EXPECT_TRUE(Goes(OSDNODE_GREETING));
}

// ---- Gifts

using Entries = std::vector<std::pair<std::string, std::string>>;

// A pack is a count of four bytes, then 72 bytes for each entry, then the data. An entry has a
// name filled up with zeros to 64 bytes, the size and the offset from the start of the pack. With
// three entries the data begins at 4 + 3 * 72 = 220.
std::string Pack(const Entries& entries) {
  std::string head = tests::Number(int32_t(entries.size())), data;
  for (const auto& [name, bytes] : entries) {
    std::string field = name;
    field.resize(64);
    head += field + tests::Number(int32_t(bytes.size())) +
            tests::Number(int32_t(4 + 72 * entries.size() + data.size()));
    data += bytes;
  }
  return head + data;
}

TEST(GiftPacks, AreReadWithinTheirBounds) {
  const std::string pack = Pack({{"empty", ""}, {"Data.json", "{}"}, {"a", "xyz"}});
  // Names are found whatever their case.
  EXPECT_EQ(getFileBuffFromPack("data.JSON", pack), "{}");
  EXPECT_EQ(getFileBuffFromPack("a", pack), "xyz");
  for (const char* name : {"empty", "b", ""}) EXPECT_EQ(getFileBuffFromPack(name, pack), "") << name;
  // The data of a ends the pack, so each shorter piece lacks at least its last byte. A partial
  // file must not be returned.
  for (size_t size = 0; size < pack.size(); ++size)
    EXPECT_EQ(getFileBuffFromPack("a", pack.substr(0, size)), "") << size;
  // The size field of the third entry, which is a: 4 for the count, 144 for two entries and 64 for
  // its name make 212. The offset follows at 216.
  constexpr size_t kLength = 4 + 2 * 72 + 64, kOffset = kLength + 4;
  // INT32_MAX added to a valid offset or size no longer fits into 32 bits. A count that is too
  // large still finds a, which lies within the pack, whereas a negative one finds nothing.
  for (int32_t bad : {-1, INT32_MIN, INT32_MAX}) {
    for (size_t at : {size_t{0}, kLength, kOffset})
      EXPECT_EQ(getFileBuffFromPack("a", std::string(pack).replace(at, 4, tests::Number(bad))),
                at == 0 && bad > 0 ? "xyz" : "");
  }
}

TEST(GiftPacks, DescriptionsAreUtf8OrGbk) {
  const std::string utf8 = reinterpret_cast<const char*>(u8"{\"a\":\"好\"}");
  // The literal is in the two-byte code page. All three forms, also the one with the UTF-8 mark,
  // must give the same text in that code page.
  for (const std::string& text : {std::string("{\"a\":\"好\"}"), utf8, "\xEF\xBB\xBF" + utf8})
    EXPECT_EQ(ReadDescription(text)["a"].Text(), "好");
  EXPECT_FALSE(ReadDescription("\xFF\xFE{"));
}

TEST_F(PhoneOverlays, GiftsPlayTheirFramesAndWhatIsBrokenIsLeftOut) {
  const std::string picture = Bitmap(90, 90, "\0\0\xFF\xFF"), banner = Bitmap(300, 90, "\xFF\0\0\xFF");
  const std::string frames =
      R"("realmap":[{"pos":"300,300","name":"f","show":1},{"pos":"300,300","name":"F"}])";
  const std::string words = R"("bottom":{"pos":"900,300","name":"b"},"font":{"size":"24","color":"ffffff"})";
  // The first name is the list of gifts and the others are packs. Gift 2 has a picture cut off
  // after 200 bytes. Gift 3 uses the same pack as gift 1 but with the other type.
  const std::map<std::string, std::string> files = {
      {"d:/kavimor/ktvgift/data.json",
       R"([{"gift_id":1,"gift_type":0,"gift_times":1,"gift_path":"whole"},
           {"gift_id":2,"gift_type":0,"gift_times":1,"gift_path":"no_picture"},
           {"gift_id":3,"gift_type":1,"gift_times":1,"gift_path":"whole"}])"},
      {"whole", Pack({{"Data.json", "{" + frames + "," + words + "}"}, {"f", picture}, {"b", banner}})},
      {"no_picture", Pack({{"Data.json", "{" + frames + "}"}, {"f", picture.substr(0, 200)}})}};
  tests::DatabasePeer venue([&](const std::string& question) {
    for (const auto& [name, bytes] : files) {
      // The space after the name makes sure that the whole path is matched and not just its
      // beginning.
      if (question.find("FilePath:" + name + " ") != question.npos)
        return tests::Number(int32_t(bytes.size())) + bytes;
    }
    return tests::Number(0);
  });
  tests::UseQueryServers({"127.0.0.2"});
  // In turn: no JSON, no id, an unknown type, and a type that differs from the one the list gives
  // gift 1.
  for (const char* bad :
       {"no json", R"({"ntype":0})", R"({"ntype":3,"dataid":1})", R"({"ntype":1,"dataid":1})"})
    EXPECT_FALSE(ParseGiftMsg(bad)) << bad;
  for (int id : {2, 3}) {
    auto gift =
        ParseGiftMsg("{\"ntype\":" + std::to_string(id - 2) + ",\"dataid\":" + std::to_string(id) + "}");
    ASSERT_TRUE(gift);
    EXPECT_FALSE(InitGiftNode(*gift)) << id;
  }
  ShowGiftThread();
  AppendGiftNode(R"({"ntype":0,"dataid":1,"ntext":"a"})");
  // The frame at 300,300 begins at 300 * 2/3 = 200 and, with the ten lines added, at 210, so this
  // point is ten pixels inside. The banner at 900 begins at 600.
  EXPECT_TRUE(Shows(210, 220, kRed, "gift"));
  EXPECT_EQ(plane.At(602, 220), kBlue) << "its banner";
  EXPECT_TRUE(Goes(OSDNODE_GIFT2)) << "the second frame has none";
  EXPECT_TRUE(Goes(OSDNODE_GIFT));
}

// ---- Pictures and messages

TEST_F(PhoneOverlays, PicturesComeOneAfterAnotherUntilOthersCome) {
  gIsScoreThread = 1;
  StartPhonePictures();
  MobilePicMsg pictures;
  // The empty name between the two bars is dropped. The missing file still counts, because only
  // loading it shows that it is not there.
  pictures.files = phone.Url("/missing.bmp") + "||" + red + "|";
  EXPECT_EQ(PictureFiles(pictures).size(), 2u);
  pictures.files = red + "|" + blue + "|";
  ShowPhonePictures(pictures);
  EXPECT_TRUE(Shows(640, 360, kRed));
  // The picture keeps its 200 pixels and is centred, so it reaches from x 540 to 739, and 530 lies
  // just outside.
  EXPECT_EQ(plane.At(530, 360), 0xFF000000) << "not enlarged, on black";
  // Scoring rests through a counter of its own while pictures are up, and the counter is back at 0
  // after they have gone.
  EXPECT_EQ(gScoringRests, 1);
  EXPECT_EQ(gIsScoreThread, 1) << "the guests' switch stays as they see it";
  pictures.files = blue;
  // New pictures replace those under way, including the ones still waiting.
  ShowPhonePictures(pictures);
  EXPECT_TRUE(plane.Until([&] { return plane.At(640, 360) == kBlue; }, nullptr, 4000)) << "at once";
  EXPECT_TRUE(Goes(OSDNODE_MOBILEPIC));
  EXPECT_EQ(gScoringRests, 0);
  gIsScoreThread = 0;
}

TEST_F(PhoneOverlays, APhotoOfTwelveMillionPixelsFillsTheTv) {
  auto halves = [](int x, int) { return x < 2000 ? kRed : kBlue; };
  const std::string jpeg = JpegOf(Pixels(4000, 3000, halves)), png = PngOf(Pixels(4000, 400, halves));
  // With 12.8 million pixels it is larger than the photo and has to be refused, while the photo of
  // 12 million is shown.
  const std::string larger = PngOf(Pixels(4000, 3200, kRed));
  tests::HttpPeer camera([&](const tests::HttpRequest& request) {
    return tests::HttpReplyText(request.path == "/a.jpg" ? jpeg : request.path == "/a.png" ? png : larger);
  });
  EXPECT_FALSE(LoadOsdPicture(camera.Url("/b.png"))) << "it would stand in memory whole";
  const MemoryDC panorama = LoadOsdPicture(camera.Url("/a.png"));
  ASSERT_TRUE(panorama);
  // The panorama is reduced to fit: 4000 x 400 becomes 1920 x 192, so this point lies near its
  // lower right corner, in the blue half.
  EXPECT_EQ(*PixelsOf(panorama.get(), 1900, 190), kBlue);
  StartPhonePictures();
  MobilePicMsg pictures;
  pictures.files = camera.Url("/a.jpg");
  ShowPhonePictures(pictures);
  // At 720 lines a picture of 4:3 is 960 wide and reaches from x 160 to 1119. Both points lie ten
  // pixels inside its sides. JPEG does not keep colours exactly, so only the upper four bits of
  // each are compared.
  EXPECT_TRUE(plane.Until(
      [&] { return (plane.At(170, 5) & 0xF0F0F0) == 0xF00000 && (plane.At(1110, 715) & 0xF0F0F0) == 0xF0; }));
}

// The short show time keeps the tests from waiting long for a message to end.
PhoneVoiceMsg Message(int type, const std::string& address, const std::string& text = "") {
  PhoneVoiceMsg message;
  message.nMsgType = type;
  message.Addr = address;
  message.TextInfo = text;
  message.UserName = "小林";
  message.ShowTime = 1;
  return message;
}

TEST_F(PhoneOverlays, MessagesPlayInTheirOrderAndAReplaySaysWhatFails) {
  // The static makes the queue only once in the process, even if the test is repeated.
  static const int ready = KM_InitMsgQueue(&km_mg_msgs, 160);
  ASSERT_TRUE(ready);
  ClearIPhoneVoiceMsg();
  KRPhoneMsgPlayThread();
  IphoneVoiceListInsert(Message(kPictureMsg, phone.Url("/missing.bmp")));
  IphoneVoiceListInsert(Message(kPictureMsg, red));
  IphoneVoiceListInsert(Message(kTextMsg, "", "祝你生日快乐"));
  // Wakes the player once all three are in the list. The picture that cannot be loaded must not
  // stop the two behind it.
  SetEvent(PhoneMsgPlayEvent);
  EXPECT_TRUE(Shows(295, 250, kRed, "message")) << "in the card's middle";
  EXPECT_EQ(gnPhoneMsgPlayStatus, kPhoneMsgPicture);
  EXPECT_TRUE(plane.Until([] { return gnPhoneMsgPlayStatus == kPhoneMsgText; }));
  EXPECT_TRUE(plane.Until([] { return gnPhoneMsgPlayStatus == 0; }));
  EXPECT_FALSE(IsShown(OSDNODE_PHONEMSG));

  KMMsg message;
  // Empties the queue, so that the message read below can only come from the replay.
  while (KM_PeekMessage(&message, nullptr)) {
  }
  KRPhoneMsgReplay(Message(kPictureMsg, ""));
  ASSERT_TRUE(plane.Until([&] { return KM_PeekMessage(&message, nullptr) != 0; }));
  EXPECT_EQ(message.code, WM_DRAW_MESSAGEBOX);
  EXPECT_STREQ(reinterpret_cast<char*>(message.wParam), "文件路径为空!");
  // The text travels as a heap string in wParam, and whoever takes the message frees it.
  free(reinterpret_cast<void*>(message.wParam));
  ClearIPhoneVoiceMsg();
}

TEST_F(PhoneOverlays, AVoiceMessageIsFollowedByItsExtension) {
  // Set on the peer's thread and read here, hence atomic. Declared before the peer, so it outlives
  // the handler that uses it.
  std::atomic<bool> isFetched = false;
  decltype(phone) second{[&](const auto&) {
    isFetched = true;
    return tests::HttpNotFound();
  }};
  PhoneVoiceMsg message = Message(kVoiceMsg, red);  // no sound: it is over at once
  // These three fields describe the extension, a second file that is fetched when the first has
  // ended.
  message.nOriginType = 1;
  message.nMsgType1 = kVoiceMsg;
  message.Addr1 = second.Url("/more.wav");
  ClearIPhoneVoiceMsg();
  KRPhoneMsgPlayThread();
  KRPhoneMsgReplay(message);
  EXPECT_TRUE(plane.Until([&] { return isFetched && gnPhoneMsgPlayStatus == 0; }));
}

TEST_F(PhoneOverlays, AMessageThatComesAfterItsPartyHasGoneIsLeftOut) {
  std::atomic<bool> isAsked = false, hasGone = false;
  // Holds its answer back until hasGone is set, so the party can end in the middle of a fetch.
  decltype(phone) late{[&](const auto&) {
    isAsked = true;
    while (!hasGone) SleepMs(5);
    return tests::HttpReplyText(Bitmap(200, 100, "\0\0\xFF"));
  }};
  const auto play = [](PhoneVoiceMsg message) {
    IphoneVoiceListInsert(std::move(message));
    SetEvent(PhoneMsgPlayEvent);
  };
  ClearIPhoneVoiceMsg();
  KRPhoneMsgPlayThread();
  int asked = 0;
  for (int type : {kPictureMsg, kVoiceMsg}) {
    isAsked = hasGone = false;
    PhoneVoiceMsg message = Message(type, late.Url("/a"));
    // The extension is given too, to prove that it is not fetched for a party that has gone.
    message.nOriginType = 1;
    message.nMsgType1 = kVoiceMsg;
    message.Addr1 = late.Url("/more.wav");
    play(message);
    ASSERT_TRUE(plane.Until([&] { return isAsked.load(); }));
    ClearIPhoneVoiceMsg();
    EndPhoneMessage();
    // Only after the list is cleared and the message ended may the answer arrive. It then belongs
    // to nobody and must not be shown.
    hasGone = true;
    play(Message(kTextMsg, "", "干杯"));  // the next party's
    EXPECT_TRUE(plane.Until([] { return gnPhoneMsgPlayStatus == kPhoneMsgText; }));
    EXPECT_TRUE(plane.Until([] { return IsShown(OSDNODE_PHONEMSG); }));
    // One connection for each of the two rounds: the message itself and nothing after it.
    EXPECT_EQ(late.Connections(), ++asked) << "nothing more is fetched of message " << type;
    EndPhoneMessage();
  }
  ClearIPhoneVoiceMsg();
}

// ---- Red packets, medleys, confessions, the star-slap game

TEST_F(PhoneOverlays, ARedPacketStaysItsTimeWhileThereAreAny) {
  // With a time of 0 a packet that has arrived stays hidden. Setting the time and the event below
  // brings it up without its being sent again.
  nRedPacketTime = 0;
  KRRedPacketShowPicThread();
  // Of the four senders the second and third have no usable picture. They keep their places, so
  // blue must appear in the fourth and not move up.
  const std::string packet = "{\"last\":1,\"list\":[\"" + red + "\",\"x\",5,\"" + blue + "\"]}";
  AppendRedPacket(packet);
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_REDPACKET); }, nullptr, 500));
  nRedPacketTime = 30;
  SetEvent(gpRedPacketEvent);
  EXPECT_TRUE(Shows(789 + 160, 38 + 160, kRed, "red_packet"));
  EXPECT_EQ(plane.At(789 + 250, 38 + 40), kBlue) << "the fourth sender's place";
  EXPECT_TRUE(Goes(OSDNODE_REDPACKET));
  // In turn: broken JSON, no list, and an empty list. The time still runs here, so only the
  // contents can keep them hidden.
  for (const char* bad : {"{", "{\"last\":5}", "{\"last\":0,\"list\":[]}"}) {
    AppendRedPacket(bad);
    EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_REDPACKET); }, nullptr, 400)) << bad;
  }
  nRedPacketTime = 0;
}

TEST_F(PhoneOverlays, AMedleysCardComesAndGoes) {
  // Serves a blue picture as the skin, whatever name is asked for. The bytes go over in a malloc
  // buffer that the test keeps no hold of, with the size as the result.
  gOverlaySlots.skinFile = [](const char*, char** bytes, int) {
    const std::string file = Bitmap(1280, 720, "\xFF\0\0");
    *bytes = static_cast<char*>(malloc(file.size()));
    memcpy(*bytes, file.data(), file.size());
    return int(file.size());
  };
  KRChuanShaoThread();
  SetEvent(gChuanShaoThreadEvent);
  EXPECT_TRUE(Shows(10, 10, kBlue, "medley"));
  EXPECT_TRUE(plane.Until([] { return iChuanShaoOSDisReady == 1; }));
  EXPECT_TRUE(Goes(OSDNODE_CHUANSHAO));
  EXPECT_TRUE(plane.Until([] { return iChuanShaoOSDisReady == 0; }));

  gOverlaySlots.medleyOwner = [](MedleyOwner& owner) {
    owner.name = "The Quick Guest Of Room Eight And Friends";
  };
  const MemoryDC card = CreateChuanShaoTVPicUserInfo();
  // Checks the lines of the name close to the right edge: the skin's blue must be untouched there,
  // so the long name has been cut before x 1270.
  for (int y = 349; y < 349 + 34; ++y)
    EXPECT_EQ(*PixelsOf(card.get(), 1270, y), kBlue) << "his name ends before";
  // Takes the callbacks out again, as they are global and would serve later tests.
  gOverlaySlots = {};
}

TEST_F(PhoneOverlays, AConfessionsNamesLieOverItsVideos) {
  auto record = std::make_shared<ConfessRecord>();
  // Eight characters of two bytes and the closing zero take 17 bytes of the field.
  strcpy(record->name, "中中中中中中中中");  // longer than its place
  strcpy(record->addressee, "国国");
  record->VideoFirEndTime = 20'000;
  SetConfessingData(record);
  SetConfessingFlag(1);
  // Half way through the first video, well away from both ends, where the names would be faded.
  gnConfessVideoTime = 10'000;
  // Makes a pass first, so it sees what the last call has changed. Any pixel that is not empty
  // counts as writing.
  auto isWritten = [&](int left, int right) {
    ComposeOsd();
    for (int y = 300; y < 400; ++y) {
      for (int x = left; x < right; ++x) {
        if (plane.At(x, y)) return true;
      }
    }
    return false;
  };
  KRInitConfessOSDNode();
  SayWhatOpens(SONGPLAY_CONFESS);
  KRUpDateConfessOSDNode();
  plane.Save("confession");
  EXPECT_TRUE(isWritten(180, 520));
  KRClearConfessOSDNode();
  EXPECT_FALSE(isWritten(0, 1280));
  SayWhatOpens(SONGPLAY_CONFESS2);
  KRUpDateConfessOSDNode();
  plane.Save("confession2");
  // Two places of 290 pixels each, 308 to 597 and 667 to 956. The gap between them must stay
  // empty, so the name that is too long has to be kept within its place.
  EXPECT_TRUE(isWritten(308, 598));
  EXPECT_TRUE(isWritten(667, 957));
  EXPECT_FALSE(isWritten(598, 667));
  KRDeleteConfessOSDNode();
  EXPECT_FALSE(isWritten(0, 1280));
  SayWhatOpens(VIDEO_NONE);
  SetConfessingFlag(0);
  SetConfessingData(nullptr);
}

TEST_F(PhoneOverlays, TheStarSlapGameIsMirroredWhileItRuns) {
  KRPaPaPaThread();
  // Draws into the game's own picture before the game runs. It must stay hidden until the state
  // becomes 0 and then appear without being drawn again.
  SetBrushColor(PaPaPaOsdUpdataDC, kRed);
  FillBox(PaPaPaOsdUpdataDC, 600, 300, 700, 400);
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_PAPAPA); }, nullptr, 300));
  gnPaPaPaGameState = 0;
  EXPECT_TRUE(Shows(640, 360, kRed));
  gnPaPaPaGameState = 1;
  EXPECT_TRUE(Goes(OSDNODE_PAPAPA));
}

}  // namespace
}  // namespace ktv
