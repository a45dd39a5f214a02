"""The wild guest in the services. He knows none of them: he follows another guest's script and remembers the way to each
window and to each order. Then he goes those ways again, and lets go at their ends. venue/wild sends him through all scripts.
"""
import asyncio
import contextlib
import copy
import itertools
import pathlib
import random
import re
import time

from commands import LOADED, ScriptFault, command, crowding, hands
from commands.monkey import PEN_UP, SERVERS, Monkey
from guest import FAULTS
from options import BOXES
from servers.base import Mishap
from tables import without_comment

OPENED = re.compile(r"(?:page|pop-up) \d+ is open as \w+")
LOOKS = ("see", "heard", "notice", "log", "state", "wait", "ready")
IDLE_LOOKS = ("gone", "picture", "moves", "tone", "silence", "unheard", "serialheard", "light", "unnoticed", "filmed", "streamed")  # nothing waits for them
NO_PART_OF_A_WAY = ("shot", "sound", "monkey", "nonsense", "wild")
NONSENSE = (*[("garbled", "")] * 8, ("cut", ""), ("hangup", ""), ("late", "0.4"), ("slowly", ""), ("status", "500"), ("count", "-1"),
            ("count", "0"), ("count", "100000"), ("text", "{}"), ("text", "[[[%s%n"))
LOST_ANSWERS = (("hangup", ""), ("cut", "2"), ("lost", ""), ("late", "1"))
HOUSE = ("ClearRoomInfo {}", "ClearRoomInfo {}", "ClearRoomInfo {}", "CLEANROOM {}", "ChangeRoomInfo {}", "DeleteSongList {}")
NEXT = "5:"  # a phone's command
HANG = 60  # seconds without an answer of the message thread, on a machine with time to spare
TROUBLE = 3  # seconds of them after which the guest takes his hands off and the servers come back
HANDS_OFF = 0.7  # seconds after an order, in which a second one can only be the box's own
LOG_LAG = 0.3  # seconds that the box's word of a touch may come after the request which the touch has caused
LET_GO = 6  # seconds at the end of each way
STEP = 2  # seconds for what came at a step the first time
HASTE = 4  # seconds that he waits for what a script waits for, on a machine with time to spare


class Step:
    """A line of the script, with numbers in place of the text that was tapped, and what came of it."""

    def __init__(self, box, line):
        self.box, self.line = box, line
        self.windows, self.orders = [], []

    @property
    def place(self):
        found = re.fullmatch(r"tap (\d+) (\d+)", self.line)
        return found and (int(found[1]), int(found[2]))


def commands_of(script):
    return list(filter(None, map(without_comment, script.read_text(encoding="utf-8").splitlines())))


def preparation(script):
    """What it changes in the venue before the box starts: some of that is read only then."""
    return list(itertools.takewhile(lambda line: line.split()[0] in ("add", "empty", "set"), commands_of(script)))


def lines_of_a_way(script):
    """(box, command, its rest) of what a guest does, and of the looks that tell him when he can go on."""
    way = []
    for line in reversed(commands_of(script)[len(preparation(script)):]):
        name, word, rest = re.fullmatch(r"(?:(\w+):\s+)?(\S+)\s*(.*)", line).groups()
        learns = re.search(r"\{[A-Za-z_][\w.]*\}", rest)
        if word in NO_PART_OF_A_WAY or (word == "stop" and rest in BOXES) or rest.startswith(("FireAlarm", "EMERGENCY")) or LOADED in rest:
            continue
        if word in IDLE_LOOKS and not learns or word == "see" and not (way and re.match(r"\d", way[-1][2])):
            continue
        if word == "hammer":  # his own haste comes later; what else is tapped there has mostly not been seen yet, and does nothing
            word, rest = "tap", rest.split(None, 1)[1].split(" then ")[0]
        way.append((name, word, str(min(float(rest), STEP)) if word == "wait" else rest))
    return reversed(way)


