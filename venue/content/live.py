"""What the room's camera and its HDMI input see, the list of TV channels, and the pictures of live sport."""
import subprocess

import qrcode
from PIL import Image, ImageChops, ImageDraw, ImageFont

from drawing import FONT, missing
from skins import gradient, rounded

# The guest knows an input on the TV by its colour (venue/commands/live.py), in the stream by the code of its name.
INPUTS = (("camera", "包房摄像头", "#8a5a14"), ("hdmi", "外接画面", "#148a7a"))
CHANNELS = (("大厅舞台", "stage"), ("新闻频道", "news"), ("体育频道", "match"), ("音乐现场", "stage"), ("综艺频道", "news"),
            ("足球频道", "match"))
BOXES = "10.10.1.20,10.10.1.21,10.10.1.22,10.10.1.23"
SCENES = (("主场夜景", "#1f7a46"), ("赛前热身", "#2a6a8a"), ("上轮回顾", "#7a5a2a"))


def input_clip(path, name, title, colour):
    picture = Image.new("RGB", (800, 450), colour)
    picture.paste(qrcode.make(name, border=2).convert("RGB").resize((250, 250), Image.NEAREST), (275, 110))
    ImageDraw.Draw(picture).text((400, 60), title, font=ImageFont.truetype(FONT, 50), fill="white", anchor="mm")
    still, half = path.with_suffix(".png"), path.with_name("half-" + path.name)
    picture.save(still)
    subprocess.run(["ffmpeg", "-v", "error", "-y", "-loop", "1", "-r", "25", "-i", str(still), "-f", "lavfi", "-i",
                    "color=orange:s=40x40", "-filter_complex", "overlay=x=380+340*sin(t*PI/2):y=385", "-t", "4",
                    "-pix_fmt", "yuv420p", "-c:v", "libx264", "-preset", "veryfast", str(half)],
                   check=True, stdin=subprocess.DEVNULL)
    half.rename(path)


def pitch(title, colour):
    picture = gradient((728, 360), colour, "#0c2418").convert("RGB")
    pen = ImageDraw.Draw(picture)
    for box in ((30, 24, 698, 336), (30, 100, 130, 260), (598, 100, 698, 260), (364, 24, 365, 336)):
        pen.rectangle(box, outline="#9cc8aa", width=2)
    pen.rounded_rectangle((244, 110, 484, 190), 14, "#0c2418")
    pen.text((364, 150), title, font=ImageFont.truetype(FONT, 44), fill="white", anchor="mm")
    return picture


def table_frame():
    """Its lines lie between the cells that the page writes."""
    picture = Image.new("RGBA", (752, 179))
    pen = ImageDraw.Draw(picture)
    pen.rectangle((11, 11, 740, 66), "#ffffff14")
    lines = [(x - 31, 11, x - 31, 167) for x in (42, 147, 237, 343, 481, 553, 626, 700, 771)]
    for line in lines + [(11, y, 740, y) for y in (11, 66, 167)] + [(450, 119, 740, 119)]:
        pen.line(line, "#ffffff50")
    return picture


def screen_frame():
    """Opaque where the page's background stays: outside the small screen's round corners."""
    picture = Image.new("RGBA", (720, 370))
    picture.putalpha(ImageChops.invert(rounded(picture.size, 16, "#ffffff").getchannel("A")))
    return picture


def make(folder):
    for name, title, colour in INPUTS:
        if missing(path := folder / f"inputs/{name}.mp4", __file__):
            input_clip(path, name, title, colour)
    for number, scene in enumerate(SCENES, 1):
        if missing(path := folder / f"web/SportEventLive/scene{number}.png", __file__):
            pitch(*scene).save(path)
    for name, draw in (("NetSportLiveFrame.png", table_frame), ("MABScreen.png", screen_frame)):
        if missing(path := folder / "skin" / name, __file__):
            draw().save(path)
    if missing(path := folder / "web/Broadcast.ini", __file__):
        path.write_bytes("".join(f"|RTSP|{name}|rtsp://10.10.1.1/{stream}|{BOXES}|\r\n" for name, stream in CHANNELS).encode("gbk"))
