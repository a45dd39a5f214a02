"""A guest out of hand: fingers all over the panel, while phones send what they like and servers come and go."""
import asyncio
import contextlib
import os
import pathlib
import random
import shutil

from commands import PATIENCE, command
from commands.eyes import keep_picture
from commands.phones import order, send_nonsense

BUILD = pathlib.Path(__file__).resolve().parents[2] / "build"
BREATH = 0.016  # between two reports of the touch panel
PROBE = "8:", "In WndProc msg = 54"  # a command that nobody acts on, and the message thread's word that it came
PEN_UP, CORNER = "In WndProc msg = 2 ", (1279, 0)  # a client box does not listen to phones: it is asked by a tap
HOME, ALL_SONGS = (60, 40), (583, 253)
SERVERS = ("query", "web", "transfer", "video", "link", "volume", "tftp")
BUTTONS = [(x, 665) for x in range(57, 1280, 100)] + [HOME, (256, 40), (1040, 40), (1195, 561), (1144, 380)]


class Monkey:
    plugs = SERVERS
    delays = (0, 0, 0.1, 0.3)

    def __init__(self, guest, box, seed, patience):
        self.guest, self.box, self.patience = guest, box, patience
        self.fingers, self.phone, self.servers = (random.Random(f"{seed} {kind}") for kind in ("fingers", "phone", "servers"))
        self.last = "nothing yet"
        self.works = [self.touch, self.order, self.pull_plugs]

    async def play(self, seconds):
        """Until the time is up, or the box's message thread has not answered for too long."""
        loop = asyncio.get_running_loop()
        end = loop.time() + seconds
        tasks = [asyncio.create_task(work()) for work in self.works]
        try:
            while loop.time() < end:
                await self.probe()
                await asyncio.sleep(0.5)
                for task in tasks:
                    if task.done():
                        task.result()
        finally:
            for task in tasks:
                task.cancel()
            await asyncio.gather(*tasks, return_exceptions=True)
            self.box.lift_all()
            await self.heal()
        await self.probe()

    async def heal(self):
        await self.guest.venue.start()
        for server in self.plugs:
            self.guest.venue.servers[server].delay = 0

    def ask(self):
        """Gives the message thread something to do, and returns what it logs then."""
        if self.box.name == "main":
            self.guest.phone.send(self.box.address, PROBE[0])
            return PROBE[1]
        self.box.pen(*CORNER, down=True)
        self.box.lift()
        return PEN_UP

    async def probe(self):
        lines = self.guest.lines["log"]
        asked_at = len(lines)
        for _ in range(int(self.patience * 50)):
            if _ % 50 == 0:
                answer = self.ask()
            await asyncio.sleep(0.02)
            if any(peer == self.box.address and answer in line for peer, line in lines[asked_at:]):
                return
        raise TimeoutError(f"the box does not answer; last: {self.last}{await self.threads()}")

    async def threads(self):
        """What the box's threads do, where there is a debugger to tell."""
        file = BUILD / "monkey.threads"
        box = next((entry.name for entry in pathlib.Path("/proc").glob("[0-9]*")
                    if os.path.realpath(entry / "exe") == os.path.realpath(os.environ["KTV_PROGRAM"])), None)
        if not box or not shutil.which("gdb"):
            return ""
        with open(file, "wb") as output:
            debugger = await asyncio.create_subprocess_exec(
                "gdb", "-batch", "-p", box, "-ex", "thread apply all backtrace 25", stdout=output,
                stderr=asyncio.subprocess.DEVNULL, stdin=asyncio.subprocess.DEVNULL)
            await debugger.wait()
        return f"; see {file}"

    # Fingers

    def place(self):
        if self.fingers.random() < 0.2:
            return self.fingers.choice(BUTTONS)
        return self.fingers.randrange(1280), self.fingers.randrange(720)

    async def touch(self):
        kinds = (self.tap, self.drag, self.fling, self.scratch, self.hand)
        while True:
            await self.fingers.choices(kinds, (12, 3, 3, 1, 1))[0]()
            await asyncio.sleep(self.fingers.choice((0, 0, 0.03, 0.1, 0.1, 0.5)))

    async def tap(self):
        place = self.place()
        for _ in range(self.fingers.choice((1, 1, 1, 2, 5))):
            await self.stroke([(place, place)], self.fingers.choice((0, 0.03, 0.1)))

    async def drag(self):
        await self.stroke([(self.place(), self.place())], self.fingers.uniform(0.1, 0.8))

    async def fling(self):
        x, y = self.place()
        distance = self.fingers.choice((-700, -300, 300, 700))
        target = (x + distance, y) if self.fingers.random() < 0.6 else (x, y + distance)
        for _ in range(self.fingers.choice((1, 1, 3))):
            await self.stroke([((x, y), target)], 0.08)

    async def scratch(self):
        """One finger without lifting, here and there."""
        place = self.place()
        for _ in range(self.fingers.randrange(2, 8)):
            self.box.pen(*place, down=_ == 0)
            await asyncio.sleep(BREATH)
            place = self.place()
        self.box.lift()

    async def hand(self):
        """Several fingers that go one way, or anywhere."""
        count = self.fingers.choice((2, 2, 3, 5))
        starts = [self.place() for _ in range(count)]
        if self.fingers.random() < 0.7:
            dx, dy = self.fingers.choice(((400, 0), (-400, 0), (0, 300), (0, -300)))
            ends = [(x + dx, y + dy) for x, y in starts]
        else:
            ends = [self.place() for _ in starts]
        await self.stroke(list(zip(starts, ends)), self.fingers.uniform(0.05, 0.4))

    async def stroke(self, paths, seconds):
        self.last = f"{paths} in {seconds:.2f} s"
        steps = max(1, int(seconds / BREATH))
        for step in range(steps + 1):
            for finger, ((x1, y1), (x2, y2)) in enumerate(paths):
                x, y = x1 + (x2 - x1) * step // steps, y1 + (y2 - y1) * step // steps
                self.box.pen(min(max(x, 0), 1279), min(max(y, 0), 719), down=step == 0, finger=finger)
            await asyncio.sleep(BREATH if seconds else 0)
        self.box.lift_all()

    # Phones and servers

    async def order(self):
        songs = [song["id"] for song in self.guest.venue.tables.lists["songs"]]
        while True:
            chance = self.phone.random()
            if songs and chance < 0.4:
                await order.__wrapped__(self.guest, self.box, self.phone.choice(songs) + self.phone.choice(("", " next")))  # no waiting
            elif chance < 0.8:
                place, other = self.phone.randrange(-1, 12), self.phone.randrange(-1, 12)
                self.guest.phone.send(self.box.address, self.phone.choice((
                    "5:", "6:", "7:", "7:", "9:", "11:", "1:", "50:", f"4:nIndex:{place}", f"3:nIndex:{place} nNewIndex:{other}",
                    "13:ModfiyType:1", "13:ModfiyType:0", "15:ToneType:1", "22:HunYinType:2", "23:XiaoGuoType:3")))
            else:
                with contextlib.suppress(ConnectionResetError, BrokenPipeError):  # the box may hang up on it
                    await send_nonsense(self.guest.phone, self.box, self.phone)
            await asyncio.sleep(self.phone.choice((0, 0.05, 0.3, 1, 2)))

    async def pull_plugs(self):
        venue = self.guest.venue
        while True:
            await asyncio.sleep(self.servers.uniform(0.5, 4))
            server = self.servers.choice(self.plugs)
            if self.servers.random() < 0.4:
                venue.servers[server].delay = self.servers.choice(self.delays)
                continue
            await venue.stop([server])
            await asyncio.sleep(self.servers.uniform(0.1, 3))
            await venue.start([server])

    # Afterwards

    async def go_home(self):
        """Whatever is open, a guest comes back to the first page and from there to the songs."""
        for _ in range(8):
            asked_at = len(self.guest.lines["heard"])
            for place in (HOME, ALL_SONGS):
                await self.stroke([(place, place)], 0.06)
                await asyncio.sleep(1)
            if any("New3DSearchFullNameSongs" in line for _, line in self.guest.lines["heard"][asked_at:]):
                return
        raise TimeoutError(f"a window can't be left; see {await keep_picture(self.guest, self.box, 'panel')}")


@command("monkey")
async def let_loose(guest, box, rest):
    """monkey SEED SECONDS [PATIENCE]: fingers all over the panel, phones at will, servers that come and go"""
    guest.expected.append("")
    seed, seconds, *patience = rest.split()
    monkey = Monkey(guest, box, seed, float(*patience or (PATIENCE,)))
    await monkey.play(float(seconds))
    await monkey.go_home()
