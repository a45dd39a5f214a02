"""What the stand-in servers are made of."""
import asyncio
import collections
import inspect
import random

from servers.garbling import garble

# What a script has a server do with the requests that hold a text; README.md tells the ways.
Mishap = collections.namedtuple("Mishap", "text way value once")
WAYS = ("nothing", "hangup", "lost", "cut", "garbled", "late", "slowly", "count", "status", "text")

PIECE = 1 << 18


class Unknown(Exception):
    """A server is asked something that it does not know."""


class Server:
    """TCP servers on some ports; a subclass says in serve() how a connection is served."""
    ports = ()
    refusal = b""  # the answer to what it does not know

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

    async def respond(self, reader, writer, name, text, answer):
        """Tells that `text` was heard by `name` and sends the bytes of answer(), or what a script wants in their place."""
        peer = writer.get_extra_info("peername")[0]
        _, way, value, _ = self.venue.mishap(text) or Mishap(text, "", "", False)
        self.venue.heard(name, peer, text)
        if way == "late":
            await asyncio.sleep(float(value))
        try:
            if way in ("count", "status", "text"):
                data = self.given(way, value, text)
            else:
                data = b"" if way in ("nothing", "hangup") else await result(answer())
                if way and isinstance(data, tuple):
                    data = b"".join(data)
        except Unknown as unknown:
            self.venue.heard("unknown", peer, str(unknown))
            data = self.refusal
        except Exception as fault:  # a table's or a reply's; the others go on
            self.venue.heard("unknown", peer, f"no answer to {text}: {fault!r}")
            data = self.refusal
        if way in ("nothing", "lost"):
            await reader.read()  # until the box gives up
            return
        if way == "garbled" and data:
            data = self.garbled(data, random.Random(f"{value} {text}"))
        if way == "cut":
            data = data[:int(value or self.half(data))]
        if way == "slowly":
            return await trickle(writer, data, self.half(data), float(value or 1))
        await send(writer, *(data if isinstance(data, tuple) else (data,)))

    def given(self, way, value, text):
        """The answer with a count, status or text that a script has given."""
        raise Unknown(f"{type(self).__name__} cannot answer with a {way}: {text}")

    def half(self, data):
        """Where an answer is cut."""
        return len(data) // 2

    def garbled(self, data, dice):
        """The answer with nonsense in it, in a frame that is still sound."""
        return data[:4] + garble(data[4:], dice) if len(data) > 4 else garble(data, dice)


async def send(writer, *parts):
    """In pieces: the stream copies again and again what does not leave at once."""
    for part in parts:
        for at in range(0, len(part), PIECE):
            writer.write(memoryview(part)[at:at + PIECE])
            await writer.drain()


async def trickle(writer, data, first, seconds):
    """The first bytes, then another one now and then."""
    await send(writer, data[:first])
    for at in range(first, len(data)):
        await asyncio.sleep(seconds)
        await send(writer, data[at:at + 1])


async def result(value):
    return await value if inspect.isawaitable(value) else value


class Group:
    """Several servers under one name."""

    def __init__(self, *members):
        self.members = members

    async def start(self):
        for member in self.members:
            await member.start()

    async def stop(self):
        for member in self.members:
            await member.stop()

    def set_delay(self, seconds):
        for member in self.members:
            member.delay = seconds

    delay = property(fset=set_delay)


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
            await asyncio.sleep(0)  # only then is the port free

    def connection_made(self, transport):
        self.transport = transport

    def datagram_received(self, data, peer):
        self.received(data, peer)
