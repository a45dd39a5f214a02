"""Taps at a steady pace."""
import asyncio
import time

from commands import act


@act("rhythm")
async def rhythm(guest, box, rest):
    """rhythm N SECONDS X Y: taps there N times, one each SECONDS, whatever the box does meanwhile"""
    times, period, x, y = rest.split()
    begin = time.monotonic()
    for n in range(int(times)):
        await asyncio.sleep(begin + n * float(period) - time.monotonic())
        box.pen(int(x), int(y), down=True)
        await asyncio.sleep(0.08)
        box.lift()
