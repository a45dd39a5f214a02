"""Every command that reaches a box from outside has been sent by a guest's script: commands.py

The commands are the rows of the box's own tables; the scripts are those of venue/scripts. A notice for client boxes counts
when a script with two boxes has waited for it.
"""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent
FIRST_ROOM_COMMAND = 46  # as in ktv/message_codes.h


def read(path):
    return (ROOT / path).read_text()


def known():
    """What the boxes understand: names of the venue, in lower case, and numbers of room commands."""
    for table in ("src/app/server_commands.cpp", "src/ktv/engine/venue_link.cpp"):
        yield from re.findall(r'^    \{"(\w+)", ', read(table), re.M)
    codes = dict(re.findall(r"(\w+) = (\d+)", read("src/ktv/message_codes.h")))
    for code, handler in re.findall(r"\{(\w+), kRoomText, (\w+)\}", read("src/app/window_proc.cpp")):
        if handler != "Ignore":
            yield str(int(codes[code]) - FIRST_ROOM_COMMAND)


def sent():
    for path in (ROOT / "venue/scripts").rglob("*.txt"):
        text = path.read_text()
        yield from (name.lower() for name in re.findall(r"^(?:\w+: )?venue (\w+)", text, re.M))
        yield from re.findall(r"^(?:\w+: )?phone(?:tcp)? (\d+):", text, re.M)
        if "--boxes 2" in text:
            yield from re.findall(r"^(?:\w+: )?(?:notice|log) STBCMD: ?(\d+)", text, re.M)
            for message in re.findall(r"^client: log In WndProc msg = (\d+)", text, re.M):
                yield str(int(message) - FIRST_ROOM_COMMAND)
    for path in ("venue/phone.py", "venue/commands/phones.py", "venue/commands/users.py"):  # `ready`, `order`, `bind` ...
        yield from re.findall(r'"(\d+):', read(path))


scripts = set(sent())
missing = [name for name in dict.fromkeys(known()) if name.lower() not in scripts]
for name in missing:
    print(f"No script sends {name}: let one play it, and look what the guests see.")
sys.exit(bool(missing))
