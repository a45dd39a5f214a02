"""What friends see of a room that shares its camera."""
from commands import command, until
from commands.eyes import codes_in
from servers.rtmp import SIZE


@command("streamed")
async def streamed(guest, box, text):
    """streamed TEXT: the stream that the venue receives decodes to a picture with a QR code of that text"""
    from PIL import Image

    async def shows_it():
        picture = guest.venue.servers["rtmp"].picture
        return picture and text in await codes_in(Image.frombytes("L", SIZE, picture))
    await until(shows_it, "such picture in the stream")
