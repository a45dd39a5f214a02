"""Reads what guests write by hand: their strokes are laid over the printed characters of all names in the catalogue."""
import functools
import struct

from PIL import Image, ImageChops, ImageDraw, ImageFilter, ImageFont, ImageStat

from tables import from_gbk, to_gbk

FONT = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc"
SIDE, MARGIN = 36, 4
HEAD = "<19sB24s9i"  # text, mark, candidates, search type, bytes that follow, only recognise, corrected character,
#                      only new songs, length, theme, unused, singer
NEW_CHARACTER = (1, 2, 3)
FOR_SINGERS = (2, 5, 7)


def normal(picture):
    """The ink in the middle, as large as there is room, with soft edges."""
    box = picture.getbbox()
    if not box:
        return Image.new("L", (SIDE, SIDE))
    ink = picture.crop(box)
    room = SIDE - 2 * MARGIN
    scale = room / max(ink.size)
    # Flat and narrow characters keep their shape; others fill the square.
    wide, high = (room if side * 3 > max(ink.size) else max(2, round(side * scale)) for side in ink.size)
    square = Image.new("L", (SIDE, SIDE))
    square.paste(ink.resize((wide, high), Image.BILINEAR), ((SIDE - wide) // 2, (SIDE - high) // 2))
    soft = square.filter(ImageFilter.GaussianBlur(1.6))
    brightest = soft.getextrema()[1] or 1
    return soft.point(lambda value: value * 255 // brightest)


def drawn(strokes):
    """Strokes as thick as a printed line."""
    points = [point for stroke in strokes for point in stroke]
    left, top = min(x for x, _ in points), min(y for _, y in points)
    size = max(max(x for x, _ in points) - left, max(y for _, y in points) - top, 1)
    picture = Image.new("L", (120, 120))
    pen = ImageDraw.Draw(picture)
    for stroke in strokes:
        line = [(10 + (x - left) * 100 / size, 10 + (y - top) * 100 / size) for x, y in stroke]
        pen.line(line, 255, 9, "curve")
        for x, y in line:
            pen.ellipse((x - 4, y - 4, x + 4, y + 4), 255)
    return normal(picture)


@functools.lru_cache(None)
def printed(characters):
    font = ImageFont.truetype(FONT, 100)
    shapes = []
    for character in characters:
        picture = Image.new("L", (130, 130))
        ImageDraw.Draw(picture).text((12, 5), character, 255, font)
        shapes.append((character, normal(picture)))
    return shapes


def likest(picture, characters, count=10):
    """The characters whose shape is the nearest, the best first."""
    distance = {character: ImageStat.Stat(ImageChops.difference(picture, shape)).sum2[0]
                for character, shape in printed(characters)}
    return sorted(distance, key=distance.get)[:count]


def strokes_of(points):
    strokes = [[]]
    for x, y in points:
        if x >= 0:
            strokes[-1].append((x, y))
        elif strokes[-1]:
            strokes.append([])
    return [stroke for stroke in strokes if stroke]


def known(tables):
    names = "".join(row["name"] for name in ("songs", "actors") for row in tables.lists[name])
    return "".join(sorted({character for character in names if "一" <= character <= "鿿"}))


def find(tables, text, kind, new, length, theme, singer):
    if kind in FOR_SINGERS:
        return b"".join(struct.pack("<I4x136s", int(row["id"]), to_gbk(row["name"]))
                        for row in tables.lists["actors"] if text in row["name"])
    filters = {"new": new, "length": length, "theme": theme, "actor": singer}
    rows = [row for row in tables.lists["songs"] if text in row["name"] and
            all(not value or row[column] == str(value) for column, value in filters.items())]
    rows.sort(key=lambda row: row["name"].index(text))
    return b"".join(tables.layouts["media92"].pack(row) for row in rows)


async def answer(tables, reader):
    """Reads a question; gives the answer's bytes and what it was about."""
    text, _, _, kind, size, only_recognise, corrected, new, length, theme, _, singer = struct.unpack(
        HEAD, await reader.readexactly(struct.calcsize(HEAD)))
    text = from_gbk(text.split(b"\0")[0])
    if kind in (2, 3) and size:
        await reader.readexactly(5 * 32)  # what it told about the characters so far
    points = list(struct.iter_unpack("<hh", await reader.readexactly(size)))
    strokes = strokes_of(points)
    candidates = []
    if kind in NEW_CHARACTER and strokes:
        candidates = likest(drawn(strokes), known(tables))
        if kind == 1:
            text = candidates[0]
        elif corrected >= 0:
            text = text[:corrected] + candidates[0] + text[corrected + 1:]
        else:
            text += candidates[0]
    elif 0 <= corrected < len(text):
        shape = dict(printed(known(tables))).get(text[corrected])
        candidates = likest(shape, known(tables)) if shape else [text[corrected]]
    records = b"" if only_recognise or kind == 1 or not text else find(tables, text, kind, new, length, theme, singer)
    head = struct.pack(HEAD, to_gbk(text), 1, to_gbk("".join(candidates)), kind, len(records), 0, -1, 0, 0, 0, 0, 0)
    return head + records, f"{text} {''.join(candidates)} {len(records)}"
