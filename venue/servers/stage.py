"""The hall's stage, by multicast and as an RTSP address; TV channels and matches are such addresses too."""
import asyncio
import re
import socket
import struct

from servers.base import Server


class Stage:
    """What the hall's camera sees: a transport stream at a constant rate, over and over."""
    RATE = 400_000  # as venue/content/clips.py makes it
    PIECE = 7 * 188

    def __init__(self, venue, name="stage"):
        self.clip = venue.file(f"relay/{name}.ts") or venue.file("relay/stage.ts")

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
    from_the_start = False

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
                    sending = sending or asyncio.create_task(self.send(writer, text.split(" ")[1].strip("/").split("/")[-1]))
        finally:
            if sending:
                sending.cancel()
                self.venue.heard("relay", peer, "the viewer has gone")

    async def send(self, writer, name):
        number = 0
        async for piece, time in Stage(self.venue, name).pieces():
            packet = struct.pack(">BBHII", 0x80, 33, number & 0xffff, int(time * 90000) & 0xffffffff, 1) + piece
            writer.write(struct.pack(">cBH", b"$", 0, len(packet)) + packet)
            await writer.drain()
            number += 1


def servers(venue):
    return {"hall": Hall(venue), "relay": Relay(venue)}
