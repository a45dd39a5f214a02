// The venue's description of confessions, and the cloud's list of past ones.
#include "ui/services/confession/sources.h"

#include <gtest/gtest.h>

#include "device/gbk.h"

namespace ktv {
namespace {

CloudTaskRecord Task(const char* name, const char* path) {
  CloudTaskRecord task = {};
  gbk::Copy(task.name, name);
  gbk::Copy(task.path, path);
  return task;
}

std::optional<ConfessSourceData> Read(const std::string& description) {
  const CloudTaskRecord tasks[] = {Task("a", "/old"), Task("ab", "/other"), Task("a", "/new")};
  return CourtshipConfessParseJsonString(Json::ParseGbk(description), tasks);
}

std::string ListOf(int count) {
  std::string list = R"(["a")";
  for (int n = 1; n < count; ++n) list += R"(,"a")";
  return list + "]";
}

TEST(Description, TheLastListDecidesWhetherItLoads) {
  const std::pair<const char*, bool> cases[] = {
      {"{}", true},
      {"no json", false},
      {R"({"star_list": [], "propose_video": [{"name": "a"}]})", true},
      {R"({"propose_video": [{"name": "a"}], "other_video": []})", false}};
  for (const auto& [description, loads] : cases)
    EXPECT_EQ(Read(description).has_value(), loads) << description;
}

TEST(Description, NamesBecomePathsAndLongListsAreCut) {
  const auto sources =
      Read(R"({"bg1": "背景.png", "propose_video": [{"name": "a"}, {"name": "b"}, 7], "star_list": )" +
           ListOf(60) + R"(, "pre_video": )" + ListOf(9) + "}");
  ASSERT_TRUE(sources);
  EXPECT_EQ(sources->BgPic1, "C:/Kavimor/Apache/htdocs/starprofess/背景.png");
  EXPECT_EQ(sources->ConVideoNmList, (std::vector<std::string>{"/new", "", ""}));
  EXPECT_EQ(sources->StarPicNmList.size(), 50u);
  EXPECT_EQ(sources->PreVideoNmList.size(), 5u);
}

TEST(PastOnes, TheLastEntryHoldsAndAtMost200AreKept) {
  const auto past = CourtshipConfessRecordListParseJsonString(
      Json::Parse(R"({"data": [{"qr_url": "first", "propose_record": ["x"]}, {"propose_record": )" +
                  ListOf(250) + R"(}, {"qr_url": "second"}]})"));
  ASSERT_TRUE(past);
  EXPECT_EQ(past->QrUrl, "second");
  EXPECT_EQ(past->ConfessRecordList, std::vector<std::string>(200, "a"));
  EXPECT_FALSE(CourtshipConfessRecordListParseJsonString(Json::Parse(R"({"data": []})")));
}

}  // namespace
}  // namespace ktv
