"""Plays the servers around a box and prints what they are asked: venue.py [--address IP] [--content FOLDER]

It stands for itself so that tests can have a venue in their own world; `./run` starts it beside the program.
With --obeys it reads commands of the guest's that are about the venue alone (`set`, `state`, `answer` ...), and prints "done"
after each.
"""
import argparse
import asyncio
import pathlib
import signal
import sys
import types

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parent))
from servers import HERE, Venue  # noqa: E402


async def obey(venue):
    from commands import house  # noqa: F401
    from commands import COMMANDS
    guest = types.SimpleNamespace(venue=venue, expected=[], patience=5, matches=lambda text, value, whole: text == value)
    lines = asyncio.StreamReader()
    await asyncio.get_running_loop().connect_read_pipe(lambda: asyncio.StreamReaderProtocol(lines), sys.stdin)
    while line := (await lines.readline()).decode().strip():
        name, _, rest = line.partition(" ")
        await COMMANDS[name](guest, None, rest)
        print("done", flush=True)


async def main():
    options = argparse.ArgumentParser(description=__doc__)
    options.add_argument("--address", default="10.10.1.1")
    options.add_argument("--content", type=pathlib.Path, default=HERE.parent / "build/venue-content")
    options.add_argument("--tables", type=pathlib.Path, action="append", default=[],
                         help="a folder with further tables/ and files of its own, which come first")
    options.add_argument("--obeys", action="store_true")
    chosen = options.parse_args()
    venue = Venue(chosen.address, chosen.content, chosen.tables)
    venue.listeners.append(lambda server, peer, text: print(f"{server} {peer}: {text.strip()!r}", flush=True))
    await venue.start()
    print("ready", flush=True)
    obeying = chosen.obeys and asyncio.create_task(obey(venue))  # noqa: F841: a task lives as long as its name
    ended = asyncio.Event()
    for number in (signal.SIGINT, signal.SIGTERM):
        asyncio.get_running_loop().add_signal_handler(number, ended.set)
    await ended.wait()


asyncio.run(main())
