// The matches that the venue lists on its web server, and the relay of one of them to the TV.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ktv {

struct NetSportEventLiveInfo {
  int live_id = 0;
  std::string live_name, live_desc, live_information, live_url, live_subname;
  std::vector<std::string> live_pic;  // at most three
  int64_t live_stime = 0;             // when it begins, in seconds since 1970
  // Its table; from the teams on, each holds two values with a comma between them.
  std::string live_day, live_match, live_time, live_team, live_ball, live_win, live_equal, live_loss;
};

struct MatchList {
  std::vector<NetSportEventLiveInfo> matches;
  std::string hint;  // the server's word
};
MatchList ParseNetSportEventListJsonString(std::string_view utf8);
MatchList FetchMatches();
std::string SportAddress(std::string_view file);

std::pair<std::string, std::string> TwoValues(std::string text);  // without any blank

// ---- On the message thread. Items count from 0.

int RelayedItem(const std::vector<NetSportEventLiveInfo>& matches);  // -1: none of these
void RelayMatch(const NetSportEventLiveInfo& match, int item);       // in place of one that runs
void CloseMatch();                                                   // the queue goes on
void ForgetRelayedMatch();

}  // namespace ktv
