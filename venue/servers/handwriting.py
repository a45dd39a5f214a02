"""The recogniser of written characters."""
from servers.base import Server


class Handwriting(Server):
    ports = (392,)

    async def serve(self, reader, writer, peer, port):
        import recogniser  # draws: most scripts do without
        data, about = await recogniser.answer(self.venue.tables, reader)
        self.venue.heard("handwriting", peer, f"wrote {about}")
        writer.write(data)
        await writer.drain()


def servers(venue):
    return {"handwriting": Handwriting(venue)}
