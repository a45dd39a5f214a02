// What the business server has set, and which of its interfaces its version allows.
#include "ktv/cloud/business_settings.h"

#include <gtest/gtest.h>

namespace ktv {
namespace {

TEST(BusinessVersions, AreComparedWithoutTheirThirdNumber) {
  struct Case {
    const char* version;
    int interface, result;
  };
  for (const Case& c : {Case{"5.0.3.126", kCompactDrinks, 0},
                        {"5.0.0.125", kCompactDrinks, -1},
                        {"5.1.0.1", kCompactDrinks, 1},
                        {"4.9.0.200", kNewCall, -1},
                        {"5.0.0.100", kNewCall, 1},
                        {"5.0.0.100", kNewSurvey, -1},
                        {"9", kNewVip, -1},
                        {"9.0.0.0", 4, -1}}) {
    EXPECT_EQ(CheckNewInterface(c.version, c.interface), c.result) << c.version;
  }
}

}  // namespace
}  // namespace ktv
