"""The scripted guest. A script is UTF-8 text, one command a line; # begins a comment.

ready                  the box knows the room's phone and answers it
wait SECONDS
log TEXT               a debug log line holds TEXT
heard TEXT             a stand-in server has been asked something that holds TEXT
notice TEXT            the registered phone has received something that holds TEXT
tap X Y | press X Y | move X Y | release X Y | drag X1 Y1 X2 Y2 MILLISECONDS
key CODE               an evdev key
phone TEXT             a room command by UDP, as a phone sends it ("5:..."), \\r\\n ends a line; phonetcp: by TCP
nonsense COUNT         the phone sends so many commands whose fields are missing, strange or of other commands
monkey SEED SECONDS [PATIENCE]
                       fingers all over the panel, while phones order, skip and pause songs and servers stop and come
                       back; the box must always answer within 20 seconds, or PATIENCE, and its first page be found
                       again afterwards
order ID [next]        the phone puts a song of the venue's list into the queue
venue TEXT             a command of the venue server over its link ("CAPTION Text:...")
sing HZ SECONDS        the phone asks for a microphone and sings, while the script goes on
partner TEXT           the partner's player reports something ("SongStop")
stop SERVER | start SERVER     announcements, link, query, web, transfer, video, volume, tftp, partner, relay,
                       handwriting;
                       hall: the hall's stage by multicast, off until it is started
late SERVER SECONDS    from now on it answers each new connection so much later; 0 ends that
shot panel|tv FILE     the picture as PNG
sound FILE SECONDS     what the speakers get, as WAV
tone HZ                the speakers sound at this pitch, louder than at any other
silence SECONDS        they are silent for so long
picture panel|tv       something is seen there
code panel|tv TEXT     a phone's camera reads TEXT in a QR code there

log, heard, notice, tone, silence, picture and code wait up to 20 seconds; the first three look at what came since their own last match. With several boxes a
line may begin with a box's name: "client: tap 10 10"; without one it means the main box, and for log, heard and
notice any box.
"""
import array
import asyncio
import cmath
import math
import random
import re
import socket
import struct
import tempfile
import wave

from monkey import Monkey
from tables import from_gbk, to_gbk

PATIENCE = 20
START = 90  # for a box that starts on a crowded machine
PANEL = (1280, 720)
RATE = 48000


# What nonsense is made of: commands for songs, sound and pictures, their fields, and values.
COMMANDS = (0, 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 15, 19, 22, 23, 28, 29, 46, 47, 50, 53, 56, 77, 78, 79, 82, 83, 84, 85, 90, 91, 92, 93,
            1000, 1001, 1002)
FIELDS = """nIndex nNewIndex ClientID nInSongID pInSongName pInMediaSerialNo btMediaGroup sSort ModfiyType ToneType HunYinType
XiaoGuoType Record Json MobIp Type MsgType Addr TextInfo MsgTime FileList ID FileSize PicUrlList SongID LyricUrl SongName
ActorList movieid type TransLyric Param BroadCast BroadCastType
GreetingMsg BarId Pid Text Pic Point Bg TPoint Pics Name Pic1 Pic2""".split()
VALUES = ("", "0", "-1", "7", "99999999999999999999", "%", "%s%n", "|", "||1|", '"', "{", '{"SongList":[{}]}', "晴天", "10.10.1.50",
          '{"PlayMd":1,"SID":-1,"MvFlg":99,"SongList":5}', "长" * 600, "http://10.10.1.1/none", "../../etc/passwd", "\\",
          "|#ffffff,99999999,大||\t|", "-5,-5,9999999,-1,x", '{"ntype":0,"dataid":1,"ntext":7,"last":1,"list":[1,{}]}')


class ScriptFault(Exception):
    pass


class Phone(asyncio.DatagramProtocol):
    """A phone in the room: it registers with the main box, sends commands and keeps the notices it gets."""
    address = "10.10.1.50"

    def __init__(self, boxes):
        self.boxes = boxes
        self.keep = None

    def connection_made(self, transport):
        self.transport = transport

    def datagram_received(self, data, peer):
        self.keep("notice", peer[0], from_gbk(data.rstrip(b"\0")))

    async def start(self):
        await asyncio.get_running_loop().create_datagram_endpoint(lambda: self, (self.address, 2008))
        await asyncio.start_server(self.receive, self.address, 4321)
        self.registering = asyncio.create_task(self.stay_registered())

    async def receive(self, reader, writer):
        length = struct.unpack("<I", await reader.readexactly(4))[0]
        self.keep("notice", writer.get_extra_info("peername")[0], from_gbk(await reader.readexactly(length)))
        writer.close()

    def register(self, box):
        own = socket.inet_aton(self.address)
        self.send(box, f"41:DeviceIP:{struct.unpack('<i', own)[0]} CheckSum:{sum(own)}")

    async def stay_registered(self):
        while True:
            for box in self.boxes:
                self.register(box)
            await asyncio.sleep(5)

    def send(self, box, text):
        self.transport.sendto(to_gbk(numbered(text, 2)) + b"\0", (box, 2008))

    async def send_tcp(self, box, text):
        data = to_gbk(numbered(text, 4))
        _, writer = await asyncio.open_connection(box, 4321, local_addr=(self.address, 0))
        writer.write(struct.pack("<I", len(data)) + data)
        await writer.drain()
        writer.close()


