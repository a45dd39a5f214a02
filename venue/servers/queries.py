"""The venue's databases: one text a connection, answered with a count and records."""
import asyncio
import struct

from servers.base import Server
from tables import fill, from_gbk, read_asked


class Queries(Server):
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


def servers(venue):
    return {"query": Queries(venue, 3233, 3269, 8899, 11000, 11208, 11210, 21454)}
