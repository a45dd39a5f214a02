"""The house around the boxes: venue, network, boxes and their guest. Started by ./run in a world of its own."""
import asyncio
import contextlib
import fcntl
import hashlib
import os
import pathlib
import pty
import re
import signal
import struct
import sys
import termios
import threading
import time
import tty

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parent))
from commands import LOADED, START, ScriptFault, crowding  # noqa: E402
from guest import Guest  # noqa: E402
from options import BOXES, read_options  # noqa: E402
from phone import Phone  # noqa: E402
from servers import HERE, Venue  # noqa: E402
from tables import from_gbk  # noqa: E402

ROOM = pathlib.Path("/opt/room")  # seen by the house and by the boxes, gone with their world
CONTENT = HERE.parent / "build/venue-content"
CLOCK = ROOM / "clock"  # seconds that the boxes' wall clock is ahead, with --clock
FILM_PLAYER = CONTENT / "tftp/KavimorSystem/libhwsmarket_5816.so"
# A world has no sound card for ALSA to look for, and perhaps no home in which shaders can be kept.
QUIET = {"SDL_AUDIODRIVER": "pulseaudio,pipewire,dummy", "MESA_SHADER_CACHE_DIR": str(HERE.parent / "build/shader-cache")}
ADDRESSES = {name: f"10.10.1.{number}" for number, name in enumerate(BOXES, 20)}
SETTINGS = {"NMASK": "255.255.255.0", "SERVER": "10.10.1.1", "HdmiModel": "720", "debugenable": "1",
            "RecordSvr": "10.10.1.1", "usecard": "Seaial_Port", "ShowUserSongIp": "10.10.1.1", "AdIntervalSongs": "5"}
# Button panel and lights; serial touch panel; card reader, effect processor or light controller.
LINES = ("ttyAMA0", "ttyAMA1", "ttyAMA3")
WELCOME = """The box is up{}.
Here you are the phone and the venue: try `order 1001`, `venue CAPTION Text:你好`, `swipe 10000001` or `help`. Ctrl-C ends it."""
NOT_UP = "The box has not said that it is up; --log tells what it does."
ARRIVAL, REST = 0.03, 3  # seconds: for an act to reach the box's queue; the most that the guest waits for rest
KEY, ABSOLUTE = 1, 3
TOUCH, SLOT, SLOT_X, SLOT_Y, CONTACT, PRESSURE = 0x14a, 0x2f, 0x35, 0x36, 0x39, 0x3a


class Line:
    """The house's end of one of a box's serial lines."""

    def __init__(self):
        self.end, theirs = pty.openpty()  # both ends stay open, or the line would hang up
        tty.setraw(theirs)
        self.device = os.ttyname(theirs)
        self.came = bytearray()  # since the last match
        self.last = b""
        asyncio.get_running_loop().add_reader(self.end, self.hear)

    def hear(self):
        data = os.read(self.end, 4096)
        self.came.extend(data)
        self.last = data[-1:]

    def send(self, data):
        os.write(self.end, data)