class Orders:
    """The orders that the servers hear, and the touches that may have caused them."""

    def __init__(self, venue):
        self.venue = venue
        self.came, self.touches = [], []

    def kind(self, request):
        return next((row["text"] for row in self.venue.tables.lists["orders_sent_once"] if row["text"] in request), None)

    def hear(self, server, peer, text):
        if server == "log" and PEN_UP in text:
            self.touches.append(time.monotonic())
        elif server not in ("log", "notice", "unknown") and (kind := self.kind(text)):
            self.came.append((time.monotonic(), (peer, kind), text))

    def is_fresh(self):
        return self.came and time.monotonic() < self.came[-1][0] + HANDS_OFF

    @contextlib.contextmanager
    def watched(self, touches_count):
        """Fails when one came twice. Where touches count, one between the two may have asked for the second."""
        self.came, self.touches = [], []
        self.venue.listeners.append(self.hear)
        try:
            yield
        finally:
            self.venue.listeners.remove(self.hear)
        for (first, kind, _), (second, other, text) in itertools.combinations(self.came, 2):
            if kind == other and not (touches_count and any(first < touch < second + LOG_LAG for touch in self.touches)):
                raise ScriptFault("the server got twice: " + " ".join(text.split())[:300])


class WildMonkey(Monkey):
    """He stays where he was brought, likes the buttons that the script knows, and meets worse servers."""
    plugs = (*SERVERS, "business", "cloud", "community", "service", "management")
    delays = (0,)  # an order is heard when it comes, or it would seem to follow later touches; late answers are in NONSENSE

    def __init__(self, guest, box, seed, buttons, orders):
        super().__init__(guest, box, seed, HANG * crowding())
        self.buttons, self.orders = buttons, orders
        self.house, self.answers = random.Random(f"{seed} house"), random.Random(f"{seed} answers")
        self.calm = asyncio.Event()  # clear while the box is far behind
        self.calm.set()
        self.works += [self.talk_nonsense, self.close_room]

    def place(self):
        chance = self.fingers.random()
        if chance < 0.55 and self.buttons:
            return self.fingers.choice(self.buttons)
        return (self.fingers.randrange(1280), self.fingers.randrange(80, 610)) if chance < 0.93 else super().place()

    async def stroke(self, paths, seconds):
        await self.calm.wait()
        while self.orders.is_fresh():
            await asyncio.sleep(HANDS_OFF)
        self.orders.touches.append(time.monotonic())  # some buttons order while they are held
        await super().stroke(paths, seconds)
        self.orders.touches.append(time.monotonic())

    async def talk_nonsense(self):
        mishaps = self.guest.venue.mishaps
        while True:
            await self.calm.wait()
            way, value = self.answers.choice(NONSENSE)
            mishaps[:] = [Mishap("", way, value or (str(self.answers.random()) if way == "garbled" else ""), False)]
            await asyncio.sleep(self.answers.uniform(0.2, 1.5))
            mishaps.clear()
            await asyncio.sleep(self.answers.uniform(0, 2))

    async def close_room(self):
        while True:
            await asyncio.sleep(self.house.uniform(1, 10))
            self.tell(self.house.choice(HOUSE))
            await asyncio.sleep(self.house.choice((0, 0.1, 1)))
            self.tell("OpenRoom {}")

    def tell(self, text):
        address = self.guest.boxes["main"].address
        return self.guest.venue.servers["link"].command(text.format(address), address)

    async def raise_alarm(self, seconds):
        await asyncio.sleep(self.house.uniform(0, seconds))
        while True:
            if not self.tell("FireAlarm TRUE"):
                self.guest.phone.send(self.box.address, "34:")
            await asyncio.sleep(1)

    async def heal(self):
        self.guest.venue.mishaps.clear()
        await super().heal()

    async def probe(self):
        """A box that waits for a server is not hanging: it gets its servers back, and time to work off the taps."""
        probing = asyncio.ensure_future(super().probe())
        while not (await asyncio.wait([probing], timeout=TROUBLE))[0]:
            self.calm.clear()
            await self.heal()
            self.tell("OpenRoom {}")  # when its time is up, a room does not listen to phones
        await probing
        self.calm.set()


