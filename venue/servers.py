"""The servers that stand around a box, played by one program. Each can be stopped and started by its name.

Everything that reaches one of them is told to Venue.heard, so that a script can wait for it.
"""
import asyncio
import io
import json
import pathlib
import re
import socket
import struct
import urllib.parse
import wave

import replies
from tables import Tables, clip, fill, from_gbk, read_asked, to_gbk

HERE = pathlib.Path(__file__).resolve().parent
QUERY_PORTS = (3233, 3269, 8899, 11000, 11208, 11210, 21454)
WEB_PORTS = (80, 8008, 8764, 8765)
GROUP = "233.0.0.1"
KINDS_OF_SERVER = (0, 1, 2, 3, 4, 6, 7, 8)


class Venue:
    def __init__(self, address, content, extra=()):
        self.address = address
        for folder in extra:
            if not folder.is_dir():
                raise SystemExit(f"{folder} is no folder")
        self.tables = Tables([HERE / "tables", *[folder / "tables" for folder in extra]])
        self.functions = replies.load()
        self.folders = [*extra, HERE / "files", content]
        self.content = content
        self.listeners = []
        self.servers = {"announcements": Announcements(self), "link": Link(self), "query": Queries(self),
                        "web": Web(self, 80), "transfer": Web(self, 8008, 8764, 8765),
                        "video": Videos(self, host=address), "video2": Videos(self, host="10.10.1.2"),
                        "volume": Volumes(self), "tftp": Tftp(self), "phrases": Phrases(self),
                        "partner": Partner(self), "management": Management(self), "relay": Relay(self), "hall": Hall(self),
                        "recorder": Recorder(self), "handwriting": Handwriting(self)}

    def heard(self, server, peer, text):
        for listener in self.listeners:
            listener(server, peer, text)

    def file(self, path):
        """A served file's bytes by its path below venue/files or the made content; None when there is none."""
        path = re.sub(r"^(disk/)?[A-Za-z]:", r"\1", path.replace("\\", "/"))
        parts = [part for part in path.split("/") if part not in ("", ".")]
        if ".." in parts:
            return None
        for folder in self.folders:
            found = find(folder, parts)
            if found:
                return found.read_bytes()
        return None

    async def start(self, names=()):
        for name in names or self.servers.keys() - {"hall"}:
            await self.servers[name].start()

    async def stop(self, names=()):
        for name in names or self.servers:
            await self.servers[name].stop()


def find(folder, parts):
    """The venue's disks do not tell large letters from small ones."""
    for part in parts:
        if not folder.is_dir():
            return None
        if not (folder / part).exists():
            part = next((entry.name for entry in folder.iterdir() if entry.name.lower() == part.lower()), part)
        folder = folder / part
    return folder if folder.is_file() else None


class Server:
    """TCP servers on some ports; a subclass says how a connection is served."""
    ports = ()

    def __init__(self, venue, *ports, host="0.0.0.0"):
        self.venue = venue
        self.host = host
        self.ports = ports or self.ports
        self.listening = []
        self.connections = set()
        self.delay = 0  # seconds before a new connection is served

    async def start(self):
        if self.listening:
            return
        for port in self.ports:
            self.listening.append(await asyncio.start_server(
                lambda reader, writer, port=port: self.connected(reader, writer, port), self.host, port,
                reuse_address=True, backlog=256, limit=1 << 20))

    async def stop(self):
        for server in self.listening:
            server.close()
        self.listening = []
        for writer in list(self.connections):
            writer.transport.abort()

    async def connected(self, reader, writer, port):
        self.connections.add(writer)
        try:
            await asyncio.sleep(self.delay)
            await self.serve(reader, writer, writer.get_extra_info("peername")[0], port)
        except (ConnectionError, asyncio.IncompleteReadError, asyncio.TimeoutError):
            pass
        finally:
            self.connections.discard(writer)
            writer.close()


