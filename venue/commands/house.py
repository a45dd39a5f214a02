"""What the venue does: its commands, its servers' faults and its state."""
import asyncio
import random
import re
import struct
import time

from commands import LOADED, START, ScriptFault, act, command, crowding, until
from servers.base import WAYS, Mishap


def server(guest, name):
    if name not in guest.venue.servers:
        raise ScriptFault("the servers are " + ", ".join(sorted(guest.venue.servers)))
    return guest.venue.servers[name]


@act("venue")
async def venue(guest, box, text):
    """venue TEXT: a command of the venue server over its link ("CAPTION Text:..."); \\r\\n ends a line"""
    if not server(guest, "link").command(text.replace("\\r\\n", "\r\n"), box.address):
        raise ScriptFault("the box has no link to the venue server")


@command("partner")
async def partner(guest, box, text):
    """partner TEXT: the partner's player reports something ("SongStop")"""
    server(guest, "partner").report(text)


@command("stop")
async def stop(guest, box, name):
    """stop SERVER, or a box, whose power fails"""
    await (guest.boxes[name].lose_power() if name in guest.boxes else server(guest, name).stop())


@command("start")
async def start(guest, box, name):
    """start SERVER, or a box that is --late or has been stopped; waits until the box is up"""
    if name not in guest.boxes:
        return await server(guest, name).start()
    first = len(guest.lines["log"])
    is_new = await guest.boxes[name].plug_in()
    if is_new and await guest.next_line("log", LOADED, name, first, START * crowding()) is None:
        raise ScriptFault(f"the box has not come up; the last that came:{guest.last_lines('log')}")


@command("clock")
async def set_clock(guest, box, rest):
    """clock 1970|right|SECONDS: the boxes' wall clock is set: to its first second, to the PC's, or so far ahead; needs --clock"""
    ahead = -time.time() if rest == "1970" else 0 if rest == "right" else float(rest)
    with open("/opt/room/clock", "r+b") as file:
        file.write(struct.pack("<q", int(ahead)))


@command("powercut")
async def power_cut(guest, box, rest):
    """powercut SECONDS [SEED]: all is off; the box comes first, its servers within so long, in an order that is printed"""
    seconds, seed = (rest.split() + [str(random.randrange(10**6))])[:2]
    servers = sorted(name for name, one in guest.venue.servers.items()
                     if name != "query" and getattr(one, "from_the_start", True))  # that one stands for several
    await guest.venue.stop(servers)
    if box.options.clock:
        await guest.command("clock 1970", box)
    order = servers + ["clock"] * box.options.clock
    random.Random(seed).shuffle(order)
    print(f"powercut {seconds} {seed}: {' '.join(order)}", flush=True)
    first = len(guest.lines["log"])
    await box.lose_power()
    await box.plug_in()
    for name in order:
        await asyncio.sleep(float(seconds) / len(order))
        await (guest.command("clock right", box) if name == "clock" else guest.venue.start([name]))
    if await guest.next_line("log", LOADED, box.name, first, START * crowding()) is None:
        raise ScriptFault(f"the box has not come up; the last that came:{guest.last_lines('log')}")


@command("cable")
async def cable(guest, box, rest):
    """cable BOX out|in: its network cable is pulled out, and put back"""
    name, _, way = rest.partition(" ")
    if name not in guest.boxes or way not in ("out", "in"):
        raise ScriptFault(cable.__doc__)
    await guest.boxes[name].pull_cable(way == "out")


@command("late")
async def late(guest, box, rest):
    """late SERVER SECONDS: it answers each new connection so much later; 0 ends that"""
    name, seconds = rest.split()
    server(guest, name).delay = float(seconds)


@command("answer")
async def answer(guest, box, rest):
    """answer nothing|hangup|lost|cut [BYTES]|garbled [SEED]|late SECONDS|slowly [SECONDS]|count N|status N|text TEXT|normally [once] to TEXT"""
    found = re.fullmatch(r"(\w+)(?: (.*?))??( once)? to ((?:(?! to ).)+)", rest)
    if not found or found[1] not in (*WAYS, "normally"):
        raise ScriptFault(answer.__doc__)
    way, value, once, text = found.groups("")
    mishaps = guest.venue.mishaps
    if not once:
        mishaps[:] = [mishap for mishap in mishaps if mishap.text != text]
    if way != "normally":
        mishaps.append(Mishap(text, way, value, bool(once)))


@command("unknown")
async def unknown(guest, box, text):
    """unknown TEXT: from now on the venue may be asked this without knowing it"""
    guest.expected.append(text)


@command("set")
async def set_state(guest, box, rest):
    """set NAME VALUE: changes the venue's state"""
    name, _, value = rest.partition(" ")
    guest.venue.state[name] = value.strip()


@command("state")
async def state(guest, box, rest):
    """state NAME VALUE: waits until the venue's state is so; without a value it is printed, without a name all of it"""
    name, _, value = rest.partition(" ")
    values = guest.venue.state
    if not value:
        print("\n".join(f"{each} = {values[each]}" for each in sorted(values) if each.startswith(name)), flush=True)
        return

    async def is_so():
        return name in values and guest.matches(value.strip(), str(values[name]), whole=True)

    async def complaint():
        return f"it is {values.get(name, 'not set')}"
    await until(is_so, complaint, guest.patience)


@command("add")
async def add(guest, box, rest):
    """add LIST VALUE | VALUE ...: one more row in a list of the tables"""
    guest.venue.tables.add_row(*rest.split(None, 1))


@command("empty")
async def empty(guest, box, name):
    """empty LIST: a list of the tables loses its rows"""
    guest.venue.tables.lists[name].clear()


@command("help")
async def tell_commands(guest, box, rest):
    """help: this list"""
    print("\n".join(sorted((function.__doc__ or name).splitlines()[0] for name, function in guest.commands.items())), flush=True)
