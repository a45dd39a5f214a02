"""What the guest does with a phone."""
import asyncio
import math
import random
import re
import socket
import struct

from commands import RATE, START, ScriptFault, act, command, until

# What nonsense is made of: commands for songs, sound and pictures, their fields, and values.
COMMANDS = (0, 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 15, 19, 22, 23, 28, 29, 46, 47, 50, 53, 56, 77, 78, 79, 82, 83, 84, 85, 90, 91, 92, 93,
            1000, 1001, 1002)
FIELDS = """nIndex nNewIndex ClientID nInSongID pInSongName pInMediaSerialNo btMediaGroup sSort ModfiyType ToneType HunYinType
XiaoGuoType Record Json MobIp Type MsgType Addr TextInfo MsgTime FileList ID FileSize PicUrlList SongID LyricUrl SongName
ActorList movieid type TransLyric Param BroadCast BroadCastType
GreetingMsg BarId Pid Text Pic Point Bg TPoint Pics Name Pic1 Pic2""".split()
VALUES = ("", "0", "-1", "7", "99999999999999999999", "%", "%s%n", "|", "||1|", '"', "{", '{"SongList":[{}]}', "晴天", "10.10.1.50",
          '{"PlayMd":1,"SID":-1,"MvFlg":99,"SongList":5}', "长" * 600, "http://10.10.1.1/none", "../../etc/passwd", "\\",
          "|#ffffff,99999999,大||\t|", "-5,-5,9999999,-1,x", '{"ntype":0,"dataid":1,"ntext":7,"last":1,"list":[1,{}]}')


@command("ready")
async def ready(guest, box, rest):
    """ready: the box knows the room's phone and answers it"""
    if guest.phone.registering.done():
        guest.phone.stay_registered()

    async def answers():
        guest.phone.register(box.address)
        guest.phone.send(box.address, "50:")
        await asyncio.sleep(0.3)
        return guest.lines["notice"]

    async def complaint():
        return f"no answer to the phone within {START} s; the box's last words:{guest.last_lines('log')}"
    await until(answers, complaint, START)
    while guest.seen.get(("notice", None)) != len(guest.lines["notice"]):  # it tells all that is so now
        guest.seen["notice", None] = len(guest.lines["notice"])
        await asyncio.sleep(0.3)


@act("signoff")
async def sign_off(guest, box, rest):
    """signoff: the phone leaves the room, until it is `ready` again"""
    guest.phone.sign_off(box.address)


@act("phone")
async def phone(guest, box, text):
    """phone TEXT: a room command by UDP ("5:..."); \\r\\n ends a line"""
    guest.phone.send(box.address, text.replace("\\r\\n", "\r\n"))


@act("phonetcp")
async def phone_tcp(guest, box, text):
    """phonetcp TEXT: a room command by TCP"""
    await guest.phone.send_tcp(box.address, text)


@act("order")
async def order(guest, box, rest):
    """order ID [next] | order ID xN: the phone puts a song of the venue's list into the queue; N times at once"""
    number, _, place = rest.partition(" ")
    times = int(place[1:]) if place.startswith("x") else 1
    song = next((song for song in guest.venue.tables.lists["songs"] if song["id"] == number), None)
    if not song:
        raise ScriptFault("the venue has no such song")
    fields = {"nIndex": -1, "nInSongID": number, "pInSongName": song["name"], "pInMediaSerialNo": song["serial"],
              "sSongerName1": song["singer"], "btMediaGroup": 1, "btMediaType": song["language"]}
    if place == "next":
        fields["sSort"] = 1
    for _ in range(times):
        guest.phone.send(box.address, "0:\r\n" + "".join(f"{key}:{value}\r\n" for key, value in fields.items()))


@command("nonsense")
async def nonsense(guest, box, count):
    """nonsense COUNT: so many commands whose fields are missing, strange or of other commands"""
    guest.expected.append("")
    dice = random.Random(1)
    for _ in range(int(count)):
        await send_nonsense(guest.phone, box, dice)
        await asyncio.sleep(0.01)


async def send_nonsense(sender, box, dice):
    number = dice.choice(COMMANDS)
    fields = (dice.choice(FIELDS) + ":" + dice.choice(VALUES) for _ in range(dice.randrange(5)))
    text = f"{number}:" + dice.choice(("", " ", ":")) + dice.choice((" ", ":", "\r\n")).join(fields)
    if number >= 1000 or dice.random() < 0.2:
        await sender.send_tcp(box.address, text)
    else:
        sender.send(box.address, text)


@command("sing")
async def sing(guest, box, rest):
    """sing HZ SECONDS: the phone asks for a microphone and sings, while the script goes on"""
    pitch, seconds = map(float, rest.split())
    guest.phone.send(box.address, f"53:MobIp:{guest.phone.address} Type:0")
    notice = await guest.expect("notice", f"MobileIp:{guest.phone.address} Port:")
    port = int(re.search(r"Port:(-?\d+)", notice)[1])
    guest.singing = asyncio.create_task(voice(guest.phone, (box.address, port), pitch, int(seconds * 100)))


async def voice(singer, microphone, pitch, pieces):
    """Hundredths of a second, each with the phone's address in front."""
    head = socket.inet_aton(singer.address) + bytes(6)
    loop = asyncio.get_running_loop()
    begin = loop.time()
    with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
        for piece in range(pieces):
            times = range(piece * 480, piece * 480 + 480)
            samples = (int(12000 * math.sin(2 * math.pi * pitch * time / RATE)) for time in times)
            line.sendto(head + struct.pack("<480h", *samples), microphone)
            await asyncio.sleep(begin + piece / 100 - loop.time())
    singer.send(microphone[0], f"53:MobIp:{singer.address} Type:1")
