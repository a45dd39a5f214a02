"""A song's lyrics, and its singer with photo and songs."""
import io

from replies import reply
from tables import to_gbk

LYRICS = """灯还亮着
窗外下起了小雨
你说的那句话
我一直没有忘记

走过长长的街
影子跟着我们走
风把歌吹得很远
远到听不见尽头

再唱一遍吧
趁着夜还没有完
把所有的晚安
留给明天再说完

雨停了以后
天空慢慢地变蓝
你还在我身边
我就什么都不管

再唱一遍吧
趁着夜还没有完
把所有的晚安
留给明天再说完"""


@reply("LOOKUPLYRICBYMEDIAID")
def lyrics(venue, asked):
    return [{"text": LYRICS.replace("\n", "\r\n")}] if asked["mediaid"] != "1004" else 0


# What Korean songs are called in Chinese: this list holds GBK, which has no Hangul.
KOREAN = {"2339": "海之歌", "2340": "小雨伞", "2341": "冬天的信", "2342": "星光车站", "2343": "春日列车", "2344": "青青山坡",
          "2345": "慢悠悠的午后", "2346": "月亮与灯塔", "2347": "雨中的小巷", "2348": "老照片"}


@reply("GetActors_star")
def singer(venue, asked):
    found = next((row for row in venue.tables.lists["actors"] if row["id"] == asked["actor_id"]), None)
    if not found:
        return 0
    songs = [row for row in venue.tables.lists["songs"] if row["actor"] == found["id"]][:180]
    names = b"".join(to_gbk(KOREAN.get(row["id"], row["name"]))[:22].ljust(23, b"\0") for row in songs)
    return [{"id": found["id"], "type": found["type"], "name": found["name"], "songs": len(songs), "names": names}]


@reply("Get_H_Actor_Photo3D")
def photo(venue, asked):
    """Four bytes, then a BMP whose rows come top first."""
    from PIL import Image, ImageDraw
    picture = Image.new("RGBA", (150, 150), (70, 80, 130, 255))
    pen = ImageDraw.Draw(picture)
    pen.ellipse((45, 25, 105, 85), fill=(240, 220, 200, 255))
    pen.ellipse((20, 95, 130, 210), fill=(200, 120, 90, 255))
    out = io.BytesIO()
    picture.transpose(Image.FLIP_TOP_BOTTOM).save(out, "BMP")
    return b"\0\0\0\0" + out.getvalue()
