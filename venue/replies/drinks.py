"""The business server's drinks, staff and bills: tables/drinks.txt."""
import struct

from replies import Raw, reply
from replies.payments import take_payment
from tables import to_gbk

BUSINESS = 8899
ROOM_FEE = 240
SOLD, PRESENT, EARNED = "0", "1", "2"  # an order's sixth field; components have 3 or 8 there
CARD_PASSWORDS = ("QWSTAF", "SWIPEX")


def rows(venue, name, **wanted):
    return [row for row in venue.tables.lists[name] if all(row.get(key) == value for key, value in wanted.items())]


def first(venue, name, **wanted):
    return next(iter(rows(venue, name, **wanted)), None)


def refusal(text):
    return [{"text": text}]


def sheet(texts, count):
    """One record of so many texts."""
    fields = [to_gbk(text).ljust(64, b"\0") for text in texts]
    return Raw(struct.pack("<i", 1) + b"".join(fields).ljust(64 * count, b"\0"))


# ---- The menu

@reply("Lookup_TaoCanOrPeiSongDetails", port=BUSINESS)
def parts(venue, asked):
    return [first(venue, "drinks", id=part["id"]) | part for part in rows(venue, "drink_parts", of=asked["recipeid"])]


@reply("Lookup_AutoPresentDetails", port=BUSINESS)
def presents(venue, asked):
    earned = [first(venue, "drinks", id=row["id"]) | row | {"count": int(asked["quantity"]) // int(row["every"])}
              for row in rows(venue, "drink_presents", of=asked["recipeid"])]
    return [row for row in earned if row["count"]]


# ---- Staff

def staff_of(venue, number):
    return first(venue, "staff", number=number) or first(venue, "staff", card=number.lstrip("0"))


@reply("Checking_Staff", port=BUSINESS)
def rights(venue, asked):
    if asked["sign"] == "1":
        staff = asked["staffpassword"] in CARD_PASSWORDS and first(venue, "staff", card=asked["serialno"].lstrip("0"))
    else:
        staff = first(venue, "staff", number=asked["serialno"], password=asked["staffpassword"])
    return int(staff["rights"], 0) if staff else 0


@reply("Check_VIP_Login")
def vip_login(venue, asked):
    staff = first(venue, "staff", number=asked["serial_no"], password=asked["password"])
    return 0 if staff and int(staff["rights"], 0) & 0x1000 else 1


@reply("GetStaffName", port=BUSINESS)
def staff_name(venue, asked):
    staff = staff_of(venue, asked["staffno"])
    return [{"text": staff["name"]}] if staff else 0


@reply("GetStaffDiscount", port=BUSINESS)
def staff_limits(venue, asked):
    staff = staff_of(venue, asked["staffno"])
    return [staff] if staff else 0


@reply("Checking_Present", port=BUSINESS)
def may_give(venue, asked):
    staff = staff_of(venue, asked["staffno"])
    return 0 if staff and int(asked["presentwaiterquantity"]) <= int(staff["gives"]) else refusal("超出赠送额度")


# ---- Rooms and their bills

def bill_of(venue, room):
    lines = [row | {"amount": float(row["price"]) * int(row["count"])} for row in rows(venue, "bill_lines", room=room)]
    total = sum(line["amount"] for line in lines)
    return [line | {"total": total} for line in lines], total


def room_of(venue, address):
    return first(venue, "served_rooms", address=address) or venue.tables.lists["served_rooms"][0]


@reply("Order_Recipe", port=BUSINESS)
def order(venue, asked):
    if venue.state["room"] != "open":
        return refusal("房台未开台，不能点单")
    lines = []
    for item in filter(None, asked["recipedetails"].split("|")):
        number, count, _, _, _, kind, _, _ = item.split(",")
        drink = first(venue, "drinks", id=number)
        if not drink:
            return refusal(f"{number}号酒水今天已经估清，请另选一种或联系服务员")
        lines.append({"room": asked["roomipaddress"], "id": number if kind in (SOLD, PRESENT) else "0", "count": count,
                      "name": drink["name"] + ("(赠)" if kind in (PRESENT, EARNED) else ""), "unit": drink["unit"],
                      "price": drink["price"] if kind == SOLD else "0"})
    if (answer := take_payment(venue, asked)) is not None:
        return answer
    venue.tables.lists["bill_lines"].extend(lines)
    venue.state["orders"] = int(venue.state["orders"]) + 1
    return 0


@reply("GetRoomStatus", port=BUSINESS)
def room_status(venue, asked):
    return 3 if venue.state["room"] == "open" else 1


@reply("OpenRoom", port=BUSINESS)
def open_room(venue, asked):
    if venue.state["room"] == "open":
        return refusal("此房台已经开台")
    if (answer := take_payment(venue, asked)) is not None:
        return answer
    venue.state["room"] = "open"
    return 0


@reply("CloseRoom", port=BUSINESS)
def close_room(venue, asked):
    venue.state["room"] = "closed"
    return 0


@reply("StaffBookingRoomInfo", port=BUSINESS)
def served_rooms(venue, asked):
    return [room | {"spent": bill_of(venue, room["address"])[1]} for room in venue.tables.lists["served_rooms"]]


@reply("PresentOrDiscountInfo", port=BUSINESS)
def discounts(venue, asked):
    address = asked["roomipaddress"]
    return [{"name": room_of(venue, address)["name"], "amount": ROOM_FEE + bill_of(venue, address)[1],
             "room": venue.state["room_discount"], "drinks": venue.state["drinks_discount"]}]


@reply("Discount", port=BUSINESS)
def discount(venue, asked):
    venue.state["room_discount"], venue.state["drinks_discount"] = asked["staffroomdiscount"], asked["staffrecipediscount"]
    return 0


@reply("Query_RecipesInfo", port=BUSINESS)
def bill(venue, asked):
    return bill_of(venue, asked["roomipaddress"])[0]


@reply("Query_RecipesInfo_TamSel", port=BUSINESS)
def bill_in_words(venue, asked):
    return [line | {key: f"{float(line[key]):.2f}" for key in ("price", "amount", "total")} for line in bill(venue, asked)]


def summary(venue, asked):
    """The texts that both editions begin with, then those that they order differently."""
    room, drinks = room_of(venue, asked["roomipaddress"]), bill_of(venue, asked["roomipaddress"])[1]
    off = int(venue.state["room_discount"]), int(venue.state["drinks_discount"])
    due = (ROOM_FEE * off[0] + drinks * off[1]) / 100
    return ([f"房台：{room['name']}", "客人：散客", "订房人：无", f"开台时间：{room['opened']}", "已唱：2小时", "赠送：0分钟",
             "剩余：1小时", f"房费：{ROOM_FEE:.2f}"],
            f"酒水：{drinks:.2f}", f"最低消费：{room['least']}", "服务费：0.00", f"房台折扣：{off[0]}%", f"酒水折扣：{off[1]}%", due)


@reply("Query_ConsumeInfo", port=BUSINESS)
def consumption(venue, asked):
    head, drinks, least, service, room_off, drinks_off, due = summary(venue, asked)
    return sheet(head + [service, room_off, drinks_off, "赠送金额：0.00", drinks, f"应收：{due:.2f}", "", least, "已付：0.00",
                         f"未结：{due:.2f}"], 18)


@reply("Query_ConsumeInfo_TamSel", port=BUSINESS)
def consumption_of_customer(venue, asked):
    head, *middle, due = summary(venue, asked)
    return sheet(head + middle + [f"应收：{due:.2f}", "欢迎再次光临"], 18)


# ---- Members

@reply("GetMemberCardInfo", port=BUSINESS)
def member_card(venue, asked):
    member = first(venue, "members", card=asked["membercard"].lstrip("0"))
    return 0 if not member else [member] if member["password"] == asked.get("pwd", "") else -1


@reply("Query_MemberInfo", port=BUSINESS)
def member_sheet(venue, asked):
    member = first(venue, "members", card=asked["cardserialno"].lstrip("0"))
    if not member:
        return 0
    return sheet([f"卡号：{member['card']}", f"姓名：{member['name']}", f"级别：{member['level']}", "状态：正常", "有效期：长期",
                  f"余额：{float(member['balance']):.2f}", "积分：360", "赠送余额：0.00", "房台折扣：90%", "酒水折扣：95%"], 10)
