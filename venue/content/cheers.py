"""What the TV shows and the speakers play when guests cheer."""
import math
import struct

from PIL import Image, ImageDraw, ImageFont

from drawing import FONT, missing
from sounds import wav_file

PICTURES = {"welcome": ("欢迎", "#e0a020"), "laugh": ("哈哈", "#30a060"), "love": ("爱你", "#e04070")}
TUNES = {"hc": (523, 659, 784, 1047), "qh": (784, 659, 784, 659), "love": (659, 523, 587, 784), "SensorEffect": (1047, 1319)}
SIZE, FRAMES, RATE = (360, 240), 8, 22050


def animation(path, text, colour):
    frames = []
    for number in range(FRAMES):
        frame = Image.new("RGBA", SIZE, (0, 0, 0, 0))
        pen = ImageDraw.Draw(frame)
        rays = [(math.pi * (ray + number / 4) / 12, 1 if ray % 2 else 0.78) for ray in range(24)]
        pen.polygon([(180 + 178 * length * math.cos(angle), 120 + 118 * length * math.sin(angle)) for angle, length in rays], colour)
        pen.text((180, 120), text, font=ImageFont.truetype(FONT, 80), fill="white", anchor="mm")
        frames.append(frame)
    frames[0].save(path, save_all=True, append_images=frames[1:], duration=120, loop=0, disposal=2)


def tune(pitches):
    note = RATE // 4
    return wav_file(b"".join(struct.pack("<h", int(14000 * (1 - n / note) * math.sin(2 * math.pi * pitch * n / RATE)))
                             for pitch in pitches for n in range(note)), 1, RATE)


def make(folder):
    for name, (text, colour) in PICTURES.items():
        if missing(path := folder / f"web/Score/{name}.gif", __file__):
            animation(path, text, colour)
    for name, pitches in TUNES.items():
        for take, way in enumerate((1, -1)):
            if missing(path := folder / f"cheers/{name}{take}.wav", __file__):
                path.write_bytes(tune(pitches[::way]))
