"""Stores what rooms sing and plays it back. A recording that breaks off is forgotten.

A name begins with four digits of the clock, which no script knows: 0000 takes the song's last recording.
"""
import io
import re
import struct
import wave

from servers.base import Server
from tables import from_gbk


class Recorder(Server):
    ports = (34003,)
    RECORD = re.compile(r"RECORD NAME:(.+) STB_IP:(\S+) RATE:(\d+) BITS:16 CHANNELS:2$")
    PLAY = re.compile(r"PLAY NAME:(.+) STB_IP:(\S+)$")

    def __init__(self, venue):
        super().__init__(venue)
        self.recordings = {}

    async def serve(self, reader, writer, peer, port):
        text = from_gbk((await reader.readuntil(b"\r\n\r\n")).strip())
        self.venue.heard("recorder", peer, text)
        if record := self.RECORD.match(text):
            sound = await self.receive(reader)
            self.recordings[record[1]] = self.recordings["0000" + record[1][4:]] = wav(sound, int(record[3]))
            seconds = len(sound) / 4 / int(record[3])
            self.venue.heard("recorder", peer, f"recorded {record[1]}: {seconds:.0f} s")
            writer.write(struct.pack("<I", 0))
        elif play := self.PLAY.match(text):
            file = self.recordings.get(play[1], b"")
            writer.write(struct.pack("<I", len(file)) + file)
            await writer.drain()
        else:
            self.venue.heard("unknown", peer, "the recorder has no such order: " + text)

    async def receive(self, reader):
        sound = bytearray()
        while size := struct.unpack("<I", await reader.readexactly(4))[0]:
            sound += await reader.readexactly(size)
        return bytes(sound)


def wav(sound, rate):
    file = io.BytesIO()
    with wave.open(file, "wb") as output:
        output.setparams((2, 2, rate, 0, "NONE", ""))
        output.writeframes(sound)
    return file.getvalue()


def servers(venue):
    return {"recorder": Recorder(venue)}
