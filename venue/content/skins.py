"""The room's skin: hotspot files (a window's background and its buttons) and pictures, from venue/skins/*.txt.

A description is one line for each thing; # begins a comment:

  size 1280 530
  background page | panel | popup | none | picture NAME.png     what the window stands on
                                      popup 83,90,90,87         its shadow, 12 on each side unless told otherwise
  button 0x10101000 40,30 200x60 "点歌" style=pill icon=music states=0,1 key=0 attribute=0 state=0 hidden
  label 40,30 200x60 "呼叫服务" style=text icon=bell              painted on what the window stands on
  polygon 0x10101000 0,0 200,0 200,60 0,60                      the outline of that button
  image "NextReplay.png" 320x200 style=hint "双指左滑 切歌"       a picture; in=web/STBPic: another folder than the skin
  image "Recover.png" 157x68 frames=0,1 "恢复"                   a frame for each state, one below the other
  image "mike_{1..5}.png" 60x60 "{}"                            five pictures, each with its number

A button's picture holds a frame for each of its states: 0 normal, 1 pressed, 3 disabled, 4 held. Options of a look:
  style=      pill card tab text key area (area: no picture at all); for images also the names in SHAPES
  icon=       a name of Font Awesome 4 (fa-NAME), above the text when the button is high enough, else before it
  colour= ink= size= radius= left=           fill, text, height of the text, corners, where icon and text begin
  held=                                      fill of the held state
  off=                                       text of the disabled state
  rows=top | bottom                          a BMP of 32 bits whose top row comes first, or last as usual
  beside=1                                   frames stand side by side
  inset=0,12,0,0                             transparent so far inside: left, top, right, bottom
  file NAME...    the names that the box asks for, when it isn't that of the description with .hst
"""
import colorsys
import functools
import io
import pathlib
import re
import struct

from PIL import Image, ImageChops, ImageColor, ImageDraw, ImageFilter, ImageFont

from drawing import FONT

ICONS = pathlib.Path("/usr/share/fonts/truetype/font-awesome/fontawesome-webfont.ttf")
ICON_NAMES = pathlib.Path("/usr/share/fonts-font-awesome/css/font-awesome.css")
SKINS = pathlib.Path(__file__).resolve().parent.parent / "skins"
NORMAL, PRESSED, DISABLED, HELD = 0, 1, 3, 4
LIVE, POLYGON, RECTANGLE = 0x80, 2, 1

ACCENT, INK, DIM, SURFACE, BODY = "#ffb040", "#ffffff", "#8d93ab", "#ffffff1f", "#232a45f2"
SMOOTH = 3  # shapes are drawn so much larger and made small again
SHADOW = 12
DEFAULT_LOOK = "web/modules"
OTHER_LOOKS = {f"web/modules_{name}": degrees for name, degrees in  # on the colour wheel
               (("sea", -60), ("forest", -110), ("rose", 75), ("amber", 140), ("sky", -30))}


def rgba(colour):
    value = ImageColor.getrgb(colour)
    return value if len(value) == 4 else (*value, 255)


# ---- Shapes

@functools.lru_cache(512)
def rounded(size, radius, fill, line=None, width=2):
    """A rounded box whose edge is smooth."""
    big = (size[0] * SMOOTH, size[1] * SMOOTH)
    paint = rgba(fill) if fill else (*rgba(line)[:3], 0)
    picture = Image.new("RGBA", big, (*paint[:3], 0))
    ImageDraw.Draw(picture).rounded_rectangle((0, 0, big[0] - 1, big[1] - 1), radius * SMOOTH, paint,
                                              rgba(line) if line else None, width * SMOOTH)
    return picture.reduce(SMOOTH)


def gradient(size, top, bottom, sideways=False):
    first, last = rgba(top), rgba(bottom)
    strip = Image.new("RGBA", (1, 2))
    strip.putdata([first, last])
    if sideways:
        strip = strip.rotate(90, expand=True)
    middles = (0.5, 0, 1.5, 1) if sideways else (0, 0.5, 1, 1.5)
    return strip.resize(size, Image.BILINEAR, middles)


