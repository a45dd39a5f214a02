"""The options of ./run, which asks here first: nothing need be installed or built to tell them."""
import argparse
import pathlib
import re
import shlex
import sys

INPUTS = pathlib.Path(__file__).resolve().parent.parent / "build/venue-content/inputs"  # made at the first start
BOXES = "main", "client", "client2", "client3"


def read_options():
    options = argparse.ArgumentParser(prog="./run", description="Starts the program beside a stand-in venue.")
    options.add_argument("--headless", action="store_true", help="no windows, no sound device")
    options.add_argument("--script", type=pathlib.Path, help="a scripted guest; venue/README.md tells its commands")
    options.add_argument("--set", action="append", default=[], metavar="KEY=VALUE",
                         help="a setting of the box; client:KEY=VALUE for one box; KEY= takes one of the demo's away")
    options.add_argument("--boxes", type=int, default=1, choices=range(1, 5),
                         help=f"a main box and its client boxes: {', '.join(BOXES)}")
    options.add_argument("--late", metavar="BOX", help="a box that is off until `start BOX`")
    options.add_argument("--clock", action="store_true", help="the command `clock` sets the boxes' clock")
    options.add_argument("--log", action="store_true", help="print what the boxes log and write, and what the servers are asked")
    options.add_argument("--tables", type=pathlib.Path, action="append", default=[],
                         help="a folder with tables/, video/, web/, disk/ and skin/ of its own, which come before the venue's")
    options.add_argument("--hasty", type=float, nargs="?", const=0, metavar="SECONDS",
                         help="the scripted guest taps everything twice, but on keys of which each tap counts: a double tap does what "
                              "one tap does, also with servers that answer so much later")
    for name, what in (("camera", "a camera"), ("hdmi", "an HDMI input")):
        options.add_argument(f"--{name}", type=pathlib.Path, nargs="?", const=INPUTS / f"{name}.mp4", metavar="SOURCE",
                             help=f"the main box has {what}: the demo's clip, another one, or a device such as /dev/video0")
    chosen = options.parse_args()
    if chosen.script and chosen.script.is_file():  # which may begin with some of its own
        own = re.search(r"^# run: (.*)", chosen.script.read_text(encoding="utf-8"), re.M)
        chosen = options.parse_args(shlex.split(own[1] if own else "") + sys.argv[1:])
    named = [chosen.late] if chosen.late else []
    for setting in chosen.set:
        key, equals, _ = setting.partition("=")
        if not equals:
            options.error(f"--set takes KEY=VALUE, not {setting}")
        named += key.split(":")[:-1]
    for box in named:
        if box not in BOXES[:chosen.boxes]:
            options.error(f"there is no box {box} with --boxes {chosen.boxes}")
    for source in filter(None, (chosen.camera, chosen.hdmi)):
        if source.parent != INPUTS and not source.exists():
            options.error(f"there is no {source}")
    if chosen.script and not chosen.script.is_file():
        options.error(f"there is no script {chosen.script}")
    for folder in chosen.tables:
        if not folder.is_dir():
            options.error(f"there is no folder {folder}")
    return chosen


if __name__ == "__main__":
    read_options()
