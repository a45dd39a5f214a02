// What the venue's web server holds for the star-slap game: its description, skins and pictures. Whatever
// fetches waits for the server.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/window/window.h"

namespace ktv::star_slap {

constexpr size_t kMostStars = 128, kMostProps = 5, kAttackFrames = 4;

enum Pose { kAtRest, kHit, kBeaten, kUnbeaten, kInPain, kPoses };

// A picture that can't be had is null.
struct PaPaPaStar {
  int id = 0;
  std::string name;
  int fee = 0;         // yuan
  int hitsToBeat = 0;  // a round with more is won
  Picture namePicture = {}, show = {};
  std::array<Picture, kPoses> poses = {};
};

struct PaPaPaProp {
  int hitTime = 0, tvTime = 0;  // how slowly it flies, how long it stays on the star
  Picture show = {}, fly = {}, hit = {}, down = {};
};

struct Resources {
  std::string pageSkin, successSkin, failureSkin, paySkin, payResultSkin;
  Picture attackerName;
  std::array<Picture, kAttackFrames> attack;
  std::vector<PaPaPaStar> stars;
  std::vector<PaPaPaProp> props;
};

Resources ReadResources(std::string_view description,
                        const std::function<Picture(const std::string&)>& pictureOf);

int GetPaPaPaStartTime();  // minutes of idleness before it starts by itself; none: the venue has no game
bool LoadGameSkin(const std::string& file, WindowRecord& window, const char* badSkin);

// With the buttons of `view`. 0, or below it why the game can't be played.
int GetPaPaPaGameInfo(Resources& resources, WindowRecord& view, bool tellsGuest);

// For diagnosis.
void str_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
void writeTempFile(std::string_view text);  // over the beginning of "temp.json", if there is one
std::string PaPaPaGetStrTime();

}  // namespace ktv::star_slap