class Datagrams(asyncio.DatagramProtocol):
    """A UDP server; a subclass answers in received()."""
    port = 0

    def __init__(self, venue):
        self.venue = venue
        self.transport = None

    async def start(self):
        if self.transport is None:
            await asyncio.get_running_loop().create_datagram_endpoint(lambda: self, ("0.0.0.0", self.port))

    async def stop(self):
        if self.transport:
            self.transport.close()
            self.transport = None

    def connection_made(self, transport):
        self.transport = transport

    def datagram_received(self, data, peer):
        self.received(data, peer)


class Announcements:
    """Each server says by multicast that it is there: at once when a box joins the group, then each second."""

    def __init__(self, venue):
        self.venue = venue
        self.tasks = []

    async def start(self):
        if self.tasks:
            return
        self.sender = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
        self.sender.bind((self.venue.address, 0))
        self.sender.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(self.venue.address))
        self.joins = socket.socket(socket.AF_INET, socket.SOCK_RAW, socket.IPPROTO_IGMP)
        self.joins.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP,
                              socket.inet_aton("224.0.0.22") + socket.inet_aton(self.venue.address))
        self.joins.setblocking(False)
        self.tasks = [asyncio.create_task(self.each_second()), asyncio.create_task(self.at_a_join())]

    async def stop(self):
        for task in self.tasks:
            task.cancel()
        await asyncio.gather(*self.tasks, return_exceptions=True)
        if self.tasks:
            self.sender.close()
            self.joins.close()
        self.tasks = []

    async def each_second(self):
        while True:
            self.announce()
            await asyncio.sleep(1)

    async def at_a_join(self):
        while True:
            report = await asyncio.get_running_loop().sock_recv(self.joins, 2048)
            if socket.inet_aton(GROUP) in report:
                await asyncio.sleep(0.02)
                self.announce()

    def announce(self):
        for kind in KINDS_OF_SERVER:
            head = struct.pack("<II", kind, 1 << 24)
            sums = bytes([sum(head[:4]) % 256, sum(head[4:]) % 256])
            datagram = head + sums + bytes(6) + self.venue.address.encode().ljust(16, b"\0")
            try:
                self.sender.sendto(datagram, (GROUP, 5150))
            except OSError:
                pass  # no box is on the network yet


class Link(Server):
    """The main server's end of the long-lived connection with each main box."""
    ports = (99,)

    def __init__(self, venue):
        super().__init__(venue)
        self.boxes = {}
        self.number = 0

    async def serve(self, reader, writer, peer, port):
        self.boxes[peer] = writer
        try:
            while True:
                text = from_gbk(await reader.readuntil(b"\r\n\r\n"))
                self.venue.heard("link", peer, text)
                if text.startswith("KTV/"):
                    continue
                number = re.search(r"CSeq:\s*(\d+)", text, re.I)
                writer.write(b"KTV/1.0 200 OK\r\n" + (f"CSeq:{number[1]}\r\n".encode() if number else b"") + b"\r\n")
        finally:
            if self.boxes.get(peer) is writer:
                del self.boxes[peer]

    def command(self, text, peer=None):
        """"NAME" or "NAME parameter" to one box or to all; "EMERGENCY video:... videoformat:..." has headers."""
        name, _, rest = text.partition(" ")
        headers = re.findall(r"(\w+):(\S+)", rest) if name == "EMERGENCY" else [("Param", rest)]
        self.number += 1
        lines = [f"{name} * KTV/1.0", f"CSeq:{self.number}"]
        lines += [key + ":" + urllib.parse.quote(to_gbk(value), safe=" :,.=-_") for key, value in headers if value]
        boxes = [writer for address, writer in self.boxes.items() if peer in (None, address)]
        for writer in boxes:
            writer.write("\r\n".join(lines + ["", ""]).encode())
        return len(boxes)


class Phrases(Server):
    """Collects the phrases that guests choose: "PUTDATA", a length and a text; never answers."""
    ports = (20460,)

    async def serve(self, reader, writer, peer, port):
        _, length = struct.unpack("<7sI", await reader.readexactly(11))
        self.venue.heard("phrases", peer, from_gbk(await reader.readexactly(length)))


