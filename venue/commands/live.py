"""What the room and its friends see of its camera."""
from commands import command, until
from commands.eyes import SCREEN, codes_in, pixels
from servers.rtmp import SIZE

COLOURS = {"camera": (0x8a, 0x5a, 0x14), "hdmi": (0x14, 0x8a, 0x7a)}  # of the clips' walls
SMALL_WINDOW, BESIDE_IT = (slice(125, 377), slice(130, 462)), (slice(0, 720), slice(480, 1280))
PLACES = {"alone": (True, True), "small": (True, False), "large": (False, True), "nowhere": (False, False)}


@command("filmed")
async def filmed(guest, box, rest):
    """filmed camera|hdmi alone|small|large|nowhere: where the TV shows that input; large: around the song's small window"""
    import numpy
    name, place = rest.split()

    async def stands_there():
        picture = numpy.frombuffer(await pixels(box, "tv"), numpy.uint8).reshape(SCREEN[1], SCREEN[0], 4)
        wall = (abs(picture[:, :, 2::-1].astype(numpy.int16) - COLOURS[name]) < 12).all(axis=2)
        shares = wall[SMALL_WINDOW].mean(), wall[BESIDE_IT].mean()  # badges and lyrics cover a part
        return all(share > 0.15 if is_there else share < 0.05 for share, is_there in zip(shares, PLACES[place]))
    await until(stands_there, "such picture on the TV")


@command("streamed")
async def streamed(guest, box, text):
    """streamed TEXT: the stream that the venue receives decodes to a picture with a QR code of that text"""
    from PIL import Image

    async def shows_it():
        picture = guest.venue.servers["rtmp"].picture
        return picture and text in await codes_in(Image.frombytes("L", SIZE, picture))
    await until(shows_it, "such picture in the stream")
