// What the replies of the cloud services behind the transfer server have in common, and the games' questions
// to them.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "ktv/net/http_services.h"

namespace ktv {

JsonValue Member(JsonValue object, std::string_view name);  // the first one of that name, in any letter case

// Where the transfer server holds a picture that the reply names by `url`; empty: nowhere.
std::string LocalPicture(JsonValue reply, std::string_view url);

// An action of the game-data service.
WebReply AskGameData(std::string_view action, std::string_view parameter = {}, const char* expire = "0");

// The usage points of a game, by their names: the first one has the id 1.
struct UsagePoints {
  int module;
  const char* moduleName;
  std::span<const char* const> names;

  void Count(int point, int clicks) const;  // an unknown point is not counted
};

}  // namespace ktv
