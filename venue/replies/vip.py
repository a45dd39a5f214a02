"""The hostesses of VIP rooms: tables/vip.txt."""
import io
import struct

from PIL import Image

from replies import reply

BUSINESS = 8899
FIRST_CARD = 30000000
INITIALS = {"小雨": "xy", "安琪": "aq", "梦洁": "mj", "可欣": "kx", "雅婷": "yt", "思思": "ss", "若曦": "rx",
            "晓彤": "xt", "佳怡": "jy", "美玲": "ml", "诗涵": "sh", "紫萱": "zx", "语嫣": "yy"}


def find(venue, key, value):
    return next((row for row in venue.tables.lists["hostesses"] if row[key] == value), None)


def records(rows):
    return [row | {"title": row["name"], "photo": row["serial"] + "big.bmp"} for row in rows]


def on_offer(venue):
    return venue.tables.lists["hostesses"][:int(venue.state["hostesses_on_offer"])]


@reply("Get_SearchAllTechnic")
def everybody(venue, asked):
    return on_offer(venue)


@reply("Get_SearchAllTechnicNew", port=BUSINESS)
def search(venue, asked):
    if asked["serialno"]:
        return records(filter(None, [find(venue, "serial", asked["serialno"])]))
    if asked["telephone"]:
        return 0
    word = asked["name"].lower()
    return records(row for row in on_offer(venue) if word in row["name"] or INITIALS.get(row["name"], "").startswith(word))


@reply("Get_RoomBarGirl", port=BUSINESS)
@reply("Get_RoomBarGirlOrState", port=BUSINESS)
def in_room(venue, asked):
    return records(venue.tables.lists["hostesses"])


@reply("Get_CallTechnic", port=(3233, BUSINESS))
def call(venue, asked):
    hostess = find(venue, "serial", asked["technicserialno"])
    if not hostess or hostess["state"] != "Free":
        return 1
    hostess["state"] = "Selected"
    return 0


def change_work(venue, asked, state, status):
    card = asked["technic_cardid"]
    hostess = find(venue, "id", str(int(card) - FIRST_CARD) if card.isdigit() else asked.get("technic_id"))
    if not hostess:
        return [{"status": "查无此人", "card": "", "balance": "", "price": ""}]
    hostess["state"] = state
    return [{"status": status, "card": card, "balance": "860.00", "price": "120.00"}]


@reply("Technic_CallStageWork", port=BUSINESS)
def begin_work(venue, asked):
    return change_work(venue, asked, "Working", "上岗成功")


@reply("BarGirlCancelWork", port=BUSINESS)
def cancel_work(venue, asked):
    return change_work(venue, asked, "Free", "下岗成功")


@reply("Technic_UnWork", port=BUSINESS)
def end_work(venue, asked):
    hostess = find(venue, "id", asked["bargirl_id"])
    if not hostess or hostess["state"] != "Working":
        return [{"text": "该佳丽未上岗"}]
    hostess["state"] = "Free"
    return 0


@reply("Get_VIP_Photo")
def photos(venue, asked):
    """Eight entries {is there, offset}, then blocks {length, height, width, pixels}."""
    entries = blocks = b""
    for name in (word[2:] for word in asked[""].split()[:8]):
        file = name != "NULL" and venue.served(f"web/3Dvip/{name}", asked[""])
        entries += struct.pack("<II", bool(file), len(blocks))
        if file:
            photo = Image.open(io.BytesIO(file)).convert("RGBA")
            pixels = photo.tobytes("raw", "BGRA")
            blocks += struct.pack("<III", 12 + len(pixels), photo.height, photo.width) + pixels
    return entries + blocks
