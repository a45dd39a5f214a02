"""The video server: a text request, then the media in packets that name the play mode and the position."""
import asyncio
import contextlib
import re
import struct
import urllib.parse

from servers.base import Server
from tables import clip, from_gbk


class Videos(Server):
    ports = (98,)
    PIECE = 16384
    UNIT = 1024

    async def serve(self, reader, writer, peer, port):
        text = (await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
        self.venue.heard("video", peer, text)
        path = urllib.parse.unquote_to_bytes(text.split(" ")[1])
        media, headers = self.open(path)
        if not media:
            if not self.venue.is_absent("video/" + headers.get("FileName", "")):
                self.venue.heard("unknown", peer, "no video: " + from_gbk(path))
            writer.write(b"VSP/1.0 404 Not Found\r\n\r\n")
            return
        headers["Content-Length"] = media.stat().st_size
        writer.write(b"VSP/1.0 200 OK\r\n" +
                     "".join(f"{name}:{value}\r\n" for name, value in headers.items()).encode() + b"\r\n")
        mishap = self.venue.mishap(text)
        if mishap and mishap.way == "late":  # its disk is busy
            await asyncio.sleep(float(mishap.value))
        offset = re.search(r"^offset:\s*(-?\d+)", text, re.M | re.I)
        play = {"speed": 1, "pack": 0, "offset": max(0, int(offset[1])) if offset else 0}
        orders = asyncio.create_task(self.orders(reader, play, peer))
        try:
            await self.send(writer, media, play)
            await asyncio.wait([orders], timeout=60)
        finally:
            orders.cancel()

    def open(self, path):
        """"/|||ID||||SERIAL" is a song; "/:/folder/name" and "/C:\\folder\\name" are files."""
        headers = {"videoformat": "SVCD", "audioformat": "MPEG", "EnablePlayModeChange": 1, "volume": 8}
        song = re.match(rb"/\|\|\|(-?\d+)", path)
        if not song:
            name = re.split(r"[\\/]", from_gbk(path))[-1]
            return self.venue.path("video/" + name), {**headers, "FileName": name}
        songs = self.venue.tables.lists["songs"]
        number = song[1].decode()
        row = next((row for row in songs if row["id"] == number or
                    (number == "0" and row["advertisement"] == "1")), None)
        row = row or next((film for film in self.venue.tables.lists["hall_films"] if film["id"] == number), None)
        if not row:
            return None, {}
        name = row.get("file") or clip(row)
        kind = "ad" if row.get("advertisement") == "1" else "song"
        return self.venue.path("video/" + name), {
            **headers, "FileName": name, "videotype": kind, "videoid": row["id"],
            "originaltrack": 1, "accompanytrack": 2}

    async def orders(self, reader, play, peer):
        while True:
            text = (await reader.readuntil(b"\r\n\r\n")).decode("ascii", "replace")
            self.venue.heard("video", peer, text)
            speed = re.search(r"speed:\s*(-?\d+)", text)
            if speed and int(speed[1]):
                play["speed"] = int(speed[1])
                play["pack"] = next_pack(play["speed"], play["pack"])

    async def send(self, writer, media, play):
        with media.open("rb") as file:
            position = play["offset"] * self.UNIT
            while True:
                file.seek(position)
                data = file.read(self.PIECE)
                if not data:
                    break
                writer.write(struct.pack("<BBHII", 12, play["pack"], 0, len(data), position // self.UNIT) + data)
                await writer.drain()
                step = play["speed"]
                if step < 0 and position == 0:
                    break
                position = max(0, position + step * self.PIECE)
        writer.transport.set_write_buffer_limits(0)
        await writer.drain()  # all of it: an end that must wait is written where nobody catches its fault
        with contextlib.suppress(OSError):  # the box has hung up
            writer.write_eof()


def next_pack(speed, pack):
    """The mark of a play mode, worked out alike by both ends."""
    return (~pack & 0x80) | (0x40 if speed < 0 else 0) | (0x20 if speed > 1 else 0) | (abs(speed) - 1) << 1


def servers(venue):
    return {"video": Videos(venue, host=venue.address), "video2": Videos(venue, host="10.10.1.2")}
