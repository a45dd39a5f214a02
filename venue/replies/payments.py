"""The business server's fees and orders with a code, and the bill that is shared: tables/payments.txt.

The states `order_error` and `cancel_error`, where they are set, are the reasons for which it refuses.
While `no_pay_picture` is set, its orders name no picture.
"""
import io
import pathlib

from replies import reply
from replies.codes import picture

BUSINESS = 8899
BY_CARD, BY_CODE = "1", ("2", "3")
CHARGED = "0"  # an order's sixth field


def row_of(venue, name, key, value):
    return next((row for row in venue.tables.lists[name] if row[key] == value), None)


def png(text):
    data = io.BytesIO()
    picture(text, 200).save(data, "PNG")
    return data.getvalue()


# ---- Fees

def fee(venue, asked, total):
    member = row_of(venue, "members", "card", asked["membercard"])
    due = total * int(member.get("discount", 100)) / 100 if member else total
    return {"total": total, "discount": total - due, "due": due}


@reply("GetRecipeFeeInfo", port=BUSINESS)
def drinks_fee(venue, asked):
    lines = [item.split(",") for item in asked["recipedetails"].split("|") if item]
    return [fee(venue, asked, sum(float(row_of(venue, "drinks", "id", line[0])["price"]) * int(line[1])
                                  for line in lines if line[5] == CHARGED))]


@reply("GetRoomFeeRuleByID", port=BUSINESS)
def room_fee(venue, asked):
    rule, price = (row_of(venue, name, "id", asked["ruleid"]) for name in ("fee_rules", "fee_prices"))
    if not rule or not price:
        return 0
    minutes = rule["timed"] == "1" and int(asked["time"]) or int(price["minutes"])
    return [rule | {"minutes": minutes} | fee(venue, asked, float(price["price"]) * minutes / int(price["minutes"]))]


# ---- Orders

def state_of(venue, order):
    return venue.state.get(f"order.{order}")


def is_paid(venue, order):
    return state_of(venue, order) in ("paid", "booked")


@reply("WechatPreOrder", port=BUSINESS)
@reply("AipayPreOrder", port=BUSINESS)
def pre_order(venue, asked):
    """The order that is named, or a new one in place of none or a cancelled one."""
    if venue.state.get("order_error"):
        return [{"error": venue.state["order_error"]}]
    order = asked["olid"]
    if state_of(venue, order) in (None, "cancelled"):
        order = venue.state["last_order"] = int(venue.state["last_order"]) + 1
        venue.state[f"order.{order}"] = "open"
    address = "" if venue.state.get("no_pay_picture") else f"http://{venue.address}/paycode/{order}.png"
    return [{"picture": address, "id": order, "number": f"T{order}", "paid": int(is_paid(venue, order))}]


@reply("WechatPre_Order", port=BUSINESS)
@reply("AipayPre_Order", port=BUSINESS)
def numbered_pre_order(venue, asked):
    return 0 if venue.state["old_pay_server"] == "1" else pre_order(venue, asked)


@reply("paycode/*.png")
def code(venue, asked):
    return png(f"http://pay.test/{pathlib.PurePath(asked['@path']).stem}")


@reply("WechatOrderQuery", port=BUSINESS)
def query(venue, asked):
    return [{"paid": int(is_paid(venue, asked["olid"]))}]


@reply("WechatOrderCancel", port=BUSINESS)
@reply("AipayOrderCancel", port=BUSINESS)
def cancel(venue, asked):
    if is_paid(venue, asked["outtradeno"]):
        return [{"result": 2, "text": "订单已支付"}]
    if venue.state.get("cancel_error"):
        return [{"result": 1, "text": venue.state["cancel_error"]}]
    venue.state[f"order.{asked['outtradeno']}"] = "cancelled"
    return 0


def take_payment(venue, asked):
    """For a booking: 0 when it was booked before, a refusal, or None when it is to be booked now."""
    order = asked.get("pay_tradeid")
    if asked.get("paytype") == BY_CARD and not row_of(venue, "members", "card", asked["membercard"]):
        return [{"text": "会员卡无效"}]
    if asked.get("paytype") not in BY_CODE:
        return None
    if state_of(venue, order) != "paid":
        return 0 if is_paid(venue, order) else [{"text": "订单未支付"}]
    venue.state[f"order.{order}"] = "booked"
    return None


# ---- Sharing

@reply("stb/getpayshareinfo")
def share(venue, asked):
    return {"code": "200", "msg": "", "money": asked["money"], "city": "北京", "ktvname": "星光量贩KTV",
            "codeurl": f"http://{venue.address}/sharecode/{asked['money']}.png"}


@reply("sharecode/*.png")
def share_code(venue, asked):
    return png(f"http://share.test/{pathlib.PurePath(asked['@path']).stem}")
