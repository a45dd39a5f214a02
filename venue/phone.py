"""The guest's phone."""
import asyncio
import socket
import struct

from tables import from_gbk, to_gbk


class Phone(asyncio.DatagramProtocol):
    """A phone in the room: it registers with the main box, sends commands and keeps the notices it gets."""
    address = "10.10.1.50"

    def __init__(self, boxes):
        self.boxes = boxes
        self.keep = None

    def connection_made(self, transport):
        self.transport = transport

    def datagram_received(self, data, peer):
        self.keep("notice", peer[0], from_gbk(data.rstrip(b"\0")))

    async def start(self):
        await asyncio.get_running_loop().create_datagram_endpoint(lambda: self, (self.address, 2008))
        await asyncio.start_server(self.receive, self.address, 4321)
        self.stay_registered()

    async def receive(self, reader, writer):
        length = struct.unpack("<I", await reader.readexactly(4))[0]
        self.keep("notice", writer.get_extra_info("peername")[0], from_gbk(await reader.readexactly(length)))
        writer.close()

    def device(self):
        own = socket.inet_aton(self.address)
        return f"DeviceIP:{struct.unpack('<i', own)[0]} CheckSum:{sum(own)}"

    def register(self, box):
        self.send(box, "41:" + self.device())

    def stay_registered(self):
        async def register_again():
            while True:
                for box in self.boxes:
                    self.register(box)
                await asyncio.sleep(5)
        self.registering = asyncio.create_task(register_again())

    def sign_off(self, box):
        self.registering.cancel()
        self.send(box, "42:" + self.device())

    def send(self, box, text):
        self.transport.sendto(to_gbk(numbered(text, 2)) + b"\0", (box, 2008))

    async def send_tcp(self, box, text):
        data = to_gbk(numbered(text, 4))
        _, writer = await asyncio.open_connection(box, 4321, local_addr=(self.address, 0))
        writer.write(struct.pack("<I", len(data)) + data)
        await writer.drain()
        writer.close()


def numbered(text, width):
    """A room command's number stands right-aligned in a fixed width."""
    number, colon, rest = text.partition(":")
    return number.strip().rjust(width) + colon + rest if number.strip().isdigit() else text
