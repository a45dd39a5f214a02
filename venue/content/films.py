"""The films of tables/films.txt: posters, tiles, stage photos and clips; and the partner's player library."""
import colorsys
import pathlib
import random
import subprocess
import sys

from PIL import ImageDraw

from drawing import FONT, card, missing
from skins import fitting, glow, gradient

VENUE = pathlib.Path(__file__).resolve().parent.parent
sys.path.insert(0, str(VENUE))
from tables import Tables  # noqa: E402

TABLE, PLAYER = VENUE / "tables/films.txt", VENUE / "film_player/player.c"
CLIPS = (("video/film.mpg", "正片放映", 60, "mpeg2video", "mp2"), ("video/trailer.mpg", "精彩预告", 10, "mpeg2video", "mp2"),
         ("films/partner.mpg", "包场影片", 60, "mpeg1video", "ac3"))
BACKGROUNDS = {"library1": ("#10162b", "#1f1436"), "library2": ("#0d1f24", "#14203a"), "topic": ("#2b1410", "#36142c")}


def colour(hue, light):
    return "#%02x%02x%02x" % tuple(int(part * 255) for part in colorsys.hls_to_rgb(hue % 1, light, 0.5))


def scene(path, size, seed, title):
    """Sky, sun and ridges in a colour of their own, and the title."""
    chance, hue = random.Random(seed), seed * 0.382
    width, height = size[0] * 2, size[1] * 2
    picture = gradient((width, height), colour(hue, 0.22), colour(hue + 0.12, 0.62)).convert("RGB")
    pen = ImageDraw.Draw(picture)
    x, y, radius = chance.uniform(0.25, 0.75) * width, 0.52 * height, min(width, height) / 7
    pen.ellipse((x - radius, y - radius, x + radius, y + radius), colour(hue + 0.15, 0.85))
    for ridge, light in enumerate((0.3, 0.2, 0.1)):
        tops = [(n * width / 6, height * (0.6 + ridge * 0.1 + chance.uniform(-0.06, 0.06))) for n in range(7)]
        pen.polygon([*tops, (width, height), (0, height)], colour(hue, light))
    picture = picture.reduce(2)
    title = title if len(title) <= 6 else title[:4]
    ImageDraw.Draw(picture).text((size[0] / 2, size[1] * 0.25), title, "white", fitting(title, size[0] - 30, 40), "mm")
    picture.save(path)


def make_pictures(folder):
    lists = Tables([VENUE / "tables"]).lists
    names = {row["id"]: row["name"] for row in lists["films"] + lists["film_categories"]}
    for film in lists["films"]:
        scene(folder / f"poster{film['id']}.png", (241, 350), int(film["id"]), film["name"])
    for tile in lists["film_tiles"]:
        scene(folder / f"tile{tile['id']}.png", (int(tile["width"]), int(tile["height"])), int(tile["id"]), names[tile["id"]])
    for number in (21, 22):
        scene(folder / f"class{number}.png", (327, 165), number, names[str(number)])
    for n, name in enumerate("一二三四"):
        scene(folder / f"photo{n}.png", (572, 299), 60 + n, "剧照" + name)
    for name, (top, bottom) in BACKGROUNDS.items():
        glow((1280, 720), top, bottom).save(folder / f"{name}.png")
    card(folder / "charged.png", (56, 28), "付费", "#d9582b", round_corners=4)
    card(folder / "free.png", (56, 28), "免费", "#2f9e6e", round_corners=4)


def make_clip(path, title, seconds, video, sound):
    half = path.with_name("half-" + path.name)
    pen = f"drawtext=fontfile={FONT}:fontcolor=white:x=(w-tw)/2"
    picture = (f"color=0x204048:s=640x360:r=25:d={seconds},{pen}:fontsize=48:y=130:text={title},"
               f"{pen}:fontsize=20:y=220:text=%{{pts\\\\:hms}}")
    subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", picture, "-f", "lavfi", "-i",
                    f"sine=440:r=48000:d={seconds},volume=4", "-c:v", video, "-b:v", "600k", "-c:a", sound, "-ac", "2",
                    "-f", "vob", str(half)], check=True, stdin=subprocess.DEVNULL)
    half.rename(path)


def make(folder):
    if any(missing(folder / "web/films/free.png", maker) for maker in (__file__, TABLE)):
        make_pictures(folder / "web/films")
    for name, *clip in CLIPS:
        if missing(folder / name, __file__):
            make_clip(folder / name, *clip)
    library = folder / "tftp/KavimorSystem/libhwsmarket_5816.so"
    if missing(library, PLAYER):
        subprocess.run(["cc", "-shared", "-fPIC", "-O1", "-o", str(library), str(PLAYER)], check=True)
