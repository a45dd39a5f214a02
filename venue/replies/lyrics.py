"""Timed lyrics, the same for every song: Lyric/SERIAL.lrc, and Lyric/SERIAL_yy.lrc with their sounds in Latin letters."""
from replies import reply
from tables import to_gbk

LINES = (("灯还亮着", "deng hai liang zhe"), ("窗外下起了小雨", "chuang wai xia qi le xiao yu"),
         ("你说的那句话", "ni shuo de na ju hua"), ("我一直没有忘记", "wo yi zhi mei you wang ji"))
SECONDS_OF_A_LINE, SECONDS = 4, 60


@reply("Lyric/*.lrc")
def timed(venue, asked):
    transliterated = asked["@path"].endswith("_yy.lrc")
    return venue.file("web/" + asked["@path"]) or to_gbk("".join(
        f"[00:{second:02}.00]{LINES[number % len(LINES)][transliterated]}\r\n"
        for number, second in enumerate(range(1, SECONDS, SECONDS_OF_A_LINE))))
