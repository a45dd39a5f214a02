"""The cloud's receiver of a room's live stream. FFmpeg speaks RTMP and decodes; this server stands before it."""
import asyncio
import contextlib
import itertools

from servers.base import Server

SIZE = (800, 480)


class Rtmp(Server):
    """While the state `stream` is `stalls`, it takes no more bytes."""
    ports = (1935,)

    def __init__(self, venue):
        super().__init__(venue)
        self.picture = None  # the last one of the stream that comes now: a byte for each pixel
        self.inner_ports = itertools.count(19350)

    async def serve(self, reader, writer, peer, port):
        inner = next(self.inner_ports)
        receiver = await asyncio.create_subprocess_exec(
            "ffmpeg", "-v", "quiet", "-probesize", "32", "-analyzeduration", "1", "-threads", "1", "-listen", "1", "-f", "flv",
            "-c:v", "h264", "-i", f"rtmp://127.0.0.1:{inner}/live/room", "-vf", "fps=2", "-pix_fmt", "gray", "-f", "rawvideo", "-",
            stdin=asyncio.subprocess.DEVNULL, stdout=asyncio.subprocess.PIPE)
        tasks = [asyncio.create_task(self.watch(receiver.stdout, peer))]
        try:
            answers, orders = await connection_to(inner, receiver)
            tasks += [asyncio.create_task(self.carry(reader, orders)), asyncio.create_task(self.carry(answers, writer))]
            await asyncio.wait(tasks, return_when=asyncio.FIRST_COMPLETED)
            orders.close()
        finally:
            for task in tasks:
                task.cancel()
            with contextlib.suppress(ProcessLookupError):
                receiver.kill()
            self.picture = None
            self.venue.heard("rtmp", peer, "the stream ends")

    async def carry(self, source, sink):
        with contextlib.suppress(ConnectionError):
            while data := await source.read(65536):
                while self.venue.state.get("stream") == "stalls":
                    await asyncio.sleep(0.1)
                sink.write(data)
                await sink.drain()

    async def watch(self, pictures, peer):
        with contextlib.suppress(asyncio.IncompleteReadError):
            for number in itertools.count():
                self.picture = await pictures.readexactly(SIZE[0] * SIZE[1])
                if number == 0:
                    self.venue.heard("rtmp", peer, "the stream begins")


async def connection_to(port, receiver):
    while True:
        try:
            return await asyncio.open_connection("127.0.0.1", port)
        except ConnectionRefusedError:
            if receiver.returncode is not None:
                raise
            await asyncio.sleep(0.05)


def servers(venue):
    return {"rtmp": Rtmp(venue)}
