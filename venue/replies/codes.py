"""QR codes: of the room, of the phone applications, and of any text."""
import base64
import io
import json
import struct

import qrcode
from PIL import Image

from replies import reply

ROOM_CODE = "R100520"


def picture(text, size):
    code = qrcode.QRCode(border=2)
    code.add_data(text)
    return code.make_image().convert("RGB").resize((size, size), Image.NEAREST)


def bmp(text, size):
    """32-bit pixels, last row first, as the cloud song server draws it."""
    pixels = picture(text, size).transpose(Image.FLIP_TOP_BOTTOM).convert("RGBA").tobytes("raw", "BGRA")
    return struct.pack("<2sIIIIiiHHIIiiII", b"BM", 54 + len(pixels), 0, 54, 40, size, size, 1, 32, 0, len(pixels),
                       0, 0, 0, 0) + pixels


@reply("GetQRCodeImageByString", port=(11210, 8899))
def room(venue, asked):
    return bmp(asked.get("string") or f"http://room.test/{ROOM_CODE}", 150)


@reply("GetAliSongRoomCodeString", port=11210)
def alipay(venue, asked):
    return bmp(f"http://alipay.test/{ROOM_CODE}", 150)


@reply("GetRoomCodeImageString", port=11210)
def wechat(venue, asked):
    return bmp(f"http://wechat.test/{ROOM_CODE}", 120)


@reply("GetAppWatchUrl", port=11210)
def watch(venue, asked):
    return bmp("http://wechat.test/watch", 150)


@reply("stb/genqrcode")
def any_text(venue, asked):
    wanted = json.loads(asked["body"])
    data = io.BytesIO()
    picture(wanted["url"], int(wanted["width"])).save(data, "PNG")
    return (b"<Result><Bitmap type='png'><Data kind='base64'>" + base64.encodebytes(data.getvalue()) +
            b"</Data></Bitmap></Result>")


@reply("GetKTVRelatedActivityQrImg", port=11000)
def activity(venue, asked):
    return bmp(f"http://activity.test/{asked['activityid']}", 186)
