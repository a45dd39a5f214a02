"""What phones put over the room's video: faces and cards of greetings, the ranking's board, the frame of red packets,
the packs of gifts and bullet comments, and pictures that guests send."""
import io
import json
import math
import struct

import qrcode
from PIL import Image, ImageDraw, ImageFont

from drawing import FONT, missing
from skins import glow, rounded

CLEAR = (0, 0, 0, 0)
GIFTS, COMMENTS = "disk/kavimor/ktvgift", "disk/kavimor/barrage"


def text(picture, place, words, size, fill="white", anchor="mm"):
    ImageDraw.Draw(picture).text(place, words, font=ImageFont.truetype(FONT, size), fill=fill, anchor=anchor)


# ---- Greetings

# In the order of the box's face codes: eyes and mouth.
FACES = """dot smile, arc smile, wide flat, dot grin, wide round, line sad, wide crooked, line flat, arc smile, dot crooked,
drop sad, line round, arc grin, line crooked, wide smile, line sad, arc grin, line smile, dot smile, line grin, drop round,
heart grin, wide grin, arc round, heart smile, arc grin, line sad, arc smile, heart crooked, drop flat, line round,
heart grin, dot sad, drop crooked, line round, wide flat""".replace("\n", " ").split(", ")


def face(number):
    big = Image.new("RGBA", (390, 381), CLEAR)
    pen = ImageDraw.Draw(big)
    pen.ellipse((24, 20, 366, 362), fill="#ffd34d", outline="#e09a20", width=8)
    eyes, mouth = FACES[number].split()
    for x in (135, 255):
        if eyes in ("dot", "drop"):
            pen.ellipse((x - 18, 130, x + 18, 170), fill="#4a3010")
        if eyes == "drop":
            pen.ellipse((x - 10, 180, x + 10, 230), fill="#5ab0ff")
        if eyes == "arc":
            pen.arc((x - 32, 130, x + 32, 190), 200, 340, fill="#4a3010", width=12)
        if eyes == "line":
            pen.line((x - 30, 150, x + 30, 150), fill="#4a3010", width=12)
        if eyes == "wide":
            pen.ellipse((x - 32, 116, x + 32, 180), fill="white", outline="#4a3010", width=6)
            pen.ellipse((x - 12, 138, x + 12, 162), fill="#4a3010")
        if eyes == "heart":
            pen.polygon(heart(x, 152, 34), fill="#e0483c")
    place = (115, 170, 275, 300)
    if mouth == "smile":
        pen.arc(place, 25, 155, fill="#4a3010", width=12)
    if mouth == "grin":
        pen.chord(place, 5, 175, fill="white", outline="#4a3010", width=8)
    if mouth == "flat":
        pen.line((140, 265, 250, 265), fill="#4a3010", width=12)
    if mouth == "sad":
        pen.arc((115, 250, 275, 360), 205, 335, fill="#4a3010", width=12)
    if mouth == "round":
        pen.ellipse((165, 230, 225, 300), fill="#4a3010")
    if mouth == "crooked":
        pen.arc((140, 220, 290, 300), 10, 120, fill="#4a3010", width=12)
    return big.reduce(3)


def heart(x, y, size):
    points = []
    for step in range(48):
        t = step / 48 * 2 * math.pi
        points.append((x + size * math.sin(t) ** 3, y - size / 16 * (13 * math.cos(t) - 5 * math.cos(2 * t) - 2 * math.cos(3 * t) - math.cos(4 * t))))
    return points


def greeting_card():
    card = rounded((1246, 434), 48, "#7a2f5ee8", "#ffb0c8", 6).copy()
    pen = ImageDraw.Draw(card)
    for x, y, size in ((70, 70, 26), (1170, 80, 34), (90, 360, 36), (1150, 350, 24)):
        pen.polygon(heart(x, y, size), fill="#ff8fb0c0")
    return card


# ---- What guests have on their phones

def guest(number):
    """Somebody's portrait."""
    portrait = Image.new("RGBA", (160, 160), ("#4f8cff", "#c05080", "#2f9e6e")[number])
    portrait.alpha_composite(face((0, 7, 13)[number]), (15, 16))
    return portrait


