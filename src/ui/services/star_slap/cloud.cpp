/*
 * Asks the cloud services for the star-slap game's lists, prizes and orders, and turns their JSON
 * answers into plain values while the caller waits. A call builds its query or body, sends it,
 * passes the answer through Read() and picks members from it. A failed or unusable answer comes
 * out as an empty list, no prize or a refused order, so callers need no separate error path. An
 * order is first created, then asked about by its id, and at last perhaps cancelled; creating and
 * cancelling both lean on PaPaPaQueryPay. Nothing is remembered between calls.
 */
#include "ui/services/star_slap/cloud.h"

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/cloud_replies.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/service_info.h"

namespace ktv::star_slap {

namespace {

constexpr char kSource[] = "test/ViewPaPaPa";
constexpr int kWeChat = 2;
// In the order of the enum Click, which starts at 1 with kRoundClick for "gamecount"; a new point
// must be added to both at the same place.
constexpr const char* PaPaPaPoints[] = {"gamecount", "closebutton", "checkprize",
                                        "gobutton",  "buybutto",    "startbutton"};

int Venue() {
  // Stands in when VenueId() is 0, so that no request goes out with a venue of 0.
  constexpr int kUnknownVenue = 444;
  return VenueId() ? VenueId() : kUnknownVenue;
}

Json Read(const WebReply& reply) {
  Json parsed = reply.Parse();
  // GBK is tried only when the plain reading gives nothing. The result can still be empty, so
  // callers judge by the code or status they read from it.
  if (!parsed) parsed = Json::ParseGbk(reply.body);
  if (reply.answered && !parsed) KRDebugFunction(kSource, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  return parsed;
}

bool IsGood(JsonValue reply) { return Member(reply, "code").Int() == 1; }
// Unless the code is 1 this is an empty value, so a refused reply's datainfo is not used.
JsonValue DataOf(JsonValue reply) { return IsGood(reply) ? Member(reply, "datainfo") : JsonValue(); }
std::string LineOf(JsonValue text) { return std::string(gbk::Cut(text.Text(), 63)); }

HttpQuery DrawQuery() { return HttpQuery().Add("way", 1).Add("ktvid", Venue()).Add("roomid", m_szMyIP); }

std::optional<Prize> DrawPrize(const HttpQuery& query) {
  constexpr int kCodeSide = 150;
  const Json reply = Read(AskCloud(CloudAddress(Cloud::kData, "/ticket/startDraw", query)));
  const JsonValue drawn = Member(reply, "data")[0];
  const std::string text = Member(drawn, "qr_url").Text();
  // All three are needed: a nonzero status, a name and the address of the code by which the prize
  // is claimed.
  if (Member(reply, "status").Int() == 0 || !Member(drawn, "name").IsText() || text.empty()) return {};
  HDC code = nullptr;  // without it the prize is lost
  // Repeats just the making of the picture, up to three times, and not the draw request itself.
  for (int tries = 3; tries > 0 && !code; --tries)
    code = GetQRCodeDCByStr(text.c_str(), kCodeSide, kCodeSide);
  if (!code) return {};
  return Prize{Member(drawn, "name").Text(), Member(drawn, "price").Int(), OwnPicture(code)};
}

std::string OrderBody(int starId, const std::string& name, int fee) {
  // The star is moved into the list and the list into the body, so each must be filled before it
  // is handed on.
  Json star = Json::Object(), list = Json::Array(), body = Json::Object();
  star.Set("id", starId).Set("name", name).Set("price", fee).Set("count", 1).Set("appid", "");
  list.Add(std::move(star));
  body.Set("ktvid", Venue()).Set("roomip", m_szMyIP).Set("paytype", kWeChat).Set("remark", "");
  return body.Set("obj_list", std::move(list)).PrintGbk();
}

bool IsOver(OrderState state) { return state == OrderState::kPaid || state == OrderState::kCancelled; }

}  // namespace

// ---- Lists

std::vector<std::string> GetPaPaPaKTVList() {
  const HttpQuery query = HttpQuery().Add("ktvid", Venue());
  const Json reply =
      Read(AskCloud(CloudAddress(Cloud::kData, "/user_ticket/history", query), "get", {}, "60"));
  const JsonValue list = Member(reply, "data")[0];
  std::vector<std::string> lines;
  // The list is itself the first element of "data", an array within an array.
  if (Member(reply, "status").Int() != 1 || !list.IsArray()) return lines;
  for (JsonValue line : list) {
    // Longer lists lose their tail: of six lines the first four stay.
    if (lines.size() < kPrizeLines) lines.push_back(LineOf(line));
  }
  return lines;
}

std::vector<Hero> GetPaPaPaPeopleList() {
  const Json reply = Read(AskGameData("GetPaPaPaPeopleHeroes", {}, "600"));
  std::vector<Hero> heroes;
  for (JsonValue hero : DataOf(reply)) {
    if (heroes.size() == kHeroes) break;
    heroes.push_back({LineOf(Member(hero, "Name")), LineOf(Member(hero, "PaPaTarget")),
                      Member(hero, "Count").Int(), LocalPicture(reply, Member(hero, "UserPic").Text())});
  }
  return heroes;
}

// ---- Prizes

std::optional<Prize> PaPaPaGetGameResult(int starId, int hits) {
  // Adds the star and the hits to the common query; the draw without a round sends neither.
  std::optional<Prize> prize = DrawPrize(DrawQuery().Add("attackerid", starId).Add("nucount", hits));
  DebugLog(kSource, __LINE__, "PaPaPaGetGameResult Get ISWin %d ", prize.has_value());
  return prize;
}

void PaPaPaGetGameResultThread(std::function<void(std::optional<Prize>)> then) {
  // `then` is also called when nothing was won, with an empty optional.
  StartJob("prize draw", [then](Worker&) { then(DrawPrize(DrawQuery())); });
}

int GetPaPaPaIsWin(const std::string& room) {
  const WebReply reply =
      AskGameData("GetPapapapIsSuccess", "json=" + Json::Object().Set("roomid", room).PrintGbk());
  std::printf("nSize === %d\n", int(reply.body.size()));
  return Member(DataOf(Read(reply)), "szMsgInfo").Int();
}

std::string PostPaPaPaGameResult(int starId, const std::string& room, int hits) {
  using std::to_string;
  // Numbers go out as strings here, unlike in OrderBody.
  Json result = Json::Object();
  result.Set("ktvid", to_string(Venue()))
      .Set("attackerid", to_string(starId))
      .Set("nucount", to_string(hits));
  result.Set("roomid", room).Set("time", to_string(GetMyTickCount()));
  const Json reply = Read(AskGameData("GetPapapapAwardQRcode", "json=" + result.PrintGbk()));
  return LocalPicture(reply, Member(DataOf(reply), "url").Text());
}

// ---- Orders

// Its code is shown only when the service can tell of the order.
OrderNews GetPaPaPaPayOrders(int starId, const std::string& name, int fee) {
  constexpr int kQueries = 10, kPauseMs = 1000;
  const Json reply =
      Read(AskCloud(CloudAddress(Cloud::kPayments, "/pay/wechat"), "post", OrderBody(starId, name, fee)));
  const JsonValue result = Member(reply, "result");
  CodeOrder order = {.id = Member(result, "order_id").Text(),
                     .address = LocalPicture(reply, Member(result, "qrcode_url").Text())};
  const bool exists = Member(reply, "msg").Text().starts_with("SUCCESS") && IsGood(reply) && order &&
                      Member(result, "prepay_id") && !order.address.empty();
  // Each turn pauses before it asks, so the service has a second to learn of the order. Silence
  // means another turn, up to ten. Any answer at all leads on to the picture, which is fetched
  // once: if that fails, the order counts as refused.
  for (int query = 0; exists && query < kQueries; ++query) {
    SleepMs(kPauseMs);
    if (PaPaPaQueryPay(order).state == OrderState::kUnknown) continue;
    order.code = QrCode::FromAddress(order.address);
    if (order.code.picture) return {OrderState::kOpen, order};
    break;
  }
  return {OrderState::kRefused};
}

OrderNews PaPaPaQueryPay(const CodeOrder& order) {
  constexpr int kPaid = 3, kClosed = 4;
  const WebReply answer =
      AskCloud(CloudAddress(Cloud::kPayments, "/pay/query", HttpQuery().Add("order_id", order.id)));
  // Only a request without an answer gives the default news. An answer with a bad code or an
  // unreadable body has state 0 and counts as open, so pollers go on asking.
  if (!answer.answered) return {};
  const Json reply = Read(answer);
  const int state = IsGood(reply) ? Member(Member(reply, "result")[0], "state").Int() : 0;
  return {state == kPaid ? OrderState::kPaid : state == kClosed ? OrderState::kCancelled : OrderState::kOpen};
}

// The guest may have paid at the last moment, which is also why a cancel may be refused.
OrderNews PaPaPaCancelPay(const CodeOrder& order) {
  constexpr int kQueries = 11, kPauseMs = 500;
  const HttpQuery query = HttpQuery().Add("order_id", order.id).Add("pay_type", kWeChat);
  const bool isAccepted = IsGood(Read(AskCloud(CloudAddress(Cloud::kPayments, "/pay/cancel", query))));
  // After an accepted cancel it asks up to 11 times with 10 pauses between, about 5 seconds plus
  // the requests. After a refused one it asks once, just to learn whether the order is over
  // already.
  for (int asked = 1;; ++asked) {
    if (OrderNews news = PaPaPaQueryPay(order); IsOver(news.state)) return news;
    if (!isAccepted || asked == kQueries) return {OrderState::kRefused};
    SleepMs(kPauseMs);
  }
}

void PushPaPaPaClicks(Click point, int count) {
  UsagePoints{36, "PaPaPaGame", PaPaPaPoints}.Count(point, count);
}

}  // namespace ktv::star_slap