@functools.lru_cache(None)
def glow(size, top="#131a31", bottom="#2a1640", lights=("#2c205c", "#4a1a3a", "#173452")):
    """Dark, with soft lights behind: the background of pages."""
    small = Image.new("RGB", (160, 90))
    small.paste(gradient(small.size, top, bottom).convert("RGB"))
    lit = small.copy()
    pen = ImageDraw.Draw(lit)
    for (x, y, r), colour in zip(((24, 12, 34), (138, 70, 40), (92, 4, 26)), lights):
        pen.ellipse((x - r, y - r, x + r, y + r), fill=colour)
    return Image.blend(small, lit.filter(ImageFilter.GaussianBlur(18)), 0.7).resize(size, Image.BICUBIC)


@functools.lru_cache(None)
def body(size, shadows=(SHADOW,) * 4):
    """A pop-up: a rounded box in its shadow (left, top, right, bottom)."""
    left, top, right, bottom = shadows
    inside = (size[0] - left - right, size[1] - top - bottom)
    if min(inside) < 24:
        return rounded(size, min(size) // 4, BODY)
    small = Image.new("L", (size[0] // 4 + 1, size[1] // 4 + 1))
    place = (left // 4 - 1, top // 4, (left + inside[0]) // 4, (top + inside[1]) // 4 + 1)
    ImageDraw.Draw(small).rounded_rectangle(place, 5, 150)
    picture = Image.new("RGBA", size)
    picture.putalpha(small.filter(ImageFilter.GaussianBlur(1.6)).resize(size, Image.BICUBIC))
    radius = 18 if any(shadows) else 12  # as the blur behind it is cut
    picture.paste(rounded(inside, radius, "#262d4aff", "#ffffff2e", 1), (left, top), rounded(inside, radius, "#ffffff"))
    return picture


# ---- Texts and icons

@functools.lru_cache(None)
def font(height, icons=False):
    return ImageFont.truetype(str(ICONS if icons else FONT), height)


@functools.lru_cache(None)
def icon_codes():
    css = ICON_NAMES.read_text()
    return {name: chr(int(code, 16)) for names, code in re.findall(r'((?:\.fa-[\w-]+:before,?\s*)+)\{\s*content: "\\(\w+)"', css)
            for name in re.findall(r"\.fa-([\w-]+):", names)}


def fitting(text, width, height):
    """The largest face up to that height in which the text has room."""
    while height > 10 and max(font(height).getlength(line) for line in text.split("\\n")) > width:
        height -= 1
    return font(height)


def write(picture, look, ink):
    """Icon and text in the middle of a frame."""
    pen = ImageDraw.Draw(picture)
    width, height = picture.size
    text, icon = look.text, icon_codes()[look.options["icon"]] if look.options.get("icon") else ""
    ink = rgba(ink)
    if not text and not icon:
        return
    if not text:
        pen.text((width / 2, height / 2), icon, ink, font(look.number("size", int(min(width, height) * 0.5)), True), "mm")
        return
    lines = text.count("\\n") + 1
    above = bool(icon) and height >= 64 and (height * 1.6 >= width or "above" in look.options)
    room = height * (0.3 if above else 0.46) / lines
    side = min(max(height * 0.42, min(height * 0.8, 18)), 96) if icon else 0
    beside = 0 if above or not icon else side + 10
    face = fitting(text, width - 12 - beside, look.number("size", max(11, min(30, int(room)))))
    shown = text.replace("\\n", "\n")
    length = max(face.getlength(line) for line in shown.split("\n"))
    if above:
        pen.text((width / 2, height * 0.4), icon, ink, font(int(side), True), "mm")
        pen.text((width / 2, height * 0.79), shown, ink, face, "mm", align="center")
        return
    left = look.number("left", (width - length - beside) / 2)
    if icon:
        pen.text((left + side / 2, height / 2), icon, ink, font(int(side), True), "mm")
    pen.text((left + beside, height / 2), shown, ink, face, "lm", align="center")


# ---- What buttons and pictures look like

class Look:
    def __init__(self, text, options):
        self.text, self.options = text, options

    def number(self, name, otherwise):
        return int(self.options.get(name, otherwise))

    def colour(self, name, otherwise):
        return self.options.get(name, otherwise)


def box_frame(look, size, state, radius, fill):
    """Filled; pressed and held stand out by the accent."""
    fill = {PRESSED: ACCENT, HELD: look.colour("held", "#ffb04040"), DISABLED: "#ffffff0c"}.get(state, look.colour("colour", fill))
    return rounded(size, min(look.number("radius", radius), min(size) // 2), fill, ACCENT if state == HELD else None).copy()


def pill(look, size, state):
    return box_frame(look, size, state, 14, SURFACE)


def key(look, size, state):
    return box_frame(look, size, state, 8, "#ffffff2a")


def card(look, size, state):
    picture = box_frame(look, size, state, 16, "#39457a")
    if state in (NORMAL, PRESSED):
        shade = gradient(size, "#ffffff30", "#00000030")
        shade.putalpha(ImageChops.multiply(shade.getchannel("A"), picture.getchannel("A")))
        picture.alpha_composite(shade)
    return picture


def tab(look, size, state):
    picture = Image.new("RGBA", size, (255, 255, 255, 0))
    if state in (HELD, PRESSED):
        picture.paste(rounded((size[0] // 2, 4), 2, ACCENT), (size[0] // 4, size[1] - 8))
    return picture


def plain(look, size, state):
    return rounded(size, 8, "#ffffff20").copy() if state == PRESSED else Image.new("RGBA", size, (255, 255, 255, 0))


STYLES = {"pill": pill, "key": key, "card": card, "tab": tab, "text": plain}


def ink_of(look, state):
    on_accent = state == PRESSED and look.options.get("style", "pill") in ("pill", "key", "card")
    own = look.colour("ink", INK)
    return {PRESSED: "#1b2036" if on_accent else ACCENT, HELD: ACCENT, DISABLED: look.options.get("off", "#ffffff50")}.get(state, own)


def frame(look, size, state):
    picture = STYLES[look.options.get("style", "pill")](look, size, state)
    write(picture, look, ink_of(look, state))
    return picture


def strip(look, size, states):
    """The frames of the states, one below the other."""
    picture = Image.new("RGBA", (size[0], size[1] * len(states)))
    for n, state in enumerate(states):
        picture.paste(frame(look, size, state), (0, n * size[1]))
    return picture


def circle(look, size):
    return rounded(size, min(size) // 2, look.colour("colour", INK))


def ring(look, size):
    return rounded(size, min(size) // 2, None, look.colour("colour", ACCENT), look.number("width", 3))


def outline(look, size):
    return rounded(size, look.number("radius", 10), None, look.colour("colour", ACCENT), look.number("width", 3))


def filled(look, size):
    return rounded(size, look.number("radius", 0), look.colour("colour", SURFACE))


def line(look, size):
    return Image.new("RGBA", size, rgba(look.colour("colour", "#ffffff30")))


def bar(look, size):
    return rounded(size, min(size) // 2, look.colour("colour", ACCENT))


def shade(look, size):
    return gradient(size, look.colour("colour", "#000000c0"), look.colour("to", "#00000000"), "sideways" in look.options)


def shadow(look, size):
    """Soft and dark, transparent at its rim."""
    small = Image.new("L", (max(4, size[0] // 4), max(4, size[1] // 4)))
    inset = min(small.size) // 4
    ImageDraw.Draw(small).rectangle((inset, inset, small.width - inset, small.height - inset), 150)
    picture = Image.new("RGBA", size)
    picture.putalpha(small.filter(ImageFilter.GaussianBlur(max(1, inset / 2))).resize(size, Image.BICUBIC))
    return picture


def hint(look, size):
    """A gesture that a guest may not know: the hand, and what it does."""
    picture = rounded(size, 24, "#1b2036e0", "#ffffff60").copy()
    write(picture, Look(look.text, {"icon": "hand-o-up", "size": "32", "above": "", **look.options}), INK)
    return picture


def backdrop(look, size):
    lights = look.colour("lights", "#2c205c,#4a1a3a,#173452").split(",")
    return glow(size, look.colour("colour", "#131a31"), look.colour("to", "#2a1640"), tuple(lights))


def preview(look, size):
    """A first page, seen from far away."""
    picture = backdrop(look, size).convert("RGBA")
    wide, high, gap = size[0] // 5, size[1] // 4, size[0] // 40
    for n, colour in enumerate(look.colour("tiles", "#4f8cff,#c05080,#ffb040,#2f9e6e").split(",") * 2):
        place = (gap * 2 + n % 4 * (wide + gap), size[1] // 3 + n // 4 * (high + gap))
        picture.alpha_composite(rounded((wide, high), 5, colour + "c0"), place)
    return picture


SHAPES = {"preview": preview, "circle": circle, "ring": ring, "frame": outline, "box": filled, "line": line, "bar": bar, "shade": shade,
          "shadow": shadow, "hint": hint, "backdrop": backdrop, "body": lambda look, size: body(size),
          "empty": lambda look, size: Image.new("RGBA", size, (0, 0, 0, 0))}


def image(look, size):
    if "inset" in look.options:
        left, top, right, bottom = numbers(look.options["inset"])
        inside = Look(look.text, {name: value for name, value in look.options.items() if name != "inset"})
        picture = Image.new("RGBA", size)
        picture.paste(image(inside, (size[0] - left - right, size[1] - top - bottom)), (left, top))
        return picture
    style = look.options.get("style", "text")
    if "frames" in look.options:
        states = numbers(look.options["frames"])
        if "beside" in look.options:
            picture = Image.new("RGBA", size)
            for n, state in enumerate(states):
                picture.paste(frame(look, (size[0] // len(states), size[1]), state), (n * size[0] // len(states), 0))
            return picture
        return strip(look, (size[0], size[1] // len(states)), states)
    if style in STYLES:
        return frame(look, size, look.number("state", NORMAL))
    picture = SHAPES[style](look, size)
    if style not in ("hint", "preview") and (look.text or look.options.get("icon")):
        picture = picture.copy()
        write(picture, look, look.colour("ink", INK))
    return picture


# ---- Files

def png(picture):
    out = io.BytesIO()
    picture.save(out, "PNG", compress_level=1)
    return out.getvalue()


@functools.lru_cache(None)
def background(kind, size, picture):
    if kind == "picture":
        return (SKINS / picture).read_bytes()
    if kind == "popup" and picture:
        return png(body(size, numbers(picture)))
    make = {"page": glow, "panel": lambda s: Image.new("RGBA", s, rgba("#141a31e0")), "popup": body,
            "none": lambda s: Image.new("RGBA", s, (0, 0, 0, 0))}[kind]
    return png(make(size))


def numbers(text, separator=","):
    return tuple(int(part) for part in text.split(separator))


def split(line_text):
    """The words of a line: the quoted text, key=value options, flags, and the rest by their order."""
    words, options, texts = [], {}, []
    for word in re.findall(r'"[^"]*"|\S+', line_text):
        if word.startswith('"'):
            texts.append(word[1:-1])
        elif "=" in word:
            options.update([word.split("=", 1)])
        else:
            words.append(word)
    return words, texts, options


def record(number, options, state, shape, place, flags):
    return b"hsckdata" + struct.pack("<I8sHBBB2sB4s4i", number, b"", flags, int(options.get("key", "0"), 0),
                                     int(options.get("attribute", "0"), 0), shape, b"", state, b"", *place)


def button(words, look):
    number, (x, y), size = int(words[0], 16), numbers(words[1]), numbers(words[2], "x")
    states = numbers(look.options.get("states", "0,1"))
    flags = sum(0x10 >> state for state in states) | (0 if "hidden" in words else LIVE)
    head = record(number, look.options, look.number("state", 0), RECTANGLE, (x, y, x + size[0], y + size[1]), flags)
    if look.options.get("style") == "area":
        return head
    picture = png(strip(look, size, sorted(states)))
    return head + b"hpic" + struct.pack("<I", len(picture)) + picture


def polygon(words, look):
    points = [numbers(word) for word in words[1:]]
    head = record(int(words[0], 16), look.options, 0, POLYGON, (0, 0, 0, 0), 0)
    return head + b"hpgn" + struct.pack("<II", len(points), 0) + b"".join(struct.pack("<ii", *point) for point in points)


def turned(value, degrees):
    """A text with its colours turned on the colour wheel."""
    def turn(match):
        red, green, blue = (part / 255 for part in ImageColor.getrgb(match[0]))
        hue, light, full = colorsys.rgb_to_hls(red, green, blue)
        return "#%02x%02x%02x" % tuple(round(part * 255) for part in colorsys.hls_to_rgb((hue + degrees / 360) % 1, light, full))
    return re.sub(r"#[0-9a-fA-F]{6}\b", turn, value)


def make_images(folder, size, texts, options):
    """One picture, or one for each number of a range in its name; and again for the other looks of the first page."""
    if options.get("in") == DEFAULT_LOOK:
        for place, degrees in OTHER_LOOKS.items():
            make_images(folder, size, texts, {name: turned(value, degrees) for name, value in options.items()} | {"in": place})
    name, text = texts[0], texts[1] if len(texts) > 1 else ""
    place = folder / options.pop("in", "skin")
    place.mkdir(parents=True, exist_ok=True)
    span = re.search(r"\{(\d+)\.\.(\d+)\}", name)
    for n in range(int(span[1]), int(span[2]) + 1) if span else (None,):
        path = place / (name.replace(span[0], str(n)) if span else name)
        made = image(Look(text.replace("{}", str(n)), options), size)
        if "rows" in options:
            (made.transpose(Image.FLIP_TOP_BOTTOM) if options["rows"] == "top" else made).save(path)
        elif path.suffix == ".bmp":
            made.convert("RGB").save(path)
        else:
            path.write_bytes(png(made))


def write_skin(folder, name, size, ground, records, labels=()):
    picture = background(ground[0], size, ground[1])
    if labels:
        whole = Image.open(io.BytesIO(picture)).convert("RGBA")
        for label, place in labels:
            whole.alpha_composite(label, place)
        picture = png(whole)
    (folder / "skin").mkdir(exist_ok=True)
    (folder / "skin" / name).write_bytes(b"RDIBdata" + struct.pack("<I", len(picture)) + picture + b"hsptfmt " +
                                         struct.pack("<I", len(records)) + b"".join(records))


def make_skin(description, folder):
    """One description: its hotspot file, when it has a size, and its pictures."""
    size, ground, names, records, labels = None, ("page", ""), [description.stem + ".hst"], [], []
    for number, text in enumerate(description.read_text(encoding="utf-8").splitlines(), 1):
        words, texts, options = split(re.sub(r"(^|\s)#.*", "", text))
        if not words:
            continue
        look = Look("".join(texts[:1]), options)
        what, *words = words
        try:
            if what == "size":
                size = numbers(" ".join(words), " ")
            elif what == "background":
                ground = (words[0], words[1] if len(words) > 1 else "")
            elif what == "file":
                names = words
            elif what == "button":
                records.append(button(words, look))
            elif what == "label":
                labels.append((frame(look, numbers(words[1], "x"), NORMAL), numbers(words[0])))
            elif what == "polygon":
                records.append(polygon(words, look))
            elif what == "plain":
                if not (SKINS / words[0]).with_suffix(".txt").exists():
                    write_skin(folder, words[0], numbers(words[1], "x"), (words[2], ""), [])
            elif what == "image":
                make_images(folder, numbers(words[0], "x"), texts, options)
            else:
                raise ValueError(f"what is {what}?")
        except (ValueError, KeyError, IndexError) as error:
            raise SystemExit(f"{description}:{number}: {error!r}") from error
    for name in names if size else ():
        write_skin(folder, name, size, ground, records, labels)


def make(folder):
    """Only what has changed since the last time: each description leaves a mark."""
    marks = folder / "skin-marks"
    marks.mkdir(parents=True, exist_ok=True)
    for description in sorted(SKINS.glob("*.txt")):
        mark = marks / description.stem
        newest = max(path.stat().st_mtime for path in (description, pathlib.Path(__file__)))
        if not mark.exists() or mark.stat().st_mtime < newest:
            make_skin(description, folder)
            mark.touch()
