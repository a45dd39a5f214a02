"""The heads of the cloud's users, and the frames and badges around them."""
import colorsys

from PIL import Image, ImageDraw

from drawing import missing
from skins import font, icon_codes

HEADS, SIDE, SMOOTH = 12, 150, 3
GROUPS = {"Green": "#4fce8c", "Blue": "#4f8cff", "Yellow": "#ffb040"}  # four levels each


def head(number):
    def colour(shift, light):
        return tuple(int(part * 255) for part in colorsys.hls_to_rgb((number * 0.37 + shift) % 1, light, 0.55))

    side = SIDE * SMOOTH
    picture = Image.new("RGB", (side, side), colour(0, 0.28))  # dark: the pages lie on their blur
    pen = ImageDraw.Draw(picture)
    for box, fill in (((0.14, 0.68, 0.86, 1.4), colour(0.5, 0.85)), ((0.27, 0.14, 0.73, 0.6), colour(0.1, 0.15)),
                      ((0.31, 0.25, 0.69, 0.66), (245, 222, 200)), ((0.4, 0.42, 0.44, 0.47), (50, 40, 40)),
                      ((0.56, 0.42, 0.6, 0.47), (50, 40, 40)), ((0.46, 0.53, 0.54, 0.59), (190, 80, 80))):
        pen.ellipse([side * part for part in box], fill=fill)
    return picture.reduce(SMOOTH)


def drawn(size, paint):
    """paint(pen, s) draws with every measure multiplied by s."""
    picture = Image.new("RGBA", (size[0] * SMOOTH, size[1] * SMOOTH), (255, 255, 255, 0))
    paint(ImageDraw.Draw(picture), SMOOTH)
    return picture.reduce(SMOOTH)


def hexagon(pen, s):
    pen.polygon([(x * s, y * s) for x, y in ((0, 34), (60, 0), (120, 34), (120, 97), (60, 131), (0, 97))], "white")


def horns(colour):
    def paint(pen, s):
        for points in (((24, 56), (6, 30), (14, 4), (24, 28), (46, 38)), ((96, 56), (114, 30), (106, 4), (96, 28), (74, 38))):
            pen.polygon([(x * s, y * s) for x, y in points], colour)
        pen.ellipse((9 * s, 32 * s, 111 * s, 134 * s), colour)
    return paint


def levels(pen, s):
    for n in range(12):
        pen.rounded_rectangle((0, (25 * n + 1) * s, 80 * s - 1, (25 * n + 24) * s - 1), 11 * s, list(GROUPS.values())[n // 4])
        pen.text((40 * s, (25 * n + 12.5) * s), f"LV{n + 1}", "#1b2036", font(18 * s), "mm")


def invitation(pen, s):
    """Between the hexagons, around the room's code."""
    pen.rounded_rectangle((50 * s, 147 * s, 147 * s, 244 * s), 8 * s, "white")
    pen.text((200 * s, 85 * s), icon_codes()["wechat"], GROUPS["Green"], font(56 * s, True), "mm")
    pen.text((164 * s, 178 * s), "微信扫一扫", "white", font(28 * s), "lm")
    pen.text((164 * s, 218 * s), "登录你的个人主页", "#b8bdd2", font(20 * s), "lm")


PIECES = {"KUserHeadShadow": ((120, 131), hexagon), "UserLevel": ((80, 300), levels), "KUserHome": ((780, 260), invitation),
          **{f"OxHorn{name}": ((120, 143), horns(colour)) for name, colour in GROUPS.items()}}


def make(folder):
    for number in range(1, HEADS + 1):
        if missing(path := folder / f"web/heads/{number}.png", __file__):
            head(number).save(path)
    for name, (size, paint) in PIECES.items():
        if missing(path := folder / f"web/STBPic/{name}.png", __file__):
            drawn(size, paint).save(path)
