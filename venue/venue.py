"""Plays the servers around a box and prints what they are asked: venue.py [--address IP] [--content FOLDER]

It stands for itself so that tests can have a venue in their own world; `./run` starts it beside the program.
"""
import argparse
import asyncio
import pathlib
import signal
import sys

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parent))
from servers import HERE, Venue  # noqa: E402


async def main():
    options = argparse.ArgumentParser(description=__doc__)
    options.add_argument("--address", default="10.10.1.1")
    options.add_argument("--content", type=pathlib.Path, default=HERE.parent / "build/venue-content")
    options.add_argument("--tables", type=pathlib.Path, action="append", default=[],
                         help="a folder with further tables/ and files of its own, which come first")
    chosen = options.parse_args()
    venue = Venue(chosen.address, chosen.content, chosen.tables)
    venue.listeners.append(lambda server, peer, text: print(f"{server} {peer}: {text.strip()!r}", flush=True))
    await venue.start()
    print("ready", flush=True)
    ended = asyncio.Event()
    for number in (signal.SIGINT, signal.SIGTERM):
        asyncio.get_running_loop().add_signal_handler(number, ended.set)
    await ended.wait()


asyncio.run(main())
