"""A partner's venue management, which some venues use beside their own server: tables/partner.txt.

A frame is its length in six digits, the operation and its fields, each behind CR LF, and a check byte. Scripts hear
it as "management 104: 0|01|3|...". Its web server has the photos of the staff.
"""
import base64
import io

from PIL import Image, ImageDraw

from replies.payments import png
from servers.base import Server, Unknown
from servers.garbling import WORDS
from servers.web import Web, page
from tables import from_gbk, to_gbk

ROOM, SERIAL = "808", "S0808"
OPERATIONS = {}


class Refusal(Exception):
    """Its text is for the guest."""


def operation(*numbers):
    """The function gets the request's fields, and returns those of the reply behind status and message."""
    def keep(function):
        OPERATIONS.update(dict.fromkeys(map(str, numbers), function))
        return function
    return keep


def check_byte(data):
    crc = 0
    for byte in data:
        crc ^= byte
        for _ in range(8):
            crc = crc >> 1 ^ 0x8C if crc & 1 else crc >> 1
    return crc


def frame(number, fields):
    body = to_gbk("".join(f"\r\n{field}" for field in (number, *fields)) + "\r\n")
    data = b"%06d" % (len(body) + 7) + body
    return data + bytes([check_byte(data) or 1])  # it is the closing field, which a zero byte would not be


def padded(width, *fields, **later):
    """So many fields; `_7=x` puts x at place 7."""
    row = [*fields, *[""] * (width - len(fields))]
    for place, value in later.items():
        row[int(place[1:])] = value
    return row


def listed(entries):
    return [len(entries), *(field for entry in entries for field in entry)]


def rows(venue, name, **having):
    return [row for row in venue.tables.lists["partner_" + name] if all(row[key] == having[key] for key in having)]


def one(venue, name, complaint, **having):
    found = rows(venue, name, **having)
    if not found:
        raise Refusal(complaint)
    return found[0]


def staff(venue, by_card, number, password=None):
    return one(venue, "staff", "员工验证失败", **({"card": number} if by_card else {"number": number, "password": password}))


def card_or_password(venue, proof):
    return rows(venue, "staff", card=proof) or one(venue, "staff", "员工验证失败", password=proof)


def count_up(venue, name):
    venue.state[name] = int(venue.state[name]) + 1
    return venue.state[name]


# ---- The room and its staff

@operation(61)
def setting(venue, number):
    return [venue.state[{"122": "partner_cards", "320": "partner_staff_orders"}[number]]]


@operation(100)
def bind(venue, *_):
    return [ROOM, "中包", 1, 2, 3, "二楼", "", 0, 0]


@operation(140)
def serial(venue, room, *_):
    return [SERIAL, "I"]


@operation(119)
def room_state(venue, room, room_serial, _):
    return padded(45, venue.state["partner_room_state"], 0)


@operation(102)
def staff_member(venue, kind, number, _, password, *__):
    row = staff(venue, kind == "1", number, password)
    return padded(40, row["number"], row["name"], _3=row["orders"], _7=row["gives"], _37="工号" + row["number"])


@operation(110, 112)
def room_operation(venue, kind, number, password, room, _):
    staff(venue, kind == "1", number, password)


@operation(111)
def settle(venue, kind, proof, room, how):
    card_or_password(venue, proof)
    venue.state["partner_room_state"] = "S"


@operation(116)
def services(venue, *_):
    return ["", "", *listed([padded(8, row["code"], row["name"], "", row["counted"], row["note"])
                             for row in rows(venue, "services")])]


@operation(117, 146, 189)
def take_note(venue, *_):
    pass


# ---- Drinks

@operation(103)
def types(venue, *_):
    return ["", "", *listed([padded(7, row["number"], row["name"]) for row in rows(venue, "types")])]


@operation(104)
def recipes(venue, gift, kind, *more):
    found = [row for row in rows(venue, "recipes") if (row["type"] == kind if kind else more[10] in row["letters"])]
    return ["", "", *listed([padded(16, row["code"], row["name"], "", row["price"], row["unit"], "",
                                    int(row["kind"] == "gift"), _9=row["tastes"].strip("0")) for row in found])]


@operation(105)
def choose(venue, gift, room, code, quantity, *_):
    row = one(venue, "recipes", "该商品已售完", code=code)
    item = padded(27, code, row["name"], row["price"], row["unit"], quantity, 0, row["unit"], 0, "吧台",
                  _10=int(row["kind"] == "delivery"), _22=int(row["kind"] == "flowers"))
    return [int(row["kind"] == "set"), quantity, code, "G" + code, *listed([item])]


@operation(106)
def tastes(venue, group):
    return listed([[row["name"]] for row in rows(venue, "tastes", group=group)])


