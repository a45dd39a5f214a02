"""The partner's karaoke player in the room: it does what it is told, and a script lets its song end."""
from servers.base import Datagrams


class Partner(Datagrams):
    port = 902
    box = None

    def received(self, data, peer):
        self.box = peer
        text = data.decode("ascii", "replace")
        self.venue.heard("partner", peer[0], "partner: " + text)
        if text.startswith("PlaySongNo"):
            self.report("SongStart")
        elif text == "SongStop":
            self.report("SongStop")

    def report(self, text):
        self.transport.sendto(text.encode(), self.box)


def servers(venue):
    return {"partner": Partner(venue)}
