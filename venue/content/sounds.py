"""Songs that are only sound, and the silent videos that are shown behind such songs and while a partner's player sings."""
import struct
import subprocess

from drawing import FONT, missing
from videos import TRACKS, clip, song_list


def make(folder):
    for song in song_list():
        path = folder / "video" / clip(song)
        if song["seconds"] != "0" and song["stream"] in MAKERS and missing(path, __file__):
            path.write_bytes(MAKERS[song["stream"]](song))
    for name, colours, text, seconds in (
            ("background-1.ts", "c0=0x103050:c1=0x2080a0", "海", 20),
            ("background-2.ts", "c0=0x503010:c1=0xa06020", "秋", 20),
            ("TempRecordVideo.mpg", "c0=0x202020:c1=0x404060", "请欣赏", 6)):
        path = folder / "video" / name
        if missing(path, __file__):
            silent_video(path, colours, text, seconds)


    for number, name in enumerate(f"{scene}{take}.wav" for scene in ("mj", "ml", "cs", "cz") for take in (0, 1)):
        path = folder / "video" / name
        if missing(path, __file__):
            path.write_bytes(scene_sound(number))


def scene_sound(number):
    """What guests play between the songs: 660 Hz with a trill of its own."""
    trill = f"sin(2*PI*{3 + number}*t)"
    samples = subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i",
                              f"aevalsrc=0.5*sin(2*PI*660*t)*(0.7+0.3*{trill}):s=22050:d=2.5", "-f", "s16le", "-"],
                             check=True, stdin=subprocess.DEVNULL, stdout=subprocess.PIPE).stdout
    return wav_file(samples, 1, 22050)


def sound(song, *options):
    return subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", f"aevalsrc={TRACKS[0]}:s=44100:d={song['seconds']}",
                           "-ac", "2", "-map_metadata", "-1", "-fflags", "+bitexact", *options, "-"],
                          check=True, stdin=subprocess.DEVNULL, stdout=subprocess.PIPE).stdout


def mp3(song):
    return sound(song, "-b:a", "128k", "-write_xing", "0", "-id3v2_version", "0", "-f", "mp3")


def wav(song):
    return wav_file(sound(song, "-f", "s16le"), 2, 44100)


def wav_file(samples, channels, rate):
    frame = channels * 2
    return struct.pack("<4sI8sIHHIIHH4sI", b"RIFF", 36 + len(samples), b"WAVEfmt ", 16, 1, channels, rate, rate * frame,
                       frame, 16, b"data", len(samples)) + samples


MAKERS = {"mp3": mp3, "wav": wav}


def silent_video(path, colours, text, seconds, size=80):
    picture = (f"gradients=s=720x576:r=25:d={seconds}:speed=0.01:{colours},"
               f"drawtext=fontfile={FONT}:fontcolor=white:fontsize={size}:x=(w-tw)/2:y=(h-th)/2:text={text}")
    half = path.with_name("half-" + path.name)
    subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", picture, "-c:v", "mpeg2video", "-b:v", "1500k",
                    "-maxrate", "2500k", "-bufsize", "1835k", "-g", "12", "-pix_fmt", "yuv420p", "-aspect", "4:3",
                    "-f", "mpegts" if path.suffix == ".ts" else "vob", str(half)], check=True, stdin=subprocess.DEVNULL)
    half.rename(path)
