"""The film partner's server: its pages below /app/, and the port from which film_player/player.c takes its films.

The state film_player is what his player does: idle, playing or paused.
"""
import time

from replies import as_bytes
from servers.base import Server, Unknown
from servers.web import Web, page

PORT, PLAYER_PORT = 8090, 5001
REPORTED = {"idle": 0, "playing": 3, "paused": 4}
PLAY, STOP, PAUSE = "6", "7", "8"
STARTS, GOES_ON, STOPS = b"P", b"R", b"S"  # to the library


class Pages(Web):
    def __init__(self, venue, stream):
        super().__init__(venue, PORT)
        self.stream = stream
        self.second, self.since = 0, 0.0
        venue.state.setdefault("film_player", "idle")

    async def answer(self, name, asked, about, text):
        if name == "app/room/getAllRooms.do":
            more = {"data": [{"rid": f"room-{n}", "name": f"包厢{n}", "vodip": f"10.10.1.{n}", "devtype": 1}
                             for n in range(20, 24)]}
        elif name == "app/oper/getplysta.do":
            more = {"ps": REPORTED[self.venue.state["film_player"]], "pd": self.position()}
        elif name == "app/oper/control.do":
            more = self.control(asked)
        elif name in ("app/reg.do", "app/unreg.do", "app/room/bind.do", "app/room/unbind.do", "app/oper/query.do",
                      "app/oper/volume.do", "app/oper/channel.do"):
            more = {}
        else:
            raise Unknown(f"unknown page of the film partner: {text}")
        return page(as_bytes({"code": 1, "msg": "成功", **more}))

    def position(self):
        return self.second + (int(time.monotonic() - self.since) if self.venue.state["film_player"] == "playing" else 0)

    def control(self, asked):
        self.second, self.since = int(asked.get("stime", self.position())), time.monotonic()
        self.venue.state["film_player"] = {PLAY: "playing", STOP: "idle", PAUSE: "paused"}[asked["t"]]
        if asked["t"] != PAUSE:
            self.stream.tell(STOPS if asked["t"] == STOP else STARTS if "stime" in asked else GOES_ON)
        return {}


class Stream(Server):
    """A connection begins with "C" and gets a letter for each command, or with "D" and gets the film."""
    ports = (PLAYER_PORT,)

    def __init__(self, venue):
        super().__init__(venue)
        self.players = set()

    def tell(self, letter):
        for writer in self.players:
            writer.write(letter)

    async def serve(self, reader, writer, peer, port):
        if await reader.readexactly(1) == b"D":
            self.venue.heard("film_stream", peer, "film data")
            writer.write(self.venue.file("films/partner.mpg"))
            return await writer.drain()
        self.players.add(writer)
        try:
            await reader.read()
        finally:
            self.players.discard(writer)


def servers(venue):
    stream = Stream(venue)
    return {"film_partner": Pages(venue, stream), "film_stream": stream}
