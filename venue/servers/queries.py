"""The venue's databases: one text a connection, answered with a count and records."""
import asyncio
import struct

from replies import Raw, as_bytes
from servers.base import Group, Server, Unknown, result
from tables import from_gbk, read_asked

PORTS = {"database": (3233,), "business": (8899,), "cloud": (11210,), "community": (11000, 3269), "service": (11208,),
         "downloads": (21454,), "shows": (6100,)}
PACKET = 1400  # bytes that surely travel together


def counted(data):
    return struct.pack("<i", len(data)) + data


class Queries(Server):
    async def serve(self, reader, writer, peer, port):
        data = await asyncio.wait_for(reader.read(65536), 30)
        # Some requests end without an empty line; one that fits into a packet has come whole.
        while len(data) >= PACKET and not data.endswith(b"\r\n\r\n"):
            try:
                more = await asyncio.wait_for(reader.read(65536), 0.05)
            except asyncio.TimeoutError:
                break
            if not more:
                break
            data += more
        if data:
            text = from_gbk(data).rstrip("\r\n\0 ")
            await self.respond(reader, writer, str(port), text, lambda: self.answer(text, data, port, peer))

    def given(self, way, value, text):
        return counted(value.encode()) if way == "text" else struct.pack("<i", int(value, 0))

    async def answer(self, text, data, port, peer):
        name, asked = read_asked(text)
        asked.update({"": text.partition(" ")[2], "@bytes": data, "@box": peer, "@port": port})
        tables = self.venue.tables
        request = tables.request(name, port)
        functions = self.venue.functions.get(name.lower(), {})
        function = functions.get(port) or (functions.get(None) if request or port == 3233 else None)
        if function and not (request and request.overrules):
            return self.pack(request or tables.requests.get(name.lower()), await result(function(self.venue, asked)))
        if not request:
            known = " (it is known at another port)" if functions or name.lower() in tables.requests else ""
            raise Unknown(f"unknown request at {port}{known}: {text}")
        if request.file:
            content = self.venue.served(tables.fill(request.file, asked), text) or b""
            return struct.pack("<i", len(content)), content
        if request.json is not None:
            return counted(tables.fill(request.json, asked).encode())
        if request.count is not None:
            return struct.pack("<i", int(tables.fill(request.count, asked)))
        return tables.pack(request, tables.select(request, asked))

    def pack(self, request, answer):
        if isinstance(answer, Raw):
            return answer
        if isinstance(answer, (bytes, str, dict)):
            return counted(as_bytes(answer))
        if isinstance(answer, list):
            return self.venue.tables.pack(request, answer)
        if isinstance(answer, tuple):
            return struct.pack("<i", answer[0]) + self.venue.tables.pack(request, answer[1])[4:]
        return struct.pack("<i", answer or 0)


def servers(venue):
    each = {name: Queries(venue, *ports) for name, ports in PORTS.items()}
    return {**each, "query": Group(*each.values())}
