"""What the guest sees on the touch panel and on the TV."""
import asyncio
import pathlib
import re
import tempfile

from commands import ScriptFault, command, crowding, until

SCREEN = (1280, 720)
OUTPUTS = ("panel", "tv")
FAILURES = pathlib.Path(__file__).resolve().parents[2] / "build/failed"
STILL = 0.15  # seconds between the two looks that tell whether a text moves, on a machine with time to spare
MOVING, MOVES = 0.2, 4  # a window that slides in moves too, but not in so many looks with such pauses
SLIDE = 10  # so many looks a page may take to slide in
GLANCE, MOST_UNREAD = 0.7, 5  # seconds between the pictures that are kept while one is read, and how many


async def pixels(box, output, size=SCREEN):
    if output not in OUTPUTS:
        raise ScriptFault("panel or tv?")
    try:
        return await box.ask("picture %d %d %d" % (OUTPUTS.index(output), *size), size[0] * size[1] * 4)
    except (FileNotFoundError, ConnectionError, asyncio.IncompleteReadError):  # the box has no screens yet
        return bytes(size[0] * size[1] * 4)


async def moment():
    """On a crowded machine a sliding page stands still between two frames, too."""
    await asyncio.sleep(STILL * crowding())


def as_image(data):
    from PIL import Image
    return Image.frombuffer("RGB", SCREEN, data, "raw", "BGRX", 0, 1)


async def keep_picture(guest, box, output):
    FAILURES.mkdir(exist_ok=True)
    file = FAILURES / f"{guest.script}.png"
    as_image(await pixels(box, output)).save(file)
    return file


class Watch:
    """Looks for one text again and again; a picture that has not changed is not read anew."""

    def __init__(self, guest, box, output, rest):
        self.guest, self.box, self.output = guest, box, output
        found = re.fullmatch(r'(?:"(.*)"|(.*?))(?:\s+within((?:\s+\d+){4}))?', rest)
        self.text = found[1] or found[2]
        self.area = tuple(map(int, found[3].split())) if found[3] else (0, 0, *SCREEN)
        self.data = self.found = None
        self.unread = []
        if not self.text:
            raise ScriptFault("which text?")

    async def look(self, best=False):
        return await self.read(await pixels(self.box, self.output), best)

    async def follow(self):
        """Looks, and keeps what passes while it reads: a badge on the TV is gone after a few seconds."""
        data = self.unread.pop(0) if self.unread else await pixels(self.box, self.output)
        reading = asyncio.ensure_future(self.read(data))
        while not (await asyncio.wait([reading], timeout=GLANCE))[0]:
            if len(self.unread) < MOST_UNREAD:
                self.unread.append(await pixels(self.box, self.output))
        return reading.result()

    async def read(self, data, best=False):
        import reader  # takes a moment, and many scripts read nothing
        if data != self.data:
            self.data = data
            self.found = await asyncio.to_thread(reader.find, data, SCREEN, self.text, self.area, best)
        return self.found

    async def until(self, condition, complaint):
        patience = self.guest.patience

        async def with_picture():
            return f"{complaint} after {patience} s; see {await keep_picture(self.guest, self.box, self.output)}"
        answer = await until(condition, with_picture, patience)
        self.guest.started = self.guest.started or bool(self.found)
        return answer


async def steady_place(guest, box, rest):
    """Where a text stands on the panel, once it stands still."""
    watch = Watch(guest, box, "panel", rest)

    async def stands():
        before = await watch.look(best=True)
        if not before:
            return None
        await moment()
        return before if await watch.look(best=True) == before else None
    return await watch.until(stands, "it does not stand on the panel")


@command("see")
async def see(guest, box, rest):
    """see panel|tv TEXT [within X1 Y1 X2 Y2]: the text stands on the picture"""
    watch = Watch(guest, box, *rest.split(None, 1))
    place = await watch.until(watch.follow if watch.output == "tv" else watch.look, "it is not there")
    for _ in range(SLIDE if watch.output == "panel" else 0):  # the next line may tap at numbers
        await moment()
        if await watch.look() in (place, None):
            break
        place = watch.found
    return place


@command("gone")
async def gone(guest, box, rest):
    """gone panel|tv TEXT [within X1 Y1 X2 Y2]: it does not"""
    watch = Watch(guest, box, *rest.split(None, 1))

    async def is_gone():  # twice: a window may be blank for a moment while it is drawn again
        if await watch.look():
            return False
        await moment()
        return not await watch.look()
    await watch.until(is_gone, "it is still there")


@command("picture")
async def picture(guest, box, output):
    """picture panel|tv: something is seen there"""
    async def is_seen():
        green = (await pixels(box, output, (64, 36)))[1::4]
        return max(green) - min(green) > 20
    await until(is_seen, "picture")


@command("moves")
async def moves(guest, box, rest):
    """moves panel|tv X1 Y1 X2 Y2: a video plays there"""
    output, *corners = rest.split()
    looks = []

    async def plays():
        looks.append(as_image(await pixels(box, output)).crop(tuple(map(int, corners))).tobytes())
        await asyncio.sleep(MOVING)
        return len(looks) > MOVES and all(a != b for a, b in zip(looks[-MOVES:], looks[-MOVES - 1:]))

    async def with_picture():
        return f"nothing moves; see {await keep_picture(guest, box, output)}"
    await until(plays, with_picture, guest.patience)


@command("shot")
async def shot(guest, box, rest):
    """shot panel|tv FILE: keeps the picture, as PNG"""
    output, file = rest.split(None, 1)
    as_image(await pixels(box, output)).save(file)


async def codes_in(image):
    with tempfile.NamedTemporaryFile(suffix=".pgm") as file:
        image.convert("L").save(file.name)
        camera = await asyncio.create_subprocess_exec("zbarimg", "-q", "--raw", "--nodbus", "-Sdisable", "-Sqrcode.enable",
                                                      file.name, stdout=asyncio.subprocess.PIPE)
        return (await camera.communicate())[0].decode("utf-8", "replace").splitlines()


@command("code")
async def code(guest, box, rest):
    """code panel|tv [TEXT]: a phone's camera reads a QR code there; all that it read becomes the state `code`"""
    output, _, text = rest.partition(" ")
    watch = Watch(guest, box, output, text or "{code}")
    codes = []

    async def read():
        data = await pixels(box, output)
        if data == watch.data:
            return None
        watch.data = data
        codes[:] = await codes_in(as_image(data).crop(watch.area))
        return next((each for each in codes if guest.matches(watch.text, each, whole=True)), None)
    try:
        guest.venue.state["code"] = await watch.until(read, "no such code")
    except ScriptFault as fault:
        raise ScriptFault(f"{fault}; the camera read {', '.join(codes) or 'nothing'}") from None
    return guest.venue.state["code"]
