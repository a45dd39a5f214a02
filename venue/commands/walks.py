"""A walk through all pages, and whether it shows what an earlier one has shown."""
import asyncio
import pathlib

from commands import ScriptFault, command
from commands.eyes import FAILURES, as_image, pixels

# The places are those of the demo's skin.
SONGS, SERVICES = ["tap 345 40"], ["tap 432 40"]
MORE = ["drag 1000 250 500 250 200 slips"]  # the first page's second half
NEXT = ["press 700 300", "move 640 300", "release"]  # a section's next tiles
LAST = ["press 1250 300", "move 30 300", "release"]
HOME = ["tap 60 40", "tap 60 40"]

PAGES = {
    "first": [], "first-more": MORE,
    "songs-tab": SONGS, "songs-tab-last": SONGS + LAST, "services-tab": SERVICES, "services-tab-last": SERVICES + LAST,
    "films": ["tap 522 40"], "film": ["tap 522 40", "tap 380 330"], "activities": ["tap 612 40"],
    "recordings": ["tap 702 40"], "drinks": ["tap 792 40"], "drinks-list": ["tap 792 40", "tap 320 295"],
    "songs": ["tap 583 236"], "singers": ["tap 849 236"], "singer": ["tap 849 236", "tap 160 210"],
    "new-songs": ["tap 1115 236"], "charts": ["tap 583 428"], "themes": ["tap 849 428"], "looks": ["tap 1115 428"],
    "search": ["tap 1220 40"], "messages": ["tap 1050 120"], "own-page": ["tap 100 118"],
    "library": MORE + ["tap 152 236"], "shows": MORE + ["tap 396 236"], "community": MORE + ["tap 152 428"],
    "sound": ["tap 57 665"], "light": ["tap 257 665"], "staff": ["tap 956 665"], "queue": ["tap 1105 665"],
    "phone": ["tap 1203 665"],
    "weather": SERVICES + ["tap 160 300"], "taxi": SERVICES + ["tap 440 300"], "hotels": SERVICES + ["tap 720 300"],
    "driver": SERVICES + ["tap 1000 300"], "ordering": SERVICES + NEXT + ["tap 600 300"],
    "offers": SERVICES + NEXT + ["tap 880 300"], "vip": SERVICES + NEXT + ["tap 1160 300"],
    "lottery": SERVICES + LAST + ["tap 840 300"], "tickets": SERVICES + LAST + ["tap 1120 300"],
    "chorus": SONGS + ["tap 440 300"], "medley": SONGS + ["tap 720 300"], "scored": SONGS + ["tap 1000 300"],
    "confession": SONGS + LAST + ["tap 280 300"], "red-packets": SONGS + LAST + ["tap 560 300"],
    "greetings": SONGS + LAST + ["tap 840 300"], "relay": SONGS + LAST + ["tap 1120 300"],
    "tv-films": SONGS + LAST + LAST + ["tap 840 300"], "sport": SONGS + LAST + LAST + ["tap 1120 300"],
}
LOOK, MOST = 0.4, 10  # seconds between two looks at a page; so many at most: some never stand still
NEAR = 40             # of 255: shades that count as one
BLOCK, FEW = 16, 3    # pixels; so many blocks may differ: the time of day has changed
LATE = 15             # seconds that a page may take to look right; left alone for long, the panel shows something else
CHANGES = {"lottery": [(250, 80, 900, 110), (0, 240, 240, 610)],  # its clock and past draws
           # pictures that take turns; with one of them the edge of the next column comes
           "chorus": [(40, 240, 410, 505), (1264, 130, 1280, 500)]}


def differing(name, data, kept):
    """In how many blocks a page's picture is like none of the kept ones."""
    import numpy
    now = numpy.asarray(as_image(data), dtype=numpy.int16)
    off = numpy.min([abs(now - one).max(axis=2) for one in kept], axis=0) > NEAR
    for one in kept[1:]:  # what moves by itself
        off &= abs(one - kept[0]).max(axis=2) <= NEAR
    for left, top, right, bottom in CHANGES.get(name, []):
        off[top:bottom, left:right] = False
    height, width = off.shape
    return int((off.reshape(height // BLOCK, BLOCK, width // BLOCK, BLOCK).sum(axis=(1, 3)) > BLOCK).sum())


async def settled(box):
    """The page as it stands once all its pictures have come."""
    await box.rest()
    looks = [await pixels(box, "panel")]
    while len(looks) < MOST and looks[-3:] != looks[-1:] * 3:
        await asyncio.sleep(LOOK)
        looks.append(await pixels(box, "panel"))
    return looks[-1]


async def go(guest, box, name):
    for line in HOME + PAGES[name]:
        await guest.command(line, box)


async def pages(guest, box):
    """Opens them one after another."""
    for name in PAGES:
        await go(guest, box, name)
        yield name
    for line in HOME:
        await guest.command(line, box)


def kept(folder, name):
    import numpy
    from PIL import Image
    files = sorted(pathlib.Path(folder).glob(f"{name}.*.png"))
    return [numpy.asarray(Image.open(file).convert("RGB"), dtype=numpy.int16) for file in files]


@command("walk")
async def walk(guest, box, folder):
    """walk FOLDER: goes through all pages and keeps their pictures; twice, so that what moves by itself shows"""
    folder = pathlib.Path(folder)
    folder.mkdir(parents=True, exist_ok=True)
    for _ in range(2):
        async for name in pages(guest, box):
            number = len(list(folder.glob(f"{name}.*.png")))
            as_image(await settled(box)).save(folder / f"{name}.{number}.png")


@command("alike")
async def alike(guest, box, folder):
    """alike FOLDER: all pages look as they did on that walk"""
    loop, others = asyncio.get_running_loop(), []
    async for name in pages(guest, box):
        pictures, end = kept(folder, name), loop.time() + LATE
        while differing(name, data := await pixels(box, "panel"), pictures) > FEW:
            if loop.time() > end:
                FAILURES.mkdir(exist_ok=True)
                as_image(data).save(FAILURES / f"{guest.script}-{name}.png")
                others.append(name)
                break
            await asyncio.sleep(LOOK)
    if others:
        raise ScriptFault(f"{', '.join(others)}: see {FAILURES}/{guest.script}-*.png")