class Visit:
    """A room in which the guest follows some scripts, and then goes their ways again."""

    def __init__(self, guest, seed, diary):
        self.guest, self.venue, self.seed, self.diary = guest, guest.venue, seed, diary
        self.dice = random.Random(seed)
        self.orders = Orders(self.venue)
        self.as_new = copy.deepcopy((self.venue.state, self.venue.tables.lists))
        self.ways = []  # the steps of each script

    # The diary: what all visits have done

    def note(self, line):
        print(line, flush=True)
        with self.diary.open("a", encoding="utf-8") as file:
            file.write(line + "\n")

    def has_done(self, line):
        return self.diary.exists() and line in self.diary.read_text(encoding="utf-8").splitlines()

    def windows(self, first=0):
        return [found[0] for _, line in self.guest.lines["log"][first:] if (found := OPENED.search(line))]

    def note_windows(self, first=0):
        for window in sorted(set(self.windows(first))):
            if not self.has_done(f"entered: {window}"):
                self.note(f"entered: {window}")

    # Learning the ways

    def credit(self, steps, since):
        """What the log and the servers have got since then is the last step's doing. Gives the end of both."""
        log, heard = since
        if steps:
            steps[-1].windows += self.windows(log)
            steps[-1].orders += filter(None, (self.orders.kind(text) for _, text in self.guest.lines["heard"][heard:]))
        return len(self.guest.lines["log"]), len(self.guest.lines["heard"])

    async def follow(self, script):
        """To the script's end, or as far as it goes: whether it passes is another test's question."""
        lines, steps = self.guest.lines, []
        self.ways.append(steps)
        since = len(lines["log"]), len(lines["heard"])
        is_lost = False  # no look is worth its time until something has been done
        for name, word, rest in lines_of_a_way(script):
            acts = word not in LOOKS or re.search(r"\{[A-Za-z_][\w.]*\}", rest)  # or learns a name for what follows
            if is_lost and not acts:
                continue
            box = self.guest.boxes[name or "main"]
            try:
                if word in ("tap", "press") and not re.fullmatch(r"[\d\s]+", rest):
                    await box.rest()
                    rest = "%d %d" % await hands.place(self.guest, box, self.venue.tables.with_state(rest))
                if acts:
                    since = self.credit(steps, since)
                    steps.append(Step(box, f"{word} {rest}"))
                await self.guest.command(f"{name + ': ' if name else ''}{word} {rest}")
                is_lost = False
            except FAULTS as fault:
                print(f"{script.stem}, `{word} {rest}`: {str(fault).splitlines()[:1]}", flush=True)
                if is_lost or word not in LOOKS:
                    break
                is_lost = True
        if steps:  # no look waits for what the last act opens
            await steps[-1].box.rest()
            await asyncio.sleep(LOG_LAG)
        self.credit(steps, since)

    async def learn(self, script):
        first = len(self.guest.lines["log"])
        self.guest.script = f"{script.parent.name}-{script.stem}"
        await self.next_party()
        await self.follow(script)
        self.note_windows(first)
        opened = sorted({window.split(" is")[0] for window in self.windows(first)})
        self.note(f"followed {script}: {', '.join(opened)}")

    # Going them again

    def monkey(self, steps, index):
        """At the step with that number; the buttons of the steps around it are the likeliest."""
        buttons = [step.place for step in steps + 4 * steps[max(0, index - 1):index + 6] if step.place]
        return WildMonkey(self.guest, steps[index].box, self.dice.random(), buttons, self.orders)

    async def next_party(self):
        """The venue is as it was, and the room is closed and opened."""
        monkey = WildMonkey(self.guest, self.guest.boxes["main"], 0, [], self.orders)
        await self.venue.stop(["query", "web", "transfer", "management"])  # nobody waits for a lost answer any more
        await monkey.heal()
        state, lists = copy.deepcopy(self.as_new)
        self.venue.state.clear()
        self.venue.state.update(state)
        for name, rows in lists.items():
            self.venue.tables.lists[name][:] = rows
        for box in self.guest.boxes.values():
            box.lift_all()
        for text in ("ClearRoomInfo {}", "OpenRoom {}"):
            end = time.monotonic() + monkey.patience
            while not monkey.tell(text):
                if time.monotonic() > end:
                    raise ScriptFault("the box does not come back to the venue server's link")
                await asyncio.sleep(0.2)
            await asyncio.sleep(0.2)
            await monkey.probe()
        self.guest.phone.send(self.guest.boxes["main"].address, NEXT)  # the last party's song goes on to its end
        lines = self.guest.lines
        self.guest.seen = {(kind, name): len(lines[kind]) for kind in lines for name in (None, *self.guest.boxes)}

    async def take(self, step, garbled=False):
        """Without looking. False when its window did not come as it did before."""
        first = len(self.guest.lines["log"])
        nonsense = [Mishap("", "garbled", str(self.dice.random()), False)] * garbled
        self.venue.mishaps += nonsense
        with contextlib.suppress(*FAULTS, asyncio.TimeoutError):
            await asyncio.wait_for(self.guest.command(step.line, step.box), 5 * STEP * crowding())
        came = (not step.windows
                or await self.guest.next_line("log", step.windows[-1], None, first, STEP * crowding()) is not None)
        if garbled:
            await step.box.rest()
            self.venue.mishaps[:] = [mishap for mishap in self.venue.mishaps if mishap not in nonsense]
        return came

    async def go_to(self, steps, end):
        """False when he has lost the way."""
        await self.next_party()
        misses = 0
        for step in steps[:end]:
            misses += not await self.take(step)
            if misses == 2:
                return False
        return True

    async def go_through_nonsense(self, steps):
        """The whole way, until it is lost, while most answers are garbled."""
        await self.next_party()
        misses = 0
        for step in steps:
            misses += not await self.take(step, garbled=self.dice.random() < 0.6)
            if misses == 2:
                return

    async def let_go(self, steps, index, alarm=False):
        came = await self.go_to(steps, index) and await self.take(steps[index], garbled=self.dice.random() < 0.5)
        await steps[index].box.rest()
        for window in steps[index].windows[-1:]:
            self.note(f"let go: {window}" if came else f"did not find again: {window}")
        monkey = self.monkey(steps, index)
        if alarm:
            monkey.works.append(lambda: monkey.raise_alarm(LET_GO / 2))
        with self.orders.watched(touches_count=True):
            await monkey.play(LET_GO)

    async def order_once(self, steps, index, way, value):
        """The order's answer is lost after one tap; or it is late, and the guest taps again and again."""
        step, kind = steps[index], steps[index].orders[0]
        if not await self.go_to(steps, index):
            return
        monkey, first = self.monkey(steps, index), len(self.guest.lines["heard"])
        if way == "late":  # until a slow box, too, has worked off the taps that follow, but not until it gives up
            value = str(min(float(value) * crowding(), 4))
        self.venue.mishaps[:] = [Mishap(kind, way, value, True)]
        with self.orders.watched(touches_count=False):
            with contextlib.suppress(*FAULTS):  # what the step needs may have been on the page that did not come
                await self.guest.command(step.line, step.box)
            if await self.guest.next_line("heard", kind, None, first, 2 * STEP * crowding()) is None:
                return self.note(f"did not find again: {kind}")
            for _ in range(3 if way == "late" and step.place else 0):
                await Monkey.stroke(monkey, [(step.place, step.place)], 0.06)  # with no pause for the order
            if way == "lost":
                await self.venue.stop(["query", "transfer", "management"])
                await self.venue.start()
            await asyncio.sleep(STEP + (float(value) if way == "late" else 0))
            await monkey.probe()
        self.note(f"ordered once: {kind}, {way}")

    def deeds(self):
        """What these ways are good for and no visit has done, and their nonsense."""
        ends, orders = {}, {}
        for steps in self.ways:
            for index, step in enumerate(steps):
                for kinds, kind in ((ends, step.windows[-1:]), (orders, step.orders[:1])):
                    if kind and index < kinds.get(kind[0], (0, len(steps)))[1]:
                        kinds[kind[0]] = steps, index
        new = [lambda place=place: self.let_go(*place) for window, place in ends.items() if not self.has_done(f"let go: {window}")]
        new += [lambda place=place, how=how: self.order_once(*place, *how) for kind, place in orders.items() for how in LOST_ANSWERS
                if place[1] > 0 and not self.has_done(f"ordered once: {kind}, {how[0]}")]
        self.dice.shuffle(new)
        return new + [lambda steps=steps: self.go_through_nonsense(steps) for steps in self.dice.sample(self.ways, len(self.ways))]

    async def go_wild(self, end):
        """Nothing can follow an alarm: it comes at the end of the last way, if at all."""
        for deed in self.deeds():
            if time.monotonic() > end:
                break
            await deed()
        if ways := [steps for steps in self.ways if steps]:
            steps = self.dice.choice(ways)
            await self.let_go(steps, self.dice.randrange(len(steps)), alarm=self.dice.random() < 0.5)


@command("wild")
async def wild(guest, box, rest):
    """wild SEED SECONDS DIARY SCRIPT...: follows scripts, then lets go where the diary says that nobody has; not with 0 SECONDS"""
    guest.expected.append("")
    seed, seconds, diary, *scripts = rest.split()
    begin = time.monotonic()
    visit = Visit(guest, seed, pathlib.Path(diary))
    try:
        await guest.command(f"log {LOADED}")
        guest.patience_at_rest = HASTE
        for script in scripts:
            await visit.learn(pathlib.Path(script))
        if float(seconds):
            await visit.go_wild(begin + float(seconds))
    finally:
        visit.note_windows()