def groups_of(venue, code, is_set_meal):
    more = [""] * is_set_meal  # a group's second name, a recipe's price
    groups = rows(venue, "groups", of=code)
    members = [member for group in groups for member in rows(venue, "members", group=group["group"])]
    fields = [len(groups), len(members)]
    for row in groups:
        fields += [row["group"], row["name"], *more, row["count"], row["single"], 0, "", ""]
    for row in members:
        fields += [row["group"], row["code"], row["name"], "", *more, row["unit"], "吧台", 0, row["count"], "", ""]
    return fields


@operation(107)
def delivery(venue, code):
    return groups_of(venue, code, False)


@operation(108)
def set_meal(venue, number, _):
    return groups_of(venue, number, True)


def book(venue, count, lines, width, discount, by):
    if len(lines) != int(count) * width:
        raise Unknown(f"{count} lines of {width} fields were announced, and {len(lines)} fields came")
    for at in range(0, len(lines), width):
        _, name, price, unit, quantity, _, taste = lines[at:at + 7]
        is_member = lines[at + 13] == "1"
        venue.tables.lists["partner_bill"].append(
            dict(name=name, price=price, quantity=quantity, unit=unit, discount=0 if is_member else discount,
                 orderer=by["name"], time="22:30", remark=taste))
    count_up(venue, "partner_orders")


@operation(114)
def order(venue, room, kind, _, number, password, total, count, *more):
    book(venue, count, more[4:], 30, 1, staff(venue, kind == "1", number, password))


@operation(115)
def give(venue, room, kind, number, password, _, count, *lines):
    book(venue, count, lines, 27, 0, staff(venue, kind == "1", number, password))


@operation(118)
def other_rooms(venue, _, __, which, *___):
    return [""] * 20 + listed([padded(38, row["number"], row["state"], _4=row["booker"], _12=row["opened"],
                                      _25=row["marked"]) for row in rows(venue, "rooms", list=which)])[1:]


# ---- The bill

def due(venue):
    spent = sum(float(row["price"]) * int(row["quantity"]) * float(row["discount"]) for row in rows(venue, "bill"))
    return round(spent) - int(venue.state["partner_paid"])


@operation(109)
def bill(venue, *_):
    head = padded(22, "王经理", "", "20:00", "", "", 120, 300, 0, 180, 0, _17="小李", _18="23:00")
    return head + listed([padded(16, row["name"], row["price"], row["quantity"], row["unit"], "", row["discount"],
                                 _8=row["orderer"], _9=row["time"], _11=row["remark"]) for row in rows(venue, "bill")])


@operation(172)
def may_pay(venue, room):
    return [venue.state["partner_may_pay"]]


@operation(170)
def amounts(venue, room):
    return [due(venue), 0, 0, 0, due(venue)]


@operation(182)
def order_number(venue):
    return [f"N{count_up(venue, 'partner_payments')}", "venue-1"]


@operation(202, 204)
def pre_order(venue, subject, cents, number, merchant, room):
    return ["T" + number, f"http://pay.test/{number}"]


@operation(206)
def code_picture(venue, text):
    return [base64.b64encode(png(text)).decode()]


@operation(203, 205)
def order_state(venue, trade, number):
    if venue.state["partner_payment"] not in ("paid", number):
        raise Refusal("等待付款")


@operation(171)
def report_payment(venue, room, _, trade, total, way):
    """What has been reported before is not counted again."""
    if f"partner_report.{trade}" not in venue.state:
        venue.state["partner_paid"] = int(venue.state["partner_paid"]) + int(total)
    venue.state.update({f"partner_report.{trade}": total, "partner_payment": "open"})


# ---- Hostesses

@operation(125)
def hostesses(venue, room_serial, *_):
    return ["", "", *listed([padded(11, row["name"], "", "", row["since"], row["until"], row["number"], row["on_duty"])
                             for row in rows(venue, "hostesses")])]


@operation(137)
def hostess_card(venue, _, card, *__):
    row = staff(venue, True, card)
    at_work = rows(venue, "hostesses", number=row["number"], on_duty="1")
    return padded(9, row["number"], row["number"], row["name"], _5=int(bool(at_work)))


@operation(138)
def on_duty(venue, number, *_):
    if rows(venue, "hostesses", number=number, on_duty="1"):
        raise Refusal("已经在岗")
    name = one(venue, "staff", "查无此人", number=number)["name"]
    venue.tables.lists["partner_hostesses"].append(dict(number=number, name=name, since="22:30", until="", on_duty="1"))


@operation(139)
def off_duty(venue, number, *_):
    one(venue, "hostesses", "尚未上岗", number=number, on_duty="1").update(until="23:15", on_duty="0")


