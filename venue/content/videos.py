"""Song videos: MPEG-2 pictures with the title, and two sound tracks that can be told apart.

Track 0 has the voice, 880 Hz, over a soft accompaniment; track 1 the accompaniment alone, 220 Hz.
"""
import concurrent.futures
import pathlib
import subprocess
import sys
import tempfile

from drawing import FONT, missing

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parent.parent))
from tables import Tables, clip  # noqa: E402

BAND = "sin(2*PI*220*t)*(0.6+0.4*cos(4*PI*t))"
TRACKS = (f"0.30*sin(2*PI*880*t)*(0.7+0.3*sin(2*PI*t))+0.05*{BAND}", f"0.30*{BAND}")


def song_list():
    return Tables([pathlib.Path(__file__).resolve().parent.parent / "tables"]).lists["songs"]


def make(folder):
    songs = song_list()
    clips = [("any.mpg", "演示视频", "", 20)]
    clips += [(clip(song), song["name"], song["singer"], int(song["seconds"])) for song in songs
              if song["seconds"] != "0" and song["stream"] in ("ps", "ts")]
    wanted = [(number, folder / "video" / name, title, singer, seconds)
              for number, (name, title, singer, seconds) in enumerate(clips)
              if missing(folder / "video" / name, __file__)]
    with concurrent.futures.ThreadPoolExecutor(4) as pool:
        list(pool.map(lambda clip: make_clip(*clip), wanted))


def make_clip(number, path, title, singer, seconds):
    with tempfile.TemporaryDirectory() as scratch:
        texts = pathlib.Path(scratch)
        (texts / "title").write_text(title, encoding="utf-8")
        (texts / "singer").write_text(singer or " ", encoding="utf-8")
        pen = f"drawtext=fontfile={FONT}:fontcolor=white:x=(w-tw)/2"
        picture = (f"gradients=s=720x576:r=25:d={seconds}:seed={number}:speed=0.02:c0=0x203060:c1=0x804060,"
                   f"{pen}:fontsize=64:y=200:textfile={texts}/title,{pen}:fontsize=36:y=300:textfile={texts}/singer,"
                   f"{pen}:fontsize=32:y=480:text=%{{pts\\\\:hms}}")
        inputs = ["-f", "lavfi", "-i", picture]
        for track in TRACKS:
            inputs += ["-f", "lavfi", "-i", f"aevalsrc={track}:s=48000:d={seconds}"]
        half = path.with_name("half-" + path.name)
        subprocess.run(["ffmpeg", "-v", "error", "-y", *inputs, "-map", "0:v", "-map", "1:a", "-map", "2:a",
                        "-c:v", "mpeg2video", "-b:v", "1500k", "-maxrate", "2500k", "-bufsize", "1835k", "-g", "12",
                        "-pix_fmt", "yuv420p", "-aspect", "4:3", "-c:a", "mp2", "-b:a", "192k", "-ac", "2",
                        "-f", "mpegts" if path.suffix == ".ts" else "vob", str(half)],
                       check=True, stdin=subprocess.DEVNULL)
        half.rename(path)
