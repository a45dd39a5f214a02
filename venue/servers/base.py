"""What the stand-in servers are made of."""
import asyncio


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