def photo(number):
    size = ((1600, 900), (900, 1200), (640, 360))[number]
    picture = glow(size, "#203a5c", "#5c2a50").copy()
    text(picture, (size[0] // 2, size[1] // 2), ("海边", "合影", "蛋糕")[number], size[1] // 5)
    return picture


def speech_bubble():
    return rounded((900, 180), 60, "#ffffffe8", "#ffb040", 5)


# ---- Rankings

def ranking_row(rank):
    row = rounded((622, 104), 20, ("#c0902ae0", "#7a86a8e0", "#a0683ce0")[rank]).copy()
    pen = ImageDraw.Draw(row)
    pen.ellipse((22, 17, 92, 87), fill="#ffffff40")
    text(row, (57, 52), str(rank + 1), 48)
    return row


def ranking_board():
    board = rounded((642, 480), 28, "#1b2036e8", "#ffb040", 4).copy()
    text(board, (321, 52), "猜猜排行榜", 48, "#ffde43")
    return board


# ---- Red packets

def red_packet_frame(tall):
    size, body, code = ((482, 367), (0, 74, 482, 367), (266, 87, 150)) if tall else ((290, 226), (0, 48, 290, 226), (162, 57, 86))
    frame = Image.new("RGBA", size, CLEAR)
    inside = (body[2] - body[0], body[3] - body[1])
    frame.alpha_composite(rounded(inside, inside[1] // 10, "#c8281ee8", "#ffcf70", 3), body[:2])
    below = (code[1] + code[2] + size[1]) // 2
    text(frame, (size[0] // 2, below - size[1] // 20), "发红包啦", size[1] // 8, "#ffe6a0")
    text(frame, (size[0] // 2, below + size[1] // 14), "扫码查看", size[1] // 16, "#ffe6a0")
    return frame


# ---- Medleys

def medley_cards(folder):
    for lines, size in ((1080, (1920, 1080)), (720, (1280, 720)), (480, (720, 480))):
        unit = size[1] / 1080
        for name in ("ChuanShaoTV", "ChuanShaoUserInfoTV"):
            path = folder / f"skin/{name}{lines}.jpg"
            if not missing(path, __file__):
                continue
            card = glow(size).copy()
            if name == "ChuanShaoTV":
                text(card, (size[0] / 2, 300 * unit), "♪ 串烧 ♪", int(64 * unit), "#ffb040")
            card.save(path, quality=90)
    mask = folder / "skin/ChuanShaoMengCeng.png"
    if missing(mask, __file__):
        rounded((320, 320), 160, "#ffffff").save(mask)


# ---- Packs: a count, entries of name, length and offset, then the data

def pack(entries):
    offset = 4 + 72 * len(entries)
    head, data = struct.pack("<i", len(entries)), b""
    for name, content in entries.items():
        head += struct.pack("<64sii", name.encode(), len(content), offset + len(data))
        data += content
    return head + data


def bmp(picture):
    """32-bit pixels, last row first."""
    picture = picture.convert("RGBA")
    pixels = picture.transpose(Image.FLIP_TOP_BOTTOM).tobytes("raw", "BGRA")
    return struct.pack("<2sIIIIiiHHIIiiII", b"BM", 54 + len(pixels), 0, 54, 40, *picture.size, 1, 32, 0, len(pixels),
                       0, 0, 0, 0) + pixels


def png(picture):
    data = io.BytesIO()
    picture.save(data, "PNG")
    return data.getvalue()


def hearts(size, colour="#ff4f6e"):
    picture = Image.new("RGBA", (3 * size, 3 * size), CLEAR)
    ImageDraw.Draw(picture).polygon(heart(1.5 * size, 1.4 * size, 1.3 * size), fill=colour)
    return picture.reduce(3)


def text_gift():
    """Hearts rise beside a ribbon with the guest's words."""
    frames = [{"pos": f"{860 + round(120 * math.sin(n / 3))},{760 - 24 * n}", "name": f"heart{n % 4}.bmp", "show": 1}
              for n in range(24)]
    ribbon = rounded((900, 200), 40, "#c05080e0", "#ffd0e0", 4)
    description = {"realmap": frames, "bottom": {"pos": "510,790", "name": "ribbon.bmp"},
                   "font": {"size": "48", "color": "ffffff", "pos": "0,0"}}
    return {"Data.json": json.dumps(description).encode(), "ribbon.bmp": bmp(ribbon),
            **{f"heart{n}.bmp": bmp(hearts(120 + 24 * n)) for n in range(4)}}


def user_gift():
    """Stars fall beside a card with the sender's picture, name and level."""
    frames = [{"pos": f"{1420 - 10 * n},{200 + 26 * n}", "name": "star.bmp"} for n in range(20)]
    card = rounded((640, 220), 40, "#39457ae8", "#ffb040", 4).copy()
    text(card, (400, 170), "送出一颗星星", 34, "#ffe6a0")
    star = Image.new("RGBA", (160, 160), CLEAR)
    text(star, (80, 80), "★", 140, "#ffd34d")
    level = rounded((70, 40), 10, "#b0702a").copy()
    text(level, (35, 20), "LV", 26)
    description = {"realmap": frames, "bottom": {"pos": "640,760", "name": "card.bmp"},
                   "font": {"size": "40", "color": "0xffffff", "pos": "850,790"}, "width": 260,
                   "head": "670,790", "shadow": "round.bmp", "level": {"pos": "1120,790", "name": "level.bmp"}}
    return {"Data.json": json.dumps(description).encode(), "card.bmp": bmp(card), "star.bmp": bmp(star),
            "level.bmp": bmp(level), "round.bmp": bmp(rounded((160, 160), 80, "#ffffff"))}


def login_effect():
    """A carriage drives in from the left with the user on board."""
    frames = [{"pos": f"{-760 + 90 * n},420", "name": "wheels.bmp"} for n in range(32)]
    cart = rounded((760, 240), 60, "#7a2f5ee8", "#ffb040", 5).copy()
    text(cart, (470, 170), "来了！", 60, "#ffe6a0")
    wheels = Image.new("RGBA", (700, 60), CLEAR)
    for x in (120, 560):
        ImageDraw.Draw(wheels).ellipse((x, 0, x + 58, 58), fill="#ffb040", outline="#4a3010", width=8)
    description = {"realmap": frames, "bottom": {"pos": "30,180", "name": "cart.bmp"},
                   "font": {"size": "44", "color": "ffffff", "bordercolor": "502040", "pos": "300,22"},
                   "head": "40,78", "shadow": "round.bmp"}  # below the name, which may be as long as the cart
    return {"Data.json": json.dumps(description).encode(), "cart.bmp": bmp(cart), "wheels.bmp": bmp(wheels),
            "round.bmp": bmp(rounded((110, 110), 55, "#ffffff"))}


def bubble(colour):
    """A bullet comment: the sender's head in a ring, and a bubble that its tail closes."""
    long = rounded((1000, 64), 32, colour)
    description = {"head": {"bottom": "ring.png", "shadow": {"pos": "6,6", "name": "round.png"}},
                   "text": {"head": {"pos": "88,15", "name": "bubble.png"}, "tail": "tail.png",
                            "font": {"size": 38, "pos": "112,0"}}}
    return {"Data.json": json.dumps(description).encode(), "ring.png": png(rounded((94, 94), 47, "#ffb040")),
            "round.png": png(rounded((82, 82), 41, "#ffffff")), "bubble.png": png(long.crop((0, 0, 960, 64))),
            "tail.png": png(long.crop((960, 0, 1000, 64)))}


def catalogue():
    kinds = ((1, 0, "心意"), (2, 1, "星星"), (3, 2, "花车"))
    return json.dumps([{"gift_id": number, "gift_type": kind, "gift_name": name, "gift_times": 4,
                        "gift_path": f"d:/kavimor/ktvgift/{number}.pack", "gift_video_url": ""}
                       for number, kind, name in kinds], ensure_ascii=False).encode("utf-8-sig")


def make(folder):
    files = {f"web/Expression/Expression_{n + 1}.png": lambda n=n: png(face(n)) for n in range(36)}
    files |= {f"web/phones/guest{n}.png": lambda n=n: png(guest(n)) for n in range(3)}
    files |= {f"web/phones/photo{n}.png": lambda n=n: png(photo(n)) for n in range(3)}
    files |= {f"web/caicai_{n + 1}.png": lambda n=n: png(ranking_row(n)) for n in range(3)}
    files |= {
        "web/Expression/GreetingMsgBg.png": lambda: png(greeting_card()),
        "web/phones/bubble.png": lambda: png(speech_bubble()),
        "web/caicai_4.png": lambda: png(ranking_board()),
        "web/redpacket/code.png": lambda: png(qrcode.make("http://redpacket.test/R100520", border=2).convert("RGB").resize((138, 138))),
        "web/redpacket/RedPacketBGFrame_720_1.png": lambda: png(red_packet_frame(True)),
        "web/redpacket/RedPacketBGFrame_480_1.png": lambda: png(red_packet_frame(False)),
        "web/redpacket/RedPacketHeadShadow_720_1.png": lambda: png(rounded((58, 58), 29, "#ffffff")),
        "web/redpacket/RedPacketHeadShadow_480_1.png": lambda: png(rounded((35, 35), 17, "#ffffff")),
        f"{GIFTS}/data.json": catalogue,
        f"{GIFTS}/1.pack": lambda: pack(text_gift()),
        f"{GIFTS}/2.pack": lambda: pack(user_gift()),
        f"{GIFTS}/3.pack": lambda: pack(login_effect()),
        f"{COMMENTS}/list.json": lambda: json.dumps([{"bar_url": "blue.pack", "bar_id": 1},
                                                     {"bar_url": "rose.pack", "bar_id": 2}]).encode(),
        f"{COMMENTS}/blue.pack": lambda: pack(bubble("#2f5fb0e8")),
        f"{COMMENTS}/rose.pack": lambda: pack(bubble("#b0406ee8")),
    }
    for name, content in files.items():
        path = folder / name
        if missing(path, __file__):
            path.write_bytes(content())
    medley_cards(folder)
