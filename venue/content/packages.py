"""A song package: lyrics and two MP3 tracks, with voice and without, which take turns in pieces of 1,024 bytes."""
import struct
import subprocess

from drawing import missing
from videos import TRACKS

SECONDS = 30
PIECE = 1024
LINES = ("风从山顶慢慢吹过来", "吹亮了谁家的窗台", "我把这首歌唱给你听", "你在灯下笑得很轻", "路再远也有人等着", "明天一起看日出好不好")


def lyrics():
    text = "[ti:山顶的风]\n[ar:叶小雨]\n"
    for number, line in enumerate(LINES):
        start = 5 + number * 4
        words = "".join(f"<00:{start + n * 3.5 / len(line):05.2f}>{word}" for n, word in enumerate(line))
        text += f"[00:{start:05.2f}]{words}\n"
    return text.encode("gbk")


def track(sound):
    command = ["ffmpeg", "-v", "error", "-f", "lavfi", "-i", f"aevalsrc={sound}:s=44100:d={SECONDS}", "-ac", "2",
               "-c:a", "libmp3lame", "-b:a", "128k", "-write_xing", "0", "-id3v2_version", "0", "-f", "mp3", "-"]
    return subprocess.run(command, check=True, stdin=subprocess.DEVNULL, capture_output=True).stdout


def make(folder):
    path = folder / "video/1100_QY.bin"
    if not missing(path, __file__):
        return
    words, tracks = lyrics(), [track(sound) for sound in TRACKS]
    length = min(map(len, tracks)) // PIECE * PIECE
    head, offset = struct.pack("<48s", b"KAVIMORLENTA_MUSIC v1.0"), 168
    for name, size in (("lyric", len(words)), ("voice.mp3", length), ("band.mp3", length)):
        head += struct.pack("<32sii", name.encode(), size, offset)
        offset += size
    sound = b"".join(data[at:at + PIECE] for at in range(0, length, PIECE) for data in tracks)
    path.write_bytes(head + words + sound)
