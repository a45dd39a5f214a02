"""The games' pictures: invented stars, their attacker and props; the level game's map, timers and result videos."""
import json
import pathlib

from PIL import Image, ImageDraw

import skins
from drawing import missing
from sounds import silent_video

LEVELS = pathlib.Path(__file__).resolve().parent.parent / "files/disk/kavimor/game/g2/data.json"
STARS = ("#4f8cff", "#e06090", "#2f9e6e", "#ffb040", "#9a6ae0", "#30b0c0", "#d0483c")
FACES = {"show": "smile-o", "out": "smile-o", "start": "hand-peace-o", "hit": "frown-o", "pain": "meh-o", "fall": "flag"}
PROPS = (("lemon-o", "#ffe050"), ("birthday-cake", "#ffa0c0"), ("futbol-o", "#ffffff"), ("leaf", "#60e080"),
         ("paper-plane", "#80c8ff"))


def sign(picture, icon, at, height, ink):
    ImageDraw.Draw(picture).text(at, skins.icon_codes()[icon], skins.rgba(ink), skins.font(height, True), "mm")
    return picture


def clear(size):
    return Image.new("RGBA", size, (255, 255, 255, 0))


def figure(size, colour, face, picture=None):
    """Head and shoulders."""
    picture = picture or clear(size)
    width, height = size
    head = int(width * 0.62)
    picture.alpha_composite(skins.rounded((int(width * 0.8), height // 2), width // 4, colour), (width // 10, height // 2))
    picture.alpha_composite(skins.rounded((head, head), head // 2, "#ffe0b8"), ((width - head) // 2, height // 2 - head + 10))
    return sign(picture, face, (width / 2, height // 2 - head // 2 + 10), int(head * 0.8), "#5a3a20")


def attacker(frame):
    picture = clear((260, 330))
    picture.alpha_composite(figure((180, 330), "#d0483c", "smile-o"))
    return sign(picture, "hand-paper-o", ((190, 205, 220, 190)[frame], (70, 110, 160, 230)[frame]), 70, "#ffe0b8")


def label(text, size, colour):
    return skins.image(skins.Look(text, {"style": "box", "radius": "14", "colour": colour, "size": "22"}), size)


def star_slap():
    pictures = {"attacker_name": lambda: label("麦霸", (110, 40), "#d0483c"),
                "star_name": lambda: label("明星", (90, 40), "#202848")}
    for frame in range(4):
        pictures[f"attack_{frame}"] = lambda frame=frame: attacker(frame)
    for n, colour in enumerate(STARS, 1):
        for pose, face in FACES.items():
            ground = (lambda: skins.rounded((204, 305), 12, "#202848").copy()) if pose == "show" else (lambda: clear((240, 420)))
            pictures[f"star_{n}_{pose}"] = lambda c=colour, f=face, g=ground: figure(g().size, c, f, g())
    for n, (icon, ink) in enumerate(PROPS, 1):
        for use, fill in (("show", "#39457a"), ("down", "#ffb040"), ("fly", "#00000000"), ("hit", "#00000000")):
            pictures[f"prop_{n}_{use}"] = lambda i=icon, k=ink, f=fill: sign(skins.rounded((100, 96), 16, f).copy(), i, (50, 48), 64, k)
    return pictures


def sea(size):
    return skins.glow(size, "#0f4a78", "#06162e", ("#1a7a9a", "#123a6a", "#2a6a8a")).convert("RGBA")


def level_map():
    picture = sea((2200, 720))
    levels = json.loads(LEVELS.read_text(encoding="utf-8"))["levelinfo"]
    places = [skins.numbers(level["buttonpos"]) for level in levels]
    pen = ImageDraw.Draw(picture)
    for (x1, y1), (x2, y2) in zip(places, places[1:]):
        for step in range(12):
            x, y = x1 + 48 + (x2 - x1) * step / 12, y1 + 40 + (y2 - y1) * step / 12
            pen.ellipse((x - 4, y - 4, x + 4, y + 4), "#9fd8ff")
    for n, (x, y) in enumerate(places):
        sign(picture, ("anchor", "ship", "star")[n % 3], (x + 48, 150 if y > 330 else 540), 54, "#2f78a8")
    return picture.convert("RGB")


def timer(index):
    picture = clear((480, 480))
    pen = ImageDraw.Draw(picture)
    pen.ellipse((40, 60, 440, 460), "#1b2036", "#ffffff40", 24)
    pen.arc((40, 60, 440, 460), -90 + 360 * index / 63, 270, skins.ACCENT, 24)
    pen.text((240, 260), f"休息\n{-((index - 62) * 15 // 62)}秒", "#ffffff", skins.font(80), "mm", align="center")
    return picture.reduce(2)


def make(folder):
    pictures = {f"web/Game/papapa/{name}.png": draw for name, draw in star_slap().items()}
    pictures.update({f"web/Game/qst/timer/{n}.png": lambda n=n: timer(n) for n in range(63)})
    pictures.update({"web/Game/qst/vgabg.png": lambda: sea((1280, 720)), "disk/kavimor/game/g2/map.png": level_map})
    for name, draw in pictures.items():
        if missing(folder / name, __file__):
            (folder / name).write_bytes(skins.png(draw()))
    for name, colours, text in (("score.mpg", "c0=0x104070:c1=0x2f9e6e", "过关"), ("fail.mpg", "c0=0x202020:c1=0x062038", "加油")):
        if missing(folder / "video" / name, __file__):
            silent_video(folder / "video" / name, colours, text, 5)
