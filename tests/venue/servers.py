"""The stand-in servers over real sockets, in a world of their own."""
import asyncio
import contextlib
import gc
import json
import pathlib
import socket
import struct
import sys
import tempfile
import unittest

sys.path.insert(0, str(pathlib.Path(__file__).resolve().parents[2] / "venue"))
from servers import Venue  # noqa: E402
from servers.base import Mishap  # noqa: E402
from servers.videos import next_pack  # noqa: E402
from tables import Tables, read_asked  # noqa: E402

HERE = "10.10.1.1"
TABLE = """
list things: id | name | kind
  1 | 茶 | 1
  2 | 一二三四五 | 2
request GetThings 8899  # at this port
record 16               # bytes
  0  u32    id          # its number
  4  text5  name
  12 i32    price = -7
from things where kind ~ Kind and name ^ Begin
more things
  3 | 酒 | 9
state
  bill = 5
absent
  web/optional/*
request GetState
count $bill
request GetState 8899
count 6
request OPENROOM
count 7
page cloud/admin.php?a=Two
json {"two": $bill}
request GetText 11210
json {"ip": "{IP}"}
request GetSized
record 4
  0 u32 id
rows
  9
sized
"""


def write(folder, name, data):
    path = pathlib.Path(folder) / name
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_bytes(data)


