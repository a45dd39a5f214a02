"""What a box costs its machine. A measure prints a line as those of benchmarks/: name, ours, the most, ratio."""
import asyncio
import collections
import pathlib
import re
import time

from commands import command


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