class Box:
    """One running box in a world of its own, whose network card hangs on the house's bridge."""

    def __init__(self, name, options):
        self.name = name
        self.address = ADDRESSES[name]
        self.picture_socket = ROOM / f"{name}.socket"
        self.options = options
        self.touch = self.keys = None
        self.acted = 0  # when the guest last did something to it
        self.fingers, self.finger = {}, 0  # where those are that are down, and the one that the panel spoke of last
        self.place = -1000, -1000  # where the first one was last

    def settings(self):
        values = {"IP": self.address, "PlayerLibSha256": hashlib.sha256(FILM_PLAYER.read_bytes()).hexdigest(), **SETTINGS}
        if self.name != "main":
            values["MAINBOX"] = ADDRESSES["main"]
        for setting in self.options.set:
            key, _, value = setting.partition("=")
            box, _, own_key = key.rpartition(":")
            if box in ("", self.name):
                values[own_key] = value
        return {key: value for key, value in values.items() if value or key not in SETTINGS}

    async def start(self):
        file = ROOM / f"{self.name}.settings"
        file.write_bytes("".join(f"{key}={value}\n" for key, value in self.settings().items()).encode("gb18030"))
        self.lines = {name: Line() for name in LINES}
        environment = {**QUIET, **os.environ, "WORLD": "box", "WORLD_ADDRESS": self.address, "WORLD_SETTINGS": str(file),
                       "WORLD_SERIAL": " ".join(f"{name}={line.device}" for name, line in self.lines.items()),
                       "KTV_REMOTE": str(self.picture_socket), "WORLD_FILES": str(CONTENT)}
        if self.options.boxes > 1:  # its windows lie beside those of the others and have its name
            environment["KTV_WINDOWS"] = f"{list(ADDRESSES).index(self.name)} {self.options.boxes} {self.name}"
        for variable, source in (("WORLD_CAMERA", self.options.camera), ("WORLD_HDMI", self.options.hdmi)):
            if source and self.name == "main":
                environment[variable] = str(source.resolve())
        if self.options.clock:
            environment.update(LD_PRELOAD=str(CONTENT / "clock/clock.so"), CLOCK_AHEAD=str(CLOCK),
                               ASAN_OPTIONS=os.environ.get("ASAN_OPTIONS", "") + ":verify_asan_link_order=0")
        if self.options.headless:
            environment.update(SDL_VIDEODRIVER="dummy", SDL_AUDIODRIVER="dummy")
        # "setarch -R" for programs built with sanitizers: newer kernels leave them no room otherwise.
        self.process = await asyncio.create_subprocess_exec(
            "unshare", "-m", "-n", "-p", "--mount-proc", "--fork", "--kill-child", "sh", str(HERE / "world.sh"),
            "setarch", "-R", os.path.abspath(os.environ["KTV_PROGRAM"]), env=environment, stdin=asyncio.subprocess.DEVNULL,
            stdout=None if self.options.log else asyncio.subprocess.DEVNULL)  # a second log; faults go to stderr

    async def plug_in(self):
        """Its start waits for this. False when it has been on for long."""
        if self.keys:
            return False
        process = f"/proc/{self.process.pid}"
        while os.readlink(f"{process}/ns/net") == os.readlink("/proc/self/ns/net"):
            await asyncio.sleep(0.01)
        await run("ip", "link", "add", self.name, "type", "veth", "peer", "name", "eth0", "netns",
                  str(self.process.pid))
        await run("ip", "link", "set", self.name, "master", "venue0", "up")
        devices = pathlib.Path(f"{process}/root/dev")
        while not (devices / "ttyAMA0").exists() or not (devices / "event2").is_fifo():
            await asyncio.sleep(0.01)
        # Opened for reading too, so that the box never sees the end of a device.
        self.touch = os.open(devices / "event0", os.O_RDWR)
        self.keys = os.open(devices / "event2", os.O_RDWR)
        return True

    async def pull_cable(self, out):
        await run("ip", "link", "set", self.name, "down" if out else "up")

    async def lose_power(self):
        """All that it knew is gone. The next one waits to be plugged in."""
        last = self.process
        await self.start()
        last.kill()
        await last.wait()
        # Its own end of the card may have gone already.
        await (await asyncio.create_subprocess_exec("ip", "link", "del", self.name, stderr=asyncio.subprocess.DEVNULL)).wait()
        for device in filter(None, (self.touch, self.keys)):
            os.close(device)
        self.touch = self.keys = None
        self.fingers, self.finger = {}, 0

    async def end(self):
        """Its status, when it has ended by itself."""
        while True:
            process = self.process
            status = await process.wait()
            if process is self.process:
                return status

    async def ask(self, line, size):
        """Asks the running box for a picture or for sound."""
        reader, writer = await asyncio.open_unix_connection(self.picture_socket)
        writer.write(line.encode() + b"\n")
        data = await reader.readexactly(size)
        writer.close()
        return data

    async def rest(self):
        """Waits until the box has dealt with what was done to it and nothing glides: it drops cards and taps before."""
        end = time.monotonic() + REST * crowding()
        while time.monotonic() < end and any(any(fcntl.ioctl(device, termios.FIONREAD, bytes(4))) for device in (self.touch, self.keys)):
            await asyncio.sleep(0.01)
            self.acted = time.monotonic()
        await asyncio.sleep(self.acted + ARRIVAL * crowding() - time.monotonic())
        with contextlib.suppress(FileNotFoundError, ConnectionError, asyncio.IncompleteReadError):  # it is not up yet
            await self.ask(f"rest {int(1000 * (end - time.monotonic()))}", 1)
        await asyncio.sleep(0.01)  # the box takes a touch of the moment in which something comes as meant for what was there

    def send(self, device, *events):
        now = time.time()
        os.write(device, b"".join(struct.pack("<qqHHi", int(now), int(now % 1 * 1e6), *event)
                                  for event in (*events, (0, 0, 0))))

    def pen(self, x, y, down=False, finger=0):
        self.pens({finger: (x, y)}, down)

    def pens(self, places, down=False):
        """One report of contacts on the touch panel, in pixels of its screen; the panel's own steps are finer."""
        events = []
        for finger, (x, y) in places.items():
            events += self.choose(finger) + ([(ABSOLUTE, CONTACT, 1 + finger)] if down else [])
            if self.fingers.get(finger) == (x, y):  # a panel has no new place for a finger that rests
                events += [(ABSOLUTE, PRESSURE, 40)]
            else:
                events += [(ABSOLUTE, SLOT_X, int((x + 0.2) / 0.31 + 1) * 8), (ABSOLUTE, SLOT_Y, int((y + 0.1) / 0.18 + 1) * 8)]
        first = [(KEY, TOUCH, 1)] if down and not self.fingers else []
        self.send(self.touch, *events, *first)
        self.fingers.update(places)
        self.place = places.get(0, self.place)

    def choose(self, finger):
        """What follows is about this finger; the panel says so only when it changes."""
        before, self.finger = self.finger, finger
        return [(ABSOLUTE, SLOT, finger)] if finger != before else []

    def lift(self, finger=0):
        self.fingers.pop(finger, None)
        last = [] if self.fingers else [(KEY, TOUCH, 0)]
        self.send(self.touch, *self.choose(finger), (ABSOLUTE, CONTACT, -1), *last)
        if last:
            self.send(self.touch)

    def lift_all(self):
        """In one report: a gesture is made by the fingers that leave last."""
        events = []
        for finger in sorted(self.fingers, reverse=True):
            events += self.choose(finger) + [(ABSOLUTE, CONTACT, -1)]
        self.fingers.clear()
        if events:
            self.send(self.touch, *events, (KEY, TOUCH, 0))
            self.send(self.touch)

    def key(self, code, states=(1, 0)):
        for state in states:
            self.send(self.keys, (KEY, code, state))


