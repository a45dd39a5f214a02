"""Collects the phrases that guests choose: "PUTDATA", a length and a text; never answers."""
import struct

from servers.base import Server
from tables import from_gbk


class Phrases(Server):
    ports = (20460,)

    async def serve(self, reader, writer, peer, port):
        _, length = struct.unpack("<7sI", await reader.readexactly(11))
        self.venue.heard("phrases", peer, from_gbk(await reader.readexactly(length)))


def servers(venue):
    return {"phrases": Phrases(venue)}
