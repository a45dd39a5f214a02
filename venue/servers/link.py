"""The main server's end of the long-lived connection with each main box."""
import re
import urllib.parse

from replies.waiting_songs import WAITING
from servers.base import Server
from tables import from_gbk, to_gbk

ROOM_AFTER = {"OpenRoom": "open", "ClearRoomInfo": "closed"}
PARTY_GOES = "CLEANROOM", "ClearRoomInfo"
SONGS_GO = *PARTY_GOES, "DeleteSongList", "qingke"


class Link(Server):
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
        if name in ROOM_AFTER:
            self.venue.state["room"] = ROOM_AFTER[name]
        if name in PARTY_GOES:  # the cloud lets the room's users go
            self.venue.tables.lists["bound_users"].clear()
        if name in SONGS_GO:
            WAITING.clear()
        self.number += 1
        lines = [f"{name} * KTV/1.0", f"CSeq:{self.number}"]
        lines += [key + ":" + urllib.parse.quote(to_gbk(value), safe=" :,.=-_") for key, value in headers if value]
        boxes = [writer for address, writer in self.boxes.items() if peer in (None, address)]
        for writer in boxes:
            writer.write("\r\n".join(lines + ["", ""]).encode())
        return len(boxes)


def servers(venue):
    return {"link": Link(venue)}
