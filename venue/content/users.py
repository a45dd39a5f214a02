"""The heads of the cloud's users."""
import colorsys

from PIL import Image, ImageDraw

from drawing import missing

HEADS, SIDE, SMOOTH = 12, 150, 3


def head(number):
    def colour(shift, light):
        return tuple(int(part * 255) for part in colorsys.hls_to_rgb((number * 0.37 + shift) % 1, light, 0.55))

    side = SIDE * SMOOTH
    picture = Image.new("RGB", (side, side), colour(0, 0.55))
    pen = ImageDraw.Draw(picture)
    for box, fill in (((0.14, 0.68, 0.86, 1.4), colour(0.5, 0.85)), ((0.27, 0.14, 0.73, 0.6), colour(0.1, 0.15)),
                      ((0.31, 0.25, 0.69, 0.66), (245, 222, 200)), ((0.4, 0.42, 0.44, 0.47), (50, 40, 40)),
                      ((0.56, 0.42, 0.6, 0.47), (50, 40, 40)), ((0.46, 0.53, 0.54, 0.59), (190, 80, 80))):
        pen.ellipse([side * part for part in box], fill=fill)
    return picture.reduce(SMOOTH)


def make(folder):
    for number in range(1, HEADS + 1):
        if missing(path := folder / f"web/heads/{number}.png", __file__):
            head(number).save(path)
