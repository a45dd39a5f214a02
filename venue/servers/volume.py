"""A song's stored volume."""
import struct

from servers.base import Datagrams
from tables import from_gbk


class Volumes(Datagrams):
    port = 18765

    def received(self, data, peer):
        text = from_gbk(data.rstrip(b"\0"))
        self.venue.heard("volume", peer[0], text)
        if text.startswith("UTGET: "):
            self.transport.sendto(struct.pack("<i", 0), peer)


def servers(venue):
    return {"volume": Volumes(venue)}