class Handwriting(Server):
    """The recogniser of written characters."""
    ports = (392,)

    async def serve(self, reader, writer, peer, port):
        import recogniser  # draws: most scripts do without
        data, about = await recogniser.answer(self.venue.tables, reader)
        self.venue.heard("handwriting", peer, f"wrote {about}")
        writer.write(data)
        await writer.drain()


class Queries(Server):
    """The venue's databases: one text a connection, answered with a count and records."""
    ports = QUERY_PORTS

    async def serve(self, reader, writer, peer, port):
        data = await asyncio.wait_for(reader.read(65536), 30)
        while data and not data.endswith(b"\r\n\r\n"):  # some requests end without an empty line
            try:
                more = await asyncio.wait_for(reader.read(65536), 0.05)
            except asyncio.TimeoutError:
                break
            if not more:
                break
            data += more
        if not data:
            return
        text = from_gbk(data).rstrip("\r\n\0 ")
        self.venue.heard(str(port), peer, text)
        try:
            answer = self.answer(text, port, peer)
        except Exception as fault:  # a table's or a reply's; the others go on
            self.venue.heard("unknown", peer, f"no answer to {text}: {fault!r}")
            answer = struct.pack("<i", 0)
        writer.write(answer)
        await writer.drain()

    def answer(self, text, port, peer):
        name, asked = read_asked(text)
        asked[""] = text.partition(" ")[2]  # for what is no list of keys
        request = self.venue.tables.requests.get(name.lower())
        _, own_port, function = self.venue.functions.get(name.lower(), (None, None, None))
        if not request and not function:
            self.venue.heard("unknown", peer, f"unknown request at {port}: {text}")
            return struct.pack("<i", 0)
        ports = (own_port or 3233,) if own_port or not request else request.ports
        if isinstance(own_port, tuple):
            ports = own_port
        if port not in ports:
            self.venue.heard("unknown", peer, f"{name} belongs to port {ports[0]}, asked at {port}: {text}")
            return struct.pack("<i", 0)
        if function:
            return self.pack(request, function(self.venue, asked))
        if request.file:
            content = self.venue.file(fill(request.file, asked))
            if content is None:
                self.venue.heard("unknown", peer, f"no file for {text}")
            return self.pack(request, content)
        if request.json is not None:
            data = fill(request.json, asked).encode()
            return struct.pack("<i", len(data)) + data
        if request.count is not None:
            return struct.pack("<i", request.count)
        return self.venue.tables.pack(request, self.venue.tables.select(request, asked))

    def pack(self, request, answer):
        if isinstance(answer, bytes):
            return struct.pack("<i", len(answer)) + answer
        if isinstance(answer, list):
            return self.venue.tables.pack(request, answer)
        if isinstance(answer, tuple):
            return struct.pack("<i", answer[0]) + self.venue.tables.pack(request, answer[1])[4:]
        return struct.pack("<i", answer or 0)