@operation(184)
def register(venue, room, card):
    staff(venue, True, card)


@operation(145)
def complaints(venue, *_):
    return listed([padded(5, number, row["name"]) for number, row in enumerate(rows(venue, "complaints"), 1)])


@operation(175)
def withdrawals(venue, *_):
    lines = rows(venue, "withdrawals")
    total = sum(int(row["amount"]) for row in lines)
    return [0, total, total // 10, total + total // 10, venue.state["partner_withdrawals_sent"], "",
            *listed([padded(8, row["number"], "", "", row["name"], row["amount"]) for row in lines])]


@operation(176)
def staff_card(venue, _, card, *__):
    row = staff(venue, True, card)
    return [row["number"], row["number"], row["name"], "", row["group"]]


def withdraw(venue, people):
    venue.tables.lists["partner_withdrawals"].extend(
        [dict(number=row["number"], name=row["name"], amount="300") for row in people
         if not rows(venue, "withdrawals", number=row["number"])])


@operation(177)
def withdraw_for_all(venue, room, *_):
    withdraw(venue, rows(venue, "hostesses", on_duty="1"))


@operation(178)
def withdraw_for_one(venue, room, number, *_):
    withdraw(venue, rows(venue, "staff", number=number))


@operation(179)
def drop_withdrawal(venue, room, number, *_):
    venue.tables.lists["partner_withdrawals"].remove(one(venue, "withdrawals", "没有这笔提现", number=number))


@operation(180)
def submit_withdrawals(venue, *_):
    venue.state["partner_withdrawals_sent"] = 1


@operation(181)
def change_withdrawal(venue, by, name, _, number, amount):
    one(venue, "withdrawals", "没有这笔提现", number=number)["amount"] = amount


# ---- Equipment and waiters

@operation(185)
def devices(venue, *_):
    return ["", "", *listed([padded(5, f"D{number}", row["name"], row["count"])
                             for number, row in enumerate(rows(venue, "devices"), 1)])]


@operation(186)
def save_devices(venue, room, proof, count, *items):
    card_or_password(venue, proof)
    venue.state["partner_devices_missing"] = sum(map(int, items[2::4])) - sum(map(int, items[3::4]))


@operation(187)
def waiters(venue, room):
    return [venue.state["partner_guests"], *venue.state.get("partner_waiters", "|" * 7).split("|")]


@operation(188)
def save_waiters(venue, room, guests, *people):
    venue.state.update(partner_guests=guests, partner_waiters="|".join(people))


# ---- The servers

class Management(Server):
    ports = (8799,)

    async def serve(self, reader, writer, peer, port):
        digits = await reader.readexactly(6)
        data = digits + await reader.readexactly(int(digits) - 6)
        number, *fields = from_gbk(data[8:-3]).split("\r\n")
        await self.respond(reader, writer, "management", f"management {number}: {'|'.join(fields)}",
                           lambda: self.answer(data, number, fields))

    def answer(self, data, number, fields):
        if check_byte(data[:-1]) != data[-1] or data[-3:-1] != b"\r\n" or number not in OPERATIONS:
            raise Unknown(f"a frame that the partner cannot take: {data!r}")
        try:
            answer = OPERATIONS[number](self.venue, *fields) or []
        except Refusal as refusal:
            return frame(number, [1, refusal])
        head = {"106": [], "117": [0, "已通知服务员"]}.get(number, [0, ""])
        return frame(number, head + answer)

    def garbled(self, data, dice):
        number, *fields = from_gbk(data[8:-3]).split("\r\n")
        fields = [dice.choice(WORDS) if dice.random() < 0.2 else field for field in fields]
        return frame(number, fields[:dice.randint(0, 3 * len(fields))])

    def given(self, way, value, text):
        """A text is a refusal's; a count or a status is the status."""
        return frame(text.split()[1].rstrip(":"), [1, value] if way == "text" else [value, ""])


class Photos(Web):
    ports = (8080,)

    async def answer(self, name, asked, about, text):
        if name != "GetPhoto.aspx":
            raise Unknown(f"unknown page {name} of the partner")
        if not rows(self.venue, "staff", number=asked["id"]):
            return self.refusal
        photo = Image.new("RGB", (300, 400), "#7fa6d6")
        pen = ImageDraw.Draw(photo)
        pen.ellipse((80, 70, 220, 240), "#f2d2b6")
        pen.ellipse((30, 250, 270, 560), "#39457a")
        data = io.BytesIO()
        photo.save(data, "JPEG")
        return page(data.getvalue())


def servers(venue):
    return {"management": Management(venue), "photos": Photos(venue)}
