"""The music maker's keys and drums, and a sample for each: 48,000 Hz, 16 bits, stereo."""
import array
import math
import random
import struct
import wave

from PIL import Image, ImageDraw

import skins
from drawing import missing

RATE = 48000
NOTES = "C C# D D# E F F# G G# A A# B".split()
A1 = 21  # semitones above C0; 55 Hz
FIRST_ID = 0x94000000
WHITE, BLACK, KEYS_AT = (62, 310), (38, 186), (51, 179)
LABELS = {"Big_C": "C2", "Littie_c": "C3", "c1": "C4", "c2": "C5", "c3": "C6"}
PADS = (("踩镲", 139, 243, 291, 304), ("吊镲", 232, 139, 402, 211), ("叮叮镲", 706, 157, 934, 243), ("军鼓", 174, 335, 360, 402),
        ("高音鼓", 400, 228, 512, 278), ("中音鼓", 556, 228, 668, 278), ("底鼓", 405, 334, 645, 489), ("落地鼓", 719, 326, 914, 411))
CYMBALS = 3
DRUM_PITCHES = (190, 330, 250, 70, 120)
BUTTONS = """0x94050000 60,24 150x56 "换乐器" icon=reply
0x94060001 470,24 160x56 "低八度" icon=chevron-left states=0,1,3
0x94060002 650,24 160x56 "高八度" icon=chevron-right states=0,1,3
0x94030000 1050,24 170x56 "关掉伴奏" icon=volume-off size=22
0x94040000 1050,24 170x56 "打开伴奏" icon=volume-up size=22"""


# ---- Sounds

def write_sound(path, seconds, value):
    count = int(RATE * seconds)
    frames = array.array("h")
    for n in range(count):
        level = int(16000 * value(n / RATE) * min(1, n / 100, (count - n) / 2000))
        frames.extend((level, level))
    with wave.open(str(path), "wb") as out:
        out.setparams((2, 2, RATE, count, "NONE", ""))
        out.writeframes(frames.tobytes())


def string(hertz):
    turn = 2 * math.pi * hertz
    return lambda t: math.exp(-2.5 * t) * (math.sin(turn * t) + 0.3 * math.sin(2 * turn * t))


def sounds():
    noise = random.Random(1).uniform
    made = {f"{NOTES[(A1 + n) % 12]}{(A1 + n) // 12}": (0.8, string(55 * 2 ** (n / 12))) for n in range(56)}
    for n, seconds in enumerate((0.15, 0.6, 0.5), 1):
        made[f"cymbals{n}"] = seconds, lambda t, s=seconds: 0.6 * noise(-1, 1) * math.exp(-4 * t / s)
    for n, hertz in enumerate(DRUM_PITCHES, 1):
        made[f"drum{n}"] = 0.3, lambda t, h=hertz: (math.exp(-9 * t) * math.sin(2 * math.pi * h * t) +
                                                   0.5 * noise(-1, 1) * math.exp(-60 * t))
    return made


# ---- Keys and drums

def frames(size, draw):
    """Up and down, one below the other."""
    picture = Image.new("RGBA", (size[0], 2 * size[1]))
    for down in (0, 1):
        picture.paste(draw(down), (0, down * size[1]))
    return picture


def key(size, colour, text=""):
    def draw(down):
        picture = skins.rounded(size, 6, skins.ACCENT if down else colour, "#30303a", 1).copy()
        ImageDraw.Draw(picture).text((size[0] / 2, size[1] - 30), text, "#30303a", skins.font(22), "mm")
        return picture
    return frames(size, draw)


def pad(size, name, is_cymbal):
    def draw(down):
        big = Image.new("RGBA", (size[0] * 3, size[1] * 3))
        fill, rim = ("#e0b040", "#8a6a20") if is_cymbal else ("#ececf2", "#b03028")
        ImageDraw.Draw(big).ellipse((0, 0, big.width - 1, big.height - 1), "#ff8040" if down else fill, rim, 15)
        picture = big.reduce(3)
        ImageDraw.Draw(picture).text((size[0] / 2, size[1] / 2), name, "#30303a", skins.font(20), "mm")
        return picture
    return frames(size, draw)


def stand(size):
    def draw(down):
        picture = Image.new("RGBA", size)
        ImageDraw.Draw(picture).rectangle((size[0] // 2 - 3, 0, size[0] // 2 + 3, size[1]), skins.ACCENT if down else "#8d93ab")
        return picture
    return frames(size, draw)


def button(note, x, y, picture):
    data = skins.png(picture)
    place = (x, y, x + picture.width, y + picture.height // 2)
    return skins.record(FIRST_ID + note, {}, 0, skins.RECTANGLE, place, 0x98) + b"hpic" + struct.pack("<I", len(data)) + data


def buttons():
    """What comes later lies on top."""
    white, black, stands, pads = [], [], [], []
    for note in range(32):
        x = KEYS_AT[0] + len(white) * WHITE[0]
        if "#" in NOTES[(A1 + note) % 12]:
            black.append(button(note, x - BLACK[0] // 2, KEYS_AT[1], key(BLACK, "#1a1a22")))
        else:
            white.append(button(note, x, KEYS_AT[1], key(WHITE, "#f4f4f0")))
    for n, (name, left, top, right, bottom) in enumerate(PADS):
        stands.append(button(0x101 + 2 * n, (left + right) // 2 - 10, bottom - 4, stand((20, 504 - bottom))))
        pads.append(button(0x100 + 2 * n, left, top, pad((right - left, bottom - top), name, n < CYMBALS)))
    others = [skins.button(words, skins.Look(texts[0], options)) for words, texts, options in map(skins.split, BUTTONS.splitlines())]
    return white + black + stands + pads + others


def make(folder):
    for name, (seconds, value) in sounds().items():
        if missing(folder / f"cheers/{name}.wav", __file__):
            write_sound(folder / f"cheers/{name}.wav", seconds, value)
    if missing(folder / "skin/c3.png", __file__):
        skins.write_skin(folder, "MakeMusic.hst", (1280, 530), ("none", ""), buttons())
        for name, text in LABELS.items():
            key(WHITE, "#f4f4f0", text).save(folder / f"skin/{name}.png")