class Servers(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        self.folder = tempfile.TemporaryDirectory()
        self.media = bytes(range(256)) * 400  # 100 units of 1,024 bytes
        write(self.folder.name, "tables/test.txt", TABLE.encode())
        write(self.folder.name, "video/any.mpg", self.media)
        write(self.folder.name, "web/a b/图.png", b"picture")
        write(self.folder.name, "disk/kavimor/Data.json", b"{}")
        folder = pathlib.Path(self.folder.name)
        self.venue = Venue(HERE, folder / "nothing made", [folder])
        self.heard = []
        self.venue.listeners.append(lambda server, peer, text: self.heard.append((server, text)))
        self.faults = []
        asyncio.get_running_loop().set_exception_handler(self.note_fault)
        await self.venue.start()

    async def asyncTearDown(self):
        await self.venue.stop()
        self.folder.cleanup()
        gc.collect()  # a task's fault that nobody has asked for is told when the task goes
        self.assertEqual(self.faults, [])

    def note_fault(self, _, fault):
        if type(fault.get("future")) is not asyncio.Future:  # a stream's own may tell of a peer that hung up
            self.faults.append(fault)

    async def ask(self, port, text):
        reader, writer = await asyncio.open_connection(HERE, port)
        writer.write(text if isinstance(text, bytes) else text.encode("gbk"))
        try:
            return await asyncio.wait_for(reader.read(), 5)
        finally:
            writer.close()

    async def test_records_follow_their_layout(self):
        tea = struct.pack("<I5s3xi", 1, "茶".encode("gbk"), -7)
        numbers = struct.pack("<I5s3xi", 2, "一二".encode("gbk"), -7)  # never half a character
        wine = struct.pack("<I5s3xi", 3, "酒".encode("gbk"), -7)
        for asked, records in (("Kind:0 Begin:NULL", [tea, numbers, wine]), ("Kind:2 Begin:NULL", [numbers]),
                               ("Kind:0 Begin:茶", [tea]), ("Kind:3 Begin:NULL", [])):
            answer = await self.ask(8899, f"GetThings {asked} STB_IP:10.10.1.20\r\n\r\n")
            self.assertEqual(answer, struct.pack("<i", len(records)) + b"".join(records), asked)

    async def test_other_forms_of_answers(self):
        for port, text, answer in ((3233, "GetState\r\n\r\n", struct.pack("<i", 5)),
                                   (8899, "GetState\r\n\r\n", struct.pack("<i", 6)),
                                   (3233, "OPENROOM\r\n\r\n", struct.pack("<i", 7)),  # over the demo's reply
                                   (11210, "GetText IP:1.2.3.4", struct.pack("<i", 17) + b'{"ip": "1.2.3.4"}'),
                                   (3233, "GetSized\r\n\r\n", struct.pack("<iii", 1, 4, 9)),
                                   (3233, "GetFileWithPath FilePath:D:\\kavimor\\data.JSON STBIP:1\r\n\r\n",
                                    struct.pack("<i", 2) + b"{}")):
            self.assertEqual(await self.ask(port, text), answer, text)

    async def test_the_unknown_is_reported_by_name(self):
        for port, text in ((3233, "GetNothing A:1\r\n\r\n"), (3233, "GetThings Kind:0\r\n\r\n"),
                           (3233, "GetFileWithPath FilePath:C:/../tables/test.txt\r\n\r\n")):
            self.assertEqual(await self.ask(port, text), b"", text)
            self.assertTrue(any(server == "unknown" and text.split()[0] in line for server, line in self.heard), text)

    async def test_web_pages_and_the_relay_to_cloud_services(self):
        page = await self.ask(80, "GET /a+b/图.png HTTP/1.1\r\nHost: x\r\n\r\n".encode())
        self.assertTrue(page.startswith(b"HTTP/1.1 200 OK") and page.endswith(b"\r\n\r\npicture"), page)
        for path in ("/../tables/test.txt", "/%2e%2e/tables/test.txt", "/none.png"):
            self.assertIn(b" 404 ", await self.ask(80, f"GET {path} HTTP/1.1\r\n\r\n"), path)
        body = json.dumps({"url": "http://cloud/unknown?x=1", "method": "get"})
        await self.ask(8008, f"POST /stb/tranproxy HTTP/1.1\r\nContent-Length: {len(body)}\r\n\r\n{body}")
        self.assertTrue(any(server == "unknown" and "tranproxy" in line for server, line in self.heard))

    async def test_an_absent_file_is_no_complaint(self):
        self.assertIn(b" 404 ", await self.ask(80, "GET /optional/a.png HTTP/1.1\r\n\r\n"))
        self.assertEqual([server for server, _ in self.heard], ["web"])

    async def test_answers_follow_the_state(self):
        self.venue.state["bill"] = "120"
        self.assertEqual(await self.ask(3233, "GetState\r\n\r\n"), struct.pack("<i", 120))
        body = json.dumps({"url": "http://cloud/admin.php?m=1&a=Two"})
        page = await self.ask(8008, f"POST /stb/tranproxy HTTP/1.1\r\nContent-Length: {len(body)}\r\n\r\n{body}")
        self.assertTrue(page.endswith(b'{"two": 120}'), page)
        for command, can_order in (("ClearRoomInfo 10.10.1.20", 0), ("OpenRoom 10.10.1.20", 1)):
            self.venue.servers["link"].command(command)
            self.assertEqual(await self.ask(8899, "RoomCanOrderSongs\r\n\r\n"), struct.pack("<i", can_order))

    async def test_one_server_is_away(self):
        await self.venue.stop(["business"])
        with self.assertRaises(ConnectionRefusedError):
            await self.ask(8899, "GetState\r\n\r\n")
        self.assertEqual(await self.ask(3233, "GetState\r\n\r\n"), struct.pack("<i", 5))
        await self.venue.start(["query"])
        self.assertEqual(await self.ask(8899, "GetState\r\n\r\n"), struct.pack("<i", 6))

    async def test_whoever_starts_a_server_may_give_up(self):
        """Or another one starts it as well. It is there afterwards, each time."""
        names = ["web", "volume"]
        for turns in range(12):
            await self.venue.stop(names)
            starting = asyncio.create_task(self.venue.start(names))
            for _ in range(turns):
                await asyncio.sleep(0)
            if turns % 2:
                starting.cancel()
            await self.venue.start()
            await asyncio.gather(starting, return_exceptions=True)
            self.assertIn(b" 404 ", await self.ask(80, "GET /optional/a.png HTTP/1.1\r\n\r\n"), turns)
            self.assertFalse(self.venue.servers["volume"].transport.is_closing(), turns)

    async def test_mishaps_of_one_request(self):
        one = struct.pack("<i", 1)
        for way, value, answer, carried_out in (
                ("hangup", "", b"", False), ("count", "-3", struct.pack("<i", -3), False), ("nothing", "", None, False),
                ("text", "no", struct.pack("<i", 2) + b"no", False), ("cut", "", one[:2], True), ("cut", "3", one[:3], True),
                ("late", "0.01", one, True), ("slowly", "0.01", one, True), ("lost", "", None, True)):
            self.venue.mishaps.append(Mishap("Media_ID:1001", way, value, once=True))
            before = (await self.ask(3233, "GetStandby_Medias\r\n\r\n"))[0]
            asking = asyncio.create_task(self.ask(3233, "Append_Medias Media_ID:1001\r\n\r\n"))
            await asyncio.wait([asking], timeout=0.5 if answer is None else 5)
            self.assertEqual(asking.result() if asking.done() else None, answer, way)
            asking.cancel()
            self.assertEqual((await self.ask(3233, "GetStandby_Medias\r\n\r\n"))[0], before + carried_out, way)
            self.assertEqual(await self.ask(3233, "Append_Medias Media_ID:1001\r\n\r\n"), one, way)
        self.venue.mishaps.append(Mishap("/a b/", "status", "503", once=False))
        for _ in range(2):
            self.assertIn(b" 503 ", await self.ask(80, "GET /a+b/图.png HTTP/1.1\r\n\r\n".encode()))

    async def read_packets(self, reader, wanted):
        packets = []
        while len(packets) < wanted:
            try:
                head = await asyncio.wait_for(reader.readexactly(12), 5)
            except asyncio.IncompleteReadError:
                break
            size, pack, _, length, position = struct.unpack("<BBHII", head)
            self.assertEqual(size, 12)
            packets.append((pack, position, await reader.readexactly(length)))
        return packets

    async def test_a_song_arrives_whole_and_from_any_place(self):
        for offset in (0, 50):
            reader, writer = await asyncio.open_connection(HERE, 98)
            writer.write(f"SETUP /%7C%7C%7C1020%7C%7C%7C%7C100020 VSP/1.0\r\noffset:{offset}\r\n\r\n".encode())
            head = (await reader.readuntil(b"\r\n\r\n")).decode()
            self.assertIn(f"Content-Length:{len(self.media)}\r\n", head)
            packets = await self.read_packets(reader, 1000)
            self.assertEqual(packets[0][1], offset)
            self.assertEqual(b"".join(packet[2] for packet in packets), self.media[offset * 1024:])
            writer.close()
        self.assertIn(b"404", await self.ask(98, "SETUP /%7C%7C%7C5 VSP/1.0\r\noffset:0\r\n\r\n"))

    async def order_song(self, buffers, offset=0):
        """The box's end of a connection for a song, and the server's."""
        box = socket.socket()
        box.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, buffers)
        box.connect((HERE, 98))
        box.setblocking(False)
        while not self.venue.servers["video"].connections:
            await asyncio.sleep(0.01)
        server = next(iter(self.venue.servers["video"].connections)).transport
        server.get_extra_info("socket").setsockopt(socket.SOL_SOCKET, socket.SO_SNDBUF, buffers)
        box.send(f"SETUP /%7C%7C%7C1020%7C%7C%7C%7C100020 VSP/1.0\r\noffset:{offset}\r\n\r\n".encode())
        return box, server

    async def hang_up(self, box):
        box.close()
        async with asyncio.timeout(20):
            while self.venue.servers["video"].connections:
                await asyncio.sleep(0.01)

    async def test_a_box_hangs_up_during_its_song(self):
        for offset in (0, 100):  # while there is more to send, and at the song's end
            await self.hang_up((await self.order_song(1 << 20, offset))[0])

    async def test_a_box_hangs_up_while_a_songs_last_bytes_wait(self):
        box, server = await self.order_song(4096, 70)
        async with asyncio.timeout(20):
            while not server.get_write_buffer_size():
                await asyncio.sleep(0.001)
        with contextlib.suppress(BlockingIOError):
            while box.recv(1 << 20):
                pass
        server.get_extra_info("socket").setsockopt(socket.SOL_SOCKET, socket.SO_SNDBUF, 1 << 20)
        await self.hang_up(box)

    def test_marks_of_play_modes(self):
        marks, mark = [], 0
        for speed in (2, 1, -1):
            mark = next_pack(speed, mark)
            marks.append(mark)
        self.assertEqual(marks, [0xa2, 0x00, 0xc0])

    async def test_the_link_answers_and_commands(self):
        reader, writer = await asyncio.open_connection(HERE, 99)
        writer.write(b"SETUP * KTV/1.0\r\nCSeq:101\r\n\r\n")
        self.assertEqual(await reader.readuntil(b"\r\n\r\n"), b"KTV/1.0 200 OK\r\nCSeq:101\r\n\r\n")
        self.assertEqual(self.venue.servers["link"].command("CAPTION Text:你 Time:3"), 1)
        self.assertEqual(await reader.readuntil(b"\r\n\r\n"),
                         b"CAPTION * KTV/1.0\r\nCSeq:1\r\nParam:Text:%C4%E3 Time:3\r\n\r\n")
        writer.close()

    async def test_servers_announce_themselves_at_once(self):
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as box:
            box.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
            box.bind(("", 5150))
            box.setblocking(False)
            box.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP,
                           socket.inet_aton("233.0.0.1") + socket.inet_aton("10.10.1.20"))
            kinds = set()
            while len(kinds) < 8:
                data = await asyncio.wait_for(asyncio.get_running_loop().sock_recv(box, 100), 2)
                self.assertEqual((data[8], data[9]), (sum(data[:4]) % 256, sum(data[4:8]) % 256))
                self.assertEqual(data[16:].rstrip(b"\0"), HERE.encode())
                kinds.add(data[0])
            self.assertEqual(kinds, {0, 1, 2, 3, 4, 6, 7, 8})


class Reading(unittest.TestCase):
    def test_faults_are_told_with_their_place(self):
        for table, fault in (("request A\nrecord 4\n  2 u32 id\n", ":3: id ends behind"),
                             ("request A\nrows\n  1\n", ":2:"), ("nonsense 1\n", ":1:"),
                             ("request A\nrequest a\n", ":2: a stands twice"),
                             ("request A\nfrom nowhere\n", "nowhere"), ("more nothing\n  1\n", "no list nothing")):
            with tempfile.TemporaryDirectory() as folder:
                write(folder, "bad.txt", table.encode())
                with self.assertRaisesRegex(SystemExit, fault):
                    Tables([folder])

    def test_values_may_hold_blanks_and_colons(self):
        name, asked = read_asked("Find Name:a b c  Path:D:\\x y\\z.txt Empty: \r\n\r\n")
        self.assertEqual((name, asked), ("Find", {"name": "a b c", "path": "D:\\x y\\z.txt", "empty": ""}))


unittest.main()
