"""The room's effects box on a serial line, and the server that takes the files of its schemes.

"start effects" plugs the box in, "stop effects" pulls it out; the house says into which box.
"""
import asyncio
import fcntl
import os
import pathlib
import struct
import tty

from servers.base import Server
from tables import from_gbk

UNLOCK, NUMBER = 0x40045431, 0x80045430  # TIOCSPTLCK, TIOCGPTN
WHO_IS_THERE, READ, WRITE = b"\xd5\x05", b"*R", b"*W"
IDENTITY = b"\xd5\x05\x02\0\0\0\xdc"
SAVE = b"\x80\0\0"


class EffectsBox:
    from_the_start = False

    def __init__(self, venue):
        self.venue = venue
        self.box = self.line = None
        self.parameters = {}
        self.received = b""

    async def start(self):
        if self.line is not None:
            return
        devices = pathlib.Path(f"/proc/{self.box.process.pid}/root/dev")
        self.line = os.open(devices / "pts/ptmx", os.O_RDWR | os.O_NOCTTY)
        fcntl.ioctl(self.line, UNLOCK, struct.pack("i", 0))
        other_end = f"pts/{struct.unpack('i', fcntl.ioctl(self.line, NUMBER, bytes(4)))[0]}"
        self.held = os.open(devices / other_end, os.O_RDWR | os.O_NOCTTY)  # or the line would hang up
        tty.setraw(self.held)
        self.file = devices / "ttyACM0"
        self.file.symlink_to(other_end)
        asyncio.get_running_loop().add_reader(self.line, self.read)

    async def stop(self):
        if self.line is None:
            return
        self.file.unlink()
        asyncio.get_running_loop().remove_reader(self.line)
        os.close(self.line)
        os.close(self.held)
        self.line, self.received = None, b""

    def read(self):
        self.received += os.read(self.line, 4096)
        while len(self.received) >= (size := {READ: 6, WRITE: 9}.get(self.received[:2], 7)):
            frame, self.received = self.received[:size], self.received[size:]
            os.write(self.line, self.answer(frame))

    def answer(self, frame):
        kind, address = frame[:2], frame[3:6]
        if kind == WHO_IS_THERE:
            return IDENTITY
        if kind == READ:
            return self.parameters.get(address, address)
        if kind == WRITE and address != SAVE:
            self.parameters[address] = frame[6:]
        else:
            self.venue.heard("effects", self.box.address, "effects box " + ("saved" if kind == WRITE else frame.hex(" ")))
        return b""


class SchemeFiles(Server):
    ports = (33370,)

    async def serve(self, reader, writer, peer, port):
        _, name = struct.unpack("<I64s", await reader.readexactly(68))
        length = 0
        while size := struct.unpack("<I", await reader.readexactly(4))[0]:
            length += len(await reader.readexactly(size))
        name = from_gbk(name.partition(b"\0")[0])
        self.venue.heard("schemes", peer, f"scheme file of {length} bytes: {name}")


def servers(venue):
    return {"effects": EffectsBox(venue), "schemes": SchemeFiles(venue)}
