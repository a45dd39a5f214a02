"""The guest's hands: on the touch panel, on keys, with a card, and on the room's serial lines."""
import asyncio
import re
import time

from commands import ScriptFault, act, command, until
from commands.eyes import steady_place

BETWEEN_FINGERS, SLIP = 70, 4
SAME_PLACE, LOOK = 50, 0.55  # pixels, seconds
ONE_TAP = "a double tap is one tap here"  # the box logs this for what lies under the finger
PRESS = 0.2  # seconds after which a finger would hold what it has pressed


async def place(guest, box, rest):
    """Two numbers, or where a text stands."""
    if re.fullmatch(r"\d+\s+\d+", rest):
        return tuple(map(int, rest.split()))
    return await steady_place(guest, box, rest)


async def look(box, x, y):
    """Who touches the same place again looks first at what has come of it: the box takes a quick second tap for a slip."""
    if max(abs(x - box.place[0]), abs(y - box.place[1])) < SAME_PLACE:
        await asyncio.sleep(LOOK)


@act("tap")
async def tap(guest, box, rest):
    """tap TEXT | tap X Y"""
    x, y = await place(guest, box, rest)
    await look(box, x, y)
    if guest.haste:  # once the box is up
        await guest.command(f"late query {guest.haste}")
        guest.haste = 0
    said = len(guest.lines["log"])
    box.pen(x, y, down=True)
    await asyncio.sleep(0.06)
    again = guest.haste is not None and await guest.next_line("log", ONE_TAP, box.name, said, PRESS) is not None
    box.lift()
    if again:
        await asyncio.sleep(0.06)
        box.pen(x, y, down=True)
        await asyncio.sleep(0.06)
        box.lift()


@act("hammer")
async def hammer(guest, box, rest):
    """hammer N TEXT | hammer N X Y: taps there N times, as fast as he can; PLACE then PLACE: in turn"""
    times, where = rest.split(None, 1)
    places = [await place(guest, box, one) for one in where.split(" then ")]
    last = None
    for x, y in places * int(times):
        if last == (x, y):
            await asyncio.sleep(0.06)  # elsewhere his other hand is there already
        box.pen(x, y, down=True)
        await asyncio.sleep(0.06)
        box.lift()
        last = x, y


@act("pace")
async def pace(guest, box, rest):
    """pace N SECONDS X Y: taps there N times, one each SECONDS, whatever the box does meanwhile"""
    times, period, x, y = rest.split()
    begin = time.monotonic()
    for n in range(int(times)):
        await asyncio.sleep(begin + n * float(period) - time.monotonic())
        box.pen(int(x), int(y), down=True)
        await asyncio.sleep(0.08)
        box.lift()


@act("press")
async def press(guest, box, rest):
    """press TEXT | press X Y [FINGER]: the finger stays down; fingers are numbered from 0"""
    if re.fullmatch(r"\d+\s+\d+\s+\d", rest):
        x, y, finger = map(int, rest.split())
        box.pen(x, y, down=True, finger=finger)
    else:
        x, y = await place(guest, box, rest)
        await look(box, x, y)
        box.pen(x, y, down=True)


@command("move")
async def move(guest, box, rest):
    """move X Y [FINGER]"""
    x, y, *finger = map(int, rest.split())
    box.pen(x, y, False, *finger)


@command("release")
async def release(guest, box, rest):
    """release [X Y [FINGER]]: without a place all fingers, where they are"""
    if not rest:
        return box.lift_all()
    await move(guest, box, rest)
    box.lift(*map(int, rest.split()[2:]))


@command("drag")
async def drag(guest, box, rest):
    """drag X1 Y1 X2 Y2 MILLISECONDS [slips]: sideways, before it lifts"""
    await fingers(guest, box, "1 " + rest)


@act("fingers")
async def fingers(guest, box, rest):
    """fingers N X1 Y1 X2 Y2 MILLISECONDS [DX DY]: N fingers side by side across their way, or DX DY apart"""
    way, slips, _ = rest.partition(" slips")
    count, x1, y1, x2, y2, milliseconds, *apart = map(int, way.split())
    dx, dy = apart or ((0, BETWEEN_FINGERS) if abs(x2 - x1) > abs(y2 - y1) else (BETWEEN_FINGERS, 0))
    steps = max(5, milliseconds // 16)
    await look(box, x1, y1)
    for step in range(steps + 1):
        x, y = x1 + (x2 - x1) * step // steps, y1 + (y2 - y1) * step // steps
        box.pens({finger: (x + finger * dx, y + finger * dy) for finger in range(count)}, down=step == 0)
        if step < steps:
            await asyncio.sleep(milliseconds / 1000 / steps)
    if slips:
        await asyncio.sleep(milliseconds / 1000 / steps)
        box.pen(x2 + SLIP * bool(dx), y2 + SLIP * bool(dy))
    box.lift_all()


@act("key")
async def key(guest, box, code):
    """key CODE [SECONDS]: an evdev key, held down for so long"""
    code, *held = code.split()
    code = int(code, 0)
    if not held:
        return box.key(code)
    box.key(code, [1])
    await asyncio.sleep(0.25)
    for _ in range(int((float(*held) - 0.25) * 30)):
        box.key(code, [2])                                # it repeats
        await asyncio.sleep(1 / 30)
    box.key(code, [0])


@act("swipe")
async def swipe(guest, box, number):
    """swipe NUMBER: a card, at the reader and in the form that the box's settings name"""
    settings = box.settings()
    if settings.get("usecard") == "Key_Port":
        for digit in number.zfill(8 if len(number) <= 8 else 10):
            box.key((int(digit) or 10) + 1)
        box.key(28)                                       # Enter
    elif settings.get("cardtype") == "ci_tiao":
        box.lines["ttyAMA3"].send(b"\x02;%s?\r\x03" % number.zfill(8 if len(number) <= 8 else 10).encode())
    else:
        any_length = settings.get("CardNumFilter", "0") != "0"
        box.lines["ttyAMA3"].send(number.zfill(0 if any_length else 10).encode() + b"\r")


def line_and_bytes(box, rest):
    name, _, digits = rest.partition(" ") if rest.startswith("tty") else ("ttyAMA0", "", rest)
    if name not in box.lines:
        raise ScriptFault("the lines are " + ", ".join(box.lines))
    return box.lines[name], bytes.fromhex(digits)


@act("serial")
async def serial(guest, box, rest):
    """serial [ttyAMA3] HEX: the room's button panel, or the other line's device, sends these bytes"""
    line, data = line_and_bytes(box, rest)
    line.send(data)


@command("light")
async def light(guest, box, digits):
    """light HEX: the last byte that the box has sent to the room's panel and lights"""
    line, data = line_and_bytes(box, digits)

    async def shines():
        return line.last == data

    async def complaint():
        return "the last one is " + (line.last.hex() or "none")
    await until(shines, complaint, guest.patience)


@command("serialheard")
async def serial_heard(guest, box, rest):
    """serialheard [ttyAMA3] HEX: the box has sent these bytes to the room's panel and lights"""
    line, data = line_and_bytes(box, rest)

    async def came():
        return data in line.came

    async def complaint():
        return "did not come; the last that came: " + (line.came[-40:].hex(" ") or "nothing")
    await until(came, complaint, guest.patience)
    del line.came[:line.came.index(data) + len(data)]
