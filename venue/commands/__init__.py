"""The guest's commands: a function for each, in any module here. Its first line of text is what `help` prints.

    @command("pay")
    async def pay(guest, box, rest):
        "pay ORDER: the phone pays it"
        guest.venue.state[f"order.{rest}"] = "paid"

One that cannot be done raises ScriptFault; `await guest.command(line, box)` does another one.
"""
import asyncio
import functools
import importlib
import os
import pkgutil
import time

PATIENCE = 20
START = 90  # for a box that starts on a crowded machine
LOADED = "loading: statistics"  # it logs this then
RATE = 48000
COMMANDS = {}


class ScriptFault(Exception):
    pass


def command(name):
    def keep(function):
        other = COMMANDS.setdefault(name, function)
        if other is not function:
            raise SystemExit(f"the command {name} stands in {other.__module__} and in {function.__module__}")
        return function
    return keep


def act(name):
    """A command that does something to the box. Like a person, the guest lets it finish the last thing first."""
    def keep(function):
        @functools.wraps(function)
        async def when_at_rest(guest, box, rest):
            await box.rest()
            try:
                return await function(guest, box, rest)
            finally:
                box.acted = time.monotonic()
        return command(name)(when_at_rest)
    return keep


def crowding():
    """How many times longer things take than on a machine with time to spare."""
    return min(max(1, 1.5 * os.getloadavg()[0] / os.cpu_count()), 6)


def load():
    for module in pkgutil.iter_modules(__path__):
        importlib.import_module(f"{__name__}.{module.name}")
    return COMMANDS


async def until(condition, what, patience=PATIENCE, longest_pause=0.25):
    """Asks again and again, ever more slowly, and gives the first answer that is true; `what` may be a function."""
    loop = asyncio.get_running_loop()
    end, pause = loop.time() + patience, 0.03
    while not (answer := await condition()):
        if loop.time() > end:
            raise ScriptFault(await what() if callable(what) else f"no {what} within {patience} s")
        await asyncio.sleep(pause)
        pause = min(pause * 1.3, longest_pause)
    return answer
