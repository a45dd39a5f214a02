"""What the makers of pictures share."""
import os

from PIL import Image, ImageDraw, ImageFont

FONT = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc"


def missing(path, maker):
    """Whether a file is to be made (anew): it is not there or older than its maker. Its folder is made."""
    path.parent.mkdir(parents=True, exist_ok=True)
    return not path.exists() or os.path.getmtime(path) < os.path.getmtime(maker)


def card(path, size, text, colour, text_colour="white", round_corners=0):
    """A coloured card with a text in its middle: .png, .jpg or .bmp by the name."""
    picture = Image.new("RGBA", size, (0, 0, 0, 0))
    pen = ImageDraw.Draw(picture)
    pen.rounded_rectangle((0, 0, size[0] - 1, size[1] - 1), round_corners, fill=colour)
    height = max(10, min(size[1] // 2, int(size[0] * 0.9 / max(1, len(text)))))
    font = ImageFont.truetype(FONT, height)
    pen.text((size[0] / 2, size[1] / 2), text, font=font, fill=text_colour, anchor="mm")
    if path.suffix != ".png":
        picture = picture.convert("RGB")
    picture.save(path)
