"""What a guest's phone sends and what the hall's stage and the TV channels show. All sound at 440 Hz."""
import subprocess

from drawing import FONT, missing

PHONE = ["-c:v", "libx264", "-preset", "veryfast", "-c:a", "aac", "-movflags", "faststart", "-f", "mp4"]
RELAY = ["-c:v", "mpeg2video", "-b:v", "1500k", "-maxrate", "2200k", "-bufsize", "1000k", "-g", "12", "-c:a", "mp2",
         "-muxrate", "3200k", "-f", "mpegts"]  # a constant rate: venue/servers/stage.py goes by it
CLIPS = (("web/phone/party.mp4", "手机视频", "来自客人", 16, PHONE), ("relay/stage.ts", "大厅直播", "今晚的舞台", 40, RELAY),
         ("relay/news.ts", "新闻频道", "晚间新闻", 10, RELAY), ("relay/match.ts", "赛事直播", "比赛进行中", 10, RELAY))


def make(folder):
    for name, title, below, seconds, form in CLIPS:
        path = folder / name
        if not missing(path, __file__):
            continue
        pen = f"drawtext=fontfile={FONT}:fontcolor=black:x=(w-tw)/2"
        picture = (f"testsrc2=s=640x360:r=25:d={seconds},{pen}:fontsize=90:y=110:box=1:boxborderw=10:text={title},"
                   f"{pen}:fontsize=50:y=240:box=1:boxborderw=10:text={below}")
        half = path.with_name("half-" + path.name)
        subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", picture, "-f", "lavfi", "-i",
                        f"sine=440:r=48000:d={seconds},volume=6", "-pix_fmt", "yuv420p", "-ac", "2", *form, str(half)],
                       check=True, stdin=subprocess.DEVNULL)
        half.rename(path)
