"""What a box costs its machine. A measure prints a line as those of benchmarks/: name, ours, the most, ratio."""
import asyncio
import collections
import os
import pathlib
import re
import time

from commands import START, ScriptFault, command

PROJECT = pathlib.Path(__file__).resolve().parents[2]


def program(box):
    """The box's program in /proc: the only child of the process that made its world."""
    world = box.process.pid
    return pathlib.Path("/proc", pathlib.Path(f"/proc/{world}/task/{world}/children").read_text().split()[0])


def number(status, name):
    return int(re.search(rf"^{name}:\s*(\d+)", status, re.MULTILINE)[1])


def wake_ups(box):
    """How often each thread has gone to sleep of its own accord, by its number and name."""
    counts = collections.Counter()
    for thread in (program(box) / "task").iterdir():
        try:
            status = (thread / "status").read_text()
        except OSError:  # it has just ended
            continue
        counts[thread.name, status.split("\n")[0].partition("\t")[2]] = number(status, "voluntary_ctxt_switches")
    return counts


def report(guest, name, ours, most, unit):
    good = ours <= float(most)
    print(f"{name:<44} {ours:10.3f} {unit:<2} {float(most):10.3f} {unit:<2}  ratio {ours / float(most):6.2f}  "
          + ("good" if good else "TOO MUCH"), flush=True)
    if not good:
        guest.status = 1


FIRST_PAGE = "loading: lock picture"  # what the box does next when the first page stands


@command("coststart")
async def started(guest, box, rest):
    """coststart MOST NAME: seconds from the program's start until its first page is there; a script's first line"""
    most, name = rest.split(None, 1)
    while (program(box) / "comm").read_text().strip() in ("sh", "setarch"):  # they make its world
        await asyncio.sleep(0.002)
    began = time.monotonic()
    if await guest.next_line("log", FIRST_PAGE, box.name, 0, START) is None:
        raise ScriptFault(f"no first page within {START} s")
    report(guest, name, time.monotonic() - began, most, "s")


@command("costwakeups")
async def woken(guest, box, rest):
    """costwakeups SECONDS MOST NAME: wake-ups a second, watched for so long; by thread when they are too many"""
    seconds, most, name = rest.split(None, 2)
    began, before = time.monotonic(), wake_ups(box)
    await asyncio.sleep(float(seconds))
    counts, seconds = wake_ups(box) - before, time.monotonic() - began
    report(guest, name, counts.total() / seconds, most, "/s")
    if counts.total() / seconds > float(most):
        for (thread, thread_name), count in counts.most_common():
            print(f"  {count / seconds:6.1f} /s  {thread_name} ({thread})", flush=True)


@command("costprocessor")
async def worked(guest, box, rest):
    """costprocessor SECONDS MOST NAME: per cent of a core, watched for so long"""
    def seconds_used():
        words = (program(box) / "stat").read_text().rpartition(")")[2].split()
        return (int(words[11]) + int(words[12])) / os.sysconf("SC_CLK_TCK")
    seconds, most, name = rest.split(None, 2)
    began, before = time.monotonic(), seconds_used()
    await asyncio.sleep(float(seconds))
    report(guest, name, 100 * (seconds_used() - before) / (time.monotonic() - began), most, "%")


def resident(box):
    """MB of memory that the program has now, libraries and all."""
    return number((program(box) / "status").read_text(), "VmRSS") / 1024


@command("costmemory")
async def remembered(guest, box, rest):
    """costmemory MOST NAME: the box's memory"""
    most, name = rest.split(None, 1)
    await box.rest()
    box.memory = resident(box)
    report(guest, name, box.memory, most, "MB")


@command("costgrowth")
async def grown(guest, box, rest):
    """costgrowth MOST NAME: what the box's memory has grown by since the last costmemory"""
    most, name = rest.split(None, 1)
    await box.rest()
    report(guest, name, resident(box) - box.memory, most, "MB")


@command("play")
async def played(guest, box, rest):
    """play FILE: the lines of another script, a path from the project's folder; after a box's name all at that box"""
    before, guest.at = guest.at, box.name
    try:
        await guest.play_lines(PROJECT / rest)
    finally:
        guest.at = before