def numbered(text, width):
    """A room command's number stands right-aligned in a fixed width."""
    number, colon, rest = text.partition(":")
    return number.strip().rjust(width) + colon + rest if number.strip().isdigit() else text


class Guest:
    def __init__(self, venue, boxes, phone):
        self.venue = venue
        self.boxes = boxes
        self.phone = phone
        self.lines = {"log": [], "heard": [], "notice": []}
        self.seen = {}
        self.came = asyncio.Event()

    def keep(self, kind, peer, text):
        if kind == "unknown":
            return
        self.lines[kind if kind in self.lines else "heard"].append((peer, text))
        self.came.set()

    async def play(self, path):
        commands = path.read_text(encoding="utf-8").splitlines()
        for number, line in enumerate(commands, 1):
            line = line.strip()
            if not line or line.startswith("#"):
                continue
            try:
                await self.command(line)
            except (ScriptFault, ValueError, TypeError, KeyError, OSError, asyncio.IncompleteReadError) as fault:
                raise ScriptFault(f"{path}:{number}: {line}: {fault or type(fault).__name__}") from None
        return 0

    async def command(self, line):
        prefix = re.match(r"(\w+):\s+", line)
        name = prefix[1] if prefix and prefix[1] in self.boxes else None
        word, _, rest = (line[prefix.end():] if name else line).partition(" ")
        function = getattr(self, "do_" + word, None)
        if not function:
            raise ScriptFault("no such command")
        rest = re.sub(r"\s+#\s.*$", "", rest).strip()
        if word in self.lines:
            return await function(rest, name)
        return await function(self.boxes[name or "main"], rest)

    # What came

    async def expect(self, kind, text, name):
        address = self.boxes[name].address if name else None
        loop = asyncio.get_running_loop()
        patience = PATIENCE if self.seen else START
        end = loop.time() + patience
        next_line = self.seen.get((kind, name), 0)
        while True:
            lines = self.lines[kind]
            for index in range(next_line, len(lines)):
                peer, line = lines[index]
                if text in line and address in (None, peer):
                    self.seen[kind, name] = index + 1
                    return
            next_line = len(lines)
            self.came.clear()
            try:
                await asyncio.wait_for(self.came.wait(), end - loop.time())
            except asyncio.TimeoutError:
                last = "".join(f"\n  {peer}: {line.strip()[:200]}" for peer, line in self.lines[kind][-8:])
                raise ScriptFault(f"did not come within {patience} s; the last that came:{last}") from None

    async def do_log(self, text, name):
        await self.expect("log", text, name)

    async def do_heard(self, text, name):
        await self.expect("heard", text, name)

    async def do_notice(self, text, name):
        await self.expect("notice", text, name)

    # What the guest does

    async def do_ready(self, box, rest):
        async def answers():
            self.phone.register(box.address)
            self.phone.send(box.address, "50:")
            await asyncio.sleep(0.3)
            return self.lines["notice"]
        await self.until(answers, "answer to the phone", START)
        self.seen["notice", None] = len(self.lines["notice"])

    async def do_wait(self, box, rest):
        await asyncio.sleep(float(rest))

    async def do_press(self, box, rest):
        box.pen(*map(int, rest.split()), down=True)

    async def do_move(self, box, rest):
        box.pen(*map(int, rest.split()))

    async def do_release(self, box, rest):
        box.pen(*map(int, rest.split()))
        box.lift()

    async def do_tap(self, box, rest):
        box.pen(*map(int, rest.split()), down=True)
        await asyncio.sleep(0.06)
        box.lift()

    async def do_drag(self, box, rest):
        x1, y1, x2, y2, milliseconds = map(int, rest.split())
        steps = max(5, milliseconds // 16)
        box.pen(x1, y1, down=True)
        for step in range(1, steps + 1):
            await asyncio.sleep(milliseconds / 1000 / steps)
            box.pen(x1 + (x2 - x1) * step // steps, y1 + (y2 - y1) * step // steps)
        box.lift()

    async def do_key(self, box, rest):
        box.key(int(rest, 0))

    async def do_phone(self, box, text):
        self.phone.send(box.address, text.replace("\\r\\n", "\r\n"))

    async def do_phonetcp(self, box, text):
        await self.phone.send_tcp(box.address, text)

    async def do_nonsense(self, box, count):
        dice = random.Random(1)
        for _ in range(int(count)):
            await self.send_nonsense(box, dice)
            await asyncio.sleep(0.01)

    async def send_nonsense(self, box, dice):
        number = dice.choice(COMMANDS)
        fields = (dice.choice(FIELDS) + ":" + dice.choice(VALUES) for _ in range(dice.randrange(5)))
        text = f"{number}:" + dice.choice(("", " ", ":")) + dice.choice((" ", ":", "\r\n")).join(fields)
        if number >= 1000 or dice.random() < 0.2:
            await self.phone.send_tcp(box.address, text)
        else:
            self.phone.send(box.address, text)

    async def do_monkey(self, box, rest):
        seed, seconds, *patience = rest.split()
        monkey = Monkey(self, box, seed, float(*patience or (PATIENCE,)))
        await monkey.play(float(seconds))
        await monkey.go_home()

    async def do_order(self, box, rest):
        number, _, place = rest.partition(" ")
        song = next(song for song in self.venue.tables.lists["songs"] if song["id"] == number)
        fields = {"nIndex": -1, "nInSongID": number, "pInSongName": song["name"], "pInMediaSerialNo": song["serial"],
                  "sSongerName1": song["singer"], "btMediaGroup": 1, "btMediaType": song["language"]}
        if place == "next":
            fields["sSort"] = 1
        self.phone.send(box.address, "0:\r\n" + "".join(f"{key}:{value}\r\n" for key, value in fields.items()))

    async def do_sing(self, box, rest):
        pitch, seconds = map(float, rest.split())
        self.phone.send(box.address, f"53:MobIp:{self.phone.address} Type:0")
        await self.expect("notice", f"MobileIp:{self.phone.address} Port:", None)
        port = int(re.search(r"Port:(-?\d+)", self.lines["notice"][self.seen["notice", None] - 1][1])[1])
        self.singing = asyncio.create_task(self.voice((box.address, port), pitch, int(seconds * 100)))

    async def voice(self, microphone, pitch, pieces):
        """Hundredths of a second, each with the phone's address in front."""
        head = socket.inet_aton(self.phone.address) + bytes(6)
        loop = asyncio.get_running_loop()
        begin = loop.time()
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            for piece in range(pieces):
                times = range(piece * 480, piece * 480 + 480)
                samples = (int(12000 * math.sin(2 * math.pi * pitch * time / RATE)) for time in times)
                line.sendto(head + struct.pack("<480h", *samples), microphone)
                await asyncio.sleep(begin + piece / 100 - loop.time())
        self.phone.send(microphone[0], f"53:MobIp:{self.phone.address} Type:1")

    async def do_partner(self, box, text):
        self.venue.servers["partner"].report(text)

    async def do_venue(self, box, text):
        if not self.venue.servers["link"].command(text, box.address):
            raise ScriptFault("the box has no link to the venue server")

    async def do_stop(self, box, server):
        await self.venue.stop([server])

    async def do_start(self, box, server):
        await self.venue.start([server])

    async def do_late(self, box, rest):
        server, seconds = rest.split()
        self.venue.servers[server].delay = float(seconds)

    async def look(self, box, output):
        from PIL import Image
        data = await box.ask("picture %d %d %d" % (["panel", "tv"].index(output), *PANEL), PANEL[0] * PANEL[1] * 4)
        return Image.frombuffer("RGB", PANEL, data, "raw", "BGRX", 0, 1)

    async def do_shot(self, box, rest):
        output, file = rest.split(None, 1)
        (await self.look(box, output)).save(file)

    async def do_code(self, box, rest):
        output, text = rest.split(None, 1)

        async def is_read():
            with tempfile.NamedTemporaryFile(suffix=".png") as file:
                (await self.look(box, output)).save(file.name)
                reader = await asyncio.create_subprocess_exec("zbarimg", "-q", "--raw", file.name,
                                                              stdout=asyncio.subprocess.PIPE)
                return text in (await reader.communicate())[0].decode("utf-8", "replace").splitlines()
        await self.until(is_read, "such code")

    async def until(self, condition, what, patience=PATIENCE):
        end = asyncio.get_running_loop().time() + patience
        while not await condition():
            if asyncio.get_running_loop().time() > end:
                raise ScriptFault(f"no {what} within {patience} s")

    async def listen(self, box, seconds):
        samples = array.array("h", await box.ask(f"sound {seconds}", int(float(seconds) * RATE) * 4))
        return samples[::2]

    async def do_tone(self, box, pitch):
        async def sounds():
            samples = await self.listen(box, 0.1)
            strength = {hertz: abs(sum(value * cmath.exp(-2j * cmath.pi * hertz * n / RATE)
                                       for n, value in enumerate(samples))) / len(samples)
                        for hertz in (220, 440, 880, int(pitch))}
            return max(strength, key=strength.get) == int(pitch) and strength[int(pitch)] > 200
        await self.until(sounds, f"tone of {pitch} Hz")

    async def do_silence(self, box, seconds):
        async def is_silent():
            return max(map(abs, await self.listen(box, seconds))) < 50
        await self.until(is_silent, "silence")

    async def do_picture(self, box, output):
        async def is_seen():
            data = await box.ask("picture %d 64 36" % ["panel", "tv"].index(output), 64 * 36 * 4)
            return max(data[1::4]) - min(data[1::4]) > 20
        await self.until(is_seen, "picture")

    async def do_sound(self, box, rest):
        file, seconds = rest.rsplit(None, 1)
        data = await box.ask(f"sound {seconds}", int(float(seconds) * RATE) * 4)
        with wave.open(file, "wb") as sound:
            sound.setparams((2, 2, RATE, 0, "NONE", ""))
            sound.writeframes(data)