class Web(Server):
    """The venue's web server (80) and the transfer server (8008), which also relays requests to cloud services."""

    async def serve(self, reader, writer, peer, port):
        head = (await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
        method, target, *_ = head.split(" ")
        length = re.search(r"content-length:\s*(\d+)", head, re.I)
        body = await reader.readexactly(int(length[1])) if length else b""
        path, _, query = urllib.parse.unquote_plus(target).partition("?")
        path = re.sub(r"^https?://[^/]*", "", path)
        text = body.decode("utf-8", "replace")
        self.venue.heard("web" if port == 80 else "transfer", peer, f"{method} {path} {query} {text}".strip())
        answer = self.answer(path, query, text)
        if answer is None:
            self.venue.heard("unknown", peer, f"no page at {port}: {path} {text}")
            writer.write(b"HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n")
        else:
            writer.write(b"HTTP/1.1 200 OK\r\nContent-Length: %d\r\nConnection: close\r\n\r\n" % len(answer) + answer)
        await writer.drain()

    def answer(self, path, query, body):
        name = path.strip("/")
        asked = dict(urllib.parse.parse_qsl(query, keep_blank_values=True))
        if name.lower() == "stb/tranproxy":  # the envelope names the cloud service's own page
            try:
                address = urllib.parse.urlsplit(json.loads(body).get("url", ""))
            except (ValueError, AttributeError):
                return None
            name = "cloud" + address.path
            asked = dict(urllib.parse.parse_qsl(address.query, keep_blank_values=True))
        page = self.venue.tables.pages.get(name.lower())
        asked = {key.lower(): value for key, value in asked.items()}
        asked["body"] = body
        if name.lower() in self.venue.functions:
            return self.venue.functions[name.lower()][2](self.venue, asked)
        if page and page.json is not None:
            return fill(page.json, asked).encode()
        return self.venue.file(fill(page.file, asked) if page and page.file else "web/" + name)


class Videos(Server):
    """The video server: a text request, then the media in packets that name the play mode and the position."""
    ports = (98,)
    PIECE = 16384
    UNIT = 1024

    async def serve(self, reader, writer, peer, port):
        text = (await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
        self.venue.heard("video", peer, text)
        path = urllib.parse.unquote_to_bytes(text.split(" ")[1])
        media, headers = self.open(path)
        if not media:
            self.venue.heard("unknown", peer, "no video: " + from_gbk(path))
            writer.write(b"VSP/1.0 404 Not Found\r\n\r\n")
            return
        headers["Content-Length"] = media.stat().st_size
        writer.write(b"VSP/1.0 200 OK\r\n" +
                     "".join(f"{name}:{value}\r\n" for name, value in headers.items()).encode() + b"\r\n")
        offset = re.search(r"^offset:\s*(-?\d+)", text, re.M | re.I)
        play = {"speed": 1, "pack": 0, "offset": max(0, int(offset[1])) if offset else 0}
        orders = asyncio.create_task(self.orders(reader, play, peer))
        try:
            await self.send(writer, media, play)
            await asyncio.wait([orders], timeout=60)
        finally:
            orders.cancel()

    def open(self, path):
        """"/|||ID||||SERIAL" is a song; "/:/folder/name" and "/C:\\folder\\name" are files."""
        headers = {"videoformat": "MPEG2", "audioformat": "MPEG", "EnablePlayModeChange": 1, "volume": 8}
        song = re.match(rb"/\|\|\|(-?\d+)", path)
        if not song:
            name = re.split(r"[\\/]", from_gbk(path))[-1]
            return find(self.venue.content, ["video", name]), {**headers, "FileName": name}
        songs = self.venue.tables.lists["songs"]
        number = song[1].decode()
        row = next((row for row in songs if row["id"] == number or
                    (number == "0" and row["advertisement"] == "1")), None)
        if not row:
            return None, {}
        name = clip(row)
        kind = "ad" if row["advertisement"] == "1" else "song"
        return find(self.venue.content, ["video", name]), {
            **headers, "FileName": name, "videotype": kind, "videoid": row["id"],
            "originaltrack": 1, "accompanytrack": 2}

    async def orders(self, reader, play, peer):
        while True:
            text = (await reader.readuntil(b"\r\n\r\n")).decode("ascii", "replace")
            self.venue.heard("video", peer, text)
            speed = re.search(r"speed:\s*(-?\d+)", text)
            if speed and int(speed[1]):
                play["speed"] = int(speed[1])
                play["pack"] = next_pack(play["speed"], play["pack"])

    async def send(self, writer, media, play):
        with media.open("rb") as file:
            position = play["offset"] * self.UNIT
            while True:
                file.seek(position)
                data = file.read(self.PIECE)
                if not data:
                    break
                writer.write(struct.pack("<BBHII", 12, play["pack"], 0, len(data), position // self.UNIT) + data)
                await writer.drain()
                step = play["speed"]
                if step < 0 and position == 0:
                    break
                position = max(0, position + step * self.PIECE)
        writer.write_eof()


def next_pack(speed, pack):
    """The mark of a play mode, worked out alike by both ends."""
    return (~pack & 0x80) | (0x40 if speed < 0 else 0) | (0x20 if speed > 1 else 0) | (abs(speed) - 1) << 1


class Stage:
    """What the hall's camera sees: a transport stream at a constant rate, over and over."""
    RATE = 400_000  # as venue/content/clips.py makes it
    PIECE = 7 * 188

    def __init__(self, venue):
        self.clip = (venue.content / "relay" / "stage.ts").read_bytes()

    async def pieces(self):
        loop = asyncio.get_running_loop()
        begin, sent = loop.time(), 0
        while True:
            for at in range(0, len(self.clip), self.PIECE):
                yield self.clip[at:at + self.PIECE], loop.time() - begin
                sent += self.PIECE
                if (wait := begin + sent / self.RATE - loop.time()) > 0:
                    await asyncio.sleep(wait)


class Hall:
    """Sends the stage to every room by multicast. A script starts it."""
    GROUP = ("234.6.7.8", 1001)

    def __init__(self, venue):
        self.venue = venue
        self.task = None

    async def start(self):
        self.task = self.task or asyncio.create_task(self.send())

    async def stop(self):
        if self.task:
            self.task.cancel()
            self.task = None

    async def send(self):
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            line.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(self.venue.address))
            async for piece, _ in Stage(self.venue).pieces():
                line.sendto(piece, self.GROUP)


class Relay(Server):
    """The stage as an RTSP address, on the connection that asks for it."""
    ports = (554,)
    ANSWERS = {"OPTIONS": "Public: DESCRIBE, SETUP, PLAY, TEARDOWN\r\n", "PLAY": "Session: 1\r\n",
               "SETUP": "Session: 1\r\nTransport: RTP/AVP/TCP;unicast;interleaved=0-1\r\n"}
    CONTENT = "v=0\r\no=- 0 0 IN IP4 0.0.0.0\r\ns=stage\r\nt=0 0\r\nm=video 0 RTP/AVP 33\r\na=control:stream\r\n"

    async def serve(self, reader, writer, peer, port):
        sending = None
        try:
            while True:
                first = await reader.readexactly(1)
                if first == b"$":  # the player's report on what it gets
                    await reader.readexactly(struct.unpack(">BH", await reader.readexactly(3))[1])
                    continue
                text = (first + await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
                self.venue.heard("relay", peer, text)
                method, number = text.split(" ")[0], re.search(r"^CSeq:\s*(\d+)", text, re.M | re.I)
                answer = f"RTSP/1.0 200 OK\r\nCSeq: {number[1]}\r\n" + self.ANSWERS.get(method, "")
                if method == "DESCRIBE":
                    answer += f"Content-Type: application/sdp\r\nContent-Length: {len(self.CONTENT)}\r\n\r\n{self.CONTENT}"
                writer.write((answer if method == "DESCRIBE" else answer + "\r\n").encode())
                if method == "PLAY":
                    sending = sending or asyncio.create_task(self.send(writer))
        finally:
            if sending:
                sending.cancel()

    async def send(self, writer):
        number = 0
        async for piece, time in Stage(self.venue).pieces():
            packet = struct.pack(">BBHII", 0x80, 33, number & 0xffff, int(time * 90000) & 0xffffffff, 1) + piece
            writer.write(struct.pack(">cBH", b"$", 0, len(packet)) + packet)
            await writer.drain()
            number += 1


class Recorder(Server):
    """Stores what rooms sing and plays it back. A recording that breaks off is forgotten.

    A name begins with four digits of the clock, which no script knows: 0000 takes the song's last recording.
    """
    ports = (34003,)
    RECORD = re.compile(r"RECORD NAME:(.+) STB_IP:(\S+) RATE:(\d+) BITS:16 CHANNELS:2$")
    PLAY = re.compile(r"PLAY NAME:(.+) STB_IP:(\S+)$")

    def __init__(self, venue):
        super().__init__(venue)
        self.recordings = {}

    async def serve(self, reader, writer, peer, port):
        text = from_gbk((await reader.readuntil(b"\r\n\r\n")).strip())
        self.venue.heard("recorder", peer, text)
        if record := self.RECORD.match(text):
            sound = await self.receive(reader)
            self.recordings[record[1]] = self.recordings["0000" + record[1][4:]] = wav(sound, int(record[3]))
            seconds = len(sound) / 4 / int(record[3])
            self.venue.heard("recorder", peer, f"recorded {record[1]}: {seconds:.0f} s")
            writer.write(struct.pack("<I", 0))
        elif play := self.PLAY.match(text):
            file = self.recordings.get(play[1], b"")
            writer.write(struct.pack("<I", len(file)) + file)
            await writer.drain()
        else:
            self.venue.heard("unknown", peer, "the recorder has no such order: " + text)

    async def receive(self, reader):
        sound = bytearray()
        while size := struct.unpack("<I", await reader.readexactly(4))[0]:
            sound += await reader.readexactly(size)
        return bytes(sound)


def wav(sound, rate):
    file = io.BytesIO()
    with wave.open(file, "wb") as output:
        output.setparams((2, 2, rate, 0, "NONE", ""))
        output.writeframes(sound)
    return file.getvalue()


class Volumes(Datagrams):
    """A song's stored volume."""
    port = 18765

    def received(self, data, peer):
        text = from_gbk(data.rstrip(b"\0"))
        self.venue.heard("volume", peer[0], text)
        if text.startswith("UTGET: "):
            self.transport.sendto(struct.pack("<i", 0), peer)


class Partner(Datagrams):
    """The partner's karaoke player in the room: it does what it is told, and a script lets its song end."""
    port = 902
    box = None

    def received(self, data, peer):
        self.box = peer
        text = data.decode("ascii", "replace")
        self.venue.heard("partner", peer[0], "partner: " + text)
        if text.startswith("PlaySongNo"):
            self.report("SongStart")
        elif text == "SongStop":
            self.report("SongStop")

    def report(self, text):
        self.transport.sendto(text.encode(), self.box)


class Management(Server):
    """A partner's venue management: it knows what guests can call for. Some venues use one beside their own server."""
    ports = (8799,)
    services = (("11", "加冰块", "", "0", "免费"), ("12", "纸巾", "", "1", "按包"), ("13", "打扫", "", "0", ""))

    async def serve(self, reader, writer, peer, port):
        length = int(await reader.readexactly(6))
        frame = await reader.readexactly(length - 6)
        operation, *fields = from_gbk(frame[2:-1]).split("\r\n")
        self.venue.heard("management", peer, f"management {operation}: {' '.join(fields)}")
        answer = ["0", ""]
        if operation == "116":
            answer += ["", "", str(len(self.services))]
            for service in self.services:
                answer += [*service, "", "", ""]
        if operation == "117":
            answer[1] = "已通知服务员"
        body = to_gbk("\r\n" + "\r\n".join([operation, *answer]) + "\r\n")
        writer.write(b"%06d" % (len(body) + 7) + body + b"\0")
        await writer.drain()


class Tftp(Datagrams):
    """Stores and gives back touch calibrations."""
    port = 69

    def __init__(self, venue):
        super().__init__(venue)
        self.files = {}

    def received(self, data, peer):
        code = struct.unpack(">H", data[:2])[0]
        name = data[2:].split(b"\0")[0].decode("latin-1")
        self.venue.heard("tftp", peer[0], ("get " if code == 1 else "put ") + name)
        asyncio.create_task(self.give(name, peer) if code == 1 else self.take(name, peer))

    async def give(self, name, peer):
        content = self.files.get(name)
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            line.setblocking(False)
            if content is None:
                line.sendto(struct.pack(">HH", 5, 1) + b"File not found\0", peer)
                return
            loop = asyncio.get_running_loop()
            for block in range(len(content) // 512 + 1):
                piece = content[block * 512:block * 512 + 512]
                line.sendto(struct.pack(">HH", 3, (block + 1) & 0xffff) + piece, peer)
                await asyncio.wait_for(loop.sock_recv(line, 600), 5)

    async def take(self, name, peer):
        content = b""
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            line.setblocking(False)
            loop = asyncio.get_running_loop()
            line.sendto(struct.pack(">HH", 4, 0), peer)
            while True:
                data = await asyncio.wait_for(loop.sock_recv(line, 600), 5)
                content += data[4:]
                line.sendto(struct.pack(">H", 4) + data[2:4], peer)
                if len(data) < 516:
                    break
        self.files[name] = content
