"""The recording community: its members, what they have sung, their photos, listens and flowers."""
import colorsys
import io

from PIL import Image, ImageDraw

from replies import reply

NAMES = """小雨点 阿城 南风 一只橘猫 老周 夜归人 麦田 海边的石头 青柠 木子李 北斗 豆浆油条 半糖 晚风 糯米 银杏叶 长安 山月 蓝鲸 九月
echo 漫步 胡同口 白桦林 听雨 可乐加冰 追光者 小满 西瓜 远山""".split()


class Community:
    def __init__(self, songs):
        self.members = [{"id": 501 + n, "name": name, "photo": "" if n % 7 == 3 else f"{501 + n}.jpg"}
                        for n, name in enumerate(NAMES)]
        self.works = []
        for n, member in enumerate(self.members):
            for k in range((37, 5, 9, 14, 0)[n % 5]):
                song = songs[(n * 13 + k * 3) % len(songs)]
                self.works.append({"user": member["id"], "name": member["name"], "song": 9001 + len(self.works),
                                   "file": f"501-2000{k:03}_{song['name']}.mp3", "serial": song["serial"],
                                   "kind": song.get("kind"), "language": int(song.get("kind") or 0) >> 4,
                                   "listens": (n * 31 + k * 17) % 400, "flowers": (n * 7 + k * 5) % 60,
                                   "source": k % 2 + 1, "cover": "" if k % 4 == 2 else f"{song['id']}.jpg"})

    def of(self, user):
        return [work for work in self.works if work["user"] == int(user)]

    def work(self, song):
        return next((work for work in self.works if work["song"] == int(song)), None)


def community(venue):
    if not hasattr(venue, "community"):
        venue.community = Community(venue.tables.lists["songs"])
    return venue.community


def named(rows, word):
    return [row for row in rows if not word or word in row["name"]]


@reply("SearchUserCommonInfo", port=11000)
def masters(venue, asked):
    return named(community(venue).members, asked.get("songsearchstring"))


@reply("SearchLocalUserCommonInfo", port=11000)
def masters_here(venue, asked):
    return named(community(venue).members, asked.get("songsearchstring"))[::3]


@reply("SearchUserSongs", port=11000)
def works(venue, asked):
    """The first question learns how many there are; RecordType -1 counts back from RecordStart, 1 being the end."""
    rows = community(venue).of(asked["userid"])
    start, count = int(asked["recordstart"]) - 1, int(asked["recordcount"])
    if asked["recordtype"] == "-1":
        end = start or len(rows)
        return rows[max(0, end - count):end]
    if start == 0:
        return len(rows), rows[:count]
    return rows[start:start + count]


@reply("SearchLocalSongsListWithCover", port=11000)
def contest(venue, asked):
    rows = [work for work in community(venue).works if work["song"] % 5 == 0]
    word = asked.get("songsearchstring")
    if word:
        return [work for work in rows if word in work["file"] or word in work["name"]]
    return sorted(rows, key=lambda work: -work["listens"] if asked["songtype"] == "1" else -work["song"])[:25]


@reply("SearchUserSongsURL", port=11000)
def address(venue, asked):
    return [{"path": "http://10.10.1.1/works/song.mp3"}] if community(venue).work(asked["songid"]) else 0


@reply("works/song.mp3")
def sound(venue, asked):
    return venue.file("video/1011.MP3") * int(venue.state.get("work_repeats", 1))


@reply("NewMusicStatistics", port=11000)
def listened(venue, asked):
    community(venue).work(asked["musicid"])["listens"] += 1
    return 1


@reply("AddFlowersOrShitsNum", port=11000)
def flower(venue, asked):
    if asked["userid"] == asked["curuserid"]:
        return 3
    community(venue).work(asked["songid"])["flowers"] += 1
    return 1


# ---- Photos: four bytes, then a BMP for each that was asked for, its rows top first

def bmp(text, side):
    number = int("".join(filter(str.isdigit, text.rsplit("\\", 1)[-1])) or 0)
    colour = tuple(int(part * 255) for part in colorsys.hls_to_rgb(number * 0.37 % 1, 0.42, 0.45))
    picture = Image.new("RGBA", (side, side), (*colour, 255))
    pen = ImageDraw.Draw(picture)
    pen.ellipse((side * 0.32, side * 0.2, side * 0.68, side * 0.56), fill=(245, 225, 205, 255))
    pen.ellipse((side * 0.14, side * 0.62, side * 0.86, side * 1.4), fill=(250, 250, 250, 255))
    out = io.BytesIO()
    picture.transpose(Image.FLIP_TOP_BOTTOM).save(out, "BMP")
    return out.getvalue()


def photos(asked, places, side):
    files = [asked.get(str(n + 1), "NULL") for n in range(places)]
    return b"\0\0\0\0" + b"".join(bmp(file, side) for file in files if file != "NULL")


@reply("GetMasterPhoto_V2", port=3269)
def master_photos(venue, asked):
    return photos(asked, 16, 150)


@reply("GetNewSquareSongPhoto", port=3269)
def covers(venue, asked):
    return photos(asked, 10, 100)
