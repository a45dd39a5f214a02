/*
 * Checks both directions of the JSON wrapper against literal texts: replies are parsed and read by
 * key, index or loop, then documents are built and printed. Parse and Print work on UTF-8, while
 * the strings inside a document are GBK, as are the plain literals here; ParseGbk and PrintGbk use
 * GBK outside as well. A parsed document converts to false when its text was refused.
 */
#include "device/json.h"

#include <gtest/gtest.h>

namespace ktv {
namespace {

std::string Utf8(const char8_t* text) { return reinterpret_cast<const char*>(text); }

TEST(Json, ReadsRepliesAsGbk) {
  Json reply = Json::Parse(Utf8(
      u8R"({"code":"200","list":[{"name":"电影","id":7},{"name":12345678901,"id":"8"}],"a":null,"ok":true})"));
  ASSERT_TRUE(reply);
  EXPECT_EQ(reply["code"].Int(), 200);
  EXPECT_EQ(reply["list"].Size(), 2);
  std::string all;
  for (JsonValue song : reply["list"]) all += song["name"].Text() + song["id"].Text() + ";";
  // The second song mixes kinds on purpose: the number 12345678901 and the string "8" both read as
  // text and join to 123456789018.
  EXPECT_EQ(all, "电影7;123456789018;");
  EXPECT_EQ(reply["list"][1]["name"].Int64(), 12345678901);
  // Int clamps a number beyond 32 bits instead of wrapping it; Int64 keeps it whole.
  EXPECT_EQ(reply["list"][1]["name"].Int(), INT32_MAX);
  EXPECT_EQ(reply["ok"].Int(), 1);
  // A null that is present counts as there, unlike a missing key.
  EXPECT_TRUE(reply["a"]);
  EXPECT_TRUE(reply["a"].IsNull());
  // What is not there reads as empty, however deep.
  JsonValue nothing = reply["List"][3]["name"];
  EXPECT_FALSE(nothing);
  EXPECT_EQ(nothing.Text("none") + nothing["x"].Text(), "none");
  EXPECT_EQ(nothing.Int(-1), -1);
  for (JsonValue song : nothing) FAIL() << song.Text();
}

TEST(Json, RefusesWhatIsNone) {
  // The \xe7\x94 case is a three-byte UTF-8 character cut off after two bytes.
  for (const char* text : {"", "{", "{\"a\":\"\xff\"}", "{\"a\":\"\xe7\x94\"}", "nonsense", "[1,2"}) {
    EXPECT_FALSE(Json::Parse(text)) << text;
  }
  // Deep nesting has to end in a refusal, not in an exhausted stack.
  EXPECT_FALSE(Json::Parse(std::string(100000, '[')));
  EXPECT_FALSE(Json::Parse({}));
  EXPECT_TRUE(Json::Parse(std::string("{}\0\xff\xff", 5)));  // a buffer longer than its text
  EXPECT_EQ(Json::ParseGbk("{\"a\":\"电影\"}")["a"].Text(), "电影");
}

TEST(Json, EscapesWhatItSends) {
  Json list = Json::Array();
  list.Add(1).Add("b").Add(Json::Object());
  Json request = Json::Object();
  // The trailing \xb5 is half a GBK character and is dropped from the output.
  request.Set("name", "电\"\\\n\xb5")
      .Set("id", 1700000000000)
      .Set("on", false)
      .Set("half", 0.5)
      .Set("none", Json());
  // Setting a key again replaces the value but keeps its place. 9007199254740993 is 2^53 + 1,
  // which a double cannot hold.
  request.Set("id", int64_t{9007199254740993}).Set("list", std::move(list));
  EXPECT_EQ(
      request.Print(),
      Utf8(
          u8R"({"name":"电\"\\\n","id":9007199254740993,"on":false,"half":0.5,"none":null,"list":[1,"b",{}]})"));
  // Nine bytes up to the opening quote, two for the GBK character and one backslash make 12.
  EXPECT_EQ(request.PrintGbk().substr(0, 12), "{\"name\":\"电\\");
}

}  // namespace
}  // namespace ktv
