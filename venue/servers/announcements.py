"""Each server says by multicast that it is there: at once when a box joins the group, then each second."""
import asyncio
import socket
import struct

GROUP = "233.0.0.1"
KINDS_OF_SERVER = (0, 1, 2, 3, 4, 6, 7, 8)


class Announcements:
    def __init__(self, venue):
        self.venue = venue
        self.tasks = []

    async def start(self):
        if self.tasks:
            return
        self.sender = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
        self.sender.bind((self.venue.address, 0))
        self.sender.setsockopt(socket.IPPROTO_IP, socket.IP_MULTICAST_IF, socket.inet_aton(self.venue.address))
        self.joins = socket.socket(socket.AF_INET, socket.SOCK_RAW, socket.IPPROTO_IGMP)
        self.joins.setsockopt(socket.IPPROTO_IP, socket.IP_ADD_MEMBERSHIP,
                              socket.inet_aton("224.0.0.22") + socket.inet_aton(self.venue.address))
        self.joins.setblocking(False)
        self.tasks = [asyncio.create_task(self.each_second()), asyncio.create_task(self.at_a_join())]

    async def stop(self):
        for task in self.tasks:
            task.cancel()
        await asyncio.gather(*self.tasks, return_exceptions=True)
        if self.tasks:
            self.sender.close()
            self.joins.close()
        self.tasks = []

    async def each_second(self):
        while True:
            self.announce()
            await asyncio.sleep(1)

    async def at_a_join(self):
        while True:
            report = await asyncio.get_running_loop().sock_recv(self.joins, 2048)
            if socket.inet_aton(GROUP) in report:
                await asyncio.sleep(0.02)
                self.announce()

    def announce(self):
        for kind in KINDS_OF_SERVER:
            head = struct.pack("<II", kind, 1 << 24)
            sums = bytes([sum(head[:4]) % 256, sum(head[4:]) % 256])
            datagram = head + sums + bytes(6) + self.venue.address.encode().ljust(16, b"\0")
            try:
                self.sender.sendto(datagram, (GROUP, 5150))
            except OSError:
                pass  # no box is on the network yet


def servers(venue):
    return {"announcements": Announcements(venue)}
