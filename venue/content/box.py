"""The box's own files, which no server delivers: /usr/local/kavimor with its error pictures and the cursor."""
import struct

from PIL import Image, ImageDraw, ImageFont

from drawing import FONT, missing

# One band for each code from 3 on; empty ones are never shown.
BAND = 134
ERRORS = {9: "房间没有皮肤", 11: "字体或文字无法加载", 13: "房间没有登记皮肤", 15: "网络无法使用"}


def text_picture(path, size, lines):
    picture = Image.new("RGB", size, "black")
    pen = ImageDraw.Draw(picture)
    font = ImageFont.truetype(FONT, 40)
    for y, text in lines:
        pen.text((size[0] / 2, y), text, font=font, fill="#ffb040", anchor="mm")
    picture.save(path)


def cursor(path):
    """A white arrow with a black edge: 32 x 32, 16 colours."""
    rows = [[0] * 32 for _ in range(32)]  # 0 transparent, 1 white, 2 black
    for y in range(20):
        width = y if y < 14 else 20 - y
        for x in range(width + 1):
            rows[y][x] = 2 if x in (0, width) or y == 19 else 1
    colours = b"\0\0\0\0\xff\xff\xff\0" + b"\0" * 56
    pixels, mask = b"", b""
    for row in reversed(rows):
        values = [1 if p == 1 else 0 for p in row]
        pixels += bytes(values[x] << 4 | values[x + 1] for x in range(0, 32, 2))
        bits = 0
        for p in row:
            bits = bits << 1 | (p == 0)
        mask += bits.to_bytes(4, "big")
    image = struct.pack("<IiiHHIIiiII", 40, 32, 64, 1, 4, 0, len(pixels) + len(mask), 0, 0, 0, 0) + colours + pixels + mask
    path.write_bytes(struct.pack("<HHH", 0, 2, 1) + struct.pack("<BBBBHHII", 32, 32, 0, 0, 0, 0, len(image), 22) + image)


def make(folder):
    files = folder / "box"
    if missing(files / "Static1.cur", __file__):
        text_picture(files / "errorktv.gif", (560, 200), [(100, "无法连接服务器")])
        text_picture(files / "errorlist.gif", (560, 13 * BAND),
                     [((code - 3) * BAND + BAND / 2, text) for code, text in ERRORS.items()])
        (files / "osd").mkdir(exist_ok=True)
        cursor(files / "Static1.cur")
