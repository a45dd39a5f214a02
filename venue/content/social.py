"""Pictures and videos of confessions, the ground of the red packets' code, and the singer without a photo."""
from PIL import Image, ImageDraw

import skins
from drawing import missing
from sounds import silent_video
from users import head

CONFESSION = "disk/Kavimor/Apache/htdocs/starprofess"
STARS = (("林晚舟", "把心里话唱给你听"), ("沈青禾", "今晚就说出来吧"), ("叶小雨", "我来替你开口"))
# The second one's heart stands between two names, which leave it little room.
VIDEOS = (("confess_preview", "c0=0x802050:c1=0x402070", "表白预告", 30), ("confess_first", "c0=0x501030:c1=0x201040", "♡", 10),
          ("confess_second", "c0=0x201040:c1=0x501030", "♡", 8, 30))


def write(picture, place, text, size, ink="#ffffff"):
    ImageDraw.Draw(picture).text(place, text, font=skins.font(size), fill=ink, anchor="mm")


def ground(*texts):
    picture = skins.glow((1280, 720), "#3a1230", "#1c1038", ("#7a2050", "#4a1a6a", "#8a3050")).convert("RGBA")
    for text in texts:
        write(picture, *text)
    return picture


def record_ground():
    picture = ground(((320, 108), "大家的表白", 24, "#ff9fbe"), ((989, 190), "微信扫码", 44), ((989, 260), "写下名字，电视为你表白", 24, "#ffd0e0"))
    picture.alpha_composite(skins.rounded((181, 181), 12, "#ffffff"), (899, 334))
    return picture


def star(number):
    name, words = STARS[number]
    picture = Image.new("RGBA", (720, 720))
    picture.paste(head(number + 3).resize((340, 340), Image.LANCZOS), (190, 120), skins.rounded((340, 340), 170, "#ffffff"))
    write(picture, (360, 505), name, 44)
    write(picture, (360, 560), words, 26, "#ffd0e0")
    return picture


def code_ground():
    picture = skins.rounded((278, 446), 18, "#c8342c").copy()
    picture.alpha_composite(skins.rounded((156, 156), 10, "#ffffff"), (61, 221))
    write(picture, (139, 70), "照片红包", 44, "#ffe08a")
    write(picture, (139, 140), "发照片，收红包", 22)
    write(picture, (139, 410), "微信扫码参加", 20)
    return picture


PICTURES = {
    f"{CONFESSION}/home.png": lambda: ground(((980, 240), "明星帮你表白", 60), ((980, 330), "选一段视频，让全场见证", 28, "#ffd0e0")),
    f"{CONFESSION}/record.png": record_ground,
    **{f"{CONFESSION}/star_{n + 1}.png": lambda n=n: star(n) for n in range(len(STARS))},
    "skin/Redpacket_CodeBg.png": code_ground,
    "web/ActorImage3D/DefaultActor.jpg": lambda: head(1).convert("L").convert("RGB").transpose(Image.FLIP_TOP_BOTTOM),
}


def make(folder):
    for name, picture in PICTURES.items():
        if missing(path := folder / name, __file__):
            picture().save(path)
    for name, *video in VIDEOS:
        if missing(path := folder / f"video/{name}.mpg", __file__):
            silent_video(path, *video)