async def run(*command):
    process = await asyncio.create_subprocess_exec(*command)
    if await process.wait() != 0:
        raise SystemExit("failed: " + " ".join(command))


class Log(asyncio.DatagramProtocol):
    """The boxes' debug log, which they send to everybody on the network."""

    def __init__(self, keep):
        self.keep = keep

    def datagram_received(self, data, peer):
        self.keep("log", peer[0], from_gbk(data))


async def take_typed_commands(guest):
    """Somebody at the terminal is the venue and the phone. A fault ends only the command."""
    loop, typed = asyncio.get_running_loop(), asyncio.Queue()

    def read():
        for line in sys.stdin:
            loop.call_soon_threadsafe(typed.put_nowait, line)
    threading.Thread(target=read, daemon=True).start()

    async def welcome():
        if await guest.next_line("log", LOADED, None, 0, START) is None:
            return print(NOT_UP, flush=True)
        guest.started = True
        has_windows = await guest.boxes["main"].ask("windows", 1) == b"\1"
        print(WELCOME.format(": touch the panel's window to choose a song" if has_windows else ""), flush=True)
    welcoming = asyncio.create_task(welcome())  # kept here, or it would go
    while True:
        try:
            await guest.play_line("", await typed.get())
        except ScriptFault as fault:
            print(fault, flush=True)


async def main():
    options = read_options()
    if not options.headless and not (os.environ.get("DISPLAY") or os.environ.get("WAYLAND_DISPLAY")):
        print("There is no display: the box runs without windows. Ctrl-C ends it.", flush=True)
        options.headless = True
    ROOM.mkdir()
    CLOCK.write_bytes(bytes(8))
    boxes = {name: Box(name, options) for name in list(ADDRESSES)[:options.boxes]}
    venue = Venue("10.10.1.1", CONTENT, options.tables)
    phone = Phone([box.address for box in boxes.values()][:1])
    venue.servers["effects"].box = boxes["main"]
    guest = Guest(venue, boxes, phone)
    guest.haste = options.hasty

    def keep(kind, peer, text):
        guest.keep(kind, peer, text)
        if kind == "notice" and (score := re.search(r"SUMSCORE:(\d+) SONGID:(\w+)", text)):
            venue.state[f"score.{score[2]}"] = score[1]  # the phone tells the community what the room has sung
        if options.log or (kind == "unknown" and not options.script):
            print(f"{kind} {peer}: {text.strip()}", flush=True)

    venue.listeners.append(keep)
    phone.keep = keep
    await asyncio.get_running_loop().create_datagram_endpoint(lambda: Log(keep), ("0.0.0.0", 6001))
    await venue.start()
    await phone.start()
    for box in boxes.values():
        await box.start()
        if box.name != options.late:
            await box.plug_in()

    ended = asyncio.Event()
    for number in (signal.SIGINT, signal.SIGTERM, signal.SIGHUP):
        asyncio.get_running_loop().add_signal_handler(number, ended.set)
    tasks = {asyncio.create_task(box.end()): box.name for box in boxes.values()}
    tasks[asyncio.create_task(ended.wait())] = None
    if options.script:
        tasks[asyncio.create_task(guest.play(options.script))] = "script"
    else:
        tasks[asyncio.create_task(take_typed_commands(guest))] = "script"
    done, _ = await asyncio.wait(tasks, return_when=asyncio.FIRST_COMPLETED)
    first = done.pop()
    if tasks[first] == "script":
        return first.result()
    if tasks[first]:
        status = first.result()  # 0 when somebody closed its window
        if status or options.script:
            print(f"The {tasks[first]} box ended with status {status}", file=sys.stderr)
            return 1
        return 0
    return 130


async def run_to_its_end():
    try:
        status = await main()
    except ScriptFault as fault:
        print(fault, file=sys.stderr)
        status = 1
    sys.stdout.flush()
    os._exit(status)  # the end of this process ends the world and whatever still runs in it


asyncio.run(run_to_its_end())
