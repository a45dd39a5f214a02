"""The activities' cards, and the numbers of the challenge's levels."""
from PIL import Image, ImageDraw

import skins
from drawing import missing

CARDS = {"voice": ("好声音", "#5a1c48", "#c05080"), "king": ("歌王", "#50300c", "#d08a20"), "levels": ("闯关", "#123c48", "#2f9e8e"),
         "duet": ("对唱", "#241c58", "#6a5ad0"), "oldies": ("老歌", "#30343c", "#7a8496")}
BAND = (130, 56)


def card(word, dark, light):
    picture = skins.gradient((240, 350), light, dark, False).convert("RGB")
    pen = ImageDraw.Draw(picture)
    for radius in (100, 88):
        pen.ellipse((120 - radius, 165 - radius, 120 + radius, 165 + radius), outline="#ffffff", width=2)
    pen.text((120, 165), word, font=skins.font(50), fill="#ffffff", anchor="mm")
    return picture


def levels():
    picture = Image.new("RGBA", (BAND[0], BAND[1] * 10), (255, 176, 64, 0))
    for n in range(10):
        ImageDraw.Draw(picture).text((BAND[0] / 2, (n + 0.5) * BAND[1]), f"第{n + 1}关", font=skins.font(38), fill=skins.ACCENT, anchor="mm")
    return picture


def make(folder):
    for name, look in CARDS.items():
        if missing(path := folder / f"web/Activity/{name}.bmp", __file__):
            card(*look).save(path)
    if missing(path := folder / "web/STBPic/CGLevel.png", __file__):
        path.write_bytes(skins.png(levels()))
