"""Stores and gives back touch calibrations, and hands out the files below tftp/."""
import asyncio
import socket
import struct

from servers.base import Datagrams


class Tftp(Datagrams):
    port = 69

    def __init__(self, venue):
        super().__init__(venue)
        self.files = {}

    def received(self, data, peer):
        code = struct.unpack(">H", data[:2])[0]
        name = data[2:].split(b"\0")[0].decode("latin-1")
        self.venue.heard("tftp", peer[0], ("get " if code == 1 else "put ") + name)
        asyncio.create_task(self.give(name, peer) if code == 1 else self.take(name, peer))

    async def give(self, name, peer):
        content = self.files[name] if name in self.files else self.venue.file("tftp/" + name)
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            line.setblocking(False)
            if content is None:
                line.sendto(struct.pack(">HH", 5, 1) + b"File not found\0", peer)
                return
            loop = asyncio.get_running_loop()
            for block in range(len(content) // 512 + 1):
                piece = content[block * 512:block * 512 + 512]
                line.sendto(struct.pack(">HH", 3, (block + 1) & 0xffff) + piece, peer)
                await asyncio.wait_for(loop.sock_recv(line, 600), 5)

    async def take(self, name, peer):
        content = b""
        with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
            line.setblocking(False)
            loop = asyncio.get_running_loop()
            line.sendto(struct.pack(">HH", 4, 0), peer)
            while True:
                data = await asyncio.wait_for(loop.sock_recv(line, 600), 5)
                content += data[4:]
                line.sendto(struct.pack(">H", 4) + data[2:4], peer)
                if len(data) < 516:
                    break
        self.files[name] = content


def servers(venue):
    return {"tftp": Tftp(venue)}
