"""The lottery service: its clock, issues and draws, and the orders. Records and state: tables/lottery.txt."""
import datetime
import io
import random
import time

from replies import codes, reply
from tables import to_gbk

CLOUD = 11210
OPENING, STARTED = datetime.datetime(2026, 1, 1, 12), time.monotonic()  # its clock starts with the venue
GAMES = {"208": (260101200, 600), "302": (260101500, 600), "301": (2026120, 3 * 86400)}  # first issue, seconds of each
AGREEMENT = """第一条 本协议适用于在包厢点歌屏上购买彩票的用户。
第二条 未满十八周岁的未成年人不得购买彩票。
第三条 每注彩票二元，单次投注不超过两万元。
第四条 请在本期销售截止之前用微信扫码付款。
第五条 逾期未付款的订单自动作废。
第六条 出票成功后不能撤销，也不能更改号码。
第七条 出票失败的款项按原路退回。
第八条 开奖号码以彩票发行机构的公告为准。
第九条 中奖奖金转入用户的购彩账户。
第十条 请妥善保管账户，不要转借他人。
第十一条 请量力而行，理性购彩。
第十二条 本店只提供投注终端，不保证中奖。"""


def now():
    return int(time.monotonic() - STARTED)


def written(seconds):
    return f"{OPENING + datetime.timedelta(seconds=seconds):%Y-%m-%d %H:%M:%S}"


def on_sale(venue, game):
    """The issue, and when its sales begin and end."""
    first, period = GAMES[game]
    passed = now() // period
    left = venue.state["lottery_left"]
    end = (passed + 1) * period if left == "all" else now() + int(left)
    return first + passed + int(venue.state["lottery_draws"]), passed * period - 60, end


def drawn(game, issue):
    luck = random.Random(issue)
    if game == "301":
        return "/".join(f"{red:02}" for red in sorted(luck.sample(range(1, 34), 6))) + f"//{luck.randint(1, 16):02}"
    return "/".join(luck.choices("0123456789", k=5) if game == "208" else sorted(luck.choices("123456", k=3)))


@reply("GetLotterySystime", port=CLOUD)
def clock(venue, asked):
    return [{"time": written(now())}]


@reply("GetLotteryCurrentIsSue", port=CLOUD)
def current(venue, asked):
    issue, begin, end = on_sale(venue, asked["gamecode"])
    return [{"code": venue.state["lottery_code"], "issue": str(issue), "begin": written(begin), "end": written(end)}]


@reply("GetLotteryDrawNumberList", port=CLOUD)
def history(venue, asked):
    game = asked["gamecode"]
    last = on_sale(venue, game)[0] - 1
    return [{"issue": str(issue), "numbers": drawn(game, issue)} for issue in range(last, last - int(asked["size"]), -1)]


@reply("GetLotteryjxsscPropto", port=CLOUD)
def agreement(venue, asked):
    return to_gbk(AGREEMENT.replace("\n", "\r\n"))


@reply("CpBuyLotteryjxssc", port=CLOUD)
def order(venue, asked):
    if int(asked["totalamount"]) != 2 * int(asked["ticketcount"]) * int(asked["multipt"]):
        return [{"code": "3001", "message": "金额不符"}]
    number = int(venue.state["lottery_orders"]) + 1
    venue.state["lottery_orders"] = number
    venue.state[f"ticket.L{number:04}"] = "open"
    return [{"message": "下单成功", "picture": f"http://10.10.1.1/lottery/order.png?number=L{number:04}"}]


@reply("lottery/order.png")
def code(venue, asked):
    data = io.BytesIO()
    codes.picture(f"http://lottery.test/{asked['number']}", 200).save(data, "PNG")
    return data.getvalue()
