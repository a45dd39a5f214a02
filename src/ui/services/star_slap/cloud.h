// What the star-slap game asks of the cloud services: lists, prizes, orders. Each waits for its answer, so
// they are for workers.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ui/services/payments/code_payment.h"

namespace ktv::star_slap {

// ---- The star page's lists

constexpr size_t kPrizeLines = 4, kHeroes = 5;

struct Hero {
  std::string name, target;
  int count = 0;
  std::string avatar;  // its address
};
std::vector<std::string> GetPaPaPaKTVList();  // the latest prizes
std::vector<Hero> GetPaPaPaPeopleList();

// ---- Prizes

struct Prize {
  std::string name;
  int yuan = 0;
  Picture code;
};
std::optional<Prize> PaPaPaGetGameResult(int starId, int hits);
void PaPaPaGetGameResultThread(
    std::function<void(std::optional<Prize>)> then);  // without a round; `then` on its thread

int GetPaPaPaIsWin(const std::string& room);
std::string PostPaPaPaGameResult(int starId, const std::string& room,
                                 int hits);  // the address of a prize's code

// ---- Buying a star

OrderNews GetPaPaPaPayOrders(int starId, const std::string& name, int fee);  // open only with its picture
OrderNews PaPaPaQueryPay(const CodeOrder& order);
OrderNews PaPaPaCancelPay(const CodeOrder& order);

// ---- Usage points; they wait for nothing

enum Click { kRoundClick = 1, kCloseClick, kCheckPrizeClick, kGoClick, kBuyClick, kStartClick };
void PushPaPaPaClicks(Click point, int count = 1);

}  // namespace ktv::star_slap
