"""Pictures that lie over the room's video."""
from PIL import Image, ImageDraw, ImageFont

from drawing import FONT, card, missing

INVITATIONS = {1: "扫码点歌", 2: "下一首想唱什么？", 3: "用手机也能点歌", 4: "快没歌了，再点几首吧"}
# Size of the picture by the TV's lines, and where the box lays the room's code.
SIZES = {720: (485, 336), 480: (420, 298)}
CODES = {(720, 1): (87, 136, 162, 211), (720, 2): (85, 165, 162, 242), (480, 1): (58, 83, 150, 175),
         (480, 2): (71, 105, 162, 196)}
NOTES = {720: (60, 168, 150, 258), 480: (60, 104, 126, 168)}  # between a camera's small picture and the lyrics


def invitation(path, lines, kind):
    """A card that leaves the caption bar free, and the middle of the screen for a score."""
    width, height = SIZES[lines]
    picture = Image.new("RGBA", (width, height), (0, 0, 0, 0))
    pen = ImageDraw.Draw(picture)
    code = CODES.get((lines, kind), NOTES[lines])
    width = width * 5 // 7
    pen.rounded_rectangle((20, code[1] - 14, width - 20, code[3] + 52), 20, fill="#2a7a4ee0")
    title = ImageFont.truetype(FONT, min(34, (width - 60) // len(INVITATIONS[kind])))
    pen.text((width / 2, code[3] + 29), INVITATIONS[kind], font=title, fill="white", anchor="mm")
    if kind in (1, 2):
        pen.rounded_rectangle((code[0] - 8, code[1] - 8, code[2] + 8, code[3] + 8), 6, fill="white")
    text, size = ("微信扫一扫", width // 15) if kind in (1, 2) else ("♪", code[3] - code[1] - 10)
    pen.text((code[2] + 18, (code[1] + code[3]) / 2), text, font=ImageFont.truetype(FONT, size), fill="white", anchor="lm")
    picture.save(path)


def make(folder):
    for lines in SIZES:
        for kind in INVITATIONS:
            path = folder / f"web/wxcode/frog_{kind}_{lines}.png"
            if missing(path, __file__):
                invitation(path, lines, kind)
    show = folder / "web/talentshow/show.png"
    if missing(show, __file__):
        card(show, (300, 200), "", "#703090", round_corners=16)
        picture = Image.open(show)
        font = ImageFont.truetype(FONT, 36)
        ImageDraw.Draw(picture).text((150, 168), "歌手大赛", font=font, fill="white", anchor="mm")
        picture.save(show)
    call = folder / "web/CallService.bmp"
    if missing(call, __file__):
        card(call, (300, 80), "服务员马上就到", "#a05020")
    drink = folder / "web/advertisements/drink.png"
    if missing(drink, __file__):
        card(drink, (240, 120), "鲜榨果汁", "#208060c0", round_corners=16)
    for n, (text, colour) in enumerate((("本周特价", "#703030"), ("生日派对", "#303070"))):
        path = folder / f"web/looppics/picfile/{n}.bmp"
        if missing(path, __file__):
            card(path, (640, 360), text, colour)
