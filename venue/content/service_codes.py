"""QR codes that the services hand out as pictures."""
import qrcode
from PIL import Image

from drawing import missing

APPLICATIONS = "mobile wechat alipay songbook remote chorus studio album practice".split()
CODES = {f"modules/software/{name}_code.png": (f"http://apps.test/{name}", 150) for name in APPLICATIONS} | {
    "offers/book.png": ("http://hotels.test/book", 132),
    "offers/buy.png": ("http://shows.test/buy", 150),
    "offers/ride.png": ("http://rides.test/1", 100),
}


def make(folder):
    for name, (text, side) in CODES.items():
        if missing(path := folder / "web" / name, __file__):
            qrcode.make(text, border=2).convert("RGB").resize((side, side), Image.NEAREST).save(path)
