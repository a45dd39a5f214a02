"""Stores what rooms sing and plays it back. A recording that breaks off is forgotten. Those that the demo's list has
from the start are a tone.

A name begins with four digits of the clock, which no script knows: 0000 takes the song's last recording.
"""
import io
import math
import re
import struct
import wave

from replies.recordings import recordings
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
            await self.respond(reader, writer, "recorder", f"recorded {record[1]}: {seconds:.0f} s", lambda: struct.pack("<I", 0))
        elif play := self.PLAY.match(text):
            file = self.recordings.get(play[1]) or self.of_the_demo(play[1])
            writer.write(struct.pack("<I", len(file)) + file)
            await writer.drain()
        else:
            self.venue.heard("unknown", peer, "the recorder has no such order: " + text)

    def of_the_demo(self, name):
        rate, hertz, seconds = 8000, 330, 300
        if not any(recording["name"] == name for recording in recordings(self.venue)):
            return b""
        second = b"".join(struct.pack("<hh", *2 * [int(9000 * math.sin(2 * math.pi * hertz * n / rate))]) for n in range(rate))
        return wav(second * seconds, rate)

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
