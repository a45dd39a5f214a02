// What the windows of the star-slap game share. All of it is used with gDCMutex held.
#pragma once

#include <optional>
#include <set>
#include <string_view>

#include "ui/services/star_slap/cloud.h"
#include "ui/services/star_slap/resources.h"
#include "ui/services/star_slap/strip.h"

namespace ktv::star_slap {

// A button of the page's skin is 0x9f, its group, 0, and its index.
enum Group : uint32_t {
  kTitle = 0x00,
  kStart,
  kPrizeList,
  kRules,
  kResult,
  kHeroList,
  kToStars,
  kBack,
  kCardParts,
  kLight = 0x0b,
  kSlap,
  kClose = 0x0f,
  kDigits,
  kBubbles = 0x12,
  kCountDown
};
constexpr uint32_t IdOf(Group group, int index = 0) { return 0x9f000000 | group << 16 | uint32_t(index); }
constexpr Group GroupOf(uint32_t id) { return Group(id >> 16 & 0xff); }

constexpr KRRect kScreen = {0, 0, 1280, 720};
constexpr char kBusyText[] = "打分进行中,游戏暂停一会!";

// ---- What the room keeps, also while the page is closed

struct PaPaPaGameData {
  std::set<int> paidStars;  // their ids
  int nHitCount = 0;        // of the last round
  bool bIsWin = false;
  std::optional<Prize> prize;
  int64_t nStopTime = 0;  // second of the last round's end

  bool MayPlay(const PaPaPaStar& star) const { return star.fee == 0 || paidStars.contains(star.id); }
  // The chosen one if it may be played, else the last free one, else null.
  const PaPaPaStar* StarToPlay(const std::vector<PaPaPaStar>& stars, std::optional<int> chosen) const;
};
extern PaPaPaGameData papapagamedata;

// ---- The open page

struct OpenPage {
  Resources resources;
  Strip strip;
  std::optional<int> chosenStar;  // its place in the list
  bool leadsToFirstPage = false;  // it has opened by itself, and has not shown the stars yet
  Picture blurred;                // background of the stars
  std::vector<Hero> heroes;
};
extern std::shared_ptr<OpenPage> gPage;  // null: it is closed

WindowRecord& View();
HDC SkinPicture(Group group, int index = 0);  // null: the skin has none
void papapaDrwaStrOnDC(HDC to, std::string_view text, KRPoint at, int size, uint32_t rgb = 0xffffff,
                       size_t bytes = 50);
void GoToFirstPage();
void PlayStar(int star);  // unless the singing is scored

// ---- star_page.cpp

void SetUpStarPage();
void ForgetStarPage();
void DrawStarPage();
void StarPagePenDown(uint32_t tick, int x, int y);
void StarPagePenMove(uint32_t tick, int x);
void StarPagePenUp(int x, int y);
void RunStarPageCommand(uint32_t id);

// ---- play_screen.cpp

bool PaPaPaGamePlay();  // turns to the play screen. False: a round runs, or there is no star to play
void PaPaPaGameStop();
void PaPaPaGamePaus();
void PaPaPaGameResume();
void PaPaPaXButtonUp(int x, int y);
void DrawPlayScreen();
void ComposePlayScreen();  // into ghScrMemDC
void PlayScreenPenDown(int x, int y);
void PlayScreenPenUp(int x, int y);

// ---- payment.cpp

void PaPaPaShowPayTopMenu(int star);

// ---- game_over.cpp: the panel that ends a round

struct GameOver {
  std::optional<Prize> prize;
  Picture panel = {};  // with its texts and buttons; null: no skin can be had
  KRRect place = {}, close = {}, again = {};
  bool showsPrize = false;
};
struct RoundResult {
  int starId, hits;
  bool isWon;
  std::string successSkin, failureSkin;
};
GameOver MakeGameOver(const RoundResult& result);  // draws the prize and fetches the skin: for a worker

}  // namespace ktv::star_slap
